/*
 * Gives the keyframe code its way to the first generation's easings: who is signed in, and the
 * stored rows, or a thrown error when reading fails.
 */
import { type CustomEasing, firstGenerationEasings } from "@document/keyframes";
import { provide } from "@ground/basics";
import { currentUser, readRows } from "@service/session";

provide(firstGenerationEasings, {
  signedInUserId: async () => currentUser()?.id ?? null,
  async fetchEasings() {
    const columns = ["id", "name", "h1x", "h1y", "h2x", "h2y"] as const;
    const { data, error } = await readRows<CustomEasing>("first_generation_easings", columns);
    if (error) throw error;
    return data;
  },
});

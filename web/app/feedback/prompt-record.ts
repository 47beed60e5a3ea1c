import { currentUser, updateUser } from "@engine/cloud";
import { mergePromptTimes, notePromptTime, type PromptTimes } from "./prompt-times";

/** The person's own record of it, so that no other device asks again. */
const METADATA_KEY = "velk_feedback_prompt";

export const knownPromptTimes = (): PromptTimes =>
  mergePromptTimes(currentUser()?.user_metadata[METADATA_KEY]);

/** Notes it on this device and in the account. */
export function recordPromptTime(name: keyof PromptTimes): void {
  try {
    notePromptTime(name);
    void updateUser({ data: { [METADATA_KEY]: knownPromptTimes() } });
  } catch {
    // Then the question may come again.
  }
}

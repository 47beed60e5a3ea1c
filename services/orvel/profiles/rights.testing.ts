/*
 * Gives sample requests for the profile routes, aimed at the owner that make finds in the feed;
 * the library request needs nobody else.
 */
import type { AreaRights } from "../../rights.testing";

/** Whom everybody can look at and follow: somebody else who has put a picture on the wall. */
interface Own {
  owner: string;
}

export const rights: AreaRights<Own> = {
  async make(velk, { id, orvel }) {
    const { items } = await velk.askJson("GET /orvel/api/feed", { headers: orvel });
    // The feed's first page must hold a picture by somebody else: without one, find gives
    // undefined and this throws.
    return { owner: items.find(({ ownerId }: { ownerId: string }) => ownerId !== id).ownerId };
  },
  // Not a UUID, so it is looked up as a handle.
  missing: () => ({ owner: "nobody" }),
  routes: {
    "GET /orvel/api/profiles/:id": { ask: ({ owner }) => ({ places: { id: owner } }), strangerGets: 200 },
    "POST /orvel/api/profiles/:id/follow": {
      ask: ({ owner }) => ({ places: { id: owner } }),
      strangerGets: 200,
    },
    "DELETE /orvel/api/profiles/:id/follow": {
      ask: ({ owner }) => ({ places: { id: owner } }),
      strangerGets: 200,
    },
    "GET /orvel/api/profile/library": { ask: () => ({ query: { tab: "saves" } }) },
  },
};

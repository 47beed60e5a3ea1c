import type { AreaRights } from "../../rights";

/** Whom everybody can look at and follow: the one who has put the picture on the wall. */
interface Own {
  owner: string;
}

export const rights: AreaRights<Own> = {
  async make(velk, { orvel }) {
    const { items } = await velk.askJson("GET /orvel/api/feed?limit=1", { headers: orvel });
    return { owner: items[0].ownerId };
  },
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

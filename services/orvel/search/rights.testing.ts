/*
 * Gives a sample request for each of four search routes, and for three of them the status that a
 * stranger or the owner gets.
 */
import type { AreaRights } from "../../rights.testing";

export const rights: AreaRights = {
  routes: {
    "GET /orvel/api/search": { ask: () => ({ query: { q: "nobody" } }), strangerGets: 200 },
    "GET /orvel/api/search/suggest": { ask: () => ({ query: { q: "nobody" } }) },
    "POST /orvel/api/search/image": { ask: () => ({}), ownerGets: 400 },
    "GET /orvel/api/media/:id/similar": {
      ask: ({ onWall }) => ({ places: { id: onWall } }),
      strangerGets: 200,
    },
  },
};

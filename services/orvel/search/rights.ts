/*
 * Gives a sample request for searching and one for suggestions, by route.
 */
import type { AreaRights } from "../../rights";

export const rights: AreaRights = {
  routes: {
    "GET /orvel/api/search": { ask: () => ({ query: { q: "nobody" } }) },
    "GET /orvel/api/search/suggest": { ask: () => ({ query: { q: "nobody" } }) },
  },
};

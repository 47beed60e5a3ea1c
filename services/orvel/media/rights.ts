/*
 * Holds one rule: a stranger gets the poster of a wall picture.
 */
import type { AreaRights } from "../../rights";

export const rights: AreaRights = {
  routes: {
    "GET /orvel/api/media/:id/poster": {
      ask: ({ onWall }) => ({ places: { id: onWall } }),
      strangerGets: 200,
    },
  },
};

/*
 * Gives a sample request for each preferences route, to check rights.
 */
import type { AreaRights } from "../rights.testing";

export const rights: AreaRights = {
  routes: {
    "GET /v1/studio/prefs": { ask: () => ({}) },
    "PUT /v1/studio/prefs": { ask: () => ({ json: {} }), strangerGets: 200 },
  },
};

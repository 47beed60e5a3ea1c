/*
 * Gives the rights tests a feed snapshot of one's own and the requests that use it. Cursor and
 * placement id are both built from the snapshot id at position 0, in the forms that the feed
 * parses.
 */
import { randomUUID } from "node:crypto";
import type { AreaRights } from "../../rights.testing";

/** A page of one's own feed. */
interface Own {
  snapshot: string;
}

export const rights: AreaRights<Own> = {
  async make(velk, { orvel }) {
    const { meta } = await velk.askJson("GET /orvel/api/social-feed", { headers: orvel });
    return { snapshot: meta.snapshotId };
  },
  // A well-formed id that no page has, so the lookup fails and not the parsing.
  missing: () => ({ snapshot: randomUUID() }),
  routes: {
    "GET /orvel/api/social-feed": {
      ask: ({ snapshot }) => ({ query: { cursor: `fy2|ranked|${snapshot}|0` } }),
    },
    "POST /orvel/api/feed/preferences": {
      ask: ({ snapshot }) => ({
        json: {
          preference: "not_now",
          action: "set",
          feedEvent: { placement: { snapshotId: snapshot, placementId: `${snapshot}.0` } },
        },
      }),
    },
    "POST /orvel/api/feed/events": { ask: () => ({ json: { events: [] } }) },
    "GET /orvel/api/feed/onboarding/state": { ask: () => ({}) },
    "GET /orvel/api/feed": { ask: () => ({}), strangerGets: 200 },
  },
};

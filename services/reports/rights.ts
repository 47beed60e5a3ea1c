/*
 * Pairs a well-formed import report with the rule that a stranger who sends it gets 200 too.
 */
import type { AreaRights } from "../rights";

const report = {
  ...{ total: 1, published: 1, deferred: 0, skipped: 0, failed: 0 },
  ...{ truncated: false, threw: false, outOfSpace: false, error: null },
  ...{ freeMb: 1, usedMb: 1, platform: "web", version: "1", converter: "1" },
};

export const rights: AreaRights = {
  routes: { "POST /analytics/import-runs": { ask: () => ({ json: report }), strangerGets: 200 } },
};

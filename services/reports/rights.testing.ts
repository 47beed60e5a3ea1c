/*
 * Gives the test of all rights a valid request for each reporting route that needs a sign-in, and
 * names the two that don't. The requests name nothing that belongs to somebody, so where one
 * writes something, a stranger gets 200 as well.
 */
import type { AreaRights } from "../rights.testing";

const report = {
  ...{ total: 1, published: 1, deferred: 0, skipped: 0, failed: 0 },
  ...{ truncated: false, threw: false, outOfSpace: false, error: null },
  ...{ freeMb: 1, usedMb: 1, platform: "web", version: "1", converter: "1" },
};

export const rights: AreaRights = {
  routes: {
    "POST /analytics/import-runs": { ask: () => ({ json: report }), strangerGets: 200 },
    "POST /analytics/feedback": {
      ask: () => ({ json: { mood: "good", product: "studio", message: "", pathname: "/", source: "menu" } }),
      strangerGets: 200,
    },
    "POST /analytics/email-preferences": { ask: () => ({ json: { op: "read" } }) },
    "POST /v1/problems": {
      ask: () => ({ json: { kind: "problem", message: "a", diagnostic: "", path: "/", product: "studio" } }),
      strangerGets: 200,
    },
  },
  open: ["GET /v1/problems/:id", "POST /analytics/errors"],
};

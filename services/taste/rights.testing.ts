/*
 * Gives each taste route that needs a sign-in a minimal request, and the status 403 where a
 * sign-in alone is not enough. The picture route stands apart under `open`, because the signature
 * in its address does the work of a sign-in.
 */
import { type AreaRights, PIXEL } from "../rights.testing";

export const rights: AreaRights = {
  routes: {
    // Nobody here is an administrator.
    "GET /v1/taste/items": { ask: () => ({}), ownerGets: 403 },
    "POST /v1/taste/items": { ask: () => ({ json: [] }), ownerGets: 403 },
    "POST /v1/taste/status": { ask: () => ({ json: { ids: [], status: "approved" } }), ownerGets: 403 },
    "POST /v1/taste/remove": { ask: () => ({ json: { ids: [] } }), ownerGets: 403 },
    "POST /v1/taste/upload": {
      // The body is raw bytes, so what they belong to has to travel in the query.
      ask: () => ({ query: { id: "ref-abcdef", part: "media" }, bytes: PIXEL }),
      ownerGets: 403,
    },
    "GET /v1/taste/log": { ask: () => ({}), ownerGets: 403 },
    "PUT /v1/taste/guides": { ask: () => ({ json: { topics: {}, checks: "" } }), ownerGets: 403 },
    "GET /v1/taste/kinds": { ask: () => ({}) },
    "GET /v1/taste/search": { ask: () => ({ query: { style: "none" } }) },
    "POST /v1/taste/log": {
      ask: () => ({ json: { project: "a", frame: "A", refs: ["ref-abcdef"], adapted: "" } }),
    },
    "GET /v1/taste/guides": { ask: () => ({}) },
  },
  open: ["GET /v1/taste/pictures/:id/:copy"],
};

/*
 * Gives a sample request for each route that is kept for administrators, and expects 403 even for
 * the person who asks with an account of their own. The two routes under open are those that
 * presetsArea doesn't wrap in forAdministrators.
 */
import type { AreaRights } from "../rights.testing";

const entry = { family: "carousel01", slug: "dusk", name: "Dusk", thumb: "", thumbDur: 0, params: {} };
const dusk = () => ({ query: { slug: "dusk" } });

/** Nobody is an administrator where these are tried. */
export const rights: AreaRights = {
  routes: {
    "POST /template-service/poster": { ask: () => ({ ...dusk(), bytes: "x" }), ownerGets: 403 },
    "POST /template-service/thumb": {
      ask: () => ({ query: { slug: "dusk", dur: "2" }, bytes: "x" }),
      ownerGets: 403,
    },
    "POST /template-service/thumb/remove": { ask: dusk, ownerGets: 403 },
    "GET /template-service/drafts": { ask: dusk, ownerGets: 403 },
    "POST /template-service/drafts": { ask: () => ({ json: entry }), ownerGets: 403 },
    "POST /template-service/publish": {
      // This draft need not exist: 403 instead of 404 shows that the refusal comes before publish
      // looks for it.
      ask: () => ({ query: { slug: "dusk", version: "1" } }),
      ownerGets: 403,
    },
    "POST /template-service/retract": { ask: dusk, ownerGets: 403 },
    "DELETE /template-service/drafts": { ask: dusk, ownerGets: 403 },
  },
  open: ["GET /template-service/catalog.json", "GET /template-service/media/:slug/:file"],
};

/*
 * Pairs each templates route under `routes` with a function that builds a sample request and with
 * the status an owner gets for it. The one route under `open` has neither.
 */
import type { AreaRights } from "../rights.testing";

const listing = { title: "Launch", description: "", category: "general", tags: [], status: "published" };
const aTemplate = { places: { slug: "launch" } };

/** Nobody is an administrator where these are tried. */
export const rights: AreaRights = {
  routes: {
    "POST /v1/studio/templates": {
      // A new template carries its slug in the body, since this path has no `:slug` to fill.
      ask: ({ project }) => ({ json: { ...listing, projectId: project, slug: "launch" } }),
      ownerGets: 403,
    },
    "PATCH /v1/studio/templates/:slug": { ask: () => ({ ...aTemplate, json: listing }), ownerGets: 403 },
    "PUT /v1/studio/templates/:slug/cover": { ask: () => ({ ...aTemplate, bytes: "x" }), ownerGets: 403 },
    "DELETE /v1/studio/templates/:slug": { ask: () => aTemplate, ownerGets: 403 },
    "POST /v1/studio/templates/:slug/use": {
      ask: ({ project }) => ({ ...aTemplate, json: { projectId: project } }),
      ownerGets: 404,
    },
  },
  open: ["GET /v1/studio/templates"],
};

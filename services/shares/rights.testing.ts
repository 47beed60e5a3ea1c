/*
 * Pairs both routes that read or switch a share with a request for a given project and the right
 * it needs, and lists the token routes apart.
 */
import type { AreaRights } from "../rights.testing";

export const rights: AreaRights = {
  routes: {
    "GET /v1/studio/share": { ask: ({ project }) => ({ query: { id: project } }), isView: true },
    "POST /v1/studio/share": { ask: ({ project }) => ({ json: { id: project, on: true } }), isEdit: true },
  },
  open: [
    "GET /v1/studio/shared/:token",
    "GET /v1/studio/shared/:token/doc",
    "POST /v1/studio/shared/:token/sign",
    "GET /v1/studio/shared/:token/media/*key",
  ],
};

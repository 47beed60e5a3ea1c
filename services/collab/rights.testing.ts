/*
 * Tells how to ask the media route for one key, as an edit.
 */
import type { AreaRights } from "../rights.testing";

export const rights: AreaRights = {
  routes: {
    "POST /v1/studio/team/media": {
      ask: ({ project, key }) => ({ json: { id: project, keys: [key] } }),
      isEdit: true,
    },
  },
};

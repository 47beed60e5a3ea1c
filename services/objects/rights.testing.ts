/*
 * Tells, by route, which request to send and, for the three that begin an upload, that a stranger
 * gets 200 as well. Routes under `open` are just named, without a request.
 */
import type { AreaRights } from "../rights.testing";

/** A file that somebody wants to send. */
export const WISH = { filename: "a.png", contentType: "image/png", size: 1, assetType: "assets" };

export const rights: AreaRights = {
  routes: {
    "POST /v1/upload-presign": { ask: () => ({ json: WISH }), strangerGets: 200 },
    "POST /v1/uploads": { ask: () => ({ json: {} }), strangerGets: 200 },
    "POST /v1/upload-multipart-init": { ask: () => ({ json: WISH }), strangerGets: 200 },
    "POST /v1/upload-multipart-part": {
      // `parts` has to bring the key and uploadId of a begun upload; the number is added here.
      ask: ({ parts }) => ({ query: { ...parts, part: "1" }, bytes: "x" }),
    },
    "POST /v1/upload-multipart-complete": { ask: ({ parts }) => ({ json: { ...parts, parts: [] } }) },
    "POST /v1/upload-multipart-abort": { ask: ({ parts }) => ({ json: parts }) },
  },
  open: ["POST /v1/uploads/put", "PUT /v1/uploads/put", "GET /v1/media/*key", "GET /v1/file/*key"],
};

/*
 * Gives, for each media and reaction route, a sample request and the status that a stranger gets
 * for it. Requests that anybody may send aim at onWall, which comes from outside; those that
 * change or delete a picture aim at the upload that make prepares.
 */
import { randomUUID } from "node:crypto";
import type { AreaRights } from "../../rights.testing";
import { uploadFor } from "../testing";

interface Own {
  uploaded: string;
}
/**
 * The whole body of the PATCH request: all three fields are there, each as an empty string.
 */
const words = { title: "", description: "", sourceUrl: "" };

export const rights: AreaRights<Own> = {
  // The upload is made for the person whose id is passed in, so that person is the owner and a
  // stranger is not.
  make: async (velk, { id }) => ({ uploaded: await uploadFor(velk, id) }),
  // A new random UUID has the form of an id, yet practically never matches a picture.
  missing: () => ({ uploaded: randomUUID() }),
  routes: {
    "GET /orvel/api/media/:id/poster": {
      ask: ({ onWall }) => ({ places: { id: onWall } }),
      strangerGets: 200,
    },
    "POST /orvel/api/reactions": {
      // The picture is named in the body here, as this route has no place in its path.
      ask: ({ onWall }) => ({ json: { targetId: onWall, targetType: "media", action: "like" } }),
      strangerGets: 200,
    },
    "GET /orvel/api/reactions": {
      ask: ({ onWall }) => ({ query: { targetId: onWall, targetType: "media" } }),
      strangerGets: 200,
    },
    "GET /orvel/api/media/:id/savers": {
      ask: ({ onWall }) => ({ places: { id: onWall } }),
      strangerGets: 200,
    },
    "POST /orvel/api/media/:id/share": {
      ask: ({ onWall }) => ({ places: { id: onWall } }),
      strangerGets: 200,
    },
    "POST /orvel/api/media/:id/report": {
      ask: ({ onWall }) => ({ places: { id: onWall }, json: { reason: "spam" } }),
      strangerGets: 200,
    },
    // Everybody sees it, but only who has uploaded it may change it.
    "PATCH /orvel/api/media/:id": {
      // With onWall this would not test ownership of a known upload; with uploaded the owner is
      // certain, and 403 is due to the stranger.
      ask: ({ uploaded }) => ({ places: { id: uploaded }, json: words }),
      strangerGets: 403,
    },
    "DELETE /orvel/api/media/:id": {
      ask: ({ uploaded }) => ({ places: { id: uploaded } }),
      strangerGets: 403,
    },
    "GET /orvel/api/media/:id": { ask: ({ onWall }) => ({ places: { id: onWall } }), strangerGets: 200 },
    "POST /orvel/api/media/:id/view": {
      ask: ({ onWall }) => ({ places: { id: onWall } }),
      strangerGets: 200,
    },
    "GET /orvel/api/media/:id/related": {
      ask: ({ onWall }) => ({ places: { id: onWall } }),
      strangerGets: 200,
    },
    "GET /orvel/api/media/:id/object": {
      ask: ({ onWall }) => ({ places: { id: onWall } }),
      strangerGets: 200,
    },
  },
  open: ["GET /orvel/api/reports/:id", "POST /orvel/api/reports/:id"],
};

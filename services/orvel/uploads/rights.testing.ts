/*
 * Describes requests to the upload routes for tests of who may use them. `make` promises an upload
 * through the API and keeps its id, `missing` gives a random id instead, and the `ask` functions
 * put it where a route needs one.
 */
import { randomUUID } from "node:crypto";
import { type AreaRights, PIXEL } from "../../rights.testing";

/** The place for a picture of one pixel. */
interface Own {
  promised: string;
}
const wish = { fileName: "a.webp", mediaType: "image", size: PIXEL.length };

export const rights: AreaRights<Own> = {
  async make(velk, { orvel }) {
    const { id } = await velk.askJson("POST /orvel/api/uploads/intents", { headers: orvel, json: wish });
    return { promised: id };
  },
  missing: () => ({ promised: randomUUID() }),
  routes: {
    "POST /orvel/api/uploads/intents": { ask: () => ({ json: wish }), strangerGets: 200 },
    "PUT /orvel/api/uploads/:id": { ask: ({ promised }) => ({ places: { id: promised }, bytes: PIXEL }) },
    "POST /orvel/api/imports/url": {
      // A loopback address isn't public, so even the owner is refused.
      ask: () => ({ json: { url: "http://127.0.0.1/a.png" } }),
      ownerGets: 422,
    },
    "GET /orvel/api/uploads/status": { ask: ({ promised }) => ({ query: { ids: promised } }) },
  },
};

import { randomUUID } from "node:crypto";
import type { AreaRights } from "../rights.testing";

export const rights: AreaRights<{ generation: string }> = {
  async make(velk, { token }) {
    const json = { model: "flux-2-turbo", prompt: "A lemon" };
    const { generation_id } = await velk.askJson("POST /v1/generate", { token, json });
    return { generation: generation_id };
  },
  missing: () => ({ generation: randomUUID() }),
  routes: {
    "POST /v1/generate": {
      ask: () => ({ json: { model: "flux-2-turbo", prompt: "A lemon" } }),
      strangerGets: 202,
      ownerGets: 202,
    },
    "GET /v1/voices/:id/sample": {
      ask: () => ({ places: { id: "Otto" } }),
      strangerGets: 200,
    },
    "POST /v1/transcriptions": { ask: ({ key }) => ({ json: { audio: { object: key } } }), ownerGets: 501 },
    "GET /v1/generations": { ask: () => ({ query: { cursor: `1_${randomUUID()}` } }) },
    "GET /v1/generations/:id": { ask: ({ generation }) => ({ places: { id: generation } }) },
    "DELETE /v1/generations/:id": { ask: ({ generation }) => ({ places: { id: generation } }) },
  },
};

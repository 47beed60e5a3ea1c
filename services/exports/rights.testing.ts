import type { AreaRights } from "../rights.testing";

const film = {
  projectId: null,
  projectName: "Film",
  kind: "video",
  format: "mp4",
  width: 1920,
  height: 1080,
  fps: 30,
  durationSec: 2,
  bytes: 1000,
  files: 1,
  platform: "web",
  version: "1",
  copy: "coming",
};

export const rights: AreaRights<{ exported: string }> = {
  async make(velk, { token }) {
    const { id } = await velk.askJson("POST /v1/studio/exports", { token, json: film });
    return { exported: `${id}` };
  },
  missing: () => ({ exported: "999999" }),
  routes: {
    "POST /v1/studio/export-copies": { ask: () => ({ json: { on: true } }) },
    "POST /v1/studio/exports": { ask: () => ({ json: film }), strangerGets: 200 },
    "GET /v1/studio/exports": { ask: () => ({ query: { before: "1" } }) },
    "PUT /v1/studio/exports/:id/copy": {
      ask: ({ exported }) => ({ places: { id: exported }, bytes: "film" }),
    },
    "DELETE /v1/studio/exports/:id/copy": { ask: ({ exported }) => ({ places: { id: exported } }) },
    "DELETE /v1/studio/exports/:id": { ask: ({ exported }) => ({ places: { id: exported } }) },
  },
};

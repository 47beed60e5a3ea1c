/*
 * Describes for the library's routes a request built from what is handed in, such as the key of a
 * file or the id of a row, a folder or a binned row.
 */
import { randomUUID } from "node:crypto";
import { type AreaRights, PIXEL } from "../rights.testing";

/**
 * Recycling alone sets strangerGets, as it answers a foreign path as absent instead of refusing
 * it. The cursor for the list lies in the year 2255, ahead of rows dated today.
 */
export const rights: AreaRights = {
  routes: {
    "POST /v1/save-asset": { ask: ({ key }) => ({ json: { key, name: "a", mime: "image/png" } }) },
    "GET /v1/library": { ask: () => ({ query: { after: `9000000000000_${randomUUID()}` } }) },
    "PATCH /v1/library/rows/:id": { ask: ({ row }) => ({ places: { id: row }, json: { name: "B" } }) },
    "PUT /v1/library/rows/:id/thumb": { ask: ({ row }) => ({ places: { id: row }, bytes: PIXEL }) },
    "PUT /v1/library/rows/:id/peaks": { ask: ({ row }) => ({ places: { id: row }, bytes: "loud" }) },
    "POST /v1/library/folders": {
      ask: ({ folder }) => ({ json: { name: "Inside", parent_id: folder } }),
    },
    "PATCH /v1/library/folders/:id": { ask: ({ folder }) => ({ places: { id: folder }, json: { sort: 1 } }) },
    "DELETE /v1/library/folders/:id": { ask: ({ folder }) => ({ places: { id: folder } }) },
    "DELETE /v1/library/rows/:id": { ask: ({ row }) => ({ places: { id: row } }) },
    "POST /v1/library/recycle": { ask: ({ key }) => ({ json: { paths: [key] } }), strangerGets: 200 },
    "GET /v1/library/bin": { ask: () => ({}) },
    "POST /v1/library/bin/:id/restore": { ask: ({ binned }) => ({ places: { id: binned } }) },
    "DELETE /v1/library/bin/:id": { ask: ({ binned }) => ({ places: { id: binned } }) },
  },
};

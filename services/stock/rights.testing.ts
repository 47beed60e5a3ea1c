/*
 * Lists, for each route of the stock area, a sample request and the statuses expected where they
 * differ from the usual. Each ask builds its request afresh, and those about boards put in the id
 * of the board handed to them. The routes under open are set apart from the ones that need an
 * account.
 */
import type { AreaRights } from "../rights.testing";

export const rights: AreaRights = {
  routes: {
    "POST /backend/functions/v1/stock-list": {
      ask: () => ({ json: { kind: "merged" } }),
      strangerGets: 200,
    },
    "POST /backend/functions/v1/stock-search": {
      ask: () => ({ json: { query: "lemon" } }),
      strangerGets: 200,
    },
    "POST /backend/functions/v1/generate-query-embedding": { ask: () => ({}), ownerGets: 501 },
    "POST /backend/functions/v1/batch-sign-urls": { ask: () => ({ json: { urls: [] } }) },
    "POST /backend/functions/v1/sign-modal-url": { ask: () => ({ json: { imageId: 1, quality: "medium" } }) },
    "GET /backend/functions/v1/download-proxy-png": {
      // Picture 1 is not in the catalogue, so even somebody with full rights gets 404 here.
      ask: () => ({ query: { imageId: "1", quality: "small" } }),
      ownerGets: 404,
    },
    "POST /backend/rpc/get_paginated_images_grid_only": { ask: () => ({ json: { p_page: 1 } }) },
    "POST /backend/rpc/get_collection_images": {
      // No collection has this id, and the handler answers that with an empty page, not an error.
      ask: () => ({ json: { p_page: 1, p_collection_id: "none" } }),
    },
    "POST /backend/rpc/get_related_images": { ask: () => ({ json: { p_image_id: 1, p_limit: 1 } }) },
    "POST /backend/rpc/search_colors_by_rgb_distance_multi": {
      // Black with the smallest whole threshold will do: the request has to be valid, not to find
      // something.
      ask: () => ({
        json: { search_r: 0, search_g: 0, search_b: 0, distance_threshold: 1, result_limit: 1 },
      }),
    },
    "POST /backend/rpc/count_images_by_category": { ask: () => ({}) },
    "POST /backend/rpc/get_collections_with_previews": { ask: () => ({}) },
    "POST /backend/rpc/get_saved_images": {
      ask: ({ board }) => ({ json: { p_page: 1, p_folder_id: board } }),
    },
    "POST /backend/rpc/get_saved_image_ids": { ask: () => ({}) },
    "POST /backend/rpc/get_boards_with_previews": { ask: () => ({}) },
    "POST /backend/rpc/set_image_saved": {
      // The picture is looked up before anything is written, so this 404 leaves no bookmark
      // behind.
      ask: () => ({ json: { p_image_id: 1, p_saved: true } }),
      ownerGets: 404,
    },
    "POST /backend/rpc/set_image_in_board": {
      // The picture is checked before the board, so the 404 comes from picture 1 even when the
      // board belongs to the person asking.
      ask: ({ board }) => ({ json: { p_image_id: 1, p_folder_id: board, p_in: true } }),
      ownerGets: 404,
    },
    "POST /backend/rpc/create_board": { ask: () => ({ json: { p_name: "A" } }), strangerGets: 200 },
    "POST /backend/rpc/rename_board": { ask: ({ board }) => ({ json: { p_folder_id: board, p_name: "B" } }) },
    "POST /backend/rpc/delete_board": { ask: ({ board }) => ({ json: { p_folder_id: board } }) },
  },
  open: [
    "GET /stock-service/pictures/:id/:file",
    "GET /stock-service/download",
    "GET /stock-service/demo/list",
  ],
};

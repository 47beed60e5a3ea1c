/*
 * Describes a request for each route of the boards area, for checking what an owner and a stranger
 * get. `make` creates a private board through the API and `missing` gives an id without a board;
 * the `ask` functions build places, query and body from either. Where an entry names a status,
 * that is the one expected of the owner or the stranger.
 */
import { randomUUID } from "node:crypto";
import type { AreaRights } from "../../rights.testing";

/** A board of one's own that nobody else sees, and everything on it. */
interface Own {
  kept: string;
}
/**
 * The picture on the wall isn't made here; it has to come along with the board.
 */
const saved = (action: string) => (things: Own & { onWall: string }) => ({
  json: { mediaId: things.onWall, boardId: things.kept, action },
});

export const rights: AreaRights<Own> = {
  async make(velk, { orvel }) {
    // A random name can't clash with another board of the same owner.
    const json = { operationId: randomUUID(), name: randomUUID(), visibility: "private" };
    const { board } = await velk.askJson("POST /orvel/api/boards", { headers: orvel, json });
    return { kept: board.id };
  },
  // A well-formed id, so that the request gets past the check of its form and fails at the lookup.
  missing: () => ({ kept: randomUUID() }),
  routes: {
    "GET /orvel/api/boards": { ask: () => ({}) },
    "GET /orvel/api/boards/:id": { ask: ({ kept }) => ({ places: { id: kept } }) },
    "POST /orvel/api/boards": {
      // Touches nobody's board: a stranger simply makes one of their own.
      ask: () => ({ json: { operationId: randomUUID(), name: randomUUID(), visibility: "public" } }),
      strangerGets: 200,
    },
    "PATCH /orvel/api/boards/order": {
      // The owner has an inbox besides this board, so neither list matches the present order, and
      // the request ends in 409 before anything is written.
      ask: ({ kept }) => ({ json: { boardIds: [kept], previousBoardIds: [] } }),
      ownerGets: 409,
    },
    "PATCH /orvel/api/boards/:id": {
      // Sets the visibility that the board already has, so it stays private.
      ask: ({ kept }) => ({ places: { id: kept }, json: { visibility: "private" } }),
    },
    "DELETE /orvel/api/boards/:id": { ask: ({ kept }) => ({ places: { id: kept } }) },
    "GET /orvel/api/boards/:id/members": { ask: ({ kept }) => ({ places: { id: kept } }) },
    "POST /orvel/api/boards/:id/members": {
      ask: ({ kept }) => ({ places: { id: kept }, json: { userId: randomUUID() } }),
      // There is nobody like that.
      ownerGets: 409,
    },
    "DELETE /orvel/api/boards/:id/members/:user": {
      ask: ({ kept }) => ({ places: { id: kept, user: "nobody" } }),
    },
    "GET /orvel/api/profiles/search": { ask: () => ({ query: { q: "nobody" } }) },
    "GET /orvel/api/saves": { ask: ({ onWall }) => ({ query: { mediaId: onWall } }) },
    "POST /orvel/api/saves": { ask: saved("save") },
  },
};

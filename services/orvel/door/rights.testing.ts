/*
 * Describes how each of these routes is asked when rights are tried, and where a stranger gets 200
 * as well. The board that make creates is what the routes with a board are asked about.
 */
import { randomUUID } from "node:crypto";
import type { AreaRights } from "../../rights.testing";

/** A board of one's own that nobody else sees. */
interface Own {
  kept: string;
}
/**
 * Drawn anew for each request, so that none meets the id or the name of an earlier board.
 */
const newBoard = () => ({
  json: { operationId: randomUUID(), name: randomUUID(), visibility: "private" },
});
/**
 * With an empty username nobody claims a handle, so different people can send the same details.
 */
const details = {
  username: "",
  company: "Nordlys",
  role: "",
  websiteUrl: "",
  instagram: "",
  x: "",
  threads: "",
  linkedin: "",
};

export const rights: AreaRights<Own> = {
  async make(velk, { token }) {
    const { board } = await velk.askJson("POST /api/orvel/v1/boards", { token, ...newBoard() });
    return { kept: board.id };
  },
  // Has the form of a board's id but belongs to none.
  missing: () => ({ kept: randomUUID() }),
  routes: {
    "GET /api/orvel/v1/discovery": { ask: () => ({}), strangerGets: 200 },
    "GET /api/orvel/v1/boards": { ask: () => ({}) },
    "POST /api/orvel/v1/boards": { ask: newBoard, strangerGets: 200 },
    "GET /api/orvel/v1/boards/:id": { ask: ({ kept }) => ({ places: { id: kept } }) },
    "GET /api/orvel/v1/media/:id": { ask: ({ onWall }) => ({ places: { id: onWall } }), strangerGets: 200 },
    "GET /api/orvel/v1/media/:id/display": {
      ask: ({ onWall }) => ({ places: { id: onWall }, query: { variant: "feed" } }),
      strangerGets: 200,
    },
    "GET /api/orvel/v1/saves": { ask: ({ onWall }) => ({ query: { mediaId: onWall } }) },
    "POST /api/orvel/v1/saves": {
      // The picture is on the wall for everybody, so it is the board that decides here, and
      // strangers have no 200.
      ask: ({ kept, onWall }) => ({ json: { action: "save", boardId: kept, mediaId: onWall } }),
    },
    "GET /api/orvel/platform/v1/profile": { ask: () => ({}) },
    "POST /api/orvel/platform/v1/profile": { ask: () => ({ json: details }), strangerGets: 200 },
  },
};

/*
 * Reads from an address which board view belongs to it. The list of boards is tried first, then a
 * board's own path, then a picture opened above a board; anything else is the grid.
 */
import type { BoardTarget } from "../client";
import { type OrvelRoutes, readSegment } from "../root/routes";
import { isBoardSlug, isMemberId } from "./record";

export type BoardRoute =
  | { kind: "grid" }
  | { kind: "boards" }
  /** Without a target the link is of no use. */
  | { kind: "board"; target: BoardTarget | null };

/** The board that an address shows, also below an open picture. */
export function parseBoardRoute({ pathname, searchParams }: URL, routes: OrvelRoutes): BoardRoute {
  if (pathname === routes.boards()) return { kind: "boards" };
  const isBoardPath = routes.match.board.test(pathname);
  const isAbove =
    routes.match.media.test(pathname) && (searchParams.has("boardId") || searchParams.has("boardSlug"));
  if (!isBoardPath && !isAbove) return { kind: "grid" };
  const slug = isBoardPath
    ? readSegment(routes.match.board, pathname)
    : (searchParams.get("boardSlug") ?? "");
  // A board's path carries its slug and has the id in "id"; above a picture both come from
  // "boardId" and "boardSlug". If either is missing or malformed, the kind is still "board" but
  // the target is null.
  const id = searchParams.get(isBoardPath ? "id" : "boardId");
  const isUsable = isMemberId(id) && isBoardSlug(slug);
  const publicOnly = searchParams.get("publicOnly") === "1";
  return { kind: "board", target: isUsable ? { id, slug, publicOnly } : null };
}

import { type Accessor, batch, createMemo, createSignal, untrack } from "solid-js";
import { TimeoutError } from "../changes/latest";
import type { MediaItem, OrvelClient } from "../client";
import { createEndlessList, type ListPage, type ListState } from "../lists/endless-list";
import { PageChangedError } from "../lists/page-cache";
import { type BoardRecord, boardErrorMessage } from "./record";
import type { BoardRoute } from "./route";

const KEPT_PAGES = 8;
const CHANGED = "This board changed. Reload it to continue.";
const UNAVAILABLE = "This board is unavailable or you no longer have access.";
/** What must be the same on each page of a board. */
const VERSION = ["name", "slug", "count", "updatedAt", "visibility", "viewerRole"] as const;
function refuseOther(board: BoardRecord, before: BoardRecord | undefined): void {
  if (before && VERSION.some((name) => board[name] !== before[name])) throw new PageChangedError();
}

export interface BoardPage extends ListState {
  board?: BoardRecord;
  items: MediaItem[];
}
const explain = (error: unknown) =>
  error instanceof PageChangedError
    ? CHANGED
    : error instanceof TimeoutError
      ? "Boards took too long to load. Try again."
      : boardErrorMessage(error);

/** What is saved on one board, page by page. A board that changes meanwhile is never patched together. */
export function createBoardLoader(
  client: Pick<OrvelClient, "board">,
  viewerId: Accessor<string | undefined>,
) {
  const [route, setRoute] = createSignal<BoardRoute>({ kind: "grid" });
  const [board, setBoard] = createSignal<BoardRecord>();
  /** What pages that are read together have told: they take the place of those shown only when they fit. */
  const told = new WeakMap<AbortSignal, BoardRecord>();
  const target = () => {
    const now = untrack(route);
    return now.kind === "board" ? now.target : null;
  };
  /** The address of a board whose name changed follows. */
  const rename = (slug: string) =>
    setRoute((now) =>
      now.kind === "board" && now.target ? { kind: "board", target: { ...now.target, slug } } : now,
    );

  const list = createEndlessList<MediaItem, ListPage & { board: BoardRecord }>({
    viewer: viewerId,
    signedOut: "Sign in to Velk to view boards.",
    keptPages: KEPT_PAGES,
    isWanted: () => target() !== null,
    async ask(cursor, signal) {
      const asked = target()!;
      const { board, media: items, nextCursor } = await client.board(asked, signal, cursor);
      refuseOther(board, told.get(signal));
      told.set(signal, board);
      return { items, nextCursor, board };
    },
    check: (page, cursor) => void (cursor && refuseOther(page.board, board())),
    take(page) {
      setBoard(page.board);
      rename(page.board.slug);
    },
    explain,
  });
  const isShown = (boardId: string) => target()?.id === boardId;

  return {
    ...list,
    route,
    page: createMemo((): BoardPage => {
      const state = list.state();
      const shown = board();
      return { ...state, items: list.items(), ...(state.ready && shown && { board: shown }) };
    }),
    select(next: BoardRoute): void {
      if (JSON.stringify(next) === JSON.stringify(untrack(route))) return;
      batch(() => {
        setRoute(next);
        list.clear(next.kind === "board" && !next.target ? "This board link is invalid." : "");
      });
      void list.load();
    },
    /** Shows a change at once that the service has confirmed, and then reads the board anew. */
    saveChanged(boardId: string, itemId: string, isIn: boolean, item?: MediaItem): void {
      if (!isShown(boardId)) return;
      untrack(() => {
        if (list.state().ready) {
          if (isIn && item && !list.has(itemId)) {
            list.prepend({ ...item, savedAt: new Date().toISOString() });
          } else if (list.has(itemId)) list.remove(itemId, !isIn);
        }
        void list.refresh();
      });
    },
    /** Takes an edited board; false where it must be loaded anew. */
    updated(edited: BoardRecord): boolean {
      return untrack(() => {
        if (!isShown(edited.id)) return true;
        const { ready, pending, error } = list.state();
        const shown = board();
        if (!ready || pending || error || shown?.id !== edited.id || !edited.slug) return false;
        const coverUrl = edited.coverUrl ?? shown.coverUrl ?? null;
        const { viewerRole } = shown;
        batch(() => {
          rename(edited.slug);
          setBoard({ ...shown, ...edited, coverUrl, ...(viewerRole && { viewerRole }) });
        });
        return true;
      });
    },
    /** The person may not see the board any more. */
    unavailable: (boardId: string) => void (isShown(boardId) && list.clear(UNAVAILABLE)),
  };
}
export type BoardLoader = ReturnType<typeof createBoardLoader>;

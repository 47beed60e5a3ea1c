import { type Accessor, batch, createMemo, createSignal, untrack } from "solid-js";
import { createLatestRun, READ_MS, TimeoutError } from "../changes/latest";
import { BoardRequestError, type BoardTarget, type MediaItem, type OrvelClient } from "../client";
import { createPageCache, PageChangedError } from "../lists/page-cache";
import { readCursor, validateSearchItems } from "../lists/validate";
import { type BoardRecord, boardErrorMessage, isBoard } from "./record";
import type { BoardRoute } from "./route";

const PAGE = 72;
const KEPT_PAGES = 8;
const CHANGED = "This board changed. Reload it to continue.";
const UNAVAILABLE = "This board is unavailable or you no longer have access.";
/** What must be the same on each page of a board. */
const VERSION = ["name", "slug", "count", "updatedAt", "visibility", "viewerRole"] as const;

export interface BoardPage {
  board?: BoardRecord;
  items: MediaItem[];
  nextCursor: string | null;
  pending: boolean;
  error: string;
  /** At least one page is there. */
  ready: boolean;
}
const EMPTY: BoardPage = { items: [], nextCursor: null, pending: false, error: "", ready: false };

/** What is saved on one board, page by page. A board that changes meanwhile is never patched together. */
export function createBoardLoader(
  client: Pick<OrvelClient, "board">,
  viewerId: Accessor<string | undefined>,
) {
  const cache = createPageCache(KEPT_PAGES);
  const [route, setRoute] = createSignal<BoardRoute>({ kind: "grid" });
  const [page, setPage] = createSignal(EMPTY);
  /** Taken off the board by the person since it was loaded. */
  const [removed, setRemoved] = createSignal<ReadonlySet<string>>(new Set());
  const seen = new Set<string>();
  let refetching: number | null = null;
  const latest = createLatestRun(viewerId, () => select(untrack(route), true));
  const targetOf = (now: BoardRoute) => (now.kind === "board" ? now.target : null);

  function forget(): void {
    seen.clear();
    cache.clear();
    setRemoved(new Set<string>());
    refetching = null;
  }

  function take(
    answer: Awaited<ReturnType<typeof client.board>>,
    target: BoardTarget,
    cursor: string | null,
    { isMore, isRefresh, index }: { isMore: boolean; isRefresh: boolean; index: number | null },
  ): void {
    const { board } = answer;
    const next = readCursor(answer);
    const isRight =
      isBoard(board, true) &&
      board.id === target.id &&
      (!target.publicOnly || board.visibility === "public") &&
      next !== undefined &&
      (index !== null || isRefresh || next === null || !seen.has(next));
    if (!isRight) throw new Error("Invalid board page");
    const shown = page().board;
    if (isMore && shown && VERSION.some((name) => board[name] !== shown[name])) throw new PageChangedError();
    const items = validateSearchItems(answer.media, PAGE);
    if (items.length < answer.media.length) throw new Error("Duplicate board page");
    batch(() => {
      if (isRefresh) forget();
      const all = cache.put(items, cursor, next, index ?? undefined);
      if (index === null && next) seen.add(next);
      refetching = null;
      // The address of a board whose name changed follows.
      setRoute({ kind: "board", target: { ...target, slug: board.slug } });
      const nextCursor = index === null ? next : page().nextCursor;
      setPage({ ...EMPTY, board, items: all, nextCursor, ready: true });
    });
  }

  async function load(
    isMore = false,
    index: number | null = isMore ? refetching : null,
    wantsRefresh = false,
  ): Promise<void> {
    const now = untrack(route);
    const before = untrack(page);
    if (now.kind !== "board") return;
    if (isMore && (before.pending || (index === null && !before.nextCursor))) return;
    const { target } = now;
    latest.stop();
    if (!target) return void setPage({ ...EMPTY, error: "This board link is invalid." });
    if (!untrack(viewerId)) return void setPage({ ...EMPTY, error: "Sign in to Velk to view boards." });
    const isRefresh =
      wantsRefresh && !isMore && before.ready && !before.error && before.board?.id === target.id;
    if (isMore) refetching = index;
    else if (!isRefresh) forget();
    setPage({ ...(isMore || isRefresh ? before : EMPTY), pending: true, error: "" });
    const cursor = index !== null ? cache.cursor(index) : isMore ? before.nextCursor : null;
    await latest.run(
      async (signal) => {
        const answer = await client.board(target, signal, cursor);
        if (!signal.aborted) untrack(() => take(answer, target, cursor, { isMore, isRefresh, index }));
      },
      (error) => {
        const isLost = error instanceof BoardRequestError && [401, 403, 404].includes(error.status);
        const isReset = isLost || error instanceof PageChangedError;
        if (isReset) forget();
        const text =
          error instanceof PageChangedError
            ? CHANGED
            : error instanceof TimeoutError
              ? "Boards took too long to load. Try again."
              : boardErrorMessage(error);
        if (isRefresh && !isReset) setPage((shown) => ({ ...shown, pending: false }));
        else setPage((shown) => ({ ...(isMore && !isReset ? shown : EMPTY), pending: false, error: text }));
      },
      READ_MS,
    );
  }

  function select(next: BoardRoute, isForced = false): void {
    if (!isForced && JSON.stringify(next) === JSON.stringify(untrack(route))) return;
    latest.stop();
    batch(() => {
      forget();
      setRoute(next);
      setPage(EMPTY);
    });
    void load();
  }
  const isShown = (boardId: string) => targetOf(untrack(route))?.id === boardId;

  return {
    route,
    page: createMemo(() => {
      const now = page();
      return removed().size === 0 ? now : { ...now, items: now.items.filter(({ id }) => !removed().has(id)) };
    }),
    slots: createMemo(() => {
      const slots = cache.slots();
      return removed().size === 0 ? slots : slots.filter(({ id }) => !removed().has(id));
    }),
    item: (id: string): MediaItem | undefined => cache.get(id),
    select,
    load,
    /** Told what is on screen, so that it stays or comes back. */
    ensure(ids: readonly string[]): void {
      untrack(() => {
        const missing = cache.missing(ids);
        if (missing !== null && !page().pending && !page().error) void load(true, missing);
      });
    },
    /** Shows a change at once that the service has confirmed, and then reads the board anew. */
    saveChanged(boardId: string, itemId: string, isIn: boolean, item?: MediaItem): void {
      if (!isShown(boardId)) return;
      untrack(() => {
        if (page().ready) {
          if (isIn && removed().has(itemId)) {
            setRemoved((before) => new Set([...before].filter((id) => id !== itemId)));
          } else if (isIn && item && !cache.has(itemId)) {
            cache.prepend({ ...item, savedAt: new Date().toISOString() });
            setPage((now) => ({ ...now, items: cache.items() }));
          } else if (!isIn && cache.has(itemId)) setRemoved((before) => new Set([...before, itemId]));
        }
        void load(false, null, true);
      });
    },
    /** Takes an edited board; false where it must be loaded anew. */
    updated(board: BoardRecord): boolean {
      return untrack(() => {
        if (!isShown(board.id)) return true;
        const now = page();
        const { board: shown } = now;
        if (!now.ready || now.pending || now.error || shown?.id !== board.id || !board.slug) return false;
        const coverUrl = board.coverUrl ?? shown.coverUrl ?? null;
        const { viewerRole } = shown;
        batch(() => {
          setRoute((before) => {
            const target = targetOf(before);
            return target ? { kind: "board", target: { ...target, slug: board.slug } } : before;
          });
          setPage({ ...now, board: { ...shown, ...board, coverUrl, ...(viewerRole && { viewerRole }) } });
        });
        return true;
      });
    },
    /** The person may not see the board any more. */
    unavailable(boardId: string): void {
      if (!isShown(boardId)) return;
      latest.stop();
      batch(() => {
        forget();
        setPage({ ...EMPTY, error: UNAVAILABLE });
      });
    },
  };
}
export type BoardLoader = ReturnType<typeof createBoardLoader>;

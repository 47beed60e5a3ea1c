/*
 * Resolves the address of a board and either hands it over to a profile or shows the board on a
 * page of its own. Each change of the address selects a route in the loader, and an effect then
 * watches what the loader reports to decide between the two. `boardView` describes the addresses
 * and moves a board's id and slug in and out of the query.
 */
import { EmptyState } from "@ui/kit";
import { createComputed, createEffect, on, Show } from "solid-js";
import { createBoardLoader } from "../boards/loader";
import { type BoardRecord, boardTitle, formatSaveCount, isInbox } from "../boards/record";
import { parseBoardRoute } from "../boards/route";
import { BackButton } from "../media/page";
import { openProfile } from "../root/address";
import { useOrvel } from "../root/context";
import { createViewScroll } from "../root/list-scroll";
import { LostPage } from "../root/lost-page";
import type { OrvelView } from "../root/view";
import { OrvelWall } from "../tiles/media-wall";

/** Whose profile lists a board; null for one that only its link leads to. */
function profileOfBoard(board: BoardRecord, viewerId: string): { identifier: string | null } | null {
  // The viewer's role is asked first, so a public board of somebody else in which the viewer has a
  // role opens in the viewer's own profile.
  if (board.viewerRole) return { identifier: viewerId };
  return board.visibility === "public" && board.ownerId ? { identifier: board.ownerId } : null;
}

/** What a link to a board leads to: its place in a profile, or a page of its own where no profile shows it. */
function BoardView() {
  // `createComputed` runs at once, so a route is selected before the effect below first reads the
  // loader.
  const root = useOrvel();
  const { client, place, routes, viewer } = root;
  const loader = createBoardLoader(client, () => viewer().id);
  createComputed(on(place.url, (url) => loader.select(parseBoardRoute(url, routes))));
  createEffect(() => {
    if (loader.route().kind === "boards") {
      openProfile(root, { identifier: null, tab: "boards" }, { replace: true });
    }
    // Until a board has come there is nothing to decide; the effect runs again when the page
    // changes. Replacing the entry keeps Back from landing here and being sent on again.
    const { board } = loader.page();
    const profile = board && profileOfBoard(board, viewer().id);
    if (!profile) return;
    const chosen = isInbox(board) ? {} : { board: board.id };
    openProfile(root, { ...profile, tab: "boards", ...chosen }, { replace: true });
  });

  // An error counts as lost only while the page isn't ready, so a later failure leaves the wall
  // standing.
  const list = createViewScroll();
  const board = () => loader.page().board;
  const isLost = () => !loader.page().ready && !!loader.page().error;
  const hasTarget = () => {
    const route = loader.route();
    return route.kind === "board" && !!route.target;
  };
  return (
    <main aria-label="Current board" class="flex h-[calc(100%-var(--app-header-height))] flex-col">
      <header class="board-context-row flex h-14 shrink-0 items-center gap-2 px-4">
        <BackButton onBack={() => root.openView(null)}>Grid</BackButton>
        <h1
          tabIndex={-1}
          data-board-heading
          class="truncate font-medium text-lg tracking-[-0.01em] outline-none"
        >
          {board() ? boardTitle(board()!) : "Board"}
        </h1>
        <Show when={board()}>
          {(board) => (
            <span class="shrink-0 text-muted-foreground text-sm">{formatSaveCount(board().count)}</span>
          )}
        </Show>
      </header>
      <Show
        when={!isLost()}
        fallback={
          <LostPage
            class="pt-24"
            title="Board unavailable"
            text={loader.page().error}
            onRetry={hasTarget() ? () => void loader.load() : undefined}
          />
        }
      >
        <div ref={list.ref} class="feed-scroll min-h-0 flex-1 overflow-y-auto overscroll-contain">
          <OrvelWall
            list={loader}
            scroll={list}
            loadingLabel="Loading board media"
            retryLabel="Try again"
            empty={<EmptyState page class="pt-24" title="No saves in this board yet." />}
          />
        </div>
      </Show>
    </main>
  );
}

export const boardView: OrvelView = {
  component: BoardView,
  path: (routes) => routes.boards(),
  shows: (path, routes) => path === routes.boards() || routes.match.board.test(path),
  carry: null,
  // The route is read before `id` is deleted from the same URL. The path is left as it is.
  cover(url, routes) {
    const route = parseBoardRoute(url, routes);
    url.searchParams.delete("id");
    if (route.kind !== "board" || !route.target) return;
    url.searchParams.set("boardId", route.target.id);
    url.searchParams.set("boardSlug", route.target.slug);
  },
  // Reverses `cover`: `boardId=7&boardSlug=cats` becomes the path of `cats` with `id=7`. If either
  // is missing or empty, the URL stays untouched.
  uncover(url, routes) {
    const { searchParams } = url;
    const [id, slug] = [searchParams.get("boardId"), searchParams.get("boardSlug")];
    if (!id || !slug) return false;
    url.pathname = routes.board(slug);
    searchParams.set("id", id);
    searchParams.delete("boardId");
    searchParams.delete("boardSlug");
    return true;
  },
};

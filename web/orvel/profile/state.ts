/*
 * Ties the profile in the address to its loader, library, board panel, follow and order
 * controllers, as one state shared across Orvel. The address drives it: a changed URL selects a
 * route in the loader, and the memos derive from that whose profile it is and which board is
 * chosen. Changes made elsewhere arrive through the boards' listener and the collection's
 * deletions, and are patched in or answered with a reload.
 */
import { createComputed, createEffect, createMemo, createSignal, on, untrack } from "solid-js";
import { createBoardLoader } from "../boards/loader";
import { createBoardOrderController } from "../boards/order";
import { isMemberId } from "../boards/record";
import { useBoards } from "../boards/state";
import { openProfile } from "../root/address";
import { sharedInOrvel } from "../root/context";
import { parseProfileRoute } from "../root/profile-route";
import { createFollowController } from "./follow";
import { createLibraryPager } from "./library-pager";
import { createProfileLoader } from "./loader";

/** The profile that the address names, with its library and the board that is chosen there. */
export const useProfile = sharedInOrvel((root) => {
  const { client, place, routes } = root;
  const boards = useBoards(root);
  const viewerId = () => root.viewer().id as string | undefined;
  const loader = createProfileLoader(client, viewerId);
  // A computed runs at once, unlike an effect, so the loader has its route before the memos below
  // first read it.
  createComputed(on(place.url, (url) => loader.select(parseProfileRoute(url, routes))));

  // Links on tiles name people by their handles, which may be new.
  createEffect(() => {
    const profile = loader.state().data?.profile;
    // Untracked, so that only the loaded profile reruns this and not what the collection reads.
    if (profile?.username) untrack(() => root.collection.profile(profile.id, profile.username!));
  });

  const isOwnRoute = () => {
    const route = loader.route();
    if (!route || route.identifier === null) return !!route;
    // Without the check for an id, a signed-out visitor whose profile hasn't loaded would match,
    // undefined against undefined.
    const id = viewerId();
    // Links also name people by their handles.
    return !!id && (route.identifier === id || loader.state().data?.profile.id === id);
  };
  // One's own id is known before the profile loads; for others it is undefined until the answer
  // comes, and the library stays disabled until then.
  const profileId = createMemo(() => {
    if (isOwnRoute()) return viewerId();
    const { data } = loader.state();
    return loader.route() ? data?.profile.id : undefined;
  });
  const library = createLibraryPager(client, viewerId, () => profileId() !== undefined, profileId);

  /** The chosen board, or "all". */
  const chosen = createMemo(() => {
    const board = place.url().searchParams.get("board");
    return loader.route()?.tab === "boards" && isMemberId(board) ? board : "all";
  });
  const panel = createBoardLoader(client, viewerId);
  createEffect(
    on(chosen, (id) => {
      // The boards may not have loaded when the address already names one; "board" then serves as
      // the slug.
      const slug = untrack(loader.state).data?.boards.find((board) => board.id === id)?.slug ?? "board";
      panel.select(
        id === "all" ? { kind: "grid" } : { kind: "board", target: { id, slug, publicOnly: false } },
      );
    }),
  );

  /** Whether the person follows somebody, as far as it has been told since Orvel was opened. */
  const [followed, setFollowed] = createSignal<Readonly<Record<string, boolean>>>({});
  const follow = createFollowController(
    client,
    viewerId,
    (record) => {
      loader.social(record);
      setFollowed((before) => ({ ...before, [record.profile.id]: record.isFollowing }));
    },
    loader.unavailable,
  );
  const order = createBoardOrderController(
    client,
    viewerId,
    () => boards.saves.state().pending || boards.creator.locked(),
    (list) => {
      loader.boardsOrdered(list);
      boards.installList(list);
      boards.tellTabs();
    },
  );

  const refresh = () => void loader.refresh();
  // The effect below is deferred, so this runs for later deletions and not when the state is
  // created.
  const deleted = () => {
    refresh();
    void panel.refresh();
  };
  // The service tells how many there are now.
  createEffect(on(root.collection.deletions, deleted, { defer: true }));
  /** Something has changed, and nobody knows what. */
  function stale(): void {
    refresh();
    void library.reload();
    void panel.refresh();
  }
  boards.listen({
    saved({ itemId, boardId, inBoard, saved }, item) {
      // An undefined saved means the outcome isn't known, so everything is fetched again.
      if (saved === undefined) return stale();
      // The library can add a saved picture only if the item came along; otherwise it reports
      // false and is reloaded. The refresh at the end brings the counts up to date.
      if (!saved) library.unsaved(itemId, item?.ownerId);
      else if (!library.saved(itemId, item)) void library.reload();
      if (boardId) panel.saveChanged(boardId, itemId, !!inBoard, item);
      refresh();
    },
    created: loader.boardCreated,
    listed: loader.boardsListed,
    stale,
  });

  return {
    loader,
    library,
    panel,
    chosen,
    follow,
    followed,
    order,
    isOwnRoute,
    /** All that is in the library, for the row above the boards. */
    summary: createMemo(() => {
      const { data } = loader.state();
      // 5 saved and 2 uploaded make 7. If the service gave no savedCount, total is left out rather
      // than shown too low.
      const total = data?.savedCount === undefined ? undefined : data.savedCount + data.uploadCount;
      return { preview: root.collection.reconcile(library.preview()), ...(total !== undefined && { total }) };
    }),
    selectProfileBoard(id: string): void {
      // Keeps the identifier as the route has it, so one's own profile stays null instead of
      // turning into an id. "all" is expressed by leaving the board out.
      const identifier = loader.route()?.identifier ?? null;
      openProfile(root, { identifier, tab: "boards", ...(id !== "all" && { board: id }) }, { replace: true });
    },
    openUploads(): void {
      openProfile(
        root,
        { identifier: loader.route()?.identifier ?? null, tab: "uploads" },
        { replace: true },
      );
    },
  };
});

import { isFocusHeld } from "@ui/kit";
import { createEffect, createMemo, createSignal, on, onCleanup, onMount } from "solid-js";
import type { MediaItem, OrvelClient } from "../client";
import { createMediaCollection } from "../lists/collection";
import { createGridFeedLoader } from "../lists/grid-feed";
import { createMediaAhead } from "../media/ahead";
import { createMediaPageLoader } from "../media/page-loader";
import type { MediaGeometry } from "../pictures/geometry";
import {
  type OrvelPage,
  type OrvelRoot,
  type OrvelSurroundings,
  type OrvelViewer,
  ownOrvelRoot,
} from "../root/context";
import { createListScroll, type ListPlace, START } from "../root/list-scroll";
import { createPageScroll } from "../root/page-scroll";
import { createOrvelPlace } from "../root/place";
import type { OrvelRoutes } from "../root/routes";
import { readSeenOrder } from "../root/seen-order";
import { ORVEL_VIEWS, TILE_ACTIONS } from "./parts";

const KEPT_PREVIEWS = 20;

/** The search by an image that has led to a picture, and where it was open. */
interface UploadReturn {
  id: string;
  originId: string | null;
  page: ListPlace;
}

export interface OrvelAppProps {
  client: OrvelClient;
  routes: OrvelRoutes;
  geometry: MediaGeometry;
  viewer: OrvelViewer;
  viewport: { width: number; height: number };
  /** The element in which all of it stands. */
  host(): HTMLElement;
  surroundings: OrvelSurroundings;
  path?: string | undefined;
  onNavigate?: (() => void) | undefined;
}

/** What the address names, over the wall that stays as the person left it; and the ways between them. */
export function createOrvelModel(props: OrvelAppProps) {
  const { client, routes, geometry } = props;
  const viewerId = () => props.viewer.id;
  const collection = createMediaCollection();
  /** What was opened, with the address of what its tile had shown, and the pictures around that. */
  const opened = new Map<
    string,
    { item: MediaItem | undefined; preview: string | undefined; among: readonly MediaItem[] }
  >();
  const [openedCount, countOpened] = createSignal(0);
  let focusId: string | null = null;

  /** Some views scroll by themselves. */
  let viewPage: OrvelPage | null = null;
  const page = () => viewPage ?? hostPage;
  const loader = createGridFeedLoader(client, viewerId, collection, { seed: readSeenOrder().wallSeed });
  const place = createOrvelPlace(routes, ORVEL_VIEWS, {
    viewerId,
    onNavigate: props.onNavigate,
    onReturn() {
      // A picture that a link has opened says nothing of the wall below it.
      if (!place.mediaId() || "feedTop" in place.state()) list.restore(place.kept("feed"));
      const { wallSeed } = readSeenOrder();
      if (wallSeed !== null) loader.reorder(wallSeed);
      requestAnimationFrame(() => page().restore(place.kept("page")));
    },
  });
  createEffect(
    on(
      () => props.path,
      () => place.follow(),
      { defer: true },
    ),
  );
  const view = createMemo(() => {
    const { pathname, searchParams } = place.url();
    return ORVEL_VIEWS.find(({ shows }) => shows(pathname, routes, searchParams));
  });
  const isCovered = () => place.mediaId() !== null || view() !== undefined;
  const record = () => place.record(places());
  const hostPage = createPageScroll(props.host, record);
  const list = createListScroll(isCovered, record);
  // The page itself scrolls only where something covers the wall.
  const places = () => ({ feed: list.place(), page: isCovered() ? page().place() : START });
  // Somebody who comes back to this entry finds the wall where it was, in the same order.
  list.restore(place.kept("feed"));
  // So does whoever comes back to a picture's page from elsewhere, or loads it anew.
  if (place.mediaId()) onMount(() => requestAnimationFrame(() => page().restore(place.kept("page"))));
  createEffect(on(loader.seed, (seed) => seed !== null && place.order("wallSeed", seed)));

  const cached = createMemo(() => {
    openedCount();
    const id = place.mediaId();
    return id === null ? undefined : (collection.get(id) ?? opened.get(id)?.item);
  });
  const detail = createMediaPageLoader(client, () => props.viewer, place.mediaId, cached);
  const shown = createMemo(() => {
    const id = place.mediaId();
    const item = detail.item() ?? cached();
    // With what the person has changed since.
    return item?.id === id ? collection.current(item) : undefined;
  });

  const ahead = createMediaAhead(client, geometry, collection.get, () => [place.url(), loader.state()]);

  const root: OrvelRoot = {
    surroundings: props.surroundings,
    client,
    routes,
    geometry,
    collection,
    place,
    viewer: () => props.viewer,
    viewport: () => props.viewport,
    openMedia(media, { from, foundBy, among = [] } = {}) {
      const [id, item] = typeof media === "string" ? [media, undefined] : [media.id, media];
      const image = from?.parentElement?.querySelector("img");
      const preview = image?.complete && image.naturalWidth > 0 ? image.currentSrc : undefined;
      opened.delete(id);
      opened.set(id, { item, preview, among });
      if (opened.size > KEPT_PREVIEWS) opened.delete(opened.keys().next().value!);
      countOpened((count) => count + 1);
      const isFirst = !place.mediaId();
      if (isFirst) focusId = id;
      list.settle();
      const { feed, page } = places();
      place.remember({ feed, page });
      const uploadReturn = foundBy && { id: foundBy, originId: place.mediaId(), page };
      place.navigateOrvel(
        place.mediaHref(id),
        { feed, view: isFirst ? page : place.kept("view") },
        { own: { uploadReturn } },
      );
      hostPage.restore(START);
    },
    closeMedia() {
      if (!place.mediaId()) return;
      const [feed, view] = [list.place(), place.kept("view")];
      const found = place.state().uploadReturn as UploadReturn | undefined;
      const below = found?.page ?? view;
      const own = { uploadPanel: found?.id };
      place.navigateOrvel(place.mediaHref(found?.originId ?? null), { feed, page: below, view }, { own });
      list.restore(feed);
      page().restore(below);
    },
    openView(view) {
      const path = view?.path(routes) ?? routes.home();
      list.settle();
      const { pathname, search } = place.url();
      // At the wall's own address also stands what was searched for in it.
      if (pathname !== path || (!view && search)) {
        place.remember(places());
        place.navigateOrvel(path, {}, { carry: false });
      }
      focusId = null;
      list.restore(START);
      page().restore(START);
    },
    tileActions: TILE_ACTIONS,
    warm: ahead.warm,
    warmSoon: ahead.warmSoon,
    scrollIn(own) {
      viewPage = own;
      onCleanup(() => {
        if (viewPage === own) viewPage = null;
      });
      return record;
    },
    takeOpened() {
      const id = focusId;
      focusId = null;
      return id;
    },
  };
  ownOrvelRoot(root);

  onMount(() => {
    const keep = () => place.remember(places());
    const leave = (event: KeyboardEvent) => {
      if (event.key !== "Escape" || event.defaultPrevented || isFocusHeld() || !place.mediaId()) return;
      event.preventDefault();
      root.closeMedia();
    };
    addEventListener("pagehide", keep);
    addEventListener("keydown", leave);
    onCleanup(() => {
      removeEventListener("pagehide", keep);
      removeEventListener("keydown", leave);
    });
  });

  return {
    root,
    loader,
    list,
    view,
    isCovered,
    detail,
    shown,
    openedFrom: (id: string) => opened.get(id),
    warmAhead: ahead.warmAll,
  };
}
export type OrvelModel = ReturnType<typeof createOrvelModel>;

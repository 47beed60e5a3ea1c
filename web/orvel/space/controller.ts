import { batch, createEffect, createSignal, on, onCleanup } from "solid-js";
import type { MediaItem, OrvelClient } from "../client";
import { textHash } from "../lists/validate";
import { createSpaceCamera, type SpaceView } from "./camera";
import { createSpaceFeed } from "./feed";
import { createSimilarLists } from "./similar";
import {
  createWrappedGridLayout,
  findFirstTile,
  type WrappedGridLayout,
  type WrappedHit,
  type WrappedTile,
} from "./wrapped-grid";

/** A new plane comes in as a wave from a point. */
export const [WAVE_MS, WAVE_TILE_MS] = [360, 280];

export interface SpaceTransition {
  /** Similar pictures are on their way, or fade in. */
  phase: "pending" | "morph";
  /** The middle of the picture they are similar to; on the way back that of the window. */
  x: number;
  y: number;
  startedAt: number;
}
export interface SimilarSearch {
  tile: WrappedTile;
  status: "loading" | "empty" | "failed" | "ready";
}

/** The plane of pictures and where somebody stands on it. It outlives the page that shows it. */
export function createSpaceController(
  client: Pick<OrvelClient, "feed" | "related">,
  identity: () => string | undefined,
  {
    now = () => performance.now(),
    isStill,
    isGone = () => false,
  }: {
    now?: () => number;
    /** The person wants nothing to move by itself. */
    isStill: () => boolean;
    /** Of a picture that has been deleted since. */
    isGone?: (id: string) => boolean;
  },
) {
  let repaint: (() => void) | null = null;
  const invalidate = () => repaint?.();
  const camera = createSpaceCamera({ now, isStill, onChange: invalidate });
  const feed = createSpaceFeed(client, identity, invalidate);
  const similar = createSimilarLists(client, identity);
  const [search, setSearch] = createSignal<SimilarSearch | null>(null);
  /** What is shown in the feed's place, and where the person stood on that. */
  const [related, setRelated] = createSignal<{ layout: WrappedGridLayout; count: number } | null>(null);
  let feedView: SpaceView | null = null;
  let transition: SpaceTransition | null = null;
  let isFitted = false;

  const layout = () => related()?.layout ?? feed.layout();
  const fittedView = (): SpaceView => ({ scale: 1, ...findFirstTile(layout()) });
  /** Shows the first pictures as soon as they are there. */
  function fitInitial(): void {
    if (isFitted || layout().segments.length === 0) return;
    isFitted = true;
    camera.applyView(fittedView());
  }

  /** Has all tiles come in as a wave from a point. */
  const comeIn = ({ x, y }: { x: number; y: number }) => {
    transition = isStill() ? null : { phase: "morph", x, y, startedAt: now() };
  };
  function completeMorph(time: number): void {
    if (transition?.phase === "morph" && time - transition.startedAt > WAVE_MS + WAVE_TILE_MS) {
      transition = null;
    }
  }

  function showSimilar(hit: WrappedHit, list: readonly MediaItem[]): void {
    const { tile } = hit;
    const { item } = tile;
    const seed = textHash(`${feed.seed()}:${item.id}:related`);
    const layout = createWrappedGridLayout([item, ...list], "related", seed);
    const at = findFirstTile(layout);
    camera.stopCameraAnimation();
    const view = camera.view();
    feedView ??= view;
    comeIn(at);
    batch(() => {
      setRelated({ layout, count: list.length + 1 });
      setSearch({ tile, status: "ready" });
    });
    // The picture itself stays where it is on the screen.
    camera.applyView({ ...view, x: view.x + at.x - hit.x, y: view.y + at.y - hit.y });
  }

  function closeSimilar(): void {
    transition = null;
    setSearch(null);
    if (related() && feedView) {
      camera.stopCameraAnimation();
      camera.applyView(feedView);
      comeIn(feedView);
      setRelated(null);
    }
    feedView = null;
    invalidate();
  }

  function reset(): void {
    feed.reset();
    similar.clear();
    closeSimilar();
    camera.stopCameraAnimation();
    transition = null;
    isFitted = false;
  }
  createEffect(on(identity, reset, { defer: true }));
  onCleanup(reset);

  return {
    camera,
    layout,
    transition: () => transition,
    search,
    count: () => related()?.count ?? feed.count(),
    loading: () => feed.loading() || search()?.status === "loading",
    failed: feed.failed,
    hasMore: feed.hasMore,
    retry: feed.retry,
    invalidate,
    isStill,
    isGone,
    hoverPrewarm: similar.hoverPrewarm,
    cancelHoverPrewarm: similar.cancelHoverPrewarm,

    /** Somebody looks at the plane: has it drawn whenever it changes, until called back. */
    activate(paint: () => void): () => void {
      repaint = paint;
      paint();
      return () => {
        repaint = null;
        camera.stopCameraAnimation();
        similar.cancelHoverPrewarm();
        feed.rest();
      };
    },
    /** Before each frame: what moves goes on, and more pictures are asked for in time. */
    advance(time: number): void {
      if (!related()) feed.ensure();
      fitInitial();
      camera.advance(time);
      completeMorph(time);
    },
    resetView: () => camera.animateViewTo(fittedView()),

    /** Puts what is similar to a picture in the place of all others. */
    async explore(hit: WrappedHit): Promise<void> {
      const { tile, x, y } = hit;
      const present = search();
      const isKnown = present?.status === "loading" || present?.status === "ready";
      // As the second press of a double click would.
      if (isKnown && present.tile.item.id === tile.item.id) return;
      const own: SimilarSearch = { tile, status: "loading" };
      transition = { phase: "pending", x, y, startedAt: now() };
      setSearch(own);
      invalidate();
      const list = await similar.load(tile.item.id).catch(() => null);
      // Another picture was pressed meanwhile, or the search closed.
      if (search() !== own) return;
      if (list?.length) return showSimilar(hit, list);
      transition = null;
      setSearch({ tile, status: list ? "empty" : "failed" });
      invalidate();
    },
    closeSimilar,
  };
}
export type SpaceController = ReturnType<typeof createSpaceController>;

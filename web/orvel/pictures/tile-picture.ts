import { createComputed, createEffect, createMemo, createSignal, on, onCleanup, untrack } from "solid-js";
import type { MediaItem } from "../client/record";
import type { MediaGeometry } from "./geometry";
import { createImageDecodeState, type ImageLoadStage, releaseImageElement } from "./loading";
import { takePictureTurn } from "./turns";

interface Attempt {
  index: number;
  /** When the same address was asked for again; 0 the first time. */
  retry: number;
}

const RANKS: Record<ImageLoadStage, number> = { high: 1, lead: 2, near: 3, far: 4, lazy: 5 };

/** The picture of a tile: each of its addresses is tried twice before the next one. */
export function createTilePicture({
  item,
  geometry,
  stage,
  priority,
  width,
  preloadHint,
  isFollowed = true,
}: {
  item: () => MediaItem;
  geometry: MediaGeometry;
  stage: () => ImageLoadStage;
  /** Among the first tiles that load. */
  priority: () => boolean;
  width: () => number;
  /** Also told to the browser before it meets the tile. */
  preloadHint: () => boolean;
  /** Whether the stage changes while the page scrolls. Otherwise the browser finds out when a picture is near. */
  isFollowed?: boolean | undefined;
}) {
  const candidates = createMemo(() => geometry.feedCandidates(item()));
  const addresses = createMemo(() =>
    candidates()
      .map(({ mediaType, posterUrl, previewUrl }) => (mediaType === "video" ? posterUrl : previewUrl))
      .join("\n"),
  );
  const [attempt, setAttempt] = createSignal<Attempt>({ index: 0, retry: 0 });
  createEffect(on(addresses, () => setAttempt({ index: 0, retry: 0 }), { defer: true }));

  const current = () => candidates()[Math.min(attempt().index, candidates().length - 1)] ?? item();
  // A larger copy than needed is no reason to load another one.
  const largest = createMemo<number>((before) => Math.max(before, width()), 0);
  // Chromium keeps removed elements in memory that choose among several sources by themselves.
  const address = createMemo(() => geometry.tileSourceFor(current(), largest(), attempt().retry));
  const isLater = createMemo(() => stage() === "far" || stage() === "lazy");
  const [src, setSrc] = createSignal("");
  let endTurn = () => {};
  createComputed(
    on([address, isLater], ([address, isLater]) => {
      if (address === untrack(src)) return;
      endTurn();
      if (!address || (isLater && !isFollowed)) setSrc(address);
      // Whoever rushes past a picture doesn't need it.
      else if (!isLater) {
        endTurn = takePictureTurn(
          () => (untrack(priority) ? 0 : RANKS[untrack(stage)]),
          () => setSrc(address),
        );
      }
    }),
  );
  onCleanup(() => endTurn());
  const decoding = createImageDecodeState({
    source: src,
    priority: () => (isLater() ? "lazy" : stage() === "high" ? "high" : "near"),
    decode: geometry.decode,
    release: releaseImageElement,
  });

  createEffect(() => {
    if (!preloadHint() || !priority() || !src() || decoding.failed()) return;
    const hint = document.createElement("link");
    hint.rel = "preload";
    hint.as = "image";
    hint.fetchPriority = "high";
    hint.href = src();
    hint.dataset.orvelImagePreload = item().id;
    document.head.append(hint);
    onCleanup(() => hint.remove());
  });

  let stopWaiting = () => {};
  let isGone = false;
  onCleanup(() => {
    isGone = true;
    stopWaiting();
  });
  /** Without a line no address says anything about the picture. */
  function waitForLine(): void {
    stopWaiting();
    const again = () => setAttempt(({ index }) => ({ index, retry: Date.now() }));
    addEventListener("online", again, { once: true });
    stopWaiting = () => removeEventListener("online", again);
  }

  return {
    ...decoding,
    src,
    ready(): Promise<void> {
      endTurn();
      return decoding.ready();
    },
    onError(): void {
      // A picture that is let go of tells an error, too.
      if (isGone) return;
      endTurn();
      const { index, retry } = attempt();
      if (!navigator.onLine) waitForLine();
      else if (!retry) setAttempt({ index, retry: Date.now() });
      else if (index + 1 < candidates().length) setAttempt({ index: index + 1, retry: 0 });
      else decoding.error();
    },
  };
}

import { createSignal } from "solid-js";
import type { MediaItem } from "../client";

const KEPT = 600;
const TOLERANCE = 0.02;
const [LEAST, MOST] = [0.2, 5];
/** Films whose record is wrong about their shape. */
const known = new Map<string, number>();

/** The shape of a card's frame: as the item's record says, until the film itself says something else. */
export function createVideoRatioTracker(item: () => MediaItem) {
  const [own, setOwn] = createSignal<number>();
  let hasFilmTold = false;
  const told = () => (item().aspectRatio > 0 ? item().aspectRatio : 1);
  return {
    ratio: (): number => (item().mediaType === "video" ? (own() ?? known.get(item().id) ?? told()) : told()),
    report(width: number, height: number, source: "poster" | "video"): void {
      const { id, mediaType, width: knownWidth, height: knownHeight } = item();
      if (mediaType !== "video" || !(width > 0 && height > 0)) return;
      if (source === "poster" && (hasFilmTold || (knownWidth > 0 && knownHeight > 0))) return;
      hasFilmTold ||= source === "video";
      const ratio = width / height;
      if (!(ratio >= LEAST && ratio <= MOST)) return;
      known.delete(id);
      if (Math.abs(ratio / told() - 1) <= TOLERANCE) return void setOwn(undefined);
      known.set(id, ratio);
      if (known.size > KEPT) known.delete(known.keys().next().value!);
      setOwn(ratio);
    },
  };
}

import { perProject } from "@ground/basics";
import { createSignal } from "solid-js";

/**
 * Which stretches between keyframes are selected in the timeline, for easing them. A stretch is named by the
 * keyframe that it starts at.
 */

const selection = perProject(() => {
  const [version, setVersion] = createSignal(0);
  const [focused, setFocused] = createSignal<number | null>(null);
  return {
    segments: new Set<number>(),
    /** Keyframes that were picked as such, by marquee or with Shift, and so not for their easing alone. */
    picked: new Set<number>(),
    /** The focused stretch and its siblings. Their keyframes are selected, but not meant. */
    alongside: new Set<number>(),
    focused,
    setFocused,
    version,
    changed: () => void setVersion((count) => count + 1),
  };
});

export function setSegmentSelected(keyframe: number, on: boolean): void {
  const { segments, changed } = selection();
  if (segments.has(keyframe) === on) return;
  if (on) segments.add(keyframe);
  else segments.delete(keyframe);
  changed();
}

export const isSegmentSelected = (keyframe: number): boolean => selection().segments.has(keyframe);

export function clearSegmentSelection(): void {
  const { segments, picked, changed } = selection();
  picked.clear();
  if (!segments.size) return;
  segments.clear();
  changed();
}

export function setPickedAsKeyframe(keyframe: number, on: boolean): void {
  const { picked } = selection();
  if (on) picked.add(keyframe);
  else picked.delete(keyframe);
}

export function isSelectedAsSegmentOnly(keyframe: number): boolean {
  const { segments, alongside, picked } = selection();
  return (segments.has(keyframe) || alongside.has(keyframe)) && !picked.has(keyframe);
}

/** Reactive, in the order in which they were selected. */
function listSelectedSegments(): number[] {
  const { segments, version } = selection();
  version();
  return [...segments];
}

/** The stretch that the easing panel shows, with those of the same moment that are eased along with it. */
export function focusSegment(keyframe: number, siblings: readonly number[] = []): void {
  const kept = selection();
  kept.alongside = new Set([keyframe, ...siblings]);
  kept.setFocused(keyframe);
}

export function clearFocusedSegment(): void {
  const kept = selection();
  kept.alongside = new Set();
  kept.setFocused(null);
}

/** The stretch that copying and pasting an easing means. Reactive. */
export const getActiveSegment = (): number | null =>
  selection().focused() ?? listSelectedSegments()[0] ?? null;

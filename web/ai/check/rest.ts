import { clipRate } from "@engine/clips";
import { layoutText, textLinesOf } from "@engine/text";
import { listLayerAnimators, sortedKeyframesOf } from "@engine/text-animator";
import { findKeyframeTrack, keyframesOf } from "@engine/world/animation";
import type { EditorWorld } from "@engine/world/core";

/** How layers look when they stand still: after they came in and before they leave. */

export interface Box {
  x: number;
  y: number;
  w: number;
  h: number;
}

/** The box around the letters of a text, in its own units; null where there are none. Its layer's box is larger. */
export function lettersOf(world: EditorWorld, text: number): Box | null {
  if (!textLinesOf(world, text)?.length) layoutText(world, text);
  const tokens = (textLinesOf(world, text) ?? []).flat().filter(({ chars }) => chars.trim());
  if (!tokens.length) return null;
  const x = Math.min(...tokens.map(({ left }) => left));
  const y = Math.min(...tokens.map(({ top }) => top));
  const right = Math.max(...tokens.map((token) => token.right));
  const bottom = Math.max(...tokens.map((token) => token.bottom));
  return { x, y, w: right - x, h: bottom - y };
}

/** Where a layer ends up that moves by keyframes. */
export function restingPlace(world: EditorWorld, eid: number, { x = 0, y = 0 }: { x?: number; y?: number }) {
  const restOn = (axis: "x" | "y") => {
    const track = findKeyframeTrack(world, eid, `position.${axis}`);
    const last = track === null ? undefined : keyframesOf(world, track).at(-1);
    return last === undefined ? undefined : world.components.Keyframe.value[last];
  };
  return { x: restOn("x") ?? x, y: restOn("y") ?? y };
}

const MOVING = /^(position|offset|scale|rotation|width|height)/;

/** When a layer stands still, in frames of the timeline. One that never does counts while it is seen. */
export function restOf(world: EditorWorld, eid: number): { start: number; end: number } {
  const { Cache, Computed, Keyframe, KeyframeTrack } = world.components;
  const seenAt = (key: number) =>
    (Computed.delay[eid] ?? 0) + (Keyframe.time[key] ?? 0) / clipRate(world, eid);
  const seen = { start: Computed.start[eid] ?? 0, end: Computed.end[eid] ?? Number.POSITIVE_INFINITY };
  let { start, end } = seen;
  for (const animation of listLayerAnimators(world, eid)) {
    const keys = sortedKeyframesOf(world, animation);
    const [first, last] = [keys[0], keys.at(-1)];
    if (first === undefined || last === undefined) continue;
    const isLeaving = (Keyframe.value[first] ?? 0) > (Keyframe.value[last] ?? 0);
    if (isLeaving) end = Math.min(end, seenAt(first));
    else start = Math.max(start, seenAt(last));
  }
  for (const track of Cache.keyframeTracks[eid] ?? []) {
    const last = MOVING.test(KeyframeTrack.property[track] ?? "")
      ? keyframesOf(world, track).at(-1)
      : undefined;
    if (last !== undefined) start = Math.max(start, seenAt(last));
  }
  return start < end ? { start, end } : seen;
}

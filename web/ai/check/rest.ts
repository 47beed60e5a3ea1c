import { clipRate } from "@document/clips";
import { listLayerAnimators, sortedKeyframesOf } from "@document/text-animator";
import { matrixAtRest } from "@document/transforms";
import { keyframesOf } from "@document/world/animation";
import type { EditorWorld } from "@document/world/core";
import {
  type Affine,
  multiplyAffine,
  transformedRectBounds,
  translationAffine,
} from "@document/world/geometry";
import { layoutText, textLinesOf } from "@picture/text";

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

/** How a layer lies in what holds it once it stands still, after the last of its keyframes. */
export const restingMatrix = (world: EditorWorld, eid: number): Affine =>
  matrixAtRest(world, eid, Number.POSITIVE_INFINITY);

/** The box around a box that was turned, scaled and moved. */
export function boxThrough(matrix: Affine, { x, y, w, h }: Box): Box {
  const placed = multiplyAffine(matrix, translationAffine(x, y));
  const { minX, minY, maxX, maxY } = transformedRectBounds(placed, w, h);
  return { x: minX, y: minY, w: maxX - minX, h: maxY - minY };
}

const MOVING = /^(position|offset|scale|rotation|width|height)/;

interface Motion {
  start: number;
  end: number;
  isLeaving: boolean;
}

/** When a layer moves, in frames of the timeline. */
export function motionsOf(world: EditorWorld, eid: number): Motion[] {
  const { Cache, Computed, Keyframe, KeyframeTrack } = world.components;
  const seenAt = (key: number) =>
    (Computed.delay[eid] ?? 0) + (Keyframe.time[key] ?? 0) / clipRate(world, eid);
  const between = (keys: readonly number[], canLeave: boolean): Motion[] => {
    const [first, last] = [keys[0], keys.at(-1)];
    if (first === undefined || last === undefined) return [];
    const isLeaving = canLeave && (Keyframe.value[first] ?? 0) > (Keyframe.value[last] ?? 0);
    return [{ start: seenAt(first), end: seenAt(last), isLeaving }];
  };
  const tracks = (Cache.keyframeTracks[eid] ?? []).filter((track) =>
    MOVING.test(KeyframeTrack.property[track] ?? ""),
  );
  return [
    ...listLayerAnimators(world, eid).flatMap((one) => between(sortedKeyframesOf(world, one), true)),
    ...tracks.flatMap((track) => between(keyframesOf(world, track), false)),
  ];
}

/** When a layer stands still, in frames of the timeline. One that never does counts while it is seen. */
export function restOf(world: EditorWorld, eid: number): { start: number; end: number } {
  const { Computed } = world.components;
  const seen = { start: Computed.start[eid] ?? 0, end: Computed.end[eid] ?? Number.POSITIVE_INFINITY };
  const motions = motionsOf(world, eid);
  const start = Math.max(seen.start, ...motions.flatMap((one) => (one.isLeaving ? [] : one.end)));
  const end = Math.min(seen.end, ...motions.flatMap((one) => (one.isLeaving ? one.start : [])));
  return start < end ? { start, end } : seen;
}

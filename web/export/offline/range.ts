import { listLayerAnimators } from "@document/text-animator";
import { findKeyframeTrack, keyframesOf, workAreaOf } from "@document/world/animation";
import {
  ChildOf,
  type EditorWorld,
  hasComponent,
  noneOf,
  PaintKind,
  queryEntities,
} from "@document/world/core";

export interface ExportFrameRange {
  start: number;
  end: number;
  frames: number;
}

const clampInto = (value: number, low: number, high: number, otherwise: number) =>
  Number.isFinite(value) ? Math.min(high, Math.max(low, value)) : otherwise;

/** The frames to export: the work area, else all from where the scene is trimmed to its end. */
export function exportFrameRange(
  end: number,
  trimmedStart: number,
  workarea?: { start: number; end: number } | null,
): ExportFrameRange {
  const last = Number.isFinite(end) ? Math.max(0, end) : 0;
  if (workarea) {
    const from = clampInto(workarea.start, 0, last, 0);
    const to = clampInto(workarea.end, from, last, last);
    if (to > from) return { start: from, end: to, frames: to - from };
  }
  const start = clampInto(trimmedStart, 0, last, 0);
  return { start, end: last, frames: last - start };
}

/** On the scene's own clock: within another scene it may begin late. */
export function sceneFrameRange(world: EditorWorld, scene: number): ExportFrameRange {
  const { Computed, Trim } = world.components;
  const begin = Computed.delay[scene] ?? 0;
  const end = (Computed.end[scene] ?? 0) - begin;
  return exportFrameRange(
    end,
    hasComponent(world, scene, Trim) ? (Computed.start[scene] ?? 0) - begin : 0,
    workAreaOf(world, scene),
  );
}

/** How many frames a span has at another rate. Whatever lasts at all gives one. */
export const convertFrameCount = (frames: number, fromRate: number, toRate: number): number =>
  Math.max(frames > 0 ? 1 : 0, Math.floor((frames * toRate) / fromRate + 1e-6));

/** The least and the most opaque that an entity is over all its time. */
function opacityRange(world: EditorWorld, eid: number): [least: number, most: number] {
  const { Appearance, Keyframe } = world.components;
  const track = findKeyframeTrack(world, eid, "opacity");
  const keyframes = track === null ? [] : keyframesOf(world, track);
  const values = keyframes.length
    ? keyframes.map((keyframe) => Number(Keyframe.value[keyframe]))
    : [(hasComponent(world, eid, Appearance) ? Appearance.opacity[eid] : null) ?? 1];
  return [Math.min(...values), Math.max(...values)];
}

/** Whether a scene's shape leaves parts of its box free. */
function hasOpenCorners(world: EditorWorld, scene: number): boolean {
  const { Cache, CornerRadius, MixedCornerRadius } = world.components;
  if (Cache.masks[scene]?.length) return true;
  const isMixed = hasComponent(world, scene, MixedCornerRadius);
  const radii = isMixed ? Object.values(MixedCornerRadius) : [CornerRadius];
  const isRound = isMixed || hasComponent(world, scene, CornerRadius);
  const corners = ["topLeft", "topRight", "bottomRight", "bottomLeft"];
  const channels = isMixed ? corners.map((corner) => `mixedVertexRadius.${corner}`) : ["vertexRadius"];
  return (
    (isRound && radii.some((radius) => (radius[scene] ?? 0) > 0)) ||
    channels.some((channel) => findKeyframeTrack(world, scene, channel) !== null)
  );
}

export type SceneGround = "opaque" | "fading" | "clear";

/**
 * Whether something behind a scene can shine through: never where it has an opaque fill of one colour, and only for a
 * while where that fades.
 */
export function sceneGround(world: EditorWorld, scene: number): SceneGround {
  const { Deleted, Hidden, Paint, Stroke } = world.components;
  const [least, most] = opacityRange(world, scene);
  if (most < 1 || hasOpenCorners(world, scene)) return "clear";
  const grounds = queryEntities(world, [Paint, noneOf(Deleted, Hidden, Stroke), ChildOf(scene)])
    .filter((fill) => Paint[fill] === PaintKind.SOLID)
    .map((fill) => opacityRange(world, fill));
  const isAnimated = listLayerAnimators(world, scene).length > 0;
  if (least >= 1 && !isAnimated && grounds.some(([faintest]) => faintest >= 1)) return "opaque";
  return grounds.some(([, strongest]) => strongest >= 1) ? "fading" : "clear";
}

export const sceneHasTransparency = (world: EditorWorld, scene: number): boolean =>
  sceneGround(world, scene) !== "opaque";

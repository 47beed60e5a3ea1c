import { readTextAnimator } from "@document/text-animator";
import { readMatrix } from "@document/transforms";
import { type FrameRange, getClipFrameRange } from "@document/world/animation";
import { ChildOf, type EditorWorld, hasComponent, noneOf, queryEntities, rootOf } from "@document/world/core";
import { invertAffine, multiplyAffine, type Point, translationAffine } from "@document/world/geometry";
import type { DrawEntity, DrawPass } from "@picture/render/draw";
import { frameAround } from "@picture/render/extent";
import type { Displacements } from "@picture/render/extent/drawn-bounds";
import { scaleChannelsToRepeats } from "@picture/text";
import { effectsOf } from "../document/adjustments";
import { moveSubtree } from "../pass/moved-subtree";
import { dropOwnRegion } from "../pass/own-region";
import { drawCopiesFromAtlas } from "./atlas";
import { boundsOfCopies, repeatedBox, repeatSpaceOf, repetitionOf } from "./repeat-space";
import { computeRepeatTiling, listRepeatTiles, shiftTileTime, tileDelayFrames } from "./tiles";
import { canShowOtherTimes, RepeatTimeSampler } from "./time-sampler";

const inPass = new Set<number>();

const isRepeated = (world: EditorWorld, layer: number): boolean =>
  effectsOf(world, layer).length > 0 &&
  repetitionOf(world, layer) !== null &&
  // Copies beside all frames have no end: a picture of the layer shows one.
  (world.velkFrame !== null || frameAround(world, layer) !== null);

const appliesTo = (world: EditorWorld, layer: number): boolean =>
  !inPass.has(layer) && !hasComponent(world, layer, world.components.IsMask) && isRepeated(world, layer);

/** Whether the frame that a layer lies in begins anew after its end. */
function loops(world: EditorWorld, layer: number): boolean {
  if (world.mode !== "realtime") return world.velkLoops ?? false;
  const { Playback } = world.components;
  return Playback.loop[rootOf(world, layer)] === 1;
}

/** From the first to the last frame of a layer that has anything of its own to show: what was cut off is still there. */
function wholeFrameRange(world: EditorWorld, layer: number): FrameRange {
  const { Cache, Keyframe, Trim } = world.components;
  const { start, end } = getClipFrameRange(world, layer);
  if (!hasComponent(world, layer, Trim)) return { start, end };
  const stops = (Cache.keyframeTracks[layer] ?? []).map((track) => Cache.keyframes[track]?.at(-1));
  const last = Math.max(0, ...stops.map((stop) => (stop === undefined ? 0 : (Keyframe.time[stop] ?? 0))));
  return { start: Math.min(start, 0), end: Math.max(end, last + 1) };
}

/** Draws a layer again and again. False when one copy is all there is to see. */
export function drawRepeated(world: EditorWorld, layer: number, draw: DrawEntity): boolean {
  const target = world.ctx;
  const repetition = target && appliesTo(world, layer) ? repetitionOf(world, layer) : null;
  if (!target || !repetition) return false;
  const { params, owner } = repetition;
  const { width, height } = target.canvas;
  const context = target.getTransform();
  const place = repeatSpaceOf(world, layer, repetition, context, width, height);
  if (!place) return false;
  const tiles = listRepeatTiles(params, place.cell, place.view, animatorReach(world, layer), place.ink);
  if (tiles.length < 2) return false;

  const { Computed } = world.components;
  const now = Computed.localTime[layer] ?? 0;
  const isLooping = loops(world, layer);
  const { start, end } = isLooping ? getClipFrameRange(world, layer) : wholeFrameRange(world, layer);
  const frames = tiles.map((tile) =>
    shiftTileTime(now, tileDelayFrames(params, tile, world.frameRate), start, end, isLooping),
  );
  const isDelayed = frames.some((frame) => frame !== now) && canShowOtherTimes(world, layer);
  const sampler = isDelayed ? new RepeatTimeSampler(world, layer) : null;

  const back = invertAffine(place.space);
  const moves = tiles.map(({ dx, dy }) =>
    multiplyAffine(multiplyAffine(place.space, translationAffine(dx, dy)), back),
  );
  const home = tiles.findIndex(({ i, j }) => i === 0 && j === 0);
  const { hitRegions } = world;
  inPass.add(layer);
  try {
    if (owner === layer) {
      const copies = moves.map(({ e: x, f: y }, at) => ({ x, y, frame: sampler ? frames[at] : now }));
      const regions = drawCopiesFromAtlas(world, layer, draw, context, copies, home, sampler);
      if (regions) {
        dropOwnRegion(world, layer, regions, 0);
        hitRegions.push(...regions);
        return true;
      }
    }
    for (const [at, move] of moves.entries()) {
      const before = hitRegions.length;
      sampler?.set(frames[at]);
      const moveBack = at === home ? null : moveSubtree(world, layer, move);
      target.save();
      try {
        if (at !== home) target.setTransform(multiplyAffine(move, context));
        draw(world, layer);
      } finally {
        target.restore();
        moveBack?.();
      }
      // Only the layer itself answers the pointer.
      if (at === home) dropOwnRegion(world, layer, hitRegions, before);
      else hitRegions.length = before;
    }
  } finally {
    inPass.delete(layer);
    sampler?.restore();
  }
  return true;
}

/**
 * One step of the copies along the layer's own axes, in its units. Text animators count in these, so that a move of one
 * step loops.
 */
export function getRepeatPeriod(world: EditorWorld, layer: number): { x?: number; y?: number } | null {
  const repetition = effectsOf(world, layer).length ? repetitionOf(world, layer) : null;
  if (repetition?.owner !== layer) return null;
  const m = readMatrix(world.components.LocalTransform, layer);
  const { minX, minY, maxX, maxY } = repeatedBox(world, layer, m);
  const { across, down, sx, sy } = computeRepeatTiling(repetition.params, maxX - minX, maxY - minY);
  const along = (u: number, v: number): number | undefined => {
    const length = Math.hypot(u, v);
    const isAcross = Math.abs(u) >= Math.abs(v);
    if (!(length > 0) || !(isAcross ? across : down)) return undefined;
    const isStraight = Math.min(Math.abs(u), Math.abs(v)) <= 1e-6 * length;
    return (isAcross ? sx : sy) / (isStraight ? Math.max(Math.abs(u), Math.abs(v)) : length);
  };
  return { x: along(m.a, m.b), y: along(m.c, m.d) };
}

/** How far the layer's animators can bring it out of its place, in its parent's units. */
function animatorReach(world: EditorWorld, layer: number): Point {
  const { Deleted, Hidden, TextAnimator } = world.components;
  const { a, b, c, d } = readMatrix(world.components.LocalTransform, layer);
  const reach = { x: 0, y: 0 };
  for (const animator of queryEntities(world, [TextAnimator, noneOf(Deleted, Hidden), ChildOf(layer)])) {
    const channels = scaleChannelsToRepeats(world, layer, readTextAnimator(world, animator).channels);
    reach.x += Math.abs(channels?.x ?? 0) * Math.hypot(a, b);
    reach.y += Math.abs(channels?.y ?? 0) * Math.hypot(c, d);
  }
  return reach;
}

export const repeatPass: DrawPass = { appliesTo, draw: drawRepeated };

/** Within what the copies of a repeated layer are seen; null for any other layer. */
export const copiesOf: Displacements["copies"] = (world, layer, place) =>
  appliesTo(world, layer) ? boundsOfCopies(world, layer, place) : null;

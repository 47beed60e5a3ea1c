import { readMatrix } from "@document/transforms";
import {
  type EditorWorld,
  EffectType,
  entitySubtree,
  type HitRegion,
  hasComponent,
  isLayer,
} from "@document/world/core";
import { type Affine, multiplyAffine, translationAffine } from "@document/world/geometry";
import { createScratches } from "@ground/page/scratch";
import { blendModeOf } from "@picture/paint";
import type { DrawEntity } from "@picture/render/draw";
import { drawnBounds } from "@picture/render/extent";
import { adjustmentsFor } from "../document/adjustments";
import { isSpecialEffect, shaderEffectDefinition } from "../document/layer-effects";
import { moveSubtree } from "../pass/moved-subtree";
import type { RepeatTimeSampler } from "./time-sampler";

/** A copy to be drawn: where it stands from the layer itself, in the context's pixels, and the frame that it shows. */
export interface Copy {
  x: number;
  y: number;
  frame: number;
}

/** Fewer copies, and copies of less, are drawn as quickly one by one. */
const LEAST_COPIES = 8;
const LEAST_LAYERS = 4;
const LONGEST_SIDE = 2048;
const MOST_PIXELS = 4096 * 4096;
/** Copies stand on whole pixels, or between two of them at one of so many places. */
const PLACES = 4;

const scratchCanvas = createScratches();
let level = 0;

/** Whether a picture of the layer can stand for it: nothing in it may depend on what lies beneath. */
function isWorthAPicture(world: EditorWorld, layer: number): boolean {
  const { Cache, Effect, Hidden, Transition } = world.components;
  const members = entitySubtree(world, layer);
  if (members.filter((eid) => isLayer(world, eid)).length < LEAST_LAYERS) return false;
  return members.every((eid) => {
    if (blendModeOf(world, eid) !== 0 || hasComponent(world, eid, Transition)) return false;
    if (Cache.masks[eid]?.length || adjustmentsFor(world, eid).length) return false;
    return (Cache.effects[eid] ?? []).every(
      (effect) =>
        hasComponent(world, effect, Hidden) ||
        (Effect.type[effect] === EffectType.SHADER && isSpecialEffect(shaderEffectDefinition(world, effect))),
    );
  });
}

interface Cell {
  frame: number;
  /** Where between two pixels the copy stands. */
  x: number;
  y: number;
}

/**
 * Draws each distinct copy once and puts the others on the canvas as pictures of it. Answers the regions of the copy
 * at index `home`, or null when all are to be drawn one by one.
 */
export function drawCopiesFromAtlas(
  world: EditorWorld,
  layer: number,
  draw: DrawEntity,
  space: Affine,
  copies: readonly Copy[],
  home: number,
  sampler: RepeatTimeSampler | null,
): HitRegion[] | null {
  const target = world.ctx!;
  if (world.mode !== "realtime" || copies.length < LEAST_COPIES) return null;
  if (target.globalCompositeOperation !== "source-over" || (target.filter && target.filter !== "none")) {
    return null;
  }
  if (!isWorthAPicture(world, layer)) return null;

  const cells = new Map<string, Cell>();
  const placed = copies.map(({ x, y, frame }) => {
    const [toX, toY] = [Math.round(x * PLACES) / PLACES, Math.round(y * PLACES) / PLACES];
    const [left, top] = [Math.floor(toX), Math.floor(toY)];
    const cell = { frame, x: toX - left, y: toY - top };
    const key = `${frame} ${cell.x} ${cell.y}`;
    if (!cells.has(key)) cells.set(key, cell);
    return { left, top, key };
  });
  const ink = inkOf(world, layer, sampler, new Set(copies.map(({ frame }) => frame)));
  if (!ink) return null;
  const [across, down] = [ink.right - ink.left, ink.bottom - ink.top];
  const columns = Math.ceil(Math.sqrt(cells.size));
  const rows = Math.ceil(cells.size / columns);
  if (Math.max(across, down) > LONGEST_SIDE || columns * across * rows * down > MOST_PIXELS) return null;
  const atlas = scratchCanvas(level, columns * across, rows * down);
  if (!atlas) return null;

  const corners = new Map<string, { x: number; y: number }>();
  const { ctx, hitRegions } = world;
  let regions: HitRegion[] = [];
  level++;
  try {
    world.ctx = atlas as unknown as CanvasRenderingContext2D;
    for (const [key, cell] of cells) {
      const at = corners.size;
      const corner = { x: (at % columns) * across, y: Math.floor(at / columns) * down };
      corners.set(key, corner);
      sampler?.set(cell.frame);
      world.hitRegions = [];
      const by = translationAffine(corner.x - ink.left + cell.x, corner.y - ink.top + cell.y);
      const moveBack = moveSubtree(world, layer, by);
      atlas.save();
      try {
        atlas.beginPath();
        atlas.rect(corner.x, corner.y, across, down);
        atlas.clip();
        atlas.setTransform(multiplyAffine(by, space));
        draw(world, layer);
      } finally {
        atlas.restore();
        moveBack();
      }
      if (key === placed[home].key) regions = world.hitRegions;
    }
  } finally {
    level--;
    world.ctx = ctx;
    world.hitRegions = hitRegions;
  }
  target.save();
  target.resetTransform();
  for (const { left, top, key } of placed) {
    const { x, y } = corners.get(key)!;
    target.drawImage(atlas.canvas, x, y, across, down, ink.left + left, ink.top + top, across, down);
  }
  target.restore();
  return regions;
}

/** What the layer covers of the canvas in all the frames; null when that is nothing. */
function inkOf(
  world: EditorWorld,
  layer: number,
  sampler: RepeatTimeSampler | null,
  frames: ReadonlySet<number>,
) {
  const ink = { left: Infinity, top: Infinity, right: -Infinity, bottom: -Infinity };
  for (const frame of frames) {
    sampler?.set(frame);
    const drawn = drawnBounds(world, layer, readMatrix(world.components.WorldTransform, layer));
    if (!drawn) return null;
    // Edges are soft, and copies may stand between two pixels.
    ink.left = Math.min(ink.left, Math.floor(drawn.minX) - 1);
    ink.top = Math.min(ink.top, Math.floor(drawn.minY) - 1);
    ink.right = Math.max(ink.right, Math.ceil(drawn.maxX) + 1);
    ink.bottom = Math.max(ink.bottom, Math.ceil(drawn.maxY) + 1);
  }
  return ink;
}

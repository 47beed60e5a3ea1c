/*
 * Takes a picture of a single layer by pointing the world at a scratch canvas as large as the real
 * one, drawing the layer there in its usual place, and copying the part within its bounds to the
 * target. The world's context and hit regions are put back before anything is copied, even after
 * an error.
 */
import { readMatrix } from "@document/transforms";
import { type EditorWorld, parentOf } from "@document/world/core";
import type { Affine } from "@document/world/geometry";
import { createScratches } from "@ground/page/scratch";
import { drawEntity } from "@picture/render/draw";
import { layerBoxBounds } from "@picture/render/extent";

const scratchCanvas = createScratches();

/** From a layer's parent to the canvas's pixels. */
function parentSpace(world: EditorWorld, eid: number): Affine {
  const parent = parentOf(world, eid);
  if (parent !== null) return readMatrix(world.components.WorldTransform, parent);
  // A layer without a parent stands directly under the camera: a zoom of 2 at resolution 2 gives a
  // scale of 4.
  const { camera, resolution } = world;
  const scaled = (value: number) => value * resolution;
  const { a, b, c, d, e, f } = camera;
  return { a: scaled(a), b: scaled(b), c: scaled(c), d: scaled(d), e: scaled(e), f: scaled(f) };
}

/** Puts the picture of one layer, as the canvas shows it now, on another canvas. False when there is none. */
export function captureNodeToCanvas(
  world: EditorWorld,
  eid: number,
  target: HTMLCanvasElement | OffscreenCanvas,
): boolean {
  const { Computed, WorldTransform } = world.components;
  const { ctx, hitRegions } = world;
  if (!ctx || !(Computed.width[eid] > 0 && Computed.height[eid] > 0)) return false;
  const { width, height } = ctx.canvas;
  const scratch = width && height ? scratchCanvas(0, width, height) : null;
  if (!scratch) return false;
  world.ctx = scratch as unknown as CanvasRenderingContext2D;
  // An empty list collects the regions of this extra drawing, so the real ones don't get them
  // twice.
  world.hitRegions = [];
  try {
    scratch.setTransform(parentSpace(world, eid));
    drawEntity(world, eid);
  } catch (error) {
    console.error("[velk-shaders] node capture failed", error);
    return false;
  } finally {
    world.ctx = ctx;
    world.hitRegions = hitRegions;
  }
  const { minX, minY, maxX, maxY } = layerBoxBounds(world, eid, readMatrix(WorldTransform, eid));
  // Rounds outwards and stays on the canvas: from -3.4 to 10.2 gives left 0 and a width of 11.
  const left = Math.max(0, Math.floor(minX));
  const top = Math.max(0, Math.floor(minY));
  const wide = Math.min(width, Math.ceil(maxX)) - left;
  const high = Math.min(height, Math.ceil(maxY)) - top;
  // Returns before the target is touched, so it keeps its earlier picture.
  if (wide < 2 || high < 2) return false;
  if (target.width !== wide || target.height !== high) {
    target.width = wide;
    target.height = high;
  }
  const context = target.getContext("2d") as CanvasRenderingContext2D | null;
  if (!context) return false;
  context.clearRect(0, 0, wide, high);
  context.drawImage(scratch.canvas, left, top, wide, high, 0, 0, wide, high);
  return true;
}

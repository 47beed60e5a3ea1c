/*
 * Draws one layer through the ordinary drawing code by lending the world another context, then
 * cuts its visible box out into the target. Every early false leaves the target's old picture
 * untouched.
 */
import type { EditorWorld } from "@engine/world/core";
import { parentOf } from "@engine/world/core";
import { drawEntity } from "./entity";

const MIN_SIDE_PX = 2;

let scratch: HTMLCanvasElement | null = null;
const captured = new Set<number>();

/**
 * Makes a canvas hold what the person's canvas shows of a layer, drawn alone. False when nothing of it is in sight
 * or drawing fails.
 */
export function captureNodeToCanvas(world: EditorWorld, eid: number, target: HTMLCanvasElement): boolean {
  const { canvas, camera, ctx, hitRegions, resolution } = world;
  const { WorldBounds, WorldTransform: placed } = world.components;
  // A template may ask for pictures while it is being drawn for one.
  if (!canvas || !ctx || captured.has(eid)) return false;
  const left = Math.max(0, Math.floor(WorldBounds.minX[eid] ?? 0));
  const top = Math.max(0, Math.floor(WorldBounds.minY[eid] ?? 0));
  const width = Math.min(canvas.width, Math.ceil(WorldBounds.maxX[eid] ?? 0)) - left;
  const height = Math.min(canvas.height, Math.ceil(WorldBounds.maxY[eid] ?? 0)) - top;
  // Written as a negation so that NaN bounds are refused too.
  if (!(width >= MIN_SIDE_PX && height >= MIN_SIDE_PX)) return false;

  scratch ??= document.createElement("canvas");
  // As large as the world's canvas, so that the layer's world bounds also locate it here.
  if (scratch.width !== canvas.width) scratch.width = canvas.width;
  if (scratch.height !== canvas.height) scratch.height = canvas.height;
  const drawing = scratch.getContext("2d");
  const copy = target.getContext("2d");
  if (!drawing || !copy) return false;
  // The scratch canvas is shared by all captures: this removes the last one's pixels and state.
  drawing.reset();
  const parent = parentOf(world, eid);
  if (parent === null) {
    const { a, b, c, d, e, f } = camera;
    // Without a parent the camera sets the space. Its offsets are scaled as well: at resolution 2,
    // an e of 100 becomes 200.
    drawing.setTransform(new DOMMatrix([a, b, c, d, e, f].map((part) => part * resolution)));
  } else {
    const { a, b, c, d, e, f } = placed;
    drawing.setTransform(a[parent], b[parent], c[parent], d[parent], e[parent], f[parent]);
  }
  captured.add(eid);
  // Regions noted during the capture land in a throwaway list. Both fields must be put back even
  // when drawing throws, hence the finally.
  Object.assign(world, { ctx: drawing, hitRegions: [] });
  try {
    drawEntity(world, eid);
  } catch (error) {
    console.error("[velk-shaders] node capture failed", error);
    return false;
  } finally {
    captured.delete(eid);
    Object.assign(world, { ctx, hitRegions });
  }
  // Setting a canvas's size reallocates it even if the value is the same.
  if (target.width !== width) target.width = width;
  if (target.height !== height) target.height = height;
  copy.clearRect(0, 0, width, height);
  copy.drawImage(scratch, left, top, width, height, 0, 0, width, height);
  return true;
}

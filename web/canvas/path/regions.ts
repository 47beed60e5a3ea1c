/*
 * Geometry for hit regions: one over the whole canvas, squares about a point, the pointer's place
 * and a test for closeness.
 */
import { pushHudRegion } from "@canvas/hud";
import type { EditorWorld, HitRegion } from "@document/world/core";
import type { Point, Quad } from "@document/world/geometry";

/** A region over the whole canvas: while it is there, no layer below takes the pointer. */
export function pushWholeCanvas(world: EditorWorld, id: string, callback: HitRegion["callback"]): void {
  // Without a canvas both sizes are 0, so the region is still pushed but has no area.
  const { width, height } = world.canvas ?? { width: 0, height: 0 };
  const quad: Quad = [
    { x: 0, y: 0 },
    { x: width, y: 0 },
    { x: width, y: height },
    { x: 0, y: height },
  ];
  pushHudRegion(world, id, quad, callback);
}

export function squareAround({ x, y }: Point, side: number): Quad {
  const half = side / 2;
  return [
    { x: x - half, y: y - half },
    { x: x + half, y: y - half },
    { x: x + half, y: y + half },
    { x: x - half, y: y + half },
  ];
}

export const pointerOf = (world: EditorWorld): Point => ({
  x: world.pointer.clientX,
  y: world.pointer.clientY,
});

/**
 * Measured per axis, edges included: with a reach of 5, an offset of (5, 5) is within.
 */
export const isWithin = (a: Point, b: Point, reach: number) =>
  Math.abs(a.x - b.x) <= reach && Math.abs(a.y - b.y) <= reach;

/*
 * Turns a layer's computed position, offset, rotation, skew, scale and flip into a matrix to its
 * parent's space, chains that onto the parent's placement or the camera, and takes flat
 * device-pixel bounds from the result. The steps run in that order and hand data on through
 * component columns, each reading what the one before stored. Sizes and origins in `Computed` must
 * be current first, since without a pivot the point of turning is a share of the box. A parent
 * must be placed before its children.
 */
import { type EditorWorld, hasComponent } from "@document/world/core";
import type { Affine, Point } from "@document/world/geometry";

/** The derived matrices are plain columns; an entity that was never placed reads as the identity. */

const RADIANS = Math.PI / 180;

type MatrixColumns = EditorWorld["components"]["LocalTransform"];

export const readMatrix = (store: MatrixColumns, eid: number): Affine => ({
  a: store.a[eid] ?? 1,
  b: store.b[eid] ?? 0,
  c: store.c[eid] ?? 0,
  d: store.d[eid] ?? 1,
  e: store.e[eid] ?? 0,
  f: store.f[eid] ?? 0,
});

export function writeMatrix(store: MatrixColumns, eid: number, matrix: Affine): void {
  store.a[eid] = matrix.a;
  store.b[eid] = matrix.b;
  store.c[eid] = matrix.c;
  store.d[eid] = matrix.d;
  store.e[eid] = matrix.e;
  store.f[eid] = matrix.f;
}

const hasAnimations = (world: EditorWorld, eid: number) =>
  (world.components.Cache.keyframeTracks[eid]?.length ?? 0) > 0;

function anchorFraction(world: EditorWorld, eid: number, axis: "x" | "y"): number {
  const { Anchor, Computed } = world.components;
  // Keyframe tracks of any property are enough to have the computed anchor read, even without an
  // `Anchor`. With neither, the middle counts, whatever the columns hold.
  if (!hasComponent(world, eid, Anchor) && !hasAnimations(world, eid)) return 0.5;
  return Computed[axis === "x" ? "anchorX" : "anchorY"][eid] ?? Anchor[axis][eid] ?? 0.5;
}

/**
 * The point of the entity's own space about which it turns, skews and scales, for its current or a given
 * size. With `AnchorPosition` this is also the point that `Position` places.
 */
export function transformOrigin(world: EditorWorld, eid: number, width?: number, height?: number): Point {
  const { Pivot, Computed } = world.components;
  // A pivot is a point and not a share of the box, so a given size and the computed origin have no
  // effect on it.
  if (hasComponent(world, eid, Pivot)) return { x: Pivot.x[eid] ?? 0, y: Pivot.y[eid] ?? 0 };
  // With an origin of 10, a width of 200 and an anchor of 0.5, x is 110. A given size of 0 is used
  // as it is.
  return {
    x: (Computed.originX[eid] ?? 0) + (width ?? Computed.width[eid] ?? 0) * anchorFraction(world, eid, "x"),
    y: (Computed.originY[eid] ?? 0) + (height ?? Computed.height[eid] ?? 0) * anchorFraction(world, eid, "y"),
  };
}

/** How far a layer's transform origin lies from its position, where that stands for the corner. */
export function originFromCorner(
  world: EditorWorld,
  eid: number,
  origin = transformOrigin(world, eid),
): Point {
  // The lead shifts x only: in a layer neither turned nor scaled, its own x of 0 lands at position
  // plus offset plus lead.
  return { x: origin.x + (world.components.TextCache.lead[eid] ?? 0), y: origin.y };
}

/** How far a layer's transform origin lies from its position. */
export const originFromPosition = (world: EditorWorld, eid: number, origin?: Point): Point =>
  hasComponent(world, eid, world.components.AnchorPosition)
    ? { x: 0, y: 0 }
    : originFromCorner(world, eid, origin);

/** translate × rotate × skew × scale about the transform origin, multiplied out: it runs for every layer of every frame. */
export function updateLocalTransform(world: EditorWorld, eid: number): void {
  const { Computed, Flip, LocalTransform } = world.components;
  const origin = transformOrigin(world, eid);
  const flips = hasComponent(world, eid, Flip);
  const scaleX = (Computed.scaleX[eid] ?? 1) * (flips ? (Flip.x[eid] ?? 1) : 1);
  const scaleY = (Computed.scaleY[eid] ?? 1) * (flips ? (Flip.y[eid] ?? 1) : 1);
  const rotation = Computed.rotation[eid] ?? 0;
  const skewX = Computed.skewX[eid] ?? 0;
  const skewY = Computed.skewY[eid] ?? 0;

  let a = scaleX;
  let b = 0;
  let c = 0;
  let d = scaleY;
  // Without a turn or skew the matrix is the scale alone, which spares the trigonometry. Angles
  // are in degrees.
  if (rotation !== 0 || skewX !== 0 || skewY !== 0) {
    const cos = Math.cos(rotation * RADIANS);
    const sin = Math.sin(rotation * RADIANS);
    const tanX = skewX === 0 ? 0 : Math.tan(skewX * RADIANS);
    const tanY = skewY === 0 ? 0 : Math.tan(skewY * RADIANS);
    // Scale applies to a point first, so it multiplies whole columns: `a` and `b` by x, `c` and
    // `d` by y.
    a = (cos - sin * tanY) * scaleX;
    b = (sin + cos * tanY) * scaleX;
    c = (cos * tanX - sin) * scaleY;
    d = (sin * tanX + cos) * scaleY;
  }
  // Where the origin has to land in the parent's space. With `AnchorPosition` nothing is added, so
  // it lands on position plus offset.
  const { x: fromX, y: fromY } = originFromPosition(world, eid, origin);
  const x = (Computed.positionX[eid] ?? 0) + (Computed.offsetX[eid] ?? 0) + fromX;
  const y = (Computed.positionY[eid] ?? 0) + (Computed.offsetY[eid] ?? 0) + fromY;
  LocalTransform.a[eid] = a;
  LocalTransform.b[eid] = b;
  LocalTransform.c[eid] = c;
  LocalTransform.d[eid] = d;
  // Subtracting the turned origin keeps that point fixed. Turned by 90 degrees about (50, 20),
  // which must land at (150, 120), `e` is 150 + 20 = 170 and `f` is 120 - 50 = 70.
  LocalTransform.e[eid] = x - a * origin.x - c * origin.y;
  LocalTransform.f[eid] = y - b * origin.x - d * origin.y;
}

/** `WorldTransform` maps to device pixels: it holds the camera and the resolution. */
export function updateWorldTransform(world: EditorWorld, eid: number, parent: number | null): void {
  const { LocalTransform: local, WorldTransform: placed } = world.components;
  // The products below read the local columns without a fallback, so a missing matrix would turn
  // the placement into NaN.
  if (local.a[eid] === undefined) writeMatrix(local, eid, { a: 1, b: 0, c: 0, d: 1, e: 0, f: 0 });
  const { camera, resolution } = world;
  const top = parent === null;
  // A top-level layer takes the camera in place of a parent, its shift multiplied by the
  // resolution too. Deeper layers get both through their parent's stored matrix.
  const a = top ? camera.a * resolution : (placed.a[parent] ?? 1);
  const b = top ? camera.b * resolution : (placed.b[parent] ?? 0);
  const c = top ? camera.c * resolution : (placed.c[parent] ?? 0);
  const d = top ? camera.d * resolution : (placed.d[parent] ?? 1);
  const e = top ? camera.e * resolution : (placed.e[parent] ?? 0);
  const f = top ? camera.f * resolution : (placed.f[parent] ?? 0);
  placed.a[eid] = a * local.a[eid] + c * local.b[eid];
  placed.b[eid] = b * local.a[eid] + d * local.b[eid];
  placed.c[eid] = a * local.c[eid] + c * local.d[eid];
  placed.d[eid] = b * local.c[eid] + d * local.d[eid];
  placed.e[eid] = a * local.e[eid] + c * local.f[eid] + e;
  placed.f[eid] = b * local.e[eid] + d * local.f[eid] + f;
}

/** The device-pixel bounds of the entity's box. */
export function updateWorldBounds(world: EditorWorld, eid: number): void {
  const { Computed, TextCache, WorldTransform: placed, WorldBounds } = world.components;
  const a = placed.a[eid];
  const b = placed.b[eid];
  const c = placed.c[eid];
  const d = placed.d[eid];
  const reach = TextCache.reach[eid];
  // Reach counts from the origin and replaces the width, not the height: -5 to 120 starts 5 before
  // the origin and is 125 wide.
  const left = (Computed.originX[eid] ?? 0) + (reach ? reach.left : 0);
  const top = Computed.originY[eid] ?? 0;
  const width = reach ? reach.right - reach.left : (Computed.width[eid] ?? 0);
  const height = Computed.height[eid] ?? 0;
  const x = a * left + c * top + placed.e[eid];
  const y = b * left + d * top + placed.f[eid];
  const acrossX = a * width;
  const acrossY = b * width;
  const downX = c * height;
  const downY = d * height;
  // Adding only the negative or only the positive edge parts finds the extremes of all four
  // corners, also when mirrored. From x = 100 with edges of -40 and 10, the bounds run from 60 to
  // 110.
  WorldBounds.minX[eid] = x + Math.min(0, acrossX) + Math.min(0, downX);
  WorldBounds.maxX[eid] = x + Math.max(0, acrossX) + Math.max(0, downX);
  WorldBounds.minY[eid] = y + Math.min(0, acrossY) + Math.min(0, downY);
  WorldBounds.maxY[eid] = y + Math.max(0, acrossY) + Math.max(0, downY);
}

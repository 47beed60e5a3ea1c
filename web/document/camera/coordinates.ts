import { placeOnCanvas, readMatrix } from "@document/transforms";
import type { EditorWorld } from "@document/world/core";
import { type Affine, applyAffine, invertAffine, type Point, type Quad } from "@document/world/geometry";
import { createSlots } from "@ground/basics";

/** The box inside a surface layer (local units) into which a template's own canvas is fitted. */
export interface ViewFit {
  originX: number;
  originY: number;
  width: number;
  height: number;
  canvasW: number;
  canvasH: number;
}

/** A card on a template's canvas, in that canvas's units. `quad` replaces the turned rectangle. */
export interface TemplateCard {
  cx: number;
  cy: number;
  width: number;
  height: number;
  /** Radians. */
  rotation?: number;
  quad?: readonly number[];
  slot: number;
}

/** A CSS-pixel point of the canvas in world units. */
export const screenToCanvasPoint = (world: EditorWorld, x: number, y: number): Point =>
  applyAffine(invertAffine(world.camera), x, y);

export function canvasToScreen(world: EditorWorld): Affine {
  const { camera, resolution: r } = world;
  return {
    a: camera.a * r,
    b: camera.b * r,
    c: camera.c * r,
    d: camera.d * r,
    e: camera.e * r,
    f: camera.f * r,
  };
}

/** From the entity's own space to device pixels; without an entity, from the canvas itself. */
export const entityScreenTransform = (world: EditorWorld, eid: number | null): Affine =>
  eid === null ? canvasToScreen(world) : readMatrix(world.components.WorldTransform, eid);

/** Layers tilted in space are seen elsewhere than their flat box lies; whoever draws them says where. */
export interface SpaceProjection {
  /** Tells where device-pixel points of a tilted layer's flat plane are seen; null for a layer that lies flat. */
  makePoseChainMapper(world: EditorWorld, eid: number): ((point: Point) => Point | null) | null;
  /** The same for a single point. It is null behind the viewer. */
  project(world: EditorWorld, eid: number, point: Point): Point | null;
}

export const spaceProjection = createSlots<{ projection: SpaceProjection | null }>("space", {
  projection: null,
});

export const makePoseChainMapper = (world: EditorWorld, eid: number) =>
  spaceProjection.projection?.makePoseChainMapper(world, eid) ?? null;

export const isTilted = (world: EditorWorld, eid: number): boolean =>
  makePoseChainMapper(world, eid) !== null;
export const projectPoint = (world: EditorWorld, eid: number, point: Point): Point | null =>
  spaceProjection.projection ? spaceProjection.projection.project(world, eid, point) : point;

/** The device-pixel corners of the entity's box: top-left, top-right, bottom-right, bottom-left. */
export function entityScreenQuad(world: EditorWorld, eid: number): Quad {
  const { Computed, TextCache } = world.components;
  const matrix = entityScreenTransform(world, eid);
  const reach = TextCache.reach[eid] ?? { left: 0, right: Computed.width[eid] ?? 0 };
  const origin = Computed.originX[eid] ?? 0;
  const [left, right] = [origin + reach.left, origin + reach.right];
  const top = Computed.originY[eid] ?? 0;
  const bottom = top + (Computed.height[eid] ?? 0);
  const quad: Quad = [
    applyAffine(matrix, left, top),
    applyAffine(matrix, right, top),
    applyAffine(matrix, right, bottom),
    applyAffine(matrix, left, bottom),
  ];
  const toSeen = makePoseChainMapper(world, eid);
  return toSeen ? (quad.map((corner) => toSeen(corner) ?? corner) as Quad) : quad;
}

/** A point in world units in those of a frame. */
export const parentToLocalPoint = (world: EditorWorld, eid: number, x: number, y: number): Point =>
  applyAffine(invertAffine(placeOnCanvas(world, eid)), x, y);

const isFinitePoint = ({ x, y }: Point) => Number.isFinite(x) && Number.isFinite(y);

const isWellFormed = (fit: ViewFit) =>
  [fit.originX, fit.originY, fit.width, fit.height, fit.canvasW, fit.canvasH].every(Number.isFinite) &&
  fit.canvasW !== 0 &&
  fit.canvasH !== 0;

/** A device-pixel point in the units of a template's canvas, or null where it has none. */
export function screenToViewCanvasPoint(x: number, y: number, fit: ViewFit, matrix: Affine): Point | null {
  if (!isWellFormed(fit)) return null;
  const determinant = matrix.a * matrix.d - matrix.b * matrix.c;
  if (!Number.isFinite(determinant) || Math.abs(determinant) < 1e-12) return null;
  const scaleX = fit.width / fit.canvasW;
  const scaleY = fit.height / fit.canvasH;
  if (scaleX === 0 || scaleY === 0) return null;
  const local = applyAffine(invertAffine(matrix), x, y);
  const point = { x: (local.x - fit.originX) / scaleX, y: (local.y - fit.originY) / scaleY };
  return isFinitePoint(point) ? point : null;
}

/** The card's corners in device pixels, or null where it has none. */
export function cardToScreenQuad(card: TemplateCard, fit: ViewFit, matrix: Affine): Quad | null {
  if (!isWellFormed(fit) || !isFinitePoint({ x: card.cx, y: card.cy })) return null;
  if (!(card.width > 0) || !(card.height > 0)) return null;
  const scaleX = fit.width / fit.canvasW;
  const scaleY = fit.height / fit.canvasH;
  const place = (x: number, y: number) =>
    applyAffine(matrix, fit.originX + x * scaleX, fit.originY + y * scaleY);

  const { quad } = card;
  if (quad) {
    const corners = [0, 2, 4, 6].map((at) => place(quad[at], quad[at + 1])) as Quad;
    return corners.every(isFinitePoint) ? corners : null;
  }
  const cos = Math.cos(card.rotation ?? 0);
  const sin = Math.sin(card.rotation ?? 0);
  const width = card.width * scaleX;
  const height = card.height * scaleY;
  const across = {
    x: (matrix.a * cos + matrix.c * sin) * width,
    y: (matrix.b * cos + matrix.d * sin) * width,
  };
  const down = {
    x: (matrix.c * cos - matrix.a * sin) * height,
    y: (matrix.d * cos - matrix.b * sin) * height,
  };
  const centre = place(card.cx, card.cy);
  const first = {
    x: centre.x - (across.x + down.x) / 2,
    y: centre.y - (across.y + down.y) / 2,
  };
  if (!isFinitePoint(first)) return null;
  return [
    first,
    { x: first.x + across.x, y: first.y + across.y },
    { x: first.x + across.x + down.x, y: first.y + across.y + down.y },
    { x: first.x + down.x, y: first.y + down.y },
  ];
}

import type { EditorWorld, HitRegion } from "@document/world/core";
import {
  type Affine,
  applyAffine,
  multiplyAffine,
  type Quad,
  transformedRectQuad,
  translationAffine,
} from "@document/world/geometry";

export const ACCENT = "#008CFF";
export const SNAP_COLOUR = "#F43535";
export const FOCUS_COLOUR = "#9D7BFF";
export const WARNING_COLOUR = "#f5a524";

export const roundPixels = (cssPixels: number, resolution: number) =>
  Math.max(1, Math.round(cssPixels * resolution));

export function addQuad(context: CanvasRenderingContext2D, quad: Quad): void {
  context.moveTo(quad[0].x, quad[0].y);
  for (const corner of quad.slice(1)) context.lineTo(corner.x, corner.y);
  context.closePath();
}

const QUADS_A_PATH = 32;

/** Strokes many quads. One path for all would take the browser longer and longer to extend. */
export function strokeQuads(context: CanvasRenderingContext2D, quads: readonly Quad[]): void {
  for (let from = 0; from < quads.length; from += QUADS_A_PATH) {
    context.beginPath();
    for (const quad of quads.slice(from, from + QUADS_A_PATH)) addQuad(context, quad);
    context.stroke();
  }
}

/** A rectangle of a frame's own coordinates, in device pixels. */
export function rectQuad(matrix: Affine, x: number, y: number, width: number, height: number): Quad {
  return transformedRectQuad(multiplyAffine(matrix, translationAffine(x, y)), width, height);
}

export const hudRegion = (id: string, quad: Quad, callback: HitRegion["callback"]): HitRegion => ({
  target: { kind: "hud", id, quad },
  callback,
});

export function pushHudRegion(
  world: EditorWorld,
  id: string,
  quad: Quad,
  callback: HitRegion["callback"],
): void {
  world.hitRegions.push(hudRegion(id, quad, callback));
}

/** The edge of a quad that lies highest on screen, its left end first. */
export function topEdge(quad: Quad) {
  return edge([...quad].sort((a, b) => a.y - b.y || a.x - b.x).slice(0, 2));
}

/** The edge of a quad that lies lowest on screen, its left end first. */
export function bottomEdge(quad: Quad) {
  return edge([...quad].sort((a, b) => b.y - a.y || a.x - b.x).slice(0, 2));
}

function edge(ends: { x: number; y: number }[]) {
  const [from, to] = ends.sort((a, b) => a.x - b.x);
  return {
    from,
    to,
    angle: Math.atan2(to.y - from.y, to.x - from.x),
    length: Math.hypot(to.x - from.x, to.y - from.y),
  };
}

/** Coordinates that run along an edge, scaled by the resolution, with their origin at an offset from its start. */
export function edgeFrame(
  { from, angle }: { from: { x: number; y: number }; angle: number },
  resolution: number,
  outward: number,
): Affine {
  const cos = Math.cos(angle) * resolution;
  const sin = Math.sin(angle) * resolution;
  const rotated = { a: cos, b: sin, c: -sin, d: cos, e: from.x, f: from.y };
  const origin = applyAffine(rotated, 0, -outward);
  return { ...rotated, e: origin.x, f: origin.y };
}

export function useFrame(context: CanvasRenderingContext2D, { a, b, c, d, e, f }: Affine): void {
  context.setTransform(a, b, c, d, e, f);
}

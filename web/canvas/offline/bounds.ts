import { readMatrix } from "@document/transforms";
import { anyOf, ChildOf, type EditorWorld, hasComponent, noneOf, queryEntities } from "@document/world/core";
import type { Bounds } from "@document/world/geometry";
import type { Box } from "@ground/basics";
import { drawnBounds } from "@picture/render/extent";
import type { OfflineScene } from "./scene";

/**
 * What a copied entity covers over some times, in its own units; null when it never shows. Strokes, shadows and all
 * else that reaches beyond a layer belong to it; a scene ends at its edge.
 */
export async function coveredBox(scene: OfflineScene, times: readonly number[]): Promise<Box | null> {
  const { root, world } = scene;
  const box = noEdges();
  const drawn = noEdges();
  // The canvas has no size yet by which to tell what is out of view.
  const { canvas } = world;
  world.canvas = null;
  for (const seconds of times) {
    scene.lay(seconds);
    if (!extend(world, root, box)) continue;
    const bounds = drawnBounds(world, root, readMatrix(world.components.WorldTransform, root));
    if (bounds) cover(drawn, bounds);
  }
  world.canvas = canvas;
  if (!(box.left < box.right && box.top < box.bottom)) return null;
  const reachesOut =
    drawn.left < box.left || drawn.top < box.top || drawn.right > box.right || drawn.bottom > box.bottom;
  if (reachesOut && !hasComponent(world, root, world.components.Scene)) {
    await extendToInk(scene, times, box, drawn);
  }
  return { x: box.left, y: box.top, width: box.right - box.left, height: box.bottom - box.top };
}

type Edges = Record<"left" | "top" | "right" | "bottom", number>;
const noEdges = (): Edges => ({ left: Infinity, top: Infinity, right: -Infinity, bottom: -Infinity });

function cover(edges: Edges, { minX, minY, maxX, maxY }: Bounds): void {
  edges.left = Math.min(edges.left, minX);
  edges.top = Math.min(edges.top, minY);
  edges.right = Math.max(edges.right, maxX);
  edges.bottom = Math.max(edges.bottom, maxY);
}

/** Widens a box to those of an entity and all in it; false for one that doesn't show. */
function extend(world: EditorWorld, eid: number, box: Edges): boolean {
  const { ClipsContent, Computed, Deleted, Geometry, Group, Hidden, IsMask, WorldBounds } = world.components;
  if (hasComponent(world, eid, Hidden) || hasComponent(world, eid, IsMask)) return false;
  if (Computed.visibility[eid] === 0) return false;
  const { minX, minY, maxX, maxY } = WorldBounds;
  cover(box, { minX: minX[eid], minY: minY[eid], maxX: maxX[eid], maxY: maxY[eid] });
  if (hasComponent(world, eid, ClipsContent)) return true;
  const children = queryEntities(world, [anyOf(Geometry, Group), noneOf(Deleted), ChildOf(eid)]);
  for (const child of children) extend(world, child, box);
  return true;
}

const MAX_SIDE = 4096;
/** Of 255. Fainter ends of a shadow are not seen. */
const FAINTEST = 2;

/** Draws all that is within reach, and widens the box to what that left on the canvas. */
async function extendToInk(
  scene: OfflineScene,
  times: readonly number[],
  box: Edges,
  drawn: Edges,
): Promise<void> {
  // One pixel more for soft edges.
  const left = Math.floor(drawn.left) - 1;
  const top = Math.floor(drawn.top) - 1;
  const width = Math.ceil(drawn.right) + 1 - left;
  const height = Math.ceil(drawn.bottom) + 1 - top;
  const scale = Math.min(1, MAX_SIDE / Math.max(width, height));
  const { canvas, context } = scene;
  canvas.width = Math.ceil(width * scale);
  canvas.height = Math.ceil(height * scale);
  scene.frame(left, top, scale);
  const ink = noEdges();
  for (const seconds of times) {
    // Pictures throw shadows, and effects need their programs.
    await scene.step(seconds);
    await scene.drawSharp(false);
    extendToPixels(context.getImageData(0, 0, canvas.width, canvas.height), ink);
  }
  // The last pixel before the box may be the box's own edge, softened.
  const pixel = 1 / scale;
  // A copy may reach beyond the frame.
  const found = {
    left: Math.max(drawn.left, left + ink.left * pixel),
    top: Math.max(drawn.top, top + ink.top * pixel),
    right: Math.min(drawn.right, left + ink.right * pixel),
    bottom: Math.min(drawn.bottom, top + ink.bottom * pixel),
  };
  if (found.left <= box.left - pixel) box.left = found.left;
  if (found.top <= box.top - pixel) box.top = found.top;
  if (found.right >= box.right + pixel) box.right = found.right;
  if (found.bottom >= box.bottom + pixel) box.bottom = found.bottom;
}

function extendToPixels({ data, width, height }: ImageData, ink: Edges): void {
  const isInk = (x: number, y: number) => data[4 * (y * width + x) + 3]! > FAINTEST;
  for (let y = 0; y < height; y++) {
    let first = 0;
    while (first < width && !isInk(first, y)) first++;
    if (first === width) continue;
    let last = width - 1;
    while (!isInk(last, y)) last--;
    ink.left = Math.min(ink.left, first);
    ink.right = Math.max(ink.right, last + 1);
    ink.top = Math.min(ink.top, y);
    ink.bottom = Math.max(ink.bottom, y + 1);
  }
}

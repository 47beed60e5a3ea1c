/*
 * Measures the area that an offline scene's root and its descendants cover over a list of times.
 * The scene is laid for each time, then a recursive walk widens one shared set of edges, so the
 * result is a union.
 */
import { anyOf, ChildOf, type EditorWorld, hasComponent, noneOf, queryEntities } from "@engine/world/core";
import type { OfflineScene } from "./scene";

export interface Box {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** What a copied entity covers over some times, in its own units; null when it never shows. */
export function coveredBox(scene: OfflineScene, times: readonly number[]): Box | null {
  // Inverted infinities give way to the first bounds met; if none come, left stays above right and
  // the result is null.
  const edges = { left: Infinity, top: Infinity, right: -Infinity, bottom: -Infinity };
  // The canvas has no size yet by which to tell what is out of view.
  const { canvas } = scene.world;
  scene.world.canvas = null;
  for (const seconds of times) {
    scene.lay(seconds);
    extend(scene.world, scene.root, edges);
  }
  scene.world.canvas = canvas;
  const { left, top, right, bottom } = edges;
  // Bounds from 0 to 10 at one time and 5 to 30 at another give x 0 and width 30.
  return left < right && top < bottom ? { x: left, y: top, width: right - left, height: bottom - top } : null;
}

type Edges = Record<"left" | "top" | "right" | "bottom", number>;

function extend(world: EditorWorld, eid: number, edges: Edges): void {
  const { ClipsContent, Computed, Deleted, Geometry, Group, Hidden, IsMask, WorldBounds } = world.components;
  // Returning before the children are visited leaves out the whole subtree.
  if (hasComponent(world, eid, Hidden) || hasComponent(world, eid, IsMask)) return;
  if (Computed.visibility[eid] === 0) return;
  edges.left = Math.min(edges.left, WorldBounds.minX[eid]);
  edges.top = Math.min(edges.top, WorldBounds.minY[eid]);
  edges.right = Math.max(edges.right, WorldBounds.maxX[eid]);
  edges.bottom = Math.max(edges.bottom, WorldBounds.maxY[eid]);
  // Its own bounds are already counted, and clipped children can't show beyond them.
  if (hasComponent(world, eid, ClipsContent)) return;
  const children = queryEntities(world, [anyOf(Geometry, Group), noneOf(Deleted), ChildOf(eid)]);
  for (const child of children) extend(world, child, edges);
}

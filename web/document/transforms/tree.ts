import { type EditorWorld, hasComponent, parentOf } from "@document/world/core";
import { fillsParent, updateContainerSize } from "./container";
import { updateCulling } from "./culling";
import { updateLocalTransform, updateWorldBounds, updateWorldTransform } from "./local";

/**
 * Brings the local matrices and container sizes of a subtree up to date, children first, so that a group and
 * its pivot fit what it holds now.
 */
export function settleSubtree(world: EditorWorld, eid: number): void {
  const { Cache, Group } = world.components;
  // The size of a parent that is filled is already known.
  const fills = fillsParent(world, eid);
  if (fills) updateContainerSize(world, eid);
  for (const child of Cache.children[eid] ?? []) settleSubtree(world, child);
  for (const mask of Cache.masks[eid] ?? []) settleSubtree(world, mask);
  if (!fills && hasComponent(world, eid, Group)) updateContainerSize(world, eid);
  updateLocalTransform(world, eid);
}

/** Places a subtree on the canvas, parents first. */
export function placeSubtree(world: EditorWorld, eid: number, parent: number | null): void {
  const { Cache } = world.components;
  updateWorldTransform(world, eid, parent);
  updateWorldBounds(world, eid);
  updateCulling(world, eid, parent);
  for (const child of Cache.children[eid] ?? []) placeSubtree(world, child, eid);
  for (const mask of Cache.masks[eid] ?? []) placeSubtree(world, mask, eid);
}

/** For edits that need a layer's matrices before the frame's own pass. */
export function refreshTransforms(world: EditorWorld, eid: number): void {
  settleSubtree(world, eid);
  placeSubtree(world, eid, parentOf(world, eid));
}

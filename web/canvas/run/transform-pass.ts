/*
 * Works out where layers stand: each root is settled, then placed with what lies under it, and
 * adjustment layers come last because they move targets that already have their places.
 */
import {
  applyAdjustmentTransforms,
  keepTurnedGroups,
  placeSubtree,
  settleSubtree,
  type TransformPass,
  updateLocalTransform,
} from "@document/transforms";
import { anyOf, ChildOf, type EditorWorld, noneOf, queryEntities } from "@document/world/core";

const adjustmentPass: TransformPass = { computeLocalMatrix: updateLocalTransform, reworld: placeSubtree };

/** Sizes and places every layer, then lets adjustment layers move their targets. */
export function runTransformSystem(world: EditorWorld): void {
  if (world.mode === "realtime") keepTurnedGroups(world);
  const { Geometry, Group, AdjustmentLayer, Deleted } = world.components;
  // Whatever has a parent is left out here and reached through its root.
  const layers = [anyOf(Geometry, Group, AdjustmentLayer), noneOf(Deleted, ChildOf("*"))];
  for (const root of queryEntities(world, layers)) {
    settleSubtree(world, root);
    placeSubtree(world, root, null);
  }
  applyAdjustmentTransforms(world, adjustmentPass);
}

import { anyOf, type EditorWorld, noneOf, parentOf, queryEntities } from "@document/world/core";
import { createSlots } from "@ground/basics";

/** How layers move is told by the motion module; the order in which it is asked is fixed here. */
export interface MotionEvaluation {
  /** Sets the computed values of a layer and of its fills, strokes and effects from its authored ones, its animations and its keyframes. */
  evaluateEntityMotion(world: EditorWorld, eid: number): void;
  /** Lets a text animator act on the shape, picture or group it belongs to. */
  applyLayerTextAnimator(world: EditorWorld, animator: number): void;
  /** Forgets the tilts that animators gave to layers, or to one of them, before they are worked out anew. */
  clearLayerTilts(world: EditorWorld, layer?: number): void;
}

export const layerMotion = createSlots<{ evaluation: MotionEvaluation | null }>("layer motion", {
  evaluation: null,
});

/** Moves a single layer that no text animator moves. */
export const moveLayer = (world: EditorWorld, layer: number): void =>
  layerMotion.evaluation?.evaluateEntityMotion(world, layer);

/** An evaluation starts from the authored values, so every layer's comes before the first animator's. */
export function runMotionSystem(world: EditorWorld): void {
  if (!layerMotion.evaluation) return;
  const { Geometry, Group, AdjustmentLayer, Deleted, TextAnimator } = world.components;
  layerMotion.evaluation.clearLayerTilts(world);
  for (const layer of queryEntities(world, [anyOf(Geometry, Group, AdjustmentLayer), noneOf(Deleted)]))
    layerMotion.evaluation.evaluateEntityMotion(world, layer);
  for (const animator of queryEntities(world, [TextAnimator, noneOf(Deleted)]))
    if (parentOf(world, animator) !== null) layerMotion.evaluation.applyLayerTextAnimator(world, animator);
}

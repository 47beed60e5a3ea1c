import { anyOf, type EditorWorld, noneOf, parentOf, queryEntities } from "@engine/world/core";

/** How layers move is told by the motion module; the order in which it is asked is fixed here. */
export interface MotionEvaluation {
  /** Sets the computed values of a layer and of its fills, strokes and effects from its authored ones, its animations and its keyframes. */
  evaluateEntityMotion(world: EditorWorld, eid: number): void;
  /** Lets a text animator act on the shape, picture or group it belongs to. */
  applyLayerTextAnimator(world: EditorWorld, animator: number): void;
  /** Forgets the tilts that last frame's animators gave to layers. */
  clearLayerTilts(world: EditorWorld): void;
}

let motion: MotionEvaluation | null = null;

export function registerMotionEvaluation(evaluation: MotionEvaluation): void {
  motion = evaluation;
}

/** Moves a single layer that no text animator moves. */
export const moveLayer = (world: EditorWorld, layer: number): void =>
  motion?.evaluateEntityMotion(world, layer);

/** An evaluation starts from the authored values, so every layer's comes before the first animator's. */
export function runMotionSystem(world: EditorWorld): void {
  if (!motion) return;
  const { Geometry, Group, AdjustmentLayer, Deleted, TextAnimator } = world.components;
  motion.clearLayerTilts(world);
  for (const layer of queryEntities(world, [anyOf(Geometry, Group, AdjustmentLayer), noneOf(Deleted)]))
    motion.evaluateEntityMotion(world, layer);
  for (const animator of queryEntities(world, [TextAnimator, noneOf(Deleted)]))
    if (parentOf(world, animator) !== null) motion.applyLayerTextAnimator(world, animator);
}

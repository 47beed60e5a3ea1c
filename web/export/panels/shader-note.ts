/*
 * Words a note on what a scene's shaders cost its film. It walks the tree from the scene downwards
 * to collect the shaders that are drawn, counts those that must be rendered for each frame, and
 * picks the sentence from the two counts.
 */
import { ChildOf, type EditorWorld, hasComponent, noneOf, queryEntities } from "@document/world/core";
import {
  hasKeyframedShaderChannels,
  isMovingShader,
  isShaderEffect,
  isShaderPaint,
  shaderEffectDefinition,
} from "@picture/effects";

/** The visible shaders of a scene that cost drawing: not those that only change a layer's place. */
function visibleShaders(world: EditorWorld, eid: number): number[] {
  const { Deleted, Hidden } = world.components;
  // Ends the walk for the whole branch: children of a hidden entity are not counted, even if not
  // hidden themselves.
  if (hasComponent(world, eid, Hidden)) return [];
  const definition =
    isShaderPaint(world, eid) || isShaderEffect(world, eid) ? shaderEffectDefinition(world, eid) : null;
  const isDrawn = definition && !definition.transform3d && !definition.perspective3d && !definition.repeat;
  const below = queryEntities(world, [ChildOf(eid), noneOf(Deleted)]);
  return [...(isDrawn ? [eid] : []), ...below.flatMap((child) => visibleShaders(world, child))];
}

function countExportShaders(world: EditorWorld, scene: number): { total: number; animated: number } {
  const shaders = visibleShaders(world, scene);
  // An effect counts whether or not it moves; a paint needs motion or keyframed channels.
  const isAnimated = (eid: number) =>
    isShaderEffect(world, eid) || isMovingShader(world, eid) || hasKeyframedShaderChannels(world, eid);
  return { total: shaders.length, animated: shaders.filter(isAnimated).length };
}

/** What a scene's shaders cost its film; null without any. */
export function shaderExportNote(world: EditorWorld, scene: number): string | null {
  const { total, animated } = countExportShaders(world, scene);
  if (!total) return null;
  const subject = `${total} ${total === 1 ? "shader" : "shaders"}`;
  if (!animated) return `${subject} — rendered once, then reused for every frame.`;
  // With 3 shaders of which 2 are animated, this gives "2 of them render".
  const which =
    total === 1 ? "It renders" : animated === total ? "They render" : `${animated} of them render`;
  return `${subject} — ${which} on the GPU for every frame, so this export takes longer.`;
}

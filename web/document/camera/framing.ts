import { matrixAtRest } from "@document/transforms";
import { type EditorWorld, parentOf } from "@document/world/core";
import { transformedRectBounds } from "@document/world/geometry";
import type { Box } from "@ground/basics";

/** The union of the entities' boxes in world units, or null when there is nothing to frame. */
export function boundsOfEntities(world: EditorWorld, entities: readonly number[]): Box | null {
  const { camera, resolution } = world;
  const { WorldBounds } = world.components;
  if (camera.a === 0 || camera.d === 0) return null;
  let minX = Number.POSITIVE_INFINITY;
  let minY = Number.POSITIVE_INFINITY;
  let maxX = Number.NEGATIVE_INFINITY;
  let maxY = Number.NEGATIVE_INFINITY;
  for (const eid of entities) {
    if (WorldBounds.minX[eid] === undefined) continue;
    minX = Math.min(minX, (WorldBounds.minX[eid] - camera.e * resolution) / (camera.a * resolution));
    maxX = Math.max(maxX, (WorldBounds.maxX[eid] - camera.e * resolution) / (camera.a * resolution));
    minY = Math.min(minY, (WorldBounds.minY[eid] - camera.f * resolution) / (camera.d * resolution));
    maxY = Math.max(maxY, (WorldBounds.maxY[eid] - camera.f * resolution) / (camera.d * resolution));
  }
  const rect = { x: minX, y: minY, width: maxX - minX, height: maxY - minY };
  return rect.width > 0 && rect.height > 0 ? rect : null;
}

export function activeSceneRect(world: EditorWorld): Box | null {
  const { scene } = world.selection;
  return scene === null ? null : sceneRect(world, scene);
}

/** Which of the frames lies in the middle of a view of the given size. */
export function sceneInView(
  world: EditorWorld,
  scenes: readonly number[],
  size: { width: number; height: number },
): number | undefined {
  const { camera } = world;
  const x = (size.width / 2 - camera.e) / camera.a;
  const y = (size.height / 2 - camera.f) / camera.d;
  return scenes.find((scene) => {
    const rect = sceneRect(world, scene);
    return rect && x >= rect.x && x < rect.x + rect.width && y >= rect.y && y < rect.y + rect.height;
  });
}

/** The place that a scene takes on the canvas, however it is scaled and turned there. */
export function sceneRect(world: EditorWorld, scene: number): Box | null {
  if (parentOf(world, scene) !== null) return boundsOfEntities(world, [scene]);
  const { Computed } = world.components;
  const [width, height] = [Computed.width[scene] ?? 0, Computed.height[scene] ?? 0];
  if (!(width > 0 && height > 0)) return null;
  const { minX, minY, maxX, maxY } = transformedRectBounds(matrixAtRest(world, scene), width, height);
  return { x: minX, y: minY, width: maxX - minX, height: maxY - minY };
}

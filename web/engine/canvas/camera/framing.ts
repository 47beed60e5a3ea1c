import { type EditorWorld, hasComponent, parentOf } from "@engine/world/core";

export interface Rect {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** The union of the entities' boxes in world units, or null when there is nothing to frame. */
export function boundsOfEntities(world: EditorWorld, entities: readonly number[]): Rect | null {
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

export function activeSceneRect(world: EditorWorld): Rect | null {
  const { scene } = world.selection;
  return scene === null ? null : sceneRect(world, scene);
}

/** What stands above a scene, and what floats over the lower edge of the canvas, in CSS pixels. */
const [_TITLE_PX, TOOLBAR_PX] = [20, 52];

/** Whether the open scene, which was all in a view of another size, is cut off in this one with the same middle. */
export function isCutOffSince(world: EditorWorld, before: { width: number; height: number }): boolean {
  const { camera, canvas } = world;
  const rect = activeSceneRect(world);
  if (!rect || !canvas) return false;
  const left = rect.x * camera.a + camera.e - canvas.clientWidth / 2;
  const top = rect.y * camera.d + camera.f - canvas.clientHeight / 2;
  const [right, bottom] = [left + rect.width * camera.a, top + rect.height * camera.d];
  const holds = (width: number, height: number, below: number) =>
    Math.max(-left, right) <= width / 2 && -top <= height / 2 && bottom <= height / 2 - below;
  return holds(before.width, before.height, 0) && !holds(canvas.clientWidth, canvas.clientHeight, TOOLBAR_PX);
}

/** Which of the frames lies in the middle of the view. */
export function sceneInView(world: EditorWorld, scenes: readonly number[]): number | undefined {
  const { camera, canvas } = world;
  if (!canvas) return undefined;
  const x = (canvas.clientWidth / 2 - camera.e) / camera.a;
  const y = (canvas.clientHeight / 2 - camera.f) / camera.d;
  return scenes.find((scene) => {
    const rect = sceneRect(world, scene);
    return rect && x >= rect.x && x < rect.x + rect.width && y >= rect.y && y < rect.y + rect.height;
  });
}

function sceneRect(world: EditorWorld, scene: number): Rect | null {
  if (parentOf(world, scene) !== null) return boundsOfEntities(world, [scene]);
  const { Position, Computed } = world.components;
  const width = Computed.width[scene] ?? 0;
  const height = Computed.height[scene] ?? 0;
  if (!(width > 0 && height > 0)) return null;
  const placed = hasComponent(world, scene, Position);
  return {
    x: placed ? (Position.x[scene] ?? 0) : 0,
    y: placed ? (Position.y[scene] ?? 0) : 0,
    width,
    height,
  };
}

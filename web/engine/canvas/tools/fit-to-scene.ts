import { shownPosition } from "@engine/transforms";
import {
  type EditorWorld,
  GeometryKind,
  hasComponent,
  noneOf,
  parentOf,
  queryEntities,
  setComponent,
} from "@engine/world/core";
import { resizeEntity } from "@engine/world/geometry";

/** The box with which a layer would fill its scene as far as its shape allows. */
function fittedBox(world: EditorWorld, layer: number, scene: number) {
  const { Computed } = world.components;
  const [width, height] = [Computed.width[layer] ?? 0, Computed.height[layer] ?? 0];
  const [sceneWidth, sceneHeight] = [Computed.width[scene] ?? 0, Computed.height[scene] ?? 0];
  const scale = Math.min(sceneWidth / width, sceneHeight / height);
  if (!Number.isFinite(scale) || scale <= 0) return null;
  const size = { width: Math.round(width * scale), height: Math.round(height * scale) };
  return {
    ...size,
    x: Math.round((sceneWidth - size.width) / 2),
    y: Math.round((sceneHeight - size.height) / 2),
  };
}

/** The selected layer, when it is one that lies in a scene and doesn't fill it yet. */
function fitTarget(world: EditorWorld) {
  const { Computed, Deleted, Geometry, Scene, Selected } = world.components;
  const selected = queryEntities(world, [Selected, Geometry, noneOf(Deleted, Scene)]);
  const [layer] = selected;
  const scene = selected.length === 1 ? parentOf(world, layer) : null;
  if (scene === null || !hasComponent(world, scene, Scene) || Geometry[layer] === GeometryKind.TEXT)
    return null;
  const box = fittedBox(world, layer, scene);
  if (!box) return null;
  const { x, y } = shownPosition(world, layer);
  const isFitted = box.width === Math.round(Computed.width[layer] ?? 0) && box.x === x && box.y === y;
  return isFitted ? null : { layer, box };
}

export const canFitToScene = (world: EditorWorld): boolean => fitTarget(world) !== null;

/** Makes the selected layer as large as its scene lets it be, in the scene's middle. */
export function fitToScene(world: EditorWorld): void {
  const target = fitTarget(world);
  if (!target) return;
  const { layer, box } = target;
  world.history.transaction("Fit to scene", () => {
    resizeEntity(world, layer, { width: box.width, height: box.height });
    setComponent(world, layer, world.components.Position, { x: box.x, y: box.y });
  });
}

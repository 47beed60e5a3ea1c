import { frameAround } from "@engine/edit/kinds";
import { shownPosition } from "@engine/transforms";
import {
  type EditorWorld,
  GeometryKind,
  hasComponent,
  noneOf,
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

/** The selected layers that lie in a scene, also as clips of a sequence, and don't fill it yet. */
function fitTargets(world: EditorWorld) {
  const { Computed, Deleted, Geometry, Scene, Selected } = world.components;
  return queryEntities(world, [Selected, Geometry, noneOf(Deleted, Scene)]).flatMap((layer) => {
    const scene = frameAround(world, layer);
    if (scene === null || !hasComponent(world, scene, Scene) || Geometry[layer] === GeometryKind.TEXT)
      return [];
    const box = fittedBox(world, layer, scene);
    if (!box) return [];
    const { x, y } = shownPosition(world, layer);
    const isFitted = box.width === Math.round(Computed.width[layer] ?? 0) && box.x === x && box.y === y;
    return isFitted ? [] : [{ layer, box }];
  });
}

export const canFitToScene = (world: EditorWorld): boolean => fitTargets(world).length > 0;

/** Makes each selected layer as large as its scene lets it be, in the scene's middle. */
export function fitToScene(world: EditorWorld): void {
  const targets = fitTargets(world);
  if (!targets.length) return;
  world.history.transaction("Fit to scene", () => {
    for (const { layer, box } of targets) {
      resizeEntity(world, layer, { width: box.width, height: box.height });
      setComponent(world, layer, world.components.Position, { x: box.x, y: box.y });
    }
  });
}

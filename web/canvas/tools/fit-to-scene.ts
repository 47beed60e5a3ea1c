import { frameAround, isSequence } from "@canvas/edit/kinds";
import { extentAtRest, positionAtRest, positionForMiddle } from "@document/transforms";
import {
  type EditorWorld,
  GeometryKind,
  hasComponent,
  noneOf,
  queryEntities,
  setComponent,
} from "@document/world/core";
import { resizeEntity } from "@document/world/geometry";

/** Picks one of the scales at which a layer is as wide and as high as its scene. */
type ScaleChoice = (...scales: number[]) => number;

/** The box with which a layer reaches the edges of its scene, in the middle of it. */
function fittedBox(world: EditorWorld, layer: number, scene: number, choose: ScaleChoice) {
  const { Computed } = world.components;
  const [width, height] = [Computed.width[layer] ?? 0, Computed.height[layer] ?? 0];
  const [sceneWidth, sceneHeight] = [Computed.width[scene] ?? 0, Computed.height[scene] ?? 0];
  const shown = extentAtRest(world, layer);
  const scale = choose(sceneWidth / shown.width, sceneHeight / shown.height);
  if (!Number.isFinite(scale) || scale <= 0) return null;
  const size = { width: Math.round(width * scale), height: Math.round(height * scale) };
  const { x, y } = positionForMiddle(world, layer, { x: sceneWidth / 2, y: sceneHeight / 2 }, size);
  return { ...size, x: Math.round(x), y: Math.round(y) };
}

/** The selected layers that lie in a scene, also as clips of a sequence, and don't have that box yet. */
function fitTargets(world: EditorWorld, choose: ScaleChoice) {
  const { Cache, Computed, Deleted, Geometry, Scene, Selected } = world.components;
  const selected = queryEntities(world, [Selected, noneOf(Deleted, Scene)]);
  // A sequence is as large as its scene; its clips are what is seen.
  const layers = new Set(
    selected.flatMap((eid) => (isSequence(world, eid) ? (Cache.children[eid] ?? []) : eid)),
  );
  return [...layers].flatMap((layer) => {
    const scene = frameAround(world, layer);
    if (scene === null || !hasComponent(world, scene, Scene) || hasComponent(world, layer, Deleted))
      return [];
    if (!hasComponent(world, layer, Geometry) || Geometry[layer] === GeometryKind.TEXT) return [];
    const box = fittedBox(world, layer, scene, choose);
    if (!box) return [];
    const { x, y } = positionAtRest(world, layer);
    const isFitted = box.width === Math.round(Computed.width[layer] ?? 0) && box.x === x && box.y === y;
    return isFitted ? [] : [{ layer, box }];
  });
}

/** First all of each layer is in view; where it is already, it fills the scene, and what is too much is cut off. */
function nextFit(world: EditorWorld) {
  const inside = fitTargets(world, Math.min);
  return inside.length ? inside : fitTargets(world, Math.max);
}

export const canFitToScene = (world: EditorWorld): boolean => nextFit(world).length > 0;

/** Whether only a part of a selected layer can be seen, since it is larger than its scene. */
export const isLargerThanScene = (world: EditorWorld): boolean =>
  fitTargets(world, Math.min).some(
    ({ layer, box }) => box.width < (world.components.Computed.width[layer] ?? 0),
  );

/** Makes each selected layer as large as its scene lets it be, in the scene's middle. Once more, it fills the scene. */
export function fitToScene(world: EditorWorld): void {
  const targets = nextFit(world);
  if (!targets.length) return;
  world.history.transaction("Fit to scene", () => {
    for (const { layer, box } of targets) {
      resizeEntity(world, layer, { width: box.width, height: box.height });
      setComponent(world, layer, world.components.Position, { x: box.x, y: box.y });
    }
  });
}

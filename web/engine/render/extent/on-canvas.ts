import { adjustments } from "@engine/render/paint";
import { readMatrix } from "@engine/transforms";
import { type EditorWorld, GeometryKind, hasComponent } from "@engine/world/core";
import { displacements, drawnBounds } from "./drawn-bounds";
import { layerBoxBounds } from "./layer-box";

/** Whether a layer draws nothing outside its box, unless it is tilted or repeated. */
function keepsToBox(world: EditorWorld, eid: number): boolean {
  const { Cache, ClipsContent, Computed, Geometry } = world.components;
  return (
    hasComponent(world, eid, Geometry) &&
    Geometry[eid] !== GeometryKind.TEXT &&
    !Cache.strokes[eid]?.length &&
    !Cache.shadows[eid]?.length &&
    !((Computed.blur[eid] ?? 0) > 0) &&
    (!Cache.children[eid]?.length || hasComponent(world, eid, ClipsContent)) &&
    adjustments.effectsWithAdjustments(world, eid).length === 0
  );
}

/** Whether a layer whose box lies beside the canvas still draws on it: its shadow, letters, a copy or what is tilted. */
export function reachesCanvas(world: EditorWorld, eid: number, width: number, height: number): boolean {
  const place = readMatrix(world.components.WorldTransform, eid);
  // Copies may stand anywhere.
  if (displacements.copies(world, eid, place)) return true;
  const bounds = keepsToBox(world, eid)
    ? displacements.tilted(world, eid, place, layerBoxBounds(world, eid, place))
    : drawnBounds(world, eid, place);
  return (
    bounds !== null && bounds.maxX >= 0 && bounds.minX <= width && bounds.maxY >= 0 && bounds.minY <= height
  );
}

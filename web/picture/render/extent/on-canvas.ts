import { readMatrix } from "@document/transforms";
import { type EditorWorld, GeometryKind, hasComponent } from "@document/world/core";
import { type Affine, type Bounds, boundsOverlap } from "@document/world/geometry";
import { adjustments } from "@picture/paint";
import { pathOverflow } from "@picture/shape";
import { displacements, drawnBounds, scaleOf } from "./drawn-bounds";
import { paintReach } from "./reach";

/** Whether all that a layer draws are its fills and strokes, unless it is tilted or repeated. */
function isPlain(world: EditorWorld, eid: number): boolean {
  const { Cache, ClipsContent, Computed, Geometry } = world.components;
  return (
    hasComponent(world, eid, Geometry) &&
    Geometry[eid] !== GeometryKind.TEXT &&
    !Cache.shadows[eid]?.length &&
    !((Computed.blur[eid] ?? 0) > 0) &&
    (!Cache.children[eid]?.length || hasComponent(world, eid, ClipsContent)) &&
    adjustments.effectsWithAdjustments(world, eid).length === 0
  );
}

/** Where such a layer is seen. */
function plainBounds(world: EditorWorld, eid: number, place: Affine): Bounds {
  const { minX, minY, maxX, maxY } = world.components.WorldBounds;
  const scale = scaleOf(place);
  const strokes = world.components.Cache.strokes[eid]?.length ? paintReach(world, eid, scale) : 0;
  const reach = strokes + scale * pathOverflow(world, eid);
  const flat = {
    minX: minX[eid] - reach,
    minY: minY[eid] - reach,
    maxX: maxX[eid] + reach,
    maxY: maxY[eid] + reach,
  };
  return displacements.tilted(world, eid, place, flat) ?? flat;
}

const EVERYWHERE = { minX: -Infinity, minY: -Infinity, maxX: Infinity, maxY: Infinity };
const NOWHERE = { minX: Infinity, minY: Infinity, maxX: -Infinity, maxY: -Infinity };

/** Where a layer draws on the canvas: its shadow, letters, a copy or what is tilted may lie beside its box. */
export function seenBounds(world: EditorWorld, eid: number): Bounds {
  const place = readMatrix(world.components.WorldTransform, eid);
  // Copies may stand anywhere.
  if (displacements.copies(world, eid, place)) return EVERYWHERE;
  return isPlain(world, eid) ? plainBounds(world, eid, place) : (drawnBounds(world, eid, place) ?? NOWHERE);
}

/** Whether a layer whose box lies beside the canvas still draws on it. */
export const reachesCanvas = (world: EditorWorld, eid: number, width: number, height: number): boolean =>
  boundsOverlap(seenBounds(world, eid), { minX: 0, minY: 0, maxX: width, maxY: height });

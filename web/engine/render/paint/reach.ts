import { ChildOf, type EditorWorld, GeometryKind, queryEntities } from "@engine/world/core";
import { adjustments } from "./filter";

/**
 * How far a layer's look may reach beyond its bounds, in canvas pixels. Rather too much: what is drawn there decides.
 * `spreads` tells which effects may carry colour over the edge.
 */
export function paintedReach(
  world: EditorWorld,
  eid: number,
  spreads: (effect: number) => boolean = () => true,
): number {
  const { Cache, Computed, Geometry, ShadowSpread, StrokeStyle, TextAnimator, WorldTransform } =
    world.components;
  const { a, b, c, d } = WorldTransform;
  const scale = Math.max(Math.hypot(a[eid], b[eid]), Math.hypot(c[eid], d[eid]));
  const view = Math.hypot(world.camera.a, world.camera.b) * world.resolution;
  const side = Math.max(Computed.width[eid] ?? 0, Computed.height[eid] ?? 0);
  let reach = 3 * view * (Computed.blur[eid] ?? 0);
  if (Cache.strokes[eid]?.length) {
    const isSquare = Geometry[eid] === GeometryKind.RECT || Geometry[eid] === GeometryKind.ELLIPSE;
    const spike = isSquare ? Math.SQRT2 : Math.max(1, StrokeStyle.miterLimit[eid] ?? 3);
    reach += scale * (Computed.strokeWidth[eid] ?? 1) * spike;
  }
  for (const shadow of Cache.shadows[eid] ?? []) {
    const offset = Math.hypot(Computed.offsetX[shadow] ?? 0, Computed.offsetY[shadow] ?? 0);
    const spread = scale * Math.max(0, ShadowSpread[shadow] ?? 0);
    reach = Math.max(reach, view * (offset + 2 * (Computed.blur[shadow] ?? 0)) + spread);
  }
  const isMoved = queryEntities(world, [TextAnimator, ChildOf(eid)]).length > 0;
  if (isMoved || adjustments.effectsOf(world, eid).some(spreads)) reach += (scale * side) / 2;
  return reach;
}

import { adjustments } from "@engine/render/paint";
import { type EditorWorld, GeometryKind } from "@engine/world/core";
import { anyPassApplies } from "./hooks";

/** Below this many siblings, looking costs more than it saves. */
const WORTH_LOOKING = 16;

/**
 * A frame is culled as a whole, so its children may lie far outside the canvas. Returns the test for those that
 * surely leave no trace on it: single shapes without anything that reaches beyond them. It goes by the space
 * that the context is in now, since passes may draw copies elsewhere.
 */
export function createOutOfViewTest(
  world: EditorWorld,
  siblings: readonly number[],
): ((eid: number) => boolean) | null {
  if (siblings.length < WORTH_LOOKING) return null;
  const ctx = world.ctx!;
  const { a, b, c, d, e, f } = ctx.getTransform();
  const { width, height } = ctx.canvas;
  const { Cache, Computed, Geometry, LocalTransform: local, StrokeStyle } = world.components;
  return (eid) => {
    const kind = Geometry[eid];
    if (kind !== GeometryKind.RECT && kind !== GeometryKind.ELLIPSE) return false;
    const reach = Cache.strokes[eid]?.length
      ? (Computed.strokeWidth[eid] ?? 1) * Math.max(1, StrokeStyle.miterLimit[eid] ?? 3)
      : 0;
    const across = (Computed.width[eid] ?? 0) / 2;
    const down = (Computed.height[eid] ?? 0) / 2;
    const la = local.a[eid] ?? 1;
    const lb = local.b[eid] ?? 0;
    const lc = local.c[eid] ?? 0;
    const ld = local.d[eid] ?? 1;
    const x = la * across + lc * down + (local.e[eid] ?? 0);
    const y = lb * across + ld * down + (local.f[eid] ?? 0);
    const centreX = a * x + c * y + e;
    const centreY = b * x + d * y + f;
    const reachX =
      Math.abs(a * la + c * lb) * (across + reach) + Math.abs(a * lc + c * ld) * (down + reach) + 1;
    const reachY =
      Math.abs(b * la + d * lb) * (across + reach) + Math.abs(b * lc + d * ld) * (down + reach) + 1;
    const isOutside =
      centreX + reachX < 0 || centreX - reachX > width || centreY + reachY < 0 || centreY - reachY > height;
    return (
      isOutside &&
      !Cache.children[eid]?.length &&
      !Cache.shadows[eid]?.length &&
      !((Computed.blur[eid] ?? 0) > 0) &&
      adjustments.effectsOf(world, eid).length === 0 &&
      !anyPassApplies(world, eid)
    );
  };
}

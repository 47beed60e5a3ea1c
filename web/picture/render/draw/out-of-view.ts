import { previewedEntity } from "@document/text-animator";
import { type EditorWorld, GeometryKind, hasComponent } from "@document/world/core";
import type { Bounds } from "@document/world/geometry";
import { adjustments } from "@picture/paint";
import { textInkBox, textLinesOf } from "@picture/text";
import { anyPassApplies } from "./hooks";

/** Below this many siblings, looking costs more than it saves. */
const WORTH_LOOKING = 16;

const wholeCanvas = ({ ctx }: EditorWorld): Bounds => {
  const { width, height } = ctx!.canvas;
  return { minX: 0, minY: 0, maxX: width, maxY: height };
};

/**
 * A frame is culled as a whole, so its children may lie far outside the canvas. Returns the test for those that
 * surely leave no trace on it, or on the given part of it: single shapes and still texts without anything that reaches
 * beyond them. It goes by the space that the context is in now, since passes may draw copies elsewhere.
 */
export function createOutOfViewTest(
  world: EditorWorld,
  siblings: readonly number[],
  part: Bounds = wholeCanvas(world),
): ((eid: number) => boolean) | null {
  if (siblings.length < WORTH_LOOKING) return null;
  const ctx = world.ctx!;
  const { a, b, c, d, e, f } = ctx.getTransform();
  const { Cache, Computed, Geometry, LocalTransform: local, StrokeStyle, Transition } = world.components;

  /** Whether a box in a layer's own units misses the part. */
  const misses = (eid: number, middleX: number, middleY: number, across: number, down: number) => {
    const la = local.a[eid] ?? 1;
    const lb = local.b[eid] ?? 0;
    const lc = local.c[eid] ?? 0;
    const ld = local.d[eid] ?? 1;
    const x = la * middleX + lc * middleY + (local.e[eid] ?? 0);
    const y = lb * middleX + ld * middleY + (local.f[eid] ?? 0);
    const centreX = a * x + c * y + e;
    const centreY = b * x + d * y + f;
    const reachX = Math.abs(a * la + c * lb) * across + Math.abs(a * lc + c * ld) * down + 1;
    const reachY = Math.abs(b * la + d * lb) * across + Math.abs(b * lc + d * ld) * down + 1;
    return (
      centreX + reachX < part.minX ||
      centreX - reachX > part.maxX ||
      centreY + reachY < part.minY ||
      centreY - reachY > part.maxY
    );
  };
  const shapeMisses = (eid: number) => {
    const reach = Cache.strokes[eid]?.length
      ? (Computed.strokeWidth[eid] ?? 1) * Math.max(1, StrokeStyle.miterLimit[eid] ?? 3)
      : 0;
    const across = (Computed.width[eid] ?? 0) / 2;
    const down = (Computed.height[eid] ?? 0) / 2;
    return misses(eid, across, down, across + reach, down + reach);
  };
  const textMisses = (eid: number) => {
    // Its box first: most texts are ruled in by it, and measuring the ink takes longer.
    if (!shapeMisses(eid) || previewedEntity(world) === eid) return false;
    const lines = textLinesOf(world, eid);
    if (!lines || hasAnimators(world, eid)) return false;
    if (!lines.some((line) => line.length > 0)) return true;
    const { x, y, width, height } = textInkBox(world, eid, lines);
    return misses(eid, x + width / 2, y + height / 2, width / 2, height / 2);
  };

  return (eid) => {
    const kind = Geometry[eid];
    const isOutside =
      kind === GeometryKind.RECT || kind === GeometryKind.ELLIPSE
        ? shapeMisses(eid)
        : kind === GeometryKind.TEXT && textMisses(eid);
    return (
      isOutside &&
      !Cache.children[eid]?.length &&
      !Cache.shadows[eid]?.length &&
      !((Computed.blur[eid] ?? 0) > 0) &&
      !hasComponent(world, eid, Transition) &&
      adjustments.effectsWithAdjustments(world, eid).length === 0 &&
      !anyPassApplies(world, eid)
    );
  };
}

/** Letters may come from anywhere. */
function hasAnimators(world: EditorWorld, text: number): boolean {
  const { TextAnimator } = world.components;
  return (world.entities.children[text] ?? []).some((child) => hasComponent(world, child, TextAnimator));
}

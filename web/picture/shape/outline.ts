import { type EditorWorld, GeometryKind, hasComponent, type VectorPathValue } from "@document/world/core";
import type { SegmentSubpath } from "@document/world/geometry";
import { resolveEntityPath } from "./entity-path";
import { PathBuilder } from "./path-builder";
import { type Corners, fitCornerRadii, type RoundedBox, traceRoundedBox } from "./rounded-box";

/** From path units to the layer's own. A path drawn in a box without extent is not scaled along that side. */
export function vectorPathScale(value: VectorPathValue, width = 0, height = 0): { sx: number; sy: number } {
  return { sx: value.w > 0 ? width / value.w : 1, sy: value.h > 0 ? height / value.h : 1 };
}

function scaleSegmentSubpaths(
  subpaths: SegmentSubpath[],
  { sx, sy }: { sx: number; sy: number },
): SegmentSubpath[] {
  if (sx === 1 && sy === 1) return subpaths;
  return subpaths.map(({ x, y, segs, closed }) => ({
    x: x * sx,
    y: y * sy,
    closed,
    segs: segs.map((seg) => {
      if (seg.k === "L") return { k: "L", x: seg.x * sx, y: seg.y * sy };
      const control = { x1: seg.x1 * sx, y1: seg.y1 * sy, x: seg.x * sx, y: seg.y * sy };
      return seg.k === "Q"
        ? { k: "Q", ...control }
        : { k: "C", ...control, x2: seg.x2 * sx, y2: seg.y2 * sy };
    }),
  }));
}

/** The box moved inward by a distance (outward by a negative one). Square corners stay square. */
export function insetRoundedBox(width: number, height: number, radii: Corners, inset: number): RoundedBox {
  const corners = radii.map((radius) => {
    const r = radius > 0 ? Math.max(0, radius - inset) : 0;
    return { rx: r, ry: r };
  });
  return fitCornerRadii({
    // A box that vanishes does so in its middle.
    x: Math.min(inset, width / 2),
    y: Math.min(inset, height / 2),
    w: Math.max(0, width - 2 * inset),
    h: Math.max(0, height - 2 * inset),
    corners: corners as RoundedBox["corners"],
  });
}

/** The corner radii of a rectangle as animated. */
export function cornerRadiiOf(world: EditorWorld, eid: number): Corners {
  const { Computed, MixedCornerRadius } = world.components;
  if (!hasComponent(world, eid, MixedCornerRadius)) {
    const radius = Computed.cornerRadius[eid] ?? 0;
    return [radius, radius, radius, radius];
  }
  return [
    Computed.cornerRadiusTopLeft[eid] ?? 0,
    Computed.cornerRadiusTopRight[eid] ?? 0,
    Computed.cornerRadiusBottomRight[eid] ?? 0,
    Computed.cornerRadiusBottomLeft[eid] ?? 0,
  ];
}

export const cornerSmoothingOf = (world: EditorWorld, eid: number): number => {
  const { CornerSmoothing } = world.components;
  return hasComponent(world, eid, CornerSmoothing) ? (CornerSmoothing[eid] ?? 0) : 0;
};

/** The outline of a path, ellipse or rectangle in the layer's own units. An inset does not apply to paths. */
export function buildShapeOutline(world: EditorWorld, eid: number, inset = 0): SegmentSubpath[] | null {
  const { Geometry, VectorPath, Computed } = world.components;
  const width = Computed.width[eid] ?? 0;
  const height = Computed.height[eid] ?? 0;
  const builder = new PathBuilder();
  switch (hasComponent(world, eid, Geometry) ? Geometry[eid] : undefined) {
    case GeometryKind.PATH: {
      const value = hasComponent(world, eid, VectorPath) ? VectorPath[eid] : null;
      if (!value) return null;
      return scaleSegmentSubpaths(
        resolveEntityPath(world, eid, value).stroke,
        vectorPathScale(value, width, height),
      );
    }
    case GeometryKind.ELLIPSE: {
      const rx = Math.max(0, width / 2 - inset);
      const ry = Math.max(0, height / 2 - inset);
      // From the top and clockwise, as a clock's hand goes: that is how a ring fills up.
      builder.ellipse(width / 2, height / 2, rx, ry, 0, -Math.PI / 2, 1.5 * Math.PI);
      builder.closePath();
      return builder.subs;
    }
    case GeometryKind.RECT: {
      const box = insetRoundedBox(width, height, cornerRadiiOf(world, eid), inset);
      traceRoundedBox(builder, box, cornerSmoothingOf(world, eid));
      return builder.subs.length ? builder.subs : null;
    }
    default:
      return null;
  }
}

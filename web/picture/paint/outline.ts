import { type EditorWorld, GeometryKind, hasComponent, perWorld } from "@document/world/core";
import {
  cornerRadiiOf,
  cornerSmoothingOf,
  insetRoundedBox,
  resolveEntityPath,
  traceRoundedBox,
  traceSegmentSubpaths,
  vectorPathScale,
} from "@picture/shape";
import type { DrawContext } from "./style";

/** The region that a shape's fills cover, in its own space. */
export interface Outline {
  path: Path2D;
  rule: CanvasFillRule;
}

/** An outline stays until one of the figures it was made from changes. */
interface KnownOutline extends Outline {
  kind: number;
  width: number;
  height: number;
  topLeft: number;
  topRight: number;
  bottomRight: number;
  bottomLeft: number;
  smoothing: number;
  /** The parsed path of a free-form shape. */
  source: object | null;
}

const outlines = perWorld((): (KnownOutline | undefined)[] => []);
const TURN = 2 * Math.PI;

/** What an outline is traced on. A path object lacks the translation that moved outlines need. */
type OutlineTarget = DrawContext | (Path2D & { translate(x: number, y: number): void });

/** Null for layers that are no shapes, and for a path without data. */
export function outlineOf(world: EditorWorld, eid: number): Outline | null {
  const { Computed, Geometry, MixedCornerRadius, VectorPath } = world.components;
  const kind = Geometry[eid];
  const isRect = kind === GeometryKind.RECT;
  const path = kind === GeometryKind.PATH ? VectorPath[eid] : undefined;
  if (kind === GeometryKind.TEXT || kind === undefined || (kind === GeometryKind.PATH && !path)) return null;
  const width = Computed.width[eid] ?? 0;
  const height = Computed.height[eid] ?? 0;
  const isMixed = isRect && hasComponent(world, eid, MixedCornerRadius);
  const radius = isRect && !isMixed ? (Computed.cornerRadius[eid] ?? 0) : 0;
  const topLeft = isMixed ? (Computed.cornerRadiusTopLeft[eid] ?? 0) : radius;
  const topRight = isMixed ? (Computed.cornerRadiusTopRight[eid] ?? 0) : radius;
  const bottomRight = isMixed ? (Computed.cornerRadiusBottomRight[eid] ?? 0) : radius;
  const bottomLeft = isMixed ? (Computed.cornerRadiusBottomLeft[eid] ?? 0) : radius;
  const smoothing = isRect ? cornerSmoothingOf(world, eid) : 0;
  const source = path ? resolveEntityPath(world, eid, path) : null;

  const known = outlines(world);
  const last = known[eid];
  if (
    last &&
    last.kind === kind &&
    last.width === width &&
    last.height === height &&
    last.topLeft === topLeft &&
    last.topRight === topRight &&
    last.bottomRight === bottomRight &&
    last.bottomLeft === bottomLeft &&
    last.smoothing === smoothing &&
    last.source === source
  ) {
    return last;
  }
  // The layer's own outline begins at its origin.
  const traced = Object.assign(new Path2D(), { translate() {} });
  traceOutlineInset(traced, world, eid, 0);
  const rule = source?.fill.some((group) => group.rule === "evenodd") ? "evenodd" : "nonzero";
  const made: KnownOutline = {
    path: traced,
    rule,
    kind,
    width,
    height,
    topLeft,
    topRight,
    bottomRight,
    bottomLeft,
    smoothing,
    source,
  };
  known[eid] = made;
  return made;
}

/**
 * Adds the shape's outline to a path, moved inward by a distance, or outward by a negative one. A free-form
 * shape keeps its outline.
 */
export function traceOutlineInset(
  target: OutlineTarget,
  world: EditorWorld,
  eid: number,
  inset: number,
): void {
  const { Computed, Geometry, VectorPath } = world.components;
  const width = Computed.width[eid] ?? 0;
  const height = Computed.height[eid] ?? 0;
  switch (Geometry[eid]) {
    case GeometryKind.ELLIPSE: {
      const across = Math.max(0, width / 2 - inset);
      const down = Math.max(0, height / 2 - inset);
      target.ellipse(width / 2, height / 2, across, down, 0, 0, TURN);
      target.closePath();
      return;
    }
    case GeometryKind.PATH: {
      const path = VectorPath[eid];
      if (!path) return;
      const { sx, sy } = vectorPathScale(path, width, height);
      for (const { subpaths } of resolveEntityPath(world, eid, path).fill)
        traceSegmentSubpaths(target, subpaths, sx, sy);
      return;
    }
    case GeometryKind.RECT:
      traceRoundedBox(
        target,
        insetRoundedBox(width, height, cornerRadiiOf(world, eid), inset),
        cornerSmoothingOf(world, eid),
      );
  }
}

/** Makes the layer's outline the current path of the world's context. */
export function traceEntityOutline(world: EditorWorld, eid: number): void {
  const ctx = world.ctx!;
  ctx.beginPath();
  traceOutlineInset(ctx, world, eid, 0);
}

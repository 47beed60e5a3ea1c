import type { Point, Quad } from "@document/world/geometry";

/** CSS pixels. */
export const SNAP_DISTANCE = 6;

type Axis = "x" | "y";

/** A coordinate to line up with, and the device-pixel point that carries it. */
export interface SnapCandidate {
  value: number;
  point: Point;
}
export type SnapCandidates = Record<Axis, SnapCandidate[]>;

export interface SnapMatch {
  /** From the source to the target. */
  offset: number;
  distance: number;
  sourcePoint: Point;
  targetPoint: Point;
}

export interface SnapLine {
  from: Point;
  to: Point;
}

export const pointSnapCandidates = (points: readonly Point[]): SnapCandidates => ({
  x: points.map((point) => ({ value: point.x, point })),
  y: points.map((point) => ({ value: point.y, point })),
});

/** The corners and the centre of a box. */
export const quadSnapCandidates = (quad: Quad): SnapCandidates =>
  pointSnapCandidates([...quad, { x: (quad[0].x + quad[2].x) / 2, y: (quad[0].y + quad[2].y) / 2 }]);

/** The nearest pair within the limit; of equally near ones the pair closest on the other axis. */
export function findNearestSnap(
  sources: readonly SnapCandidate[],
  targets: readonly SnapCandidate[],
  limit: number,
  axis: Axis,
): SnapMatch | null {
  const across = axis === "x" ? "y" : "x";
  let best: SnapMatch | null = null;
  let bestSpread = 0;
  for (const source of sources) {
    for (const target of targets) {
      const offset = target.value - source.value;
      const distance = Math.abs(offset);
      if (distance > limit || (best && distance > best.distance)) continue;
      const spread = Math.abs(target.point[across] - source.point[across]);
      if (best && distance === best.distance && spread >= bestSpread) continue;
      best = { offset, distance, sourcePoint: source.point, targetPoint: target.point };
      bestSpread = spread;
    }
  }
  return best;
}

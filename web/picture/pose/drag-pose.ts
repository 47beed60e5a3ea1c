import { type EditorWorld, parentOf } from "@document/world/core";
import { identityAffine, type Point } from "@document/world/geometry";
import { findPerspectiveEye } from "./entity-pose";
import { invert3x3, type Projection, projectPointHomogeneous } from "./homography";
import { collectPoseChain } from "./posed-points";

/** From where things are seen to where they lie, the outermost first; null when a plane is seen edge-on. */
function invertPoseChain(chain: readonly Projection[]): readonly Projection[] | null {
  const inverted = chain.toReversed().map(invert3x3);
  return inverted.every((m) => m !== null) ? (inverted as Projection[]) : null;
}

interface DragTarget {
  eid: number;
  /** Onto the plane of the layer, and onto that of what it lies in, as they were at the start. */
  full: readonly Projection[];
  above: readonly Projection[];
  /** Under a common eye a layer's look changes with its place, so that only its own plane tells where it goes. */
  shared: boolean;
}

const targets = new WeakMap<EditorWorld, DragTarget>();

export function setDragTargetPose(world: EditorWorld, eid: number | null): void {
  targets.delete(world);
  if (eid === null) return;
  const parent = parentOf(world, eid);
  const full = invertPoseChain(collectPoseChain(world, eid));
  const above = parent === null ? [] : invertPoseChain(collectPoseChain(world, parent));
  if (!full || !above || full.length + above.length === 0) return;
  const shared = full.length > above.length && findPerspectiveEye(world, eid, identityAffine()) !== null;
  targets.set(world, { eid, full, above, shared });
}

/** Brings a point of the canvas onto the plane of what is dragged. */
export function mapPointThroughTargetPose(
  world: EditorWorld,
  mode: "above" | "above-now" | "live" | "full",
  x: number,
  y: number,
): Point {
  const target = targets.get(world);
  if (!target) return { x, y };
  const isLive = mode === "live" || (mode === "above-now" && target.shared);
  const stored = mode === "full" || target.shared ? target.full : target.above;
  const chain = isLive ? (invertPoseChain(collectPoseChain(world, target.eid)) ?? target.full) : stored;
  let at = { x, y };
  for (const m of chain) {
    const point = projectPointHomogeneous(m, at);
    if (!(point.w > 1e-9)) return { x, y };
    at = { x: point.x / point.w, y: point.y / point.w };
  }
  return at;
}

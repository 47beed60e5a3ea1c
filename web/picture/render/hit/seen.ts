import {
  ChildOf,
  type EditorWorld,
  type HitRegion,
  hasComponent,
  noneOf,
  PaintKind,
  parentOf,
  queryEntities,
  stackingOrderOf,
} from "@document/world/core";
import type { Point } from "@document/world/geometry";
import { adjustments, blendModeOf, isFilledWhole } from "@picture/paint";
import { drawHooks } from "../draw/hooks";
import { hitTestEntity, showsAt } from "./hit-test";

/** Answers true when a region that contains the point lets it through to what lies below. */
export type PassThroughTest = (world: EditorWorld, region: HitRegion, index: number, point: Point) => boolean;

function showsItself(world: EditorWorld, eid: number): boolean {
  const { Computed, Hidden } = world.components;
  if (Computed.visibility[eid] === 0 || hasComponent(world, eid, Hidden)) return false;
  return (
    (Computed.opacity[eid] ?? 1) * adjustments.opacityOf(world, eid) > 0 && !drawHooks.isExcluded(world, eid)
  );
}

/**
 * Whether a layer shows at this moment, with all that it lies in: a hidden group or a sequence that is over hides its members,
 * which know nothing of it. Whatever is about what the person sees asks this.
 */
export function isSeen(world: EditorWorld, eid: number): boolean {
  for (let at: number | null = eid; at !== null; at = parentOf(world, at))
    if (!showsItself(world, at)) return false;
  return true;
}

/** Whether there is something to see of a layer at a point, in device pixels, that lies on it. */
export const isSeenAt = (world: EditorWorld, eid: number, point: Point): boolean =>
  isSeen(world, eid) && showsAt(world, eid, point);

/** Whether nothing is seen through the fills of a layer. */
export function hidesWhatIsBehind(world: EditorWorld, eid: number): boolean {
  const { Cache, ColorStop, Computed, Deleted, Hidden, Paint } = world.components;
  const isDense = (of: number) => (Computed.opacity[of] ?? 1) === 1;
  const hasClearStop = (fill: number) =>
    queryEntities(world, [ColorStop, noneOf(Deleted), ChildOf(fill)]).some(
      (stop) => (Computed.stopOpacity[stop] ?? 1) < 1,
    );
  const fills = Cache.fills[eid] ?? [];
  return (
    isDense(eid) &&
    fills.some((fill) => isDense(fill) && !hasComponent(world, fill, Hidden) && !hasClearStop(fill)) &&
    !blendModeOf(world, eid) &&
    fills.every((fill) => Paint[fill] !== PaintKind.HTML) &&
    isFilledWhole(world, eid)
  );
}

/** The layers that are seen at a point of the canvas, in device pixels, the frontmost first. */
export function* layersSeenAt(world: EditorWorld, point: Point): Generator<number> {
  const { Cache } = world.components;
  function* among(layers: readonly number[]): Generator<number> {
    for (const eid of layers.toReversed()) {
      if (!showsItself(world, eid)) continue;
      yield* among(Cache.children[eid] ?? []);
      yield* among(Cache.masks[eid] ?? []);
      if (hitTestEntity(world, eid, point)) yield eid;
    }
  }
  yield* among(stackingOrderOf(world, null));
}

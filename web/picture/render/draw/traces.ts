import type { EditorWorld, HitRegion } from "@document/world/core";
import { type Bounds, boundsOverlap } from "@document/world/geometry";
import { boundDrawings } from "@picture/paint";
import { seenBounds } from "../extent";
import { isCulled } from "./culled";

/** What a layer on the canvas itself left of the frame that was drawn last. */
interface Trace {
  /** Its regions among those of the frame. */
  from: number;
  to: number;
  /** Whether something in it follows from more than the layer and its place. */
  isBound: boolean;
  /** Where it is seen; found out when somebody asks. */
  place?: Bounds;
}
interface Traces {
  regions: readonly HitRegion[];
  layers: Map<number, Trace>;
}
const known = new WeakMap<EditorWorld, Traces>();

/**
 * The layers on the canvas itself that are seen in a part of it, the lowest first, and whether something in them follows
 * from more than the layer. Those `besides` which others are looked for aren't among them.
 */
export function layersSeenIn(
  world: EditorWorld,
  part: Bounds,
  besides: readonly number[] = [],
): { layer: number; isBound: boolean }[] {
  const seen: { layer: number; isBound: boolean }[] = [];
  for (const [layer, trace] of known.get(world)?.layers ?? []) {
    // Where a layer is seen may take all that it holds to work out.
    if (besides.includes(layer) || isCulled(world, layer)) continue;
    trace.place ??= seenBounds(world, layer);
    if (boundsOverlap(trace.place, part)) seen.push({ layer, isBound: trace.isBound });
  }
  return seen;
}

/** Hears of each layer before it is drawn. Of those that are left out the traces stay. */
export function noteTraces(world: EditorWorld, isLeftOut?: (eid: number) => boolean) {
  const { hitRegions } = world;
  const before = isLeftOut && known.get(world);
  const layers = before?.layers ?? new Map<number, Trace>();
  known.set(world, { regions: hitRegions, layers });
  let drawn: { eid: number; from: number; bound: number } | null = null;
  const end = () => {
    if (!drawn) return;
    const { eid, from, bound } = drawn;
    layers.set(eid, { from, to: hitRegions.length, isBound: boundDrawings() > bound });
    drawn = null;
  };
  return {
    end,
    /** Whether a layer is left out. */
    next(_world: EditorWorld, eid: number): boolean {
      end();
      const from = hitRegions.length;
      const trace = before?.layers.get(eid);
      if (!before || !trace || !isLeftOut(eid)) {
        drawn = { eid, from, bound: boundDrawings() };
        return false;
      }
      for (let at = trace.from; at < trace.to; at++) hitRegions.push(before.regions[at]);
      Object.assign(trace, { from, to: hitRegions.length });
      return true;
    },
  };
}

/*
 * Reads a gradient's stops as plain values in the order of their offsets, either once or as an
 * accessor that follows the document and keeps handing out the same array until a stop differs.
 */
import { gradientStops } from "@document/paints";
import { valueAtRest } from "@document/world/animation";
import type { EditorWorld } from "@document/world/core";
import { useDocumentValue, useWorld } from "@ui/controls";
import type { Accessor } from "solid-js";
import type { BarStop } from "./gradient-bar";

/** The stops of a gradient as they are at the playhead, from the lowest offset to the highest. */
export function readStops(world: EditorWorld, fill: number): BarStop[] {
  return gradientStops(world, fill)
    .map((eid) => ({
      id: eid,
      offset: valueAtRest(world, eid, "stop.offset"),
      color: valueAtRest(world, eid, "stop.color"),
      opacity: valueAtRest(world, eid, "stop.opacity"),
    }))
    .sort((a, b) => a.offset - b.offset);
}

const isSame = (a: BarStop, b: BarStop | undefined) =>
  b !== undefined && a.id === b.id && a.offset === b.offset && a.color === b.color && a.opacity === b.opacity;

export function useStops(fill: () => number): Accessor<readonly BarStop[]> {
  const world = useWorld();
  let shown: readonly BarStop[] = [];
  return useDocumentValue(() => {
    const stops = readStops(world, fill());
    // The lengths are compared first, because `every` alone would miss a stop lost from the end:
    // [a] agrees with [a, b] at each place it has.
    if (stops.length !== shown.length || !stops.every((stop, at) => isSame(stop, shown[at]))) shown = stops;
    return shown;
  });
}

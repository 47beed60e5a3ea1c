import { gradientStops } from "@engine/paints";
import type { EditorWorld } from "@engine/world/core";
import { useDocumentValue, useWorld } from "@ui/controls";
import type { Accessor } from "solid-js";

/** A colour stop as it is at the playhead. */
export interface ShownStop {
  readonly eid: number;
  readonly offset: number;
  readonly color: number;
  readonly opacity: number;
}

/** The stops of a gradient from the lowest offset to the highest. */
export function readStops(world: EditorWorld, fill: number): ShownStop[] {
  const { Computed } = world.components;
  return gradientStops(world, fill)
    .map((eid) => ({
      eid,
      offset: Computed.stopOffset[eid] ?? 0,
      color: Computed.stopColor[eid] ?? 0xffffff,
      opacity: Computed.stopOpacity[eid] ?? 1,
    }))
    .sort((a, b) => a.offset - b.offset);
}

const isSame = (a: ShownStop, b: ShownStop | undefined) =>
  b !== undefined &&
  a.eid === b.eid &&
  a.offset === b.offset &&
  a.color === b.color &&
  a.opacity === b.opacity;

export function useStops(fill: () => number): Accessor<readonly ShownStop[]> {
  const world = useWorld();
  let shown: readonly ShownStop[] = [];
  return useDocumentValue(() => {
    const stops = readStops(world, fill());
    if (stops.length !== shown.length || !stops.every((stop, at) => isSame(stop, shown[at]))) shown = stops;
    return shown;
  });
}

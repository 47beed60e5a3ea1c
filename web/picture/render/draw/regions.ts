/*
 * Collects the places on the canvas that a press can reach and sends each press on to the handlers
 * in `drawHooks`. Regions go to whichever list `world.hitRegions` holds at that moment, so a
 * drawing that swaps in a list of its own, as `frostBehind` does, leaves the frame's regions
 * untouched.
 */
import { type EditorWorld, type HitRegion, perWorld } from "@document/world/core";
import { reachesBeyondBounds } from "../hit";
import { drawHooks } from "./hooks";

type Pointer = HitRegion["callback"];

// The regions ask for the handlers at the press: they may be registered after the first frame.
const onLayerPointer: Pointer = (world, event) => drawHooks.onLayerPointer(world, event);
const onCanvasPointer: Pointer = (world, event) => drawHooks.onCanvasPointer(world, event);

const regions = perWorld((): HitRegion[] => []);

/** One record serves every frame. */
export function pushLayerRegion(world: EditorWorld, eid: number): void {
  const known = regions(world);
  known[eid] ??= { target: { kind: "entity", id: eid }, callback: onLayerPointer, reachesOut: false };
  // The record outlives the frame, so this is worked out again on each push.
  known[eid].reachesOut = reachesBeyondBounds(world, eid);
  world.hitRegions.push(known[eid]);
}

export function pushCanvasRegion(world: EditorWorld, width: number, height: number): void {
  world.hitRegions.push({
    target: {
      kind: "hud",
      id: "canvas",
      quad: [
        { x: 0, y: 0 },
        { x: width, y: 0 },
        { x: width, y: height },
        { x: 0, y: height },
      ],
    },
    callback: onCanvasPointer,
  });
}

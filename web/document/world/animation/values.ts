import { hasComponent, isLayer } from "../core/entities";
import type { EditorWorld } from "../core/world";
import { findKeyframeTrack, keyframesOf, layerLocalFrame, owningLayerOf } from "./channels";
import { evaluateChannelKeyframes } from "./keyframe-values";
import { getChannelTable, type PropertyName } from "./properties";

/**
 * A value of a layer, or of what hangs on one, has three readings. `valueSetLast` is what somebody gave it last, at
 * whatever moment that was. `valueAtRest` is where it stands at the playhead: with its keyframes, without what entrances
 * and exits add for a while. What is drawn with all of that stands in `Computed`. Whatever is stored comes from the one at
 * rest.
 */

/** Whether one number scales a layer, whatever its axes say. */
export const isScaledAsWhole = (world: EditorWorld, eid: number): boolean =>
  hasComponent(world, eid, world.components.UniformScale) || findKeyframeTrack(world, eid, "scale") !== null;

/** The name under which a scale is set and keyed: for both axes together or for each. */
function scaleChannel(world: EditorWorld, eid: number, channel: string): string {
  if (channel !== "scale" && channel !== "scale.x" && channel !== "scale.y") return channel;
  if (isScaledAsWhole(world, eid)) return "scale";
  return channel === "scale" ? "scale.x" : channel;
}

/** The number that was set last, at the playhead or elsewhere; null for texts, paths and unknown names. */
export function valueSetLast(world: EditorWorld, eid: number, channel: PropertyName): number;
export function valueSetLast(world: EditorWorld, eid: number, channel: string): number | null;
export function valueSetLast(world: EditorWorld, eid: number, channel: string): number | null {
  const name = scaleChannel(world, eid, channel);
  const entry = getChannelTable(world)[name];
  if (!entry) return null;
  const set = hasComponent(world, eid, entry.component) ? entry.authored[eid] : undefined;
  // What else has no rest is worked out elsewhere, as the width of a text is, and no entrance changes it.
  const rest = name.startsWith("scale") ? 1 : entry.rest;
  const value = set ?? rest ?? entry.computed[eid] ?? 0;
  return typeof value === "number" ? value : null;
}

/** The number at which a value stands at the playhead, or at another frame of its layer, once nothing comes or goes. */
export function valueAtRest(world: EditorWorld, eid: number, channel: PropertyName, frame?: number): number;
export function valueAtRest(world: EditorWorld, eid: number, channel: string, frame?: number): number | null;
export function valueAtRest(world: EditorWorld, eid: number, channel: string, frame?: number): number | null {
  // Asked of every dragged layer in every frame: most have no keyframes at all.
  const isStill = isLayer(world, eid) && !world.components.Cache.keyframeTracks[eid]?.length;
  const track = isStill ? null : findKeyframeTrack(world, eid, scaleChannel(world, eid, channel));
  if (track !== null) {
    const layer = frame === undefined ? owningLayerOf(world, eid) : null;
    const at = frame ?? (layer === null ? 0 : layerLocalFrame(world, layer));
    const keyed = evaluateChannelKeyframes(world, keyframesOf(world, track), at, channel);
    if (keyed !== null) return keyed;
  }
  return valueSetLast(world, eid, channel);
}

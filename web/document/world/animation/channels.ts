import type { ComponentStores } from "../core/components";
import { hasComponent, isLayer, parentOf, queryEntities } from "../core/entities";
import { ChildOf, noneOf } from "../core/store";
import type { EditorWorld } from "../core/world";
import { type Channel, getChannelTable } from "./properties";

const resting = new WeakMap<ComponentStores, readonly Channel[]>();

/** The channels that have a value at rest. */
function restingChannels(world: EditorWorld): readonly Channel[] {
  let channels = resting.get(world.components);
  if (!channels) {
    channels = Object.values(getChannelTable(world)).filter(({ rest }) => rest !== undefined);
    resting.set(world.components, channels);
  }
  return channels;
}

/** Shows an entity as it was authored, before animation. */
export function resetComputedFromAuthored(world: EditorWorld, eid: number | null): void {
  if (eid === null) return;
  const { Caption, Computed, Scale, UniformScale } = world.components;
  // A caption's words are those of the moment; it has none of its own.
  const keepsChars = hasComponent(world, eid, Caption);
  // A component that was removed left nothing in its columns.
  for (const { authored, computed, rest } of restingChannels(world)) {
    if (!keepsChars || computed !== Computed.chars) computed[eid] = authored[eid] ?? rest;
  }
  if (hasComponent(world, eid, UniformScale)) {
    Computed.scaleX[eid] = Computed.scaleY[eid] = UniformScale[eid] ?? 1;
  } else {
    const has = hasComponent(world, eid, Scale);
    Computed.scaleX[eid] = (has ? Scale.x[eid] : undefined) ?? 1;
    Computed.scaleY[eid] = (has ? Scale.y[eid] : undefined) ?? 1;
  }
  Computed.textKey[eid] = -1;
  Computed.path[eid] = undefined;
}

/** The layer on whose clock a track, a keyframe, a fill or the like runs; a layer is its own. */
export function owningLayerOf(world: EditorWorld, eid: number): number | null {
  let at: number | null = eid;
  while (at !== null && !isLayer(world, at)) at = parentOf(world, at);
  return at;
}

/** Where a layer stands on its own clock, in frames. */
export const layerLocalFrame = (world: EditorWorld, layer: number): number =>
  world.components.Computed.localTime[layer] ?? 0;

/** The live track that drives a channel of an entity. */
export function findKeyframeTrack(world: EditorWorld, eid: number, channel: string): number | null {
  const { KeyframeTrack, Deleted } = world.components;
  // Asked for every text animator in every frame: a query would cost more than the walk.
  for (const child of world.entities.children[eid] ?? []) {
    if (KeyframeTrack.property[child] !== channel || !hasComponent(world, child, KeyframeTrack)) continue;
    if (!hasComponent(world, child, Deleted)) return child;
  }
  return null;
}

/** A track's live keyframes in time order. */
export function keyframesOf(world: EditorWorld, track: number): number[] {
  const { Keyframe, Deleted } = world.components;
  return [...queryEntities(world, [Keyframe, noneOf(Deleted), ChildOf(track)])].sort(
    (a, b) => Keyframe.time[a] - Keyframe.time[b] || a - b,
  );
}

/**
 * Collects the tracks that drive the layer of an entity and what belongs to the layer (fills, strokes, their
 * colour stops, effects, text animators), and notes in each track what it drives.
 */
export function refreshTrackCache(world: EditorWorld, eid: number): void {
  const layer = owningLayerOf(world, eid);
  if (layer === null) return;
  const { Cache, KeyframeTrack, Keyframe, Deleted } = world.components;
  const tracks: number[] = [];
  const visit = (holder: number) => {
    for (const child of world.entities.children[holder] ?? []) {
      if (hasComponent(world, child, Deleted)) continue;
      if (hasComponent(world, child, KeyframeTrack)) {
        KeyframeTrack.target[child] = holder;
        tracks.push(child);
      } else if (!hasComponent(world, child, Keyframe) && !isLayer(world, child)) {
        visit(child);
      }
    }
  };
  visit(layer);
  Cache.keyframeTracks[layer] = tracks;
}

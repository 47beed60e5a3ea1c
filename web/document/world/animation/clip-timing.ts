import { DEFAULT_CLIP_LENGTH } from "../core/create-entity";
import { ancestorsOf, entityExists, entitySubtree, hasComponent, isLayer, parentOf } from "../core/entities";
import { paintTraits } from "../core/paint-traits";
import { perWorld } from "../core/per-world";
import type { EditorWorld } from "../core/world";
import { owningLayerOf } from "./channels";
import { isRecordingCamera } from "./recording-camera";

/** The end of a `Trim` that lasts as long as the parent does. Finite, as stored numbers are. */
export const TRIM_TO_END = 1_000_000_000;

const spansChildren = (world: EditorWorld, eid: number): boolean => {
  const { Group, Scene, Sequential } = world.components;
  return (
    hasComponent(world, eid, Group) || hasComponent(world, eid, Scene) || hasComponent(world, eid, Sequential)
  );
};

/** Whether a clip has no end of its own. */
export const lastsToEnd = (world: EditorWorld, eid: number): boolean => {
  const { Trim } = world.components;
  return Trim.end[eid] === TRIM_TO_END && hasComponent(world, eid, Trim);
};

/** When a sound without a picture would be over if nothing ended it; null for all else. */
function endOfSound(world: EditorWorld, eid: number): number | null {
  const { AssetId, Audio, Computed } = world.components;
  if (!hasComponent(world, eid, Audio) || world.assets.get(AssetId[eid])?.type !== "AUDIO") return null;
  const length = getClipMediaDurationFrames(world, eid);
  return length === null ? null : Math.round((Computed.delay[eid] ?? 0) + length / clipRate(world, eid));
}

/** Whether a child plays only as long as its container does, or shows nothing: it never makes that longer. */
export const followsContainer = (world: EditorWorld, child: number): boolean =>
  lastsToEnd(world, child) || isRecordingCamera(world, child) || isEmptyGroup(world, child);

/** A scene within another one may show a ground of its own. */
function isEmptyGroup(world: EditorWorld, eid: number): boolean {
  const { Cache, Group, Scene, Trim } = world.components;
  if (Cache.children[eid]?.length) return false;
  const isBare =
    hasComponent(world, eid, Scene) && !hasComponent(world, eid, Trim) && !Cache.fills[eid]?.length;
  return isBare || hasComponent(world, eid, Group);
}

function playsMedia({ components: { Paint } }: EditorWorld, fill: number): boolean {
  const { isMedia, moves } = paintTraits(Paint[fill]);
  return isMedia === true && moves === true;
}

/** Captions, or pieces of them in a row. */
function isCaptions(world: EditorWorld, eid: number): boolean {
  const { Cache, Caption, Sequential } = world.components;
  if (hasComponent(world, eid, Caption)) return true;
  const pieces = (hasComponent(world, eid, Sequential) && Cache.children[eid]) || [];
  return pieces.length > 0 && pieces.every((piece) => isCaptions(world, piece));
}

function showsFilm(world: EditorWorld, eid: number): boolean {
  const { Cache } = world.components;
  return (
    (Cache.fills[eid] ?? []).some((fill) => playsMedia(world, fill)) ||
    (Cache.children[eid] ?? []).some((child) => showsFilm(world, child))
  );
}

/** How long the media of a clip lasts, in frames of the world; null for a clip without any. */
export function getClipMediaDurationFrames(world: EditorWorld, eid: number): number | null {
  const { Audio, AssetId, Cache } = world.components;
  const lengthOf = (holder: number, types: string[]) => {
    const asset = world.assets.get(AssetId[holder]);
    // Some recordings don't tell how long they are.
    if (!asset || !types.includes(asset.type) || !Number.isFinite(asset.duration)) return null;
    return Math.round(asset.duration! * world.frameRate);
  };
  if (hasComponent(world, eid, Audio)) {
    const length = lengthOf(eid, ["AUDIO", "VIDEO"]);
    if (length !== null) return length;
  }
  for (const fill of Cache.fills[eid] ?? []) {
    if (!playsMedia(world, fill)) continue;
    const length = lengthOf(fill, ["VIDEO", "SEQUENCE"]);
    if (length !== null) return length;
  }
  return null;
}

/**
 * Whether the end of a clip depends on media that this device knows nothing of: others have just added them, or they never
 * leave the device of whoever did.
 */
export function lacksMediaLength(world: EditorWorld, eid: number): boolean {
  const { Audio, AssetId, Cache, Trim } = world.components;
  if (lastsToEnd(world, eid)) {
    const parent = parentOf(world, eid);
    return parent !== null && lacksMediaLength(world, parent);
  }
  if (hasComponent(world, eid, Trim)) return false;
  if (spansChildren(world, eid))
    return (Cache.children[eid] ?? []).some(
      (child) => !followsContainer(world, child) && lacksMediaLength(world, child),
    );
  const isUnknown = (holder: number) => Boolean(AssetId[holder]) && !world.assets.has(AssetId[holder]);
  return (
    (hasComponent(world, eid, Audio) && isUnknown(eid)) ||
    (Cache.fills[eid] ?? []).some((fill) => playsMedia(world, fill) && isUnknown(fill))
  );
}

/** How many of its own frames a clip plays in each frame of the scene. */
export const clipRate = (world: EditorWorld, clip: number): number =>
  (hasComponent(world, clip, world.components.PlaybackRate) && world.components.PlaybackRate[clip]) || 1;

/** The sequences in which the open step gave a clip another place or length. */
export const retimedSequences = perWorld(() => new Set<number>());

/** Call it where a clip moves beside the others around it; `computeClipTiming` sees itself where one is longer or shorter. */
export function noteRetimed(world: EditorWorld, clip: number): void {
  const parent = parentOf(world, clip);
  if (parent === null || !hasComponent(world, parent, world.components.Sequential)) return;
  if (world.history.isTransacting && !world.history.restoring) retimedSequences(world).add(parent);
}

/** The layers that the open step has put into something, each with what it lay in before; null for new ones. */
export const arrivals = perWorld(() => new Map<number, number | null>());

export function noteArrival(world: EditorWorld, layer: number, from: number | null): void {
  if (!world.history.isTransacting || world.history.restoring) return;
  const known = arrivals(world);
  if (!known.has(layer)) known.set(layer, from);
}

/** Works out where a clip stands on the timeline of its root, from its own settings, parent and children. */
export function computeClipTiming(world: EditorWorld, eid: number): void {
  const { Computed, Cache, Delay, Trim } = world.components;
  const above = parentOf(world, eid);
  const parent = above === null ? null : owningLayerOf(world, above);
  const origin = parent === null ? 0 : (Computed.delay[parent] ?? 0);
  const delay = origin + (hasComponent(world, eid, Delay) ? (Delay[eid] ?? 0) : 0);
  const rate = clipRate(world, eid);

  let start = delay;
  let end = delay + DEFAULT_CLIP_LENGTH;
  if (hasComponent(world, eid, Trim)) {
    start = Math.round(delay + (Trim.start[eid] ?? 0) / rate);
    if (!lastsToEnd(world, eid)) end = Math.round(delay + (Trim.end[eid] ?? 0) / rate);
    else if (parent !== null)
      end = Math.max(start, Math.min(Computed.end[parent] ?? end, endOfSound(world, eid) ?? Infinity));
  } else if (spansChildren(world, eid)) {
    let first = Infinity;
    let last = -Infinity;
    const along: { from: number; to: number }[] = [];
    const captions: { from: number; to: number }[] = [];
    for (const child of Cache.children[eid] ?? []) {
      const [from, to] = [Computed.start[child] ?? delay, Computed.end[child] ?? delay];
      // Asked last: each of thousands of layers that move at once has all others looked through.
      if (from >= first && to <= last) continue;
      if (followsContainer(world, child)) {
        const whole = endOfSound(world, child);
        if (whole !== null) along.push({ from, to: whole });
        continue;
      }
      if (isCaptions(world, child)) {
        captions.push({ from, to });
        continue;
      }
      first = Math.min(first, from);
      last = Math.max(last, to);
    }
    // What is said in a film ends with it. Over pictures that stand still, words last as long as they are there.
    if (captions.length && showsFilm(world, eid)) along.push(...captions);
    else
      for (const { from, to } of captions) {
        first = Math.min(first, from);
        last = Math.max(last, to);
      }
    // Music and captions of a film count where that is over before they begin, or where there is none.
    for (const { from, to } of along.sort((one, other) => one.from - other.from)) {
      if (from < last) continue;
      first = Math.min(first, from);
      last = to;
    }
    if (first !== Infinity) [start, end] = [first, last];
  } else {
    const length = getClipMediaDurationFrames(world, eid);
    if (length !== null) end = Math.round(delay + length / rate);
  }
  // A clip that only goes along with its sequence stands beside the others as before.
  const late = delay - (Computed.delay[eid] ?? 0);
  if (start - (Computed.start[eid] ?? 0) !== late || end - (Computed.end[eid] ?? 0) !== late)
    noteRetimed(world, eid);
  Computed.delay[eid] = delay;
  Computed.start[eid] = start;
  Computed.end[eid] = end;
  Computed.duration[eid] = end - start;
}

/** Whether that moved the clip or changed its length. */
function retimeClip(world: EditorWorld, eid: number): boolean {
  const { delay, end, start } = world.components.Computed;
  const before = [delay[eid], start[eid], end[eid]];
  computeClipTiming(world, eid);
  return delay[eid] !== before[0] || start[eid] !== before[1] || end[eid] !== before[2];
}

/** Works out again what lasts as long as a layer does, and what lasts as long as that. */
function followEnd(world: EditorWorld, parent: number): void {
  const { Cache } = world.components;
  for (const list of [Cache.children[parent], Cache.masks[parent]])
    for (const member of list ?? [])
      if (lastsToEnd(world, member) && retimeClip(world, member)) followEnd(world, member);
}

/** Works out the timing of an entity's layer again, and of the containers around it as far as they change. */
export function refreshContainerTiming(world: EditorWorld, eid: number): void {
  if (world.suspended.rows) return;
  const layer = owningLayerOf(world, eid);
  if (layer === null) return;
  if (!world.unsettled) {
    refreshTimingAround(world, [layer]);
    return;
  }
  if (!spansChildren(world, layer) && retimeClip(world, layer)) followEnd(world, layer);
  world.unsettled.layers.add(layer);
}

/** Works out the timing of layers again, and of the containers around them as far as they change, the innermost first. */
export function refreshTimingAround(world: EditorWorld, layers: Iterable<number>): void {
  const { Cache, Deleted } = world.components;
  const given = new Set(layers);
  const byDepth: Set<number>[] = [];
  const add = (eid: number, depth: number) => (byDepth[depth] ??= new Set()).add(eid);
  for (const layer of given) if (entityExists(world, layer)) add(layer, ancestorsOf(world, layer).length);
  for (let depth = byDepth.length - 1; depth >= 0; depth--) {
    for (const at of byDepth[depth] ?? []) {
      const isChanged = retimeClip(world, at);
      if (isChanged) followEnd(world, at);
      // Emptied or filled just now, it begins or ceases to count, however long it is.
      const isSmall = spansChildren(world, at) && (Cache.children[at]?.length ?? 0) < 2;
      if (!isChanged && !isSmall && !given.has(at)) continue;
      const parent = parentOf(world, at);
      // A deleted container is worked out when it comes back.
      if (parent !== null && !hasComponent(world, parent, Deleted)) add(parent, depth - 1);
    }
  }
}

/** Works out the timing of everything below an entity, which moves along with it, and of the entity. */
export function refreshSubtreeTiming(world: EditorWorld, eid: number): void {
  if (world.suspended.rows) return;
  const layers = entitySubtree(world, eid).filter((member) => isLayer(world, member));
  // Downwards for the delays that add up, upwards for the containers that span their children.
  for (const layer of layers) computeClipTiming(world, layer);
  if (layers.length > 1) for (const layer of layers.toReversed()) computeClipTiming(world, layer);
  for (const layer of layers) if (lastsToEnd(world, layer)) computeClipTiming(world, layer);
}

export interface FrameRange {
  start: number;
  end: number;
}

/** The part of a clip that plays, in its own whole frames. */
export function getClipFrameRange(world: EditorWorld, clip: number): FrameRange {
  const { Computed, Trim } = world.components;
  const rate = clipRate(world, clip);
  // The duration counts the frames of the timeline, of which a fast clip takes fewer than it has.
  const length = Math.round((Computed.duration[clip] ?? 0) * rate);
  if (!hasComponent(world, clip, Trim)) {
    // A group plays from the first to the last of its layers, which may all begin late.
    const start = Math.round(((Computed.start[clip] ?? 0) - (Computed.delay[clip] ?? 0)) * rate);
    return { start, end: start + length };
  }
  const start = Math.round(Trim.start[clip] ?? 0);
  const end = Trim.end[clip];
  return { start, end: end === undefined || end === TRIM_TO_END ? start + length : Math.round(end) };
}

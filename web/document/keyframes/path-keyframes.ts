import {
  applyNamedEasing,
  deleteKeyframes,
  ensureKeyframeTrack,
  findKeyframeTrack,
  keyframeAtPlayhead,
  layerLocalFrame,
  owningLayerOf,
  pausePlaybackOf,
  resolveNewKeyframeEasing,
} from "@document/world/animation";
import {
  appendChild,
  createEntity,
  type EditorWorld,
  hasComponent,
  setComponent,
} from "@document/world/core";
import {
  compoundPathEntries,
  interpolateVectorPaths,
  type PathGeometry,
  vectorPathGeometry,
} from "@document/world/geometry";

const CHANNEL = "path";

/** The path that a layer shows now: that of its keyframes, else its own. */
export function readCurrentPath(world: EditorWorld, eid: number): PathGeometry | null {
  const { Computed, VectorPath } = world.components;
  if (Computed.path[eid]) return Computed.path[eid];
  return hasComponent(world, eid, VectorPath) ? vectorPathGeometry(VectorPath[eid]) : null;
}

function addPathKeyframe(world: EditorWorld, track: number, time: number, path: PathGeometry): void {
  const easing = resolveNewKeyframeEasing(world, track, time, "linear");
  const keyframe = createEntity(world);
  setComponent(world, keyframe, world.components.Keyframe, { time, value: 0, easing, path });
  appendChild(world, keyframe, track);
}

/** Stores a path in the keyframe at the playhead. A layer whose path is not animated stays so. */
export function setPathKeyframe(world: EditorWorld, eid: number, path: PathGeometry): void {
  const track = findKeyframeTrack(world, eid, CHANNEL);
  const layer = owningLayerOf(world, eid);
  if (track === null || layer === null) return;
  pausePlaybackOf(world, eid);
  const frame = layerLocalFrame(world, layer);
  const existing = keyframeAtPlayhead(world, track);
  if (existing === undefined) addPathKeyframe(world, track, frame, path);
  else setComponent(world, existing, world.components.Keyframe, { time: frame, path });
}

/** The keyframe button of a path. */
export function toggleKeyframeAtPlayhead(world: EditorWorld, eid: number): void {
  const layer = owningLayerOf(world, eid);
  if (layer === null) return;
  const frame = layerLocalFrame(world, layer);
  const track = findKeyframeTrack(world, eid, CHANNEL);
  const existing = track === null ? undefined : keyframeAtPlayhead(world, track);
  if (existing !== undefined) {
    world.history.transaction("Remove keyframe", () => deleteKeyframes(world, [existing]));
    return;
  }
  const path = readCurrentPath(world, eid);
  if (!path) return;
  world.history.transaction("Add keyframe", () =>
    addPathKeyframe(world, ensureKeyframeTrack(world, eid, CHANNEL), frame, path),
  );
}

/** Makes the path that the keyframes show the layer's own, before they go. */
export function keepShownPath(world: EditorWorld, eid: number): void {
  const { VectorPath } = world.components;
  const path = readCurrentPath(world, eid);
  if (!path || !hasComponent(world, eid, VectorPath)) return;
  const { paths, w, h } = VectorPath[eid];
  setComponent(world, eid, VectorPath, { paths: compoundPathEntries({ paths }, path), w, h });
}

/** The last blend from each path. While time stands still the same record comes back, and is not parsed again. */
const blends = new WeakMap<PathGeometry, { to: PathGeometry; progress: number; blend: PathGeometry }>();

function blendPaths(from: PathGeometry, to: PathGeometry, progress: number): PathGeometry {
  const last = blends.get(from);
  if (last?.to === to && last.progress === progress) return last.blend;
  const blend = interpolateVectorPaths(from, to, progress);
  blends.set(from, { to, progress, blend });
  return blend;
}

/** Sets the layer's path for a frame from its keyframes, which must be in the order of time. */
export function interpolatePathKeyframes(
  world: EditorWorld,
  eid: number,
  keyframes: readonly number[],
  frame: number,
): void {
  const { Computed, Keyframe } = world.components;
  const keys = keyframes.filter((keyframe) => Keyframe.path[keyframe]);
  if (!keys.length) return;
  const path = (keyframe: number) => Keyframe.path[keyframe]!;
  const time = (keyframe: number) => Keyframe.time[keyframe];
  const last = keys[keys.length - 1];
  if (frame <= time(keys[0])) {
    Computed.path[eid] = path(keys[0]);
    return;
  }
  Computed.path[eid] = path(last);
  if (frame >= time(last)) return;
  for (let i = 1; i < keys.length; i++) {
    const [a, b] = [keys[i - 1], keys[i]];
    if (time(a) > frame || frame > time(b) || time(b) <= time(a)) continue;
    const progress = (frame - time(a)) / (time(b) - time(a));
    Computed.path[eid] = blendPaths(path(a), path(b), applyNamedEasing(Keyframe.easing[a] ?? "", progress));
    return;
  }
}

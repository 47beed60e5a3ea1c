import {
  clipRate,
  getClipMediaDurationFrames,
  keyframesOf,
  lastsToEnd,
  settleFrame,
  TRIM_TO_END,
} from "@document/world/animation";
import {
  type EditorWorld,
  entitySubtree,
  hasComponent,
  isLayer,
  isLive,
  setComponent,
} from "@document/world/core";

/**
 * Where clips begin and end, in frames of the scene. What is stored counts the clip's own frames, of which a
 * fast clip shows several and a slow one less than one in each frame of the scene.
 */

export { clipRate };

/**
 * The value of `Trim` with which the clip begins or ends at a frame of the scene: that which plays then. Rounded, a slow clip
 * that is cut in two would leave out a moment there.
 */
const trimValueAtFrame = (world: EditorWorld, clip: number, frame: number): number =>
  settleFrame((frame - (world.components.Computed.delay[clip] ?? 0)) * clipRate(world, clip));

/** What `Trim` becomes when the clip begins or ends at other frames of the scene. */
export function trimForEdges(
  world: EditorWorld,
  clip: number,
  edges: { start?: number; end?: number },
): { start?: number; end?: number } {
  const { Computed, Trim } = world.components;
  // Both are written the first time: the missing one would be read in the wrong unit.
  const trimmed = hasComponent(world, clip, Trim);
  const start = edges.start ?? (trimmed ? undefined : (Computed.start[clip] ?? 0));
  const end = edges.end ?? (trimmed ? undefined : (Computed.end[clip] ?? 0));
  return {
    ...(start !== undefined && { start: trimValueAtFrame(world, clip, start) }),
    ...(end !== undefined && { end: trimValueAtFrame(world, clip, end) }),
  };
}

const setEdges = (world: EditorWorld, clip: number, edges: { start?: number; end?: number }): void =>
  setComponent(world, clip, world.components.Trim, trimForEdges(world, clip, edges));

/** Cuts or extends the clip so that it begins at a frame of the scene; one frame of it stays. */
export const setClipStart = (world: EditorWorld, clip: number, frame: number): void =>
  setEdges(world, clip, { start: Math.min(frame, (world.components.Computed.end[clip] ?? frame + 1) - 1) });

/** Cuts or extends the clip so that it ends at a frame of the scene; one frame of it stays. */
export const setClipEnd = (world: EditorWorld, clip: number, frame: number): void =>
  setEdges(world, clip, { end: Math.max(frame, (world.components.Computed.start[clip] ?? frame - 1) + 1) });

export const setClipSpan = (world: EditorWorld, clip: number, start: number, end: number): void =>
  setEdges(world, clip, { start, end: Math.max(end, start + 1) });

/**
 * How many frames of media a clip can play; null where nothing ends with them. The layers in a frame go by its time, whatever
 * film lies behind them.
 */
export function playableFrames(world: EditorWorld, clip: number): number | null {
  const { Cache, Scene } = world.components;
  const holdsLayers = hasComponent(world, clip, Scene) || Cache.children[clip]?.length;
  return holdsLayers ? null : getClipMediaDurationFrames(world, clip);
}

/** How far an edge can go: the clip keeps a frame, begins no earlier than frame 0, and shows no more than its media has. */
export function clipEdgeBounds(
  world: EditorWorld,
  clip: number,
  edge: "start" | "end",
  { start, end } = { start: world.components.Computed.start[clip], end: world.components.Computed.end[clip] },
): { min: number; max: number } {
  const delay = world.components.Computed.delay[clip] ?? 0;
  const length = playableFrames(world, clip);
  if (edge === "start") return { min: length === null ? 0 : Math.max(0, delay), max: end - 1 };
  const mediaEnd = length === null ? Infinity : Math.round(delay + length / clipRate(world, clip));
  // Media that became shorter must not push the end before the start.
  return { min: start + 1, max: Math.max(start + 1, mediaEnd) };
}

/** Moves the keyframes of a clip by so many of its own frames. */
export function shiftKeyframes(world: EditorWorld, clip: number, by: number): void {
  const { Cache, Keyframe } = world.components;
  for (const track of Cache.keyframeTracks[clip] ?? [])
    for (const key of keyframesOf(world, track))
      setComponent(world, key, Keyframe, { time: Keyframe.time[key] + by });
}

/** Gives a layer that lasts to the end of what it lies in the length that it has now: elsewhere that may never come. */
export function keepLength(world: EditorWorld, layer: number): void {
  const { AdjustmentLayer, Computed } = world.components;
  if (lastsToEnd(world, layer) && !hasComponent(world, layer, AdjustmentLayer))
    setClipEnd(world, layer, Computed.end[layer] ?? 0);
}

/**
 * Lets layers that last to the end of their frame share the time that it leaves them, since they are to play one after
 * another. Where that is too short to see them they keep their length, and so does music.
 */
export function shareTime(world: EditorWorld, clips: readonly number[]): void {
  const { Computed } = world.components;
  for (const clip of clips) if (playableFrames(world, clip) !== null) keepLength(world, clip);
  const lasting = clips.filter((clip) => lastsToEnd(world, clip));
  if (!lasting.length) return;
  const room = Computed.end[lasting[0]] - Math.min(...clips.map((clip) => Computed.start[clip]));
  const others = clips.filter((clip) => !lasting.includes(clip));
  const taken = others.reduce((sum, clip) => sum + Computed.duration[clip], 0);
  const share = Math.floor((room - taken) / lasting.length);
  for (const clip of lasting) {
    if (share >= world.frameRate) setClipEnd(world, clip, Computed.start[clip] + share);
    else keepLength(world, clip);
  }
}

/**
 * Lets a mask last as long as what it masks. A shape that was never timed has a length that nobody chose, and the
 * picture would come back whole in the middle of its clip.
 */
export function coverMaskedTime(world: EditorWorld, mask: number): void {
  const { Cache, Delay, TextAnimator, Trim } = world.components;
  const parts = entitySubtree(world, mask).filter((eid) => isLive(world, eid));
  const layers = parts.filter((eid) => isLayer(world, eid));
  // Moved, it would open at another moment than before.
  const isTimed = (eid: number) =>
    hasComponent(world, eid, Trim) ||
    [Cache.keyframeTracks[eid], Cache.animations[eid]].some((list) => list?.length) ||
    getClipMediaDurationFrames(world, eid) !== null;
  if (layers.some(isTimed) || parts.some((eid) => hasComponent(world, eid, TextAnimator))) return;
  for (const layer of layers) {
    setComponent(world, layer, Delay, 0);
    setComponent(world, layer, Trim, { start: 0, end: TRIM_TO_END });
  }
}

import { getClipFrameRange, updateTextAnimatorDelays } from "@document/text-animator";
import {
  findKeyframeTrack,
  lacksMediaLength,
  owningLayerOf,
  TEXT_ANIMATOR_PROGRESS,
} from "@document/world/animation";
import {
  type Component,
  type EditorWorld,
  hasComponent,
  noneOf,
  onComponent,
  parentOf,
  perWorld,
  queryEntities,
  type StepUpkeep,
  setComponent,
  setFollowing,
} from "@document/world/core";
import { setClipEnd, setClipStart } from "./clip-edges";

/**
 * Animations play at the ends of their clip: keyframes of Out animations keep their distance from its end, and
 * entrances go along when its start is moved.
 */

const TIMELINE_IDLE_PASS_TICKS = 20;
/** So many frames later the distance that belongs to a keyframe of others has come as well. */
const OTHERS_SETTLE_TICKS = 30;

interface AnchorState {
  dirty: boolean;
  ticks: number;
  /** Each anchored keyframe's time after the last pass. One that has another time now was moved by someone. */
  times: Map<number, number>;
  /** Keyframes that others have just moved, and until when they stay where those put them. */
  others: Map<number, number>;
  /** Where each entrance began after the last pass, and its clip. */
  entrances: Map<number, { start: number; first: number }>;
}
const stateOf = perWorld((world) => {
  const state: AnchorState = {
    dirty: true,
    ticks: 0,
    times: new Map(),
    others: new Map(),
    entrances: new Map(),
  };
  const { Keyframe, KeyframeTrack, TextAnimator, EndAnchor, Trim, Chars, Deleted } = world.components;
  const watched: Component[] = [Keyframe, KeyframeTrack, TextAnimator, EndAnchor, Trim, Chars, Deleted];
  const touch = () => {
    state.dirty = true;
  };
  for (const component of watched) {
    for (const kind of ["set", "add", "remove"] as const) onComponent(world, kind, component, touch);
  }
  // Others send the keyframes that went along with a trim; those of what they cut off stay where they are.
  for (const kind of ["set", "remove"] as const) {
    onComponent(world, kind, Trim, (clip) => {
      if (world.suspended.rows) forgetEntrances(world, state, clip);
    });
  }
  // Where others see a clip end may be over by now, as when two people move what is in a group: the distance holds.
  onComponent(world, "set", Keyframe, (keyframe) => {
    if (!world.suspended.rows || !state.times.has(keyframe)) return;
    state.times.set(keyframe, Keyframe.time[keyframe]);
    state.others.set(keyframe, state.ticks + OTHERS_SETTLE_TICKS);
  });
  return state;
});

/** Takes the entrances of a clip for being where they belong. */
function forgetEntrances(world: EditorWorld, { entrances }: AnchorState, clip: number): void {
  for (const child of world.entities.children[clip] ?? []) entrances.delete(child);
}

const anchoredKeyframes = (world: EditorWorld) => {
  const { Keyframe, EndAnchor, Deleted } = world.components;
  return queryEntities(world, [Keyframe, EndAnchor, noneOf(Deleted)]);
};

/** One pass over all anchored keyframes; at rest it looks only now and then. */
export function updateEndAnchors(world: EditorWorld): void {
  const state = stateOf(world);
  state.ticks++;
  const busy = world.mode !== "realtime" || world.pointer.state !== "lifted" || world.history.isTransacting;
  if (!state.dirty && !busy && state.ticks % TIMELINE_IDLE_PASS_TICKS) return;
  state.dirty = false;
  // First, as it changes how long animations last.
  updateTextAnimatorDelays(world);
  syncEndAnchoredKeyframes(world, state);
  followClipStarts(world, state);
}

function followClipStarts(world: EditorWorld, { entrances }: AnchorState): void {
  const { Cache, Deleted, EndAnchor, Keyframe, TextAnimator } = world.components;
  for (const animator of queryEntities(world, [TextAnimator, noneOf(Deleted)])) {
    const clip = parentOf(world, animator);
    const track = findKeyframeTrack(world, animator, TEXT_ANIMATOR_PROGRESS);
    const keyframes = (track !== null && Cache.keyframes[track]) || [];
    if (clip === null || !keyframes.length || keyframes.some((key) => hasComponent(world, key, EndAnchor))) {
      entrances.delete(animator);
      continue;
    }
    const { start } = getClipFrameRange(world, clip);
    const first = Keyframe.time[keyframes[0]];
    const known = entrances.get(animator);
    // Cut off with the beginning, it comes back with that.
    const isCutOff = known && Keyframe.time[keyframes.at(-1)!] <= known.start;
    // Keyframes that have moved too were moved by someone who knew of it.
    const shift = known && known.first === first && !isCutOff ? start - known.start : 0;
    if (shift) {
      for (const key of [...keyframes])
        setFollowing(world, key, Keyframe, { time: Keyframe.time[key] + shift });
    }
    entrances.set(animator, { start, first: first + shift });
  }
}

/** Whether the keyframes of a track lie beyond the end of their clip: cut off with that, they come back with it. */
function isBeyondEnd(world: EditorWorld, track: number | null): boolean {
  const { Cache, EndAnchor } = world.components;
  const keyframes = (track !== null && Cache.keyframes[track]) || [];
  const anchors = keyframes.filter((key) => hasComponent(world, key, EndAnchor)).map((key) => EndAnchor[key]);
  return Math.max(...anchors) <= 0 && Math.min(...anchors) < 0;
}

function syncEndAnchoredKeyframes(world: EditorWorld, state: AnchorState): void {
  const { Keyframe, EndAnchor } = world.components;
  const keyframes = anchoredKeyframes(world);
  // Before the first of them gets another distance.
  const tracks = new Set(keyframes.map((keyframe) => parentOf(world, keyframe)));
  const beyond = new Set([...tracks].filter((track) => isBeyondEnd(world, track)));
  for (const keyframe of keyframes) {
    const clip = owningLayerOf(world, keyframe);
    if (clip === null) continue;
    const { end } = getClipFrameRange(world, clip);
    const time = Keyframe.time[keyframe] ?? 0;
    const last = state.times.get(keyframe);
    const anchor = end - time;
    // From an end that is a guess nothing follows: those who know the right one would follow it in turn, without end.
    if (EndAnchor[keyframe] !== anchor && lacksMediaLength(world, clip)) {
      if (last === undefined) state.times.set(keyframe, time);
      continue;
    }
    if (last !== undefined && (last !== time || beyond.has(parentOf(world, keyframe)))) {
      if (EndAnchor[keyframe] !== anchor) setFollowing(world, keyframe, EndAnchor, anchor);
      state.times.set(keyframe, time);
      continue;
    }
    if (state.ticks < (state.others.get(keyframe) ?? 0)) continue;
    state.others.delete(keyframe);
    const target = end - (EndAnchor[keyframe] ?? 0);
    if (target !== time) setFollowing(world, keyframe, Keyframe, { time: target });
    state.times.set(keyframe, target);
  }
}

type WriteAnchor = (keyframe: number, anchor: number) => void;

/** For a clip that is cut rather than stretched: its anchored keyframes stay where they are while its end moves. */
export function shiftEndAnchors(
  world: EditorWorld,
  clip: number,
  oldEnd: number,
  newEnd: number,
  write?: WriteAnchor,
): void {
  const change = Math.round(newEnd) - Math.round(oldEnd);
  if (!change) return;
  const { EndAnchor } = world.components;
  for (const keyframe of anchoredKeyframes(world)) {
    if (owningLayerOf(world, keyframe) !== clip) continue;
    const anchor = (EndAnchor[keyframe] ?? 0) + change;
    if (write) write(keyframe, anchor);
    else setComponent(world, keyframe, EndAnchor, anchor);
  }
}

/** Moves the end of a clip while its anchored keyframes stay. */
export function cutClipEnd(world: EditorWorld, clip: number, move: () => void, write?: WriteAnchor): void {
  const before = getClipFrameRange(world, clip).end;
  move();
  shiftEndAnchors(world, clip, before, getClipFrameRange(world, clip).end, write);
}

/** Cuts off the beginning of a clip, with what there was of its entrance. */
export function cutClipStart(world: EditorWorld, clip: number, frame: number): void {
  setClipStart(world, clip, frame);
  forgetEntrances(world, stateOf(world), clip);
}

/** Cuts off what plays of a layer outside a span of the scene. False when nothing of it is left, and nothing was done. */
export function trimToSpan(world: EditorWorld, layer: number, start: number, end: number): boolean {
  const { Computed } = world.components;
  const [from, to] = [Computed.start[layer] ?? 0, Computed.end[layer] ?? 0];
  if (from >= end || to <= start) return false;
  if (to > end) cutClipEnd(world, layer, () => setClipEnd(world, layer, end));
  if (from < start) cutClipStart(world, layer, start);
  return true;
}

export const clipEdgeUpkeep: StepUpkeep = {
  follow(world) {
    syncEndAnchoredKeyframes(world, stateOf(world));
    followClipStarts(world, stateOf(world));
  },
  accept(world) {
    const { entrances, times } = stateOf(world);
    entrances.clear();
    for (const keyframe of anchoredKeyframes(world))
      times.set(keyframe, world.components.Keyframe.time[keyframe]);
  },
};

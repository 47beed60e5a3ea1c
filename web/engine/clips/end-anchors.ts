import { provide } from "@engine/basics";
import { frameSystems } from "@engine/render/loop";
import { getClipFrameRange, updateTextAnimatorDelays } from "@engine/text-animator";
import { owningLayerOf } from "@engine/world/animation";
import {
  type Component,
  type EditorWorld,
  noneOf,
  onComponent,
  queryEntities,
  registerUpkeep,
  setComponent,
  setFollowing,
} from "@engine/world/core";

/** Keyframes of Out animations keep their distance from the end of their clip. */

const TIMELINE_IDLE_PASS_TICKS = 20;

interface AnchorState {
  dirty: boolean;
  ticks: number;
  /** Each anchored keyframe's time after the last pass. One that has another time now was moved by someone. */
  times: Map<number, number>;
}
const states = new WeakMap<EditorWorld, AnchorState>();

function stateOf(world: EditorWorld): AnchorState {
  const known = states.get(world);
  if (known) return known;
  const state: AnchorState = { dirty: true, ticks: 0, times: new Map() };
  states.set(world, state);
  const { Keyframe, KeyframeTrack, TextAnimator, EndAnchor, Trim, Chars, Deleted } = world.components;
  const watched: Component[] = [Keyframe, KeyframeTrack, TextAnimator, EndAnchor, Trim, Chars, Deleted];
  const touch = () => {
    state.dirty = true;
  };
  for (const component of watched) {
    for (const kind of ["set", "add", "remove"] as const) onComponent(world, kind, component, touch);
  }
  return state;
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
  followClipEnds(world, state);
}

function followClipEnds(world: EditorWorld, state: AnchorState): void {
  const { Keyframe, EndAnchor } = world.components;
  for (const keyframe of anchoredKeyframes(world)) {
    const clip = owningLayerOf(world, keyframe);
    if (clip === null) continue;
    const { end } = getClipFrameRange(world, clip);
    const time = Keyframe.time[keyframe] ?? 0;
    const last = state.times.get(keyframe);
    if (last !== undefined && last !== time) {
      const anchor = end - time;
      if (EndAnchor[keyframe] !== anchor) setFollowing(world, keyframe, EndAnchor, anchor);
      state.times.set(keyframe, time);
      continue;
    }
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

provide(frameSystems, { velkEndAnchor: updateEndAnchors });
registerUpkeep({
  follow: (world) => followClipEnds(world, stateOf(world)),
  accept(world) {
    const { times } = stateOf(world);
    for (const keyframe of anchoredKeyframes(world))
      times.set(keyframe, world.components.Keyframe.time[keyframe]);
  },
});

import { detachComponent, hasComponent, parentOf, queryEntities } from "../core/entities";
import { setComponent } from "../core/set-component";
import { ChildOf, noneOf } from "../core/store";
import type { FrameSpan } from "../core/work-area";
import type { EditorWorld } from "../core/world";
import { getClipMediaDurationFrames } from "./clip-timing";

/** Keeps a time that stands a rounding error below a frame from falling into the frame before. Seconds. */
export const TIME_EPSILON = 1e-6;

interface ResettableDecoder {
  reset?(): void;
}

/** Advances the clock of a playing entity by one frame of the screen. */
export function advancePlaybackClock(world: EditorWorld, eid: number): void {
  // An offline render sets the times itself.
  if (world.mode !== "realtime") return;
  const { Playback, AudioPlayback, Computed } = world.components;
  const looped = Playback.playing[eid] === 1 && advance(world, eid);
  const playing = Playback.playing[eid] === 1 ? 1 : 0;
  const wasPlaying = AudioPlayback.wasPlaying[eid] ?? 0;
  if (playing && (!wasPlaying || looped)) {
    AudioPlayback.contextOffsetInSeconds[eid] = world.audio.currentTime;
    AudioPlayback.timelineOffsetInSeconds[eid] = Computed.localTimeInSeconds[eid] ?? 0;
  } else if (!playing && wasPlaying) {
    resetAudioDecoders(world, eid);
  }
  AudioPlayback.wasPlaying[eid] = playing;
}

/** Whether something that lies on the canvas itself can be played there: a scene, a film, a sound or an image sequence. */
export const playsByItself = (world: EditorWorld, eid: number): boolean =>
  parentOf(world, eid) === null &&
  (hasComponent(world, eid, world.components.Playback) || getClipMediaDurationFrames(world, eid) !== null);

/** The frames between which an entity's clock runs when no work area is set. */
export function playedFrames(world: EditorWorld, eid: number): { start: number; end: number } {
  const { Computed, Scene, Trim } = world.components;
  // A film that isn't trimmed begins at 0, also where its first layer begins later.
  const isWhole = hasComponent(world, eid, Scene) && !hasComponent(world, eid, Trim);
  const start = isWhole ? 0 : (Computed.start[eid] ?? 0);
  return { start, end: Computed.end[eid] ?? start + (Computed.duration[eid] ?? 0) };
}

/**
 * The part of a scene that plays in a loop; null without one. A film that was shortened may have left some of it
 * behind its end, or all.
 */
export function workAreaOf(world: EditorWorld, scene: number): FrameSpan | null {
  const { Workarea } = world.components;
  if (!hasComponent(world, scene, Workarea)) return null;
  const last = playedFrames(world, scene).end;
  const start = Math.max(0, Workarea.start[scene] ?? 0);
  const end = Math.min(last, Workarea.end[scene] ?? last);
  return end > start ? { start, end } : null;
}

/** Moves the clock on. Whether it wrapped around. */
function advance(world: EditorWorld, eid: number): boolean {
  const { Playback, Computed } = world.components;
  const fps = world.frameRate;
  const speed = Playback.speed[eid] || 1;
  const loops = (Playback.loop[eid] ?? 1) === 1;

  const { start: first, end: last } = workAreaOf(world, eid) ?? playedFrames(world, eid);
  const start = first / fps;
  const end = last / fps;

  let seconds = (Computed.localTimeInSeconds[eid] ?? 0) + (world.timestamp.delta / 1000) * speed;
  let looped = false;
  if (seconds >= end && speed > 0) {
    if (loops) {
      seconds = end > start ? start + ((seconds - end) % (end - start)) : start;
      looped = true;
    } else {
      Playback.playing[eid] = 0;
    }
  } else if (seconds < start && speed > 0) {
    seconds = start;
  } else if (seconds <= start && speed < 0) {
    if (loops) {
      seconds = end;
      looped = true;
    } else {
      Playback.playing[eid] = 0;
      seconds = start;
    }
  }
  seconds = Math.max(start, Math.min(end, seconds));
  Computed.localTimeInSeconds[eid] = seconds;
  let frame = Math.floor(seconds * fps + TIME_EPSILON);
  // A loop never shows its end, which is its start.
  if (loops && frame >= last) frame = Math.max(Math.round(first), Math.round(last) - 1);
  Computed.localTime[eid] = frame;
  return looped;
}

function resetAudioDecoders(world: EditorWorld, eid: number): void {
  const { AudioDecoder } = world.components;
  const reset = (holder: number) => {
    (AudioDecoder[holder] as ResettableDecoder | undefined)?.reset?.();
    for (const child of queryEntities(world, [AudioDecoder, ChildOf(holder)])) reset(child);
  };
  reset(eid);
}

/** The nearest clock at or above an entity. A film that was played beside the scenes has none of its own within one. */
function clockOf(world: EditorWorld, eid: number): number | null {
  const { Playback, Scene } = world.components;
  const isClock = (at: number) =>
    hasComponent(world, at, Playback) && (parentOf(world, at) === null || hasComponent(world, at, Scene));
  let at: number | null = eid;
  while (at !== null && !isClock(at)) at = parentOf(world, at);
  return at;
}

/** Whoever keys a value wants the frame on screen. That is no step to undo. */
export function pausePlaybackOf(world: EditorWorld, eid: number): void {
  const { Playback } = world.components;
  const at = clockOf(world, eid);
  if (at !== null && Playback.playing[at] === 1) setComponent(world, at, Playback, { playing: 0 }, false);
}

/** The frame of the nearest clock at or above an entity; 0 when there is none. */
export function playbackClockFrame(world: EditorWorld, eid: number): number {
  const at = clockOf(world, eid);
  return at === null ? 0 : (world.components.Computed.localTime[at] ?? 0);
}

/** The frame that the outermost layer around an entity shows: starts and ends of all layers in it count from there. */
export function shownRootFrame(world: EditorWorld, eid: number): number {
  let root = eid;
  for (let above = parentOf(world, root); above !== null; above = parentOf(world, root)) root = above;
  return stepToSceneFps(world, root, world.components.Computed.localTime[root] ?? 0);
}

/** A frame that was worked out from others: a rounding error before a whole one, it would still show what came before. */
export function settleFrame(frame: number): number {
  const whole = Math.round(frame);
  return Math.abs(frame - whole) < 1e-6 ? whole : frame;
}

/** A frame's own, lower frame rate. */
export function getSceneFps(world: EditorWorld, scene: number): number | null {
  const { SceneFps } = world.components;
  const fps = hasComponent(world, scene, SceneFps) ? SceneFps[scene] : 0;
  return Number.isFinite(fps) && fps > 0 ? fps : null;
}

/** The frame that a scene with a lower frame rate of its own shows at `frame`. */
export function stepToSceneFps(world: EditorWorld, scene: number, frame: number): number {
  const fps = getSceneFps(world, scene);
  const { frameRate } = world;
  if (fps === null || !(frameRate > 0) || fps >= frameRate) return frame;
  const held = (Math.floor((frame / frameRate + TIME_EPSILON) * fps) / fps) * frameRate;
  return Math.min(frame, settleFrame(held));
}

/** A scene that goes into another one begins there at the playhead; one on the canvas is a film of its own. */
export function beginSceneIn(world: EditorWorld, scene: number, parent: number | null): void {
  const { Computed, Delay } = world.components;
  setComponent(world, scene, Delay, parent === null ? 0 : Math.round(Computed.localTime[parent] ?? 0));
}

/** A transition leads into the next clip of a sequence: clips outside of one lose theirs. */
export function removeStrayTransitions(world: EditorWorld, recorded: boolean): void {
  const { Transition, Sequential, Deleted } = world.components;
  for (const clip of queryEntities(world, [Transition, noneOf(Deleted)])) {
    const parent = parentOf(world, clip);
    if (parent !== null && hasComponent(world, parent, Sequential)) continue;
    console.info("Removing transition due to non-sequential parent", clip);
    detachComponent(world, clip, Transition, recorded);
  }
}

/**
 * When a clip's transition into the next one runs, in root frames; it is centred on the cut. It takes no more than
 * half of either clip: the other half may belong to another transition.
 */
export function getTransitionWindow(world: EditorWorld, clip: number, nextClip: number) {
  const { Computed, Transition } = world.components;
  const end = Computed.end[clip];
  const cut = Math.max(Math.floor((end + Computed.start[nextClip]) / 2), end);
  const room = Math.min(end - Computed.start[clip], Computed.end[nextClip] - Computed.start[nextClip]);
  const half = Math.min(Transition.duration[clip] ?? 1, Math.max(1, room)) / 2;
  return { start: cut - half, end: cut + half, midpointFrame: cut };
}

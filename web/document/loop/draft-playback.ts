import { type EditorWorld, noneOf, queryEntities } from "@document/world/core";

/** While playback stutters, sources are sampled at half their rate. */

const DRAFT_ABOVE_MS = 28;
const FULL_BELOW_MS = 14;
const LONGEST_SAMPLE_MS = 250;
const SWITCH_KEY = "velk.draftPlayback";

let playing = false;
let smoothedMs = 0;
let draft = false;
let switchedOff: boolean | undefined;
const stoppedCallbacks: (() => void)[] = [];

function isSwitchedOff(): boolean {
  if (switchedOff === undefined) {
    try {
      switchedOff = localStorage.getItem(SWITCH_KEY) === "off";
    } catch {
      // Storage that cannot be read leaves the default.
      switchedOff = false;
    }
  }
  return switchedOff;
}

/** Once per drawn frame: notes whether a scene plays and smooths the frame time. */
export function updateDraftPlayback(world: EditorWorld): void {
  if (world.mode !== "realtime") return;
  const { Scene, Playback, Deleted } = world.components;
  const wasPlaying = playing;
  playing = queryEntities(world, [Scene, Playback, noneOf(Deleted)]).some(
    (scene) => Playback.playing[scene] === 1,
  );
  const delta = world.timestamp.delta;
  if (!playing) {
    smoothedMs = 0;
    draft = false;
  } else if (delta > 0 && delta <= LONGEST_SAMPLE_MS) {
    smoothedMs = smoothedMs === 0 ? delta : smoothedMs + (delta - smoothedMs) * 0.1;
    if (smoothedMs > DRAFT_ABOVE_MS) draft = true;
    else if (smoothedMs < FULL_BELOW_MS) draft = false;
  }
  if (wasPlaying && !playing) for (const callback of stoppedCallbacks) callback();
}

export const isScenePlaying = (): boolean => playing;

export const isDraftPlaybackActive = (world: Pick<EditorWorld, "mode"> | null | undefined): boolean =>
  world?.mode === "realtime" && playing && !isSwitchedOff();

/** Every how many frames a source is sampled anew: 2 while playback stutters, else 1. */
export const draftStep = (world: EditorWorld | null | undefined): 1 | 2 =>
  draft && isDraftPlaybackActive(world) ? 2 : 1;

/** The frame a source shows when only every `step`th one is sampled. */
export const quantizeFrame = (frame: number, step: number, offset: number): number =>
  step <= 1 ? frame : Math.floor((frame + offset) / step) * step - offset;

/** Spreads sources over even and odd frames, so that they do not all decode in the same one. */
export function sourceParity(source: string): 0 | 1 {
  let sum = 0;
  for (let i = 0; i < source.length; i += 1) sum += source.charCodeAt(i);
  return (sum % 2) as 0 | 1;
}

export function onPlaybackStopped(callback: () => void): void {
  stoppedCallbacks.push(callback);
}

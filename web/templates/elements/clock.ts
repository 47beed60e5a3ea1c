import { clipRate, TIME_EPSILON } from "@document/world/animation";
import { type EditorWorld, hasComponent, parentOf } from "@document/world/core";
import { createSignal } from "solid-js";

/** Where a program's layers are in time. */
export interface Tick {
  /** Seconds. */
  time: number;
  frame: number;
  /** Since the tick before. */
  delta: number;
  playing: boolean;
}

const same = (a: Tick, b: Tick) =>
  a.time === b.time && a.frame === b.frame && a.delta === b.delta && a.playing === b.playing;

/** The time that a layer shows: its own, or what is left of that of the scene around it. */
function templateLocalTime(world: EditorWorld, eid: number): Pick<Tick, "time" | "playing"> {
  const { Computed, Playback } = world.components;
  let clock = eid;
  while (!hasComponent(world, clock, Playback)) {
    const above = parentOf(world, clock);
    if (above === null) break;
    clock = above;
  }
  const seconds = Computed.localTimeInSeconds[clock] ?? 0;
  const rate = clipRate(world, eid);
  const time = clock === eid ? seconds : (seconds - (Computed.delay[eid] ?? 0) / world.frameRate) * rate;
  return { time, playing: Playback.playing[clock] === 1 };
}

/** Tells a program how its time goes on. Frames are the project's, also in films with more of them. */
export function createProgramClock(world: EditorWorld, frameRate: number) {
  const [tick, setTick] = createSignal<Tick>(
    { time: 0, frame: 0, delta: 0, playing: false },
    { equals: same },
  );
  let last: number | null = null;
  return {
    tick,
    /** `isWaking` has all that follows the time look at it anew, whatever it was before. */
    advance(eid: number, isWaking = false): void {
      const { time, playing } = templateLocalTime(world, eid);
      const frame = Math.floor(time * frameRate + TIME_EPSILON);
      if (isWaking) setTick({ time: time + 1, frame: frame + 1, delta: 0, playing });
      setTick({ time, frame, delta: time - (last ?? time), playing });
      last = time;
    },
  };
}

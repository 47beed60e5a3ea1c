import { noteFound, tellMissing } from "../../draw/missing";
import type { GravityInput, GravityRecording } from "./simulate";

/** Recorded motions by what they follow from. Those that are shown are kept, and a few that were shown last. */
interface Kept {
  recording: GravityRecording;
  users: number;
}
const kept = new Map<string, Kept>();
const GRAVITY_SIM_CACHE_SIZE = 4;

function prune(): void {
  const unused = [...kept].filter(([, { users }]) => users === 0);
  for (const [key] of unused.slice(0, -GRAVITY_SIM_CACHE_SIZE)) kept.delete(key);
}

/** Simulating takes up to a second: a thread of its own does it, one motion after the other. */
interface Simulator {
  worker: Worker;
  waiting: ((recording: GravityRecording | null) => void)[];
}
let simulator: Simulator | null = null;
let idle: ReturnType<typeof setTimeout> | undefined;
const IDLE_MS = 10_000;
/** Its program may not have come this time. */
const RETRY_MS = 3000;
const FALL = "The fall of the cards";

function startSimulator(): Simulator {
  const worker = new Worker(new URL("./simulate.worker.ts", import.meta.url), { type: "module" });
  const waiting: Simulator["waiting"] = [];
  const stop = () => {
    worker.terminate();
    simulator = null;
  };
  worker.onmessage = ({ data }: MessageEvent<GravityRecording>) => {
    waiting.shift()?.(data);
    if (!waiting.length) idle = setTimeout(stop, IDLE_MS);
  };
  worker.onerror = ({ message }) => {
    console.error("[velk] cards can't fall", message);
    stop();
    for (const fulfil of waiting) fulfil(null);
  };
  return { worker, waiting };
}

/** Null when it failed. */
function simulateAside(fall: GravityInput): Promise<GravityRecording | null> {
  const { worker, waiting } = (simulator ??= startSimulator());
  clearTimeout(idle);
  worker.postMessage(fall);
  return new Promise((fulfil) => waiting.push(fulfil));
}

/** The motion that one template shows. */
export interface ShownMotion {
  /** The motion of a fall; the last one, or none, until it is there and `onReady` is called. */
  getSimulationSoon(key: string, fall: GravityInput, onReady: () => void): GravityRecording | null;
  /** The same at once. */
  getGravitySimulation(
    key: string,
    fall: GravityInput,
    simulate: (fall: GravityInput) => GravityRecording,
  ): GravityRecording;
  release(): void;
}

export function showMotion(): ShownMotion {
  let shown: Kept | null = null;
  let isWaiting = false;
  const show = (key: string, next: Kept) => {
    if (shown === next) return next.recording;
    next.users++;
    if (shown) shown.users--;
    shown = next;
    // The last one shown is the last to go.
    kept.delete(key);
    kept.set(key, next);
    prune();
    return next.recording;
  };
  const keep = (key: string, recording: GravityRecording): Kept => {
    const known = kept.get(key) ?? { recording, users: 0 };
    kept.set(key, known);
    return known;
  };
  return {
    getSimulationSoon(key, fall, onReady) {
      const known = kept.get(key);
      if (known) return show(key, known);
      // While a setting is dragged, only its newest value is simulated once the one before is done.
      if (!isWaiting) {
        isWaiting = true;
        void simulateAside(fall).then((recording) => {
          const goOn = () => {
            isWaiting = false;
            onReady();
          };
          if (recording) {
            noteFound(FALL);
            keep(key, recording);
            goOn();
          } else {
            tellMissing(FALL);
            setTimeout(goOn, RETRY_MS);
          }
        });
      }
      return shown?.recording ?? null;
    },
    getGravitySimulation: (key, fall, simulate) => show(key, kept.get(key) ?? keep(key, simulate(fall))),
    release() {
      if (shown) shown.users--;
      shown = null;
      prune();
    },
  };
}

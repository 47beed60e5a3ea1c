/** One measured function of a sampled profile; `share` is its part of all samples (0..1). */
export interface ProfileHotspot {
  name: string;
  file: string;
  share: number;
}

/** What the browser's own sampling profiler hands over. */
export interface SampledProfile {
  samples: readonly { stackId?: number }[];
  stacks: readonly { frameId: number; parentId?: number }[];
  frames: readonly { name: string; resourceId?: number }[];
  resources: readonly string[];
}

/**
 * Times are in milliseconds, and counts are smoothed amounts per tick. The lists of systems and
 * counts are sorted copies, so later ticks leave them alone.
 */
export interface PerfSnapshot {
  draft: boolean;
  resting: boolean;
  hot: ProfileHotspot[];
  frameMs: number;
  longTasksPerSec: number;
  longTaskAvgMs: number;
  tickMs: number;
  budgetMs: number;
  systems: [name: string, ms: number][];
  counts: [name: string, perFrame: number][];
  ticks: number;
}

/**
 * Counts whose name has no entry here are shown under the name they were reported with.
 */
const COUNT_LABELS: Readonly<Record<string, string>> = {
  "3d": "3D",
  mockup: "mockup",
  mockupReuse: "mockup reused",
  capture: "mirror",
  video: "video",
  fx: "fx",
  raster: "text raster",
  thumb: "thumbnail",
  decode: "decoded frames",
};

const DEFAULT_BUDGET_MS = 1000 / 60;
const LONGEST_FRAME_MS = 2000;

let enabled = false;
let draft = false;
let resting = false;
let hot: ProfileHotspot[] = [];
let frameMs = 0;
let tickMs = 0;
let budgetMs = DEFAULT_BUDGET_MS;
let ticks = 0;
/**
 * The window in which long tasks are being gathered; null until the first one is reported.
 */
let longTasks: { start: number; count: number; sum: number } | null = null;
let longTasksPerSec = 0;
let longTaskAvgMs = 0;
let nestedMs = 0;
const systems = new Map<string, number>();
const counts = new Map<string, number>();
const tickCounts = new Map<string, number>();
const nestedTimes = new Map<string, number>();

const smooth = (old: number, value: number, weight = 0.1) => old + weight * (value - old);
/**
 * Zero stands for "nothing measured yet", so the first value is taken whole instead of creeping up
 * from 0.
 */
const smoothOrTake = (old: number, value: number, weight = 0.1) =>
  old === 0 ? value : smooth(old, value, weight);

/**
 * A missing entry, not a zero, marks a new name here: a system that has faded to 0 rises again by
 * a tenth of each new value.
 */
function smoothSystem(name: string, ms: number) {
  const old = systems.get(name);
  systems.set(name, old === undefined ? ms : smooth(old, ms));
}

/**
 * Switching off wipes the figures, so the next start finds none. Switching on while already on
 * keeps them.
 */
export function velkPerfEnable(on: boolean): void {
  enabled = on;
  if (!on) velkPerfReset();
}

export const velkPerfEnabled = (): boolean => enabled;

export function velkPerfReset(): void {
  draft = false;
  resting = false;
  hot = [];
  frameMs = 0;
  tickMs = 0;
  budgetMs = DEFAULT_BUDGET_MS;
  ticks = 0;
  longTasks = null;
  longTasksPerSec = 0;
  longTaskAvgMs = 0;
  nestedMs = 0;
  systems.clear();
  counts.clear();
  tickCounts.clear();
  nestedTimes.clear();
}

export function velkPerfDraft(flag: boolean): void {
  draft = flag;
}

export function velkPerfResting(flag: boolean): void {
  // Entering rest drops the average, so the first frame after it is taken whole and not blended
  // with one from before the pause.
  if (flag && !resting) frameMs = 0;
  resting = flag;
}

export function velkPerfHot(hotspots: ProfileHotspot[]): void {
  if (enabled) hot = hotspots;
}

export function velkPerfFrame(ms: number): void {
  // Written as a negated comparison so that NaN is turned away too; once in the average, it would
  // never leave it.
  if (!enabled || resting || !(ms > 0) || ms > LONGEST_FRAME_MS) return;
  frameMs = smoothOrTake(frameMs, ms);
}

/**
 * Windows close only when a task arrives at least a second after the start. Tasks ending at 0, 600
 * and 1200 ms give 3 / 1.2 = 2.5 per second.
 */
export function velkPerfLongTask(durationMs: number, endMs: number = performance.now()): void {
  if (!enabled) return;
  longTasks ??= { start: endMs, count: 0, sum: 0 };
  longTasks.count += 1;
  longTasks.sum += durationMs;
  const elapsedMs = endMs - longTasks.start;
  if (elapsedMs < 1000) return;
  longTasksPerSec = smoothOrTake(longTasksPerSec, longTasks.count / (elapsedMs / 1000), 0.3);
  longTaskAvgMs = longTasks.sum / longTasks.count;
  // The task that closed the window was counted in it, so the new one starts empty at that task's
  // end.
  longTasks = { start: endMs, count: 0, sum: 0 };
}

/**
 * Each report is smoothed at once. Two reports of one name within a tick are therefore averaged,
 * not added; parts that should add up go through velkPerfNested.
 */
export function velkPerfSystem(name: string, ms: number): void {
  if (enabled) smoothSystem(name, ms);
}

/** Reports work that runs inside a system and is to be shown apart from it. */
export function velkPerfNested(name: string, ms: number): void {
  if (!enabled) return;
  nestedMs += ms;
  nestedTimes.set(name, (nestedTimes.get(name) ?? 0) + ms);
}

/**
 * The total since the last tick. The difference between two readings is the nested work reported
 * in between, provided no velkPerfTick ran meanwhile, as that sets it to 0.
 */
export const velkPerfNestedMs = (): number => nestedMs;

export function velkPerfCount(name: string, n = 1): void {
  if (enabled) tickCounts.set(name, (tickCounts.get(name) ?? 0) + n);
}

/**
 * Closes a tick: what was gathered since the last one moves into the averages, and the gathering
 * starts over. Call it after the tick's systems and counts have been reported.
 */
export function velkPerfTick(ms: number, frameRate: number): void {
  if (!enabled) return;
  ticks += 1;
  nestedMs = 0;
  for (const [name, time] of nestedTimes) {
    smoothSystem(name, time);
    // The name stays with 0 instead of being removed, so nested work that stops fades out: 1.25
    // becomes 1.125 on the next tick.
    nestedTimes.set(name, 0);
  }
  tickMs = ticks === 1 ? ms : smoothOrTake(tickMs, ms);
  budgetMs = frameRate > 0 ? 1000 / frameRate : DEFAULT_BUDGET_MS;
  // Names from both maps are needed: the old ones to fade when nothing was counted, the new ones
  // to be taken up.
  for (const name of new Set([...counts.keys(), ...tickCounts.keys()])) {
    const value = tickCounts.get(name) ?? 0;
    const old = counts.get(name);
    counts.set(name, old === undefined ? value : smooth(old, value));
  }
  tickCounts.clear();
}

const largestFirst = (values: Map<string, number>): [string, number][] =>
  [...values].sort((a, b) => b[1] - a[1]);

export const velkPerfSnapshot = (): PerfSnapshot => ({
  draft,
  resting,
  hot,
  frameMs,
  longTasksPerSec,
  longTaskAvgMs,
  tickMs,
  budgetMs,
  systems: largestFirst(systems),
  counts: largestFirst(counts),
  ticks,
});

const figure = (value: number) => (value >= 100 ? String(Math.round(value)) : value.toFixed(1));

/**
 * Anything below 0.05 would read as 0.0, so faded systems drop out of the line.
 */
function systemsLine(snapshot: PerfSnapshot): string {
  return snapshot.systems
    .filter(([, ms]) => ms >= 0.05)
    .map(([name, ms]) => `${name} ${figure(ms)}`)
    .join(" | ");
}

function countsLine(snapshot: PerfSnapshot): string {
  return snapshot.counts
    .filter(([, value]) => value >= 0.05)
    .map(([name, value]) => {
      const shown = value >= 10 ? String(Math.round(value)) : value.toFixed(1);
      return `${COUNT_LABELS[name] ?? name} ${shown}/f`;
    })
    .join(" | ");
}

function hotLine(snapshot: PerfSnapshot): string {
  if (snapshot.hot.length === 0) return "";
  const entries = snapshot.hot
    .filter((spot) => spot.share >= 0.03)
    .map(({ name, share, file }) => `${name} ${Math.round(share * 100)}%${file === "" ? "" : ` (${file})`}`);
  return `hot ${entries.join(" | ")}`;
}

/** The lines of the performance overlay. */
export function velkPerfFormat(snapshot: PerfSnapshot): string[] {
  if (snapshot.ticks === 0) return ["measuring…"];
  if (snapshot.resting) {
    // The rate is fixed text, not a measurement; it matches the resting interval of 100 ms in
    // idle.ts and has to change with it.
    const resting = `resting | 10 ticks/s | engine ${figure(snapshot.tickMs)} ms`;
    return [resting, systemsLine(snapshot)].filter((line) => line !== "");
  }
  const { frameMs, tickMs, budgetMs } = snapshot;
  // Frame and tick are smoothed separately, so the tick may exceed the frame for a while; the rest
  // is held at 0 then. Without a frame time the tick stands alone.
  let first =
    frameMs > 0
      ? `frame ${figure(frameMs)} ms (${Math.round(1000 / frameMs)} fps) | engine ${figure(tickMs)}` +
        ` | other ${figure(Math.max(0, frameMs - tickMs))} | budget ${figure(budgetMs)}`
      : `tick ${figure(tickMs)} ms | budget ${figure(budgetMs)}`;
  // The whole frame counts when it is known: 20 ms against 16.7 is over, even if the engine took
  // only 8.
  if ((frameMs > 0 ? frameMs : tickMs) > budgetMs) first += " | OVER";
  if (snapshot.draft) first += " | DRAFT";
  const longTaskLine =
    snapshot.longTasksPerSec >= 0.05
      ? `long tasks ${snapshot.longTasksPerSec.toFixed(1)}/s | avg ${figure(snapshot.longTaskAvgMs)} ms`
      : "";
  // Empty lines are left out, so a line's position is not fixed.
  return [first, systemsLine(snapshot), countsLine(snapshot), longTaskLine, hotLine(snapshot)].filter(
    (line) => line !== "",
  );
}

const isOwnSource = (address: string | undefined) =>
  address !== undefined && /\/(src|web)\//.test(address) && !address.includes("/node_modules/");

/** The application's own functions that the samples of a profile were taken in most often. */
export function summarizeProfileHotspots(profile: SampledProfile, top = 5): ProfileHotspot[] {
  const samples = profile.samples.filter((sample) => sample.stackId !== undefined);
  // Fewer than ten samples would give shares too coarse to rank.
  if (samples.length < 10) return [];
  const resourceOf = (frame: SampledProfile["frames"][number]) =>
    frame.resourceId === undefined ? undefined : profile.resources[frame.resourceId];

  const found = new Map<string, { name: string; file: string; count: number }>();
  for (const sample of samples) {
    let leaf: SampledProfile["frames"][number] | undefined;
    let own: SampledProfile["frames"][number] | undefined;
    let stackId = sample.stackId;
    // Climbs from the innermost function towards its callers until one is the application's own.
    // The limit of 64 steps also ends a chain of parents that runs in a circle.
    for (let step = 0; step < 64 && stackId !== undefined && own === undefined; step += 1) {
      const stack: SampledProfile["stacks"][number] | undefined = profile.stacks[stackId];
      const frame = stack && profile.frames[stack.frameId];
      if (!stack || !frame) break;
      leaf ??= frame;
      // Unnamed functions are passed over in favour of a named caller further up.
      if (frame.name !== "" && isOwnSource(resourceOf(frame))) own = frame;
      stackId = stack.parentId;
    }
    const frame = own ?? leaf;
    if (!frame) continue;
    // The query goes first, so a slash inside it cannot be mistaken for a folder:
    // "render/draw.ts?t=1" gives "draw.ts".
    const file = (resourceOf(frame) ?? "").split("?")[0]?.split("/").pop() ?? "";
    const name = frame.name || "(anonymous)";
    const key = `${name}\n${file}`;
    const entry = found.get(key) ?? { name, file, count: 0 };
    entry.count += 1;
    found.set(key, entry);
  }
  // Shares refer to all samples with a stack, not just to the entries returned, so they may add up
  // to less than 1.
  return [...found.values()]
    .sort((a, b) => b.count - a.count)
    .slice(0, top)
    .map(({ name, file, count }) => ({ name, file, share: count / samples.length }));
}

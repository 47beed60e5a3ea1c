/** How an opening went, step by step: the newest few stay in local storage for looking at a slow start. */
export interface OpenTimingRecord {
  projectId: string;
  startedAt: string;
  /** null while it runs. All times in milliseconds. */
  totalMs: number | null;
  /**
   * `startMs` counts from the start of the opening. A null `ms` marks a step that hasn't ended.
   */
  steps: { name: string; startMs: number; ms: number | null; error?: string }[];
  freezes: { atMs: number; ms: number; during: string }[];
  facts: Record<string, number | string>;
}

const STORAGE_KEY = "velk-open-timings";
const RECORDS_KEPT = 5;
const FREEZE_MS = 200;

/**
 * The one opening being timed. `from` is read from `performance.now()`, the clock that long tasks
 * are reported on too, so the two can be subtracted.
 */
let running: { record: OpenTimingRecord; from: number; observer?: PerformanceObserver } | null = null;

function readStored(): OpenTimingRecord[] {
  try {
    const stored = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? "[]");
    return Array.isArray(stored) ? stored : [];
  } catch {
    return [];
  }
}

function store(record: OpenTimingRecord) {
  // `startedAt` serves as the key: storing a record again replaces its earlier state and puts it
  // last. With five kept, a sixth pushes out the first in the list.
  const others = readStored().filter(({ startedAt }) => startedAt !== record.startedAt);
  const kept = [...others, record].slice(-RECORDS_KEPT);
  try {
    localStorage.setItem(STORAGE_KEY, JSON.stringify(kept));
  } catch {
    // Only a diagnosis: the project opens without it.
  }
  (globalThis as { __velkOpenTimings?: unknown }).__velkOpenTimings = kept;
}

const runningSteps = (record: OpenTimingRecord) =>
  record.steps
    .filter(({ ms }) => ms === null)
    .map(({ name }) => name)
    .join(" › ");

/** Does nothing while the same project is opening already. */
export function beginOpenTiming(projectId: string): void {
  if (running?.record.projectId === projectId) return;
  const last = readStored().at(-1);
  // Records are stored while they run, so an opening that was cut short is still here with a null
  // total and the steps it was in.
  if (last && last.totalMs === null) {
    const steps = runningSteps(last);
    const where = steps && ` — it was still in: ${steps}`;
    console.warn(
      `[velk/open] the last open of ${last.projectId} (${last.startedAt}) never finished${where}`,
      last,
    );
  }
  running?.observer?.disconnect();
  const record: OpenTimingRecord = {
    projectId,
    startedAt: new Date().toISOString(),
    totalMs: null,
    steps: [],
    freezes: [],
    facts: {},
  };
  const from = performance.now();
  running = { record, from };
  store(record);
  // Where the browser doesn't report long tasks, steps are timed all the same and `freezes` stays
  // empty.
  if (!globalThis.PerformanceObserver?.supportedEntryTypes?.includes("longtask")) return;
  running.observer = new PerformanceObserver((list) => {
    for (const { startTime, duration } of list.getEntries()) {
      if (duration < FREEZE_MS) continue;
      const during = runningSteps(record) || "(between steps)";
      record.freezes.push({ atMs: Math.round(startTime - from), ms: Math.round(duration), during });
      store(record);
    }
  });
  running.observer.observe({ entryTypes: ["longtask"] });
}

/** Runs one step of opening a project and notes how long it took. */
export async function timeOpenStep<T>(name: string, operation: () => T | Promise<T>): Promise<T> {
  if (!running) return operation();
  // Held by the step itself, as `running` may be null or another opening by the time the operation
  // settles.
  const { record, from } = running;
  const start = performance.now();
  const step: OpenTimingRecord["steps"][number] = { name, startMs: Math.round(start - from), ms: null };
  record.steps.push(step);
  // Stored before the operation starts: if the page ends during it, the next opening can name this
  // step.
  store(record);
  try {
    // Without `await` here, the `catch` would miss a rejected promise and `finally` would note the
    // time before the work is done.
    return await operation();
  } catch (error) {
    step.error = error instanceof Error ? error.message : String(error);
    throw error;
  } finally {
    step.ms = Math.round(performance.now() - start);
    // A step that outlasts its opening still fills in its own record, but storing that would put
    // an old opening behind newer ones.
    if (running?.record === record) store(record);
  }
}

export function noteOpenFact(name: string, value: number | string): void {
  if (running) running.record.facts[name] = value;
}

const seconds = (ms: number) => `${(ms / 1000).toFixed(1)}s`;

export function finishOpenTiming(): void {
  if (!running) return;
  const { record, from, observer } = running;
  // Cleared first, so that a second call does nothing and steps still running no longer store the
  // record.
  running = null;
  observer?.disconnect();
  record.totalMs = Math.round(performance.now() - from);
  store(record);
  // Freezes of 300 and 400 ms add up to 700, which reads "0.7s in 2 blocks".
  const frozen = record.freezes.reduce((sum, { ms }) => sum + ms, 0);
  const blocks = `${record.freezes.length} block${record.freezes.length === 1 ? "" : "s"}`;
  const freezes = frozen > 0 ? ` — main thread frozen ${seconds(frozen)} in ${blocks}` : "";
  console.info(
    `[velk/open] ${record.projectId} opened in ${seconds(record.totalMs)}${freezes}`,
    record.facts,
  );
  console.table(
    record.steps.map(({ name, startMs, ms, error }) => ({
      step: name,
      "start (ms)": startMs,
      "took (ms)": ms,
      error: error ?? "",
    })),
  );
  if (frozen > 0) console.table(record.freezes);
}

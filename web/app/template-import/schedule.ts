import { currentUser, onAuthEvent, readRows } from "@service/session";
import { IMPORT_CONVERTER_VERSION } from "./converter-version";

/**
 * Starts the import of what people saved in the first generation, once for each version of what reads it. Every page
 * loads this; the import itself comes only for those who have something to import.
 */

const IMPORT_START_DELAY_MS = 4000;
/** One tab at a time. */
const V1_IMPORT_LOCK = "velk-v1-import";

const doneKey = (userId: string) => `velk:import:done:${userId}`;
/** When the account last had nothing to import. */
const emptyKey = (userId: string) => `velk:import:empty:${userId}`;
const failuresKey = (userId: string) => `velk:import:failures:${userId}`;

interface Failures {
  count: number;
  /** The last of them, in milliseconds. */
  at: number;
}

const FIRST_PAUSE_MS = 10 * 60_000;
const LONGEST_PAUSE_MS = 24 * 60 * 60_000;
const ASK_EVERY_MS = 24 * 60 * 60_000;

/** How long to leave an import alone that has failed so often. */
export const pauseAfter = (failures: number): number =>
  failures > 0 ? Math.min(LONGEST_PAUSE_MS, FIRST_PAUSE_MS * 4 ** (failures - 1)) : 0;

function readFailures(userId: string): Failures {
  try {
    const stored = JSON.parse(
      localStorage.getItem(failuresKey(userId)) ?? "null",
    ) as Partial<Failures> | null;
    return { count: Number(stored?.count) || 0, at: Number(stored?.at) || 0 };
  } catch {
    return { count: 0, at: 0 };
  }
}

/** Then what fails will always fail, until something else reads it. */
const MOST_ATTEMPTS = 10;

function noteResult(userId: string, result: "complete" | "failed" | "interrupted"): void {
  if (result === "interrupted") return;
  const count = readFailures(userId).count + 1;
  if (result === "complete" || count >= MOST_ATTEMPTS) {
    localStorage.setItem(doneKey(userId), IMPORT_CONVERTER_VERSION);
    localStorage.removeItem(failuresKey(userId));
  } else localStorage.setItem(failuresKey(userId), JSON.stringify({ count, at: Date.now() }));
}

let current: { userId: string; controller: AbortController } | null = null;
let running: Promise<unknown> = Promise.resolve();

async function hasSavedTemplates(userId: string): Promise<boolean> {
  const { data } = await readRows<{ id: string }>("first_generation_templates", ["id"], { limit: 1 });
  if (data?.length === 0) localStorage.setItem(emptyKey(userId), String(Date.now()));
  return !!data?.length;
}

async function importFor(userId: string, { signal }: AbortController): Promise<void> {
  const isStillWanted = () => !signal.aborted && current?.userId === userId && currentUser()?.id === userId;
  if (!isStillWanted() || !(await hasSavedTemplates(userId)) || !isStillWanted()) return;
  const { clearLeftovers, logV1ImportRun } = await import("./run");
  await clearLeftovers();
  noteResult(userId, await logV1ImportRun(userId, signal));
}

function scheduleV1Import(userId: string): void {
  const controller = new AbortController();
  const mine = { userId, controller };
  current = mine;
  const run = async () => {
    try {
      await importFor(userId, controller);
    } catch (error) {
      console.warn("[velk/import] the import could not start", error);
    }
    if (current === mine) current = null;
  };
  setTimeout(async () => {
    // The import of whoever was signed in before may still be clearing up.
    await running;
    if (current !== mine) return;
    // Without the lock another tab is at it.
    const alone = (lock: Lock | null) => (lock ? run() : undefined);
    running = navigator.locks ? navigator.locks.request(V1_IMPORT_LOCK, { ifAvailable: true }, alone) : run();
  }, IMPORT_START_DELAY_MS);
}

let lastUser: string | null = null;

function followUser(): void {
  const userId = currentUser()?.id ?? null;
  // A new token, or a page that comes to the front, is no new person.
  if (userId === lastUser) return;
  lastUser = userId;
  if (current && current.userId !== userId) {
    current.controller.abort();
    current = null;
  }
  if (!userId || localStorage.getItem(doneKey(userId)) === IMPORT_CONVERTER_VERSION) return;
  if (Date.now() < Number(localStorage.getItem(emptyKey(userId))) + ASK_EVERY_MS) return;
  const failures = readFailures(userId);
  if (Date.now() < failures.at + pauseAfter(failures.count)) {
    console.info("[velk/import] earlier runs failed; backing off before the next attempt");
  } else scheduleV1Import(userId);
}

/** Follows who is signed in, from now on. */
export function installTemplateImport(): void {
  followUser();
  onAuthEvent(followUser);
}

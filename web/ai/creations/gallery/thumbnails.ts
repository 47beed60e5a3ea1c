/*
 * Makes small pictures of outputs and hands out object URLs for them, with one task shared by all
 * who ask for the same key. A request looks in memory first and then joins or creates a task,
 * which tries the browser's cache before it makes the picture anew. At most six tasks run at once,
 * and each one that ends starts the next that somebody waits for. Callers wait with their own
 * signals, and a task is aborted once nobody has waited for it for 400 ms.
 */
import { makeThumbnail } from "@picture/media/posters";
import type { GenerationMode } from "../drafts";
import { forgetThumbnails, openThumbnails } from "./kept-thumbnails";

const LONG_SIDE = 640;
const KEPT = 1200;
const AT_ONCE = 6;
/** A tile that scrolled by may come back at once. */
const GRACE_MS = 400;

interface Task {
  waiters: number;
  hasStarted: boolean;
  controller: AbortController;
  result: Promise<string>;
  start(): void;
}

/** Addresses of the pictures in memory; the one used last stands last. */
const kept = new Map<string, string>();
const tasks = new Map<string, Task>();
let running = 0;

const keyOf = (url: string, mode: GenerationMode) => `${mode}:${LONG_SIDE}:${url}`;

function readKept(key: string): string | undefined {
  const address = kept.get(key);
  if (address) {
    // Deleting before setting moves the entry to the end, so the first entry of the map is the one
    // unused for longest.
    kept.delete(key);
    kept.set(key, address);
  }
  return address;
}

function keep(key: string, picture: Blob): string {
  const address = URL.createObjectURL(picture);
  kept.set(key, address);
  // Gives up the addresses unused for longest. An img that loads a revoked one afterwards fails,
  // and createPicture then asks again.
  while (kept.size > KEPT) {
    const [oldest, old] = kept.entries().next().value!;
    kept.delete(oldest);
    URL.revokeObjectURL(old);
  }
  return address;
}

const cacheRequest = (key: string) =>
  new Request(`${location.origin}/__velk/production-thumbnail/${encodeURIComponent(key)}`);

async function readCache(key: string): Promise<Blob | undefined> {
  try {
    return await (await (await openThumbnails()).match(cacheRequest(key)))?.blob();
  } catch {
    return undefined;
  }
}

async function writeCache(key: string, picture: Blob): Promise<void> {
  try {
    // A function, because put uses up the body of a response and the second attempt needs a new
    // one.
    const answer = () => new Response(picture, { headers: { "Content-Type": picture.type } });
    const write = async () => (await openThumbnails()).put(cacheRequest(key), answer());
    // Nobody else ever empties it.
    await write().catch(() => forgetThumbnails().then(write));
  } catch {
    // It is made again next time.
  }
}

function startNext(): void {
  for (const task of tasks.values()) {
    if (running >= AT_ONCE) return;
    if (task.waiters > 0 && !task.hasStarted) task.start();
  }
}

function createTask(url: string, mode: GenerationMode, key: string): Task {
  const controller = new AbortController();
  const { signal } = controller;
  let settle!: (result: string | Promise<string>) => void;
  // Exists before the task starts, so callers can wait for it in the queue; start settles it with
  // the work, failure included.
  const result = new Promise<string>((resolve) => (settle = resolve));
  // Everybody may have left.
  result.catch(() => {});
  const make = async () => {
    const known = await readCache(key);
    signal.throwIfAborted();
    const picture = known ?? (await makeThumbnail({ url }, mode === "video", signal, LONG_SIDE));
    signal.throwIfAborted();
    if (!known) void writeCache(key, picture);
    return keep(key, picture);
  };
  const task: Task = {
    waiters: 0,
    hasStarted: false,
    controller,
    result,
    start() {
      task.hasStarted = true;
      running++;
      const made = make().finally(() => {
        running--;
        // An aborted task may have been replaced under the same key and must not remove its
        // successor.
        if (tasks.get(key) === task) tasks.delete(key);
        startNext();
      });
      settle(made);
    },
  };
  return task;
}

/** A small picture of an output if it is there already. */
export const cachedThumbnail = (url: string, mode: GenerationMode): string | undefined =>
  readKept(keyOf(url, mode));

/** The address of a small picture of an output, made once for all who ask. */
export async function outputThumbnail(
  url: string,
  mode: GenerationMode,
  signal: AbortSignal,
): Promise<string> {
  signal.throwIfAborted();
  const key = keyOf(url, mode);
  const known = readKept(key);
  if (known) return known;
  const present = tasks.get(key);
  const task = present && !present.controller.signal.aborted ? present : createTask(url, mode, key);
  tasks.set(key, task);
  task.waiters++;
  startNext();
  let leave = () => {};
  // Ends the wait of this caller alone; the shared task goes on for the others.
  const left = new Promise<never>((_, reject) => {
    leave = () => reject(signal.reason);
    signal.addEventListener("abort", leave, { once: true });
  });
  try {
    return await Promise.race([task.result, left]);
  } finally {
    signal.removeEventListener("abort", leave);
    task.waiters--;
    if (task.waiters === 0 && tasks.get(key) === task) {
      setTimeout(() => {
        // Looked at again after the delay, since somebody may have come back or the task may have
        // finished.
        if (task.waiters > 0 || tasks.get(key) !== task) return;
        tasks.delete(key);
        task.controller.abort();
      }, GRACE_MS);
    }
  }
}

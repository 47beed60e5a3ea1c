import { createSignal } from "solid-js";

/** What somebody waits for, by the lock that a tab holds meanwhile. */
const LOCKS = { film: "velk-export", import: "velk-import", upload: "velk-upload" } as const;
export type LongWork = keyof typeof LOCKS;

const [running, setRunning] = createSignal<readonly LongWork[]>([]);
/** A film is being made, or media are added to a project, in this tab: what shows it has to stay. Reactive. */
export const isProjectBusy = (): boolean => running().some((work) => work !== "upload");

/**
 * Says so until the answer is called. Browsers put hidden tabs to sleep, but none that holds a lock, by which other tabs
 * know of it, too.
 */
export function beginLongWork(work: LongWork): () => void {
  setRunning((before) => [...before, work]);
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  void navigator.locks?.request(LOCKS[work], { mode: "shared" }, () => released).catch(() => {});
  let isOver = false;
  return () => {
    if (isOver) return;
    isOver = true;
    setRunning((before) => before.toSpliced(before.indexOf(work), 1));
    release();
  };
}

/** What any tab of this browser is busy with; undefined when that is nothing. */
export async function findLongWork(): Promise<LongWork | undefined> {
  const { held = [] } = (await navigator.locks?.query().catch(() => null)) ?? {};
  const locks = new Set(held.map(({ name }) => name));
  const all = Object.keys(LOCKS) as LongWork[];
  return all.find((work) => running().includes(work) || locks.has(LOCKS[work]));
}

import { type Accessor, createEffect, onCleanup } from "solid-js";
import { type GenerationJob, INTERRUPTED, INTERRUPTED_AFTER_MS, isStillPrepared } from "./record";

/** Held by the page that prepares a job. */
export const preparationLock = ({ id }: GenerationJob): string => `velk-production-preparing:${id}`;

/** Tells of jobs that nobody prepares any more. */
export function endInterrupted(
  jobs: Accessor<readonly GenerationJob[]>,
  updateHistory: (change: (jobs: readonly GenerationJob[]) => readonly GenerationJob[]) => Promise<boolean>,
): void {
  const end = (isOver: (job: GenerationJob) => boolean) =>
    updateHistory((list) =>
      list.map((job) =>
        job.status === "preparing" && isOver(job)
          ? { ...job, status: "failed", error: INTERRUPTED, updatedAt: new Date().toISOString() }
          : job,
      ),
    );
  createEffect(() => {
    const waiting = jobs().filter((job) => job.status === "preparing");
    if (waiting.length === 0) return;
    const oldest = Math.min(...waiting.map((job) => Date.parse(job.updatedAt)));
    const delay = Math.max(0, oldest + INTERRUPTED_AFTER_MS - Date.now()) + 25;
    const timer = setTimeout(() => void end((job) => !isStillPrepared(job)), delay);
    onCleanup(() => clearTimeout(timer));
  });

  /** Finds those whose page was closed, in place of waiting until they must be over. */
  async function findClosed(): Promise<void> {
    if (!jobs().some((job) => job.status === "preparing")) return;
    const { held = [] } = await navigator.locks.query();
    const running = new Set(held.map((lock) => lock.name));
    await end((job) => !running.has(preparationLock(job)));
  }
  if (navigator.locks) void findClosed();
}

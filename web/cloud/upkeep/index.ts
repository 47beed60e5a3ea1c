import { onProjectDeleted } from "@document/store";
import { offloadOldProjects } from "./offload";
import { freeOldViews } from "./shared-views";
import { GRACE_MS, type SweepResult, sweepLocalMedia } from "./sweep";

export { holdBorrowedMedia } from "./borrowed";
export { keepProgramsSwept } from "./programs";

const INTERVAL_MS = 60 * 60_000;
const ASK_EVERY_MS = 2 * 60_000;
const MARGIN_MS = 5000;
/** A page that showed the project lets go of it first. */
const LETTING_GO_MS = 2000;
const NEXT_SWEEP_KEY = "velk:local-sweep:next";
const LOCK = "velk-local-sweep";

const deleted = new Set<string>();
let timer: ReturnType<typeof setTimeout> | undefined;

function tell({ removed, bytes, waiting }: SweepResult) {
  if (removed === 0) return;
  const megabytes = (bytes / 1_000_000).toFixed(1);
  console.info(
    `[velk/local-sweep] removed ${removed} unused local copies (${megabytes} MB); ${waiting} more waiting out the grace period`,
  );
}

const nextSweep = () => Number(localStorage.getItem(NEXT_SWEEP_KEY)) || 0;

/** Sweeps when it is time again for this device, or at once when a project was deleted here. */
async function runLocalSweepIfDue(): Promise<void> {
  if (deleted.size > 0 || nextSweep() <= Date.now()) {
    // One tab at a time; a deletion waits for its turn.
    await navigator.locks.request(LOCK, { ifAvailable: deleted.size === 0 }, async (lock) => {
      if (!lock) return;
      const gone = new Set(deleted);
      let pause = INTERVAL_MS;
      try {
        for (const id of [...(await offloadOldProjects()), ...(await freeOldViews())]) gone.add(id);
        const result = await sweepLocalMedia(gone);
        tell(result);
        if (result.waiting > 0) pause = GRACE_MS;
      } catch (error) {
        console.warn("[velk/local-sweep] skipped:", error);
      }
      for (const id of gone) deleted.delete(id);
      localStorage.setItem(NEXT_SWEEP_KEY, String(Date.now() + pause));
    });
  }
  schedule(Math.max(nextSweep() - Date.now(), 0) + MARGIN_MS);
}

function schedule(delay: number) {
  clearTimeout(timer);
  timer = setTimeout(
    () => void runLocalSweepIfDue().catch((error) => console.warn("[velk/local-sweep] skipped:", error)),
    delay,
  );
}

/** A private window of Chromium forgets all stored files once nobody has asked for one for ten minutes. */
function keepFilesRemembered(): void {
  const ask = async () => (await navigator.storage.getDirectory()).getDirectoryHandle("assets");
  setInterval(() => void ask().catch(() => {}), ASK_EVERY_MS);
}

/** Frees, from now on, the space of media that nothing needs any more, and keeps the others. */
export function startLocalUpkeep(): void {
  if (!navigator.locks || !navigator.storage?.getDirectory) return;
  onProjectDeleted((id, gone) => {
    gone.then(
      () => {
        deleted.add(id);
        schedule(LETTING_GO_MS);
      },
      () => {},
    );
  });
  schedule(MARGIN_MS);
  keepFilesRemembered();
}

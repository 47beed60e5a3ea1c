/*
 * Makes and uploads copies within the page. Every queued job is chained to the promise of the one
 * before, so no two conversions from this queue run at once. A job lets the page settle, waits
 * while exports run, and then gets a few attempts; if it ends without an upload, the copy is
 * marked as missed.
 */
import { isExportRunning } from "@export/status";
import { pause } from "@ground/basics";
import type { ExportCopyMaker } from "./copy";
import { reportCopyProblem } from "./problems";
import { isSendable, missCopy, uploadCopy } from "./upload";

/** An export that follows at once has the encoder to itself. */
const SETTLE_MS = 1500;
const MAX_ATTEMPTS = 3;
const WAIT_MS = 2000;
const LONGEST_WAIT_MS = 15 * 60_000;

let waiting = 0;
let last: Promise<void> = Promise.resolve();
let isWatching = false;

function watchPageEnd(): void {
  if (isWatching) return;
  isWatching = true;
  addEventListener("pagehide", () => {
    if (!waiting) return;
    reportCopyProblem(`page closed with ${waiting} ${waiting === 1 ? "copy" : "copies"} still waiting`);
  });
}

/** Whether the account has the copy now. */
async function makeCopy(recordId: number, job: ExportCopyMaker): Promise<boolean> {
  await job.pin();
  const start = Date.now();
  await pause(SETTLE_MS);
  for (let attempt = 1; attempt <= MAX_ATTEMPTS; attempt++) {
    // The fifteen minutes cover all attempts together. Once they are over nothing waits here, and
    // an export that still runs makes the attempt end as "busy".
    while (isExportRunning() && Date.now() - start < LONGEST_WAIT_MS) await pause(WAIT_MS);
    const copy = await job.make(isExportRunning);
    if (copy === "busy") continue;
    if (!isSendable(copy)) return false;
    try {
      await uploadCopy(recordId, copy);
      return true;
    } catch (error) {
      reportCopyProblem("upload failed", error);
      return false;
    }
  }
  reportCopyProblem(`stopped by new exports ${MAX_ATTEMPTS} times`);
  return false;
}

/** Copies of films that only this page can read, one after another. */
export function queuePageExportCopy(recordId: number, job: ExportCopyMaker): void {
  // The file is read now, not when its turn comes, because it may have changed by then.
  void job.pin();
  watchPageEnd();
  waiting++;
  // A failure is turned into false, so the count still goes down and the next job runs.
  last = last
    .then(() => makeCopy(recordId, job))
    .catch((error) => {
      reportCopyProblem("could not be made", error);
      return false;
    })
    .then((isThere) => {
      if (!isThere) missCopy(recordId);
      waiting--;
    });
}

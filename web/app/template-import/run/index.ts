import { currentUser } from "@service/session";
import { discardProject } from "../build/document";
import { findUnfinished, noteUnfinished } from "./leftovers";
import { reportV1ImportRun } from "./report";
import { runV1TemplateImport } from "./run";

/** Removes what a page has left on this device that ended in the midst of an import. */
export async function clearLeftovers(): Promise<void> {
  const projectId = await findUnfinished();
  if (projectId) await discardProject(projectId);
  noteUnfinished(null);
}

/** Imports what somebody saved in the first generation, and tells of it. Answers whether nothing is left to do. */
export async function logV1ImportRun(
  userId: string,
  signal: AbortSignal,
): Promise<"complete" | "failed" | "interrupted"> {
  try {
    const run = await runV1TemplateImport({ signal });
    const { total, published, deferred, skipped, failed, truncated } = run;
    const counts = `${published} published, ${deferred} deferred, ${skipped} skipped, ${failed} failed of ${total}`;
    const note = truncated ? " (TRUNCATED listing — completeness not claimed)" : "";
    console.info(`[velk/import] v1 import run: ${counts}${note}`);
    if (signal.aborted || currentUser()?.id !== userId) return "interrupted";
    if (total > 0) await reportV1ImportRun(userId, run);
    if (failed > 0) return "failed";
    return truncated ? "interrupted" : "complete";
  } catch (error) {
    if (signal.aborted || currentUser()?.id !== userId) return "interrupted";
    console.warn("[velk/import] v1 import run failed; will retry after backoff", error);
    await reportV1ImportRun(userId, { thrown: error });
    return "failed";
  }
}

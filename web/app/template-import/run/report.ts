/*
 * Boils an import run, whether it ended or threw, down to counts, storage room and one error text,
 * and posts that to the analytics service. The exported function builds the report for the person
 * still signed in, warns when space ran out, and starts the sending without waiting for it.
 */
import type { ImportRunReport } from "@contracts/reports";
import { isDesktopApp } from "@ground/page";
import { ANALYTICS_URL, BUILD } from "@ground/settings";
import { currentUser, freshSession, serviceOrigin, studioAuthHeaders } from "@service/session";
import { estimateStorage, isOutOfSpaceError, warnOutOfSpace } from "../../start/disk-space";
import { IMPORT_CONVERTER_VERSION } from "../converter-version";
import { createOutcomes, type ImportRunSummary } from "./outcomes";

const LONGEST_ERROR = 500;

const describeThrown = (error: unknown): string => {
  if (!(error instanceof Error)) return String(error);
  // A plain `Error` says nothing by its name. A `TypeError` with the message "x" becomes
  // "TypeError: x".
  return error.name === "Error" ? error.message : `${error.name}: ${error.message}`;
};

function summarizeV1ImportRun(
  run: ImportRunSummary | { thrown: unknown },
  room: { freeMb: number; usedMb: number } | undefined,
): ImportRunReport {
  const threw = "thrown" in run;
  // A run that threw has no summary, so an empty one supplies zeros for the counts.
  const { outcomes, ...counts } = threw ? createOutcomes(0, false).summarize() : run;
  const errors = threw
    ? [describeThrown(run.thrown)]
    : outcomes.flatMap((one) => (one.outcome === "failed" ? one.error : []));
  // An error's name may stand before what it says.
  const isFull = (text: string) => isOutOfSpaceError(text) || isOutOfSpaceError(text.replace(/^\w+: /, ""));
  // An error about space goes before earlier ones: if only the second of three failures is such,
  // the second is reported. A thrown value is also checked as it is, since its text alone may not
  // tell.
  const full = errors.find(isFull) ?? (threw && isOutOfSpaceError(run.thrown) ? errors[0] : undefined);
  return {
    ...counts,
    threw,
    outOfSpace: full !== undefined,
    error: (full ?? errors[0])?.slice(0, LONGEST_ERROR) ?? null,
    freeMb: room?.freeMb ?? null,
    usedMb: room?.usedMb ?? null,
    platform: isDesktopApp() ? "desktop" : "web",
    version: BUILD.version,
    converter: IMPORT_CONVERTER_VERSION,
  };
}

/** Nobody waits for it, and nobody hears when it fails. */
async function sendImportRunReport(userId: string, report: ImportRunReport): Promise<void> {
  const { data: session } = await freshSession();
  // Somebody else may have signed in meanwhile, and the report must not go out under their token.
  if (session?.user.id !== userId) return;
  await fetch(`${ANALYTICS_URL ?? `${serviceOrigin()}/analytics`}/import-runs`, {
    method: "POST",
    headers: { "content-type": "application/json", ...studioAuthHeaders(session.accessToken) },
    body: JSON.stringify(report),
    keepalive: true,
    credentials: "omit",
  });
}

export async function reportV1ImportRun(
  userId: string,
  run: ImportRunSummary | { thrown: unknown },
): Promise<void> {
  if (currentUser()?.id !== userId) return;
  const report = summarizeV1ImportRun(run, await estimateStorage());
  if (report.outOfSpace) warnOutOfSpace();
  sendImportRunReport(userId, report).catch(() => {});
}

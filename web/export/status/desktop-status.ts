import { MAIN_CHANNELS } from "@contracts/channels";
import type { ExportStatusUpdate, FinishedExportUpdate, RunningExportUpdate } from "@contracts/export-status";
import { desktopBridge, mainBridgeClient } from "@ground/desktop";

const SMALLEST_INTERVAL_MS = 250;

type Running = Pick<RunningExportUpdate, "label" | "batch" | "path">;
let running: Running | null = null;
let last = { percent: -1, phase: "", timeLeft: "", at: 0 };

/** The desktop shows exports outside the tab: in its tray, on its icon and as notices. */
function send(update: ExportStatusUpdate): void {
  if (desktopBridge()) void mainBridgeClient.call(MAIN_CHANNELS.EXPORT_STATUS, update).catch(() => {});
}

export function beginDesktopExportStatus(
  label: string,
  batch?: RunningExportUpdate["batch"] | null,
  path?: string,
): void {
  running = { label, ...(batch && { batch }), ...(path && { path }) };
  last = { percent: -1, phase: "", timeLeft: "", at: 0 };
  send({ state: "running", percent: 0, ...running });
}

/** Tells only what changed, and not too often. */
export function updateDesktopExportStatus(progress: number, phase = "", timeLeft = ""): void {
  if (!running) return;
  const percent = Math.round(progress);
  const now = performance.now();
  if (percent === last.percent && phase === last.phase && timeLeft === last.timeLeft) return;
  if (last.at && now - last.at < SMALLEST_INTERVAL_MS) return;
  last = { percent, phase, timeLeft, at: now };
  send({ state: "running", percent, ...(phase && { phase }), ...(timeLeft && { timeLeft }), ...running });
}

export function endDesktopExportStatus(result: Omit<FinishedExportUpdate, "state">): void {
  if (!running) return;
  running = null;
  send({ state: "done", ...result });
}

/** Also in a browser, where nobody is told. */
export const isExportRunning = (): boolean => running !== null;

/** What a notice of a finished export offers; nothing for a file that only the browser knows. */
export function revealAction(path: string | undefined): { label: string; onClick(): void } | undefined {
  const desktop = desktopBridge();
  if (!path || !desktop) return undefined;
  return {
    label: desktop.platform === "darwin" ? "Show in Finder" : "Show in folder",
    onClick: () => void mainBridgeClient.call(MAIN_CHANNELS.EXPORT_REVEAL, { path }).catch(() => {}),
  };
}

/** Someone cancels from outside the tab. Answers the function that stops listening. */
export const onDesktopExportCancel = (handler: () => void): (() => void) =>
  mainBridgeClient.handle(MAIN_CHANNELS.EXPORT_CANCEL, handler);

import { MAIN_CHANNELS } from "@contracts/channels";
import type { ExportStatusUpdate, FinishedExportUpdate, RunningExportUpdate } from "@contracts/export-status";
import type { Desk, PageView } from "../../ground";
import type { MainBridge } from "../../main/main-bridge";
import { watchPages } from "../pages";

export interface ExportStatusEntry extends RunningExportUpdate {
  tab: PageView;
}

/** The last success, as the tray's menu shows it. */
export interface FinishedExport {
  headline: string;
  detail: string;
  path: string | undefined;
}

export interface ExportStatusOptions {
  bridge: Pick<MainBridge, "emit">;
  desk: Pick<Desk, "notify" | "showFile" | "stayAwake">;
  /** The tab shows the application's own page. */
  ownsContents(tab: PageView): boolean;
  onChange(running: readonly ExportStatusEntry[]): void;
  focusApp(): void;
  hasFocus(): boolean;
}

const MADE_LIMIT = 50;

/** All tabs' exports, for everything that shows them outside the tabs. */
export class ExportStatus {
  private readonly running = new Map<number, ExportStatusEntry>();
  private readonly watch = watchPages<PageView>(({ id }) => {
    if (this.running.delete(id)) this.changed();
  });
  /** The files that exports of this run have made; only these are shown in the file manager. */
  private readonly made = new Set<string>();
  private finished: FinishedExport | null = null;
  private sleepAgain: (() => void) | null = null;

  constructor(private readonly options: ExportStatusOptions) {}

  /** What a tab's page tells of its export. */
  hear(tab: PageView, told: unknown): void {
    if (!this.options.ownsContents(tab) || !told || typeof told !== "object") return;
    const update = told as ExportStatusUpdate;
    if (update.state === "running") this.noteRunning(tab, update);
    else this.noteEnd(tab, update);
  }

  runningExports(): ExportStatusEntry[] {
    return [...this.running.values()];
  }

  lastFinishedExport(): FinishedExport | null {
    return this.finished;
  }

  revealExport(path: unknown): boolean {
    if (typeof path !== "string" || !this.made.has(path)) return false;
    this.options.desk.showFile(path);
    return true;
  }

  cancelExport(tab: PageView): void {
    this.options.bridge.emit(tab, MAIN_CHANNELS.EXPORT_CANCEL);
  }

  private noteRunning(tab: PageView, update: RunningExportUpdate) {
    this.watch(tab);
    this.finished = null;
    const percent = Number(update.percent);
    this.running.set(tab.id, {
      ...update,
      label: String(update.label ?? ""),
      percent: Number.isFinite(percent) ? Math.min(Math.max(percent, 0), 100) : 0,
      tab,
    });
    this.changed();
  }

  private noteEnd(tab: PageView, update: FinishedExportUpdate) {
    const entry = this.running.get(tab.id);
    this.running.delete(tab.id);
    if (update.outcome === "success") {
      if (update.path) this.remember(String(update.path));
      this.finished = describeFinished(update, entry);
    }
    this.changed();
    if (update.outcome !== "canceled") this.notify(update);
  }

  private remember(path: string) {
    this.made.add(path);
    if (this.made.size > MADE_LIMIT) this.made.delete(this.made.values().next().value!);
  }

  private changed() {
    if (this.running.size) this.sleepAgain ??= this.options.desk.stayAwake();
    else {
      this.sleepAgain?.();
      this.sleepAgain = null;
    }
    this.options.onChange(this.runningExports());
  }

  private notify({ title, body, path }: FinishedExportUpdate) {
    if (this.options.hasFocus()) return;
    this.options.desk.notify({ title: String(title), body: String(body ?? "") }).onPressed(() => {
      if (path) this.revealExport(path);
      else this.options.focusApp();
    });
  }
}

function describeFinished(
  { title, body = "", path }: FinishedExportUpdate,
  entry: ExportStatusEntry | undefined,
): FinishedExport {
  const inBatch = (entry?.batch?.total ?? 1) > 1;
  const label = entry?.label && !inBatch ? entry.label : null;
  if (!label) return { headline: title, detail: body, path };
  // The page's text repeats the name before what is new in it.
  const detail = body.replace(`“${label}” | `, "").replace(`“${label}” · `, "");
  return { headline: `Exported “${label}”`, detail, path };
}

/*
 * Shows the running exports in the macOS menu bar as one icon, hint and menu. Each new export list
 * goes through showTrayExports, which turns it into a ring step, a hint and a key, and hands the
 * desk a new tray only when the key differs from the last one shown. The menu is built from the
 * same stored list, or from the last finished export when the list is empty. Changes that the key
 * doesn't cover need rebuild.
 */
import { statSync } from "node:fs";
import { dirname } from "node:path";
import type { Desk, Facts, MenuItem, PageView } from "../../ground";
import type { ExportStatus, ExportStatusEntry } from "./export-status";
import { RING_PX, RING_STEPS, ringBitmap } from "./progress-ring";
import { TRAY_ICON } from "./tray-icon";

/**
 * open, newTab and quit go into the menu as bare functions, so they must work without `this`.
 */
export interface TrayActions {
  open(): void;
  newTab(): void;
  cancelExport(tab: PageView): void;
  quit(): void;
  updateItems(): MenuItem[];
}

const line: MenuItem = { separator: true };
const note = (label: string): MenuItem => ({ label, enabled: false });

function exportHeadline({ batch, label, phase, percent }: ExportStatusEntry): string {
  // A batch of one is named by its label; the third of eight reads "3 of 8".
  const subject = batch && batch.total > 1 ? `${batch.index} of ${batch.total}` : `“${label}”`;
  return phase === "finalizing" ? `Finishing ${subject}…` : `Exporting ${subject} — ${Math.round(percent)}%`;
}

/** The menu-bar icon, which only macOS has: a ring of the exports' progress, and a menu to act on them. */
export class Tray {
  private list: readonly ExportStatusEntry[] = [];
  /** -1 while the plain icon shows. */
  private step = -1;
  /**
   * Kept between updates, so that a new menu at the same step reuses the pixels.
   */
  private image: NonNullable<Desk["tray"]>["image"] = { png: TRAY_ICON };
  private shownKey = "";

  constructor(
    private readonly desk: Desk,
    private readonly facts: Pick<Facts, "name" | "platform">,
    private readonly status: Pick<ExportStatus, "lastFinishedExport" | "revealExport">,
    private readonly actions: TrayActions,
  ) {
    // Puts up the plain icon at once. On macOS this already asks `status` and `actions`, so both
    // must be ready before the tray is made.
    this.showTrayExports([]);
  }

  showTrayExports(list: readonly ExportStatusEntry[]): void {
    this.list = list;
    if (this.facts.platform !== "darwin") return;
    const { name } = this.facts;
    const mean = list.reduce((sum, { percent }) => sum + percent, 0) / list.length;
    // Exports at 25 and 50 percent have a mean of 37.5, which gives step 18 of 48. For an empty
    // list the mean is NaN, so it must not be used.
    const step = list.length ? Math.round((mean / 100) * RING_STEPS) : -1;
    if (step !== this.step) {
      this.step = step;
      this.image = step < 0 ? { png: TRAY_ICON } : { alpha: ringBitmap(step / RING_STEPS), side: RING_PX };
    }
    const hint =
      list.length === 0
        ? name
        : list.length === 1
          ? exportHeadline(list[0]!)
          : `${name} — exporting ${list.length} videos`;
    const finished = this.status.lastFinishedExport();
    const entries = list.map((entry) => [entry.tab.id, exportHeadline(entry), entry.timeLeft, entry.path]);
    // What the menu shows of the exports has to be in this key, or a change to it stays unseen.
    const key = JSON.stringify([step, hint, entries, finished]);
    if (key === this.shownKey) return;
    this.shownKey = key;
    this.desk.tray = { image: this.image, hint, menu: this.buildMenu() };
  }

  /** Its items have changed besides the exports. */
  rebuild(): void {
    // A key is a JSON array and so never equals the empty string: the next call must build the
    // menu.
    this.shownKey = "";
    this.showTrayExports(this.list);
  }

  private buildMenu(): MenuItem[] {
    const { name } = this.facts;
    return [
      ...(this.list.length ? this.list.flatMap((entry) => this.exportItems(entry)) : this.finishedItems()),
      { label: `Open ${name}`, perform: this.actions.open },
      { label: "New Tab", perform: this.actions.newTab },
      line,
      ...this.actions.updateItems(),
      line,
      { label: `Quit ${name}`, perform: this.actions.quit },
    ];
  }

  private exportItems(entry: ExportStatusEntry): MenuItem[] {
    const { timeLeft, phase, path, label, tab } = entry;
    return [
      note(exportHeadline(entry)),
      ...(timeLeft && phase !== "finalizing" ? [note(timeLeft)] : []),
      ...(path ? [{ label: "Show in Finder", perform: () => showExportFolder(this.desk, path) }] : []),
      {
        label: this.list.length === 1 ? "Cancel Export" : `Cancel “${label}”`,
        perform: () => this.actions.cancelExport(tab),
      },
      line,
    ];
  }

  private finishedItems(): MenuItem[] {
    const finished = this.status.lastFinishedExport();
    if (!finished) return [];
    const { headline, detail, path } = finished;
    return [
      note(headline),
      ...(detail ? [note(detail)] : []),
      ...(path ? [{ label: "Show in Finder", perform: () => this.status.revealExport(path) }] : []),
      line,
    ];
  }
}

export const setupTray = (...parts: ConstructorParameters<typeof Tray>): Tray => new Tray(...parts);

/** Opening a folder that is a program would start it. */
function showExportFolder(desk: Pick<Desk, "openFolder">, path: string): void {
  const folder = dirname(path);
  if (/\.(app|bundle|pkg|framework|plugin)$/i.test(folder)) return;
  // A folder that is gone gives undefined here instead of an error, and nothing opens.
  if (statSync(folder, { throwIfNoEntry: false })?.isDirectory()) desk.openFolder(folder);
}

import type { LeaveResult, PrepareLeaveRequest } from "@contracts/tabs";
import { TabLeaves } from "./leaves";
import type { DesktopTabEntry, TabView } from "./tab";
import type { TabList } from "./tab-list";

const QUIT_PREPARE_MS = 3000;
const QUIT_CLOSE_MS = 2000;

const NOT_READY: LeaveResult = { ok: false, reason: "This tab is not ready to close." };

/** What closing needs of the window around the tabs. */
export interface ClosingWindow<View> {
  /** Puts the question to the tab's page. */
  ask(view: View, request: PrepareLeaveRequest): void;
  /** Some tab is closing now, or no longer. */
  changed(): void;
  activate(id: number): void;
  notice(message: string): void;
  close(): void;
}

/** Has one tab, all of them or the whole application go. Pages may refuse, unless the application quits. */
export class TabClosing<View extends TabView> {
  /** What goes on with all tabs at once. */
  private phase: "none" | "preparing" | "closing" | "quitting" | "closed" = "none";
  private pendingWindowClose: Promise<boolean> | null = null;
  private readonly leaves: TabLeaves<View>;

  constructor(
    private readonly tabs: TabList<View>,
    private readonly window: ClosingWindow<View>,
  ) {
    this.leaves = new TabLeaves((view, request) => window.ask(view, request));
  }

  /** No tab may be opened meanwhile. */
  get isBusy(): boolean {
    return this.phase !== "none";
  }

  /** The tabs that are left stay as they are. */
  get isWindowClosing(): boolean {
    return this.phase !== "none" && this.phase !== "preparing";
  }

  private is(phase: TabClosing<View>["phase"]): boolean {
    return this.phase === phase;
  }

  follow(entry: DesktopTabEntry<View>): void {
    const { view } = entry;
    // Whoever was asked has gone, and answers no more.
    for (const ends of [view.onNewDocument, view.onProcessGone, view.onGone]) {
      ends(() => this.leaves.settleAll({ ok: true }, view.id));
    }
    view.onLoaded(() => this.setClosing(entry, false));
  }

  async close(entry: DesktopTabEntry<View>): Promise<void> {
    if (entry.data.pinned || entry.data.closing || this.isWindowClosing) return;
    this.setClosing(entry, true);
    const answer = await this.prepare(entry);
    if (!answer.ok) {
      entry.data.closing = false;
      this.window.activate(entry.data.id);
      this.window.notice(answer.reason);
      this.window.changed();
      return;
    }
    if (!(await this.leaves.closeContents(entry.view))) this.setClosing(entry, false);
  }

  async reload(entry: DesktopTabEntry<View>): Promise<void> {
    if (entry.data.closing || this.isWindowClosing) return;
    this.setClosing(entry, true);
    const answer = await this.prepare(entry);
    if (answer.ok && !entry.view.gone) {
      entry.view.reload().catch(() => this.setClosing(entry, false));
      return;
    }
    this.setClosing(entry, false);
    if (!answer.ok) this.window.notice(answer.reason);
  }

  /** Asks every tab; true when all agreed. Nothing is closed. */
  async prepareAll(): Promise<boolean> {
    if (this.isBusy) return false;
    this.begin("preparing");
    const refusal = await this.firstRefusal();
    // A quit that began meanwhile goes on.
    if (!this.isWindowClosing) this.resetClosing();
    if (refusal) this.showRefusal(refusal);
    return !refusal;
  }

  /** The person wants to close the window: false when nothing speaks against it. */
  holdWindow(): boolean {
    if (this.is("quitting") || !this.tabs.all.length) return false;
    if (!this.isWindowClosing) this.closeWindow();
    return true;
  }

  /** A plain close may be refused by a tab; a quit is only announced to them. */
  closeWindow(quitting = false): Promise<boolean> {
    if (!quitting && this.pendingWindowClose) return this.pendingWindowClose;
    const run = (quitting ? this.quitWindow() : this.finishCloseWindow()).finally(() => {
      if (this.pendingWindowClose === run) this.pendingWindowClose = null;
    });
    this.pendingWindowClose = run;
    return run;
  }

  answer(owner: number, requestId: string, result: unknown): void {
    this.leaves.answer(owner, requestId, result);
  }

  windowClosed(): void {
    this.phase = "closed";
    this.leaves.settleAll({ ok: false, reason: "Window closed" });
  }

  private async finishCloseWindow(): Promise<boolean> {
    if (this.is("preparing")) return false;
    this.begin("closing");
    const refusal = await this.firstRefusal();
    // A quit that began meanwhile takes over.
    if (!this.is("closing")) return true;
    if (refusal) {
      this.resetClosing();
      this.showRefusal(refusal);
      return false;
    }
    for (const { view, data } of [...this.tabs.all]) {
      if (await this.leaves.closeContents(view)) continue;
      if (!this.is("closing")) return true;
      this.resetClosing();
      this.window.activate(data.id);
      return false;
    }
    this.window.close();
    return true;
  }

  private async quitWindow(): Promise<boolean> {
    this.begin("quitting");
    const entries = [...this.tabs.all];
    const prepareBy = Date.now() + QUIT_PREPARE_MS;
    await Promise.allSettled(entries.map((entry) => this.prepare(entry, prepareBy)));
    const closeBy = Date.now() + QUIT_CLOSE_MS;
    await Promise.allSettled(entries.map(({ view }) => this.leaves.closeContents(view, closeBy)));
    this.window.close();
    return true;
  }

  private async prepare({ view, ready }: DesktopTabEntry<View>, quitBy?: number): Promise<LeaveResult> {
    // A page that has not even asked for its state has nothing to save.
    return view.gone || view.crashed || !ready ? { ok: true } : this.leaves.prepare(view, quitBy);
  }

  /** Asks one tab after the other, and stops at the first that refuses. */
  private async firstRefusal(): Promise<{ id: number; reason: string } | null> {
    for (const entry of [...this.tabs.all]) {
      const answer = await this.prepare(entry).catch(() => NOT_READY);
      if (!answer.ok) return { id: entry.data.id, reason: answer.reason };
    }
    return null;
  }

  private showRefusal({ id, reason }: { id: number; reason: string }) {
    this.window.activate(id);
    this.window.notice(reason);
  }

  private begin(phase: "preparing" | "closing" | "quitting") {
    this.phase = phase;
    this.markAll(true);
  }

  private resetClosing() {
    this.phase = "none";
    this.markAll(false);
  }

  private markAll(closing: boolean) {
    for (const { data } of this.tabs.all) data.closing = closing;
    this.window.changed();
  }

  private setClosing({ data }: DesktopTabEntry<View>, closing: boolean) {
    data.closing = closing;
    this.window.changed();
  }
}

import { MAIN_CHANNELS, type MainEvent, type MainEvents } from "@contracts/channels";
import {
  canonicalDesktopPath,
  DESKTOP_HOME,
  DESKTOP_TAB_LIMIT,
  type DesktopTabData,
  type DesktopTabsState,
  describeDesktopTab,
  desktopTabKeepsCommandDigit,
  desktopTabRoute,
  type LeaveResult,
  moveDesktopTabId,
  nextDesktopTabId,
  projectOfRoute,
} from "@contracts/tabs";
import type { KeyPress, PageView, Pane } from "../../ground";
import { TabLeaves } from "./leaves";
import { type OverlayState, RecordingOwner } from "./recording";

/** What the tab manager needs of a page view. */
export type TabView = Pick<
  PageView,
  | "id"
  | "gone"
  | "crashed"
  | "open"
  | "reload"
  | "leave"
  | "tell"
  | "claimKeys"
  | "mayGo"
  | "onMoved"
  | "onNewDocument"
  | "onLoaded"
  | "onRefused"
  | "onWantsPane"
  | "onProcessGone"
  | "onStays"
  | "onGone"
  | "onKey"
>;

type TabPane<View> = Pick<
  Pane,
  "gone" | "fullscreen" | "close" | "focus" | "onCloseWanted" | "onClosed" | "onFullscreen"
> & { put(view: View, where: "top" | "under"): void; take(view: View): void };

export interface DesktopTabsOptions<View extends TabView> {
  pane: TabPane<View>;
  /** The application page's address; tabs show it at different routes. */
  appUrl: string;
  platform: NodeJS.Platform;
  openView(): View;
  emit<Channel extends MainEvent>(view: View, channel: Channel, data?: MainEvents[Channel]): void;
  onCreated(view: View): void;
  /** The tab is active and visible. */
  onActivated(view: View): void;
  /** A page has drawn itself for the first time. */
  onPainted?(): void;
  openExternal(address: string): void;
  /** For a notice while no page can show one. */
  showMessage(message: string): void;
}

interface DesktopTabEntry<View> {
  view: View;
  /** The page has asked for its state since it loaded. */
  ready: boolean;
  /** The page has drawn itself since it loaded. */
  painted: boolean;
  focusTitlebar: boolean;
  crashedAt?: number;
  data: DesktopTabData;
}

const QUIT_PREPARE_MS = 3000;
const QUIT_CLOSE_MS = 2000;
const TAB_CRASH_RELOAD_MS = 10_000;
const MAX_TITLE_LENGTH = 100;

const BUSY = "Please wait for the current save to finish.";
const NO_TAB_ROUTE = "This page cannot be opened in an app tab";
const NOT_READY: LeaveResult = { ok: false, reason: "This tab is not ready to close." };

/** What reaches the strip of tabs from a page that shows this route. */
function tabKeys(route: string, isMac: boolean): KeyPress[] {
  const command = (key: string): KeyPress => ({ key, ctrl: !isMac, meta: isMac, alt: false, shift: false });
  const digits = [..."123456789"].filter((digit) => !desktopTabKeepsCommandDigit(route, digit));
  const step = { key: "tab", ctrl: true, meta: false, alt: false, shift: false };
  return [..."tw", ...digits].map(command).concat(step, { ...step, shift: true });
}

/** The tabs of the main window: each a page view of its own, one of them on top. */
export class DesktopTabs<View extends TabView = PageView> {
  private readonly recording = new RecordingOwner(
    (id) => !!this.find(id),
    () => this.broadcast(),
  );
  private readonly leaves = new TabLeaves<View>((view, request) =>
    this.options.emit(view, MAIN_CHANNELS.TABS_PREPARE_LEAVE, request),
  );
  /** The home view first. */
  private entries: DesktopTabEntry<View>[] = [];
  private activeId = 0;
  /** Differs from the active tab while that one has not drawn itself yet. */
  private visibleId = 0;
  private readonly mounted = new Set<DesktopTabEntry<View>>();
  private disposed = false;
  private windowClosing = false;
  private batchPreparing = false;
  private pendingWindowClose: Promise<boolean> | null = null;
  private quitting = false;
  private restorePending = true;
  private recorderOpenPending = false;

  constructor(private readonly options: DesktopTabsOptions<View>) {
    const { pane } = options;
    pane.onFullscreen(() => this.broadcast());
    pane.onCloseWanted(({ hold }) => {
      if (this.disposed || !this.entries.length || this.quitting) return;
      hold();
      if (!this.windowClosing) this.closeWindow();
    });
    pane.onClosed(() => this.dispose());
  }

  get activeContents(): View | undefined {
    return this.find(this.activeId)?.view;
  }

  owns(view: { id: number }): boolean {
    return !!this.find(view.id);
  }

  isAppUrl(value: string): boolean {
    if (!URL.canParse(value)) return false;
    const given = new URL(value);
    const own = new URL(this.options.appUrl);
    return given.protocol === own.protocol && given.host === own.host && given.pathname === own.pathname;
  }

  state(ownId: number): DesktopTabsState {
    const recording = this.recording.state;
    return {
      ...(recording && { recording }),
      tabs: this.entries.map(({ data }) => ({ ...data })),
      ownId,
      activeId: this.activeId,
      fullscreen: this.options.pane.fullscreen,
      restore: false,
    };
  }

  /** The page's first words after each load. */
  ready(view: { id: number }): DesktopTabsState {
    const entry = this.find(view.id);
    if (!entry) throw new Error("Unknown app tab");
    entry.ready = true;
    const restore = entry.data.pinned && this.restorePending;
    if (restore) this.restorePending = false;
    return { ...this.state(view.id), restore };
  }

  /** The page has drawn its title bar, so it may come before the tab that covers it. */
  didPaint(view: { id: number }): void {
    const entry = this.find(view.id);
    if (!entry?.ready || entry.painted) return;
    entry.painted = true;
    this.options.onPainted?.();
    if (entry.data.id === this.activeId) this.activate(entry.data.id, entry.focusTitlebar);
  }

  /** One event to every tab's page. */
  emit<Channel extends MainEvent>(channel: Channel, data?: MainEvents[Channel]): void {
    for (const { view } of this.entries) this.options.emit(view, channel, data);
  }

  // ---- Opening and showing

  createHome(): number {
    return this.home?.data.id ?? this.spawn(DESKTOP_HOME, { pinned: true });
  }

  /** The tab that now shows the route; a project is never open in two. */
  create(route: unknown, { background = false } = {}): number {
    this.failWhileBusy();
    const canonical = desktopTabRoute(route);
    if (!canonical) throw new Error(NO_TAB_ROUTE);
    const present = this.findProject(canonical);
    if (present) {
      this.activate(present.data.id);
      return present.data.id;
    }
    if (this.strip.length >= DESKTOP_TAB_LIMIT) {
      throw new Error(`You can open up to ${DESKTOP_TAB_LIMIT} tabs. Close a tab to open another.`);
    }
    return this.spawn(canonical, { background });
  }

  tryCreate(route: string = DESKTOP_HOME): void {
    try {
      this.create(route);
    } catch (error) {
      this.notice((error as Error).message || "Could not open tab");
    }
  }

  activate(id: number, focusTitlebar = false): void {
    const entry = this.find(id);
    if (!entry || this.disposed || this.windowClosing) return;
    const previous = this.find(this.visibleId);
    // The old tab stays on top until the new one has something to show.
    const covered = !entry.painted && previous && previous !== entry ? previous : null;
    this.activeId = id;
    entry.focusTitlebar ||= focusTitlebar;
    for (const other of [...this.mounted]) if (other !== entry && other !== covered) this.unmount(other);
    if (!this.mounted.has(entry)) {
      this.options.pane.put(entry.view, covered ? "under" : "top");
      this.mounted.add(entry);
    }
    if (!covered) this.visibleId = id;
    this.options.pane.focus();
    this.broadcast();
    const visible = covered ?? entry;
    if (focusTitlebar && visible.ready) this.options.emit(visible.view, MAIN_CHANNELS.TABS_FOCUS_TITLEBAR);
    if (covered) return;
    entry.focusTitlebar = false;
    this.options.onActivated(entry.view);
  }

  /** Steps over all tabs, the home view included. */
  cycle(direction: 1 | -1): void {
    const ids = this.entries.map(({ data }) => data.id);
    const next = nextDesktopTabId(ids, this.activeId, direction);
    if (next !== undefined) this.activate(next);
  }

  move(id: number, index: number): void {
    if (this.disposed) return;
    const before = this.strip.map(({ data }) => data.id);
    const after = moveDesktopTabId(before, id, index);
    if (after.every((one, at) => one === before[at])) return;
    this.entries = [
      ...this.entries.filter(({ data }) => data.pinned),
      ...after.map((one) => this.find(one)!),
    ];
    this.broadcast();
  }

  /** The page tells its route and, when it has one, its title. */
  update(view: { id: number }, { route, title }: { route?: unknown; title?: unknown }): void {
    const entry = this.find(view.id);
    const canonical = desktopTabRoute(route);
    if (!entry || !canonical) return;
    const described = describeDesktopTab(canonical);
    const own = typeof title === "string" ? title.trim().slice(0, MAX_TITLE_LENGTH) : "";
    const next = { route: canonical, kind: described.kind, title: own || described.title };
    const { data } = entry;
    if (data.route === next.route && data.kind === next.kind && data.title === next.title) return;
    Object.assign(data, next);
    this.claimKeys(entry);
    this.broadcast();
  }

  /** The tab that will show the route, decided before any page mounts an editor for its project. */
  navigate(view: { id: number }, route: unknown): number {
    const entry = this.find(view.id);
    const canonical = desktopTabRoute(route);
    if (!entry || !canonical) throw new Error(NO_TAB_ROUTE);
    this.failWhileBusy();
    if (entry.data.closing) throw new Error(BUSY);
    if (this.recording.state?.tabId === view.id && canonical !== entry.data.route) {
      const present = this.entries.find(({ data }) => data.route === canonical);
      if (!present) return this.create(canonical);
      this.activate(present.data.id);
      return present.data.id;
    }
    const present = this.findProject(canonical);
    if (present && present !== entry) {
      this.activate(present.data.id);
      return present.data.id;
    }
    const path = canonicalDesktopPath(new URL(canonical, "http://app.invalid"));
    if (entry.data.pinned && path !== DESKTOP_HOME) return this.create(canonical);
    this.update(view, { route: canonical });
    return view.id;
  }

  /** A short sentence for the person, in the page that they see. */
  notice(message: string): void {
    const entry = this.find(this.visibleId) ?? this.find(this.activeId);
    if (entry?.ready) this.options.emit(entry.view, MAIN_CHANNELS.TABS_NOTICE, { message });
    else if (!this.options.pane.gone) this.options.showMessage(message);
  }

  // ---- The recorder, whose bar belongs to the home view

  openRecorder(): number {
    // Whoever asks for the recorder does not want the last route back.
    this.restorePending = false;
    const id = this.createHome();
    this.recorderOpenPending = true;
    const { home } = this;
    if (home) this.options.emit(home.view, MAIN_CHANNELS.RECORDER_OPEN_REQUEST);
    return id;
  }

  takeRecorderRequest(view: { id: number }): boolean {
    if (!this.recorderOpenPending || this.home?.data.id !== view.id) return false;
    this.recorderOpenPending = false;
    return true;
  }

  claimRecording(view: { id: number }): void {
    this.recording.claim(view.id);
  }

  updateRecording(view: { id: number }, overlay: OverlayState): void {
    this.recording.update(view.id, overlay);
  }

  releaseRecording(view: { id: number }): void {
    this.recording.release(view.id);
  }

  /** A take that has not begun yet is dropped. */
  stopRecording(): void {
    const { state } = this.recording;
    const owner = state && this.find(state.tabId);
    if (!state || !owner || owner.view.gone || state.phase === "finishing") return;
    const action = state.phase === "recording" ? "stop" : "discard";
    this.options.emit(owner.view, MAIN_CHANNELS.RECORDER_ACTION, { action });
  }

  // ---- Leaving

  answerLeave(view: { id: number }, requestId: string, result: unknown): void {
    this.leaves.answer(view.id, requestId, result);
  }

  async close(id: number): Promise<void> {
    const entry = this.find(id);
    if (!entry || entry.data.pinned || entry.data.closing || this.windowClosing) return;
    this.setClosing(entry, true);
    const answer = await this.prepare(entry);
    if (!answer.ok) {
      entry.data.closing = false;
      this.activate(id);
      this.notice(answer.reason);
      this.broadcast();
      return;
    }
    if (!(await this.leaves.closeContents(entry.view))) this.setClosing(entry, false);
  }

  async reloadActive(): Promise<void> {
    const entry = this.find(this.activeId);
    if (!entry || entry.data.closing || this.windowClosing) return;
    this.setClosing(entry, true);
    const answer = await this.prepare(entry);
    if (answer.ok && !entry.view.gone) {
      entry.view.reload().catch(() => this.setClosing(entry, false));
      return;
    }
    this.setClosing(entry, false);
    if (!answer.ok) this.notice(answer.reason);
  }

  /** Asks every tab; true when all agreed. Nothing is closed. */
  async prepareAll(): Promise<boolean> {
    if (this.batchPreparing || this.windowClosing) return false;
    this.batchPreparing = true;
    this.markAllClosing();
    const refusal = await this.firstRefusal();
    this.batchPreparing = false;
    // A quit that began meanwhile goes on.
    if (!this.windowClosing) this.resetClosing();
    if (refusal) this.showRefusal(refusal);
    return !refusal;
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

  // ---- Inner working

  private find(id: number): DesktopTabEntry<View> | undefined {
    return this.entries.find(({ data }) => data.id === id);
  }

  private get home(): DesktopTabEntry<View> | undefined {
    return this.entries.find(({ data }) => data.pinned);
  }

  private get strip(): DesktopTabEntry<View>[] {
    return this.entries.filter(({ data }) => !data.pinned);
  }

  private findProject(route: string): DesktopTabEntry<View> | undefined {
    const project = projectOfRoute(route);
    return project ? this.entries.find(({ data }) => projectOfRoute(data.route) === project) : undefined;
  }

  private broadcast() {
    for (const { view, data } of this.entries) {
      this.options.emit(view, MAIN_CHANNELS.TABS_CHANGED, this.state(data.id));
    }
  }

  private failWhileBusy() {
    if (this.disposed || this.windowClosing || this.batchPreparing) throw new Error(BUSY);
  }

  private spawn(route: string, { pinned = false, background = false } = {}): number {
    this.failWhileBusy();
    const view = this.options.openView();
    const entry: DesktopTabEntry<View> = {
      view,
      ready: false,
      painted: false,
      focusTitlebar: false,
      data: { id: view.id, route, closing: false, pinned, ...describeDesktopTab(route) },
    };
    if (pinned) this.entries.unshift(entry);
    else this.entries.push(entry);
    this.options.onCreated(view);
    this.wire(entry);
    if (background) this.broadcast();
    else this.activate(view.id);
    this.load(entry);
    return view.id;
  }

  private async load(entry: DesktopTabEntry<View>) {
    try {
      await entry.view.open(`${this.options.appUrl}#${entry.data.route}`);
    } catch {
      const { id } = entry.data;
      const isStillWaitedFor = this.activeId === id && this.visibleId !== id;
      if (!isStillWaitedFor || !this.find(this.visibleId)) return;
      this.activate(this.visibleId);
      this.notice("This tab could not load. Please close it and try again.");
    }
  }

  private wire(entry: DesktopTabEntry<View>) {
    const { view } = entry;
    view.mayGo = ({ address }) => this.isAppUrl(address);
    view.onRefused(({ address, redirect }) => {
      if (!redirect) this.options.openExternal(address);
    });
    view.onWantsPane((address) => {
      if (!this.isAppUrl(address)) return this.options.openExternal(address);
      const route = desktopTabRoute(new URL(address).hash.slice(1));
      if (route) this.tryCreate(route);
    });
    view.onNewDocument(() => {
      entry.ready = false;
      entry.painted = false;
      this.recording.release(view.id);
    });
    // The document before it may have spoken in the meantime.
    view.onMoved(() => this.recording.release(view.id));
    view.onProcessGone(({ reason }) => {
      this.recording.release(view.id);
      if (reason === "clean" || this.disposed || this.windowClosing) return;
      const lastCrash = entry.crashedAt ?? Number.NEGATIVE_INFINITY;
      if (Date.now() - lastCrash < TAB_CRASH_RELOAD_MS) return;
      entry.crashedAt = Date.now();
      setImmediate(() => {
        if (!view.gone) view.reload().catch(() => {});
      });
    });
    view.onLoaded(() => this.setClosing(entry, false));
    view.onGone(() => this.remove(entry));
    view.onKey((press) => this.perform(press));
    this.claimKeys(entry);
  }

  private claimKeys({ view, data }: DesktopTabEntry<View>) {
    view.claimKeys(tabKeys(data.route, this.options.platform === "darwin"));
  }

  private perform({ key, shift }: KeyPress) {
    const { strip } = this;
    if (key === "t") this.tryCreate();
    else if (key === "w") this.close(this.activeId);
    else if (key === "tab") this.cycle(shift ? -1 : 1);
    else {
      const tab = key === "9" ? strip.at(-1) : strip[Number(key) - 1];
      if (tab) this.activate(tab.data.id);
    }
  }

  private unmount(entry: DesktopTabEntry<View>) {
    this.options.pane.take(entry.view);
    this.mounted.delete(entry);
  }

  /** The tab's page has gone. */
  private remove(entry: DesktopTabEntry<View>) {
    const { id, pinned } = entry.data;
    this.recording.release(id);
    if (!this.entries.includes(entry)) return;
    const place = this.strip.indexOf(entry);
    this.entries = this.entries.filter((other) => other !== entry);
    const wasVisible = this.visibleId === id;
    if (wasVisible) this.visibleId = 0;
    if (this.options.pane.gone) this.mounted.delete(entry);
    else this.unmount(entry);
    this.leaves.settleAll({ ok: true }, id);
    if (this.disposed || this.windowClosing) return;
    if (pinned) {
      const active = this.find(this.activeId);
      try {
        this.spawn(DESKTOP_HOME, { pinned: true });
      } catch {
        // A save holds new tabs back; the next visit home makes one.
      }
      if (active) this.activate(active.data.id);
    } else if (this.activeId === id) {
      const next = this.strip[place] ?? this.strip.at(-1) ?? this.home;
      if (next) this.activate(next.data.id);
      else this.broadcast();
    } else if (wasVisible) this.activate(this.activeId);
    else this.broadcast();
  }

  private async prepare({ view, ready }: DesktopTabEntry<View>, quitBy?: number): Promise<LeaveResult> {
    // A page that has not even asked for its state has nothing to save.
    return view.gone || view.crashed || !ready ? { ok: true } : this.leaves.prepare(view, quitBy);
  }

  private setClosing(entry: DesktopTabEntry<View>, closing: boolean) {
    entry.data.closing = closing;
    this.broadcast();
  }

  private markAllClosing() {
    for (const { data } of this.entries) data.closing = true;
    this.broadcast();
  }

  private resetClosing() {
    for (const { data } of this.entries) data.closing = false;
    this.broadcast();
  }

  /** Asks one tab after the other, and stops at the first that refuses. */
  private async firstRefusal(): Promise<{ id: number; reason: string } | null> {
    for (const entry of [...this.entries]) {
      const answer = await this.prepare(entry).catch(() => NOT_READY);
      if (!answer.ok) return { id: entry.data.id, reason: answer.reason };
    }
    return null;
  }

  private showRefusal({ id, reason }: { id: number; reason: string }) {
    this.activate(id);
    this.notice(reason);
  }

  private async finishCloseWindow(): Promise<boolean> {
    if (this.batchPreparing) return false;
    this.windowClosing = true;
    this.markAllClosing();
    const refusal = await this.firstRefusal();
    // A quit that began meanwhile takes over.
    if (this.quitting) return true;
    if (refusal) {
      this.windowClosing = false;
      this.resetClosing();
      this.showRefusal(refusal);
      return false;
    }
    for (const entry of [...this.entries]) {
      if (await this.leaves.closeContents(entry.view)) continue;
      if (this.quitting) return true;
      this.windowClosing = false;
      this.resetClosing();
      this.activate(entry.data.id);
      return false;
    }
    this.options.pane.close();
    return true;
  }

  private async quitWindow(): Promise<boolean> {
    this.windowClosing = true;
    this.quitting = true;
    this.markAllClosing();
    const entries = [...this.entries];
    const prepareBy = Date.now() + QUIT_PREPARE_MS;
    await Promise.allSettled(entries.map((entry) => this.prepare(entry, prepareBy)));
    const closeBy = Date.now() + QUIT_CLOSE_MS;
    await Promise.allSettled(entries.map((entry) => this.leaves.closeContents(entry.view, closeBy)));
    this.options.pane.close();
    return true;
  }

  private dispose() {
    if (this.disposed) return;
    this.disposed = true;
    const { entries } = this;
    this.entries = [];
    this.mounted.clear();
    for (const { view } of entries) if (!view.gone) view.leave("force");
    this.leaves.settleAll({ ok: false, reason: "Window closed" });
  }
}

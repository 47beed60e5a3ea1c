import { MAIN_CHANNELS, type MainEvent, type MainEvents } from "@contracts/channels";
import {
  DESKTOP_HOME,
  DESKTOP_TAB_LIMIT,
  type DesktopTabsState,
  desktopTabRoute,
  nextDesktopTabId,
} from "@contracts/tabs";
import type { KeyPress, PageView } from "../../ground";
import { TabClosing } from "./closing";
import { type OverlayState, RecordingOwner } from "./recording";
import { DesktopTabEntry, type TabView } from "./tab";
import { TabList } from "./tab-list";
import { type TabPane, TabStage } from "./tab-stage";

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

const BUSY = "Please wait for the current save to finish.";
const NO_TAB_ROUTE = "This page cannot be opened in an app tab";

/** The tabs of the main window: each a page view of its own, one of them on top. */
export class DesktopTabs<View extends TabView = PageView> {
  private readonly list = new TabList<View>();
  private readonly stage: TabStage<View>;
  private readonly closing: TabClosing<View>;
  private readonly recording = new RecordingOwner(
    (id) => !!this.list.find(id),
    () => this.broadcast(),
  );
  private restorePending = true;
  private recorderOpenPending = false;

  constructor(private readonly options: DesktopTabsOptions<View>) {
    const { pane } = options;
    this.stage = new TabStage(pane);
    this.closing = new TabClosing(this.list, {
      ask: (view, request) => options.emit(view, MAIN_CHANNELS.TABS_PREPARE_LEAVE, request),
      changed: () => this.broadcast(),
      activate: (id) => this.activate(id),
      notice: (message) => this.notice(message),
      close: () => pane.close(),
    });
    pane.onFullscreen(() => this.broadcast());
    pane.onCloseWanted(({ hold }) => {
      if (this.closing.holdWindow()) hold();
    });
    pane.onClosed(() => this.dispose());
  }

  get activeContents(): View | undefined {
    return this.stage.active?.view;
  }

  owns(view: { id: number }): boolean {
    return !!this.list.find(view.id);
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
      tabs: this.list.all.map(({ data }) => ({ ...data })),
      ownId,
      activeId: this.stage.active?.data.id ?? 0,
      fullscreen: this.options.pane.fullscreen,
      restore: false,
    };
  }

  /** The page's first words after each load. */
  ready(view: { id: number }): DesktopTabsState {
    const entry = this.list.find(view.id);
    if (!entry) throw new Error("Unknown app tab");
    entry.ready = true;
    const restore = entry.data.pinned && this.restorePending;
    if (restore) this.restorePending = false;
    return { ...this.state(view.id), restore };
  }

  /** The page has drawn its title bar, so it may come before the tab that covers it. */
  didPaint(view: { id: number }): void {
    const entry = this.list.find(view.id);
    if (!entry?.ready || entry.painted) return;
    entry.painted = true;
    this.options.onPainted?.();
    if (entry === this.stage.active) this.activate(entry.data.id, entry.focusTitlebar);
  }

  /** One event to every tab's page. */
  emit<Channel extends MainEvent>(channel: Channel, data?: MainEvents[Channel]): void {
    for (const { view } of this.list.all) this.options.emit(view, channel, data);
  }

  /** A short sentence for the person, in the page that they see. */
  notice(message: string): void {
    const entry = this.stage.visible ?? this.stage.active;
    if (entry?.ready) this.options.emit(entry.view, MAIN_CHANNELS.TABS_NOTICE, { message });
    else if (!this.options.pane.gone) this.options.showMessage(message);
  }

  // ---- Opening and showing

  createHome(): number {
    return this.list.home?.data.id ?? this.spawn(DESKTOP_HOME, { pinned: true });
  }

  /** The tab that now shows the route; a project is never open in two. */
  create(route: unknown, { background = false } = {}): number {
    this.failWhileBusy();
    const canonical = desktopTabRoute(route);
    if (!canonical) throw new Error(NO_TAB_ROUTE);
    const present = this.list.findProject(canonical);
    if (present) {
      this.activate(present.data.id);
      return present.data.id;
    }
    if (this.list.strip.length >= DESKTOP_TAB_LIMIT) {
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
    const entry = this.list.find(id);
    if (!entry || this.closing.isWindowClosing) return;
    entry.focusTitlebar ||= focusTitlebar;
    const visible = this.stage.show(entry);
    this.broadcast();
    if (focusTitlebar && visible.ready) this.options.emit(visible.view, MAIN_CHANNELS.TABS_FOCUS_TITLEBAR);
    if (visible !== entry) return;
    entry.focusTitlebar = false;
    this.options.onActivated(entry.view);
  }

  /** Steps over all tabs, the home view included. */
  cycle(direction: 1 | -1): void {
    const ids = this.list.all.map(({ data }) => data.id);
    const next = nextDesktopTabId(ids, this.stage.active?.data.id ?? 0, direction);
    if (next !== undefined) this.activate(next);
  }

  move(id: number, index: number): void {
    if (this.list.move(id, index)) this.broadcast();
  }

  /** The page tells its route and, when it has one, its title. */
  update(view: { id: number }, { route, title }: { route?: unknown; title?: unknown }): void {
    const canonical = desktopTabRoute(route);
    if (canonical && this.list.find(view.id)?.describe(canonical, title)) this.broadcast();
  }

  /** The tab that will show the route, decided before any page mounts an editor for its project. */
  navigate(view: { id: number }, route: unknown): number {
    const entry = this.list.find(view.id);
    const canonical = desktopTabRoute(route);
    if (!entry || !canonical) throw new Error(NO_TAB_ROUTE);
    this.failWhileBusy();
    if (entry.data.closing) throw new Error(BUSY);
    const landing = this.list.landing(canonical, entry, this.recording.state?.tabId === view.id);
    if (!landing) return this.create(canonical);
    if (landing === entry) this.update(view, { route: canonical });
    else this.activate(landing.data.id);
    return landing.data.id;
  }

  // ---- The recorder, whose bar belongs to the home view

  openRecorder(): number {
    // Whoever asks for the recorder does not want the last route back.
    this.restorePending = false;
    const id = this.createHome();
    this.recorderOpenPending = true;
    const { home } = this.list;
    if (home) this.options.emit(home.view, MAIN_CHANNELS.RECORDER_OPEN_REQUEST);
    return id;
  }

  takeRecorderRequest(view: { id: number }): boolean {
    if (!this.recorderOpenPending || this.list.home?.data.id !== view.id) return false;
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
    const owner = state && this.list.find(state.tabId);
    if (!state || !owner || owner.view.gone || state.phase === "finishing") return;
    const action = state.phase === "recording" ? "stop" : "discard";
    this.options.emit(owner.view, MAIN_CHANNELS.RECORDER_ACTION, { action });
  }

  // ---- Leaving

  answerLeave(view: { id: number }, requestId: string, result: unknown): void {
    this.closing.answer(view.id, requestId, result);
  }

  async close(id: number): Promise<void> {
    const entry = this.list.find(id);
    if (entry) await this.closing.close(entry);
  }

  async reloadActive(): Promise<void> {
    const { active } = this.stage;
    if (active) await this.closing.reload(active);
  }

  /** Asks every tab; true when all agreed. Nothing is closed. */
  prepareAll(): Promise<boolean> {
    return this.closing.prepareAll();
  }

  /** The window may be gone in a moment, unless a tab refuses. */
  get isClosing(): boolean {
    return this.closing.isWindowClosing;
  }

  /** A plain close may be refused by a tab; a quit is only announced to them. */
  closeWindow(quitting = false): Promise<boolean> {
    return this.closing.closeWindow(quitting);
  }

  // ---- Inner working

  private broadcast() {
    for (const { view, data } of this.list.all) {
      this.options.emit(view, MAIN_CHANNELS.TABS_CHANGED, this.state(data.id));
    }
  }

  private failWhileBusy() {
    if (this.closing.isBusy) throw new Error(BUSY);
  }

  private spawn(route: string, { pinned = false, background = false } = {}): number {
    this.failWhileBusy();
    const view = this.options.openView();
    const entry = new DesktopTabEntry(view, route, pinned, this.options.platform === "darwin");
    this.list.add(entry);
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
      const { active, visible } = this.stage;
      if (active !== entry || visible === entry || !visible) return;
      this.activate(visible.data.id);
      this.notice("This tab could not load. Please close it and try again.");
    }
  }

  private wire(entry: DesktopTabEntry<View>) {
    const { view } = entry;
    this.recording.follow(view);
    this.closing.follow(entry);
    view.mayGo = ({ address }) => this.isAppUrl(address);
    view.onRefused(({ address, redirect }) => {
      if (!redirect) this.options.openExternal(address);
    });
    view.onWantsPane((address) => {
      if (!this.isAppUrl(address)) return this.options.openExternal(address);
      const route = desktopTabRoute(new URL(address).hash.slice(1));
      if (route) this.tryCreate(route);
    });
    view.onProcessGone(({ reason }) => {
      if (reason !== "clean" && !this.closing.isWindowClosing) entry.revive();
    });
    view.onGone(() => this.remove(entry));
    view.onKey((press) => this.perform(press));
  }

  private perform({ key, shift }: KeyPress) {
    const { strip } = this.list;
    if (key === "t") this.tryCreate();
    else if (key === "w") this.close(this.stage.active?.data.id ?? 0);
    else if (key === "tab") this.cycle(shift ? -1 : 1);
    else {
      const tab = key === "9" ? strip.at(-1) : strip[Number(key) - 1];
      if (tab) this.activate(tab.data.id);
    }
  }

  /** The tab's page has gone. */
  private remove(entry: DesktopTabEntry<View>) {
    if (!this.owns(entry.view)) return;
    const wasVisible = entry === this.stage.visible;
    const next = this.list.remove(entry);
    this.stage.remove(entry);
    if (this.closing.isWindowClosing) return;
    const { active } = this.stage;
    if (entry.data.pinned) {
      try {
        this.spawn(DESKTOP_HOME, { pinned: true });
      } catch {
        // A save holds new tabs back; the next visit home makes one.
      }
      if (active) this.activate(active.data.id);
    } else if (!active && next) this.activate(next.data.id);
    else if (active && wasVisible) this.activate(active.data.id);
    else this.broadcast();
  }

  private dispose() {
    const entries = this.list.all;
    this.list.clear();
    this.stage.clear();
    this.closing.windowClosed();
    for (const { view } of entries) if (!view.gone) view.leave("force");
  }
}

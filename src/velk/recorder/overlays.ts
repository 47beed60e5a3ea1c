import {
  isRecorderOverlayAction,
  isRecorderSetupChoice,
  RECORDER_OVERLAY_RADIUS,
  RECORDER_OVERLAY_WIRE,
  RECORDER_SETUP_HEIGHT,
  RECORDER_SETUP_NOTE_HEIGHT,
  RECORDER_SETUP_PICKER_HEIGHT,
  RECORDER_SETUP_WIDTH,
  RECORDER_SHORTCUTS,
  type RecorderActionEvent,
  type RecorderOverlay,
  type RecorderOverlayKind,
  type RecorderSetup,
  recorderActionValue,
  recorderBarBounds,
  recorderMenuHeight,
} from "@contracts/recorder-overlay";
import type { Floating, Ground, PageView, Pane, Rect, ScreenFacts, Sender } from "../../ground";
import { primaryScreen, screenAround } from "../../ground";
import { BAR_SCRIPT, type OverlayMessage } from "../../preload/recorder/bar";
import { overlayHtml } from "./documents";
import { overlaps, RecorderSurroundings } from "./surroundings";
import { windowBounds } from "./windows";

type WindowKind = Exclude<RecorderOverlayKind, "none">;

interface OpenOverlay {
  window: Floating;
  kind: WindowKind;
  owner: PageView;
  state: RecorderOverlay;
  /** Where the set-up bar lay before something opened above it, and with that. */
  grown: { from: Rect; to: Rect } | null;
  /** What stands above the row of the set-up bar. */
  note: string;
  /** So many rows of choices, too. */
  menuRows: number;
  /** The screens have changed since it was placed. */
  isAstray?: boolean;
}

export interface OverlayHost {
  ground: Pick<Ground, "openFloating" | "screens" | "desk" | "filmsItself" | "fontCss">;
  mainWindow(): Pane | null;
  /** What the person has done there. */
  emit(page: PageView, event: RecorderActionEvent): void;
}

const COUNTDOWN = { width: 300, height: 260 };

/** A screen's number as it stands in the name of its source. */
const displayOf = (sourceId: string | null): string | undefined =>
  sourceId?.startsWith("screen:") ? sourceId.split(":")[1] : undefined;

/** The lower edge stays where it is, unless the window would leave the area. */
function grownUpward(bounds: Rect, height: number, area: Rect): Rect {
  const top = Math.min(bounds.y + bounds.height, area.y + area.height) - height;
  return { ...bounds, height, y: Math.round(Math.max(top, area.y)) };
}

function setupHeight(setup: RecorderSetup | undefined, note: string, menuRows: number): number {
  if (setup?.picking) return RECORDER_SETUP_PICKER_HEIGHT;
  return RECORDER_SETUP_HEIGHT + (note ? RECORDER_SETUP_NOTE_HEIGHT : 0) + recorderMenuHeight(menuRows);
}

function placementFor(
  kind: WindowKind,
  display: Rect,
  setup: RecorderSetup | undefined,
  note: string,
  menuRows: number,
): Rect {
  if (kind === "countdown") {
    const middle = (start: number, whole: number, part: number) => Math.round(start + (whole - part) / 2);
    return {
      x: middle(display.x, display.width, COUNTDOWN.width),
      y: middle(display.y, display.height, COUNTDOWN.height),
      ...COUNTDOWN,
    };
  }
  if (kind === "bar") return recorderBarBounds(display);
  const bar = recorderBarBounds(display, { width: RECORDER_SETUP_WIDTH, height: RECORDER_SETUP_HEIGHT });
  return grownUpward(bar, setupHeight(setup, note, menuRows), display);
}

/** How often to look whether the person's screens are still the same. */
const SCREENS_MS = 1000;

/** What floats over the recorded screen: one window at a time, for one page at a time. */
export class RecorderOverlays {
  private overlay: OpenOverlay | null = null;
  /** The page for which the application's window is hidden. */
  private hiddenFor: PageView | null = null;
  private key: { accelerator: string; owner: PageView } | null = null;
  /** Where the recorded window was seen last. */
  private seen: { sourceId: string; bounds: Rect } | null = null;
  private ended = false;
  private last: Promise<unknown> = Promise.resolve();
  readonly surroundings: RecorderSurroundings;

  constructor(private readonly host: OverlayHost) {
    const { ground } = host;
    this.surroundings = new RecorderSurroundings({
      ground,
      emit: (owner, event) => this.emit(owner, event),
      still: (display) => {
        const look = () => ground.screens.thumbnail(display, Number.POSITIVE_INFINITY);
        return this.overlay ? this.overlay.window.without(look) : look();
      },
    });
  }

  /** Answers what is on the screen afterwards, which is another page's when that one holds it. */
  applyOverlay(state: RecorderOverlay, owner: PageView): Promise<RecorderOverlayKind> {
    return this.inTurn(() => this.apply(state, owner));
  }

  /** Answers whether the page's set-up bar is there to show it. */
  showMicrophoneLevel(level: number, owner: PageView): boolean {
    const { overlay } = this;
    if (overlay?.kind !== "setup" || overlay.owner !== owner || overlay.window.gone) return false;
    overlay.window.view.tell(RECORDER_OVERLAY_WIRE.level, level);
    return true;
  }

  /** The key that starts and stops from anywhere; null when another page or other programs have them all. */
  armShortcut(owner: PageView): Promise<string | null> {
    return this.inTurn(async () => {
      if (this.ended || (this.key && this.key.owner !== owner && !this.key.owner.gone)) return null;
      if (this.key?.owner === owner) return this.key.accelerator;
      this.disarmShortcut();
      for (const accelerator of RECORDER_SHORTCUTS) {
        if (await this.host.ground.desk.holdKey(accelerator, () => this.emit(owner, { action: "toggle" }))) {
          this.key = { accelerator, owner };
          return accelerator;
        }
      }
      return null;
    });
  }

  disarmShortcut(owner?: PageView): void {
    if (!this.key || (owner && this.key.owner !== owner)) return;
    this.host.ground.desk.dropKey(this.key.accelerator);
    this.key = null;
  }

  /** Everything that belongs to a page which has gone. */
  releaseOverlays(owner: PageView): void {
    void this.inTurn(async () => {
      if (this.overlay?.owner === owner) await this.close();
      await this.surroundings.clear(owner);
      this.restoreApp(owner);
      this.disarmShortcut(owner);
    });
  }

  /** The application ends: what its pages still ask for comes too late. */
  end(): void {
    this.ended = true;
    void this.close();
    void this.surroundings.clear();
    this.disarmShortcut();
  }

  /** A press in the window over the screen. */
  hear(message: unknown, from: Sender): void {
    const { overlay } = this;
    if (!overlay || overlay.window.gone || from.view !== overlay.window.view || !from.mainFrame) return;
    const { action, value } = (message ?? {}) as { action?: unknown; value?: unknown };
    // The key, the area and the camera's bubble speak for themselves.
    if (!isRecorderOverlayAction(action) || ["toggle", "area", "bubble"].includes(action)) return;
    const isChoice = isRecorderSetupChoice(action);
    const isSetup = isChoice || action === "record" || action === "close";
    if (isSetup !== (overlay.kind === "setup")) return;
    const text = recorderActionValue(value);
    if (isChoice && !text) return;
    this.emit(overlay.owner, isChoice ? { action, value: text! } : { action });
  }

  /** The person opens one of the lists of the set-up bar, which makes room for it, or closes it. */
  makeRoom(rows: unknown, from: Sender): void {
    const { overlay } = this;
    if (overlay?.kind !== "setup" || from.view !== overlay.window.view || !from.mainFrame) return;
    overlay.menuRows = typeof rows === "number" && rows > 0 ? rows : 0;
    void this.inTurn(async () => {
      const screens = await this.host.ground.screens.all();
      if (this.overlay !== overlay || overlay.window.gone) return;
      this.fitSetup(overlay, setupHeight(overlay.state.setup, overlay.note, overlay.menuRows), screens);
    });
  }

  private emit(owner: PageView, event: RecorderActionEvent) {
    if (owner.gone) this.releaseOverlays(owner);
    else this.host.emit(owner, event);
  }

  private async apply(state: RecorderOverlay, owner: PageView): Promise<RecorderOverlayKind> {
    const { kind } = state;
    const foreign = this.overlay && this.overlay.owner !== owner && !this.overlay.window.gone;
    if (this.ended) return "none";
    if (kind === "none") {
      if (foreign) return this.overlay!.kind;
      await this.close();
      await this.surroundings.clear(owner);
      this.restoreApp(owner);
      return "none";
    }
    // Nobody's set-up takes the place of another page's recording.
    if (kind === "setup" && foreign && this.overlay!.kind !== "setup") return this.overlay!.kind;
    // After a question about missing sound the window is back, over the screen that is recorded next.
    if (kind === "setup" || kind === "countdown") this.hideApp(owner, kind === "countdown");

    const screens = await this.host.ground.screens.all();
    const window = await this.placeOfWindow(state.sourceId);
    const recorded = window
      ? screenAround(screens, window)
      : (screens.find(({ id }) => id === displayOf(state.sourceId)) ?? primaryScreen(screens));
    // The bar comes first; but what would be in the film has to go before it begins.
    const showAround = () => this.surroundings.show({ state, owner, display: recorded, screens, window });
    if (kind !== "setup") await showAround();
    const display = this.displayFor(state, recorded, screens, window);
    if (!display) {
      await this.close();
      if (kind === "setup") await showAround();
      return kind;
    }
    const leavesScreen =
      state.setup?.mode === "video" && !this.displayFor({ ...state, kind: "bar" }, recorded, screens, window);
    // Once the recording runs, nothing on the screen can say it.
    const howToStop = leavesScreen ? `${this.keyName()} stops the recording.` : "";
    const note = (kind === "setup" && (state.setup?.microphoneProblem || howToStop)) || "";
    const { overlay } = this;
    const isHere = overlay && !overlay.window.gone && overlay.kind === kind && overlay.owner === owner;
    const menuRows = isHere ? overlay.menuRows : 0;
    const place = placementFor(kind, display.bounds, state.setup, note, menuRows);
    if (isHere) {
      if (overlay.isAstray) {
        overlay.isAstray = false;
        overlay.grown = null;
        overlay.window.setBounds(place);
      } else if (kind === "setup") this.fitSetup(overlay, place.height, screens);
      else if (overlay.window.bounds.x !== place.x || overlay.window.bounds.y !== place.y) {
        overlay.window.setBounds(place);
      }
    } else {
      await this.close();
      this.show(kind, place, owner, state, note);
      if (kind === "setup") this.followScreens(this.overlay!, screens);
    }
    this.overlay!.note = note;
    this.push(state);
    if (kind === "setup") await showAround();
    // Whoever counts waits until the numbers can be seen.
    if (kind === "countdown") await this.overlay?.window.whenShown();
    return kind;
  }

  /** A minimised window comes back to where it was. */
  private async placeOfWindow(sourceId: string | null): Promise<Rect | null> {
    const bounds = await windowBounds(this.host.ground.screens, sourceId);
    if (bounds) this.seen = { sourceId: sourceId!, bounds };
    return this.seen?.sourceId === sourceId ? this.seen.bounds : null;
  }

  /**
   * Null where the window would be in the film: it goes to another display, or leaves the only one to the recording,
   * which a key then ends.
   */
  private displayFor(
    { kind, count, paused, setup, area }: RecorderOverlay,
    recorded: ScreenFacts,
    screens: readonly ScreenFacts[],
    window: Rect | null,
  ): ScreenFacts | null {
    if (!this.host.ground.filmsItself) return recorded;
    if (kind === "countdown") return count > 0 ? recorded : null;
    if (setup?.mode === "image" && setup.busy) return null;
    if (kind !== "bar" || paused) return recorded;
    const { x, y } = recorded.bounds;
    const filmed = window ?? (area ? { ...area, x: x + area.x, y: y + area.y } : recorded.bounds);
    if (!overlaps(recorderBarBounds(recorded.bounds), filmed)) return recorded;
    const other = screens.find(({ id }) => id !== recorded.id);
    return other ?? (this.key ? null : recorded);
  }

  private show(kind: WindowKind, bounds: Rect, owner: PageView, state: RecorderOverlay, note: string) {
    const window = this.host.ground.openFloating({
      document: overlayHtml(kind, this.host.ground.fontCss()),
      bridgeScript: BAR_SCRIPT,
      bounds,
      radius: RECORDER_OVERLAY_RADIUS,
      passClicks: kind === "countdown",
      takesKeys: kind === "setup",
    });
    const overlay: OpenOverlay = { window, kind, owner, state, note, menuRows: 0, grown: null };
    this.overlay = overlay;
    // Its document hears nothing before it has loaded.
    window.view.onLoaded(() => this.overlay === overlay && this.push(overlay.state));
  }

  /** Nobody could press a bar beyond the edge of a screen that became smaller or was unplugged. */
  private followScreens(overlay: OpenOverlay, screens: readonly ScreenFacts[]) {
    const describe = (all: readonly ScreenFacts[]) =>
      JSON.stringify(all.map(({ id, bounds }) => [id, bounds]));
    let known = describe(screens);
    const look = setInterval(async () => {
      if (this.overlay !== overlay || overlay.window.gone) return clearInterval(look);
      const now = await this.host.ground.screens.all().then(describe, () => known);
      if (now === known) return;
      known = now;
      await this.inTurn(async () => {
        if (this.overlay !== overlay || overlay.window.gone) return;
        overlay.isAstray = true;
        await this.apply(overlay.state, overlay.owner);
      }).catch(() => {});
    }, SCREENS_MS);
    look.unref();
  }

  private fitSetup(overlay: OpenOverlay, height: number, screens: readonly ScreenFacts[]) {
    const { window, grown } = overlay;
    const { bounds } = window;
    if (bounds.height === height) return;
    // People may have moved it since it grew.
    const from = grown
      ? { ...grown.from, x: grown.from.x + bounds.x - grown.to.x, y: grown.from.y + bounds.y - grown.to.y }
      : bounds;
    const isBack = from.height === height;
    const to = isBack ? from : grownUpward(from, height, screenAround(screens, bounds).bounds);
    overlay.grown = isBack || height === RECORDER_SETUP_HEIGHT ? null : { from, to };
    window.setBounds(to);
  }

  /** The key that starts and stops, as it is written. */
  private keyName(): string | undefined {
    return this.key?.accelerator.replace("CommandOrControl", "Ctrl").replaceAll("+", " + ");
  }

  private push(state: RecorderOverlay) {
    const { overlay } = this;
    if (!overlay) return;
    overlay.state = state;
    const { count, elapsedMs, paused, setup } = state;
    const { filmsItself } = this.host.ground;
    const endsByKey = filmsItself && overlay.kind === "countdown" && this.keyName();
    const coversWindows = filmsItself && overlay.kind === "setup";
    const message: OverlayMessage = {
      kind: overlay.kind,
      count,
      elapsedMs,
      paused: paused === true,
      setup: setup ?? null,
      note: overlay.note,
      hint: endsByKey
        ? `${endsByKey} stops the recording`
        : coversWindows
          ? "What lies over a window is in the picture, too."
          : "",
    };
    overlay.window.view.tell(RECORDER_OVERLAY_WIRE.state, message);
  }

  private async close() {
    const { overlay } = this;
    this.overlay = null;
    await overlay?.window.close();
  }

  private hideApp(owner: PageView, isFilmed: boolean) {
    const window = this.host.mainWindow();
    if (!window || window.gone) return;
    // Who has hidden the window wants it hidden afterwards, too.
    if (!this.hiddenFor && !window.visible) return;
    // Whoever has brought it forward meanwhile may look at it until the film begins.
    if (window.visible && (isFilmed || !this.hiddenFor)) window.hide();
    this.hiddenFor = owner;
  }

  private restoreApp(owner: PageView) {
    if (this.hiddenFor !== owner) return;
    this.hiddenFor = null;
    const window = this.host.mainWindow();
    if (this.ended || !window || window.gone) return;
    window.show();
    window.focus();
  }

  private inTurn<T>(step: () => Promise<T>): Promise<T> {
    const done = this.last.then(step);
    this.last = done.catch(() => {});
    return done;
  }
}

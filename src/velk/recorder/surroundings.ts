import {
  areaScreen,
  clampRecorderArea,
  parseAreaPresetAction,
  parseRecorderArea,
  type RecorderArea,
  recorderAreaValue,
} from "@contracts/recorder";
import {
  RECORDER_AREA_WIRE,
  RECORDER_BUBBLE_SIZE,
  RECORDER_BUBBLE_WIRE,
  RECORDER_SETUP_HEIGHT,
  RECORDER_SETUP_WIDTH,
  type RecorderActionEvent,
  type RecorderOverlay,
  recorderActionValue,
  recorderBarBounds,
  recorderBubbleBounds,
  recorderBubbleCorner,
} from "@contracts/recorder-overlay";
import type { Floating, Ground, PageView, Rect, ScreenFacts, Sender } from "../../ground";
import { screenAround } from "../../ground";
import { AREA_SCRIPT, type AreaView } from "../../preload/recorder/area";
import { BUBBLE_SCRIPT } from "../../preload/recorder/bubble";
import { areaHtml, bubbleHtml, outlineHtml } from "./documents";
import { followWindow, raiseWindow, windowNumber } from "./windows";

/** The largest picture of a film, and of a screenshot. */
const VIDEO_LIMIT = { width: 3840, height: 2160 };
const STILL_LIMIT = { width: 7680, height: 4320 };
/** Beside the recorded pixels, never on them. */
const OUTLINE_WIDTH = 2;
const BUBBLE_GAP = 12;
/** Of the small windows: the list of screens opens over the camera's picture, and that stands on the chosen area. */
const [SURROUNDS, UNDER_BARS] = [-2, -1];
/** Beside all displays. */
const OUTSIDE = -20_000;

function areaPixelScale({ scale, bounds }: ScreenFacts, mode: "video" | "image"): number {
  const limit = mode === "image" ? STILL_LIMIT : VIDEO_LIMIT;
  return Math.min(scale, limit.width / Math.max(1, bounds.width), limit.height / Math.max(1, bounds.height));
}

export interface Shown {
  state: RecorderOverlay;
  owner: PageView;
  /** The display that is recorded. */
  display: ScreenFacts;
  screens: readonly ScreenFacts[];
  /** Where the recorded window is, or was when it could be seen. */
  window: Rect | null;
}

export interface SurroundingsHost {
  ground: Pick<Ground, "openFloating" | "screens" | "filmsItself" | "fontCss">;
  emit(owner: PageView, event: RecorderActionEvent): void;
  /** What the display shows without the set-up bar. */
  still(display: ScreenFacts): Promise<Uint8Array | null>;
}

export const overlaps = (a: Rect, b: Rect) =>
  a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height;

/** The corner in which a bubble stands that nobody has moved. */
function cornerForBubble({ bounds }: ScreenFacts): Rect {
  const size = { width: RECORDER_BUBBLE_SIZE, height: RECORDER_BUBBLE_SIZE };
  const corner = { ...recorderBubbleBounds(bounds), ...size };
  const bar = recorderBarBounds(bounds, { width: RECORDER_SETUP_WIDTH, height: RECORDER_SETUP_HEIGHT });
  // On a small display the bar reaches into the corner.
  return overlaps(corner, bar) ? { ...corner, y: bar.y - BUBBLE_GAP - size.height } : corner;
}

/** What stands around a recording besides its bar: the chosen area, an outline, and the person's own picture. */
export class RecorderSurroundings {
  private area: { window: Floating; owner: PageView; place: string; view: AreaView } | null = null;
  private outline: { window: Floating; owner: PageView; look: string; unfollow?: () => void } | null = null;
  /** The window that was brought to the front last. */
  private raised: string | null = null;
  private bubble: { window: Floating; owner: PageView; camera: string; label: string } | null = null;
  /** Where the bubble was left; it comes back there. */
  private placed: Rect | null = null;

  constructor(private readonly host: SurroundingsHost) {}

  async show(shown: Shown): Promise<void> {
    const { state, owner } = shown;
    const isOpen = state.kind === "setup" && !state.setup?.busy;
    if (isOpen && state.area) {
      await this.clearOutline(owner);
      await this.setArea(shown, state.area);
    } else {
      await this.clearArea(owner);
      await this.setOutline(shown, isOpen);
    }
    await this.setBubble(shown, isOpen);
  }

  async clear(owner?: PageView): Promise<void> {
    await Promise.all([this.clearArea(owner), this.clearOutline(owner), this.clearBubble(owner)]);
  }

  /** A change that the person makes on the display itself. */
  hear(message: unknown, from: Sender): void {
    const { area } = this;
    if (!area || area.window.gone || from.view !== area.window.view || !from.mainFrame) return;
    const { close, preset, area: next } = (message ?? {}) as Record<string, unknown>;
    const chosen = recorderActionValue(preset);
    const wanted = parseRecorderArea(recorderActionValue(next));
    const tell = (event: RecorderActionEvent) => this.host.emit(area.owner, event);
    if (close === true) tell({ action: "close" });
    else if (chosen) {
      if (parseAreaPresetAction(chosen)) tell({ action: "preset", value: chosen });
    } else if (wanted) {
      tell({ action: "area", value: recorderAreaValue(clampRecorderArea(wanted, area.view.screen)) });
    }
  }

  private async setArea({ state, owner, display }: Shown, area: RecorderArea) {
    const screen = areaScreen(display.bounds, display.scale);
    const view: AreaView = {
      screen,
      area: clampRecorderArea(area, screen),
      pixelScale: areaPixelScale(display, state.setup?.mode ?? "video"),
      presets: state.setup?.areaPresets ?? [],
      safeTop: 0,
    };
    // A display that becomes smaller gets another window, with a picture of what lies there now.
    const place = JSON.stringify([state.sourceId, display.bounds]);
    const present = this.area;
    if (present && !present.window.gone && present.owner === owner && present.place === place) {
      present.view = view;
      present.window.view.tell(RECORDER_AREA_WIRE.state, view);
      return;
    }
    await this.clearArea();
    const picture = await this.host.still(display).catch(() => null);
    const still = picture && `data:image/png;base64,${Buffer.from(picture).toString("base64")}`;
    const window = this.host.ground.openFloating({
      document: areaHtml(still, this.host.ground.fontCss()),
      bridgeScript: AREA_SCRIPT,
      bounds: display.bounds,
      level: SURROUNDS,
      takesKeys: true,
    });
    const opened = { window, owner, place, view };
    this.area = opened;
    window.view.onLoaded(() => window.view.tell(RECORDER_AREA_WIRE.state, opened.view));
  }

  private async clearArea(owner?: PageView) {
    const { area } = this;
    if (!area || (owner && area.owner !== owner)) return;
    this.area = null;
    await area.window.close();
  }

  private async setOutline({ state, owner, display, window: recorded }: Shown, isOpen: boolean) {
    const { sourceId } = state;
    if (windowNumber(sourceId)) return this.setWindowOutline(sourceId!, owner, recorded, isOpen);
    this.raised = null;
    const around = state.area && clampRecorderArea(state.area, areaScreen(display.bounds, display.scale));
    // Around a whole display there is no room that isn't in the film.
    if (!state.sourceId || (!around && !isOpen && this.host.ground.filmsItself)) {
      return this.clearOutline(owner);
    }
    const { x, y } = display.bounds;
    const bounds = around
      ? {
          x: x + around.x - OUTLINE_WIDTH,
          y: y + around.y - OUTLINE_WIDTH,
          width: around.width + 2 * OUTLINE_WIDTH,
          height: around.height + 2 * OUTLINE_WIDTH,
        }
      : display.bounds;
    const tone = state.kind === "setup" ? "setup" : "live";
    const look = JSON.stringify([tone, bounds]);
    if (this.outline?.look === look && this.outline.owner === owner && !this.outline.window.gone) return;
    await this.clearOutline();
    const window = this.host.ground.openFloating({
      document: outlineHtml(tone),
      bridgeScript: "() => {}",
      bounds,
      hollow: OUTLINE_WIDTH,
      level: SURROUNDS,
      passClicks: true,
    });
    this.outline = { window, owner, look };
  }

  /** The chosen window comes to the front, so that one sees what will be recorded, with a frame that goes with it. */
  private async setWindowOutline(sourceId: string, owner: PageView, seen: Rect | null, isOpen: boolean) {
    const { screens, filmsItself } = this.host.ground;
    // A window that moves would take the frame into its film.
    if (!isOpen && filmsItself) {
      this.raised = null;
      return this.clearOutline(owner);
    }
    const look = `${isOpen} ${sourceId}`;
    if (this.outline?.look === look && this.outline.owner === owner && !this.outline.window.gone) return;
    await this.clearOutline();
    const isNew = this.raised !== sourceId;
    this.raised = sourceId;
    const bounds = isNew ? await raiseWindow(screens, sourceId) : seen;
    if (!bounds) return;
    const around = ({ x, y, width, height }: Rect): Rect => ({
      x: x - OUTLINE_WIDTH,
      y: y - OUTLINE_WIDTH,
      width: width + 2 * OUTLINE_WIDTH,
      height: height + 2 * OUTLINE_WIDTH,
    });
    const window = this.host.ground.openFloating({
      document: outlineHtml(isOpen ? "setup" : "live"),
      bridgeScript: "() => {}",
      bounds: around(bounds),
      hollow: OUTLINE_WIDTH,
      level: SURROUNDS,
      passClicks: true,
    });
    const unfollow = followWindow(screens, sourceId, (now) => {
      if (now === "closed") void this.clearOutline(owner);
      else window.setBounds(around(now ?? { ...bounds, x: OUTSIDE }));
    });
    this.outline = { window, owner, look, unfollow };
  }

  private async clearOutline(owner?: PageView) {
    const { outline } = this;
    if (!outline || (owner && outline.owner !== owner)) return;
    this.outline = null;
    outline.unfollow?.();
    await outline.window.close();
  }

  /** On the recorded display. */
  private placeOfBubble({ display, screens }: Shown): Rect {
    const { placed } = this;
    return placed && screenAround(screens, placed).id === display.id ? placed : cornerForBubble(display);
  }

  /** Where the bubble stands aside when it would be in the film: on another display, or nowhere. */
  private placeAside({ state, display, screens, window }: Shown, own: Rect): Rect | null {
    const { x, y } = display.bounds;
    const recorded =
      window ?? (state.area ? { ...state.area, x: x + state.area.x, y: y + state.area.y } : display.bounds);
    if (!overlaps(own, recorded)) return own;
    const other = screens.find(({ id }) => id !== display.id);
    return other ? cornerForBubble(other) : null;
  }

  private async setBubble(shown: Shown, isOpen: boolean) {
    const { state, owner, screens } = shown;
    const { camera, cameraLabel: label = "" } = state;
    const own = this.placeOfBubble(shown);
    const bounds = isOpen || !this.host.ground.filmsItself ? own : this.placeAside(shown, own);
    if (!camera || !bounds) return this.clearBubble(owner);
    const report = ({ bounds }: Pick<Floating, "bounds">) =>
      this.host.emit(owner, {
        action: "bubble",
        value: recorderBubbleCorner(bounds, screenAround(screens, bounds).bounds),
      });
    const present = this.bubble;
    if (present && !present.window.gone && present.owner === owner) {
      if (present.window.bounds.x !== bounds.x || present.window.bounds.y !== bounds.y) {
        present.window.setBounds(bounds);
        // The film has the camera where the person last saw it, not where it went to make room for the film.
        if (bounds === own) report({ bounds });
      }
      if (present.camera !== camera || present.label !== label) {
        Object.assign(present, { camera, label });
        present.window.view.tell(RECORDER_BUBBLE_WIRE.state, { deviceId: camera, label });
      }
      return;
    }
    await this.clearBubble();
    const window = this.host.ground.openFloating({
      document: bubbleHtml(this.host.ground.fontCss()),
      bridgeScript: BUBBLE_SCRIPT,
      bounds,
      radius: RECORDER_BUBBLE_SIZE / 2,
      level: UNDER_BARS,
      camera: true,
    });
    const opened = { window, owner, camera, label };
    this.bubble = opened;
    window.view.onLoaded(() =>
      window.view.tell(RECORDER_BUBBLE_WIRE.state, { deviceId: opened.camera, label: opened.label }),
    );
    // The page keeps the corner of last time, which may not be where the bubble is now.
    if (bounds === own) report(window);
    window.onMoved(() => {
      this.placed = window.bounds;
      report(window);
    });
  }

  private async clearBubble(owner?: PageView) {
    const { bubble } = this;
    if (!bubble || (owner && bubble.owner !== owner)) return;
    this.bubble = null;
    await bubble.window.close();
  }
}

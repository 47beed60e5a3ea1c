// What the recorder's page, the desktop process and the recorder's own windows tell each other.
import {
  areaPresetLabel,
  parseRecorderArea,
  RECORDER_AREA_PRESET_LIMIT,
  type RecorderArea,
  recorderAreaValue,
} from "./recorder";
import type { RecordingPhase } from "./tabs";

export const SETUP_OPTION_LIMIT = 60;
export const SETUP_TEXT_LIMIT = 200;
export const SETUP_THUMBNAIL_LIMIT = 24;
export const SETUP_IMAGE_CHARS = 600_000;
export const SETUP_ICON_CHARS = 60_000;

export const RECORDER_BAR_WIDTH = 284;
export const RECORDER_BAR_HEIGHT = 48;
export const RECORDER_BAR_MARGIN = 28;
export const RECORDER_SETUP_WIDTH = 920;
export const RECORDER_SETUP_HEIGHT = 56;
export const RECORDER_SETUP_NOTE_HEIGHT = 32;
export const RECORDER_SETUP_PICKER_HEIGHT = 452;
export const RECORDER_OVERLAY_RADIUS = 16;
/** A list above the row of the set-up bar has so many choices beside each other, and shows so many rows of them. */
export const RECORDER_MENU_COLUMNS = 4;
const MOST_MENU_ROWS = 4;
export const recorderMenuHeight = (rows: number): number =>
  rows > 0 ? 46 + 40 * Math.min(rows, MOST_MENU_ROWS) : 0;
export const RECORDER_BUBBLE_SIZE = 200;
export const RECORDER_BUBBLE_INSET = 12;
export const RECORDER_BUBBLE_MARGIN = 32;

/** Keys that start and stop a recording from anywhere: the first that the system grants is used. */
export const RECORDER_SHORTCUTS = [
  "CommandOrControl+Shift+9",
  "CommandOrControl+Shift+8",
  "CommandOrControl+Alt+R",
] as const;

/** Direct messages between the desktop process and the recorder's own windows. */
export const RECORDER_OVERLAY_WIRE = {
  state: "velk:recorder-overlay-state",
  /** The microphone's, between 0 and 1. */
  level: "velk:recorder-overlay-level",
  action: "velk:recorder-overlay-action",
  /** How many rows of choices stand open above the set-up bar. */
  menu: "velk:recorder-overlay-menu",
} as const;
export const RECORDER_AREA_WIRE = {
  state: "velk:recorder-area-state",
  action: "velk:recorder-area-action",
} as const;
export const RECORDER_BUBBLE_WIRE = { state: "velk:recorder-bubble-state" } as const;

const SETUP_CHOICES = [
  "source",
  "microphone",
  "microphone-test",
  "target",
  "picker",
  "mode",
  "area",
  "preset",
  "camera",
  "bubble",
] as const;
const OVERLAY_ACTIONS = [
  "stop",
  "pause",
  "resume",
  "discard",
  "toggle",
  "record",
  "close",
  ...SETUP_CHOICES,
] as const;

export type RecorderSetupChoice = (typeof SETUP_CHOICES)[number];
export type RecorderOverlayAction = (typeof OVERLAY_ACTIONS)[number];
export type BubbleCorner = "top-left" | "top-right" | "bottom-left" | "bottom-right";

export const isRecorderSetupChoice = (value: unknown): value is RecorderSetupChoice =>
  (SETUP_CHOICES as readonly unknown[]).includes(value);
export const isRecorderOverlayAction = (value: unknown): value is RecorderOverlayAction =>
  (OVERLAY_ACTIONS as readonly unknown[]).includes(value);

export interface RecorderActionEvent {
  action: RecorderOverlayAction;
  value?: string;
}

/** One choice of a list in the set-up bar. */
export interface SetupOption {
  value: string;
  label: string;
  kind?: "screen" | "window" | "area";
  thumbnail?: string;
  icon?: string;
}

/** The size and place of an area that a person keeps; `value` is the area as text. */
export interface AreaPreset {
  value: string;
  label: string;
}

/** What the set-up bar shows. */
export interface RecorderSetup {
  sources: SetupOption[];
  sourceId: string;
  microphone: boolean;
  microphones: SetupOption[];
  /** "off", "on" for the default microphone, or a device. */
  microphoneInput: string;
  /** The microphone that the person tries out; empty when they don't. */
  listeningTo: string;
  /** Why it can't be tried out. */
  microphoneProblem: string;
  cameras?: SetupOption[];
  cameraInput?: string;
  targets: SetupOption[];
  target: string;
  mode: "video" | "image";
  busy: boolean;
  shortcut: string | null;
  picking: boolean;
  areaPresets?: AreaPreset[];
}

export type RecorderPhase = "idle" | RecordingPhase;
export type RecorderOverlayKind = "none" | "setup" | "countdown" | "bar";

/** What the recorder's page wants to be seen on the screen. */
export interface RecorderOverlay {
  kind: RecorderOverlayKind;
  sourceId: string | null;
  count: number;
  elapsedMs: number;
  paused?: true;
  phase?: RecorderPhase;
  setup?: RecorderSetup;
  area?: RecorderArea;
  camera?: string;
  cameraLabel?: string;
}

export const isRecorderCameraId = (value: unknown): value is string =>
  typeof value === "string" && /^[A-Za-z0-9_+/=.:-]{1,200}$/.test(value);

export const setupText = (value: unknown): string =>
  typeof value === "string" ? value.slice(0, SETUP_TEXT_LIMIT) : "";

export const setupImage = (value: unknown, limit: number): string | undefined =>
  typeof value === "string" &&
  value.length <= limit &&
  /^data:image\/(png|jpeg);base64,[A-Za-z0-9+/]+={0,2}$/.test(value)
    ? value
    : undefined;

export const recorderActionValue = (value: unknown): string | undefined =>
  typeof value === "string" && value.length >= 1 && value.length <= SETUP_TEXT_LIMIT ? value : undefined;

const fieldsOf = (value: unknown): Record<string, unknown> =>
  value && typeof value === "object" ? (value as Record<string, unknown>) : {};

export function setupOptions(value: unknown): SetupOption[] {
  if (!Array.isArray(value)) return [];
  const options: SetupOption[] = [];
  let thumbnails = 0;
  for (const entry of value.slice(0, SETUP_OPTION_LIMIT).map(fieldsOf)) {
    const text = setupText(entry.value);
    if (!text) continue;
    const option: SetupOption = { value: text, label: setupText(entry.label) || text };
    if (entry.kind === "screen" || entry.kind === "window" || entry.kind === "area") option.kind = entry.kind;
    const thumbnail =
      thumbnails < SETUP_THUMBNAIL_LIMIT ? setupImage(entry.thumbnail, SETUP_IMAGE_CHARS) : undefined;
    if (thumbnail) {
      option.thumbnail = thumbnail;
      thumbnails++;
    }
    const icon = setupImage(entry.icon, SETUP_ICON_CHARS);
    if (icon) option.icon = icon;
    options.push(option);
  }
  return options;
}

/** The presets that can be used; of one size only the first. */
export function cleanAreaPresets(value: unknown): AreaPreset[] {
  if (!Array.isArray(value)) return [];
  const presets = new Map<string, AreaPreset>();
  for (const entry of value.slice(0, SETUP_OPTION_LIMIT).map(fieldsOf)) {
    const area = parseRecorderArea(entry.value);
    const label = area && areaPresetLabel(area);
    if (!label || presets.has(label)) continue;
    presets.set(label, { value: recorderAreaValue(area), label });
    if (presets.size === RECORDER_AREA_PRESET_LIMIT) break;
  }
  return [...presets.values()];
}

export function cleanRecorderSetup(value: unknown): RecorderSetup | null {
  if (!value || typeof value !== "object") return null;
  const setup = value as Record<string, unknown>;
  return {
    sources: setupOptions(setup.sources),
    sourceId: setupText(setup.sourceId),
    microphone: setup.microphone === true,
    microphones: setupOptions(setup.microphones),
    microphoneInput: setupText(setup.microphoneInput),
    listeningTo: setupText(setup.listeningTo),
    microphoneProblem: setupText(setup.microphoneProblem),
    ...(Array.isArray(setup.cameras) && {
      cameras: setupOptions(setup.cameras),
      cameraInput: setupText(setup.cameraInput) || "off",
    }),
    targets: setupOptions(setup.targets),
    target: setupText(setup.target),
    mode: setup.mode === "image" ? "image" : "video",
    busy: setup.busy === true,
    shortcut: setupText(setup.shortcut) || null,
    picking: setup.picking === true,
    ...(Array.isArray(setup.areaPresets) && { areaPresets: cleanAreaPresets(setup.areaPresets) }),
  };
}

/** Where a bar lies: centred, just above the lower edge of its display. */
export function recorderBarBounds(
  display: RecorderArea,
  bar = { width: RECORDER_BAR_WIDTH, height: RECORDER_BAR_HEIGHT },
): RecorderArea {
  const width = Math.min(bar.width, Math.max(1, display.width));
  const height = Math.min(bar.height, Math.max(1, display.height));
  const top = display.y + display.height - height - RECORDER_BAR_MARGIN;
  return {
    x: Math.round(display.x + (display.width - width) / 2),
    y: Math.round(Math.max(top, display.y)),
    width,
    height,
  };
}

/** Where the camera's bubble first lies: in the lower left corner of the work area. */
export function recorderBubbleBounds(workArea: RecorderArea): RecorderArea {
  const side = RECORDER_BUBBLE_SIZE + 2 * RECORDER_BUBBLE_INSET;
  const margin = RECORDER_BUBBLE_MARGIN - RECORDER_BUBBLE_INSET;
  return {
    x: Math.round(workArea.x + Math.min(margin, Math.max(0, workArea.width - side))),
    y: Math.round(workArea.y + Math.max(0, workArea.height - side - margin)),
    width: side,
    height: side,
  };
}

export function recorderBubbleCorner(bubble: RecorderArea, screen: RecorderArea): BubbleCorner {
  const left = bubble.x + bubble.width / 2 < screen.x + screen.width / 2;
  const top = bubble.y + bubble.height / 2 < screen.y + screen.height / 2;
  return `${top ? "top" : "bottom"}-${left ? "left" : "right"}`;
}

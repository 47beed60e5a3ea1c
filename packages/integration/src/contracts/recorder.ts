export const RECORDER_CHANNELS = {
  RECORDER_AVAILABLE: "velk:recorder-available",
  RECORDER_SOURCES: "velk:recorder-sources",
  RECORDER_SELECT: "velk:recorder-select",
  RECORDER_CURSOR_START: "velk:recorder-cursor-start",
  RECORDER_CURSOR_STOP: "velk:recorder-cursor-stop",
  RECORDER_OVERLAY: "velk:recorder-overlay",
  RECORDER_MICROPHONE_LEVEL: "velk:recorder-microphone-level",
  RECORDER_SHORTCUT: "velk:recorder-shortcut",
  RECORDER_STOP_ACTIVE: "velk:recorder-stop-active",
  RECORDER_CURSOR: "velk:recorder-cursor",
  RECORDER_ACTION: "velk:recorder-action",
  RECORDER_NATIVE_START: "velk:recorder-native-start",
  RECORDER_NATIVE_STOP: "velk:recorder-native-stop",
  RECORDER_NATIVE_ENDED: "velk:recorder-native-ended",
  RECORDER_OPEN: "velk:recorder-open",
  RECORDER_OPEN_REQUEST: "velk:recorder-open-request",
  RECORDER_OPEN_PENDING: "velk:recorder-open-pending",
} as const;

export const RECORDER_BRIDGE_VERSION = 2;
export const RECORDER_CURSOR_INTERVAL_MS = 33;
/** Pointer samples that travel together. */
export const RECORDER_CURSOR_BATCH = 8;
export const RECORDER_THUMBNAIL_WIDTH = 320;

/** "screen:<display>:<number>" or "window:<window>:<number>". */
export const isRecorderSourceId = (value: unknown): value is string =>
  typeof value === "string" && value.length <= 120 && /^(screen|window):[A-Za-z0-9_-]+:\d+$/.test(value);

/** "unsupported" means places without clicks and pointer shapes. */
export type PointerAccess = "granted" | "unsupported";

export interface RecorderAvailability {
  available: true;
  version: number;
  platform: string;
  systemAudio: boolean;
  pointer: PointerAccess;
}

/** A screen or window that can be recorded. */
export interface RecorderSource {
  id: string;
  kind: "screen" | "window";
  name: string;
  thumbnail: string | null;
  appIcon: string | null;
  /** The display's place on the desktop; null for a window. */
  bounds: RecorderArea | null;
  scaleFactor: number;
}

export interface CursorSample {
  timeMs: number;
  x: number;
  y: number;
  event?: "down" | "up";
  cursor?: string;
}

/** What the desktop process answers when a page asks it to film. Each request to the address begins a film. */
export type NativeCaptureStart =
  { started: false } | { started: true; width: number; height: number; frameRate: number; address: string };

export const isRecorderCaptureToken = (value: unknown): value is string =>
  typeof value === "string" && /^[A-Za-z0-9_-]{8,64}$/.test(value);

/** A part of a screen, in screen points. */
export interface RecorderArea {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** The smallest side of an area, where the screen has room for it. */
export const RECORDER_AREA_MIN = 64;
export const RECORDER_AREA_LIMIT = 32768;
export const RECORDER_AREA_PRESET_LIMIT = 12;
export const RECORDER_AREA_PREFIX = "area:";

export function cleanRecorderArea(value: unknown): RecorderArea | null {
  if (!value || typeof value !== "object") return null;
  const { x, y, width, height } = value as Record<string, unknown>;
  const sides = [x, y, width, height];
  const usable = (side: unknown): side is number =>
    typeof side === "number" && Number.isFinite(side) && Math.abs(side) <= RECORDER_AREA_LIMIT;
  if (!sides.every(usable)) return null;
  // Adding 0 turns a rounded minus zero into zero.
  const [left, top, wide, high] = sides.map((side) => Math.round(side) + 0) as [
    number,
    number,
    number,
    number,
  ];
  return wide >= 1 && high >= 1 ? { x: left, y: top, width: wide, height: high } : null;
}

export const recorderAreaValue = ({ x, y, width, height }: RecorderArea): string =>
  [x, y, width, height].map((side) => Math.round(side) + 0).join(",");

export function parseRecorderArea(value: unknown): RecorderArea | null {
  if (typeof value !== "string" || !/^-?\d{1,6}(,-?\d{1,6}){3}$/.test(value)) return null;
  const [x, y, width, height] = value.split(",").map(Number);
  return cleanRecorderArea({ x, y, width, height });
}

export function parseAreaPresetAction(
  value: unknown,
): { kind: "save" | "use" | "delete"; area: RecorderArea } | null {
  const match = typeof value === "string" ? /^(save|use|delete):(.*)$/s.exec(value) : null;
  const area = match && parseRecorderArea(match[2]);
  return area ? { kind: match![1] as "save" | "use" | "delete", area } : null;
}

export const areaPresetLabel = ({ width, height }: RecorderArea): string => `${width} × ${height}`;

/** A screen on which areas are chosen. */
export interface AreaScreen {
  width: number;
  height: number;
  /** Points from one place where an area can begin or end to the next. */
  step?: number;
}

/** The colours of a film have half as many pixels, so that areas begin and end on even ones. */
export function areaScreen({ width, height }: AreaScreen, scale: number): AreaScreen {
  const step = [1, 2, 4, 8].find((points) => (points * scale) % 2 === 0) ?? 2;
  return { width, height, step };
}

/** The area moved and sized so that it lies inside the screen, counted from the screen's corner. */
export function clampRecorderArea(area: RecorderArea, screen: AreaScreen): RecorderArea {
  const { step = 1 } = screen;
  const along = (from: number, length: number, whole: number) => {
    const round = (value: number) => step * Math.round(value / step);
    const most = Math.max(1, Math.round(whole) - (Math.round(whole) % step));
    const size = Math.min(
      Math.max(round(from + length) - round(from), Math.min(RECORDER_AREA_MIN, most)),
      most,
    );
    return [Math.min(Math.max(round(from), 0), most - size), size] as const;
  };
  const [x, width] = along(area.x, area.width, screen.width);
  const [y, height] = along(area.y, area.height, screen.height);
  return { x, y, width, height };
}

/** The centred area of half the screen's width and height. */
export const defaultRecorderArea = ({ width, height, ...screen }: AreaScreen): RecorderArea =>
  clampRecorderArea(
    {
      x: Math.round(width / 4),
      y: Math.round(height / 4),
      width: Math.round(width / 2),
      height: Math.round(height / 2),
    },
    { ...screen, width, height },
  );

/** A pointer's place as fractions of the area; null when it lies clearly outside. */
export function mapPointerIntoArea(
  pointer: { x: number; y: number },
  area: RecorderArea,
): { cx: number; cy: number } | null {
  if (!(area.width > 0 && area.height > 0)) return null;
  const cx = (pointer.x - area.x) / area.width;
  const cy = (pointer.y - area.y) / area.height;
  const near = (part: number) => part >= -0.05 && part <= 1.05;
  if (!near(cx) || !near(cy)) return null;
  return { cx: Math.min(Math.max(cx, 0), 1), cy: Math.min(Math.max(cy, 0), 1) };
}

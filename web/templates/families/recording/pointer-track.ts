import { isFiniteNumber } from "@contracts/values";
import { clamp, clampRound } from "@ground/basics";

/** What the pointer looked like; the place in the list is the code under which a kind is stored. */
export const POINTER_KINDS = [
  "arrow",
  "text",
  "pointer",
  "crosshair",
  "open-hand",
  "closed-hand",
  "resize-ew",
  "resize-ns",
  "resize-nesw",
  "resize-nwse",
  "move",
  "not-allowed",
  "wait",
  "app-starting",
  "help",
  "up-arrow",
] as const;
const INTERACTIONS = ["move", "click", "mouseup"] as const;

/** Where the pointer was at a time of the recording, as shares of the recorded picture. */
export interface PointerSample {
  timeMs: number;
  cx: number;
  cy: number;
  /** False while the pointer is hidden. */
  visible?: boolean;
  cursorType?: (typeof POINTER_KINDS)[number];
  interactionType?: (typeof INTERACTIONS)[number];
  assetId?: string;
}

/** A picture of a pointer, as the system showed it. */
export interface PointerPicture {
  id: string;
  imageDataUrl: string;
  width: number;
  height: number;
  hotspotX: number;
  hotspotY: number;
  platform: "darwin" | "win32" | "linux";
}

/** All that is known of the pointer during a recording, in the order of time. */
export interface PointerTrack {
  version: 2;
  provider: "native" | "none";
  samples: readonly PointerSample[];
  assets: readonly PointerPicture[];
}

export const hasCursorTrack = (track: PointerTrack | null): track is PointerTrack =>
  track !== null && track.samples.length > 1;

const FORMAT = 1;
const SAMPLE_BYTES = 10;
const MOST_TIME = 0xffffffff;
const MOST_SHARE = 0xffff;
/** A call takes only so many arguments. */
const PIECE = 32768;

/** Writes samples as a short text: ten bytes for each. */
export function encodeCursorTrack(samples: readonly PointerSample[]): string {
  if (!samples.length) return "";
  const bytes = new Uint8Array(1 + SAMPLE_BYTES * samples.length);
  const view = new DataView(bytes.buffer);
  bytes[0] = FORMAT;
  for (const [index, { timeMs, cx, cy, visible, cursorType, interactionType }] of samples.entries()) {
    const at = 1 + index * SAMPLE_BYTES;
    view.setUint32(at, clampRound(timeMs, 0, MOST_TIME), true);
    view.setUint16(at + 4, Math.round(clamp(cx, 0, 1) * MOST_SHARE), true);
    view.setUint16(at + 6, Math.round(clamp(cy, 0, 1) * MOST_SHARE), true);
    const interaction = interactionType ? INTERACTIONS.indexOf(interactionType) + 1 : 0;
    view.setUint8(at + 8, (visible === false ? 1 : 0) | (interaction << 1));
    view.setUint8(at + 9, cursorType ? POINTER_KINDS.indexOf(cursorType) + 1 : 0);
  }
  let text = "";
  for (let at = 0; at < bytes.length; at += PIECE) {
    text += String.fromCharCode(...bytes.subarray(at, at + PIECE));
  }
  return btoa(text);
}

/** Null for a text that is none of `encodeCursorTrack`. */
export function decodeCursorTrack(text: string): PointerTrack | null {
  let packed: string;
  try {
    packed = atob(text);
  } catch {
    return null;
  }
  if (packed.charCodeAt(0) !== FORMAT || (packed.length - 1) % SAMPLE_BYTES) return null;
  const view = new DataView(Uint8Array.from(packed, (letter) => letter.charCodeAt(0)).buffer);
  const samples = Array.from({ length: (packed.length - 1) / SAMPLE_BYTES }, (_, index): PointerSample => {
    const at = 1 + index * SAMPLE_BYTES;
    const flags = view.getUint8(at + 8);
    const interactionType = INTERACTIONS[((flags >> 1) & 3) - 1];
    const cursorType = POINTER_KINDS[view.getUint8(at + 9) - 1];
    return {
      timeMs: view.getUint32(at, true),
      cx: view.getUint16(at + 4, true) / MOST_SHARE,
      cy: view.getUint16(at + 6, true) / MOST_SHARE,
      ...(flags & 1 && { visible: false }),
      ...(interactionType && { interactionType }),
      ...(cursorType && { cursorType }),
    };
  });
  return { version: 2, provider: "native", samples, assets: [] };
}

const KEPT_TEXTS = 6;
const unpacked = new Map<string, PointerTrack | null>();

/** The same track for the same text, for as long as it is among the last few. */
export function decodeCursorTrackCached(text: unknown): PointerTrack | null {
  if (typeof text !== "string" || !text) return null;
  let track = unpacked.get(text);
  if (track === undefined) {
    track = decodeCursorTrack(text);
    unpacked.set(text, track);
    const oldest = unpacked.keys().next().value;
    if (unpacked.size > KEPT_TEXTS && oldest !== undefined) unpacked.delete(oldest);
  }
  return track;
}

const fieldsOf = (value: unknown) =>
  (typeof value === "object" && value !== null ? value : {}) as Record<string, unknown>;
const oneOf = <T>(list: readonly T[], value: unknown): T | undefined =>
  list.includes(value as T) ? (value as T) : undefined;

function normalizeCursorSample(value: unknown): PointerSample | null {
  const { timeMs, cx, cy, visible, assetId, ...rest } = fieldsOf(value);
  if (!isFiniteNumber(timeMs) || !isFiniteNumber(cx) || !isFiniteNumber(cy)) return null;
  const cursorType = oneOf(POINTER_KINDS, rest.cursorType);
  const interactionType = oneOf(INTERACTIONS, rest.interactionType);
  return {
    timeMs: Math.max(0, timeMs),
    cx: clamp(cx, 0, 1),
    cy: clamp(cy, 0, 1),
    ...(typeof visible === "boolean" && { visible }),
    ...(cursorType && { cursorType }),
    ...(interactionType && { interactionType }),
    ...(typeof assetId === "string" && { assetId }),
  };
}

function isPicture(value: unknown): value is PointerPicture {
  const { id, imageDataUrl, width, height, hotspotX, hotspotY, platform } = fieldsOf(value);
  return (
    typeof id === "string" &&
    typeof imageDataUrl === "string" &&
    imageDataUrl.startsWith("data:image/") &&
    [width, height, hotspotX, hotspotY].every(isFiniteNumber) &&
    oneOf(["darwin", "win32", "linux"], platform) !== undefined
  );
}

/** A track that comes from anywhere; null for what is none. */
export function normalizeCursorTrack(value: unknown): PointerTrack | null {
  const { samples = value, assets, provider } = fieldsOf(value);
  if (!Array.isArray(samples)) return null;
  const pictures = Array.isArray(assets) ? assets.filter(isPicture) : [];
  return {
    version: 2,
    provider: provider === "native" || pictures.length ? "native" : "none",
    samples: samples
      .flatMap((sample) => normalizeCursorSample(sample) ?? [])
      .sort((a, b) => a.timeMs - b.timeMs),
    assets: pictures,
  };
}

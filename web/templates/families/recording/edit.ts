/*
 * Defines what an edit of a recording holds, and turns stored data of unknown shape into such an
 * edit. A new edit supplies the defaults, and the parser lays the readable stored values over it
 * field by field. Bad numbers and choices fall back or are clamped, bad list entries are dropped,
 * and only a wrong version or a foreign recording rejects the whole. Times are milliseconds of the
 * source, while places and sizes within the picture are shares from 0 to 1.
 */
import { isFiniteNumber, isRecord } from "@contracts/values";
import { RECORDING_BACKGROUNDS } from "@document/paints";
import type { BackgroundSpec } from "@document/world/templates";
import { clamp } from "@ground/basics";
import type { PointerTrack } from "./pointer-track";
import {
  clampSpeedRate,
  keptDurationMs,
  SHORTEST_CUT_MS,
  SHORTEST_SPEED_MS,
  sortTimeRanges,
  type TimeRange,
} from "./time-map";
import { DEFAULT_DEPTH, isDepth, type Part, TILT_ROTATIONS, type Tilt, type ZoomRegion } from "./zoom";

export const FRAME_ASPECTS = ["source", "16:9", "9:16", "1:1", "4:5"] as const;
/**
 * Has to stay in rising order: the first entry serves as the smallest, and the first resolution of
 * an edit is searched from the end.
 */
export const OUTPUT_RESOLUTIONS = [720, 1080, 1440, 2160] as const;
const OUTPUT_FPS = [30, 60] as const;
export const CURSOR_STYLES = ["classic", "mono", "dot", "ring"] as const;
export const CLICK_EFFECTS = ["none", "ring", "spot"] as const;
export type PointerTheme = (typeof CURSOR_STYLES)[number];
export type ClickEffect = (typeof CLICK_EFFECTS)[number];

/** What lies around a recorded screen. A picture is kept by its key. */
export type FrameBackground =
  | Exclude<BackgroundSpec, { kind: "image" }>
  | {
      kind: "image";
      name: string;
      mimeType: string;
      key: string;
      scaleMode?: "fill" | "fit" | "cover" | "none";
    };

/**
 * The recording itself, which the edits leave untouched. Its id decides whether stored edits
 * belong to it, and its duration bounds their times.
 */
export interface RecordingSource {
  id: string;
  name: string;
  width: number;
  height: number;
  durationMs: number;
  hasAudio: boolean;
  mimeType: string;
  recordedAt: number;
  /**
   * Null when there is no pointer track.
   */
  cursor: PointerTrack | null;
}

interface Listed extends TimeRange {
  id: string;
}

/** How the pointer is drawn over a recording. */
export interface PointerLook {
  /**
   * Size is a factor from 0.5 to 3; smoothing, bounce and trail are shares from 0 to 1 once they
   * went through `readPointerLook`.
   */
  show: boolean;
  size: number;
  smoothing: number;
  clickBounce: number;
  theme: PointerTheme;
  trail: number;
  hideWhenIdle: boolean;
  clipToScreen: boolean;
  clickEffect: ClickEffect;
}

/** All that was done to a recording: the same for the canvas, for films and for whoever renders a take. */
export interface RecordingEdit {
  version: typeof RECORDING_EDIT_VERSION;
  source: RecordingSource;
  /**
   * May be stored out of range or reversed, so pass it through `clampRecordingTrim` before relying
   * on it.
   */
  trim: TimeRange;
  crop: Part;
  cuts: readonly (Listed & { source: "idle" | "manual" })[];
  /** Where it was split without taking anything out. */
  splits: readonly number[];
  speeds: readonly (Listed & { rate: number })[];
  frame: {
    aspect: (typeof FRAME_ASPECTS)[number];
    padding: number;
    roundness: number;
    shadow: number;
    motionBlur: number;
    background: FrameBackground;
  };
  /**
   * Sorted by `sortTimeRanges` when read from storage; code that adds a zoom should keep that
   * order.
   */
  zooms: readonly ZoomRegion[];
  /**
   * The rectangle is in shares of a picture's sides, like the crop.
   */
  redactions: readonly (Listed & { rect: Part; mode: "blur" | "mosaic"; strength: number })[];
  cursor: PointerLook;
  audio: { volume: number; muted: boolean };
  output: {
    format: "mp4" | "webm";
    fps: (typeof OUTPUT_FPS)[number];
    resolution: (typeof OUTPUT_RESOLUTIONS)[number];
  };
}

const RECORDING_EDIT_VERSION = 4;
/**
 * Older versions go through the same parser, and the result carries the current version because it
 * starts from a new edit.
 */
const READABLE_RECORDING_EDIT_VERSIONS: readonly unknown[] = [2, 3, RECORDING_EDIT_VERSION];

const WHOLE: Part = { x: 0, y: 0, width: 1, height: 1 };
const HIGHEST_FIRST_RESOLUTION = 1080;

/**
 * Shared by the edits that start from it, as are the pointer defaults below. Replace a frame with
 * a changed copy; writing into it would alter the defaults of later edits.
 */
const FRAME_DEFAULTS: RecordingEdit["frame"] = {
  aspect: "source",
  padding: 0.25,
  roundness: 0.5,
  shadow: 0.6,
  motionBlur: 0,
  background: RECORDING_BACKGROUNDS[0].background as FrameBackground,
};
const POINTER_DEFAULTS: PointerLook = {
  show: true,
  size: 1.5,
  smoothing: 0.67,
  clickBounce: 0.8,
  theme: "classic",
  trail: 0.35,
  hideWhenIdle: false,
  clipToScreen: false,
  clickEffect: "none",
};

/** A recording to which nothing was done yet. */
export function createRecordingEdit(source: RecordingSource): RecordingEdit {
  // Follows the height of the source but stays between 720 and 1080, and the largest listed
  // resolution that fits is taken. A height of 900 gives 720, 2160 gives 1080, and 480 still gives
  // 720. The lower bound is what lets the search below find an entry.
  const most = Math.min(HIGHEST_FIRST_RESOLUTION, Math.max(OUTPUT_RESOLUTIONS[0], source.height));
  return {
    version: RECORDING_EDIT_VERSION,
    source,
    trim: { startMs: 0, endMs: source.durationMs },
    crop: WHOLE,
    cuts: [],
    splits: [],
    speeds: [],
    frame: FRAME_DEFAULTS,
    zooms: [],
    redactions: [],
    cursor: POINTER_DEFAULTS,
    audio: { volume: 1, muted: false },
    output: {
      format: "mp4",
      fps: 30,
      resolution: OUTPUT_RESOLUTIONS.findLast((resolution) => resolution <= most)!,
    },
  };
}

/** The part of the recording that is used, however its edges were stored. */
export function clampRecordingTrim({
  trim,
  source: { durationMs },
}: Pick<RecordingEdit, "trim" | "source">): TimeRange {
  // The start is settled first and the end is then kept at least 1 ms behind it, so the range is
  // never empty. With a duration of 5000, a trim from 6000 to 2000 becomes 5000 to 5001, which
  // means the end may lie 1 ms past the recording.
  const startMs = clamp(trim.startMs, 0, durationMs);
  return { startMs, endMs: clamp(trim.endMs, startMs + 1, Math.max(durationMs, startMs + 1)) };
}

type Fields = Record<string, unknown>;
/**
 * Lets unknown values be destructured without a check: what is no record reads as one without
 * fields.
 */
const fieldsOf = (value: unknown): Fields => (isRecord(value) ? value : {});
const numberOr = (value: unknown, fallback: number) => (isFiniteNumber(value) ? value : fallback);
/**
 * The fallback is clamped too, so the result lies within the bounds whatever came in.
 */
const within = (value: unknown, least: number, most: number, fallback: number) =>
  clamp(numberOr(value, fallback), least, most);
const share = (value: unknown, fallback: number) => within(value, 0, 1, fallback);
/**
 * Compares strictly, so a stored "60" does not count as the number 60.
 */
const oneOf = <T>(list: readonly T[], value: unknown, fallback: T): T =>
  list.includes(value as T) ? (value as T) : fallback;

/**
 * Only the long form with six digits passes; short forms, names and colours with an alpha part do
 * not.
 */
const COLOUR = /^#[\da-f]{6}$/i;
/**
 * Only lower-case hex digits are accepted, so a key can't hold a path or other text.
 */
const BACKGROUND_KEY_PATTERN = /^[\da-f]{8,64}$/;
const MOST_STOPS = 64;
/**
 * Leaves the field out when there is no usable number, so that a missing opacity stays distinct
 * from 1.
 */
const opacityOf = ({ opacity }: Fields) => (isFiniteNumber(opacity) ? { opacity: clamp(opacity, 0, 1) } : {});

/** A background that comes from anywhere; null for what is none. */
export function parseFrameBackground(value: unknown): FrameBackground | null {
  const fields = fieldsOf(value);
  const { kind, color, style } = fields;
  if (kind === "color")
    return typeof color === "string" && COLOUR.test(color) ? { kind, color, ...opacityOf(fields) } : null;
  if (kind === "gradient") {
    // Unreadable stops are dropped one by one, and the count is checked only afterwards. Three
    // stops of which two are bad therefore make no gradient.
    const stops = (Array.isArray(fields.stops) ? fields.stops : [])
      .map(fieldsOf)
      .flatMap((stop) =>
        typeof stop.color === "string" && COLOUR.test(stop.color) && isFiniteNumber(stop.offset)
          ? [{ offset: clamp(stop.offset, 0, 1), color: stop.color, ...opacityOf(stop) }]
          : [],
      );
    if (stops.length < 2 || stops.length > MOST_STOPS) return null;
    return {
      kind,
      angleDeg: numberOr(fields.angleDeg, 135),
      stops: stops.sort((a, b) => a.offset - b.offset),
      ...((style === "radial" || style === "linear") && { style }),
    };
  }
  const { name, mimeType, key, scaleMode } = fields;
  if (kind !== "image" || typeof name !== "string" || typeof mimeType !== "string") return null;
  if (typeof key !== "string" || !BACKGROUND_KEY_PATTERN.test(key)) return null;
  // An unknown mode only loses the field; the picture itself is kept.
  const mode = (["fill", "fit", "cover", "none"] as const).find((known) => known === scaleMode);
  return { kind, name, mimeType, key, ...(mode && { scaleMode: mode }) };
}

const SMALLEST_PART = 0.01;

/** A part that lies within the picture and is no mere line. */
function readPart(value: unknown): Part {
  const { x, y, width, height } = fieldsOf(value);
  const along = (start: unknown, length: unknown) => {
    const from = Math.min(share(start, 0), 1 - SMALLEST_PART);
    return [from, clamp(share(length, 1), SMALLEST_PART, 1 - from)];
  };
  const [[left, across], [top, down]] = [along(x, width), along(y, height)];
  return { x: left, y: top, width: across, height: down };
}

const SHORTEST_ZOOM_MS = 400;
const SHORTEST_REDACTION_MS = 200;

/** What a zoom says besides its times; a missing value stands for the usual one. */
export function readZoomLook({
  depth,
  focus,
  focusMode,
  source,
  tilt,
}: Fields): Omit<ZoomRegion, "id" | "startMs" | "endMs"> {
  // A missing focus means the middle of the picture.
  const { cx, cy } = fieldsOf(focus);
  // The tilt is looked up among own keys only, since a plain `in` would also accept inherited
  // names such as "toString".
  return {
    depth: isDepth(depth) ? depth : DEFAULT_DEPTH,
    focus: { cx: share(cx, 0.5), cy: share(cy, 0.5) },
    focusMode: focusMode === "auto" ? "auto" : "manual",
    source: source === "auto" ? "auto" : "manual",
    tilt: typeof tilt === "string" && Object.hasOwn(TILT_ROTATIONS, tilt) ? (tilt as Tilt) : "none",
  };
}

/** What was stored of the edits of a recording; null when it belongs to another one or can't be read. */
export function parseRecordingEdits(value: unknown, source: RecordingSource): RecordingEdit | null {
  // An unknown version is refused outright, because its fields might mean something else.
  if (!isRecord(value) || !READABLE_RECORDING_EDIT_VERSIONS.includes(value.version)) return null;
  if (fieldsOf(value.source).id !== source.id) return null;
  const { durationMs } = source;
  // Built from the source passed in, so name, size and pointer track come from there and not from
  // the stored copy.
  const fresh = createRecordingEdit(source);
  // Reads a stored list of time ranges, with the raw fields beside the checked times so that each
  // caller can read its own extras. Entries without a text id are dropped.
  const list = (key: string, shortestMs: number) =>
    (Array.isArray(value[key]) ? (value[key] as unknown[]) : []).flatMap((entry) => {
      const fields = fieldsOf(entry);
      if (typeof fields.id !== "string") return [];
      const startMs = Math.max(0, numberOr(fields.startMs, 0));
      const endMs = Math.min(durationMs, numberOr(fields.endMs, 0));
      // Measured after clamping. In a recording of 10000 ms a zoom from 9700 to 10500 keeps 300 ms
      // and is dropped, as it needs 400. A range that is reversed or starts after the end has a
      // negative length and goes the same way.
      return endMs - startMs < shortestMs ? [] : [{ fields, times: { id: fields.id, startMs, endMs } }];
    });
  const { startMs, endMs } = fieldsOf(value.trim);
  // Only missing numbers are replaced here; the trim is kept as it was stored, and clamped just
  // for the check of the cuts below.
  const trim = { startMs: numberOr(startMs, 0), endMs: numberOr(endMs, durationMs) };
  const cuts = list("cuts", SHORTEST_CUT_MS).map(({ fields, times }) => ({
    ...times,
    source: fields.source === "idle" ? ("idle" as const) : ("manual" as const),
  }));
  // Cuts that would leave next to nothing of the trimmed recording are discarded all together,
  // since no single one of them is to blame.
  const leavesEnough = keptDurationMs(clampRecordingTrim({ trim, source }), cuts) >= SHORTEST_CUT_MS;
  // A split at the very start or end would separate nothing. Duplicates are removed later through
  // a set, and the sort needs its comparison because the default one orders numbers as text.
  const splits = (Array.isArray(value.splits) ? value.splits : []).filter(
    (split): split is number => isFiniteNumber(split) && split > 0 && split < durationMs,
  );
  const [frame, cursor, audio, output] = [value.frame, value.cursor, value.audio, value.output].map(fieldsOf);
  // Starts from the new edit and overrides it. A redaction without a rectangle is dropped, because
  // the default part would hide the whole picture.
  return {
    ...fresh,
    trim,
    crop: readPart(value.crop),
    cuts: leavesEnough ? cuts : [],
    splits: [...new Set(splits)].sort((a, b) => a - b),
    speeds: list("speeds", SHORTEST_SPEED_MS).map(({ fields, times }) => ({
      ...times,
      rate: clampSpeedRate(fields.rate),
    })),
    frame: {
      aspect: oneOf(FRAME_ASPECTS, frame.aspect, fresh.frame.aspect),
      padding: share(frame.padding, fresh.frame.padding),
      roundness: share(frame.roundness, fresh.frame.roundness),
      shadow: share(frame.shadow, fresh.frame.shadow),
      motionBlur: share(frame.motionBlur, fresh.frame.motionBlur),
      background: parseFrameBackground(frame.background) ?? fresh.frame.background,
    },
    zooms: sortTimeRanges(
      list("zooms", SHORTEST_ZOOM_MS).map(({ fields, times }) => ({ ...times, ...readZoomLook(fields) })),
    ),
    redactions: list("redactions", SHORTEST_REDACTION_MS).flatMap(({ fields, times }) =>
      isRecord(fields.rect)
        ? [
            {
              ...times,
              rect: readPart(fields.rect),
              mode: fields.mode === "mosaic" ? ("mosaic" as const) : ("blur" as const),
              strength: share(fields.strength, 0.5),
            },
          ]
        : [],
    ),
    cursor: readPointerLook(cursor),
    audio: { volume: within(audio.volume, 0, 2, 1), muted: audio.muted === true },
    output: {
      format: output.format === "webm" ? "webm" : "mp4",
      fps: oneOf(OUTPUT_FPS, output.fps, fresh.output.fps),
      resolution: oneOf(OUTPUT_RESOLUTIONS, output.resolution, fresh.output.resolution),
    },
  };
}

/**
 * The flags differ in what a missing value means: the pointer shows unless it is exactly false,
 * while hiding and clipping need exactly true.
 */
export const readPointerLook = (look: Fields): PointerLook => ({
  show: look.show !== false,
  size: within(look.size, 0.5, 3, POINTER_DEFAULTS.size),
  smoothing: share(look.smoothing, POINTER_DEFAULTS.smoothing),
  clickBounce: share(look.clickBounce, POINTER_DEFAULTS.clickBounce),
  theme: oneOf(CURSOR_STYLES, look.theme, POINTER_DEFAULTS.theme),
  trail: share(look.trail, POINTER_DEFAULTS.trail),
  hideWhenIdle: look.hideWhenIdle === true,
  clipToScreen: look.clipToScreen === true,
  clickEffect: oneOf(CLICK_EFFECTS, look.clickEffect, POINTER_DEFAULTS.clickEffect),
});

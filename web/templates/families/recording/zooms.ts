import { findNearestFreeSlot } from "@document/clips";
import type { TemplateParams } from "@document/world/templates";
import { clamp } from "@ground/basics";
import type { TemplateClip } from "../../registry/family";
import { readZoomLook } from "./edit";
import { recordingDurationSec, stretchesOf } from "./pieces";
import { decodeCursorTrackCached, hasCursorTrack } from "./pointer-track";
import { type ShownStretch, snapToKeptSourceMs, sortTimeRanges, sourceToOutputMs } from "./time-map";
import { mergeZoomSegments, type Tilt, type ZoomRegion, zoomScale } from "./zoom";

/** By the stored list, which every frame asks for. */
const read = new WeakMap<object, ZoomRegion[]>();

/** The zooms of a recording, each with the time during which it shows. */
export function zoomsOf(params: TemplateParams): readonly ZoomRegion[] {
  const { zooms: stored, zoomTiming } = params;
  if (!Array.isArray(stored)) return [];
  let zooms = read.get(stored);
  if (!zooms) {
    const regions = stored.flatMap((entry): ZoomRegion[] => {
      const fields = (typeof entry === "object" && entry ? entry : {}) as Record<string, unknown>;
      const { id, startMs, endMs, openZoomed, closeZoomedAt } = fields;
      if (typeof id !== "string" || !Number.isFinite(startMs) || !Number.isFinite(endMs)) return [];
      const times = { startMs: Number(startMs), endMs: Number(endMs) };
      const ends = {
        ...(openZoomed === true && { openZoomed: true as const }),
        ...(Number.isFinite(closeZoomedAt) && { closeZoomedAt: Number(closeZoomedAt) }),
      };
      return times.endMs > times.startMs ? [{ id, ...times, ...readZoomLook(fields), ...ends }] : [];
    });
    zooms = sortTimeRanges(regions);
    read.set(stored, zooms);
  }
  return zoomTiming === "box" ? zooms : mergeZoomSegments(zooms, recordingDurationSec(params) * 1000);
}

export const withZooms = (params: TemplateParams, zooms: readonly ZoomRegion[]): TemplateParams => ({
  ...params,
  zooms: sortTimeRanges(zooms),
  zoomTiming: "box",
});

/** When a stretch of the recording is shown; null for one that was cut out. */
function shownAs(stretches: readonly ShownStretch[], { startMs, endMs }: ZoomRegion) {
  const [start, end] = [startMs, endMs].map((time) =>
    sourceToOutputMs(stretches, snapToKeptSourceMs(stretches, time)),
  );
  return start !== null && end !== null && end > start ? { startMs: start, endMs: end } : null;
}

/** The zooms by the time that is shown, in which cuts and speeds don't count. */
export function shownZooms(params: TemplateParams): ZoomRegion[] {
  const stretches = stretchesOf(params);
  const end = stretches.at(-1)?.outputEndMs;
  return zoomsOf(params).flatMap((zoom) => {
    const times = shownAs(stretches, zoom);
    if (!times) return [];
    return [{ ...zoom, ...times, ...(zoom.closeZoomedAt !== undefined && { closeZoomedAt: end }) }];
  });
}

/** The moment of the recording that is shown at a time. Between two pieces it is the first one's end for an end. */
function sourceAt(stretches: readonly ShownStretch[], shownMs: number, isEnd: boolean): number {
  const found = isEnd
    ? stretches.find(({ outputEndMs }) => shownMs <= outputEndMs)
    : stretches.findLast(({ outputStartMs }) => shownMs >= outputStartMs);
  const stretch = found ?? stretches.at(isEnd ? -1 : 0)!;
  const source = stretch.sourceStartMs + (shownMs - stretch.outputStartMs) * stretch.rate;
  return Math.min(stretch.sourceEndMs, Math.max(stretch.sourceStartMs, source));
}

const scaleLabel = (depth: number) => `${zoomScale(depth)}×`;
export const TILT_OPTIONS: readonly { value: Tilt; label: string }[] = [
  { value: "none", label: "None" },
  { value: "iso", label: "Isometric" },
  { value: "left", label: "Left" },
  { value: "right", label: "Right" },
];
export const DEPTH_CHOICES = [1, 2, 3, 4, 5, 6].map((depth) => ({ value: depth, label: scaleLabel(depth) }));

/** What zooms were like, by their ids: a clip that was cut out may be pasted again, also into another recording. */
const known = new Map<string, ZoomRegion>();

/** Each zoom stands on the timeline for as long as it shows. */
export const zoomClips = {
  list: (params: TemplateParams): TemplateClip[] =>
    shownZooms(params).map(({ id, depth, startMs, endMs }) => ({
      id,
      label: `Zoom ${scaleLabel(depth)}`,
      start: startMs / 1000,
      end: endMs / 1000,
    })),
  /** Clips with a new id are copies of others. */
  place(params: TemplateParams, clips: readonly (TemplateClip & { copyOf?: string })[]): TemplateParams {
    const stretches = stretchesOf(params);
    const zooms = zoomsOf(params);
    const shown = zoomClips.list(params);
    const total = (stretches.at(-1)?.outputEndMs ?? 0) / 1000;
    for (const zoom of zooms) known.set(zoom.id, zoom);
    const placed = withRoom(clips, total).map(({ id, copyOf, start, end }) => {
      const own = copyOf ?? id;
      const zoom = zooms.find((entry) => entry.id === own) ?? known.get(own) ?? newLook(params);
      const before = shown.find((entry) => entry.id === id);
      const { openZoomed: _opens, closeZoomedAt: _closes, ...moved } = zoom;
      // One that stayed keeps its times exactly, also those that were cut out around it.
      if (before && isFrame(before.start, start) && isFrame(before.end, end)) return { ...zoom, id };
      // What was moved beyond an end of the recording stays within it, as long as it was.
      const from = clamp(start, 0, Math.max(0, total - (end - start)));
      const to = Math.min(total, from + end - start);
      return {
        ...moved,
        id,
        startMs: Math.round(sourceAt(stretches, from * 1000, false)),
        endMs: Math.round(sourceAt(stretches, to * 1000, true)),
      };
    });
    // Those that were cut out have no clip, and come back with what was cut.
    const hidden = zooms.filter(({ id }) => !shown.some((entry) => entry.id === id));
    return withZooms(params, [...placed, ...hidden]);
  },
};

const RATE = 30;
const [SHORTEST_COPY, COPY_STEP] = [30, 3];
const toFrames = (seconds: number) => Math.round(seconds * RATE);

/** A copy comes to lie on its original: it goes to the nearest free place, shorter where it must, or not at all. */
function withRoom<Clip extends TemplateClip & { copyOf?: string }>(
  clips: readonly Clip[],
  total: number,
): Clip[] {
  const kept = clips.filter(({ copyOf }) => copyOf === undefined);
  for (const copy of clips.filter(({ copyOf }) => copyOf !== undefined)) {
    const taken = kept.map(({ start, end }) => ({ startFrame: toFrames(start), endFrame: toFrames(end) }));
    const longest = toFrames(copy.end - copy.start);
    for (let length = longest; length >= Math.min(longest, SHORTEST_COPY); length -= COPY_STEP) {
      const start = findNearestFreeSlot(taken, toFrames(copy.start), length, toFrames(total));
      if (start === null) continue;
      kept.push({ ...copy, start: start / RATE, end: (start + length) / RATE });
      break;
    }
  }
  return kept;
}

const HALF_FRAME_S = 1 / 60;
const isFrame = (a: number, b: number) => Math.abs(a - b) <= HALF_FRAME_S;

/** How a new zoom is: where the pointer is known it leads to what happens. */
const newLook = (params: TemplateParams): ZoomRegion => ({
  ...{ id: "", startMs: 0, endMs: 0 },
  ...readZoomLook({
    focusMode: hasCursorTrack(decodeCursorTrackCached(params.cursorData)) ? "auto" : "manual",
  }),
});

/** Adds a zoom that shows between two seconds of what is left of the recording. */
export function addZoom(params: TemplateParams, id: string, start: number, end: number): TemplateParams {
  const stretches = stretchesOf(params);
  const zoom = {
    ...newLook(params),
    id,
    startMs: Math.round(sourceAt(stretches, start * 1000, false)),
    endMs: Math.round(sourceAt(stretches, end * 1000, true)),
  };
  return withZooms(params, [...zoomsOf(params), zoom]);
}

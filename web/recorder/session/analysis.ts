/*
 * Works out from a pointer track where a zoom would help and which stretches are idle, and from an
 * edit which clips lie between its cuts and splits. For zooms, dwells and clicks become candidates
 * that compete by strength, and zoomRegionsOf turns the accepted ones into regions. Times are
 * milliseconds of the recording and places are shares of the screen. Neither the track nor the
 * edit is changed; results are new objects.
 */
import { clamp } from "@ground/basics";
import { clampRecordingTrim, type RecordingEdit } from "@templates/families/recording/edit";
import type { PointerSample, PointerTrack } from "@templates/families/recording/pointer-track";
import { normalizeCutRanges, type TimeRange } from "@templates/families/recording/time-map";
import { DEFAULT_DEPTH, type Focus, type ZoomRegion } from "@templates/families/recording/zoom";
import { nanoid } from "nanoid";

/** A pointer that moves less than this stays where it is, as a share of the screen. */
const STILL = 0.02;
const [SHORTEST_DWELL_MS, LONGEST_DWELL_MS] = [450, 2600];
/** A click counts a little less than the shortest dwell. */
const CLICK_STRENGTH = SHORTEST_DWELL_MS - 1;
const BETWEEN_ZOOMS_MS = 1800;
const ZOOM_MS = 2500;
const SHORTEST_CLIP_MS = 100;

const distance = (a: Focus, b: Focus) => Math.hypot(a.cx - b.cx, a.cy - b.cy);

interface Candidate {
  centreMs: number;
  focus: Focus;
  strength: number;
  source: "dwell" | "click";
}

export interface ZoomSuggestion {
  span: { start: number; end: number };
  focus: Focus;
  source: "dwell" | "click";
}

/**
 * Splits the samples, which must be in order of time, into runs whose neighbours lie at most STILL
 * apart. Each sample is compared with the one before it and not with the start of the run, so a
 * slow drift remains one run. Its focus is the mean of the samples.
 */
function findDwells(samples: readonly PointerSample[]): Candidate[] {
  const dwells: Candidate[] = [];
  let run: PointerSample[] = [];
  const close = () => {
    const [first, last] = [run[0], run.at(-1)];
    if (!first || !last || run.length < 2) return;
    const lengthMs = last.timeMs - first.timeMs;
    // A rest of 300 ms is too short to matter, and one of 3000 ms is too long to count as a dwell.
    if (lengthMs < SHORTEST_DWELL_MS || lengthMs > LONGEST_DWELL_MS) return;
    const mean = (side: "cx" | "cy") => run.reduce((sum, sample) => sum + sample[side], 0) / run.length;
    dwells.push({
      centreMs: Math.round((first.timeMs + last.timeMs) / 2),
      focus: { cx: mean("cx"), cy: mean("cy") },
      strength: lengthMs,
      source: "dwell",
    });
  };
  for (const sample of samples) {
    const last = run.at(-1);
    if (last && distance(last, sample) > STILL) {
      close();
      run = [];
    }
    run.push(sample);
  }
  // No later movement closes the last run, so it is closed here.
  close();
  return dwells;
}

/** Where the pointer rested or clicked, a closer look helps; the strongest first, none near another. */
export function suggestAutoZooms(options: {
  telemetry: PointerTrack;
  startMs: number;
  endMs: number;
  existingRegions: readonly TimeRange[];
  defaultDurationMs?: number;
  includeClicks?: boolean;
}): ZoomSuggestion[] {
  const { telemetry, startMs, endMs, existingRegions, includeClicks = true } = options;
  const spanMs = endMs - startMs;
  // Samples after endMs are moved to it, while those before startMs are dropped. They are sorted
  // at the end because findDwells compares neighbours in time.
  const samples = telemetry.samples
    .filter(({ timeMs, cx, cy }) => [timeMs, cx, cy].every(Number.isFinite))
    .map((sample) => ({
      ...sample,
      timeMs: clamp(sample.timeMs, 0, endMs),
      cx: clamp(sample.cx, 0, 1),
      cy: clamp(sample.cy, 0, 1),
    }))
    .filter(({ timeMs, visible }) => timeMs >= startMs && visible !== false)
    .sort((a, b) => a.timeMs - b.timeMs);
  if (!(spanMs > 0) || samples.length < 2) return [];
  const clicks = samples.flatMap(({ interactionType, timeMs, cx, cy }): Candidate[] =>
    interactionType === "click"
      ? [{ centreMs: Math.round(timeMs), focus: { cx, cy }, strength: CLICK_STRENGTH, source: "click" }]
      : [],
  );
  // The strength of a dwell is its length, so long ones come first. A click has 449 and comes
  // after every dwell, as none is shorter than 450. Equal ones go by time.
  const candidates = [...findDwells(samples), ...(includeClicks ? clicks : [])].sort(
    (a, b) => b.strength - a.strength || a.centreMs - b.centreMs,
  );
  // No longer than the span, or the upper bound of the clamp below would fall before startMs.
  const lengthMs = Math.min(options.defaultDurationMs ?? ZOOM_MS, spanMs);
  const taken: TimeRange[] = [...existingRegions];
  const centres: number[] = [];
  const accepted: ZoomSuggestion[] = [];
  for (const { centreMs, focus, source } of candidates) {
    // Candidates at 4000 and 5700 are 1700 ms apart, so the weaker one is left out.
    if (centres.some((centre) => Math.abs(centre - centreMs) < BETWEEN_ZOOMS_MS)) continue;
    // Near an edge the zoom is moved and not shortened: with a span from 0 to 10000, a centre at
    // 500 would begin at -750 and gets 0 to 2500 instead.
    const start = clamp(Math.round(centreMs - lengthMs / 2), startMs, endMs - lengthMs);
    const end = start + lengthMs;
    // Ranges that merely touch do not overlap.
    if (taken.some((range) => range.startMs < end && range.endMs > start)) continue;
    centres.push(centreMs);
    taken.push({ startMs: start, endMs: end });
    accepted.push({ span: { start, end }, focus, source });
  }
  return accepted.sort((a, b) => a.span.start - b.span.start);
}

export const zoomRegionsOf = (suggestions: readonly ZoomSuggestion[]): ZoomRegion[] =>
  suggestions.map(({ span, focus }) => ({
    id: nanoid(10),
    startMs: span.start,
    endMs: span.end,
    depth: DEFAULT_DEPTH,
    focus,
    focusMode: "auto",
    source: "auto",
    tilt: "none",
  }));

/** Stretches in which the pointer neither moves nor clicks and nothing is heard, with a moment kept at both ends. */
export function findIdleSpans(
  track: PointerTrack,
  {
    startMs,
    endMs,
    minIdleMs = 3000,
    moveThreshold = 0.01,
    keepMs = 600,
    heard = [],
  }: TimeRange & {
    minIdleMs?: number;
    moveThreshold?: number;
    keepMs?: number;
    /** In their order. */
    heard?: readonly TimeRange[];
  },
): TimeRange[] {
  const samples = track.samples.filter(({ timeMs }) => timeMs >= startMs && timeMs <= endMs);
  const [first] = samples;
  if (!first || samples.length < 2) return [];
  const spans: TimeRange[] = [];
  let anchor = first;
  let sinceMs = first.timeMs;
  // Ends the present rest at atMs and divides it at the sounds within it. With the defaults, a
  // rest from 0 to 10000 with a sound from 4000 to 5000 gives 600 to 3400 and 5600 to 9400.
  const close = (atMs: number) => {
    // Whoever explains something rests the pointer meanwhile.
    const sounds = heard.filter((sound) => sound.startMs < atMs && sound.endMs > sinceMs);
    let quietSinceMs = sinceMs;
    // The empty range at the end closes the last quiet part just as a sound would.
    for (const { startMs, endMs } of [...sounds, { startMs: atMs, endMs: atMs }]) {
      if (startMs - quietSinceMs >= minIdleMs) {
        spans.push({ startMs: quietSinceMs + keepMs, endMs: startMs - keepMs });
      }
      quietSinceMs = endMs;
    }
  };
  const isVisible = ({ visible }: PointerSample) => visible !== false;
  for (const sample of samples.slice(1)) {
    // Measured from the anchor and not from the previous sample, so a slow drift adds up to a
    // move. While the pointer is hidden its place does not count, but vanishing and appearing do.
    const isOther =
      isVisible(sample) !== isVisible(anchor) ||
      (isVisible(sample) && distance(sample, anchor) > moveThreshold);
    if (!isOther && sample.interactionType !== "click") continue;
    close(sample.timeMs);
    sinceMs = sample.timeMs;
    // A click begins a new rest but leaves the anchor, so small shifts before and after it still
    // add up.
    if (isOther) anchor = sample;
  }
  close(samples.at(-1)!.timeMs);
  return spans;
}

export interface TakeClip extends TimeRange {
  id: string;
}

/** The parts between splits and cuts. */
export function takeClips(edit: RecordingEdit): TakeClip[] {
  const trim = clampRecordingTrim(edit);
  const cuts = normalizeCutRanges(edit.cuts, trim);
  const edges = [trim, ...cuts].flatMap(({ startMs, endMs }) => [startMs, endMs]);
  // The set removes moments that coincide, such as a split at the edge of a cut, which would give
  // an empty clip.
  const stops = [...new Set([...edges, ...edit.splits])]
    .filter((stop) => Number.isFinite(stop) && stop >= trim.startMs && stop <= trim.endMs)
    .sort((a, b) => a - b);
  // With a trim from 0 to 10000, a cut from 2000 to 3000 and a split at 5000, the clips are 0 to
  // 2000, 3000 to 5000 and 5000 to 10000.
  return stops.slice(1).flatMap((endMs, index) => {
    const startMs = stops[index]!;
    const isCut = cuts.some((cut) => cut.startMs < endMs && cut.endMs > startMs);
    return isCut ? [] : [{ id: `clip:${startMs}:${endMs}`, startMs, endMs }];
  });
}

/** The moment at which a clip can be split; null too near to one of its ends. */
export function splitMomentIn(edit: RecordingEdit, ms: number): number | null {
  const at = Math.round(ms);
  const clip = takeClips(edit).find(({ startMs, endMs }) => at > startMs && at < endMs);
  const isFar = clip && at - clip.startMs >= SHORTEST_CLIP_MS && clip.endMs - at >= SHORTEST_CLIP_MS;
  return isFar ? at : null;
}

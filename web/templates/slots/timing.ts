import {
  type SlotTrim,
  segmentSeconds,
  type TemplateParams,
  type TrimSegment,
} from "@document/world/templates";
import { clamp, positiveModulo } from "@ground/basics";
import { normalizeSlotTrim, SLOT_TRIMS_KEY, visibleImageSlotIndices } from "./edits";

/** Times are sums of others: what falls a hair short of a stretch belongs to it. */
const ROUNDING_S = 1e-6;
/** The last picture of a stretch lies just before its end. */
const LAST_PICTURE_S = 0.001;

/** How much of a round has passed. */
const roundOf = (time: number, length: number) =>
  Math.max(0, positiveModulo(time + ROUNDING_S, length) - ROUNDING_S);

/** When the last stretch of a film is over, in seconds of its slot. */
export const endOfStretches = (segments: readonly TrimSegment[]): number =>
  Math.max(0, ...segments.map((segment) => segment.at + segmentSeconds(segment)));

/** The second of its film that a stretch shows at a second of the slot. One that is over rests at its last picture. */
function secondWithin(segments: readonly TrimSegment[], time: number): number {
  const current = segments.findLast(({ at }) => at <= time + ROUNDING_S);
  if (!current) return segments[0].in;
  const { at, in: from, out: to, rate = 1 } = current;
  return Math.max(from, Math.min(from + (time - at) * rate, to - LAST_PICTURE_S));
}

/**
 * The second of a film that a slot shows. `time` is the slot's own, by which its film plays; `clock` is the template's, by
 * which the slot starts.
 */
export function trimmedSourceTime(time: number, trim: SlotTrim | null, clock: number): number {
  if (!trim || !Number.isFinite(time)) return time;
  const now = Number.isFinite(clock) ? clock : time;
  const { segments, repeats } = trim;
  if (segments?.length) {
    const [{ at: begin }] = segments;
    const round = endOfStretches(segments) - begin;
    const isAgain = repeats && round > 0 && time + ROUNDING_S >= begin + round;
    return secondWithin(segments, isAgain ? begin + roundOf(time - begin, round) : time);
  }
  const { in: from, out: to, startAt = 0, from: offset = 0 } = trim;
  if (startAt > 0 && now < startAt) return (from ?? 0) + offset;
  const source = (startAt > 0 ? Math.min(time, now - startAt) : time) + offset;
  if (from === undefined || to === undefined) return source;
  return from + roundOf(source, to - from);
}

/** Where a slot stands in the order in which a template shows its pictures. */
function positionOf({ __velkOrder: order }: TemplateParams, slot: number): number {
  if (!Array.isArray(order) || new Set(order).size !== order.length) return slot;
  const isOrder = order.every((entry) => Number.isInteger(entry) && entry >= 0 && entry < order.length);
  const position = isOrder ? order.indexOf(slot) : -1;
  return position < 0 ? slot : position;
}

/** The second of its film that a shown picture is at, with what the person cut off. */
export function velkVideoSourceTime(
  params: TemplateParams,
  slot: number,
  time: number,
  clock: number,
): number {
  const trims = params[SLOT_TRIMS_KEY];
  if (!Array.isArray(trims)) return time;
  const index = visibleImageSlotIndices(params, positionOf(params, slot) + 1).at(-1)!;
  return trimmedSourceTime(time, normalizeSlotTrim(trims[index]), clock);
}

/** How long a film lasts in its slot, with what the person cut off; null for anything else. */
export function trimmedVideoDuration(
  media: { type?: string; duration?: number } | undefined,
  trim: SlotTrim | null,
): number | null {
  const { type, duration = 0 } = media ?? {};
  if (type !== "VIDEO" || !(duration > 0 && duration < Infinity)) return null;
  if (trim?.segments?.length) return endOfStretches(trim.segments) || duration;
  const { in: from, out: to } = trim ?? {};
  const isCut = from !== undefined && to !== undefined && to > from;
  return isCut ? Math.min(duration, to) - Math.max(0, from) : duration;
}

/** Whether a film would begin only when the template is over, and so never plays. */
export const velkTrimLeavesFrozen = (trim: SlotTrim | null, loopSec: number): boolean =>
  trim?.startAt !== undefined && loopSec > 0 && trim.startAt >= loopSec - 0.05;

/** What is shorter than this is not worth cutting off. */
const LEAST_CUT_S = 0.005;
const LEAST_PART_S = 0.01;
const LEAST_START_S = 0.05;
const LEAST_PLAYING_S = 0.1;

/** The trim that a person asks for: which part of a film loops, and when it starts. Null for the whole film at once. */
export function buildSlotTrim(
  from: number,
  to: number,
  startAt: number,
  filmSec: number,
  loopSec: number,
): SlotTrim | null {
  const first = clamp(Number.isFinite(from) ? from : 0, 0, filmSec - LEAST_PART_S);
  const last = clamp(Number.isFinite(to) ? to : filmSec, first + LEAST_PART_S, filmSec);
  const isWhole = first <= LEAST_CUT_S && last >= filmSec - LEAST_CUT_S;
  const isLate = startAt >= LEAST_START_S && loopSec > 0;
  if (isWhole && !isLate) return null;
  return {
    ...(isWhole ? {} : { in: first, out: last }),
    ...(isLate ? { startAt: Math.min(Math.max(LEAST_PLAYING_S, loopSec - LEAST_PLAYING_S), startAt) } : {}),
  };
}

/** Seconds since the last of the moments at which a film begins anew, in a template that repeats every `period`. */
export function elapsedSinceLatestAnchor(time: number, period: number, starts: readonly number[]): number {
  if (!(period > 0) || !starts.length || !Number.isFinite(time)) return time;
  return Math.min(...starts.map((start) => positiveModulo(time - start, period)));
}

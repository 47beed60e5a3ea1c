import { isFiniteNumber } from "@contracts/values";
import { type SlotTrim, segmentSeconds, type TemplateParams } from "@document/world/templates";
import { clamp } from "@ground/basics";
import type { SlotCrop } from "@picture/paint";

/**
 * What a person set for single pictures of a template. Each kind is a list in the template's parameters with one
 * entry for each slot, hidden ones included; it never ends with an empty entry, and there is no empty list.
 */

export interface SlotLook {
  /** Quarter turns clockwise. */
  turns?: number;
  flipH?: true;
  flipV?: true;
  opacity?: number;
  saturation?: number;
  grain?: number;
  /** Fills what a crop shows beyond the picture. */
  gap?: string;
}

export interface SlotTint {
  color: string;
}

const fieldsOf = (value: unknown) =>
  typeof value === "object" && value !== null ? (value as Record<string, unknown>) : {};
/** Leaves out what is not set; null when nothing is. */
function compact<T extends object>(record: T): T | null {
  const entries = Object.entries(record).filter(([, value]) => value !== undefined);
  return entries.length ? (Object.fromEntries(entries) as T) : null;
}
const numbersOf = (fields: Record<string, unknown>, keys: readonly string[]) =>
  Object.fromEntries(keys.flatMap((key) => (isFiniteNumber(fields[key]) ? [[key, fields[key]]] : [])));

function normalizeSlotCrop(value: unknown): SlotCrop | null {
  const { aspect, scale, ...rest } = fieldsOf(value);
  if (typeof aspect !== "string" || typeof scale !== "number") return null;
  return { aspect, scale, ...numbersOf(rest, ["cropW", "cropH", "panX", "panY"]) };
}

/** A crop in a frame whose shape is given. */
export const lockSlotCropAspect = (
  crop: SlotCrop | null,
  frame: { width: number; height: number },
): SlotCrop => ({
  ...(crop ?? { scale: 1 }),
  aspect: "custom",
  cropW: frame.width,
  cropH: frame.height,
});

const MIN_CHANGE = 0.001;

export function normalizeSlotEdits(value: unknown): SlotLook | null {
  const { turns, flipH, flipV, opacity, saturation, grain, gap } = fieldsOf(value);
  const within = (amount: unknown, most: number, isSet: (amount: number) => boolean) => {
    const clamped = isFiniteNumber(amount) ? clamp(amount, 0, most) : Number.NaN;
    return isSet(clamped) ? clamped : undefined;
  };
  const quarters = isFiniteNumber(turns) ? ((Math.round(turns) % 4) + 4) % 4 : 0;
  const colour = typeof gap === "string" ? gap.toLowerCase() : "";
  return compact<SlotLook>({
    turns: quarters || undefined,
    flipH: flipH === true || undefined,
    flipV: flipV === true || undefined,
    opacity: within(opacity, 1, (amount) => amount < 1),
    saturation: within(saturation, 2, (amount) => Math.abs(amount - 1) > MIN_CHANGE),
    grain: within(grain, 1, (amount) => amount > MIN_CHANGE),
    gap: /^#[\da-f]{6}$/.test(colour) ? colour : undefined,
  });
}

/** A colour as "#rrggbb". */
function normalizeTintColor(value: unknown): string | null {
  const colour = typeof value === "string" ? value.trim().toLowerCase() : "";
  if (/^#[\da-f]{6}$/.test(colour)) return colour;
  return /^#[\da-f]{3}$/.test(colour) ? colour.replace(/[\da-f]/g, "$&$&") : null;
}

export function normalizeSlotTint(value: unknown): SlotTint | null {
  const color = normalizeTintColor(fieldsOf(value).color);
  return color === null ? null : { color };
}

const OVERLAP = 1e-6;
const [SLOWEST, FASTEST] = [0.25, 8];

export function normalizeSlotTrim(value: unknown): SlotTrim | null {
  const fields = fieldsOf(value);
  const rangeOf = ({ in: from, out: to }: Record<string, unknown>) =>
    isFiniteNumber(from) && isFiniteNumber(to) && from >= 0 && to > from ? { in: from, out: to } : null;
  const later = (time: unknown) => (isFiniteNumber(time) && time > 0 ? time : undefined);

  const segments: NonNullable<SlotTrim["segments"]> = [];
  const stored = (Array.isArray(fields.segments) ? fields.segments : []).map(fieldsOf).flatMap((segment) => {
    const range = rangeOf(segment);
    const { at, rate } = segment;
    const speed = isFiniteNumber(rate) && rate !== 1 ? { rate: clamp(rate, SLOWEST, FASTEST) } : {};
    return range && isFiniteNumber(at) && at >= 0 ? [{ at, ...range, ...speed }] : [];
  });
  let end = 0;
  for (const segment of stored.sort((a, b) => a.at - b.at)) {
    if (segment.at < end - OVERLAP) continue;
    segments.push(segment);
    end = segment.at + segmentSeconds(segment);
  }
  return compact<SlotTrim>({
    ...rangeOf(fields),
    startAt: later(fields.startAt),
    from: later(fields.from),
    segments: segments.length ? segments : undefined,
    repeats: (segments.length > 0 && fields.repeats === true) || undefined,
  });
}

/** How a list of a kind is read and written. `empty` is what it stores for a slot without an entry. */
function slotList<T>(key: string, normalize: (value: unknown) => T | null, empty: unknown = null) {
  return {
    read(params: TemplateParams, count: number): (T | null)[] {
      const stored = params[key];
      const list: readonly unknown[] = Array.isArray(stored) ? stored : [];
      return Array.from({ length: Math.max(0, count) }, (_, slot) => normalize(list[slot]));
    },
    write(params: TemplateParams, entries: readonly unknown[]): TemplateParams {
      const { [key]: _replaced, ...rest } = params;
      const list = entries.map(normalize);
      const length = list.findLastIndex((entry) => entry !== null) + 1;
      return length ? { ...rest, [key]: list.slice(0, length).map((entry) => entry ?? empty) } : rest;
    },
  };
}

export const SLOT_CROPS_KEY = "__velkSlotCrops";
export const SLOT_LOOKS_KEY = "__velkSlotLooks";
export const SLOT_TINTS_KEY = "__velkSlotTints";
export const SLOT_TRIMS_KEY = "__velkSlotTrims";
export const HIDDEN_IMAGE_SLOTS_KEY = "__velkHiddenImageSlots";

export const { read: readSlotCrops, write: writeSlotCrops } = slotList(SLOT_CROPS_KEY, normalizeSlotCrop);
export const { read: readSlotLooks, write: writeSlotLooks } = slotList(SLOT_LOOKS_KEY, normalizeSlotEdits);
export const { read: readSlotTints, write: writeSlotTints } = slotList(SLOT_TINTS_KEY, normalizeSlotTint);
export const { read: readSlotTrims, write: writeSlotTrims } = slotList(SLOT_TRIMS_KEY, normalizeSlotTrim);
export const { read: readHiddenImageSlots, write: withHiddenImageSlots } = slotList(
  HIDDEN_IMAGE_SLOTS_KEY,
  (value) => (value === true ? true : null),
  false,
);

/** The slots of the first pictures that are shown: hidden ones never reach the drawing. */
export function visibleImageSlotIndices(params: TemplateParams, count: number): number[] {
  const hidden = params[HIDDEN_IMAGE_SLOTS_KEY];
  const flags: readonly unknown[] = Array.isArray(hidden) ? hidden : [];
  const slots: number[] = [];
  for (let slot = 0; slots.length < count; slot++) if (flags[slot] !== true) slots.push(slot);
  return slots;
}

/**
 * Slots that each stand for something else, such as the two screens of a phone that folds, keep their places: a hidden
 * one is empty, and none moves up.
 */
export function emptyHiddenSlots<T extends { images: readonly string[]; params: TemplateParams }>(
  filled: T,
): T {
  const hidden = readHiddenImageSlots(filled.params, filled.images.length);
  if (!hidden.some(Boolean)) return filled;
  const images = filled.images.map((image, slot) => (hidden[slot] ? "" : image));
  return { ...filled, images, params: withHiddenImageSlots(filled.params, []) };
}

/** For each shown picture the colour beyond its edges; null where no slot has one. */
export function slotGapColors(params: TemplateParams, count: number): (string | null)[] | null {
  if (!Array.isArray(params[SLOT_LOOKS_KEY])) return null;
  const slots = visibleImageSlotIndices(params, count);
  const looks = readSlotLooks(params, (slots.at(-1) ?? -1) + 1);
  return looks.some((look) => look?.gap) ? slots.map((slot) => looks[slot]?.gap ?? null) : null;
}

/** What the slots show that aren't hidden; a template with so many slots uses no more, and keeps the others. */
export const visibleSlotImages = <T>(
  images: readonly T[],
  params: TemplateParams,
  slots = Number.POSITIVE_INFINITY,
): T[] => {
  const hidden = readHiddenImageSlots(params, images.length);
  return images.filter((_image, slot) => slot < slots && !hidden[slot]);
};

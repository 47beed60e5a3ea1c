import type { SlotTrim, TemplateParams } from "@document/world/templates";
import type { SlotCrop } from "@picture/paint";
import {
  readHiddenImageSlots,
  readSlotCrops,
  readSlotLooks,
  readSlotTints,
  readSlotTrims,
  type SlotLook,
  type SlotTint,
  withHiddenImageSlots,
  writeSlotCrops,
  writeSlotLooks,
  writeSlotTints,
  writeSlotTrims,
} from "./edits";

/** One slot of a template with all that is set for it, which goes along when the slots change their order. */
export interface SlotState {
  /** An asset of the project, or a frame that it mirrors. */
  image: string;
  hidden: boolean;
  crop: SlotCrop | null;
  trim: SlotTrim | null;
  tint: SlotTint | null;
  look: SlotLook | null;
}

interface Filled {
  images: readonly string[];
  params: TemplateParams;
}

/** What is set for a picture that was just added. */
const DEFAULT_SLOT_STATE = { hidden: false, crop: null, trim: null, tint: null, look: null };
export const newSlot = (image: string): SlotState => ({ image, ...DEFAULT_SLOT_STATE });

/** Where each setting of a slot is stored. */
const LISTS = {
  hidden: { read: readHiddenImageSlots, write: withHiddenImageSlots },
  crop: { read: readSlotCrops, write: writeSlotCrops },
  trim: { read: readSlotTrims, write: writeSlotTrims },
  tint: { read: readSlotTints, write: writeSlotTints },
  look: { read: readSlotLooks, write: writeSlotLooks },
};
type Setting = keyof typeof LISTS;
const SETTINGS = Object.keys(LISTS) as Setting[];

export function slotsOf({ images, params }: Filled): SlotState[] {
  const stored = SETTINGS.map((setting) => [setting, LISTS[setting].read(params, images.length)] as const);
  return images.map((image, slot) => {
    const settings = stored.flatMap(([setting, list]) => (list[slot] ? [[setting, list[slot]]] : []));
    return { ...newSlot(image), ...Object.fromEntries(settings) };
  });
}

export function withSlots({ params }: Pick<Filled, "params">, slots: readonly SlotState[]): Filled {
  let next = params;
  for (const setting of SETTINGS) {
    next = LISTS[setting].write(
      next,
      slots.map((slot) => slot[setting]),
    );
  }
  return { params: next, images: slots.map(({ image }) => image) };
}

/** The place among the entries that stay at which a moved block goes in. */
export const insertionIndex = (moved: readonly number[], boundary: number): number =>
  boundary - moved.filter((index) => index < boundary).length;

/**
 * Moves entries together to a boundary between two others, counted from 0 before the first to the list's length.
 * Null when that changes nothing.
 */
export function moveSlotEntries<T>(
  list: readonly T[],
  indices: readonly number[],
  boundary: number,
): T[] | null {
  const moved = [...new Set(indices)].sort((a, b) => a - b);
  const isInside = (index: number) => Number.isInteger(index) && index >= 0 && index < list.length;
  if (!Number.isInteger(boundary) || boundary < 0 || boundary > list.length) return null;
  if (!moved.length || !moved.every(isInside)) return null;
  const staying = list.filter((_entry, index) => !moved.includes(index));
  const next = staying.toSpliced(insertionIndex(moved, boundary), 0, ...moved.map((index) => list[index]));
  return next.every((entry, index) => Object.is(entry, list[index])) ? null : next;
}

/**
 * Pictures in slots that have names go with these: the first page of a booklet is no spine of a book. What has no place
 * any more waits behind the others until there is one again.
 */
export function followLabels(filled: Filled, before: readonly string[], after: readonly string[]): Filled {
  const isSame = before.length === after.length && before.every((label, slot) => label === after[slot]);
  if (isSame || !after.some((label) => before.includes(label))) return filled;
  const slots = slotsOf(filled);
  const waiting = slots.slice(before.length);
  const placed = after.map((label) => {
    const slot = before.indexOf(label);
    return (slot < 0 ? waiting.shift() : slots[slot]) ?? newSlot("");
  });
  const homeless = slots.filter(
    (slot, at) => slot.image && at < before.length && !after.includes(before[at]),
  );
  const next = [...placed, ...homeless, ...waiting];
  return withSlots(filled, next.slice(0, next.findLastIndex(({ image }) => image) + 1));
}

/** Another picture in a slot: what was cut off the old one means nothing for it, and it is there to be seen. */
export const withImage = (slot: SlotState, image: string): SlotState => ({
  ...slot,
  image,
  hidden: false,
  crop: null,
  trim: null,
});

/**
 * Other pictures in the same places. What was cut off a picture, and how it looks, goes where it goes; when a card
 * begins belongs to its place.
 */
export function refillSlots(slots: readonly SlotState[], images: readonly string[]): readonly SlotState[] {
  const moved = slots.filter(({ image }, at) => image !== images[at]);
  return images.map((image, at) => {
    const place = slots[at];
    if (place?.image === image) return place;
    const from = moved.findIndex((slot) => slot.image === image);
    const [own] = from < 0 ? [] : moved.splice(from, 1);
    const isReplaced = place && !images.includes(place.image);
    const slot = own ?? (isReplaced ? withImage(place, image) : newSlot(image));
    const { startAt: _startAt, from: _from, ...cut } = own?.trim ?? {};
    const trim = { ...cut, startAt: place?.trim?.startAt, from: place?.trim?.from };
    return { ...slot, trim: Object.values(trim).some((value) => value !== undefined) ? trim : null };
  });
}

/** Takes pictures away. Where slots have names the others stay in theirs. */
export function removeTemplateImages(
  slots: readonly SlotState[],
  rows: readonly number[],
  isNamed: boolean,
): readonly SlotState[] {
  if (!isNamed) return slots.filter((_slot, at) => !rows.includes(at));
  const left = slots.map((slot, at) => (rows.includes(at) ? newSlot("") : slot));
  return left.slice(0, left.findLastIndex(({ image }) => image) + 1);
}

/**
 * Adds pictures, as many as there is room for; none goes into the slot `byHand`. Where all others are taken, the first of
 * them goes into the slot that is picked alone, else into the first one.
 */
export function addImages(
  slots: readonly SlotState[],
  images: readonly string[],
  room = Number.POSITIVE_INFINITY,
  picked: ReadonlySet<number> = new Set(),
  byHand = -1,
): readonly SlotState[] {
  if (!images.length) return slots;
  // Slots with names can stand empty between others.
  const free: number[] = [];
  for (let at = 0; at < Math.max(1, Math.floor(room)) && free.length < images.length; at++)
    if (!slots[at]?.image && at !== byHand) free.push(at);
  if (free.length) {
    const length = Math.max(slots.length, free.at(-1)! + 1);
    return Array.from({ length }, (_, at) => {
      const slot = slots[at] ?? newSlot("");
      const image = images[free.indexOf(at)];
      return image ? withImage(slot, image) : slot;
    });
  }
  const [only = 0, ...others] = picked;
  const at = others.length || only >= slots.length ? 0 : only;
  return slots.with(at, withImage(slots[at], images[0]));
}

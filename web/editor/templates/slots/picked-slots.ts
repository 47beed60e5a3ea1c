import { projectSignal } from "@ground/basics";
import { createPreferenceSwitch } from "@ground/settings";

/** Which slots of which template are pointed at, picked and opened. The canvas and the panel show the same ones. */

export interface SlotPlace {
  /** Key of the template. */
  key: string;
  slot: number;
}

/** Marks a part of the panel in which the deletion keys are for itself. */
export const OWN_KEYS = "data-own-keys";

const NONE: ReadonlySet<number> = new Set();
const isSameSet = (a: ReadonlySet<number>, b: ReadonlySet<number>) =>
  a.size === b.size && [...a].every((slot) => b.has(slot));
const isSamePlace = (a: SlotPlace | null, b: SlotPlace | null) => a?.key === b?.key && a?.slot === b?.slot;

const [selection, setSelection] = projectSignal<ReadonlyMap<string, ReadonlySet<number>>>(new Map());

export const getSelectedTemplateSlots = (key: string): ReadonlySet<number> => selection().get(key) ?? NONE;

export function setSelectedTemplateSlots(key: string, slots: ReadonlySet<number>): void {
  if (!key || isSameSet(getSelectedTemplateSlots(key), slots)) return;
  const others = [...selection()].filter(([other]) => other !== key);
  setSelection(new Map(slots.size ? [...others, [key, new Set(slots)]] : others));
}

/** What a press on a slot makes of a selection; between the slots it leaves nothing. */
export function toggleSlotInSelection(
  current: ReadonlySet<number>,
  slot: number | null,
  additive: boolean,
): ReadonlySet<number> {
  if (slot === null) return NONE;
  if (!additive) return new Set([slot]);
  const next = new Set(current);
  if (!next.delete(slot)) next.add(slot);
  return next;
}

export function clearAllSlotSelections(): void {
  if (selection().size) setSelection(new Map());
}

const [hoveredOnCanvas, setHoveredOnCanvas] = projectSignal<SlotPlace | null>(null, { equals: isSamePlace });
const [hoveredInList, setHoveredInList] = projectSignal<SlotPlace | null>(null, { equals: isSamePlace });

export {
  hoveredInList as getListHoveredSlot,
  hoveredOnCanvas as getCanvasHoveredSlot,
  setHoveredInList as setListHoveredSlot,
  setHoveredOnCanvas as setCanvasHoveredSlot,
};

export function clearSlotSelection(key: string): void {
  setSelectedTemplateSlots(key, NONE);
  if (hoveredOnCanvas()?.key === key) setHoveredOnCanvas(null);
}

const [adjusted, setAdjusted] = projectSignal<SlotPlace | null>(null, { equals: isSamePlace });

/** The slot whose editor is open. */
export { adjusted as getAdjustedSlot };

/** The template whose settings have given way to the editor of one of its slots. */
export const [coveredTemplate, setCoveredTemplate] = projectSignal<string | null>(null);

export const openSlotAdjust = (key: string, slot: number): void => void (key && setAdjusted({ key, slot }));
export const closeSlotAdjustFor = (key: string): void => void (adjusted()?.key === key && setAdjusted(null));

const numbers = createPreferenceSwitch("slotNumbers", () => localStorage.getItem("velk.slotNumbers") === "1");

/** Whether cards on the canvas show the numbers of their slots. */
export const getSlotNumbersEnabled = numbers.value;
export const toggleSlotNumbers = (): void => numbers.set(!numbers.value());

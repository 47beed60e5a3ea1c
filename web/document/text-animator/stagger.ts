import { TextUnitOrder } from "@document/world/core";
import { type Box, clamp01 } from "@ground/basics";
import type { WipeDirection } from "./pose";
import type { TextAnimatorSettings } from "./settings";

/** How one progress is shared out among many units. */

/** Shares of the whole progress: what one unit takes, and what lies between the starts of two. */
export interface StaggerWindow {
  w: number;
  step: number;
}

/** `span` in frames, from the first to the last keyframe. */
export function computeStaggerWindow(
  { delay, overlap }: Pick<TextAnimatorSettings, "delay" | "overlap">,
  count: number,
  span: number,
  fps: number,
): StaggerWindow {
  if (count <= 1) return { w: 1, step: 0 };
  if (delay > 0 && span > 0) {
    const unit = Math.max(1, span - delay * fps * (count - 1));
    return { w: unit / span, step: (span - unit) / ((count - 1) * span) };
  }
  const w = 1 / count + clamp01(overlap) * (1 - 1 / count);
  return { w, step: (1 - w) / (count - 1) };
}

/** The progress of the unit that starts at place `rank`. */
export const unitProgress = (progress: number, rank: number, { w, step }: StaggerWindow): number =>
  clamp01((clamp01(progress) - rank * step) / w);

/** The seconds between two units that an overlap comes to. */
export function overlapStaggerSeconds(overlap: number, count: number, span: number, fps: number): number {
  if (count <= 1 || fps <= 0) return 0;
  return (computeStaggerWindow({ delay: 0, overlap }, count, span, fps).step * span) / fps;
}

/** Whether a unit has appeared yet: units appear strictly one after another. */
export function isRevealUnitShown(
  progress: number,
  rank: number,
  count: number,
  easing?: (progress: number) => number,
): boolean {
  const clamped = clamp01(progress);
  const eased = easing ? clamp01(easing(clamped)) : clamped;
  return eased >= (rank + 1) / Math.max(1, count) - 1e-9;
}

/** The part of a box that a wipe has uncovered. */
export function wipeRect({ x, y, width, height }: Box, amount: number, direction: WipeDirection): Box {
  const share = clamp01(amount);
  switch (direction) {
    case "left":
      return { x: x + width * (1 - share), y, width: width * share, height };
    case "up":
      return { x, y: y + height * (1 - share), width, height: height * share };
    case "down":
      return { x, y, width, height: height * share };
    default:
      return { x, y, width: width * share, height };
  }
}

/** The place of each unit in the order in which they start. */
export function computeUnitOrder(count: number, order: TextUnitOrder): number[] {
  const sequence = Array.from({ length: Math.max(0, count) }, (_, unit) => unit);
  const byDistance = (distance: (unit: number) => number) =>
    sequence.sort((a, b) => distance(a) - distance(b) || a - b);
  if (order === TextUnitOrder.REVERSED) sequence.reverse();
  else if (order === TextUnitOrder.CENTER_OUT) byDistance((unit) => Math.abs(unit - (count - 1) / 2));
  else if (order === TextUnitOrder.EDGES_IN) byDistance((unit) => Math.min(unit, count - 1 - unit));
  else if (order === TextUnitOrder.RANDOM) shuffle(sequence);
  const ranks = new Array<number>(sequence.length);
  sequence.forEach((unit, rank) => {
    ranks[unit] = rank;
  });
  return ranks;
}

/** Always the same shuffle for a count. Stored projects rely on it, rounding of the product included. */
function shuffle(sequence: number[]): void {
  let state = (sequence.length * 7919 + 1) | 0;
  for (let last = sequence.length - 1; last > 0; last--) {
    state = (state * 1103515245 + 12345) & 0x7fffffff;
    const other = state % (last + 1);
    [sequence[last], sequence[other]] = [sequence[other], sequence[last]];
  }
}

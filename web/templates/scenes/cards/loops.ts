import type { TemplateParams } from "@document/world/templates";
import { clampRound } from "@ground/basics";
import { cyclesOf } from "../../draw/params";

/** Numbers that families need at once, without anything in 3D. */

/** The number of cards in a scene, whatever is stored. */
export const cardCount = (count: number): number => clampRound(count, 2, 100);
/** How many pictures have a card. */
export const cardPlaces = ({ count }: TemplateParams): number => cardCount(Number(count));

type Timing = Readonly<Record<"cycles" | "duration" | "delay", number>>;

/** The loop of a scene that goes from card to card and rests at each. */
export function stepLoopSeconds(read: Timing & { readonly count: number }): number {
  const steps = Math.max(1, cyclesOf(read) * cardCount(read.count));
  return Math.max(0.5, read.duration) + Math.max(0, read.delay) * steps;
}

/** The loop of a scene that turns by an angle, rests, and does so again. */
export const turnLoopSeconds = (read: Timing): number =>
  (Math.max(0.5, read.duration) + Math.max(0, read.delay)) * cyclesOf(read);

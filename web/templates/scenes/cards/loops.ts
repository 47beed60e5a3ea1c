import { clampRound } from "@engine/basics";
import type { TemplateParams } from "@engine/world/templates";
import { cyclesOf, type Numbers } from "../../draw/params";

/** Numbers that families need at once, without anything in 3D. */

/** The number of cards in a scene, whatever is stored. */
export const cardCount = (count: number): number => clampRound(count, 2, 100);
/** How many pictures have a card. */
export const cardPlaces = ({ count }: TemplateParams): number => cardCount(Number(count));

/** The loop of a scene that goes from card to card and rests at each. */
export function stepLoopSeconds(read: Numbers<"cycles" | "count" | "duration" | "delay">): number {
  const steps = Math.max(1, cyclesOf(read) * cardCount(read.number("count")));
  return Math.max(0.5, read.number("duration")) + Math.max(0, read.number("delay")) * steps;
}

/** The loop of a scene that turns by an angle, rests, and does so again. */
export const turnLoopSeconds = (read: Numbers<"cycles" | "duration" | "delay">): number =>
  (Math.max(0.5, read.number("duration")) + Math.max(0, read.number("delay"))) * cyclesOf(read);

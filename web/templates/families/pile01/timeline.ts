import type { TemplateParams } from "@document/world/templates";
import { clamp, clampRound } from "@ground/basics";
import { type BezierEasing, evaluateEasing } from "../../draw/easing";
import { PILE } from "./settings";

export const PILE_TICKS_PER_SECOND = 60;
const MAX_COUNT = 64;

const ticks = (seconds: number, least: number) =>
  Math.max(least, Math.round(seconds * PILE_TICKS_PER_SECOND));

/** How long the pile takes to grow, to rest and to go. All lengths are in ticks. */
export function pileTimeline(params: TemplateParams) {
  const read = PILE.read(params);
  const isEndless = read.endless;
  const count = clampRound(read.count, 1, MAX_COUNT);
  const cycles = isEndless ? 1 : clampRound(read.cycles, 1, 4);
  const cards = count * cycles;
  /** From one card to the next. */
  const pause = ticks(read.duration, 1);
  const isEmptyFirst = !isEndless && read.startEmpty;
  const lead = isEmptyFirst ? pause : 0;
  const forward = lead + cards * pause + (isEndless ? 0 : ticks(read.hold, 0));
  const leaving = isEmptyFirst ? cards : cards - 1;
  const exitLength = clamp(read.exitLength, 0, 5);
  const isLeaving = !isEndless && read.exit && leaving > 0 && exitLength > 0;
  const reverse = isLeaving ? Math.max(leaving, ticks(exitLength, 0)) : 0;
  return {
    ...read,
    isEndless,
    count,
    cycles,
    cards,
    pause,
    lead,
    forward,
    leaving,
    reverse,
    total: forward + reverse,
    leavesFromBottom: read.exitFrom === "bottom",
  };
}

export type Pile = ReturnType<typeof pileTimeline>;

const STRIDE = 1 / 256;

/** The first progress from a start on at which an easing reaches a target. */
function inverseEasingFrom(target: number, easing: Readonly<BezierEasing>, start: number): number {
  let [low, high] = [start, start];
  while (high < 1 && evaluateEasing(high, easing) < target) {
    low = high;
    high = Math.min(1, high + STRIDE);
  }
  for (let round = 0; round < 32; round++) {
    const middle = (low + high) / 2;
    if (evaluateEasing(middle, easing) < target) low = middle;
    else high = middle;
  }
  return high;
}

/** The tick at which each card drops: never two at once, and soon enough for those after it. */
export function entryTicks({ cards, pause, lead, bezier }: Pile): number[] {
  const span = cards * pause;
  const entries = [lead];
  let progress = 0;
  for (let card = 1; card < cards; card++) {
    progress = inverseEasingFrom(card / cards, bezier, progress);
    const wanted = Math.max(entries[card - 1] + 1, lead + Math.round(progress * span));
    entries.push(Math.min(lead + span - (cards - card), wanted));
  }
  return entries;
}

const range = (from: number, to: number) =>
  Array.from({ length: Math.max(0, to - from) }, (_, at) => from + at);

/** All cards lie there all the time: the lowest one goes to the top again and again. */
function pileEndlessOrder({ count, pause }: Pile, tick: number): number[] {
  const newest = Math.floor(tick / pause);
  return range(0, count).map((place) => (newest + 1 + place) % count);
}

function pileVisibleRange(pile: Pile, entries: readonly number[], tick: number): [from: number, to: number] {
  const { cards, forward, leaving, reverse, leavesFromBottom } = pile;
  if (tick < forward) return [0, entries.filter((entry) => entry <= tick).length];
  const gone = Math.min(leaving, 1 + Math.floor(((tick - forward) * leaving) / reverse));
  return leavesFromBottom ? [gone, cards] : [0, cards - gone];
}

/** The cards that lie on the pile at a tick of its loop, the lowest first. */
export const cardsOnPile = (pile: Pile, entries: readonly number[], tick: number): number[] =>
  pile.isEndless ? pileEndlessOrder(pile, tick) : range(...pileVisibleRange(pile, entries, tick));

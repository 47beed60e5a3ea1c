import { type Box, clamp, type Size } from "@ground/basics";
import type { Thing } from "./arrange";

/** Along one side of a frame: what gives way and what grows when that gets another length. */

/** By how much of a side something may miss the middle, or an edge, and still be meant to lie there. */
const OFF_MIDDLE = 0.02;
const OFF_EDGE = 0.006;
/** Gaps are cut down to this share of the frame's shorter side before anything gets smaller. */
const LEAST_GAP = 0.05;
/** So many times that much stays as long as wider gaps can give way. */
const KEPT_GAP = 2;
/** Lines and dots, as a share of a side: they stay as they are. */
const SMALL = 0.03;
/** How much more pictures give way than words. */
const PICTURES_FIRST = 0.5;
export const SMALLEST = 0.1;

export interface Span {
  from: number;
  to: number;
}

/** A part of a side, by what lies there. */
interface Stretch extends Span {
  kind: "words" | "picture" | "gap";
  /** How small words may get here at most, and how large they may be. */
  least: number;
  most: number;
  /**
   * What a larger frame has to give goes first to pictures from edge to edge of its other side, then to where nothing is, or
   * a picture that may stand freely there. The room that a panel leaves around its words stays as it is.
   */
  grows: "first" | "then" | "never";
}

/** One side of a frame with all that lies along it. */
export interface Axis {
  along: "x" | "y";
  side: number;
  target: number;
  leastGap: number;
  stretches: Stretch[];
  /** Where something lies in the middle, both halves are filled apart, so that it stays there. */
  halves: Stretch[][] | null;
  /** How far things stand from the beginning and from the end, on average. */
  free: [number, number];
  /** To which end something keeps that has more room than it needs. */
  holdOf(span: Span): "start" | "middle" | "end";
}

export const lengthOf = ({ from, to }: Span): number => to - from;
const sum = (values: readonly number[]): number => values.reduce((all, value) => all + value, 0);
export const spanOf = ({ x, y, width, height }: Box, along: "x" | "y"): Span =>
  along === "x" ? { from: x, to: x + width } : { from: y, to: y + height };

export const reaches = ({ from, to }: Span, side: number): boolean =>
  from <= OFF_EDGE * side && to >= (1 - OFF_EDGE) * side;
const isInMiddle = ({ from, to }: Span, side: number): boolean =>
  Math.abs(from + to - side) <= 2 * OFF_MIDDLE * side;

/** Whether it goes from edge to edge, and still should. */
export const isStretched = ({ box, kind, canBeCut }: Thing, along: "x" | "y", side: number): boolean =>
  (kind === "panel" || !!canBeCut) && reaches(spanOf(box, along), side);

function readStretches(things: readonly Thing[], along: "x" | "y", { width, height }: Size, cut?: number) {
  const [side, across] = along === "x" ? [width, height] : [height, width];
  const spans = things
    .filter((thing) => !isStretched(thing, along, side))
    .map((thing) => {
      const { from, to } = spanOf(thing.box, along);
      const isSmall = to - from < SMALL * side;
      const isBand = isStretched(thing, along === "x" ? "y" : "x", across);
      const span = { from: clamp(from, 0, side), to: clamp(to, 0, side) };
      const least = isSmall ? 1 : (thing.least ?? 0);
      const most = isSmall ? 1 : (thing.most ?? 1);
      return { ...span, kind: isSmall ? "words" : thing.kind, isBand, isFree: thing.isFree, least, most };
    });
  const edges = [
    0,
    side,
    ...(cut === undefined ? [] : [cut]),
    ...spans.flatMap(({ from, to }) => [from, to]),
  ];
  const places = [...new Set(edges)].sort((a, b) => a - b);
  const stretches = places.slice(1).map((to, at): Stretch => {
    const from = places[at]!;
    const here = spans.filter((span) => span.from <= from && span.to >= to);
    const kind = (["words", "picture"] as const).find((one) => here.some((span) => span.kind === one));
    const hasRoom = along === "x" && kind === "picture" && here.every(({ isFree }) => !isFree);
    const isBand = kind === "picture" && here.some((span) => span.isBand);
    const grows = isBand ? "first" : hasRoom || !here.length ? "then" : "never";
    const said = here.filter((span) => span.kind === "words");
    const [least, most] = [said.map((span) => span.least), said.map((span) => span.most)];
    return {
      from,
      to,
      kind: kind ?? "gap",
      grows,
      least: Math.max(0, ...least),
      most: Math.max(0, ...most),
    };
  });
  // A frame has a margin on either side, if only one without a length.
  const margin = (at: number): Stretch[] => [
    { from: at, to: at, kind: "gap", grows: "then", least: 0, most: 1 },
  ];
  return [
    ...(stretches[0]?.kind === "gap" ? [] : margin(0)),
    ...stretches,
    ...(stretches.at(-1)?.kind === "gap" ? [] : margin(side)),
  ];
}

export function readAxis(things: readonly Thing[], along: "x" | "y", before: Size, after: Size): Axis {
  const [side, target] = along === "x" ? [before.width, after.width] : [before.height, after.height];
  const spans = things
    .filter((thing) => !isStretched(thing, along, side))
    .map(({ box }) => spanOf(box, along));
  const middles = spans.filter((span) => isInMiddle(span, side));
  const others = spans.filter((span) => !isInMiddle(span, side));
  const holdOf = (span: Span) => {
    const isShared = (edge: "from" | "to") =>
      along === "x" &&
      others.some((other) => Math.abs(other[edge] - span[edge]) <= 2 && lengthOf(other) !== lengthOf(span));
    // What begins where lines do that aren't centred is as long as the frame by chance.
    if (isShared("from")) return "start";
    if (isShared("to")) return "end";
    if (isInMiddle(span, side)) return "middle";
    return span.from + span.to < side ? "start" : "end";
  };
  const isCentred = middles.some((span) => holdOf(span) === "middle");
  const stretches = readStretches(things, along, before, isCentred ? side / 2 : undefined);
  // Lines of several lengths begin at one margin: what they leave free at their ends counts, not what the longest does.
  const freeOf = (values: number[]) =>
    along === "x" ? sum(values) / Math.max(1, values.length) : Math.min(side, ...values);
  return {
    ...{ along, side, target },
    leastGap: LEAST_GAP * Math.min(after.width, after.height),
    stretches,
    halves: isCentred
      ? [stretches.filter(({ to }) => to <= side / 2), stretches.filter(({ from }) => from >= side / 2)]
      : null,
    free: [
      freeOf(spans.map(({ from }) => Math.max(0, from))),
      freeOf(spans.map(({ to }) => Math.max(0, side - to))),
    ],
    holdOf,
  };
}

const totalOf = (stretches: readonly Stretch[], kind: Stretch["kind"], most = Number.POSITIVE_INFINITY) =>
  sum(stretches.filter((one) => one.kind === kind).map((one) => Math.min(most, lengthOf(one))));

/** How large words are when all others have a scale. */
export const scaleOfWords = ({ least = 0, most = 1 }: Pick<Thing, "least" | "most">, scale: number): number =>
  Math.min(most, Math.max(least, scale));

/** What words take up when they get smaller, as far as they may. */
const wordsTaking = (stretches: readonly Stretch[], scale: number): number =>
  sum(stretches.map((one) => (one.kind === "words" ? lengthOf(one) * scaleOfWords(one, scale) : 0)));

/** The largest value between two for which something holds; the lower one where it never does. */
function largest(low: number, high: number, holds: (value: number) => boolean): number {
  if (holds(high)) return high;
  let [from, to] = [low, high];
  for (let round = 0; round < 30; round++) {
    const middle = (from + to) / 2;
    if (holds(middle)) from = middle;
    else to = middle;
  }
  return from;
}

/** How large words can be so that all finds room. */
function wordsFitting(stretches: readonly Stretch[], room: number, leastGap: number): number {
  const left = room - totalOf(stretches, "gap", leastGap);
  const pictures = PICTURES_FIRST * totalOf(stretches, "picture");
  return largest(SMALLEST, 1, (scale) => wordsTaking(stretches, scale) + scale * pictures <= left);
}

/** Who gets what a larger frame has to give: a picture that fills its width, else the widest gap, else the margins. */
function sharesOf(stretches: readonly Stretch[], [before, after]: [number, number]): number[] {
  const those = (when: Stretch["grows"], isMeant: (at: number) => boolean = () => true) =>
    stretches.map((one, at) => (one.grows === when && isMeant(at) ? lengthOf(one) : 0));
  const bands = those("first");
  if (sum(bands)) return bands;
  const last = stretches.length - 1;
  const margins = those("then", (at) => at === 0 || at === last);
  const inner = those("then", (at) => at > 0 && at < last);
  const widest = Math.max(...inner);
  if (widest > 1.5 * Math.max(...margins)) return inner.map((length) => (length >= widest / 2 ? length : 0));
  const [atStart, atEnd] = [Number(before >= after / 2), Number(after >= before / 2)];
  return stretches.map((_one, at) => (at === 0 ? atStart : at === last ? atEnd : 0));
}

/** The lengths of all stretches in the new frame, with words of a given size. */
function fill(
  stretches: readonly Stretch[],
  room: number,
  words: number,
  leastGap: number,
  free: [number, number],
): number[] {
  const left = room - wordsTaking(stretches, words);
  const pictures = totalOf(stretches, "picture");
  const lengths = (picture: number, gapOf: (length: number) => number) =>
    stretches.map((one) => {
      const length = lengthOf(one);
      if (one.kind === "words") return scaleOfWords(one, words) * length;
      return one.kind === "picture" ? picture * length : gapOf(length);
    });
  const gaps = totalOf(stretches, "gap");
  const spare = left - pictures - gaps;
  if (spare >= 0) {
    const shares = sharesOf(stretches, free);
    const all = sum(shares);
    return lengths(1, (length) => length).map((length, at) =>
      all
        ? length + (spare * shares[at]!) / all
        : length + (at === 0 || at === shares.length - 1 ? spare / 2 : 0),
    );
  }
  // Wide gaps give way first, each by its share: what stands near an edge or another line stays as near.
  const near = KEPT_GAP * leastGap;
  const kept = totalOf(stretches, "gap", near);
  if (left >= pictures + kept) {
    const share = (left - pictures - kept) / Math.max(1, gaps - kept);
    return lengths(1, (length) => Math.min(length, near) + share * Math.max(0, length - near));
  }
  const least = totalOf(stretches, "gap", leastGap);
  if (left >= pictures + least) {
    const fits = (most: number) => totalOf(stretches, "gap", most) <= left - pictures;
    const most = largest(leastGap, near, fits);
    return lengths(1, (length) => Math.min(length, most));
  }
  if (pictures && left > least)
    return lengths((left - least) / pictures, (length) => Math.min(length, leastGap));
  const share = least ? Math.max(0, left) / least : 1;
  return lengths(0, (length) => share * Math.min(length, leastGap));
}

/** Where each place of a side comes to lie. What is beyond an edge stays as far beyond it. */
export function wayOf({ side, target, leastGap, stretches, halves, free }: Axis, words: number) {
  if (side === target && words === 1) return (place: number) => place;
  const parts = halves ?? [stretches];
  const lengths = parts.flatMap((part, at) =>
    // The half that begins in the middle has its margin at its end.
    fill(part, target / parts.length, words, leastGap, halves ? (at ? [0, 1] : [1, 0]) : free),
  );
  return (place: number): number => {
    if (place <= 0) return place;
    if (place >= side) return target + place - side;
    let start = 0;
    for (const [at, stretch] of parts.flat().entries()) {
      const length = lengthOf(stretch);
      if (place <= stretch.to && length) return start + (lengths[at]! * (place - stretch.from)) / length;
      start += lengths[at]!;
    }
    return target;
  };
}

/** How large words can be in both directions, and whether the middle can be kept. */
export function wordsOn(axis: Axis): number {
  const { target, leastGap, stretches, halves } = axis;
  const together = wordsFitting(stretches, target, leastGap);
  if (!halves) return together;
  const apart = Math.min(...halves.map((half) => wordsFitting(half, target / 2, leastGap)));
  if (apart >= 0.9 * together) return apart;
  axis.halves = null;
  return together;
}

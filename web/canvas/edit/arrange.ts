import { type Box, clamp, type Size } from "@ground/basics";
import {
  isStretched,
  lengthOf,
  reaches,
  readAxis,
  SMALLEST,
  type Span,
  scaleOfWords,
  spanOf,
  wayOf,
  wordsOn,
} from "./arrange-side";

/** How what lies in a frame is arranged anew when the frame gets another shape, as a person would do it. */

export interface Thing {
  box: Box;
  /** Words get smaller only where pictures do, and less. A panel takes any shape around what lies on it. */
  kind: "words" | "picture" | "panel";
  /** A picture that may be cut: one that goes from edge to edge still does. */
  canBeCut?: boolean;
  /** How small words may get at most, so that they can still be read, and how large they may be. */
  least?: number;
  most?: number;
  /** Whether it takes the box that comes of the others. */
  isFree?: boolean;
}

/** Smaller letters can't be read on a phone, which shows a frame as large as it can. */
export const smallestLetters = ({ width, height }: Size): number =>
  Math.round(Math.min(width, height) * (width > 1.2 * height ? 0.013 : 0.026));

export interface Arranged extends Box {
  /** How much larger it is, and all that it holds; null where it takes the box, whatever shape that has. */
  scale: number | null;
}

const isIn = (inner: Box, outer: Box): boolean =>
  inner.x >= outer.x - 1 &&
  inner.y >= outer.y - 1 &&
  inner.x + inner.width <= outer.x + outer.width + 1 &&
  inner.y + inner.height <= outer.y + outer.height + 1;

interface Role extends Thing {
  isFree: boolean;
  /** The picture on which it lies, and stays. */
  host: number | null;
}

const canChange = ({ kind, canBeCut }: Thing): boolean => kind === "panel" || !!canBeCut;

function rolesOf(things: readonly Thing[], { width, height }: Size): Role[] {
  const roles = things.map((thing, at): Role => {
    const { box, kind } = thing;
    const isBand = reaches(spanOf(box, "x"), width) || reaches(spanOf(box, "y"), height);
    const held = things.slice(at + 1).filter((other) => isIn(other.box, box));
    const holds = kind === "panel" ? held.length > 0 : held.some((other) => other.kind === "words");
    const isFree = canChange(thing) && (holds || isBand);
    return { ...thing, kind: kind === "panel" && !isFree ? "picture" : kind, isFree, host: null };
  });
  for (const [at, role] of roles.entries()) {
    const isHost = (one: Role) => one.kind === "picture" && !one.isFree && isIn(role.box, one.box);
    const host = roles.slice(0, at).findLastIndex(isHost);
    if (host >= 0) role.host = host;
  }
  return roles;
}

/** Whether something covers a frame, and still should in another size. */
const isGround = ({ box, kind }: Thing, { width, height }: Size): boolean =>
  kind !== "words" && reaches(spanOf(box, "x"), width) && reaches(spanOf(box, "y"), height);

function coverAgain(ground: Thing, before: Size, after: Size): Arranged {
  const { x, y, width, height } = ground.box;
  if (canChange(ground)) {
    const size = { width: width + after.width - before.width, height: height + after.height - before.height };
    return { x, y, ...size, scale: null };
  }
  const scale = Math.max(after.width / before.width, after.height / before.height);
  return {
    x: after.width / 2 + scale * (x - before.width / 2),
    y: after.height / 2 + scale * (y - before.height / 2),
    ...{ width: scale * width, height: scale * height, scale },
  };
}

/** How well things are arranged: by the one that has become smallest. */
const leastScale = (arranged: readonly Arranged[]): number =>
  Math.min(1, ...arranged.map(({ scale }) => scale ?? 1));

/** What stands side by side, below each other, in a frame of its own; null where it has no columns. */
function stackColumns(
  things: readonly Thing[],
  { width, height }: Size,
): (Size & { things: Thing[] }) | null {
  const columns: { from: number; to: number; members: Thing[] }[] = [];
  for (const thing of things.toSorted((a, b) => a.box.x - b.box.x)) {
    const { from, to } = spanOf(thing.box, "x");
    const last = columns.at(-1);
    if (!last || from >= last.to - 1) columns.push({ from, to, members: [thing] });
    else {
      last.to = Math.max(last.to, to);
      last.members.push(thing);
    }
  }
  if (columns.length < 2) return null;
  const free = [columns[0]!.from, width - columns.at(-1)!.to].filter((margin) => margin > 1);
  const margin = free.length ? Math.min(...free) : 0.05 * width;
  const isFlush = ({ from, to }: Span, side: number) => from <= 1 || to >= side - 1;
  const widest = Math.max(...columns.map((one) => lengthOf(one) + (isFlush(one, width) ? 0 : 2 * margin)));
  const moved = new Map<Thing, Thing>();
  let [bottom, wasFlush] = [0, true];
  for (const column of columns) {
    const { from, members } = column;
    const top = Math.min(...members.map(({ box }) => box.y));
    const end = Math.max(...members.map(({ box }) => box.y + box.height));
    const isWhole = top <= 1 && end >= height - 1;
    const start = bottom + (isWhole && wasFlush ? 0 : margin);
    const left = isFlush(column, width) ? 0 : margin;
    for (const thing of members) {
      const { box } = thing;
      const isBand = !left && box.width >= lengthOf(column) - 1;
      const place = { x: box.x - from + left, y: box.y - top + start };
      moved.set(thing, { ...thing, box: { ...box, ...place, width: isBand ? widest : box.width } });
    }
    bottom = start + end - top;
    wasFlush = isWhole;
  }
  return {
    ...{ width: widest, height: bottom + (wasFlush ? 0 : margin) },
    things: things.map((thing) => moved.get(thing)!),
  };
}

const LEAST_BESIDE_PRINT = 0.4;
/** By how much larger things have to be for columns to become rows. */
const WORTH_STACKING = 1.25;

/**
 * The boxes of all things in a frame of another size. None is lost, and what stood above another still does; what stood
 * beside it may come to stand above it in a narrow frame.
 */
export function arrange(things: readonly Thing[], before: Size, after: Size): Arranged[] {
  const grounds = things.map((thing) => isGround(thing, before));
  const others = things.filter((_thing, at) => !grounds[at]);
  let arranged = arrangeInRows(others, before, after);
  const isNarrower = after.width / after.height < before.width / before.height;
  const stack = isNarrower && leastScale(arranged) < 1 ? stackColumns(others, before) : null;
  if (stack) {
    const stacked = arrangeInRows(stack.things, stack, after);
    if (leastScale(stacked) > WORTH_STACKING * leastScale(arranged)) arranged = stacked;
  }
  let next = 0;
  return things.map((thing, at) => (grounds[at] ? coverAgain(thing, before, after) : arranged[next++]!));
}

/** What has to be moved across together: what stands side by side, and lines that begin or end below each other. */
function rowsOf(things: readonly Role[], { width }: Size): Role[][] {
  const rows: Role[][] = [];
  const isApart = (one: Role, other: Role) => {
    const [a, b] = [one.box, other.box];
    const isBeside = a.y < b.y + b.height && b.y < a.y + a.height;
    const isAligned = [a.x - b.x, a.x + a.width - b.x - b.width].some((off) => Math.abs(off) <= 2);
    return !isBeside && !isAligned;
  };
  for (const thing of things) {
    if (isStretched(thing, "x", width)) continue;
    const [apart, together] = [rows.filter((row) => row.every((one) => isApart(one, thing))), [thing]];
    for (const row of rows) if (!apart.includes(row)) together.push(...row);
    rows.splice(0, rows.length, ...apart, together);
  }
  return rows;
}

function arrangeInRows(things: readonly Thing[], before: Size, after: Size): Arranged[] {
  const roles = rolesOf(things, before);
  const placed = roles.filter(({ host }) => host === null);
  const rows = rowsOf(placed, before).map((members) => {
    const axis = readAxis(members, "x", before, after);
    const words = wordsOn(axis);
    for (const member of members) member.most = Math.max(words, member.least ?? 0);
    return { members, axis, words };
  });
  const down = readAxis(placed, "y", before, after);
  const words = Math.max(SMALLEST, wordsOn(down));
  // Small print that has all else give way isn't worth it.
  if (
    Math.min(words, ...rows.map((row) => row.words)) < LEAST_BESIDE_PRINT &&
    things.some(({ least }) => least)
  )
    return arrangeInRows(
      things.map((thing) => ({ ...thing, least: 0 })),
      before,
      after,
    );
  const wayDown = wayOf(down, words);
  const whole = { axis: readAxis([], "x", before, after), way: (place: number) => place };
  const across = new Map(
    rows.flatMap(({ members, axis, words: most }) => {
      const way = wayOf(axis, Math.min(most, words));
      return members.map((member) => [member, { axis, way }] as const);
    }),
  );

  const arranged: Arranged[] = [];
  for (const role of roles) {
    const { box, kind, isFree } = role;
    if (role.host !== null) {
      const [host, { x, y, scale }] = [roles[role.host]!.box, arranged[role.host]!];
      const by = scale ?? 1;
      const place = { x: x + by * (box.x - host.x), y: y + by * (box.y - host.y) };
      arranged.push({ ...place, width: by * box.width, height: by * box.height, scale: by });
      continue;
    }
    const spans = [across.get(role) ?? whole, { axis: down, way: wayDown }].map(({ axis, way }) => {
      const { along, side, target, holdOf } = axis;
      const { from, to } = spanOf(box, along);
      const now = isStretched(role, along, side)
        ? { from, to: target + to - side }
        : { from: way(from), to: way(to) };
      return { length: to - from, now, hold: holdOf({ from, to }) };
    });
    const [x, y] = spans.map(({ now }) => now) as [Span, Span];
    if (isFree) {
      arranged.push({ x: x.from, y: y.from, width: lengthOf(x), height: lengthOf(y), scale: null });
      continue;
    }
    const room = Math.min(...spans.map(({ now, length }) => lengthOf(now) / Math.max(1, length)));
    const scale = kind === "words" ? scaleOfWords(role, words) : clamp(room, SMALLEST, 1);
    const [left, top] = spans.map(({ now, length, hold }) => {
      const free = lengthOf(now) - scale * length;
      return now.from + { start: 0, middle: free / 2, end: free }[hold];
    }) as [number, number];
    arranged.push({ x: left, y: top, width: scale * box.width, height: scale * box.height, scale });
  }
  return arranged;
}

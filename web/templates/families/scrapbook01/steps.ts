import type { Random } from "@ground/basics";
import { clampRound, positiveModulo } from "@ground/basics";
import { keyedRandom } from "../../draw/random";
import type { Grid, Scrapbook } from "./family";

const indices = (count: number) => Array.from({ length: count }, (_, index) => index);

/** From the top left corner down, right, up and back to the left, then the same one ring further in. */
function spiral({ cols, rows }: Grid): number[] {
  const order: number[] = [];
  let [left, right, top, bottom] = [0, cols - 1, 0, rows - 1];
  while (left <= right && top <= bottom) {
    for (let row = top; row <= bottom; row++) order.push(row * cols + left);
    for (let col = ++left; col <= right; col++) order.push(bottom * cols + col);
    bottom--;
    if (left <= right) for (let row = bottom; row >= top; row--) order.push(row * cols + right);
    right--;
    if (top <= bottom) for (let col = right; col >= left; col--) order.push(top * cols + col);
    top++;
  }
  return order;
}

function shuffled(count: number, seed: number): number[] {
  const order = indices(count);
  const random = keyedRandom(seed, 0, "order-shuffle");
  for (let last = count - 1; last > 0; last--) {
    const other = Math.floor(random() * (last + 1));
    [order[last], order[other]] = [order[other], order[last]];
  }
  return order;
}

/** The pieces of a grid in the order in which they change. */
export function scrapbookOrder(name: string, grid: Grid, seed: number): number[] {
  const { cols, rows } = grid;
  const rowMajor = indices(cols * rows);
  const byColumns = indices(cols).map((col) => indices(rows).map((row) => row * cols + col));
  const byRows = indices(rows).map((row) => indices(cols).map((col) => row * cols + col));
  const snake = (lines: number[][]) => lines.flatMap((line, at) => (at % 2 ? line.toReversed() : line));
  const sortedBy = (diagonal: (row: number, col: number) => number) => {
    const rank = (piece: number) => diagonal(Math.floor(piece / cols), piece % cols);
    return rowMajor.sort((a, b) => rank(a) - rank(b));
  };
  switch (name) {
    case "reverse":
      return rowMajor.reverse();
    case "column-major":
      return byColumns.flat();
    case "serpentine":
      return snake(byRows);
    case "column-serpentine":
      return snake(byColumns);
    case "spiral":
      return spiral(grid);
    case "diagonal":
      return sortedBy((row, col) => row + col);
    case "anti-diagonal":
      return sortedBy((row, col) => row + cols - 1 - col);
    case "random":
      return shuffled(cols * rows, seed);
    default:
      return rowMajor;
  }
}

/** What a piece shows at a step. */
export interface PieceState {
  piece: number;
  card: number;
  /** Shares of the largest nudge, from -1 to 1. */
  x: number;
  y: number;
  /** Degrees. */
  tilt: number;
}

/** The step of the loop at a second. */
export const scrapbookStepAt = ({ steps, stepFps }: Scrapbook, time: number): number =>
  positiveModulo(Math.floor(time * stepFps + 1e-6), steps);

/** Degrees by which a piece lies askew: lopsided ones lie nearly straight but for a few. */
function jitterTilt(random: Random, most: number, isLopsided: boolean): number {
  const isFirm = isLopsided && random() < 0.2;
  return isFirm
    ? -(0.33 * most + random() * 0.67 * most)
    : (2 * random() - 1) * most * (isLopsided ? 0.08 : 1);
}

/** How a piece lies after one of its moves. */
function regionJitter({ seed, jitterRot, jitterSpread }: Scrapbook, move: number, piece: number) {
  const random = keyedRandom(seed, move, "jitter", piece);
  const [x, y] = [2 * random() - 1, 2 * random() - 1];
  const most = Math.max(0, jitterRot);
  return { x, y, tilt: jitterTilt(random, most, jitterSpread === "lopsided") };
}

/** The pieces that are there at a step of the loop, by their place in the frame. */
export function scrapbookStepState(book: Scrapbook, step: number): PieceState[] {
  const { grid, pieces, count, isBoard } = book;
  const order = scrapbookOrder(book.order, grid, book.seed);
  const placeOf = new Map(order.map((piece, place) => [piece, place]));
  const stateAt = isBoard ? scrapbookRevealCycle(book, step) : deckAt(book, step);
  const jitter = book.jitterMode;

  return indices(pieces).flatMap((piece): PieceState[] => {
    const state = stateAt(placeOf.get(piece)!);
    if (!state) return [];
    // With "per-flip" a card lies still but for the steps at which it changes.
    const move = jitter === "fixed" ? 0 : jitter === "per-flip" ? state.change : step;
    return [{ piece, card: (isBoard ? piece : state.turns) % count, ...regionJitter(book, move, piece) }];
  });
}

/** By the place of a piece in the order: the cards that it has turned, and a number for the change at this step. */
type StateAt = (place: number) => { turns: number; change: number } | null;

/** How many cards were turned after so many steps, and whether one is turned at this one. */
function advanceThroughPattern(step: number, pattern: readonly number[]) {
  const sum = pattern.reduce((total, length) => total + length, 0);
  const rest = step % sum;
  const isLate = rest >= pattern[0];
  const advances = Math.floor(step / sum) * pattern.length + (isLate ? 1 : 0);
  return { advances, isFlipStep: rest === (isLate ? pattern[0] : 0) };
}

/** Each piece of a deck turns its card a little later than the one before it. */
function deckAt({ pattern, pieces, ...book }: Scrapbook, step: number): StateAt {
  const lead = clampRound(book.lead, 0, 24);
  return (place) => {
    const { advances, isFlipStep } = advanceThroughPattern(step + (pieces - 1 - place) * lead, pattern);
    return { turns: advances, change: isFlipStep ? 1 + advances : 0 };
  };
}

/** The cards of a board come one by one, stay, and go one by one. */
function scrapbookRevealCycle({ period, full, pieces, leavesFirst }: Scrapbook, step: number): StateAt {
  return (place) => {
    const comes = place * period;
    const lastStep = full + (leavesFirst ? place : pieces - 1 - place) * period - 1;
    if (step < comes || step > lastStep) return null;
    return { turns: 0, change: step === comes ? 1 : step === lastStep ? 2 : 0 };
  };
}

import { clamp, clampRound, positiveModulo } from "@ground/basics";
import type { Card, PlaceCards } from "../../draw/cards";
import { type BezierEasing, evaluateEasing } from "../../draw/easing";
import { getAspectRatioParam } from "../../draw/params";
import { cardsInView, turnWall, viewOfTurned } from "../../draw/wall";
import { COLUMN_STEP, FRAMES_IMAGE_MODULUS, readFrames } from "./family";

/** A cycle counts so many frames. */
const FRAMES_CYCLE_FRAMES = 246;
/** How wide a card is in a frame of the reference's width, and how far apart its columns are. */
const FRAMES_REFERENCE_WIDTH = 1080;
const FRAMES_REFERENCE_CARD = 762;
const FRAMES_COLUMN_PITCH = 811.88;
/** How far each row that never stops in the middle lies to the side. */
const FRAMES_ROWS = [0, 150, 500, -951, 696, -280, 1155, -393, 727, 0, 371, -716];
const MAX_TILT = 15;

interface ScrollKey {
  frame: number;
  row: number;
}

/** When the wall has scrolled to which row: a few moves with rests between them, then as it was. */
export function framesRowKeys(rowsSkipped: number, rest: number): ScrollKey[] {
  const moves = rowsSkipped === 1 ? 3 : 4;
  const length = (FRAMES_CYCLE_FRAMES - rest * (moves - 1)) / moves;
  const keys = [{ frame: 0, row: 0 }];
  for (let move = 1; move <= moves; move++) {
    const row = move * (rowsSkipped + 1);
    const frame = move * length + (move - 1) * rest;
    keys.push({ frame, row });
    if (rest > 0 && move < moves) keys.push({ frame: frame + rest, row });
  }
  return keys;
}

function sampleEasedKeys(keys: readonly ScrollKey[], frame: number, easing: Readonly<BezierEasing>): number {
  const next = keys.findIndex((key) => key.frame > frame);
  if (next <= 0) return keys[next ? keys.length - 1 : 0].row;
  const [from, to] = [keys[next - 1], keys[next]];
  const share = (frame - from.frame) / (to.frame - from.frame);
  return from.row + (to.row - from.row) * evaluateEasing(share, easing);
}

/** Columns repeat after so many. */
const COLUMN_KINDS = FRAMES_IMAGE_MODULUS / COLUMN_STEP;
const numberings = new Map<string, readonly [perRow: number, perColumn: number]>();

/**
 * How the places of a wall are numbered: one after another, row by row, so that each picture appears; but neighbours
 * show different ones, as far as there are enough.
 */
function numberingOf(rows: number, count: number): readonly [perRow: number, perColumn: number] {
  const key = `${rows} ${count}`;
  let best = numberings.get(key);
  if (best) return best;
  best = [COLUMN_KINDS, 1];
  let least = Infinity;
  const steps = Array.from({ length: Math.min(count, 12) }, (_, step) => step);
  for (const [perRow, perColumn] of [best, ...steps.flatMap((a) => steps.map((b) => [a, b] as const))]) {
    const at = (row: number, kind: number) => (row * perRow + kind * perColumn) % count;
    const seen = new Set<number>();
    let faults = 0;
    for (let row = 0; row < rows; row++) {
      for (let kind = 0; kind < COLUMN_KINDS; kind++) {
        const own = at(row, kind);
        seen.add(own);
        if (own === at(row, (kind + 1) % COLUMN_KINDS)) faults++;
        if (own === at((row + 1) % rows, kind)) faults++;
      }
    }
    faults += 100 * (Math.min(count, rows * COLUMN_KINDS) - seen.size);
    if (faults >= least) continue;
    [least, best] = [faults, [perRow, perColumn]];
    if (!faults) break;
  }
  numberings.set(key, best);
  return best;
}

function pictureAt(row: number, column: number, rows: number, count: number): number {
  const [perRow, perColumn] = numberingOf(rows, count);
  return (row * perRow + positiveModulo(column, COLUMN_KINDS) * perColumn) % count;
}

/**
 * The pictures of the rows that stop in the middle, from one to the next, may have to lie some columns further on:
 * else the same one could stand there at every rest.
 */
function columnsPerStop(count: number, stops: number, rowsPerMove: number): number {
  const shownAt = (stop: number, columns: number) =>
    pictureAt((stop % stops) * rowsPerMove, (stop % stops) * columns, stops * rowsPerMove, count);
  const differs = (columns: number) =>
    Array.from({ length: stops }, (_, stop) => stop).every(
      (stop) => shownAt(stop, columns) !== shownAt(stop + 1, columns),
    );
  return [0, 1, 2, 3].find(differs) ?? 1;
}

export const drawFrames01: PlaceCards = ({ params, slots, time, width, height }) => {
  const frames = readFrames(params);
  const { duration, columns } = frames;
  const sized = slots.find((slot) => slot);
  if (!sized) return [];
  const heading = frames.direction === -1 ? 1 : -1;
  const rest = clamp(frames.hold, 0, 10);
  const rowsSkipped = clampRound(frames.rowsSkipped, 0, 2);
  const keys = framesRowKeys(rowsSkipped, rest);
  const rows = keys[keys.length - 1].row;

  const bezier = frames.bezier;
  // Without a rest the wall never quite stands still.
  const flowing = { ...bezier, h1y: Math.max(0.18, bezier.h1y), h2y: Math.min(0.82, bezier.h2y) };
  const cycle = Math.floor(time / duration);
  const frame = (time / duration - cycle) * FRAMES_CYCLE_FRAMES;
  const scrolled = heading * sampleEasedKeys(keys, frame, rest ? bezier : flowing);

  const ratio = getAspectRatioParam(params) ?? sized.width / sized.height;
  const cardWidth =
    (FRAMES_REFERENCE_CARD / FRAMES_REFERENCE_WIDTH) * width * Math.max(0.05, frames.planeSize / 100);
  const cardHeight = cardWidth / ratio;
  const gap = clamp(frames.gap, 0, 500);
  const [pitchX, pitchY] = [cardWidth + gap, cardHeight + gap];
  // Cards without a gap overlap, so that no seam shows.
  const bleed = gap < 0.5 ? 2 : 0;

  const angle = (clamp(frames.tilt, -MAX_TILT, MAX_TILT) * Math.PI) / 180;
  const view = viewOfTurned(width, height, angle);
  const [middleX, middleY] = [
    width / 2 + (frames.offsetX * width) / 100,
    height / 2 + (frames.offsetY * height) / 100,
  ];

  const lines = Array.from({ length: rows }, (_, row) => {
    const origin = middleY + (row + scrolled) * pitchY;
    return cardsInView(view.down, { origin, pitch: rows * pitchY, size: cardHeight + bleed }).map(
      (repeat) => ({ row, cy: origin + repeat * rows * pitchY }),
    );
  }).flat();
  lines.sort((a, b) => a.cy - b.cy);

  const perStop = columnsPerStop(slots.length, rows / (rowsSkipped + 1), rowsSkipped + 1);
  const cards: Card[] = [];
  for (const { row, cy } of lines) {
    const side = row % 2 ? -1 : 1;
    // A row that stops in the middle of the frame has a card in the middle then.
    const stop = keys.find((key) => positiveModulo(heading * key.row + row, rows) === 0);
    const slid = (side * columns * (scrolled - (stop ? heading * stop.row : 0))) / -rows;
    const origin = middleX + (slid + (stop ? 0 : FRAMES_ROWS[row] / FRAMES_COLUMN_PITCH)) * pitchX;
    // The next cycle starts with the pictures where this one ends.
    const further = cycle * heading * side * columns + perStop * Math.floor(row / (rowsSkipped + 1));
    for (const column of cardsInView(view.across, { origin, pitch: pitchX, size: cardWidth + bleed })) {
      const slot = pictureAt(row, column + further, rows, slots.length);
      if (!slots[slot]) continue;
      cards.push({
        slot,
        cx: origin + column * pitchX,
        cy,
        width: cardWidth + bleed,
        height: cardHeight + bleed,
        cornerRadius: frames.cornerRadius,
        shadow: frames.shadow,
      });
    }
  }
  return turnWall(cards, width, height, angle);
};

import type { Point } from "@document/world/geometry";
import type { EffectParams } from "../registry/definition";

export interface Rect {
  x0: number;
  y0: number;
  x1: number;
  y1: number;
}

interface Tiling {
  across: boolean;
  down: boolean;
  sx: number;
  sy: number;
  /** By how much of a step every other row, or column, is shifted. */
  offset: number;
}

/** One copy: its column, its row, and how far it stands from the layer itself. */
export interface Tile {
  i: number;
  j: number;
  dx: number;
  dy: number;
}

const LEAST_STEP = 0.5;
const FARTHEST = 80;
const MOST_TILES = 900;
const CANVAS_FRAME_RATE = 30;
const HOME: Tile = { i: 0, j: 0, dx: 0, dy: 0 };

const numberOf = (value: unknown) => (typeof value === "number" && Number.isFinite(value) ? value : 0);

export function computeRepeatTiling(params: EffectParams, boxWidth: number, boxHeight: number): Tiling {
  const stepOf = (step: unknown, side: number, gap: unknown) =>
    (numberOf(step) > 0 ? numberOf(step) : side) + numberOf(gap);
  const sx = stepOf(params.stepX, boxWidth, params.gapX);
  const sy = stepOf(params.stepY, boxHeight, params.gapY);
  const { direction } = params;
  return {
    across: (direction === "Across" || direction === "Both") && sx >= LEAST_STEP,
    down: direction !== "Across" && sy >= LEAST_STEP,
    sx,
    sy,
    offset: Math.min(1, Math.max(-1, numberOf(params.offset) / 100)),
  };
}

/** Whether two rectangles share more than an edge. */
export const rectsOverlap = (a: Rect, b: Rect): boolean =>
  a.x0 < b.x1 && a.x1 > b.x0 && a.y0 < b.y1 && a.y1 > b.y0;

type Range = [from: number, to: number];

/** The copies along one axis that a view can show; null when there are none. */
function rangeOf(start: number, end: number, boxStart: number, boxEnd: number, step: number): Range | null {
  let from = Math.ceil((start - boxEnd) / step);
  let to = Math.floor((end - boxStart) / step);
  if (!Number.isFinite(from) || !Number.isFinite(to) || to < from) return null;
  if (to - from > 2 * FARTHEST) {
    from = Math.max(from, Math.min(to, Math.max(from, 0)) - FARTHEST);
    to = Math.min(to, from + 2 * FARTHEST);
  }
  return [from, to];
}

const countOf = ([from, to]: Range) => to - from + 1;

function shorten(range: Range): void {
  if (Math.abs(range[0]) > Math.abs(range[1])) range[0]++;
  else range[1]--;
}

/**
 * The copies that a view shows of a box. The layer itself is always among them. `ink` is where the layer draws, and `motion`
 * how far its content can leave that by itself.
 */
export function listRepeatTiles(
  params: EffectParams,
  box: Rect,
  view: Rect,
  motion: Point = { x: 0, y: 0 },
  ink: Rect = box,
): Tile[] {
  const { across, down, sx, sy, offset } = computeRepeatTiling(params, box.x1 - box.x0, box.y1 - box.y0);
  if (!(across || down) || view.x1 <= view.x0 || view.y1 <= view.y0) return [HOME];
  const reachX = (across ? sx : 0) + Math.abs(offset) * sx + Math.abs(motion.x);
  const reachY = (down ? sy : 0) + Math.abs(offset) * sy + Math.abs(motion.y);
  const seen = { x0: view.x0 - reachX, y0: view.y0 - reachY, x1: view.x1 + reachX, y1: view.y1 + reachY };
  const columns: Range | null = across ? rangeOf(seen.x0, seen.x1, ink.x0, ink.x1, sx) : [0, 0];
  const rows: Range | null = down ? rangeOf(seen.y0, seen.y1, ink.y0, ink.y1, sy) : [0, 0];
  if (!columns || !rows) return [HOME];
  if (offset !== 0 && across && down) {
    columns[0]--;
    columns[1]++;
  }
  while (countOf(columns) * countOf(rows) > MOST_TILES) {
    shorten(countOf(columns) >= countOf(rows) ? columns : rows);
  }

  const tiles: Tile[] = [];
  for (let j = rows[0]; j <= rows[1]; j++) {
    for (let i = columns[0]; i <= columns[1]; i++) {
      if (i === 0 && j === 0) {
        tiles.push(HOME);
        continue;
      }
      const dx = (across ? i * sx : 0) + (down && j % 2 !== 0 ? offset * sx : 0);
      const dy = (down ? j * sy : 0) + (!down && i % 2 !== 0 ? offset * sy : 0);
      const copy = { x0: ink.x0 + dx, y0: ink.y0 + dy, x1: ink.x1 + dx, y1: ink.y1 + dy };
      if (rectsOverlap(copy, seen)) tiles.push({ i, j, dx, dy });
    }
  }
  if (!tiles.includes(HOME)) tiles.push(HOME);
  return tiles;
}

const PLACE_IN_ORDER: Readonly<Record<string, (tile: Tile) => number>> = {
  Down: ({ j }) => j,
  Up: ({ j }) => -j,
  Right: ({ i }) => i,
  Left: ({ i }) => -i,
  Diagonal: ({ i, j }) => i + j,
  Outward: ({ i, j }) => Math.abs(i) + Math.abs(j),
};

/** How many frames later than the layer itself a copy does the same. */
export function tileDelayFrames(params: EffectParams, tile: Tile, frameRate: number): number {
  const delay = numberOf(params.delay);
  if (delay === 0 || !(frameRate > 0)) return 0;
  const place = (PLACE_IN_ORDER[String(params.order)] ?? PLACE_IN_ORDER.Down)(tile);
  // Rounded alike in projects of any frame rate.
  return (Math.round(place * delay * CANVAS_FRAME_RATE) * frameRate) / CANVAS_FRAME_RATE || 0;
}

/** The time that a copy shows, within the layer's own from `start` to `end`. All in frames. */
export function shiftTileTime(
  time: number,
  delayFrames: number,
  start: number,
  end: number,
  loops: boolean,
): number {
  if (delayFrames === 0) return time;
  const shifted = time - delayFrames;
  const span = end - start;
  if (!(span > 0)) return shifted;
  if (loops) return start + ((((shifted - start) % span) + span) % span);
  return Math.min(end - 1, Math.max(start, shifted));
}

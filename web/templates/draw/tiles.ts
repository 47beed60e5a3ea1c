import { createMulberry32 } from "./random";

/** Pictures on the tiles of a wall that repeats in every direction: its last column lies beside its first. */
interface Wall {
  rows: number;
  columns: number;
  tiles: number[];
}

/** Tiles that lie beside each other at some moments only, because the parts of a wall move. */
export interface Meetings {
  /** Tells them from those of other walls. */
  key: string;
  pairs(): readonly (readonly [tile: number, other: number])[];
}
/** By the tile, those that it meets. */
type Met = ReadonlyMap<number, ReadonlySet<number>>;

function metBy(pairs: ReturnType<Meetings["pairs"]>): Met {
  const met = new Map<number, Set<number>>();
  for (const [tile, other] of pairs.flatMap(([a, b]) => [[a, b] as const, [b, a] as const]))
    if (tile !== other) met.set(tile, (met.get(tile) ?? new Set()).add(other));
  return met;
}

const ROUNDS = 24;
const SEED_STEP = 7919;
const REPAIRS = 3;
const EMPTY = -1;

const SIDES = [
  [0, 1],
  [0, -1],
  [1, 0],
  [-1, 0],
] as const;
const CORNERS = [
  [1, 1],
  [1, -1],
  [-1, 1],
  [-1, -1],
] as const;

const wrap = (at: number, length: number) => (at + length) % length;

function tileAt({ rows, columns, tiles }: Wall, row: number, column: number): number {
  return tiles[wrap(row, rows) * columns + wrap(column, columns)];
}

/** Fills the empty tiles, so that a picture seldom lies beside itself and all are shown about as often. */
function fillTiles(
  wall: Wall,
  count: number,
  fixed: ReadonlyMap<number, number>,
  met: Met,
  seed: number,
): void {
  const { columns, tiles } = wall;
  const random = createMulberry32(seed);
  const uses = new Array<number>(count).fill(0);
  for (const picture of fixed.values()) uses[picture]++;

  const choose = (tile: number) => {
    const [row, column] = [Math.floor(tile / columns), tile % columns];
    const costs = uses.map((used) => 10 * used + 9 * random());
    for (const [neighbours, cost] of [
      [SIDES, 1000],
      [CORNERS, 100],
    ] as const) {
      for (const [down, right] of neighbours) {
        const picture = tileAt(wall, row + down, column + right);
        if (picture !== EMPTY) costs[picture] += cost;
      }
    }
    for (const other of met.get(tile) ?? []) if (tiles[other] !== EMPTY) costs[tiles[other]!]! += 1000;
    const picture = costs.indexOf(Math.min(...costs));
    uses[picture]++;
    tiles[tile] = picture;
  };

  for (const tile of tiles.keys()) if (tiles[tile] === EMPTY) choose(tile);
  for (let repair = 0; repair < REPAIRS; repair++) {
    for (const [tile, picture] of tiles.entries()) {
      if (fixed.has(tile)) continue;
      const [row, column] = [Math.floor(tile / columns), tile % columns];
      const isBeside =
        [...SIDES, ...CORNERS].some(
          ([down, right]) => tileAt(wall, row + down, column + right) === picture,
        ) || [...(met.get(tile) ?? [])].some((other) => tiles[other] === picture);
      if (!isBeside) continue;
      uses[picture]--;
      choose(tile);
    }
  }
}

function cellRepeatScore(wall: Wall, met: Met): number {
  let repeats = 0;
  for (const [tile, picture] of wall.tiles.entries()) {
    const [row, column] = [Math.floor(tile / wall.columns), tile % wall.columns];
    const isSame = (down: number, right: number) =>
      tileAt(wall, row + down, column + right) === picture ? 1 : 0;
    repeats += 10 * (isSame(0, 1) + isSame(1, 0)) + isSame(1, 1) + isSame(1, -1);
    for (const other of met.get(tile) ?? []) if (wall.tiles[other] === picture) repeats += 10;
  }
  return repeats;
}

const MAX_KNOWN = 64;
/** Every frame asks anew. The wall asked for last comes last. */
const known = new Map<string, readonly number[]>();

/**
 * Which picture lies on each tile of an endless wall, row by row. `fixed` names those that must lie on a tile:
 * the ones that a camera stops at.
 */
export function assignTileImages(
  rows: number,
  columns: number,
  count: number,
  fixed: ReadonlyMap<number, number>,
  meetings?: Meetings,
): readonly number[] {
  const key = [rows, columns, count, meetings?.key, ...[...fixed].flat()].join();
  let best = known.get(key);
  if (best) known.delete(key);
  else if (meetings) {
    // Walls stay as they always were where the same pictures never meet.
    const plain = assignTileImages(rows, columns, count, fixed);
    if (meetings.pairs().every(([tile, other]) => tile === other || plain[tile] !== plain[other]))
      best = plain;
  }
  if (!best) {
    let fewest = Number.POSITIVE_INFINITY;
    const met = metBy(meetings?.pairs() ?? []);
    for (let round = 0; round < ROUNDS && fewest > 0; round++) {
      const tiles = Array.from({ length: rows * columns }, (_, tile) => fixed.get(tile) ?? EMPTY);
      const wall = { rows, columns, tiles };
      fillTiles(wall, count, fixed, met, 1 + round * SEED_STEP);
      const repeats = cellRepeatScore(wall, met);
      if (repeats < fewest) [fewest, best] = [repeats, tiles];
      // Nothing else can lie there.
      if (count === 1) break;
    }
  }
  const tiles = best ?? [];
  const oldest = known.keys().next().value;
  if (known.size >= MAX_KNOWN && oldest !== undefined) known.delete(oldest);
  known.set(key, tiles);
  return tiles;
}

/**
 * Gives the tiles that a camera stops at the pictures in their order; one that it meets again keeps its own. Where the
 * pictures begin anew, one that lies beside the tile already is left out.
 */
export function tilesInOrder(
  rows: number,
  columns: number,
  stops: readonly (number | null)[],
  count: number,
): Map<number, number> {
  const fixed = new Map<number, number>();
  for (const tile of stops) {
    if (tile === null || fixed.has(tile)) continue;
    const [row, column] = [Math.floor(tile / columns), tile % columns];
    const beside = SIDES.map(([down, right]) =>
      fixed.get(wrap(row + down, rows) * columns + wrap(column + right, columns)),
    );
    const next = Array.from({ length: count }, (_, further) => (fixed.size + further) % count);
    fixed.set(tile, next.find((picture) => !beside.includes(picture)) ?? next[0]);
  }
  return fixed;
}

import { createMediaGeometry } from "@orvel/pictures/geometry";
import type { Comparison } from "./comparison";
import { seededRandom } from "./shapes";

const TILES = 10_000;
const [WIDTH, HEIGHT] = [1440, 900];
const [COLUMNS, COLUMN_WIDTH, GAP] = [6, 218, 20];
const REACH = 2.35 * HEIGHT;
/** From the first picture to the last, as fast as somebody who looks for one. */
const SCROLL_STEP = 150;

const random = seededRandom(5);
const items = Array.from({ length: TILES }, (_, at) => ({
  id: String(at),
  aspectRatio: 0.6 + random() * 1.2,
  width: 0,
  height: 0,
}));

/** Somebody scrolls for long: what counts is the time once the browser has compiled the code. */
const [FIRST_WALLS, WALLS] = [10, 10];
function timeWalls(scrollThrough: () => void): number {
  for (let wall = 0; wall < FIRST_WALLS; wall++) scrollThrough();
  const from = performance.now();
  for (let wall = 0; wall < WALLS; wall++) scrollThrough();
  return performance.now() - from;
}

function ours() {
  const geometry = createMediaGeometry();
  const list = [...items];
  const { height } = geometry.feed(list, WIDTH, 0, HEIGHT);
  let seen = 0;
  for (let top = 0; top < height; top += SCROLL_STEP) {
    seen += geometry.feed(list, WIDTH, top, HEIGHT).positions.length;
  }
  if (seen < TILES) throw new Error("Tiles are missing.");
}

function peer() {
  const list = [...items];
  const columns = Array.from({ length: COLUMNS }, () => ({
    height: 0,
    /** The wall is only scrolled down: what has left the window stays out. */
    first: 0,
    tiles: [] as { key: string; x: number; y: number; width: number; height: number }[],
  }));
  for (const { id, aspectRatio } of list) {
    let shortest = 0;
    for (let at = 1; at < COLUMNS; at++) {
      if (columns[at]!.height < columns[shortest]!.height) shortest = at;
    }
    const column = columns[shortest]!;
    const height = Math.round(COLUMN_WIDTH / aspectRatio);
    const x = shortest * (COLUMN_WIDTH + GAP);
    column.tiles.push({ key: id, x, y: column.height, width: COLUMN_WIDTH, height });
    column.height += height + GAP;
  }
  const height = Math.max(...columns.map((column) => column.height));
  let seen = 0;
  for (let top = 0; top < height; top += SCROLL_STEP) {
    const visible = [];
    for (const column of columns) {
      const { tiles } = column;
      while (tiles[column.first]!.y + tiles[column.first]!.height < top - REACH) column.first++;
      for (let at = column.first; at < tiles.length && tiles[at]!.y <= top + HEIGHT + REACH; at++) {
        visible.push(tiles[at]);
      }
    }
    seen += visible.length;
  }
  if (seen < TILES) throw new Error("Tiles are missing.");
}

/** Lays out a wall of 10,000 pictures and scrolls all the way down, with the tiles around the window at each step. */
export default {
  peerName: "a bare loop over the same columns",
  atMost: 1.2,
  where: "page",
  ours: () => timeWalls(ours),
  peer: () => timeWalls(peer),
} satisfies Comparison;

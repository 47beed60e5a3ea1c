/*
 * Draws a wall of cards that repeats without end, seen by a camera that follows the waypoints.
 * Pictures are first dealt to the tiles of the square, the stops before their neighbours; then the
 * camera's position sets the origin, and the tiles in view become cards. Nothing is kept between
 * calls, so a frame depends on its arguments alone.
 */
import { clamp, positiveModulo } from "@ground/basics";
import type { Card, PlaceCards } from "../../draw/cards";
import { getAspectRatioParam } from "../../draw/params";
import { assignTileImages, tilesInOrder } from "../../draw/tiles";
import { cardsInView } from "../../draw/wall";
import { followWaypoints } from "../../draw/waypoints";
import { readGrid } from "./family";

/** The wall repeats a square of so many tiles a side; a camera at its middle tile looks at the frame's middle. */
const GRID_SIZE = 7;
const MIDDLE = 3;
const DEFAULT_ASPECT = 16 / 10;
/** Cards without a gap overlap, so that no seam shows. */
const OVERLAP = 2;

/** Those above and below, then those at the sides. */
function tilesBeside(tile: number | null): number[] {
  // A stop outside the square has no tile, and so no neighbours.
  if (tile === null) return [];
  const [row, column] = [Math.floor(tile / GRID_SIZE), tile % GRID_SIZE];
  // Wraps at the edges as the wall does: above row 0 lies row 6.
  const at = (down: number, across: number) =>
    positiveModulo(row + down, GRID_SIZE) * GRID_SIZE + positiveModulo(column + across, GRID_SIZE);
  return [at(-1, 0), at(1, 0), at(0, -1), at(0, 1)];
}

export const drawGrid01: PlaceCards = ({ params, slots, time, width, height }) => {
  if (!slots.length) return [];
  const grid = readGrid(params);
  const { duration, delay, path } = grid;
  // Waypoints may lie between tiles; the nearest tile counts as the stop. One outside the square
  // becomes null, but the camera still goes there.
  const stops = path.map(({ c, r }) => {
    const [column, row] = [Math.round(c), Math.round(r)];
    return Math.min(column, row) < 0 || Math.max(column, row) >= GRID_SIZE ? null : row * GRID_SIZE + column;
  });
  const inOrder = tilesInOrder(GRID_SIZE, GRID_SIZE, stops, slots.length);
  // Pictures for which there is no stop lie beside one, where the camera passes.
  for (const tile of stops.flatMap(tilesBeside)) {
    if (inOrder.size >= slots.length) break;
    // The size of the map serves as the number of the next picture, so a tile that has one already
    // must not be set again.
    if (!inOrder.has(tile)) inOrder.set(tile, inOrder.size);
  }
  const tiles = assignTileImages(GRID_SIZE, GRID_SIZE, slots.length, inOrder);

  const camera = followWaypoints(path, { time, duration, delay }, grid.bezier);
  // Greatest halfway between two stops.
  const swell = (1 - Math.cos(2 * Math.PI * camera.share)) / 2;
  // At the height of the swell a zoom of 50 draws everything at half size; at a stop the swell is
  // 0 and the factor 1.
  const zoom = grid.zoom === "on" ? 1 - (clamp(grid.zoomAmount, 0, 100) / 100) * swell : 1;
  const breath = grid.breath === "on" ? 1 + (clamp(grid.breathAmount, 0, 500) / 100) * swell : 1;

  const [first] = slots;
  const ratio = getAspectRatioParam(params);
  const aspect = ratio ?? (first ? first.width / first.height : DEFAULT_ASPECT);
  const tileWidth = Math.max(20, grid.planeSize || 700) * zoom;
  const tileHeight = tileWidth / aspect;
  // Zoom scales tile and gap alike, while breath widens the gap alone, so cards move apart without
  // changing size.
  const gap = (grid.gap < 0.5 ? -OVERLAP : grid.gap) * zoom * breath;
  const [pitchX, pitchY] = [tileWidth + gap, tileHeight + gap];
  // This is where the middle tile stands. At column 3.5 with a pitch of 500 it lies 250 left of
  // the frame's middle.
  const origin = {
    x: width / 2 - (camera.c - MIDDLE) * pitchX,
    y: height / 2 - (camera.r - MIDDLE) * pitchY,
  };

  const cards: Card[] = [];
  // The same columns are in view in each row, so they are worked out once.
  const columns = cardsInView([0, width], { origin: origin.x, pitch: pitchX, size: tileWidth });
  for (const row of cardsInView([0, height], { origin: origin.y, pitch: pitchY, size: tileHeight })) {
    for (const column of columns) {
      // Rows and columns count from the origin, which is tile 3. Row -4 thus becomes -1 and wraps
      // to row 6.
      const slot =
        tiles[
          positiveModulo(row + MIDDLE, GRID_SIZE) * GRID_SIZE + positiveModulo(column + MIDDLE, GRID_SIZE)
        ];
      const picture = slots[slot];
      if (!picture) continue;
      // Without a set ratio a picture keeps its own shape and is fitted into the tile: a square
      // one in a tile of 400 by 500 is 400 by 400.
      const shape = ratio ?? picture.width / picture.height;
      cards.push({
        slot,
        cx: origin.x + column * pitchX,
        cy: origin.y + row * pitchY,
        width: Math.min(tileWidth, tileHeight * shape),
        height: Math.min(tileHeight, tileWidth / shape),
        cornerRadius: grid.cornerRadius,
        shadow: grid.shadow,
      });
    }
  }
  return cards;
};

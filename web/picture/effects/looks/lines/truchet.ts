/*
 * Covers the layer with square tiles, each holding two quarter arcs or one diagonal. The signal at
 * the middle of a tile decides whether it is drawn, its colour and, if wanted, its width and turn.
 * Arcs end halfway along the sides and diagonals in the corners, which is what lets neighbours
 * meet.
 */
import { hash2 } from "../kit/random";
import type { Pen, Stage } from "./pen";

const QUARTER = Math.PI / 2;

/** Tiles that join up whichever way they are turned. */
export function drawTruchet(
  { ctx, params, field, width, height }: Stage,
  { spacing, line, colorAt }: Pen,
): void {
  const tile = Math.max(4, spacing * params.lTile);
  const half = tile / 2;
  const most = tile * params.lMaxW;
  // Ends that only touch would leave a seam between the tiles.
  const lap = 0.6 / half;
  const isMaze = params.lTruchet === "Maze";
  ctx.lineCap = isMaze ? "square" : "butt";
  for (let row = 0; row * tile < height; row++) {
    for (let column = 0; column * tile < width; column++) {
      const [x, y] = [column * tile, row * tile];
      const value = field.between(Math.min(width - 1, x + half), Math.min(height - 1, y + half));
      if (value < params.lCut) continue;
      // The seed shifts the scatter by seven columns per unit: column 0 of seed 5 is turned like
      // column 7 of seed 4.
      const isTurned =
        params.lTruchetBy === "Signal" ? value > 0.5 : hash2(column + 7 * params.lSeed, row) < 0.5;
      ctx.strokeStyle = colorAt(x + half, y + half, value);
      ctx.lineWidth = line + most * (params.lWidthMod ? 0.42 * value : 0.1);
      ctx.beginPath();
      if (isMaze) {
        ctx.moveTo(isTurned ? x : x + tile, y);
        ctx.lineTo(isTurned ? x + tile : x, y + tile);
      } else {
        // Around two opposite corners, the quarter that lies in the tile.
        const first = isTurned ? 0 : 1;
        const [above, below] = isTurned ? [x, x + tile] : [x + tile, x];
        ctx.arc(above, y, half, first * QUARTER - lap, (first + 1) * QUARTER + lap);
        ctx.stroke();
        // Starts a new path, since `arc` would otherwise add a straight line from the end of the
        // first arc.
        ctx.beginPath();
        ctx.arc(below, y + tile, half, (first + 2) * QUARTER - lap, (first + 3) * QUARTER + lap);
      }
      ctx.stroke();
    }
  }
}

import { quadCentroid } from "@document/world/geometry";
import type { Context2D } from "../../draw/shadow";
import type { ScreenQuad } from "./tilt";

/** So many parts of a tilted screen can't be told from a true one. */
const [COLUMNS, ROWS] = [16, 10];
/** Parts reach over their neighbours, so that no seam shows. */
const OVERLAP = 1;

/**
 * Draws a tilted screen from a picture of the flat one. A picture can only be drawn as a parallelogram, so it is drawn
 * in small ones.
 */
export function drawTilted(context: Context2D, picture: OffscreenCanvas, { at }: ScreenQuad): void {
  const [across, down] = [picture.width / COLUMNS, picture.height / ROWS];
  const space = context.getTransform();
  for (let row = 0; row < ROWS; row++) {
    for (let column = 0; column < COLUMNS; column++) {
      const [left, top] = [column / COLUMNS, row / ROWS];
      const corner = at(left, top);
      const right = at(left + 1 / COLUMNS, top);
      const below = at(left, top + 1 / ROWS);
      const last = at(left + 1 / COLUMNS, top + 1 / ROWS);
      // The sides of the parallelogram that comes nearest to the four corners.
      const x = [right.x - corner.x + last.x - below.x, right.y - corner.y + last.y - below.y];
      const y = [below.x - corner.x + last.x - right.x, below.y - corner.y + last.y - right.y];
      const middle = quadCentroid([corner, right, below, last]);
      context.setTransform(space);
      context.transform(
        x[0] / 2 / across,
        x[1] / 2 / across,
        y[0] / 2 / down,
        y[1] / 2 / down,
        middle.x,
        middle.y,
      );
      const [sourceX, sourceY] = [column * across, row * down];
      const shownWidth = Math.min(across + OVERLAP, picture.width - sourceX);
      const shownHeight = Math.min(down + OVERLAP, picture.height - sourceY);
      context.drawImage(
        picture,
        sourceX,
        sourceY,
        shownWidth,
        shownHeight,
        -across / 2,
        -down / 2,
        shownWidth,
        shownHeight,
      );
    }
  }
  context.setTransform(space);
}

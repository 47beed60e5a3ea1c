/*
 * Lays out small walls and checks fixed tiles, neighbours across the wrapping edges and the range
 * of picture numbers.
 */
import { expect, test } from "vitest";
import { assignTileImages, tilesInOrder } from "./tiles";

test("a wall shows the pictures in their order where a camera stops, and none beside itself", () => {
  // Tiles 24 and 18 return and null is skipped, which leaves five tiles for pictures 0 to 4.
  const stops = [24, 24, 18, null, 26, 15, 33, 18, 24];
  const tiles = assignTileImages(7, 7, 9, tilesInOrder(7, 7, stops, 9));
  expect([24, 18, 26, 15, 33].map((tile) => tiles[tile])).toEqual([0, 1, 2, 3, 4]);
  for (const [tile, picture] of tiles.entries()) {
    const [row, column] = [Math.floor(tile / 7), tile % 7];
    expect(tiles[row * 7 + ((column + 1) % 7)]).not.toBe(picture);
    expect(tiles[((row + 1) % 7) * 7 + column]).not.toBe(picture);
  }
  // 500 pictures outnumber the 36 tiles.
  for (const count of [1, 2, 500]) {
    const shown = assignTileImages(4, 9, count, new Map());
    expect(shown.every((picture) => picture >= 0 && picture < count)).toBe(true);
  }
});

const GAP = 6;
const NAME_HEIGHT = 20;
const TILE_HEIGHT = 46;
const HEIGHT = NAME_HEIGHT + TILE_HEIGHT;

/** Pixels of the strips below the rows. */
export const STRIP = {
  gap: GAP,
  nameHeight: NAME_HEIGHT,
  tileHeight: TILE_HEIGHT,
  height: HEIGHT,
  /** What one takes below the last row. */
  space: GAP + HEIGHT + GAP,
  smallest: 8,
  /** How far from its edge a bar is trimmed. */
  handle: 7,
};

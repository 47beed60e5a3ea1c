/**
 * Holds the closed paths a camera can take over the runway's wall, as cells for each direction,
 * and looks them up by name. Vertical paths keep to even columns and horizontal ones to even rows:
 * those lanes move exactly with the camera and get no brick shift, so it rests centred on a card.
 */
type Cells = readonly (readonly [column: number, row: number])[];

/** The cells that a camera visits one after another before it returns to the first. */
const RUNWAY_PATH_SHAPES: Readonly<Record<string, { vertical: Cells; horizontal: Cells }>> = {
  diamond: {
    vertical: [
      [4, 0],
      [2, 1],
      [4, 2],
      [6, 1],
    ],
    horizontal: [
      [2, 0],
      [4, 2],
      [6, 0],
      [4, 2],
    ],
  },
  zigzag: {
    vertical: [
      [0, 0],
      [2, 2],
      [4, 0],
      [6, 2],
    ],
    horizontal: [
      [0, 0],
      [2, 2],
      [4, 0],
      [6, 2],
    ],
  },
  ring: {
    vertical: [
      [2, 1],
      [4, 0],
      [6, 1],
      [8, 2],
      [6, 3],
      [4, 2],
    ],
    horizontal: [
      [2, 0],
      [5, 2],
      [8, 0],
      [6, 2],
      [4, 0],
      [3, 2],
    ],
  },
  eight: {
    vertical: [
      [0, 1],
      [2, 0],
      [4, 1],
      [6, 2],
      [8, 1],
      [6, 0],
      [4, 1],
      [2, 2],
    ],
    horizontal: [
      [0, 0],
      [2, 2],
      [4, 0],
      [6, 2],
      [8, 0],
      [6, 2],
      [4, 0],
      [2, 2],
    ],
  },
  steps: {
    vertical: [
      [0, 0],
      [2, 1],
      [4, 2],
      [6, 3],
      [8, 2],
      [4, 1],
    ],
    horizontal: [
      [0, 0],
      [2, 2],
      [4, 0],
      [6, 2],
      [8, 0],
      [4, 2],
    ],
  },
};

/**
 * `hasOwn` keeps inherited names such as "toString" from being taken for a path.
 */
export const runwayCells = (name: unknown) =>
  typeof name === "string" && Object.hasOwn(RUNWAY_PATH_SHAPES, name)
    ? RUNWAY_PATH_SHAPES[name]
    : RUNWAY_PATH_SHAPES.diamond;

/**
 * Counting one direction is enough only while both lists of a shape are equally long.
 */
export const runwayPathPointCount = (shape: unknown): number => runwayCells(shape).vertical.length;

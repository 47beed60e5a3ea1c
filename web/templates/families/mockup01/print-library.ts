/*
 * Holds the camera poses and moves offered for each printed product. A shot function, made once
 * per product, turns a distance and a few named deviations into the tuple of numbers that a camera
 * consists of. Poses pair one such camera with a state of the paper; moves string several together
 * as keys at given seconds. The sketches are written without ids, and library adds these from the
 * position in the list before the result is exported by product.
 */
import { PRINT_PRODUCTS, type PrintProduct } from "../../scenes/print/products";
import type { PaperState, PrintCamera, PrintMove, PrintPose } from "./print-moves";

/** How a print is photographed: all that isn't named is straight ahead, with its middle in the middle. */
interface Shot {
  yaw?: number;
  /** Degrees above the level of the print. */
  above?: number;
  /**
   * Added to nothing: it goes into the camera as it is, unlike up, which is an offset from the
   * middle of the print.
   */
  side?: number;
  up?: number;
  /**
   * Defaults to 50. The wide poses use 32 or 34, and the close details 60.
   */
  lens?: number;
  tilt?: number;
  turn?: number;
  /**
   * At exactly a quarter turn the print's width takes the place of its height when the middle is
   * worked out.
   */
  roll?: number;
}

/**
 * Called in two steps, so that a product is named once and its many shots need only say what
 * differs. Without a second argument every deviation is 0 and the lens is 50.
 */
const shotOf =
  (product: PrintProduct) =>
  (distance: number, { yaw = 0, above = 0, side = 0, up = 0, lens = 50, ...own }: Shot = {}): PrintCamera => {
    const { tilt = 0, turn = 0, roll = 0 } = own;
    const { width, height } = PRINT_PRODUCTS[product];
    // Lying on its side, a print is as tall as it is wide. The remainder makes 90, -90 and 270
    // count alike. Any other angle, such as the 84 of a leaning card, goes by the height.
    const upright = (Math.abs(roll % 180) === 90 ? width : height) / 100;
    // The order is fixed, as a camera is read by position. The second number is counted down from
    // 90, so 8 degrees above the level become 82. The fourth is half the upright size plus up: a
    // height of 297 gives 2.97 / 2 = 1.485 before up is added.
    return [yaw, 90 - above, distance, upright / 2 + up, side, lens, tilt, turn, roll, 0];
  };

interface Library {
  poses: readonly PrintPose[];
  moves: readonly PrintMove[];
}
type Pose = Omit<PrintPose, "id">;
type Move = Omit<PrintMove, "id">;

interface Sketch {
  poses: readonly Pose[];
  moves: readonly Move[];
}

/**
 * Ids come from the position, and they are what a chosen pose or move is stored as. Inserting or
 * reordering entries makes a stored id point to another one; adding at the end leaves the old ones
 * valid. Names needn't be unique: Frontal occurs twice among the sheets.
 */
const library = ({ poses, moves }: Sketch): Library => ({
  poses: poses.map((pose, index) => ({ ...pose, id: `pose-${index}` })),
  moves: moves.map((move, index) => ({ ...move, id: `move-${index}` })),
});

/**
 * Paper and ease may be left out and are then passed on as undefined.
 */
const key = (
  time: number,
  camera: PrintCamera,
  paper?: PaperState,
  ease?: PrintMove["keys"][number]["ease"],
) => ({ time, camera, paper, ease });

const a4 = shotOf("a4");
/**
 * A full circle in 8 seconds. The last key shows the same view as the first, and the linear ease
 * keeps the speed even, so the loop has no visible seam. The paper is the same in both keys and
 * doesn't move meanwhile.
 */
const turntable = (camera: (turn: number) => PrintCamera, paper?: PaperState): Move => ({
  name: "Turntable",
  keys: [key(0, camera(0), paper), key(8, camera(360), paper, "linear")],
});

/**
 * A sheet stands upright by itself, so its landscape pose is the one with a roll of 90. Several
 * moves end in a rest: in the fold in half, the sheet reaches 160 degrees at 4 seconds and stays
 * there until 6 while only the camera drifts on.
 */
const A4: Sketch = {
  poses: [
    { name: "Frontal", category: "Floating", camera: a4(8.6) },
    {
      name: "Leaning",
      category: "Floating",
      camera: a4(9, { tilt: -24, turn: -28, roll: 6 }),
      paper: { bend: 8, curlTR: 6 },
    },
    { name: "From the side", category: "Wide", camera: a4(6.4, { turn: 48, lens: 32 }), paper: { bend: 10 } },
    {
      name: "On a table",
      category: "Grounded",
      camera: a4(9.4, { tilt: -62, roll: 18 }),
      paper: { curlTR: 9, curlBL: 4 },
    },
    { name: "Frontal", category: "Floating", isLandscape: true, camera: a4(11, { roll: 90 }) },
  ],
  moves: [
    {
      name: "Fold in half",
      keys: [
        key(0, a4(9.2, { tilt: -22, turn: -16 }), { fold: 0 }),
        key(1, a4(9.2, { tilt: -24, turn: -14 }), { fold: 4 }),
        key(4, a4(8.6, { tilt: -46, turn: 18, up: -0.5 }), { fold: 160 }),
        key(6, a4(8.4, { tilt: -48, turn: 24, up: -0.5 }), { fold: 160 }, "out"),
      ],
    },
    {
      name: "Flex",
      keys: [
        key(0, a4(9, { tilt: -10, turn: -30 }), { bend: -18 }),
        key(2, a4(8.7, { tilt: -14, turn: -8 }), { bend: 26, curlTR: 4 }),
        key(4, a4(8.7, { tilt: -8, turn: 14 }), { bend: -14 }),
        key(6, a4(9, { tilt: -10, turn: 30 }), { bend: 18 }),
      ],
    },
    {
      name: "Falling Sheet",
      keys: [
        key(0, a4(9, { up: -2.3, tilt: -50, turn: -40, roll: -24 }), { bend: 30 }),
        key(
          1.6,
          a4(9, { up: -1.2, side: -0.5, tilt: 24, turn: 26, roll: 14 }),
          { bend: -22, curlTR: 5 },
          "inout",
        ),
        key(3, a4(9, { up: -0.2, side: 0.3, tilt: -34, turn: -18, roll: -6 }), { bend: 16 }, "inout"),
        key(5, a4(8.6, { tilt: -8, turn: -6 }), { bend: 3 }, "out"),
      ],
    },
    {
      name: "Detail to Float",
      keys: [
        key(0, a4(2.6, { up: 0.9, side: 0.5, tilt: -42, turn: -30, lens: 60 }), { curlTR: 10, bend: 6 }),
        key(
          1.4,
          a4(2.8, { up: 0.7, side: 0.3, tilt: -40, turn: -26, lens: 60 }),
          { curlTR: 9, bend: 6 },
          "linear",
        ),
        key(5, a4(8.8, { tilt: -10, turn: -14 }), { curlTR: 2, bend: 4 }),
      ],
    },
    {
      name: "Half fold",
      keys: [
        key(0, a4(11.6, { tilt: -58, turn: 0, roll: -24 }), { fold: 0 }),
        key(3, a4(10.8, { tilt: -60, turn: 0, roll: 8 }), { fold: 88 }),
        key(6, a4(10.8, { tilt: -60, turn: 0, roll: 34 }), { fold: 88 }, "inout"),
      ],
    },
    turntable((turn) => a4(9.2, { turn, above: 8 }), { bend: 10 }),
  ],
};

const booklet = shotOf("booklet");
/** Open, its middle is where it is bound. */
const bound = { side: -0.74 };
/**
 * Shots of the open booklet spread bound into their options, while closed ones keep the side at 0.
 * The camera thus slides over as the cover opens and back as it closes. Where pages turn, turn
 * counts leaves: the flickthrough goes from 0 to 1 at 2.6 seconds and to 2 at 5.2, then holds.
 * Values under params, such as the fan, hold for the whole move and aren't keyed.
 */
const BOOKLET: Sketch = {
  poses: [
    {
      name: "Frontal",
      category: "Floating",
      camera: booklet(6.6, { turn: -8, tilt: -6 }),
      paper: { opening: 14 },
    },
    {
      name: "Open",
      category: "Floating",
      camera: booklet(10.4, { ...bound, tilt: -16 }),
      paper: { opening: 164, turn: 1, bend: 6 },
    },
    {
      name: "Standing",
      category: "Wide",
      camera: booklet(6, { turn: 22, side: -0.3, above: 12, lens: 34 }),
      paper: { opening: 70 },
    },
    {
      name: "On a table",
      category: "Grounded",
      camera: booklet(10.4, { ...bound, tilt: -58, roll: 12 }),
      paper: { opening: 172, turn: 1, bend: 8 },
    },
  ],
  moves: [
    {
      name: "Open and close",
      keys: [
        key(0, booklet(7, { tilt: -14, turn: -12 }), { opening: 4, bend: 4 }),
        key(2.5, booklet(10.4, { ...bound, tilt: -20 }), { opening: 160, turn: 1, bend: 6 }),
        key(
          3.7,
          booklet(10.2, { ...bound, tilt: -20, turn: 3 }),
          { opening: 162, turn: 1, bend: 6 },
          "linear",
        ),
        key(6, booklet(7, { tilt: -14, turn: 12 }), { opening: 4, bend: 4 }),
      ],
    },
    {
      name: "Table Flickthrough",
      keys: [
        key(0, booklet(10.8, { ...bound, tilt: -52, roll: 10 }), { opening: 172, turn: 0, bend: 8 }),
        key(2.6, booklet(10.6, { ...bound, tilt: -50, roll: 6 }), { opening: 172, turn: 1, bend: 8 }),
        key(5.2, booklet(10.4, { ...bound, tilt: -48, roll: 2 }), { opening: 172, turn: 2, bend: 8 }),
        key(6, booklet(10.4, { ...bound, tilt: -48, roll: 1 }), { opening: 172, turn: 2, bend: 8 }, "out"),
      ],
    },
    {
      name: "Once upon a time",
      keys: [
        key(0, booklet(6.4, { tilt: -4 }), { opening: 0, bend: 2 }),
        key(1, booklet(6.6, { tilt: -6 }), { opening: 3, bend: 3 }, "in"),
        key(4, booklet(10, { ...bound, tilt: -22 }), { opening: 166, turn: 0, bend: 8 }),
        key(6, booklet(8.8, { ...bound, tilt: -26 }), { opening: 168, turn: 1, bend: 8 }),
      ],
    },
    {
      name: "Open and turn",
      keys: [
        key(0, booklet(7.6, { tilt: -16, turn: -26 }), { opening: 10, bend: 4 }),
        key(2.5, booklet(10.4, { ...bound, tilt: -24, turn: -8 }), { opening: 158, turn: 0, bend: 8 }),
        key(5, booklet(10.2, { ...bound, tilt: -24, turn: 10 }), { opening: 162, turn: 2, bend: 8 }),
        key(6, booklet(10.2, { ...bound, tilt: -24, turn: 12 }), { opening: 162, turn: 2, bend: 8 }, "out"),
      ],
    },
    {
      name: "Fan and settle",
      keys: [
        key(0, booklet(8.4, { side: -0.4, tilt: -10, turn: 24, above: 10 }), { opening: 120, bend: 10 }),
        key(3, booklet(7.4, { tilt: -10, turn: 4 }), { opening: 26, bend: 5 }),
        key(5, booklet(6.8, { tilt: -6, turn: -8 }), { opening: 8, bend: 3 }, "out"),
      ],
      params: { printFan: 0.8 },
    },
    turntable((turn) => booklet(7.4, { turn, above: 8 }), { opening: 18, bend: 4 }),
  ],
};

const card = shotOf("card");
const credit = shotOf("credit");
/**
 * Shared by both kinds of card. The shot function is passed in so that each product's own size
 * decides where the middle lies. None of these moves bends the paper, so the keys carry no state
 * for it. The array is built anew on each call.
 */
const cardMoves = (shot: ReturnType<typeof shotOf>): Move[] => [
  {
    name: "Hero push",
    keys: [
      key(0, shot(4.4, { tilt: -26, turn: -34, roll: 8 })),
      key(5, shot(3, { tilt: -8, turn: -10, roll: 2 })),
    ],
  },
  {
    name: "Orbit",
    keys: [
      key(0, shot(3.5, { turn: -58, above: 16 })),
      key(3, shot(3.2, { turn: 0, above: 6 }), undefined, "inout"),
      key(6, shot(3.5, { turn: 58, above: 16 }), undefined, "inout"),
    ],
  },
  {
    name: "Detail turn",
    keys: [
      key(0, shot(1.3, { side: -0.2, up: 0.06, tilt: -46, turn: 14, roll: -8, lens: 60 })),
      key(
        2.2,
        shot(1.25, { side: 0.16, up: 0.04, tilt: -40, turn: 2, roll: 4, lens: 60 }),
        undefined,
        "linear",
      ),
      key(5, shot(3.2, { tilt: -12, turn: -14 })),
    ],
  },
  turntable((turn) => shot(3.5, { turn, above: 10 })),
];
/**
 * Cards lie wide by themselves, the reverse of a sheet: here the landscape poses need no quarter
 * turn, and the upright ones are rolled by 90 or 84. isLandscape is set by hand and isn't derived
 * from the roll, so the two have to be kept in step. The list of poses uses it for sorting and for
 * the label.
 */
const cardPoses = (shot: ReturnType<typeof shotOf>): Pose[] => [
  { name: "Frontal", category: "Floating", isLandscape: true, camera: shot(3.1) },
  {
    name: "Leaning",
    category: "Floating",
    isLandscape: true,
    camera: shot(3.3, { tilt: -28, turn: -26, roll: 8 }),
  },
  { name: "From the side", category: "Wide", isLandscape: true, camera: shot(2.3, { turn: 44, lens: 32 }) },
  { name: "On a table", category: "Grounded", isLandscape: true, camera: shot(3.4, { tilt: -64, roll: 16 }) },
  { name: "Frontal", category: "Floating", camera: shot(2.7, { roll: 90 }) },
  { name: "Leaning", category: "Floating", camera: shot(2.9, { tilt: -20, turn: 24, roll: 84 }) },
];
/**
 * The product's own move comes first and becomes move-0, which makes the four shared ones move-1
 * to move-4. The same holds for the credit card, so a shared move has the same id on both.
 */
const CARD: Sketch = {
  poses: cardPoses(card),
  moves: [
    {
      name: "Turn to face",
      keys: [key(0, card(3.5, { turn: 180, tilt: -8 })), key(4, card(3.1), undefined)],
    },
    ...cardMoves(card),
  ],
};
/**
 * The opening move starts with the card on end and rolls it flat between 1.2 and 4 seconds. Its
 * middle is worked out from the width in the first two keys and from the height in the last, so
 * the camera's level changes along with the roll.
 */
const CREDIT: Sketch = {
  poses: cardPoses(credit),
  moves: [
    {
      name: "Vertical Card to Wide",
      keys: [
        key(0, credit(2.7, { roll: 90, turn: -20, tilt: -4 })),
        key(1.2, credit(2.7, { roll: 90, turn: -12, tilt: -4 }), undefined, "linear"),
        key(4, credit(3.1, { roll: 0, turn: 0 })),
      ],
    },
    ...cardMoves(credit),
  ],
};

const book = shotOf("book");
/**
 * Here coverLift raises the cover by itself, while opening spreads the whole book. Shots opened to
 * 156 degrees use the same sideways shift as the booklet; those that are partly open or fanned
 * choose a smaller one, such as -0.3. In the move that turns pages, turn runs from 0 to 8 between
 * 2.4 and 6 seconds, within the slider's limit of 9, and then rests for a second.
 */
const BOOK: Sketch = {
  poses: [
    {
      name: "Frontal",
      category: "Floating",
      camera: book(6.8, { turn: 14, tilt: -4 }),
      paper: { bend: 0, coverLift: 2 },
    },
    {
      name: "Open",
      category: "Floating",
      camera: book(10.4, { ...bound, tilt: -24 }),
      paper: { opening: 156, turn: 4, bend: 16 },
    },
    {
      name: "Standing",
      category: "Wide",
      camera: book(5.2, { turn: 42, above: 10, lens: 34 }),
      paper: { opening: 6, coverLift: 10, bend: 4 },
    },
    {
      name: "On a table",
      category: "Grounded",
      camera: book(7.4, { tilt: -60, roll: 22 }),
      paper: { bend: 0, coverLift: 5, curlTR: 1 },
    },
  ],
  moves: [
    {
      name: "Book Reveal",
      keys: [
        key(0, book(3.4, { turn: 78, up: 0.3, lens: 60 }), { bend: 0 }),
        key(1.5, book(3.6, { turn: 70, lens: 60 }), { bend: 0 }, "linear"),
        key(5, book(6.8, { turn: 16, tilt: -4 }), { bend: 2, coverLift: 4 }),
      ],
    },
    {
      name: "Fan to Frontal",
      keys: [
        key(0, book(8.4, { turn: -30, above: 14, side: -0.3 }), { opening: 110, bend: 22 }),
        key(4, book(6.8, { turn: 8, tilt: -4 }), { opening: 0, bend: 2 }),
        key(5, book(6.8, { turn: 10, tilt: -4 }), { opening: 0, bend: 0 }, "out"),
      ],
      params: { printFan: 0.9 },
    },
    {
      name: "Open and close",
      keys: [
        key(0, book(7.2, { turn: 18, tilt: -14 }), { bend: 0, opening: 0 }),
        key(2.6, book(10.4, { ...bound, tilt: -26 }), { bend: 18, opening: 156, turn: 4 }),
        key(3.8, book(10.2, { ...bound, tilt: -26, turn: 3 }), { bend: 18, opening: 156, turn: 4 }, "linear"),
        key(6.4, book(7.2, { turn: 18, tilt: -14 }), { bend: 0, opening: 0 }),
      ],
    },
    {
      name: "Open and turn",
      keys: [
        key(0, book(7.6, { turn: 20, tilt: -18 }), { bend: 4, opening: 4 }),
        key(2.4, book(10.4, { ...bound, tilt: -30 }), { bend: 18, opening: 156, turn: 0 }),
        key(6, book(10.2, { ...bound, tilt: -30, turn: 6 }), { bend: 18, opening: 156, turn: 8 }, "inout"),
        key(7, book(10.2, { ...bound, tilt: -30, turn: 7 }), { bend: 18, opening: 156, turn: 8 }, "out"),
      ],
    },
    {
      name: "Side to Accordion",
      keys: [
        key(0, book(5.4, { turn: -84, above: 4 }), { opening: 0, bend: 0 }),
        key(3, book(8.4, { turn: -50, above: 30, side: -0.2 }), { opening: 140, bend: 14 }),
        key(5.5, book(8.6, { turn: -30, above: 36, side: -0.3 }), { opening: 150, bend: 16 }, "out"),
      ],
      params: { printFan: 1 },
    },
    turntable((turn) => book(7.2, { turn, above: 8 }), { bend: 2, coverLift: 3 }),
  ],
};

/** Poses and moves of each product, in the order in which they are listed. */
export const PRINT_CAMERA_LIBRARY: Record<PrintProduct, Library> = {
  a4: library(A4),
  booklet: library(BOOKLET),
  card: library(CARD),
  credit: library(CREDIT),
  book: library(BOOK),
};

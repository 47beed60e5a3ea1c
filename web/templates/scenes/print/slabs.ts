/*
 * Describes a print as a list of thin solid slabs, with sizes, mesh densities and a function that
 * bends each into place. Single sheets take their surface from bentSheet, and a bank card's
 * contacts ride on that same surface. Booklets and books are first listed as leaves from front to
 * back, then posed around the binding; the poses of the two covers shape the spine that joins
 * them. Triangles are left to whoever takes the list.
 */
import { clamp } from "@ground/basics";
import type { PrintParams } from "./params";
import { PRINT_PRODUCTS, type PrintFace, type PrintProduct, printInnerLeafCount } from "./products";
import { bentSheet, type Crease, type Point, type Surface } from "./sheet";

/** A thin solid sheet. Lengths are metres. */
export interface PaperSlab {
  key: string;
  /** It reaches from 0 or its middle to here, and half its height up and down. */
  left: number;
  right: number;
  height: number;
  thickness: number;
  corner: number;
  /** Bound on its left: neither round nor open to the light there. */
  isBound?: boolean;
  columns: number;
  rows: number;
  cornerSteps: number;
  crease?: Crease;
  /**
   * Gives the middle of the thickness, not a face: u runs from left to right, v from -height / 2
   * to height / 2.
   */
  surface: Surface;
  top?: PrintFace;
  bottom?: PrintFace;
  edge: "stock" | "card" | "cover" | "pages" | "chip" | "none";
  part: "paper" | "plastic" | "cover" | "chip" | "plate" | "bed";
  /** Of the straight part of its edge, between the faces. */
  edgeRows?: number;
  /** How far what is bound is open, from 0 to 1: pages darken towards the binding. */
  gutter?: number;
}

const RADIANS = Math.PI / 180;
const MM = 0.001;

/** Changes with the shape of a print, not with its looks. */
export function printShapeKey(product: PrintProduct, options: PrintParams): string {
  // An option that moves geometry has to be in one of the two lists below, or a change to it
  // leaves the key as it was. Rounding lets tiny drifts pass: 0.33333 and 0.33334 both become
  // 0.3333.
  const { width, height, thickness, pages, chip, bend, curlTR, curlTL, curlBL, curlBR } = options;
  const { fold, foldPosition, opening, wholeOpening, turn, fan, partition } = options;
  const sizes = [width, height, thickness, pages, Number(chip), bend, curlTR, curlTL, curlBL, curlBR];
  const states = [fold, foldPosition, opening, wholeOpening, turn, fan, partition];
  return [product, ...[...sizes, ...states].map((value) => Math.round(value * 10_000) / 10_000)].join("|");
}

/** No part of it can throw a shadow on another one: the contacts of a bank card are too thin for that. */
export const isFlatSheet = (product: PrintProduct, options: PrintParams): boolean => {
  const { bend, curlTR, curlTL, curlBL, curlBR, fold } = options;
  return !PRINT_PRODUCTS[product].isBound && ![bend, curlTR, curlTL, curlBL, curlBR, fold].some(Boolean);
};

/** A processor that imitates a graphics card takes long for each triangle, and what is straight needs few. */
export function withFewTriangles(
  slab: PaperSlab,
  { bend, curlTR, curlTL, curlBL, curlBR }: PrintParams,
): PaperSlab {
  // A fold doesn't count here, since its crease brings rows of its own.
  const isStraight = slab.key === "sheet" && ![bend, curlTR, curlTL, curlBL, curlBR].some(Boolean);
  // The densities of a sheet divide by 4 without rest, such as 128 by 48 into 32 by 12; a new pair
  // in SHEET_MESH has to do so too.
  const share = isStraight ? 1 / 4 : 1;
  return { ...slab, edgeRows: 1, columns: slab.columns * share, rows: slab.rows * share };
}

export const buildPaperSlabs = (product: PrintProduct, options: PrintParams): PaperSlab[] =>
  PRINT_PRODUCTS[product].isBound ? boundSlabs(product === "book", options) : sheetSlabs(product, options);

// ── A sheet or a card ──────────────────────────────────────────────────────

const SHEET_MESH: Partial<Record<PrintProduct, readonly [columns: number, rows: number]>> = {
  a4: [128, 48],
  card: [64, 32],
};

function sheetSlabs(product: PrintProduct, options: PrintParams): PaperSlab[] {
  const { surface, crease } = bentSheet(options);
  const [columns, rows] = SHEET_MESH[product] ?? [48, 24];
  const [width, height, thickness] = [options.width, options.height, options.thickness].map((mm) => mm * MM);
  const sheet: PaperSlab = {
    key: "sheet",
    left: -width / 2,
    right: width / 2,
    height,
    thickness,
    corner: PRINT_PRODUCTS[product].corner * MM,
    columns,
    rows,
    cornerSteps: 12,
    crease,
    surface,
    top: "front",
    bottom: "back",
    edge: product === "a4" ? "stock" : "card",
    part: product === "credit" ? "plastic" : "paper",
  };
  return options.chip ? [sheet, ...chipSlabs(surface, thickness)] : [sheet];
}

/** Of the contacts of a bank card, in millimetres: a plate, a seam around it and six pads on it. */
const CHIP = { width: 13.1, height: 11.1, corner: 2.2, thickness: 0.026, x: -28.3, y: 3.8, seam: 0.06 };
const PAD = { width: 3.82, height: 1.42, corner: 0.68, thickness: 0.05, across: 5, down: 2.3 };

const STEP = 0.00002;
const minus = (a: Point, b: Point): Point => [a[0] - b[0], a[1] - b[1], a[2] - b[2]];
const lengthOf = ([x, y, z]: Point) => Math.hypot(x, y, z);
const scaled = ([x, y, z]: Point, by: number): Point => [x * by, y * by, z * by];
const cross = (a: Point, b: Point): Point => [
  a[1] * b[2] - a[2] * b[1],
  a[2] * b[0] - a[0] * b[2],
  a[0] * b[1] - a[1] * b[0],
];
const unit = (a: Point): Point => scaled(a, 1 / (lengthOf(a) || 1));

/** The direction in which a surface looks at a place. */
export function normalAt(surface: Surface, u: number, v: number, at = surface(u, v)): Point {
  // On a flat sheet this is (1, 0, 0) x (0, 1, 0) = (0, 0, 1), so the normal points out of the
  // front. A caller that already has the point passes it as at and saves a call.
  const [across, up] = [minus(surface(u + STEP, v), at), minus(surface(u, v + STEP), at)];
  return unit(cross(across, up));
}

function chipSlabs(card: Surface, cardThickness: number): PaperSlab[] {
  const slab = (
    key: string,
    { width, height, corner, thickness }: Omit<typeof PAD, "across" | "down">,
    [x, y]: readonly [number, number],
    lift: number,
    mesh: readonly [columns: number, rows: number, cornerSteps: number],
  ): PaperSlab => ({
    key,
    left: (-width / 2) * MM,
    right: (width / 2) * MM,
    height: height * MM,
    thickness: thickness * MM,
    corner: corner * MM,
    columns: mesh[0],
    rows: mesh[1],
    cornerSteps: mesh[2],
    // Moves the part's middle to its place on the card, then lifts it along the card's normal
    // there, so the layers keep their distances when the card bends.
    surface(u, v) {
      const place = [u + x * MM, v + y * MM] as const;
      const at = card(...place);
      const normal = normalAt(card, ...place, at);
      return [0, 1, 2].map((axis) => at[axis] + normal[axis] * lift) as never;
    },
    edge: key === "chip-bed" ? "none" : "chip",
    part: key === "chip-bed" ? "bed" : key === "chip-plate" ? "plate" : "chip",
  });
  // Layers are stacked from the card's face with tiny gaps, so that no two faces coincide and
  // flicker. In millimetres above it the bed spans 0.001 to 0.005, the plate 0.006 to 0.032 and
  // the pads 0.034 to 0.084.
  const face = cardThickness / 2;
  const { width, height, seam, thickness, x, y } = CHIP;
  const bed = { width: width + 2 * seam, height: height + 2 * seam, corner: 2.26, thickness: 0.004 };
  const plate = slab("chip-plate", CHIP, [x, y], face + (thickness / 2) * MM + 0.000006, [16, 12, 6]);
  const padLift = face + (thickness + PAD.thickness / 2) * MM + 0.000008;
  const pads = [0, 1].flatMap((column) =>
    [0, 1, 2].map((row) => {
      const place = [x + (column - 0.5) * PAD.across, y + (row - 1) * PAD.down] as const;
      return slab(`chip-pad-${column}-${row}`, PAD, place, padLift, [6, 4, 4]);
    }),
  );
  return [slab("chip-bed", bed, [x, y], face + 0.000003, [16, 12, 6]), plate, ...pads];
}

// ── Leaves between covers ──────────────────────────────────────────────────

interface Leaf extends Pick<PaperSlab, "key" | "thickness" | "top" | "bottom" | "edge"> {
  /** Which way it opens; a number is that of a leaf that is turned by itself. */
  side: "front" | "back" | number;
  /** From the front cover, 0, to the back cover, 1. */
  depth: number;
}

/** What is bound, from the front cover to the back cover. */
function leavesOf(isBook: boolean, options: PrintParams, inner: number): Leaf[] {
  const leaf = options.thickness * MM;
  const cover = (isBook ? 0.45 : 0.28) * MM;
  // Page 1 is inside the front cover, and the inner leaves carry two pages each from 2 on. With
  // two inner leaves those are 2 to 5, so the last page is 6.
  const last: PrintFace = `page${2 * inner + 2}`;
  // Leaves of a book that aren't drawn one by one go into two blocks. 200 pages are 100 leaves;
  // with 4 of them inner, 96 are hidden, and a partition of 25 puts 24 in front and 72 behind.
  const hidden = isBook ? Math.max(0, Math.max(2, Math.round(options.pages / 2)) - inner) : 0;
  const before = Math.round((hidden * options.partition) / 100);
  // An empty block is still one leaf thick, and a filled one counts that leaf as well: 24 leaves
  // of 0.1 mm make 2.5 mm.
  const block = (count: number) => ({
    thickness: count ? (count + 1) * leaf : leaf,
    edge: count ? ("pages" as const) : ("stock" as const),
  });
  const leaves: Leaf[] = [
    {
      key: "cover-front",
      thickness: cover,
      top: "front",
      bottom: "page1",
      edge: "cover",
      side: "front",
      depth: 0,
    },
  ];
  if (isBook) {
    const bottom = before ? "page1" : undefined;
    leaves.push({
      key: before ? "block-front" : "first-leaf",
      ...block(before),
      bottom,
      side: "front",
      depth: 0.05,
    });
  }
  for (let index = 0; index < inner; index++) {
    leaves.push({
      key: `leaf-${index}`,
      thickness: leaf,
      top: `page${2 + 2 * index}`,
      bottom: `page${3 + 2 * index}`,
      edge: "stock",
      side: index,
      depth: (index + 1) / (inner + 1),
    });
  }
  const after = hidden - before;
  if (isBook) {
    leaves.push({
      key: after ? "block-back" : "last-leaf",
      ...block(after),
      top: last,
      side: "back",
      depth: 0.95,
    });
  }
  leaves.push({
    key: "cover-back",
    thickness: cover,
    top: isBook ? undefined : last,
    bottom: "back",
    edge: "cover",
    side: "back",
    depth: 1,
  });
  return leaves;
}

interface Posed {
  /** Where it is bound, and the direction in which it leaves from there: x and z. */
  at: Flat;
  towards: Flat;
}
type Flat = readonly [x: number, z: number];

function boundSlabs(isBook: boolean, options: PrintParams): PaperSlab[] {
  const [width, height] = [options.width * MM, options.height * MM];
  const inner = printInnerLeafCount(isBook ? "book" : "booklet", options.pages);
  const leaves = leavesOf(isBook, options, inner);
  const [whole, lift] = [options.wholeOpening * RADIANS, options.opening * RADIANS];
  const bend = (options.bend * RADIANS) / width;
  // A cover that is lifted pulls the first leaves along.
  const pull =
    isBook && !options.partition && options.wholeOpening < 90 ? (90 - options.wholeOpening) / 60 : 0;

  // Angles are those at the binding: 0 lies to the right like the back cover, and whole is where
  // the front cover goes. The cosine reverses the curvature of a leaf that is turned over, so it
  // bends to the same side in space as those still lying.
  const bendOf = ({ side, key }: Leaf): { angle: number; curvature: number } => {
    if (side === "back") return { angle: 0, curvature: bend };
    if (side === "front") {
      const angle = whole + lift * (key === "cover-front" ? 1 : 0.5 * pull);
      return { angle, curvature: bend * Math.cos(angle) };
    }
    const count = Math.max(1, inner);
    // Spreads the leaves at even steps: with fan at 1 and four leaves they are turned by 0.8, 0.6,
    // 0.4 and 0.2.
    const fanned = (options.fan * (count - side)) / (count + 1);
    // turn counts leaves: at 1.5 leaf 0 is over, leaf 1 is halfway and the rest lie still, unless
    // the fan has them further.
    const turned = Math.max(clamp(options.turn - side, 0, 1), fanned);
    // The free edge lags behind. Halfway through 180 degrees, with no fan, bend or lift, bulge is
    // 1.6 * 0.25 * 180 = 72: the leaf starts at 90 + 36 = 126 degrees and curves back to 54 at its
    // edge. At both ends of the turn it is 0.
    const bulge = 1.6 * turned * (1 - turned) * whole * (1 - 0.6 * options.fan);
    const pulled = side === 0 ? 0.3 : side === 1 ? 0.15 : 0;
    const angle = turned * whole + bulge / 2 + lift * pull * pulled;
    return { angle, curvature: bend * Math.cos(angle) - bulge / width };
  };

  const posed = new Map<string, Posed>();
  // Starts at the top of the closed stack, whose middle is at z = 0, and goes down leaf by leaf.
  let level = leaves.reduce((sum, { thickness }) => sum + thickness, 0) / 2;
  const slabs = leaves.map((leaf): PaperSlab => {
    const offset = level - leaf.thickness / 2;
    level -= leaf.thickness;
    const { angle, curvature } = bendOf(leaf);
    const [sin, cos] = [Math.sin(angle), Math.cos(angle)];
    // The offset turns with the leaf around one line at x = -width / 2. At 180 degrees the cosine
    // is -1, so what lay on top comes to lie lowest.
    const at: Flat = [-width / 2 - sin * offset, cos * offset];
    posed.set(leaf.key, { at, towards: [cos, sin] });
    const isTurned = typeof leaf.side === "number";
    const corner = options.curlTR * MM * (isTurned ? 0.6 + 0.4 * (1 - leaf.depth) : 1);
    // The leaf is an arc: along and up sum its direction from the binding to u. Almost no
    // curvature would mean dividing by nearly 0, so that case takes the straight formula. The
    // corner is raised along the leaf's normal, in full at the outer top and by an eighth halfway
    // down that edge.
    const surface: Surface = (u, v) => {
      const turn = angle + curvature * u;
      const isStraight = Math.abs(curvature) <= 1e-6;
      const along = isStraight ? u * cos : (Math.sin(turn) - sin) / curvature;
      const up = isStraight ? u * sin : (cos - Math.cos(turn)) / curvature;
      const raised = corner * (u / width) ** 2 * Math.max(0, v / height + 0.5) ** 3;
      return [at[0] + along - Math.sin(turn) * raised, v, at[1] + up + Math.cos(turn) * raised];
    };
    const isCover = leaf.edge === "cover";
    return {
      key: leaf.key,
      left: 0,
      right: width,
      height,
      thickness: leaf.thickness,
      corner: 0.4 * MM,
      isBound: true,
      columns: isCover ? 48 : 40,
      rows: isCover ? 20 : 12,
      cornerSteps: 6,
      surface,
      top: leaf.top,
      bottom: leaf.bottom,
      edge: leaf.edge,
      part: isCover ? "cover" : "paper",
      gutter: Math.min(1, whole / Math.PI),
    };
  });

  const cover = leaves[0].thickness;
  const [front, back] = ["cover-front", "cover-back"].map((key) => posed.get(key)!);
  const strip = (key: string, path: Flat[], own: Partial<PaperSlab>): PaperSlab => {
    const { length, place } = alongPath(path);
    return {
      key,
      left: 0,
      right: length,
      height,
      thickness: cover,
      corner: 0.2 * MM,
      isBound: true,
      columns: 16,
      rows: 8,
      cornerSteps: 2,
      surface(u, v) {
        const [x, z] = place(u);
        return [x, v, z];
      },
      edge: "cover",
      part: "cover",
      ...own,
    };
  };
  if (isBook) {
    // Running from back to front makes the strip's top look outwards, away from the pages, which
    // is where the spine's picture belongs. Swapped ends would turn it inwards.
    slabs.push(strip("spine", squareSpine(back, front, 0.6 * cover), { columns: 48, top: "spine" }));
    return slabs;
  }
  slabs.push(strip("spine", foldedSpine(back, front, 0.5 * cover), {}));
  // Two inner leaves are joined into one folded sheet; with another number of them there is no
  // such strip.
  if (inner === 2) {
    const path = foldedSpine(posed.get("leaf-1")!, posed.get("leaf-0")!, 0.06 * MM);
    const thickness = options.thickness * MM;
    slabs.push(strip("fold-inner", path, { thickness, edge: "stock", part: "paper" }));
  }
  return slabs;
}

const between = (a: Flat, b: Flat, share: number): Flat => [
  a[0] + (b[0] - a[0]) * share,
  a[1] + (b[1] - a[1]) * share,
];
const away = (a: Flat, b: Flat) => Math.hypot(b[0] - a[0], b[1] - a[1]);
const behind = ({ at, towards }: Posed, by: number): Flat => [
  at[0] - towards[0] * by,
  at[1] - towards[1] * by,
];

/** A paperback's spine: straight, with a small round corner at each cover. */
function squareSpine(back: Posed, front: Posed, reach: number): Flat[] {
  const [first, last] = [behind(back, reach), behind(front, reach)];
  const run = away(first, last);
  // At most half the run, so the two corners can't overlap; a run of 0 is divided by 1.
  const rounded = Math.min(reach, run / 2) / (run || 1);
  const [start, end] = [between(first, last, rounded), between(last, first, rounded)];
  const corner = (a: Flat, b: Flat, c: Flat): Flat[] =>
    Array.from({ length: 13 }, (_, step) => {
      const share = step / 12;
      return between(between(a, b, share), between(b, c, share), share);
    });
  // Leaves out both ends, which the corners already hold: 13 + 23 + 13 = 49 points.
  const straight = Array.from({ length: 23 }, (_, step) => between(start, end, (step + 1) / 24));
  return [...corner(back.at, first, start), ...straight, ...corner(end, last, front.at)];
}

/** A booklet's spine: a cover folded once. */
function foldedSpine(back: Posed, front: Posed, extra: number): Flat[] {
  // A cubic curve between parallel ends goes three quarters of its reach deep, so 0.667 of the gap
  // makes a fold half as deep as it is wide, close to a half circle: 2 mm apart gives 1 mm, before
  // extra.
  const reach = 0.667 * away(back.at, front.at) + extra;
  const [b, c] = [behind(back, reach), behind(front, reach)];
  return Array.from({ length: 25 }, (_, step) => {
    const share = step / 24;
    const [ab, bc, cd] = [between(back.at, b, share), between(b, c, share), between(c, front.at, share)];
    return between(between(ab, bc, share), between(bc, cd, share), share);
  });
}

/** Walks a path at an even pace, and straight on beyond its ends. */
function alongPath(path: readonly Flat[]) {
  const lengths = [0];
  for (let index = 1; index < path.length; index++) {
    lengths.push(lengths[index - 1] + away(path[index - 1], path[index]));
  }
  return {
    length: lengths[lengths.length - 1],
    // Halves the path until one stretch is left. With lengths 0, 1 and 3 and 2 walked, low ends at
    // 1 and the share is (2 - 1) / 2 = 0.5. Below 0 or past the length it stays on the first or
    // last stretch, whose share then leaves 0 to 1 and runs on straight.
    place(walked: number): Flat {
      let [low, high] = [0, path.length - 1];
      while (high - low > 1) {
        const middle = (low + high) >> 1;
        if (lengths[middle] <= walked) low = middle;
        else high = middle;
      }
      const part = lengths[high] - lengths[low];
      // Two equal points make a stretch of length 0, and its start is taken.
      return between(path[low], path[high], part > 0 ? (walked - lengths[low]) / part : 0);
    },
  };
}

/*
 * Turns the loose parameters of a mockup into a complete set of numbers and choices that fits the
 * product. Defaults come first, valid given values replace them, then paper weight and the
 * picture's shape may set the size. The clamping runs last, so that whatever came before ends up
 * within the product's limits.
 */
import { isFiniteNumber } from "@contracts/values";
import { clamp, clampRound } from "@ground/basics";
import type { MockupParams } from "../../families/mockup01/params";
import { PRINT_PRODUCTS, type PrintProduct, printInnerLeafCount } from "./products";

/** How the front is printed, and the edges of a card. */
export const PRINT_INKS = [
  "print",
  "emboss",
  "deboss",
  "varnish",
  "silver",
  "gold",
  "holo",
  "metal",
] as const;
export type PrintInk = (typeof PRINT_INKS)[number];
export const PRINT_EDGES = ["none", "silver", "gold", "colour"] as const;
export type PrintEdge = (typeof PRINT_EDGES)[number];

/** The numbers of a print and the parameters that hold them: lengths in millimetres, angles in degrees. */
export const PRINT_PARAM_KEYS = {
  width: "printWidth",
  height: "printHeight",
  thickness: "printThickness",
  pages: "printPages",
  /** Across the width. */
  bend: "printBend",
  curlTR: "printCurlTR",
  curlTL: "printCurlTL",
  curlBL: "printCurlBL",
  curlBR: "printCurlBR",
  fold: "printFold",
  /** Percent of the height. */
  foldPosition: "printFoldPosition",
  /** Of the cover alone, and of everything that is bound. */
  opening: "printCoverLift",
  wholeOpening: "printOpening",
  /** In leaves. */
  turn: "printTurn",
  fan: "printFan",
  /** How much of a book lies before the place where it opens, in percent. */
  partition: "printPartition",
  warmth: "printWarmth",
  grain: "printGrain",
  grainSize: "printGrainSize",
  scatter: "printScatter",
  spread: "printSpread",
  roughness: "printRoughness",
  shadows: "printShadows",
  pressDepth: "printPressDepth",
  pressEdge: "printPressEdge",
  pressSoft: "printPressSoft",
  foilDepth: "printFoilDepth",
  foilEdge: "printFoilEdge",
  foilSoft: "printFoilSoft",
  foilShine: "printFoilShine",
  varnishDepth: "printVarnishDepth",
  varnishEdge: "printVarnishEdge",
  varnishSoft: "printVarnishSoft",
} as const;
export type PrintField = keyof typeof PRINT_PARAM_KEYS;
const PRINT_FIELDS = Object.keys(PRINT_PARAM_KEYS) as PrintField[];

/**
 * Lengths are still in millimetres here, unlike in the meshes, which are in metres.
 */
export interface PrintParams extends Record<PrintField, number> {
  ink: PrintInk;
  edge: PrintEdge;
  edgeColor: string;
  foilColor: string;
  chip: boolean;
}

/** Paper of so many grams per square metre is so many millimetres thick. */
export const GSM_TO_MM = 0.0016;

/**
 * Width, height and thickness are missing because defaultPrintParams takes them from the product.
 */
const SHARED_DEFAULTS = {
  pages: 1,
  bend: 0,
  curlTR: 0,
  curlTL: 0,
  curlBL: 0,
  curlBR: 0,
  fold: 0,
  foldPosition: 50,
  opening: 0,
  wholeOpening: 0,
  turn: 0,
  fan: 0,
  partition: 0,
  warmth: 0.28,
  grain: 0.21,
  grainSize: 0.6,
  scatter: 0.42,
  spread: 2.5,
  roughness: 1,
  shadows: 0.66,
  pressDepth: 0.3,
  pressEdge: 0.15,
  pressSoft: 0.5,
  foilDepth: -0.1,
  foilEdge: 0.15,
  foilSoft: 0.5,
  foilShine: 0.35,
  varnishDepth: 0.2,
  varnishEdge: 0.15,
  varnishSoft: 0.5,
  ink: "print",
  edge: "none",
  edgeColor: "#c8c8c4",
  foilColor: "#b87333",
  chip: false,
} as const;

/**
 * These win over the shared defaults and the product's size.
 */
const OWN_DEFAULTS: Partial<Record<PrintProduct, Partial<PrintParams>>> = {
  booklet: { bend: 4, curlTR: 0.6, pages: 8, wholeOpening: 28 },
  book: { bend: 36, curlTR: 1.2, pages: 74, opening: 12, wholeOpening: 11 },
  credit: {
    chip: true,
    grain: 0.05,
    grainSize: 0.5,
    scatter: 0.49,
    spread: 6.3,
    shadows: 0.38,
    roughness: 0.42,
  },
};

export function defaultPrintParams(product: PrintProduct): PrintParams {
  const { width, height, thickness } = PRINT_PRODUCTS[product];
  // Later spreads win, so the order is shared values, product size, own values.
  return { ...SHARED_DEFAULTS, width, height, thickness, ...OWN_DEFAULTS[product] };
}

const SHARE = [0, 1] as const;
/** What no product goes beyond. */
const LIMITS: Partial<Record<PrintField, readonly [least: number, most: number]>> = {
  foldPosition: [15, 85],
  warmth: SHARE,
  grain: SHARE,
  grainSize: SHARE,
  scatter: SHARE,
  spread: [0.2, 12],
  roughness: [0.3, 1],
  shadows: SHARE,
  pressDepth: [0, 0.6],
  pressEdge: [0.05, 0.5],
  pressSoft: SHARE,
  foilDepth: [-0.6, 0.6],
  foilEdge: [0.05, 0.5],
  foilSoft: SHARE,
  foilShine: SHARE,
  varnishDepth: [-0.6, 0.6],
  varnishEdge: [0.05, 0.5],
  varnishSoft: SHARE,
};

/** Keeps a print as it can be made. */
export function clampPrintParams(product: PrintProduct, given: PrintParams): PrintParams {
  const { isBound = false, isPlastic = false, ...size } = PRINT_PRODUCTS[product];
  // A copy, so the caller's object stays as it was.
  const made = { ...given };
  for (const [field, [least, most]] of Object.entries(LIMITS)) {
    made[field as PrintField] = clamp(made[field as PrintField], least, most);
  }
  const within = (field: PrintField, least: number, most: number) => {
    made[field] = clamp(made[field], least, most);
  };
  // Plastic keeps its product's size whatever was asked for: a credit card with a width of 200
  // stays at 85.6.
  if (isPlastic) Object.assign(made, { width: size.width, height: size.height });
  within("width", 40, 600);
  within("height", 40, 600);
  // For bound products this is the thickness of one leaf, hence the much lower range.
  within(
    "thickness",
    ...((isBound ? [0.06, 0.25] : isPlastic ? [0.5, 1.2] : [0.12, 1.5]) as [number, number]),
  );
  // Bound sheets bend one way only, from 0 to 45 degrees; loose ones go either way, and plastic no
  // more than 12.
  within("bend", ...((isPlastic ? [-12, 12] : [isBound ? 0 : -45, 45]) as [number, number]));
  const lift = isPlastic ? 1 : 12;
  within("curlTR", 0, lift);
  // A bound sheet can lift just its top right corner, which the line above has handled.
  for (const corner of ["curlTL", "curlBL", "curlBR"] as const) within(corner, 0, isBound ? 0 : lift);
  within("fold", 0, isBound || isPlastic ? 0 : 165);

  const isBook = product === "book";
  // A leaf has two pages, so a book's count becomes even: 75 gives 76. A booklet goes in fours: 6
  // / 4 rounds to 2, which makes 8. Loose products have one.
  if (isBook) made.pages = clamp(2 * Math.round(made.pages / 2), 20, 600);
  else made.pages = product === "booklet" ? clamp(4 * Math.round(made.pages / 4), 4, 8) : 1;
  // Comes before the cover's own opening, which gets what is left of a book's 160 degrees: 150 for
  // the whole leaves 10 for the cover.
  within("wholeOpening", 0, isBook ? 160 : isBound ? 180 : 0);
  within("opening", 0, isBook ? 160 - made.wholeOpening : 0);
  // Needs the page count settled above. A booklet of 8 pages has 2 leaves to turn, one of 4 pages
  // has none.
  within("turn", 0, printInnerLeafCount(product, made.pages));
  within("fan", 0, isBound ? 1 : 0);
  made.partition = isBook ? clampRound(made.partition, 0, 100) : 0;
  if (product !== "credit") made.chip = false;
  if (product !== "credit" && product !== "card") made.edge = "none";
  return made;
}

/** The print that parameters describe. `frontAspect` is the width by the height of the picture on its front. */
export function resolvePrintParams(
  product: PrintProduct,
  params: MockupParams,
  frontAspect = 0,
): PrintParams {
  const made = defaultPrintParams(product);
  for (const field of PRINT_FIELDS) {
    // Missing values, strings, NaN and infinities leave the default in place.
    const value = params[PRINT_PARAM_KEYS[field]];
    if (isFiniteNumber(value)) made[field] = value;
  }
  const { printGsm, printInk, printEdge, printEdgeColor, printFoilColor, printChip, printFit } = params;
  // Comes after the loop, so a weight wins over a given thickness: 100 grams make 0.16 mm. Plastic
  // ignores it.
  if (isFiniteNumber(printGsm) && !PRINT_PRODUCTS[product].isPlastic) made.thickness = printGsm * GSM_TO_MM;
  // Unknown names fall back to plain printing, and in the next line to no edge.
  made.ink = PRINT_INKS.find((ink) => ink === printInk) ?? "print";
  made.edge = PRINT_EDGES.find((edge) => edge === printEdge) ?? "none";
  if (typeof printEdgeColor === "string") made.edgeColor = printEdgeColor;
  if (typeof printFoilColor === "string") made.foilColor = printFoilColor;
  if (typeof printChip === "boolean") made.chip = printChip;
  // Keeps the longer side and shortens the other to the picture's shape. A4 with an aspect of 2
  // becomes 297 by 148.5. Cards keep their size, and an aspect of 0 means that there is no picture
  // to go by.
  if (printFit === true && frontAspect > 0 && product !== "card" && product !== "credit") {
    const longer = Math.max(made.width, made.height);
    made.width = longer * Math.min(1, frontAspect);
    made.height = longer * Math.min(1, 1 / frontAspect);
  }
  // Has to come last, since fitting can make a side too short: an aspect of 0.1 gives A4 a width
  // of 29.7, which is raised to 40.
  return clampPrintParams(product, made);
}

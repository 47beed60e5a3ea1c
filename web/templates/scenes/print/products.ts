/** What a mockup can show printed instead of a device. */
export type PrintProduct = "a4" | "booklet" | "card" | "credit" | "book";

interface ProductSpec {
  label: string;
  /** Millimetres; the thickness is that of one leaf where there are several. */
  width: number;
  height: number;
  thickness: number;
  corner: number;
  isBound?: boolean;
  isPlastic?: boolean;
}

export const PRINT_PRODUCTS: Record<PrintProduct, ProductSpec> = {
  a4: { label: "A4 paper", width: 210, height: 297, thickness: 0.74, corner: 0.45 },
  booklet: { label: "A5 booklet", width: 148, height: 210, thickness: 0.1, corner: 0.4, isBound: true },
  card: { label: "Business card", width: 85, height: 55, thickness: 0.55, corner: 0.6 },
  credit: {
    label: "Credit card",
    width: 85.6,
    height: 53.98,
    thickness: 0.76,
    corner: 3.18,
    isPlastic: true,
  },
  book: { label: "A5 paperback", width: 148, height: 210, thickness: 0.08, corner: 0.4, isBound: true },
};

/** The products by the devices that mockups name. */
const DEVICES: Record<string, PrintProduct | undefined> = {
  printa4: "a4",
  printbooklet: "booklet",
  printcard: "card",
  printcredit: "credit",
  printbook: "book",
};
export const PRINT_DEVICES = Object.keys(DEVICES);
export const printProductOf = (device: unknown): PrintProduct | undefined =>
  typeof device === "string" && Object.hasOwn(DEVICES, device) ? DEVICES[device] : undefined;

/** How long the longer side of a product is in the scene. */
export const PRINT_RIG_FIT_HEIGHT = 1.9;
export function printUnitsPerMetre(product: PrintProduct): number {
  const { width, height } = PRINT_PRODUCTS[product];
  return PRINT_RIG_FIT_HEIGHT / (Math.max(width, height) / 1000);
}

/** This colour stands for holographic foil. */
const HOLOGRAPHIC_PAPER_HEX = "#cfd3da";
export const isHolographicPaper = (colour: unknown): boolean =>
  typeof colour === "string" && colour.toLowerCase() === HOLOGRAPHIC_PAPER_HEX;

const PAPER_COLOURS = [
  { key: "warmwhite", label: "Warm white", hex: "#faf9f5" },
  { key: "white", label: "White", hex: "#fafafa" },
  { key: "natural", label: "Natural", hex: "#e4ddcc" },
  { key: "charcoal", label: "Charcoal", hex: "#343638" },
  { key: "blue", label: "Blue", hex: "#567da8" },
  { key: "cobalt", label: "Cobalt", hex: "#244eaa" },
  { key: "burgundy", label: "Burgundy", hex: "#6d2f45" },
  { key: "terracotta", label: "Terracotta", hex: "#bd7257" },
  { key: "sage", label: "Sage", hex: "#8b9b82" },
  { key: "vividred", label: "Vivid red", hex: "#d4241c" },
  { key: "holographic", label: "Holographic", hex: HOLOGRAPHIC_PAPER_HEX },
];

/** The usual colour comes first. */
export function paperColoursFor(product: PrintProduct) {
  const isFirst = ({ key }: { key: string }) =>
    product === "credit" ? key === "white" : key === "warmwhite";
  return [...PAPER_COLOURS.filter(isFirst), ...PAPER_COLOURS.filter((colour) => !isFirst(colour))];
}

/** Leaves between the covers that can be turned; those of a thick book lie in blocks behind them. */
export function printInnerLeafCount(product: PrintProduct, pages: number): number {
  if (product === "booklet") return 2 * Math.min(1, Math.max(0, Math.round(pages / 4) - 1));
  if (product === "book") return Math.min(9, Math.max(2, Math.round(pages / 2)) - 2);
  return 0;
}

/** What takes a picture: "finish" is the layer that foil and the like are pressed with. */
export type PrintFace = "front" | "back" | "finish" | "spine" | `page${number}`;

export function printSlotFaces(product: PrintProduct, pages: number): PrintFace[] {
  const faces: PrintFace[] = ["front", "back", "finish"];
  if (!PRINT_PRODUCTS[product].isBound) return faces;
  if (product === "book") faces.push("spine");
  const count = 2 * printInnerLeafCount(product, pages) + 2;
  return [...faces, ...Array.from({ length: count }, (_, index): PrintFace => `page${index + 1}`)];
}

const FACE_LABELS: Record<string, string | undefined> = {
  front: "Front",
  back: "Back",
  spine: "Spine",
  finish: "Finish layer",
};
export const printFaceLabel = (face: PrintFace): string => FACE_LABELS[face] ?? face.replace("page", "Page ");

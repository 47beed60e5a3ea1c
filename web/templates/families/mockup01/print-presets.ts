import type { TemplatePreset } from "../../registry/family";
import {
  PRINT_DEVICES,
  PRINT_PRODUCTS,
  type PrintProduct,
  paperColoursFor,
  printProductOf,
} from "../../scenes/print/products";
import { PRINT_LIBRARY } from "./print-library";
import { printMoveParams, printPoseParams } from "./print-moves";

const STEMS: Record<PrintProduct, string> = {
  a4: "print-a4",
  booklet: "print-booklet",
  card: "print-business-card",
  credit: "print-credit-card",
  book: "print-paperback",
};

function presetsOf(device: string): TemplatePreset[] {
  const product = printProductOf(device)!;
  const base = {
    device,
    bodyColor: paperColoursFor(product)[0].hex,
    render: "studio",
    exposure: 1,
    statusBar: "off",
    duration: 6,
    fadeBg: "#cfcfcf",
  };
  const { poses, moves } = PRINT_LIBRARY[product];
  // The first one rests, the others move.
  const settings = [
    printPoseParams(product, poses[0], base),
    ...moves.map((move) => printMoveParams(product, move, base)),
  ];
  return settings.map((setting, index) => {
    const number = String(index + 1).padStart(2, "0");
    const name = `${PRINT_PRODUCTS[product].label} ${number}`;
    return {
      slug: `${STEMS[product]}-${number}`,
      name,
      thumb: "",
      thumbDur: 0,
      params: { ...base, ...setting },
    };
  });
}

export const PRINT_PRESETS: readonly TemplatePreset[] = PRINT_DEVICES.flatMap(presetsOf);

/*
 * Builds the ready-made presets for the print devices when the module loads. Each device is
 * resolved to its product, whose camera library supplies one still pose and a list of moves. Those
 * are turned into parameters over a shared base, then numbered and named in library order.
 */
import type { TemplateParams } from "@document/world/templates";
import type { TemplatePreset } from "../../registry/family";
import {
  PRINT_DEVICES,
  PRINT_PRODUCTS,
  type PrintProduct,
  paperColoursFor,
  printProductOf,
} from "../../scenes/print/products";
import { PRINT_CAMERA_LIBRARY } from "./print-library";
import { printMoveParams, printPoseParams } from "./print-moves";

const PRINT_PRESET_SLUG_STEMS: Record<PrintProduct, string> = {
  a4: "print-a4",
  booklet: "print-booklet",
  card: "print-business-card",
  credit: "print-credit-card",
  book: "print-paperback",
};

const printPresetBaseParams = (device: string, product: PrintProduct): TemplateParams => ({
  device,
  bodyColor: paperColoursFor(product)[0].hex,
  render: "studio",
  exposure: 1,
  statusBar: "off",
  duration: 6,
  fadeBg: "#cfcfcf",
});

function printPresetRecord(product: PrintProduct, index: number, params: TemplateParams): TemplatePreset {
  // Numbers start at one and have two digits: index 0 gives "01", index 9 gives "10". They are
  // part of the slug, so reordering the library's moves gives existing slugs to other presets.
  const number = String(index + 1).padStart(2, "0");
  const slug = `${PRINT_PRESET_SLUG_STEMS[product]}-${number}`;
  return { slug, name: `${PRINT_PRODUCTS[product].label} ${number}`, thumb: "", thumbDur: 0, params };
}

function buildPrintPresets(device: string): TemplatePreset[] {
  const product = printProductOf(device)!;
  const base = printPresetBaseParams(device, product);
  const { poses, moves } = PRINT_CAMERA_LIBRARY[product];
  // The first one rests, the others move.
  const settings = [
    printPoseParams(product, poses[0], base),
    ...moves.map((move) => printMoveParams(product, move, base)),
  ];
  // The setting is spread last so that it wins over the base: a move brings its own duration,
  // while the resting pose sets none and keeps the base's 6.
  return settings.map((setting, index) => printPresetRecord(product, index, { ...base, ...setting }));
}

export const PRINT_MOCKUP_PRESETS: readonly TemplatePreset[] = PRINT_DEVICES.flatMap(buildPrintPresets);

import type { TemplateParams } from "@engine/world/templates";
import { EASE_LINEAR } from "../../draw/easing";
import { readParams } from "../../draw/params";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import { turnLoopSeconds } from "../../scenes/cards/loops";

export const BOOK_DEFAULTS = {
  direction: "forward",
  spineWidth: "from image",
  thickness: 20,
  foredge: "lines",
  finish: "matte",
  lightIntensity: 100,
  lightAngle: 30,
  lightHeight: 40,
  planeSize: 1300,
  perspective: 100,
  distance: 2200,
  rotationX: 0,
  rotationY: 0,
  rotationZ: 0,
  offsetX: 0,
  offsetY: 0,
  cycles: 2,
  duration: 6,
  cycleDeg: 180,
  delay: 0,
  bezier: EASE_LINEAR,
  fadeBg: "#000000",
};

export const readBook = (params: TemplateParams) => readParams(params, BOOK_DEFAULTS);
export type Book = ReturnType<typeof readBook>;

const bookLoopSeconds = (params: TemplateParams): number => turnLoopSeconds(readBook(params));

export const magazine03: TemplateFamily = {
  id: "magazine03",
  label: "Magazine 03",
  motion: "One book that turns, with pictures as its covers.",
  isSeamless: false,
  defaults: BOOK_DEFAULTS,
  space: { hasMiddle: true },
  slugs: numberedSlugs("magazine", 7).slice(2),
  loopSec: bookLoopSeconds,
  slotLabels: (params) => [
    ...["Front", "Spine", "Back"],
    ...(readBook(params).text("foredge") === "image" ? ["Fore-edge"] : []),
  ],
  load: async () => (await import("./contents")).contents,
};

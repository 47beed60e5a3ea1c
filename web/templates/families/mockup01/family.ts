import type { TemplateParams } from "@document/world/templates";
import { flatVariantOf } from "../../chrome/flat-device";
import { drawnScreenOf, hasOwnOutline, keepOwnScreen } from "../../chrome/screens";
import {
  MAX_SLIDES,
  pinnedSlide,
  slideAtTime,
  slideLengthMode,
  slideSecondsFromMedia,
  socialSlideCount,
  socialSlideKind,
  socialSlotTime,
  storyDurationSeconds,
  wrapIndex,
} from "../../chrome/slides";
import { numberedSlugs, type SlotShape, type TemplateFamily } from "../../registry/family";
import { servesStaff } from "../../registry/offers";
import { resolvePrintParams } from "../../scenes/print/params";
import {
  PRINT_PRODUCTS,
  type PrintProduct,
  printFaceLabel,
  printProductOf,
  printSlotFaces,
} from "../../scenes/print/products";
import { mockupRigOf } from "../../scenes/rigs/rigs";
import { readStoredPose, writeStoredPose } from "../../scenes/rigs/stored-pose";
import { readSlotTrims, writeSlotTrims } from "../../slots/edits";
import { splitPlay } from "../../slots/screen-times";
import { DEVICE } from "./device-settings";
import type { MockupParams } from "./params";

/** Where a camera lies in the screen. */
const CUTOUTS: Record<string, SlotShape["cutout"]> = {
  iphone17pro: { kind: "island", wFrac: 20.794 / 66.5, hFrac: 6.054 / 144.68, yFrac: 2.311 / 144.68 },
  iphone18pro: { kind: "island", wFrac: 0.233, hFrac: 0.0409, yFrac: 0.0166 },
  macbook14: { kind: "notch", wFrac: 180 / 1512, hFrac: 32 / 982, yFrac: 0 },
};

/** What presets are called, and how many there are, in the order of their list. */
const SERIES = [
  ["iphone-17-pro", "iPhone 17 Pro", 20],
  ["iphone17-flat", "iPhone 17 Flat", 2],
  ["iphone-18-pro", "iPhone 18 Pro", 20],
  ["iphone-flat", "iPhone Flat", 2],
  ["iphone-duo", "iPhone Duo", 48],
  ["iphoneduo-flat", "iPhone Duo Flat", 2],
  ["macbook-pro-14", 'MacBook Pro 14"', 8],
  ["ipad-pro", "iPad Pro", 9],
  ["ipad-flat", "iPad Flat", 2],
  ["pro-display-xdr", "Pro Display XDR", 9],
  ["print-a4", "A4 paper", 7],
  ["print-booklet", "A5 booklet", 7],
  ["print-business-card", "Business card", 6],
  ["print-credit-card", "Credit card", 6],
  ["print-paperback", "A5 paperback", 7],
  ["instagram-story", "Instagram Story", 2],
  ["instagram-post", "Instagram Post", 1],
  ["dock", "Dock", 4],
  ["app-icon", "App icon", 26],
  ["app-icon-open", "App icon open", 5],
  ["universal", "Universal", 9],
] as const;
/** The second story is called after a third one that is gone. */
const slugOf = (slug: string) => (slug === "instagram-story-02" ? "instagram-story-03" : slug);
const NAMES = new Map(
  SERIES.flatMap(([prefix, label, count]) =>
    numberedSlugs(prefix, count).map((slug, index) => [
      slugOf(slug),
      `${label} ${prefix === "app-icon" ? index + 1 : slug.slice(-2)}`,
    ]),
  ),
);

/** The first of these presets move, the others are the same at rest. Of prints the first one rests. */
const MOVING: Readonly<Record<string, number>> = { "iphone-17-pro": 12, "iphone-18-pro": 12, "app-icon": 13 };
const isStill = (slug: string) =>
  /^print-.*-01$/.test(slug) || Number(slug.slice(-2)) > (MOVING[slug.slice(0, -3)] ?? Infinity);

/** The presets that show a device from the front, which fills their frame. */
export const FLAT_PRESETS: Readonly<Record<string, string>> = {
  "iphone-flat-01": "iphone18pro-silver",
  "iphone-flat-02": "iphone18pro-silver",
  "iphone17-flat-01": "iphone17pro-silver",
  "iphone17-flat-02": "iphone17pro-silver",
  "iphoneduo-flat-01": "iphoneduo-starwhite-portrait",
  "iphoneduo-flat-02": "iphoneduo-starwhite-landscape",
  "ipad-flat-01": "ipadpro11-silver-landscape",
  "ipad-flat-02": "ipadpro11-silver-landscape",
};
function tileRatio(slug: string): number | undefined {
  const { width, height } = flatVariantOf(FLAT_PRESETS[slug]).geometry;
  return slug in FLAT_PRESETS ? width / height : undefined;
}

const COVER_SHAPE = { width: 1398, height: 2034, cornerFrac: 0.08 };

/** The faces that take pictures, in the order of their slots. */
function printMockupSlotNames(params: MockupParams) {
  const product = printProductOf(params.device);
  return product ? printSlotFaces(product, resolvePrintParams(product, params).pages) : null;
}

const printMockupSlotLabels = (params: MockupParams) => printMockupSlotNames(params)?.map(printFaceLabel);

const PIXELS_PER_MM = 300 / 25.4;
/** Printed at 300 dots an inch. Paper that fits its picture, and a spine, have no shape of their own. */
function printShape(product: PrintProduct, params: MockupParams, slot: number): SlotShape | null {
  const { width, height } = resolvePrintParams(product, params);
  if (params.printFit === true || printMockupSlotNames(params)?.[slot] === "spine") return null;
  const [w, h] = [width, height].map((side) => Math.round(side * PIXELS_PER_MM));
  return { width: w, height: h, cornerFrac: PRINT_PRODUCTS[product].corner / width };
}

/** The screen that a picture is shown on. A plain card takes the shape of its picture. */
function screenAspectOf(params: MockupParams, slot: number): SlotShape | null {
  const product = printProductOf(params.device);
  if (product) return printShape(product, params, slot);
  const { key, lid, screenRes, screenCornerFrac, supportsPortrait } = mockupRigOf(params);
  if (!screenRes) return null;
  if (lid?.folds && slot === 1) return COVER_SHAPE;
  const { w, h } = screenRes;
  if (supportsPortrait && params.orientation === "portrait") {
    return { width: h, height: w, cornerFrac: (screenCornerFrac * w) / h };
  }
  return { width: w, height: h, cornerFrac: screenCornerFrac, cutout: CUTOUTS[key] };
}

function slotsOf(params: MockupParams): number {
  const faces = printMockupSlotNames(params);
  if (faces) return faces.length;
  const screen = drawnScreenOf(params);
  if (screen === "dock") return 0;
  if (screen === "home") return params.homeAnim === "open" ? 1 : 0;
  if (mockupRigOf(params).lid?.folds) return 2;
  return screen === "story" || screen === "post" ? MAX_SLIDES : 1;
}

/**
 * There is a slide for each picture, unless somebody chose another number, or one slide that shows all the time. Each can
 * last as long as its film.
 */
function followPictures(
  params: TemplateParams,
  films: readonly (number | null)[],
  before: number,
): TemplateParams {
  const kind = socialSlideKind(params);
  if (!kind) return params;
  const shown = socialSlideCount(params, kind);
  const isFollowing = before === 0 || Math.min(MAX_SLIDES, before) === shown;
  const isOther = films.length > 0 && films.length !== before;
  const follows = isFollowing && isOther && !pinnedSlide(params, kind);
  const count = follows ? Math.min(MAX_SLIDES, films.length) : shown;
  return {
    ...params,
    ...(follows && { [kind === "post" ? "postCount" : "storyCount"]: count }),
    ...(slideLengthMode(params) === "video" && { slideSeconds: slideSecondsFromMedia(params, count, films) }),
  };
}

const mockupLoopSeconds = (params: MockupParams): number => storyDurationSeconds(params);

export const mockup01: TemplateFamily = {
  id: "mockup01",
  label: "Mockups",
  motion: "Devices with pictures on their screens.",
  isSeamless: false,
  defaults: DEVICE.defaults,
  slugs: [...NAMES.keys()],
  isStill,
  tileRatio,
  isOffered: (slug) => servesStaff() || !slug.startsWith("print-"),
  nameOf: (slug) => NAMES.get(slug)!,
  loopSec: mockupLoopSeconds,
  bringsFrame: ({ device }) => device === "dock",
  slots: slotsOf,
  slotLabels: (params) =>
    printMockupSlotLabels(params) ?? (mockupRigOf(params).lid?.folds ? ["Inner", "Cover"] : []),
  // What foil is pressed with would cover the front.
  slotByHand: (params) => printMockupSlotNames(params)?.indexOf("finish") ?? -1,
  slotShape: screenAspectOf,
  split(params, time, seconds, count) {
    const kind = socialSlideKind(params);
    // The first film is cut, and only where it is seen.
    if (kind && wrapIndex(slideAtTime(params, kind, time).index, count) !== 0) return null;
    const trims = readSlotTrims(params, slotsOf(params));
    const film = { trim: trims[0], seconds, total: storyDurationSeconds(params) };
    const cut = splitPlay(film, socialSlotTime(params, 0, time, count));
    return cut && writeSlotTrims(params, trims.with(0, cut));
  },
  followPictures,
  isCutOut: hasOwnOutline,
  keepOwn: keepOwnScreen,
  stored: { read: readStoredPose, write: writeStoredPose },
  load: async () => (await import("./contents")).contents,
};

import type { MockupParams } from "../../families/mockup01/params";
import type { Stored } from "../../registry/settings";
import {
  PRINT_DEVICES,
  PRINT_PRODUCTS,
  PRINT_RIG_FIT_HEIGHT,
  paperColoursFor,
  printProductOf,
} from "../print/products";

/** A body colour that a device comes in. */
export interface DeviceFinish {
  key: string;
  label: string;
  hex: string;
}

/** A part that opens: a laptop's lid, a display that tilts, a phone that folds. Angles are degrees. */
export interface LidSpec {
  /** As the model was built. */
  openDeg: number;
  minDeg: number;
  maxDeg: number;
  label: string;
  /** A phone that folds, by a clip of its model; another screen lies on its back. */
  folds?: boolean;
}

/** What a drawn screen shows instead of plain media. */
export type ScreenChrome = "story" | "post" | "dock" | "home" | "flat";

/** A device that a mockup can show. */
export interface DeviceRig {
  key: string;
  label: string;
  /** Its model, and another file with the parts in which it differs; a card is built by the page. */
  model?: string;
  islandModel?: string;
  /** The height of the model in the scene. */
  fitHeight: number;
  /** Corners of the screen, as shares of its width. */
  screenCornerFrac: number;
  screenCornerBottomFrac?: number;
  /** Width by height. */
  screenAspect: number;
  screenRes?: { w: number; h: number };
  /** Parts of the model that the device lacks. */
  hideMeshes?: readonly string[];
  finishes: readonly DeviceFinish[];
  /** It comes in these colours only; others can be painted. */
  hasFixedFinishes?: boolean;
  lid?: LidSpec;
  /** Its stand can be raised. */
  hasStand?: boolean;
  chrome?: ScreenChrome;
  hasStatusBar?: boolean;
  supportsPortrait?: boolean;
  /** What its mockups set differently from the others. */
  defaultParams?: MockupParams;
}

/** The phone's screen, also as its status bar and home screen are drawn. */
const PHONE_SCREEN = { screenCornerFrac: 0.151, screenAspect: 0.4596, screenRes: { w: 1206, h: 2622 } };
const SILVER = { key: "silver", label: "Silver", hex: "#c6c7c8" };
const SPACE_BLACK = { key: "spaceblack", label: "Space Black", hex: "#565457" };
const SPACE_GREY_DEFAULTS = { bodyColor: SPACE_BLACK.hex };

const card = (
  key: string,
  label: string,
  finish: string,
  chrome: ScreenChrome,
  screen: Pick<DeviceRig, "screenCornerFrac" | "screenAspect">,
  defaultParams: MockupParams,
): DeviceRig => ({
  key,
  label,
  fitHeight: 1.9,
  ...screen,
  chrome,
  finishes: [{ key: "black", label: finish, hex: "#111214" }],
  defaultParams: { statusBar: "off", cardMaterial: "flat", ...defaultParams },
});

/** Paper, cards and books are built by the page too. */
const buildPrintRig = (key: string): DeviceRig => {
  const product = printProductOf(key)!;
  const { label, width, height } = PRINT_PRODUCTS[product];
  const finishes = paperColoursFor(product);
  return {
    key,
    label,
    fitHeight: PRINT_RIG_FIT_HEIGHT,
    screenCornerFrac: 0,
    screenAspect: width / height,
    finishes,
    defaultParams: { render: "studio", exposure: 1, bodyColor: finishes[0].hex, statusBar: "off" },
  };
};

/** All devices, in the order of their list. */
export const DEVICE_RIGS: readonly DeviceRig[] = [
  {
    key: "iphone17pro",
    label: "iPhone 17 Pro",
    model: "iphone18pro-clean.glb",
    islandModel: "iphone17pro-island.glb",
    fitHeight: 2.077,
    ...PHONE_SCREEN,
    hasStatusBar: true,
    hideMeshes: ["ajlSZFAJxVQUboJ", "oXwhgMrETYHoWMi"],
    hasFixedFinishes: true,
    finishes: [
      { key: "cosmic", label: "Cosmic Orange", hex: "#db6018" },
      { key: "silver", label: "Silver", hex: "#d9dadc" },
      { key: "blue", label: "Deep Blue", hex: "#2c3a4f" },
    ],
    defaultParams: { exposure: 0.7 },
  },
  {
    key: "iphone18pro",
    label: "iPhone 18 Pro",
    model: "iphone18pro-clean.glb",
    fitHeight: 2.077,
    ...PHONE_SCREEN,
    hasStatusBar: true,
    hasFixedFinishes: true,
    finishes: [
      { key: "burgundy", label: "Burgundy", hex: "#2e0f14" },
      { key: "glacier", label: "Glacier", hex: "#a3b1c4" },
      { key: "silver", label: "Silver", hex: "#c4c4c4" },
      { key: "black", label: "Black", hex: "#242424" },
    ],
    defaultParams: { exposure: 1, bodyColor: "#2e0f14" },
  },
  {
    key: "iphoneduo",
    label: "iPhone Duo",
    model: "iphoneduo-clean.glb",
    fitHeight: 1.6,
    screenCornerFrac: 0.0544,
    screenAspect: 1.4229,
    screenRes: { w: 2853, h: 2007 },
    hasFixedFinishes: true,
    finishes: [
      { key: "starwhite", label: "Star White", hex: "#f7f6f5" },
      { key: "nightsky", label: "Night Sky", hex: "#394452" },
    ],
    lid: { openDeg: 180, minDeg: 0, maxDeg: 180, label: "Open", folds: true },
    defaultParams: { exposure: 1, bodyColor: "#f7f6f5" },
  },
  {
    key: "macbook14",
    label: 'MacBook Pro 14"',
    model: "macbook14-clean.glb",
    fitHeight: 1.3,
    screenCornerFrac: 0.0086,
    screenCornerBottomFrac: 0,
    screenAspect: 1.538,
    screenRes: { w: 3024, h: 1964 },
    finishes: [SPACE_BLACK, SILVER],
    lid: { openDeg: 110, minDeg: 0, maxDeg: 130, label: "Lid" },
    defaultParams: SPACE_GREY_DEFAULTS,
  },
  {
    key: "ipadpro",
    label: "iPad Pro",
    model: "ipadpro.glb",
    fitHeight: 1.7,
    screenCornerFrac: 0.014,
    screenAspect: 1.33,
    screenRes: { w: 2752, h: 2064 },
    supportsPortrait: true,
    finishes: [SILVER, SPACE_BLACK],
    defaultParams: { exposure: 0.7, ...SPACE_GREY_DEFAULTS },
  },
  {
    key: "displayxdr",
    label: "Pro Display XDR",
    model: "displayxdr.glb",
    fitHeight: 1.5,
    screenCornerFrac: 0,
    screenAspect: 1.778,
    screenRes: { w: 6016, h: 3384 },
    finishes: [SILVER],
    lid: { openDeg: 0, minDeg: -5, maxDeg: 25, label: "Tilt" },
    hasStand: true,
  },
  ...PRINT_DEVICES.map(buildPrintRig),
  card(
    "story",
    "Instagram Story",
    "Story",
    "story",
    { screenCornerFrac: 0.015, screenAspect: 9 / 16 },
    {
      exposure: 0.7,
      storyCount: 3,
      storyFrame: "none",
    },
  ),
  card(
    "post",
    "Instagram Post",
    "Post",
    "post",
    { screenCornerFrac: 0, screenAspect: 1 },
    {
      duration: 9,
      postCount: 3,
      postTheme: "light",
    },
  ),
  card(
    "dock",
    "Dock",
    "Dock",
    "dock",
    { screenCornerFrac: 0, screenAspect: 1080 / 1440 },
    { duration: 6, dockTheme: "light", dockAnim: "still" },
  ),
  card(
    "appicon",
    "App icon",
    "App icon",
    "home",
    { screenCornerFrac: 0, screenAspect: 402 / 874 },
    { duration: 10, homeTheme: "dark", homeAnim: "still" },
  ),
  card(
    "phoneflat",
    "Flat device",
    "Flat device",
    "flat",
    { screenCornerFrac: 0, screenAspect: 402 / 874 },
    { duration: 6 },
  ),
  {
    key: "universal",
    label: "Universal",
    fitHeight: 1.55,
    screenCornerFrac: 0.045,
    screenAspect: 16 / 9,
    finishes: [SILVER, SPACE_BLACK],
    defaultParams: { exposure: 1 },
  },
];

const byKey = new Map(DEVICE_RIGS.map((rig) => [rig.key, rig]));

export const deviceByKey = (key: unknown): DeviceRig | undefined => byKey.get(String(key));

/** The device that a mockup shows; a plain card where it names none. */
export const mockupRigOf = ({ device }: Stored<"device">): DeviceRig =>
  deviceByKey(device) ?? deviceByKey("universal")!;

/** Whether a device stands on a desk; what has no model can't. */
export const isDeskSurface = (params: Stored<"device" | "surface">): boolean =>
  params.surface === "desk" && mockupRigOf(params).model !== undefined;

/** Millimetres by which the stand of a display can be raised, and its height in between. */
export const MAX_STAND_HEIGHT_MM = 110;
export const DEFAULT_STAND_HEIGHT_MM = 55;

export type DeviceClass = "phone" | "tablet" | "laptop" | "display";

const CLASSES: Record<string, DeviceClass | undefined> = {
  macbook14: "laptop",
  displayxdr: "display",
  ipadpro: "tablet",
  universal: "tablet",
};

/** Devices of a class share their light and the looks of their surfaces. */
export const deviceClassOf = ({ key }: DeviceRig): DeviceClass => CLASSES[key] ?? "phone";

import { clamp } from "@ground/basics";
import { untilOnline } from "@ground/page";
import { fetchDeviceFile } from "../draw/device-files";
import { type BezierEasing, EASE_IN_OUT, evaluateEasing } from "../draw/easing";
import { type SlotPicture, sizeOfSlotPicture } from "../draw/paint";
import { isPlaceholderImage } from "../draw/placeholders";
import type { Context2D } from "../draw/shadow";
import type { MockupParams } from "../families/mockup01/params";
import type { Stored } from "../registry/settings";
import { clipRounded, drawPicture } from "./brush";
import { drawStatusBar } from "./status-bar";

interface Geometry {
  width: number;
  height: number;
  /** Where its screen lies in the picture, in pixels. */
  screen: { x: number; y: number; width: number; height: number };
  corner: number;
  /** The width of the screen in points. */
  points: number;
}

const PHONE: Geometry = {
  width: 1350,
  height: 2760,
  screen: { x: 69, y: 66, width: 1212, height: 2628 },
  corner: 189,
  points: 402,
};
const TABLET: Geometry = {
  width: 2640,
  height: 1880,
  screen: { x: 108, y: 104, width: 2424, height: 1672 },
  corner: 60,
  points: 1212,
};
const FOLD_PORTRAIT: Geometry = {
  width: 2247,
  height: 3093,
  screen: { x: 117, y: 117, width: 2013, height: 2859 },
  corner: 162,
  points: 671,
};
const FOLD_LANDSCAPE: Geometry = {
  width: 3093,
  height: 2247,
  screen: { x: 117, y: 117, width: 2859, height: 2013 },
  corner: 162,
  points: 953,
};

interface FlatModel {
  key: string;
  label: string;
  /** The width of its home bar in points; 0 for one without bars. */
  homeBar: number;
}
export const FLAT_DEVICE_MODELS: readonly FlatModel[] = [
  { key: "iphone18pro", label: "iPhone 18 Pro", homeBar: 139 },
  { key: "iphone17pro", label: "iPhone 17 Pro", homeBar: 139 },
  { key: "iphoneduo", label: "iPhone Duo", homeBar: 200 },
  { key: "ipadpro11", label: 'iPad Pro 11"', homeBar: 0 },
];

export interface FlatVariant {
  value: string;
  model: string;
  finish: string;
  label: string;
  hex: string;
  orientation: "portrait" | "landscape";
  file: string;
  geometry: Geometry;
}

const variant = (
  value: string,
  model: string,
  [finish, label, hex]: readonly [string, string, string],
  geometry: Geometry,
  file = value,
): FlatVariant => ({
  value,
  model,
  finish,
  label,
  hex,
  orientation: geometry.width > geometry.height ? "landscape" : "portrait",
  file: `${file.replace(/^(\w+)-/, "$1-flat-")}.png`,
  geometry,
});

/** Pictures of devices seen from the front, the usual one first. */
export const FLAT_DEVICE_VARIANTS: readonly FlatVariant[] = [
  variant("iphone18pro", "iphone18pro", ["black", "Black", "#242424"], PHONE, "iphone18pro-black"),
  variant("iphone18pro-silver", "iphone18pro", ["silver", "Silver", "#c4c4c4"], PHONE),
  variant("iphone17pro-silver", "iphone17pro", ["silver", "Silver", "#d9dadc"], PHONE),
  variant("iphone17pro-cosmicorange", "iphone17pro", ["cosmicorange", "Cosmic Orange", "#db6018"], PHONE),
  variant("iphone17pro-deepblue", "iphone17pro", ["deepblue", "Deep Blue", "#2c3a4f"], PHONE),
  variant("iphoneduo-starwhite-portrait", "iphoneduo", ["starwhite", "Star White", "#f7f6f5"], FOLD_PORTRAIT),
  variant("iphoneduo-nightsky-portrait", "iphoneduo", ["nightsky", "Night Sky", "#394452"], FOLD_PORTRAIT),
  variant(
    "iphoneduo-starwhite-landscape",
    "iphoneduo",
    ["starwhite", "Star White", "#f7f6f5"],
    FOLD_LANDSCAPE,
  ),
  variant("iphoneduo-nightsky-landscape", "iphoneduo", ["nightsky", "Night Sky", "#394452"], FOLD_LANDSCAPE),
  variant("ipadpro11-silver-landscape", "ipadpro11", ["silver", "Silver", "#c6c7c8"], TABLET),
  variant("ipadpro11-spacegray-landscape", "ipadpro11", ["spacegray", "Space Gray", "#5f6064"], TABLET),
];

export const flatVariantOf = (value: unknown): FlatVariant =>
  FLAT_DEVICE_VARIANTS.find((one) => one.value === value) ?? FLAT_DEVICE_VARIANTS[0];

/** How high a device from the front is shown so wide. */
export function flatDeviceHeight(width: number, value: unknown): number {
  const { geometry } = flatVariantOf(value);
  return Math.round((width * geometry.height) / geometry.width);
}

/** The picture of a model that comes nearest to a finish and an orientation. */
export function pickFlatVariant(model: string, finish: string, orientation: string): string {
  const own = FLAT_DEVICE_VARIANTS.filter((one) => one.model === model);
  const turned = own.filter((one) => one.orientation === orientation);
  const fitting = turned.length ? turned : own;
  return (fitting.find((one) => one.finish === finish) ?? fitting[0] ?? FLAT_DEVICE_VARIANTS[0]).value;
}

/** The phones that stories and posts can be shown on. */
export const FLAT_PHONE_CHOICES = FLAT_DEVICE_VARIANTS.slice(0, 5);
export const hasFlatPhoneVariant = ({ flatPhone }: Stored<"flatPhone">): boolean =>
  FLAT_PHONE_CHOICES.some(({ value }) => value === flatPhone);

/** How a bar of a flat device is drawn. */
export const phoneBarMode = (value: unknown): "off" | "dark" | "light" =>
  value === "dark" || value === "light" ? value : "off";
const BAR_COLOURS = { off: null, dark: "#000000", light: "#ffffff" };

const pictures = new Map<string, { image: ImageBitmap | null; loaded: Promise<void> }>();

/** Loads the picture of a device once for all that show it. */
export function loadFlatDeviceBezel({ file }: FlatVariant): {
  image: ImageBitmap | null;
  loaded: Promise<void>;
} {
  let known = pictures.get(file);
  if (!known) {
    const entry = { image: null as ImageBitmap | null, loaded: Promise.resolve() };
    entry.loaded = (async () => {
      entry.image = await createImageBitmap(await (await fetchDeviceFile(file)).blob());
    })();
    entry.loaded.catch((error: Error) => {
      console.error("[velk] the picture of a device can't be loaded", error);
      // Until then another try would fail as well.
      void untilOnline().then(() => pictures.delete(file));
    });
    pictures.set(file, (known = entry));
  }
  return known;
}

/** Where a device and its screen lie that is as large as fits. */
function layoutFlatDevice(width: number, height: number, { geometry }: FlatVariant) {
  const scale = Math.min(width / geometry.width, height / geometry.height);
  const [x, y] = [(width - geometry.width * scale) / 2, (height - geometry.height * scale) / 2];
  const screen = {
    x: x + geometry.screen.x * scale,
    y: y + geometry.screen.y * scale,
    width: geometry.screen.width * scale,
    height: geometry.screen.height * scale,
  };
  return { x, y, scale, screen };
}

/** Draws a device as large as it fits, and has its screen drawn. */
export function paintFlatDevice(
  context: Context2D,
  width: number,
  height: number,
  device: FlatVariant,
  image: ImageBitmap | null,
  drawScreen: (context: Context2D, width: number, height: number) => void,
): { cx: number; cy: number; width: number; height: number } {
  const { geometry } = device;
  const { x, y, scale, screen } = layoutFlatDevice(width, height, device);
  context.save();
  // The frame lies over the screen's edge, so that nothing shines through between them.
  const bleed = 2 * scale;
  clipRounded(
    context,
    {
      x: screen.x - bleed,
      y: screen.y - bleed,
      width: screen.width + 2 * bleed,
      height: screen.height + 2 * bleed,
    },
    (geometry.corner + 2) * scale,
  );
  context.translate(screen.x - bleed, screen.y - bleed);
  drawScreen(context, screen.width + 2 * bleed, screen.height + 2 * bleed);
  context.restore();
  if (image) context.drawImage(image, x, y, geometry.width * scale, geometry.height * scale);
  return {
    cx: screen.x + screen.width / 2,
    cy: screen.y + screen.height / 2,
    width: screen.width,
    height: screen.height,
  };
}

const numberOf = (value: unknown, fallback: number) => (typeof value === "number" ? value : fallback);

/** From 0 to 1 and, where it `returns`, back again within a duration. It rests at either end for up to `wantedHold` seconds. */
function pingPongProgress(
  time: number,
  duration: number,
  wantedHold: number,
  returns: boolean,
  easing: BezierEasing,
): number {
  const total = Math.max(0.1, duration);
  const legs = returns ? 2 : 1;
  const longest = Math.max(0, (total - 0.2 * legs) / (legs + 1));
  const hold = clamp(wantedHold, 0, longest);
  const travel = Math.max(0.1, (total - hold * (legs + 1)) / legs);
  const now = ((time % total) + total) % total;
  const eased = (since: number) => evaluateEasing(clamp(since / travel, 0, 1), easing);
  if (!returns || now < 2 * hold + travel) return eased(now - hold);
  return 1 - eased(now - 2 * hold - travel);
}

/** How far down a long picture is, from 0 to 1. */
export function scrollAt(params: MockupParams, time: number): number {
  if (params.phoneScroll !== true) return 0;
  const { duration, phoneScrollHold, phoneScrollLoop, easing } = params;
  const curve = { ...EASE_IN_OUT, ...(easing as Partial<BezierEasing> | undefined) };
  const [seconds, hold] = [numberOf(duration, 6), numberOf(phoneScrollHold, 1)];
  return pingPongProgress(time, seconds, hold, phoneScrollLoop !== false, curve);
}

/**
 * What the screen of a flat device shows, with the bars that the person wants. A longer picture begins at its top;
 * without one, numbered screens stand one below the other.
 */
export function drawFlatScreen(
  context: Context2D,
  width: number,
  height: number,
  pictures: readonly SlotPicture[],
  params: MockupParams,
  time: number,
): void {
  const shown = flatVariantOf(params.flatPhone);
  const [first = null] = pictures;
  const column = first && isPlaceholderImage(first) ? pictures : [first];
  const size = column.length === 1 && first ? sizeOfSlotPicture(first) : null;
  const each = size ? Math.max(height, (width * size.height) / size.width) : height;
  const scrolled = (each * column.length - height) * scrollAt(params, time);
  // A logo doesn't let one look through the device.
  context.fillStyle = "#000000";
  context.fillRect(0, 0, width, height);
  for (const [at, picture] of column.entries())
    drawPicture(context, picture, { x: 0, y: at * each - scrolled, width, height: each });
  const { homeBar } = FLAT_DEVICE_MODELS.find(({ key }) => key === shown.model)!;
  if (!homeBar) return;
  const [status, home] = [params.phoneStatus, params.phoneHome].map((bar) => BAR_COLOURS[phoneBarMode(bar)]);
  const point = width / shown.geometry.points;
  if (status) {
    drawStatusBar(context, width, status, shown.geometry.points);
  }
  if (home) {
    context.fillStyle = home;
    context.beginPath();
    context.roundRect(
      (width - homeBar * point) / 2,
      height - 13 * point,
      homeBar * point,
      5 * point,
      2.5 * point,
    );
    context.fill();
  }
}

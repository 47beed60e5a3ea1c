import { colorIntToHex } from "@document/world/colour";
import type { TemplateParams } from "@document/world/templates";
import { clamp } from "@ground/basics";
import { hasGraphicsCard } from "@ground/page";
import { drawTemplateFrame, openFamily, ownGradient } from "../programs";
import {
  type CatalogueEntry,
  catalogueEntry,
  describeShelves,
  EDITION,
  type FamilyEntry,
  loadPreset,
  pictureOf,
} from ".";
import { openFramePreview } from "./frame-preview";

/** Photos by which one sees what a template does. Whoever places it gets numbered cards until they add their own. */
const sampleUrls = Object.values(
  import.meta.glob<string>("./samples/*.webp", { eager: true, query: "?url", import: "default" }),
);

let samples: Promise<ImageBitmap[]> | undefined;
const loadSamples = () =>
  (samples ??= Promise.all(
    sampleUrls.map(async (url) => createImageBitmap(await (await fetch(url)).blob())),
  ));

/** The frame that a card shows, in the template's own pixels. */
export const PREVIEW_FRAME = { width: 1080, height: 1440 };
const DEFAULT_COUNT = 9;

export interface TemplatePreview {
  loopSec: number;
  /** The second that a still shows, where its maker has chosen one. */
  still?: number;
  prepare(seconds: number): Promise<unknown> | null;
  /** Fills the whole canvas. */
  draw(context: CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D, seconds: number): void;
  release(): void;
}

/** Its frames are whole once they are prepared: a picture must not give way to one that is still loading. */
export const openPreview = (entry: CatalogueEntry): Promise<TemplatePreview> =>
  entry.frame ? openFramePreview(entry.frame, loadSamples) : openFamilyPreview(entry);

/** Opens a template that moves on the page; null where that would stop it: scenes in space need a graphics card. */
export async function openMoving(key: string): Promise<TemplatePreview | null> {
  const entry = catalogueEntry(key);
  if (!entry) return null;
  if (entry.family && !hasGraphicsCard()) {
    const [contents, { params }] = await Promise.all([entry.family.load(), loadPreset(entry)]);
    if ("open" in contents && contents.open.isInSpace?.(params)) return null;
  }
  return openPreview(entry);
}

type Context = Parameters<TemplatePreview["draw"]>[0];

/** What lies behind a template, in a box of that size. */
function backgroundOf(context: Context, params: TemplateParams, width: number, height: number) {
  const own = ownGradient(params);
  if (!own) return typeof params.fadeBg === "string" ? params.fadeBg : "#000000";
  const turn = (own.rotation * Math.PI) / 180;
  const [x, y] = [own.px * width, own.py * height];
  const across = [Math.cos(turn) * width, Math.sin(turn) * height].map((side) => (side * own.sx) / 2);
  const down = [Math.sin(turn) * width, Math.cos(turn) * height].map((side) => (side * own.sy) / 2);
  const gradient =
    own.kind === "linear"
      ? context.createLinearGradient(x - across[0], y - across[1], x + across[0], y + across[1])
      : context.createRadialGradient(x, y, 0, x, y, Math.max(Math.hypot(...across), Math.hypot(...down)));
  for (const { offset, color } of own.stops) gradient.addColorStop(clamp(offset, 0, 1), colorIntToHex(color));
  return gradient;
}

/** Opens a template with sample photos in its slots. */
async function openFamilyPreview(entry: FamilyEntry): Promise<TemplatePreview> {
  const [{ params, stage }, family, photos] = await Promise.all([
    loadPreset(entry),
    entry.family.load(),
    loadSamples(),
  ]);
  const painter = openFamily(family, { mode: "offline", repaint: () => {}, isDraft: true });
  const count = Math.min(
    photos.length * 4,
    Number(family.placeholders?.(params) ?? params.count) || DEFAULT_COUNT,
  );
  // Templates beside each other begin with different ones.
  const first = Math.max(0, entry.family.slugs.indexOf(entry.slug)) * 5;
  const pictures = Array.from({ length: count }, (_, slot) => photos[(first + slot) % photos.length]);
  const { width, height } = PREVIEW_FRAME;
  const backdrop = stage && (await createImageBitmap(await stage.backdrop()));
  const { width: across, height: down } = stage?.layer ?? PREVIEW_FRAME;
  return {
    loopSec: entry.family.loopSec(params),
    prepare: (seconds) => painter.prepare?.(params, seconds) ?? null,
    draw(context, seconds) {
      const scale = context.canvas.width / width;
      context.setTransform(scale, 0, 0, scale, 0, 0);
      context.fillStyle = backgroundOf(context, params, width, height);
      context.fillRect(0, 0, width, height);
      if (backdrop) context.drawImage(backdrop, 0, 0, width, height);
      context.translate((width - across) / 2, (height - down) / 2);
      drawTemplateFrame(context, { family, painter }, pictures, params, seconds, across, down);
    },
    release: () => painter.release?.(),
  };
}

const STILL_SIZE = { width: 288, height: 384 };
/** Parts of the loop: where the first shows next to nothing, such as the back of a phone, another one is looked for. */
const MOMENTS = [0.45, 0.75, 0.2, 0.95];
const ENOUGH = 15;

/** How much is to be seen on a canvas: the difference of its colours, 0 to 128. */
function contrastOf(canvas: OffscreenCanvas): number {
  const context = new OffscreenCanvas(16, 16).getContext("2d", { willReadFrequently: true })!;
  context.drawImage(canvas, 0, 0, 16, 16);
  const values = context.getImageData(0, 0, 16, 16).data.filter((_, at) => at % 4 < 3);
  const mean = values.reduce((sum, value) => sum + value, 0) / values.length;
  return values.reduce((sum, value) => sum + Math.abs(value - mean), 0) / values.length;
}

/** What stands in where no picture was made yet. The script that makes them calls it too. */
export async function drawStill(entry: CatalogueEntry): Promise<Blob> {
  const preview = await openPreview(entry);
  let best = { canvas: new OffscreenCanvas(1, 1), contrast: -1 };
  try {
    const { loopSec, still } = preview;
    for (const seconds of still === undefined ? MOMENTS.map((share) => loopSec * share) : [still]) {
      await preview.prepare(seconds);
      const canvas = new OffscreenCanvas(STILL_SIZE.width, STILL_SIZE.height);
      preview.draw(canvas.getContext("2d")!, seconds);
      const contrast = contrastOf(canvas);
      if (contrast > best.contrast) best = { canvas, contrast };
      if (contrast >= ENOUGH) break;
    }
  } finally {
    preview.release();
  }
  return best.canvas.convertToBlob({ type: "image/webp", quality: 0.85 });
}

/** By their keys, or by what has arrived, which may change. */
const stills = new Map<unknown, string>();
const isKnownBy = ({ key, arrived }: CatalogueEntry) => arrived ?? key;
interface Request {
  entry: CatalogueEntry;
  show: (url: string) => void;
}
const wanted = new Set<Request>();
let isDrawing = false;

/** One after another, between whatever else the page has to do. */
async function drawWanted(): Promise<void> {
  isDrawing = true;
  for (const request of wanted) {
    await new Promise((ready) => requestIdleCallback(ready, { timeout: 250 }));
    if (!wanted.delete(request)) continue;
    const { entry, show } = request;
    try {
      const url = stills.get(isKnownBy(entry)) ?? URL.createObjectURL(await drawStill(entry));
      stills.set(isKnownBy(entry), url);
      show(url);
    } catch (error) {
      console.error(`[velk] the picture of the template ${entry.key} could not be drawn`, error);
    }
  }
  isDrawing = false;
}

/** Finds the picture of a template. Returns what takes the request back while it waits to be drawn. */
export function requestStill(entry: CatalogueEntry, show: (url: string) => void): () => void {
  const known = pictureOf(entry) ?? stills.get(isKnownBy(entry));
  if (known) {
    show(known);
    return () => {};
  }
  const request = { entry, show };
  wanted.add(request);
  if (!isDrawing) void drawWanted();
  return () => void wanted.delete(request);
}

// For the script that makes the pictures.
export { catalogueEntry, describeShelves, EDITION };

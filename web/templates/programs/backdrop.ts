import { gradientStops, layerFillsOf, listBackgroundFills, replaceBackgroundFills } from "@document/paints";
import { readAssetFile } from "@document/sources";
import { colorIntToHex, colorIntToRgb } from "@document/world/colour";
import {
  type EditorWorld,
  hasComponent,
  notePictureChange,
  PaintKind,
  paintTraits,
  setComponent,
} from "@document/world/core";
import type { GradientStop, SampledGradient, TemplateParams } from "@document/world/templates";
import { decodeStillImage } from "@picture/media/decode";

/** What lies behind the cards of a template: those that fade take its colour. */
interface Backdrop {
  fadeBg: string;
  fadeGradient?: SampledGradient;
}

const toHex = (red: number, green: number, blue: number) =>
  colorIntToHex((Math.round(red) << 16) | (Math.round(green) << 8) | Math.round(blue));

const SIDE = 8;

/** The colour that a picture has on the whole; null for one that can't be seen. */
async function averageImageColor(file: Blob): Promise<string | null> {
  const resized = { resizeWidth: SIDE, resizeHeight: SIDE, resizeQuality: "medium" } as const;
  // Browsers make no bitmap of the file of a drawing.
  const isDrawing = file.type === "image/svg+xml";
  const small = await (isDrawing ? decodeStillImage(file) : createImageBitmap(file, resized));
  const context = new OffscreenCanvas(SIDE, SIDE).getContext("2d", { willReadFrequently: true })!;
  context.drawImage(small, 0, 0, SIDE, SIDE);
  const { data } = context.getImageData(0, 0, SIDE, SIDE);
  const sum = [0, 0, 0, 0];
  for (let at = 0; at < data.length; at += 4) {
    const alpha = data[at + 3] / 255;
    for (const channel of [0, 1, 2]) sum[channel] += data[at + channel] * alpha;
    sum[3] += alpha;
  }
  return sum[3] < 0.01 ? null : toHex(sum[0] / sum[3], sum[1] / sum[3], sum[2] / sum[3]);
}

/** By the assets of pictures. The colour is null where there is none. */
const colours = new WeakMap<object, { colour: string | null; reading: Promise<void> | null }>();

function pictureColour(world: EditorWorld, fill: number) {
  const asset = world.assets.get(world.components.AssetId[fill] ?? "");
  if (asset?.type !== "IMAGE") return null;
  let known = colours.get(asset);
  if (!known) {
    const entry = (known = { colour: null, reading: null });
    colours.set(asset, entry);
    known.reading = readAssetFile(asset)
      .then(averageImageColor)
      .catch(() => null)
      .then((colour) => {
        Object.assign(entry, { colour, reading: null });
        notePictureChange();
      });
  }
  return known;
}

/** The topmost fill that a frame or layer shows. */
export function backingFill(world: EditorWorld, host: number): number | undefined {
  const { Hidden, Paint } = world.components;
  const isBacking = (fill: number) => {
    const { isGradient, isPicture } = paintTraits(Paint[fill]);
    const isKnown = isGradient || isPicture || Paint[fill] === PaintKind.SOLID;
    return isKnown && !hasComponent(world, fill, Hidden);
  };
  return layerFillsOf(world, host).findLast(isBacking);
}

function readBackdrop(world: EditorWorld, fill: number): Backdrop | null {
  const { Computed, Paint, Position } = world.components;
  const kind = Paint[fill];
  if (kind === PaintKind.SOLID) return { fadeBg: colorIntToHex(Computed.color[fill] ?? 0) };
  if (kind === PaintKind.VIDEO) return { fadeBg: "#000000" };
  if (kind === PaintKind.IMAGE) {
    const colour = pictureColour(world, fill)?.colour;
    return colour ? { fadeBg: colour } : null;
  }
  const stops = gradientStops(world, fill)
    .map((stop) => ({ offset: Computed.stopOffset[stop] ?? 0, color: Computed.stopColor[stop] ?? 0 }))
    .map(({ offset, color }) => ({ offset: offset <= 1 ? Math.max(0, offset) : offset % 1, color }))
    .sort((a, b) => a.offset - b.offset);
  if (!stops.length) return null;
  const mean = (channel: "r" | "g" | "b") =>
    stops.reduce((sum, { color }) => sum + colorIntToRgb(color)[channel], 0) / stops.length;
  const isPlaced = hasComponent(world, fill, Position);
  return {
    fadeBg: toHex(mean("r"), mean("g"), mean("b")),
    fadeGradient: {
      kind: kind === PaintKind.LINEAR_GRADIENT ? "linear" : "radial",
      stops,
      px: isPlaced ? Computed.positionX[fill] : 0.5,
      py: isPlaced ? Computed.positionY[fill] : 0.5,
      sx: Computed.scaleX[fill] ?? 1,
      sy: Computed.scaleY[fill] ?? 1,
      rotation: Computed.rotation[fill] ?? 0,
    },
  };
}

/** The same record for as long as nothing changes: drawings keep by it what takes them long to find out. */
const made = new WeakMap<TemplateParams, { text: string; params: TemplateParams }>();

/** The parameters of a template with the colours of what is behind it now. */
export function withBackdrop(world: EditorWorld, host: number, params: TemplateParams): TemplateParams {
  const fill = backingFill(world, host);
  const backdrop = fill === undefined ? null : readBackdrop(world, fill);
  if (!backdrop) return params;
  const isStored = params.fadeBg === backdrop.fadeBg && !params.fadeGradient && !backdrop.fadeGradient;
  if (isStored) return params;
  const text = JSON.stringify(backdrop);
  const known = made.get(params);
  if (known?.text === text) return known.params;
  const changed = { ...params, fadeGradient: undefined, ...backdrop };
  made.set(params, { text, params: changed });
  return changed;
}

/** The gradient that a template brings for its frame; null where it brings none. */
export function ownGradient({ fadeGradient }: TemplateParams): SampledGradient | null {
  const { kind, stops, ...places } = (fadeGradient ?? {}) as Partial<SampledGradient>;
  const isPlaced = (["px", "py", "sx", "sy", "rotation"] as const).every((key) =>
    Number.isFinite(places[key]),
  );
  if ((kind !== "linear" && kind !== "radial") || !isPlaced || !Array.isArray(stops)) return null;
  const isStop = (stop: unknown) =>
    Object.values((stop ?? {}) as GradientStop).length === 2 &&
    Object.values(stop as GradientStop).every(Number.isFinite);
  return stops.length && stops.every(isStop) ? (fadeGradient as SampledGradient) : null;
}

/** Lays a gradient behind a template, as it lay where the template was made. */
export function layGradient(world: EditorWorld, host: number, gradient: SampledGradient): void {
  const { Position, Rotation, Scale } = world.components;
  const { kind, px, py, sx, sy, rotation } = gradient;
  const stops = gradient.stops.map(({ offset, color }) => ({ offset, color: colorIntToHex(color) }));
  replaceBackgroundFills(world, host, { kind: "gradient", style: kind, angleDeg: 0, stops });
  const [fill] = listBackgroundFills(world, host);
  setComponent(world, fill, Position, { x: px, y: py });
  setComponent(world, fill, Scale, { x: sx, y: sy });
  setComponent(world, fill, Rotation, rotation);
}

/** Whether nothing lies behind a template but the gradient that it brought. */
export function showsGradient(world: EditorWorld, host: number, gradient: SampledGradient): boolean {
  const textOf = ({ kind, px, py, sx, sy, rotation, stops }: SampledGradient) =>
    JSON.stringify([kind, px, py, sx, sy, rotation, stops.map(({ offset, color }) => [offset, color])]);
  const now = ownGradient(withBackdrop(world, host, {}));
  return now !== null && listBackgroundFills(world, host).length === 1 && textOf(now) === textOf(gradient);
}

/** For films and stills, which can't come back to a picture that wasn't read yet. */
export function waitForBackdrop(world: EditorWorld, host: number): Promise<void> | null {
  const fill = backingFill(world, host);
  if (fill === undefined || world.components.Paint[fill] !== PaintKind.IMAGE) return null;
  return pictureColour(world, fill)?.reading ?? null;
}

import { type SourceRect, slotCropRect } from "@engine/render/paint";
import type { TemplateParams } from "@engine/world/templates";
import type { PictureSize } from "../draw/cards";
import { type Drawable, sourceNaturalSize } from "../draw/picture";
import {
  readSlotCrops,
  readSlotLooks,
  readSlotTints,
  SLOT_CROPS_KEY,
  SLOT_LOOKS_KEY,
  SLOT_TINTS_KEY,
  type SlotLook,
  slotGapColors,
  visibleImageSlotIndices,
} from "./edits";

/**
 * Shows the pictures of a template as the person turned, coloured and cropped them. What is made of a still is
 * kept for as long as the still; films are drawn anew each time, into the same canvas.
 */

type Context = OffscreenCanvasRenderingContext2D;
interface Derived {
  signature: string;
  canvas: OffscreenCanvas;
}
/** What one step made of each picture. */
export type Step = WeakMap<Drawable, Derived>;
const looks: Step = new WeakMap();
const tints: Step = new WeakMap();
const crops: Step = new WeakMap();

const stills = new WeakSet<Drawable>();
export const isStill = (picture: Drawable): picture is HTMLImageElement | ImageBitmap | OffscreenCanvas =>
  picture instanceof HTMLImageElement || picture instanceof ImageBitmap || stills.has(picture);

/** For canvases that nobody draws into again. */
export const noteStill = (picture: Drawable): void => void stills.add(picture);

const detailed = new WeakSet<Drawable>();

/** For canvases with texts and lines, which are drawn anew while they are shown. */
export const noteDetailed = (picture: Drawable): void => void detailed.add(picture);

/** Whether a picture flickers when it is shown small and only some of its pixels are read. */
export const needsSmoothing = (picture: Drawable): boolean => isStill(picture) || detailed.has(picture);

/** Draws what a step makes of a picture, unless that is known already. */
export function derive(
  step: Step,
  source: Drawable,
  signature: string,
  width: number,
  height: number,
  draw: (context: Context) => void,
): Drawable {
  const known = step.get(source);
  const isSame = known?.signature === signature;
  if (isSame && isStill(source)) return known.canvas;
  const canvas = isSame ? known.canvas : new OffscreenCanvas(width, height);
  const context = canvas.getContext("2d");
  if (!context) return source;
  // Setting a side clears the canvas too, but takes as long as drawing a whole frame.
  if (canvas.width === width && canvas.height === height) context.reset();
  else Object.assign(canvas, { width, height });
  try {
    draw(context);
  } catch {
    // A picture that isn't ready is shown as it is.
    return source;
  }
  if (isStill(source)) stills.add(canvas);
  step.set(source, { signature, canvas });
  return canvas;
}

/** Shows pictures as one kind of setting says, where their slots have one. */
function edited<T extends Drawable | null, Edit>(
  pictures: readonly T[],
  params: TemplateParams,
  key: string,
  read: (params: TemplateParams, count: number) => (Edit | null)[],
  show: (picture: Drawable, size: PictureSize, edit: Edit, index: number) => Drawable,
): readonly (T | Drawable)[] {
  if (!Array.isArray(params[key])) return pictures;
  const slots = visibleImageSlotIndices(params, pictures.length);
  const edits = read(params, (slots.at(-1) ?? -1) + 1);
  return pictures.map((picture, index) => {
    const edit = edits[slots[index]];
    const size = picture && edit ? sourceNaturalSize(picture) : null;
    return picture && size && edit ? show(picture, size, edit, index) : picture;
  });
}

const applySlotLooks = <T extends Drawable | null>(pictures: readonly T[], params: TemplateParams) =>
  edited(pictures, params, SLOT_LOOKS_KEY, readSlotLooks, (picture, size, look) =>
    lookChangesPixels(look) ? showLook(picture, size, look) : picture,
  );

/** Turns and colours pictures; crops come after that. */
export const applySlotTints = <T extends Drawable | null>(pictures: readonly T[], params: TemplateParams) =>
  edited(
    applySlotLooks(pictures, params),
    params,
    SLOT_TINTS_KEY,
    readSlotTints,
    (picture, { width, height }, { color }) =>
      derive(tints, picture, color, width, height, (context) => {
        context.drawImage(picture, 0, 0, width, height);
        context.globalCompositeOperation = "source-in";
        context.fillStyle = color;
        context.fillRect(0, 0, width, height);
      }),
  );

export function applySlotCrops<T extends Drawable | null>(pictures: readonly T[], params: TemplateParams) {
  const gaps = slotGapColors(params, pictures.length);
  return edited(pictures, params, SLOT_CROPS_KEY, readSlotCrops, (picture, size, wanted, index) => {
    const part = slotCropRect(size.width, size.height, wanted);
    return part ? crop(picture, size, part, gaps?.[index] ?? null) : picture;
  });
}

const lookChangesPixels = ({ gap: _gap, ...look }: SlotLook) => Object.keys(look).length > 0;

const GRAIN_SIDE = 128;
let grainTexture: OffscreenCanvas | null = null;

function grainOf(): OffscreenCanvas {
  if (grainTexture) return grainTexture;
  grainTexture = new OffscreenCanvas(GRAIN_SIDE, GRAIN_SIDE);
  const context = grainTexture.getContext("2d")!;
  const image = context.createImageData(GRAIN_SIDE, GRAIN_SIDE);
  for (let at = 0; at < image.data.length; at += 4) {
    image.data.fill(Math.round(128 + (Math.random() - 0.5) * 255), at, at + 3);
    image.data[at + 3] = 255;
  }
  context.putImageData(image, 0, 0);
  return grainTexture;
}

function showLook(source: Drawable, size: { width: number; height: number }, look: SlotLook): Drawable {
  const { turns = 0, flipH, flipV, opacity = 1, saturation, grain } = look;
  const [width, height] = turns % 2 ? [size.height, size.width] : [size.width, size.height];
  const signature = [turns, !!flipH, !!flipV, opacity, saturation ?? 1, grain ?? 0].join("|");
  return derive(looks, source, signature, width, height, (context) => {
    const drawTurned = () => {
      context.save();
      context.translate(width / 2, height / 2);
      context.scale(flipH ? -1 : 1, flipV ? -1 : 1);
      context.rotate((turns * Math.PI) / 2);
      context.drawImage(source, -size.width / 2, -size.height / 2, size.width, size.height);
      context.restore();
    };
    if (saturation !== undefined) context.filter = `saturate(${saturation})`;
    if (!grain) context.globalAlpha = opacity;
    drawTurned();
    if (grain) {
      context.filter = "none";
      const pattern = context.createPattern(grainOf(), "repeat")!;
      const scale = Math.max(1, Math.round(Math.max(width, height) / 1000));
      pattern.setTransform(new DOMMatrix().scale(scale));
      context.globalCompositeOperation = "overlay";
      context.globalAlpha = grain;
      context.fillStyle = pattern;
      context.fillRect(0, 0, width, height);
      // Keeps the grain within the picture's own shape.
      context.globalCompositeOperation = "destination-in";
      context.globalAlpha = opacity;
      drawTurned();
    }
  });
}

const MAX_SIDE = 4096;

function crop(
  source: Drawable,
  size: { width: number; height: number },
  { sx, sy, sw, sh }: SourceRect,
  gap: string | null,
): Drawable {
  const aspect = sw / sh;
  const height = Math.max(1, Math.min(size.height, MAX_SIDE, Math.round(MAX_SIDE / aspect)));
  const width = Math.max(1, Math.min(MAX_SIDE, Math.round(height * aspect)));
  const signature = `${[sx, sy, sw, sh].map((value) => value.toFixed(2))}|${gap ?? ""}`;
  return derive(crops, source, signature, width, height, (context) => {
    if (gap) {
      context.fillStyle = gap;
      context.fillRect(0, 0, width, height);
    }
    context.scale(width / sw, height / sh);
    context.drawImage(source, -sx, -sy, size.width, size.height);
  });
}

import type { TemplateParams } from "@document/world/templates";
import { type SlotCrop, type SourceRect, slotCropRect } from "@picture/paint";
import {
  lockSlotCropAspect,
  readSlotCrops,
  readSlotLooks,
  readSlotTints,
  SLOT_CROPS_KEY,
  SLOT_LOOKS_KEY,
  SLOT_TINTS_KEY,
  type SlotLook,
  slotGapColors,
  visibleImageSlotIndices,
} from "../slots/edits";
import type { PictureSize } from "./cards";
import { type Drawable, sourceNaturalSize } from "./picture";
import { createMulberry32 } from "./random";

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

/** What is made of pictures for one use of them: another slot may show the same photo cropped in another way. */
export type PreparedPictures = (step: string) => Step;

export function preparePictures(): PreparedPictures {
  const steps = new Map<string, Step>();
  return (name) => {
    let step = steps.get(name);
    if (!step) steps.set(name, (step = new WeakMap()));
    return step;
  };
}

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

const versions = new WeakMap<Drawable, number>();

/** For canvases that a film is drawn into: they show the same for as long as their version stays. */
export const notePictureVersion = (picture: Drawable, version: number): void =>
  void versions.set(picture, version);
export const pictureVersionOf = (picture: Drawable): number | undefined => versions.get(picture);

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
  const version = versions.get(source);
  if (isStill(source)) stills.add(canvas);
  else if (version !== undefined) versions.set(canvas, version);
  step.set(source, { signature, canvas });
  return canvas;
}

/** Small drawings are redrawn so large for a step, which makes pixels of them. */
const SVG_RASTER_LONG_SIDE = 2048;

function sizeToEdit(picture: Drawable): PictureSize | null {
  const size = sourceNaturalSize(picture);
  if (!size || !(picture instanceof HTMLImageElement)) return size;
  const scale = Math.max(1, SVG_RASTER_LONG_SIDE / Math.max(size.width, size.height));
  return { width: Math.round(size.width * scale), height: Math.round(size.height * scale) };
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
    const size = picture && edit ? sizeToEdit(picture) : null;
    return picture && size && edit ? show(picture, size, edit, index) : picture;
  });
}

const applySlotLooks = <T extends Drawable | null>(
  pictures: readonly T[],
  params: TemplateParams,
  prepared: PreparedPictures,
) =>
  edited(pictures, params, SLOT_LOOKS_KEY, readSlotLooks, (picture, size, look, index) =>
    lookChangesPixels(look) ? showLook(prepared(`look ${index}`), picture, size, look) : picture,
  );

/** Turns pictures, and colours the drawings of one colour among them; crops come after that. */
export const applySlotTints = <T extends Drawable | null>(
  pictures: readonly T[],
  params: TemplateParams,
  prepared: PreparedPictures,
  isTintable: (index: number) => boolean,
) =>
  edited(
    applySlotLooks(pictures, params, prepared),
    params,
    SLOT_TINTS_KEY,
    readSlotTints,
    (picture, size, { color }, index) =>
      isTintable(index) ? tintedSlotCanvas(prepared(`tint ${index}`), picture, size, color) : picture,
  );

/** A picture whose shape is filled with a colour. */
const tintedSlotCanvas = (
  step: Step,
  source: Drawable,
  { width, height }: PictureSize,
  color: string,
): Drawable =>
  derive(step, source, color, width, height, (context) => {
    context.drawImage(source, 0, 0, width, height);
    context.globalCompositeOperation = "source-in";
    context.fillStyle = color;
    context.fillRect(0, 0, width, height);
  });

/** The shape that a slot gives to its picture, such as the screen of a device; null where the person chooses. */
export type ShapeOfSlot = (slot: number) => PictureSize | null | undefined;

const cropIn = (crop: SlotCrop, shape: PictureSize | null | undefined) =>
  shape ? lockSlotCropAspect(crop, shape) : crop;

export function applySlotCrops<T extends Drawable | null>(
  pictures: readonly T[],
  params: TemplateParams,
  prepared: PreparedPictures,
  shapeOf?: ShapeOfSlot,
) {
  const gaps = slotGapColors(params, pictures.length);
  return edited(pictures, params, SLOT_CROPS_KEY, readSlotCrops, (picture, size, wanted, index) => {
    const part = slotCropRect(size.width, size.height, cropIn(wanted, shapeOf?.(index)));
    return part ? crop(prepared(`crop ${index}`), picture, size, part, gaps?.[index] ?? null) : picture;
  });
}

/** The sizes that pictures have once they are turned and cropped. Films are measured by their files, not by what shows of them. */
export function editedSizes(
  sizes: readonly (PictureSize | null)[],
  params: TemplateParams,
  shapeOf?: ShapeOfSlot,
): (PictureSize | null)[] {
  const slots = visibleImageSlotIndices(params, sizes.length);
  const count = (slots.at(-1) ?? -1) + 1;
  const [looks, crops] = [readSlotLooks(params, count), readSlotCrops(params, count)];
  return sizes.map((size, index) => {
    if (!size) return null;
    const [look, wanted] = [looks[slots[index]], crops[slots[index]]];
    const turned = (look?.turns ?? 0) % 2 ? { width: size.height, height: size.width } : size;
    const part = wanted && slotCropRect(turned.width, turned.height, cropIn(wanted, shapeOf?.(index)));
    return part ? { width: part.sw, height: part.sh } : turned;
  });
}

const lookChangesPixels = ({ gap: _gap, ...look }: SlotLook) => Object.keys(look).length > 0;

/** Each halves how often a picture must be laid on itself: 256 times for these. */
const SOLID_PASSES = 8;
const GRAIN_SIDE = 128;
let grainTexture: OffscreenCanvas | null = null;

function grainOf(): OffscreenCanvas {
  if (grainTexture) return grainTexture;
  grainTexture = new OffscreenCanvas(GRAIN_SIDE, GRAIN_SIDE);
  const context = grainTexture.getContext("2d")!;
  const image = context.createImageData(GRAIN_SIDE, GRAIN_SIDE);
  // The same in films and on every device.
  const random = createMulberry32(GRAIN_SIDE);
  for (let at = 0; at < image.data.length; at += 4) {
    image.data.fill(Math.round(128 + (random() - 0.5) * 255), at, at + 3);
    image.data[at + 3] = 255;
  }
  context.putImageData(image, 0, 0);
  return grainTexture;
}

const lookSignature = ({ turns = 0, flipH, flipV, opacity = 1, saturation = 1, grain = 0 }: SlotLook) =>
  [turns, !!flipH, !!flipV, opacity, saturation, grain].join("|");

function showLook(
  step: Step,
  source: Drawable,
  size: { width: number; height: number },
  look: SlotLook,
): Drawable {
  const { turns = 0, flipH, flipV, opacity = 1, saturation, grain } = look;
  const [width, height] = turns % 2 ? [size.height, size.width] : [size.width, size.height];
  return derive(step, source, lookSignature(look), width, height, (context) => {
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
      // Noise would fill what can be seen through: laid on itself, a picture becomes solid and keeps its colours.
      if (isStill(source)) {
        for (let pass = 0; pass < SOLID_PASSES; pass++) context.drawImage(context.canvas, 0, 0);
      }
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

const cropRectSignature = ({ sx, sy, sw, sh }: SourceRect): string =>
  [sx, sy, sw, sh].map((value) => value.toFixed(2)).join();

function crop(
  step: Step,
  source: Drawable,
  size: { width: number; height: number },
  part: SourceRect,
  gap: string | null,
): Drawable {
  const { sx, sy, sw, sh } = part;
  const aspect = sw / sh;
  const height = Math.max(1, Math.min(size.height, MAX_SIDE, Math.round(MAX_SIDE / aspect)));
  const width = Math.max(1, Math.min(MAX_SIDE, Math.round(height * aspect)));
  return derive(step, source, `${cropRectSignature(part)}|${gap ?? ""}`, width, height, (context) => {
    if (gap) {
      context.fillStyle = gap;
      context.fillRect(0, 0, width, height);
    }
    context.scale(width / sw, height / sh);
    context.drawImage(source, -sx, -sy, size.width, size.height);
  });
}

import type { StyleRanges, TextContext } from "@document/fonts/run-font";
import {
  ChildOf,
  type EditorWorld,
  hasComponent,
  noneOf,
  notePictureChange,
  PaintKind,
  perWorld,
  queryEntities,
} from "@document/world/core";
import type { Box } from "@ground/basics";
import type { TextLines } from "../layout/token";
import { textDrawing } from "./draw-text";
import { textInkBox } from "./ink-box";
import { createTextCanvas, type TextCanvas } from "./raster-cache";

/**
 * Pictures of texts that stand still. Letters are costly to draw, and a page of them is drawn anew in every frame
 * of a pan or zoom. While the view moves, a text shows the picture it has, stretched where need be. When the view
 * comes to rest, a sharp one is drawn, a little in each frame. Films always draw the letters themselves.
 */
interface Picture extends Box {
  /** The canvas while it is drawn on, then a still image of it: drawing that needs no copy of the canvas. */
  image: TextCanvas | ImageBitmap;
  /** Canvas pixels for one unit of the text. */
  scaleX: number;
  scaleY: number;
}

interface Shown {
  look: readonly unknown[];
  /** All of the text. */
  whole: Picture | null;
  /** What the view shows of it, pixel for pixel. */
  sharp: Picture | null;
  /** The next sharp picture, while it is being drawn. */
  coming: { picture: Picture; steps: Generator<void, void> } | null;
  /** Where it was shown last, and by which camera. */
  view: readonly number[];
  camera: readonly number[];
  /** Whether it came to another place in that frame, and did so under a resting camera. */
  moving: boolean;
  movesItself: boolean;
  frame: number;
}

/** The texts that have pictures, those drawn last at the end. */
interface Gallery {
  texts: Map<number, Shown>;
  /** Of all finished pictures. */
  pixels: number;
  frame: number;
  frameBefore: number;
}

const FEW_WORDS = 24;
const FRAME_BUDGET_MS = 4;
const WHOLE_PIXELS = 1_500_000;
const MAX_SHARP_PIXELS = 12_000_000;
const KEPT_PIXELS = 64_000_000;
/** How far beyond the view a sharp picture reaches, so that a short pan stays on it. */
const MARGIN_PIXELS = 128;

const galleries = perWorld(
  ({ timestamp }): Gallery => ({ texts: new Map(), pixels: 0, frame: timestamp.now, frameBefore: -1 }),
);
let budget = { frame: -1, left: 0 };

function galleryOf(world: EditorWorld): Gallery {
  const gallery = galleries(world);
  const { now } = world.timestamp;
  if (gallery.frame !== now) {
    gallery.frameBefore = gallery.frame;
    gallery.frame = now;
  }
  return gallery;
}

/**
 * Gives up pictures that are no longer shown. When those on screen fill the memory by themselves, there is no room
 * for more: giving one of them up would mean drawing it again a moment later, in every frame.
 */
function makeRoom(gallery: Gallery, pixels: number): boolean {
  for (const [text, shown] of gallery.texts) {
    if (gallery.pixels + pixels <= KEPT_PIXELS || shown.frame >= gallery.frameBefore) break;
    release(gallery, shown);
    gallery.texts.delete(text);
  }
  return gallery.pixels + pixels <= KEPT_PIXELS;
}

/** Everything that a still text's look depends on besides its layout; null when it can't be a picture. */
function lookOf(world: EditorWorld, text: number, lines: TextLines): unknown[] | null {
  const { Appearance, Cache, ColorStop, Computed, Deleted, Hidden, InnerShadow, Paint } = world.components;
  const { StrokeStyle, TextStyle } = world.components;
  const look: unknown[] = [lines, Computed.width[text], Computed.height[text]];
  look.push(Computed.strokeWidth[text], StrokeStyle.join[text], StrokeStyle.cap[text]);
  look.push(StrokeStyle.miterLimit[text]);
  const owners = new Set<number>([text]);
  let ranges: StyleRanges | null = null;
  for (const line of lines) {
    for (const token of line) {
      if (token.ranges !== ranges) for (const range of token.ranges) owners.add(range);
      ranges = token.ranges;
    }
  }
  for (const owner of owners) {
    look.push(owner, TextStyle.textDecoration[owner], TextStyle.textPosition[owner]);
    for (const paints of [Cache.fills[owner], Cache.strokes[owner], Cache.shadows[owner]]) {
      look.push("|");
      for (const paint of paints ?? []) {
        if (Appearance.blendMode[paint]) return null;
        look.push(paint, Paint[paint], Computed.color[paint], Computed.opacity[paint]);
        look.push(hasComponent(world, paint, Hidden), hasComponent(world, paint, InnerShadow));
        look.push(Computed.offsetX[paint], Computed.offsetY[paint], Computed.blur[paint]);
        if ((Paint[paint] ?? PaintKind.SOLID) === PaintKind.SOLID) continue;
        look.push(Computed.positionX[paint], Computed.positionY[paint], Computed.rotation[paint]);
        look.push(Computed.scaleX[paint], Computed.scaleY[paint]);
        for (const stop of queryEntities(world, [ChildOf(paint), ColorStop, noneOf(Deleted)])) {
          look.push(Computed.stopOffset[stop], Computed.stopColor[stop], Computed.stopOpacity[stop]);
        }
      }
    }
  }
  return look;
}

const same = (a: readonly unknown[], b: readonly unknown[]): boolean =>
  a.length === b.length && a.every((value, index) => Object.is(value, b[index]));

function startPicture(
  gallery: Gallery,
  context: TextContext,
  world: EditorWorld,
  text: number,
  lines: TextLines,
  area: Box,
  scaleX: number,
  scaleY: number,
): Shown["coming"] {
  const width = Math.ceil(area.width * scaleX);
  const height = Math.ceil(area.height * scaleY);
  if (!(width > 0 && height > 0) || !makeRoom(gallery, width * height)) return null;
  const canvas = createTextCanvas(width, height);
  const target = canvas?.getContext("2d") as TextContext | null;
  if (!canvas || !target) return null;
  target.setTransform(scaleX, 0, 0, scaleY, -area.x * scaleX, -area.y * scaleY);
  target.textRendering = context.textRendering;
  const picture: Picture = {
    image: canvas,
    scaleX,
    scaleY,
    x: area.x,
    y: area.y,
    width: width / scaleX,
    height: height / scaleY,
  };
  const fineness = scaleX / context.getTransform().a;
  const options = { area: picture, quick: true, fineness };
  return { picture, steps: textDrawing(target, world, text, lines, null, options) };
}

function finish(gallery: Gallery, coming: Shown["coming"]): Picture | null {
  if (!coming) return null;
  for (const _ of coming.steps) {
    // Each step draws one word.
  }
  return freeze(gallery, coming.picture);
}

function freeze(gallery: Gallery, picture: Picture): Picture {
  if ("transferToImageBitmap" in picture.image) picture.image = picture.image.transferToImageBitmap();
  gallery.pixels += pixelsOf(picture);
  return picture;
}

/** Gives back the memory of an image at once; there may be many. */
function close(gallery: Gallery, picture: Picture): void {
  gallery.pixels -= pixelsOf(picture);
  if ("close" in picture.image) picture.image.close();
}

function release(gallery: Gallery, { whole, sharp }: Shown): void {
  if (whole) close(gallery, whole);
  if (sharp && sharp !== whole) close(gallery, sharp);
}

const pixelsOf = ({ image }: Picture): number => image.width * image.height;

const contains = (outer: Box, inner: Box): boolean =>
  inner.x >= outer.x - 1e-3 &&
  inner.y >= outer.y - 1e-3 &&
  inner.x + inner.width <= outer.x + outer.width + 1e-3 &&
  inner.y + inner.height <= outer.y + outer.height + 1e-3;

function intersect(a: Box, b: Box): Box | null {
  const x = Math.max(a.x, b.x);
  const y = Math.max(a.y, b.y);
  const width = Math.min(a.x + a.width, b.x + b.width) - x;
  const height = Math.min(a.y + a.height, b.y + b.height) - y;
  return width > 0 && height > 0 ? { x, y, width, height } : null;
}

function hasShadows({ components: { Cache } }: EditorWorld, text: number): boolean {
  if (Cache.shadows[text]?.length) return true;
  for (const range of Cache.textRanges[text] ?? []) if (Cache.shadows[range]?.length) return true;
  return false;
}

/** Draws a still text from its picture; false when its letters have to be drawn. */
export function drawTextPicture(
  context: TextContext,
  world: EditorWorld,
  text: number,
  lines: TextLines,
): boolean {
  if (world.mode !== "realtime" || context.canvas !== world.canvas) return false;
  if (context.globalAlpha < 1 || context.globalCompositeOperation !== "source-over") return false;
  if (context.filter && context.filter !== "none") return false;
  const isShort = lines.reduce((words, line) => words + line.length, 0) <= FEW_WORDS;
  // Few letters are drawn as quickly as a picture of them, unless they throw shadows.
  if (isShort && !hasShadows(world, text)) return false;
  const { a, b, c, d, e, f } = context.getTransform();
  if (Math.abs(b) > 1e-6 || Math.abs(c) > 1e-6 || !(a > 0 && d > 0)) return false;
  const look = lookOf(world, text, lines);
  if (!look) return false;

  const gallery = galleryOf(world);
  const { texts } = gallery;
  let shown = texts.get(text);
  if (!shown || !same(shown.look, look)) {
    if (shown) release(gallery, shown);
    const still = { view: [], camera: [], moving: false, movesItself: false, frame: 0 };
    shown = { look, whole: null, sharp: null, coming: null, ...still };
  }
  // The texts drawn last stand last, so that the others give way first.
  texts.delete(text);
  texts.set(text, shown);

  const view = [a, d, e, f];
  const camera = [world.camera.a, world.camera.e, world.camera.f];
  const hasMoved = shown.view.length > 0 && !same(shown.view, view);
  // A frame may be drawn in several parts: from the second on, the text is where the first one found it.
  if (hasMoved || shown.frame !== gallery.frame) {
    shown.moving = hasMoved;
    shown.movesItself = hasMoved && same(shown.camera, camera);
  }
  const { moving, movesItself } = shown;
  shown.view = view;
  shown.camera = camera;
  shown.frame = gallery.frame;
  // In an animation a picture would jump from pixel to pixel.
  if (movesItself && isShort) return false;
  const { width, height } = context.canvas;
  const ink = textInkBox(world, text, lines);
  const visible = intersect(ink, { x: -e / a, y: -f / d, width: width / a, height: height / d });
  if (!visible) return true;

  const isSharp = (picture: Picture): boolean => {
    const offset = picture.x * a + e;
    const below = picture.y * d + f;
    return (
      picture.scaleX === a &&
      picture.scaleY === d &&
      Math.abs(offset - Math.round(offset)) < 0.02 &&
      Math.abs(below - Math.round(below)) < 0.02 &&
      contains(picture, visible)
    );
  };
  let isCrowded = false;
  if (!shown.sharp || !isSharp(shown.sharp)) {
    if (moving) shown.coming = null;
    else if ((!shown.coming || !isSharp(shown.coming.picture)) && (hasTime(world) || !shown.whole)) {
      const margin = { x: MARGIN_PIXELS / a, y: MARGIN_PIXELS / d };
      const around = {
        x: visible.x - margin.x,
        y: visible.y - margin.y,
        width: visible.width + 2 * margin.x,
        height: visible.height + 2 * margin.y,
      };
      const area = intersect(ink, around)!;
      // Letters lie on the same part of a pixel as if they were drawn directly.
      const x = (Math.floor(area.x * a + e) - e) / a;
      const y = (Math.floor(area.y * d + f) - f) / d;
      const box = { x, y, width: area.width + area.x - x + 1 / a, height: area.height + area.y - y + 1 / d };
      if (box.width * a * box.height * d > MAX_SHARP_PIXELS) return false;
      shown.coming = startPicture(gallery, context, world, text, lines, box, a, d);
      isCrowded = !shown.coming;
    }
    // A text shown for the first time is drawn at once where all of it is in view.
    if (!shown.whole && shown.coming && contains(shown.coming.picture, ink)) {
      shown.sharp = finish(gallery, shown.coming);
      shown.coming = null;
    } else advance(world, gallery, shown);
    if (shown.sharp && shown.sharp !== shown.whole && contains(shown.sharp, ink)) {
      if (shown.whole) close(gallery, shown.whole);
      shown.whole = shown.sharp;
    }
  }

  let picture = shown.sharp && contains(shown.sharp, visible) ? shown.sharp : null;
  if (!picture || picture.scaleX < a / 2 || picture.scaleX > a * 3) {
    if (!shown.whole) {
      const scale = Math.min(a, Math.sqrt(WHOLE_PIXELS / (ink.width * ink.height)));
      shown.whole = finish(
        gallery,
        startPicture(gallery, context, world, text, lines, ink, scale, (scale * d) / a),
      );
    }
    const { whole } = shown;
    if (
      whole &&
      (!picture || Math.abs(Math.log(whole.scaleX / a)) < Math.abs(Math.log(picture.scaleX / a)))
    ) {
      picture = whole;
    }
  }
  if (!picture || isCrowded) return false;
  // Far into a text few words are in view: they are drawn themselves sooner than shown blurred.
  if (picture.scaleX < a / 3) return false;
  blit(context, picture, view, !movesItself);
  return true;
}

function hasTime({ timestamp }: EditorWorld): boolean {
  if (budget.frame !== timestamp.now) budget = { frame: timestamp.now, left: FRAME_BUDGET_MS };
  return budget.left > 0;
}

/** Goes on drawing the next sharp picture for as long as the frame allows. */
function advance(world: EditorWorld, gallery: Gallery, shown: Shown): void {
  const { coming } = shown;
  if (!coming) return;
  notePictureChange();
  if (!hasTime(world)) return;
  const start = performance.now();
  while (performance.now() - start < budget.left) {
    if (!coming.steps.next().done) continue;
    if (shown.sharp && shown.sharp !== shown.whole) close(gallery, shown.sharp);
    shown.sharp = freeze(gallery, coming.picture);
    shown.coming = null;
    break;
  }
  budget.left -= performance.now() - start;
}

function blit(
  context: TextContext,
  picture: Picture,
  [a, d, e, f]: readonly number[],
  onWholePixels: boolean,
): void {
  const x = picture.x * a + e;
  const y = picture.y * d + f;
  context.save();
  context.setTransform(1, 0, 0, 1, 0, 0);
  if (picture.scaleX !== a || picture.scaleY !== d) {
    context.drawImage(picture.image, x, y, picture.width * a, picture.height * d);
  } else if (onWholePixels) context.drawImage(picture.image, Math.round(x), Math.round(y));
  else context.drawImage(picture.image, x, y);
  context.restore();
}

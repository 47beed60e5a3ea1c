import type { Box } from "@ground/basics";
import type { SlotPicture } from "./paint";
import { isLightTheme, isPlaceholderImage } from "./placeholders";
import { type Context2D, shadowStrengthToStyle } from "./shadow";
import { isStill, pictureVersionOf } from "./slot-pictures";

/**
 * Pictures out of focus. Blurring each card of each frame would hold the page for seconds: a blurred picture has so
 * little detail that small copies do, one for each step of blur, which cards of any size share.
 */
interface Copy {
  canvas: OffscreenCanvas;
  /** The parts of the copy's sides by which its soft edges reach over the picture. */
  marginX: number;
  marginY: number;
}

const MAX_COPIES = 240;
const copies = new Map<string, Copy>();
const names = new WeakMap<object, number>();
let named = 0;

function nameOf(picture: SlotPicture): string | null {
  if (isPlaceholderImage(picture)) return `${picture.placeholder} ${isLightTheme()}`;
  const version = isStill(picture) || picture instanceof VideoFrame ? 0 : pictureVersionOf(picture);
  if (version === undefined) return null;
  let name = names.get(picture);
  if (name === undefined) names.set(picture, (name = ++named));
  return `#${name}.${version}`;
}

/** From one step to the next a blur grows by so much that nobody sees it. */
const STEP = 1.15;
const LEAST = 0.004;

type Draw = (context: Context2D, box: Box) => void;

/** Shows what `draw` draws of a picture into a box, out of focus by some pixels. */
export function drawBlurred(
  context: Context2D,
  picture: SlotPicture,
  box: Box,
  blur: number,
  draw: Draw,
): void {
  if (blur < LEAST * Math.max(box.width, box.height)) draw(context, box);
  else drawCopy(context, copyOf(picture, box, blur, draw, false), box);
}

/** The soft shadow of what can be seen of a picture, which `draw` draws into a box. */
export function drawShapeShadow(
  context: Context2D,
  picture: SlotPicture,
  box: Box,
  strength: number,
  draw: Draw,
): void {
  const { blur, offsetY, alpha } = shadowStrengthToStyle(strength);
  const short = Math.min(box.width, box.height);
  const copy = copyOf(picture, box, (blur * short) / 2, draw, true);
  context.save();
  context.globalAlpha *= alpha;
  drawCopy(context, copy, { ...box, y: box.y + offsetY * short });
  context.restore();
}

function drawCopy(context: Context2D, { canvas, marginX, marginY }: Copy, box: Box): void {
  const [width, height] = [box.width / (1 - 2 * marginX), box.height / (1 - 2 * marginY)];
  context.drawImage(canvas, box.x - marginX * width, box.y - marginY * height, width, height);
}

function copyOf(
  picture: SlotPicture,
  { width, height }: Box,
  blur: number,
  draw: Draw,
  isShadow: boolean,
): Copy {
  const share = Math.max(LEAST, blur / Math.max(width, height));
  const step = Math.round(Math.log(share / LEAST) / Math.log(STEP));
  const aspect = width / height;
  const create = () => createCopy(draw, aspect, LEAST * STEP ** step, isShadow);
  const name = nameOf(picture);
  if (name === null) return create();
  const key = `${name} ${step} ${aspect.toFixed(3)} ${isShadow}`;
  const copy = copies.get(key) ?? create();
  // The one shown last is dropped last.
  copies.delete(key);
  copies.set(key, copy);
  const oldest = copies.keys().next().value;
  if (copies.size > MAX_COPIES && oldest !== undefined) copies.delete(oldest);
  return copy;
}

function createCopy(draw: Draw, aspect: number, share: number, isShadow: boolean): Copy {
  // Two pixels for the width of the blur keep all that is left to see.
  const side = Math.min(512, Math.max(48, 2 / share));
  const width = Math.ceil(side * Math.min(1, aspect));
  const height = Math.ceil(side * Math.min(1, 1 / aspect));
  const blur = share * side;
  const margin = Math.ceil(2.5 * blur);
  const canvas = new OffscreenCanvas(width + 2 * margin, height + 2 * margin);
  const context = canvas.getContext("2d")!;
  context.filter = `blur(${blur}px)`;
  draw(context, { x: margin, y: margin, width, height });
  if (isShadow) {
    context.filter = "none";
    context.globalCompositeOperation = "source-in";
    context.fillRect(0, 0, canvas.width, canvas.height);
  }
  return { canvas, marginX: margin / canvas.width, marginY: margin / canvas.height };
}

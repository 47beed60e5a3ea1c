import { colorIntToHex } from "@document/world/colour";
import type { Picture } from "./media-fill";
import type { DrawContext } from "./style";

/** The longest side of a recoloured picture, in device pixels. */
const TINT_MAX_SIZE = 2048;
const SIZE_STEP = 32;

interface TintedImage {
  sig: string;
  canvas: HTMLCanvasElement;
}
const tinted = new WeakMap<object, TintedImage>();

/**
 * The picture as a silhouette in one colour, as sharp as it is shown. Kept until the colour or the size on
 * screen changes; sizes grow in steps, so that zooming doesn't redraw it in every frame.
 */
export function getTintedImage(
  ctx: DrawContext,
  image: Picture,
  color: number,
  width: number,
  height: number,
): HTMLCanvasElement | null {
  if (typeof document === "undefined" || !(width > 0) || !(height > 0)) return null;
  const { a, b, c, d } = ctx.getTransform();
  const scale = Math.max(Math.hypot(a, b), Math.hypot(c, d), 0.01);
  const shrink = Math.min(1, TINT_MAX_SIZE / Math.max(width * scale, height * scale));
  const pixels = (side: number) =>
    Math.min(TINT_MAX_SIZE, Math.max(SIZE_STEP, Math.ceil((side * scale * shrink) / SIZE_STEP) * SIZE_STEP));
  const across = pixels(width);
  const down = pixels(height);
  const sig = `${color}|${across}|${down}`;
  const known = tinted.get(image);
  if (known?.sig === sig) return known.canvas;
  try {
    const canvas = known?.canvas ?? document.createElement("canvas");
    if (canvas.width !== across) canvas.width = across;
    if (canvas.height !== down) canvas.height = down;
    const target = canvas.getContext("2d")!;
    target.globalCompositeOperation = "source-over";
    target.clearRect(0, 0, across, down);
    target.drawImage(image, 0, 0, across, down);
    target.globalCompositeOperation = "source-in";
    target.fillStyle = colorIntToHex(color);
    target.fillRect(0, 0, across, down);
    target.globalCompositeOperation = "source-over";
    tinted.set(image, { sig, canvas });
    return canvas;
  } catch {
    // A canvas that can't be had leaves the picture in its own colours.
    return null;
  }
}

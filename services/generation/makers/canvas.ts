import { createRequire } from "node:module";
import type { PixelSize } from "@contracts/generation";
import type { Canvas, SKRSContext2D } from "@napi-rs/canvas";
import { openPicture } from "../../pictures/open";

export type Context = SKRSContext2D;

const FONT = "Velk generated";
const FONT_FILE = "@fontsource-variable/inter/files/inter-latin-wght-normal.woff2";
/** Nobody may take a result for a model's work. */
const ORIGIN_LABEL = "Made locally by Velk, without an AI model";

let loading: Promise<typeof import("@napi-rs/canvas")> | undefined;
/** Loaded by whoever first draws, with the font for all words in pictures. */
function loadCanvas() {
  loading ??= import("@napi-rs/canvas").then((canvas) => {
    canvas.GlobalFonts.registerFromPath(createRequire(import.meta.url).resolve(FONT_FILE), FONT);
    return canvas;
  });
  return loading;
}

export async function openCanvas({
  width,
  height,
}: PixelSize): Promise<{ canvas: Canvas; context: Context }> {
  const { createCanvas } = await loadCanvas();
  const canvas = createCanvas(width, height);
  return { canvas, context: canvas.getContext("2d") };
}

export async function loadPicture(bytes: Buffer) {
  const { loadImage } = await loadCanvas();
  return loadImage(bytes);
}

/** A person's picture, upright, as a PNG that fills the size. Files that are no pictures are refused with a reason. */
export async function fitPicture(bytes: Buffer, size: PixelSize): Promise<Buffer> {
  const picture = await openPicture(bytes);
  return picture
    .draw(Math.max(size.width, size.height))
    .resize(size.width, size.height, { fit: "cover" })
    .png({ compressionLevel: 1 })
    .toBuffer();
}

export const setFont = (context: Context, pixels: number, weight = 500) => {
  context.font = `${weight} ${pixels}px "${FONT}", sans-serif`;
};

/** The text that every result bears, at the top left. */
export function drawLabel(context: Context, { width, height }: PixelSize): void {
  // Read also where a small copy is shown, and never wider than the picture.
  let pixels = Math.max(9, Math.min(width, height) * 0.026);
  setFont(context, pixels);
  const room = width * 0.92;
  const wide = context.measureText(ORIGIN_LABEL).width + pixels * 1.6;
  if (wide > room) pixels *= room / wide;
  setFont(context, pixels);
  const inset = pixels * 1.1;
  const lineHeight = pixels * 2;
  context.fillStyle = "rgba(12, 12, 14, 0.66)";
  context.beginPath();
  context.roundRect(
    inset,
    inset,
    context.measureText(ORIGIN_LABEL).width + pixels * 1.6,
    lineHeight,
    pixels * 0.5,
  );
  context.fill();
  context.fillStyle = "#fff";
  context.textBaseline = "middle";
  context.fillText(ORIGIN_LABEL, inset + pixels * 0.8, inset + lineHeight / 2 + pixels * 0.06);
}

/** The label alone, on a clear ground, to be laid over a picture or film. */
export async function labelPicture(size: PixelSize): Promise<Buffer> {
  const { canvas, context } = await openCanvas(size);
  drawLabel(context, size);
  return canvas.encode("png");
}

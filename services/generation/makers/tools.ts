import {
  expandedSize,
  type GenerationTool,
  type LightDirection,
  MAX_EXPANDED_PIXELS,
  MAX_UPSCALED_PIXELS,
  type PixelSize,
} from "@contracts/generation";
import { type OpenedPicture, openPicture } from "../../pictures/open";
import { refuse } from "../../server";
import type { Means } from "../make";
import type { GenerationRequest } from "../request";
import type { Output } from "../work";
import { labelPicture, openCanvas } from "./canvas";

function checkSize({ width, height }: PixelSize, mostPixels: number): void {
  if (width * height <= mostPixels) return;
  const message = `The result would have more than ${mostPixels / 1e6} million pixels.`;
  refuse(413, "result_too_large", { message });
}

const whole = (picture: OpenedPicture) => picture.draw(Math.max(picture.width, picture.height));

/** More pixels from the same picture; the creative way also makes its fine parts stand out. */
async function upscale(picture: OpenedPicture, { upscaleFactor = 2, upscaler }: GenerationRequest) {
  const size = { width: picture.width * upscaleFactor, height: picture.height * upscaleFactor };
  checkSize(size, MAX_UPSCALED_PIXELS);
  const larger = whole(picture).resize(size.width, size.height, { kernel: "lanczos3", fit: "fill" });
  if (upscaler === "creative") larger.clahe({ width: 64, height: 64, maxSlope: 2 }).sharpen({ sigma: 1.5 });
  return { drawn: larger, size };
}

/** Deep enough for every edge, and quick for any photo. */
const MASK_SIDE = 1200;
/** Of the distance between black and white. */
const SAME_COLOR = 0.11;

/** RGBA pixels that are clear where the border's colours reach without a break, and cover where the picture stays. */
function findSubject(pixels: Buffer, { width, height }: PixelSize): Buffer {
  const mask = Buffer.alloc(width * height * 4, 255);
  const waiting: number[] = [];
  const most = (SAME_COLOR * 255) ** 2 * 3;
  const distance = (a: number, b: number) =>
    (pixels[a * 3]! - pixels[b * 3]!) ** 2 +
    (pixels[a * 3 + 1]! - pixels[b * 3 + 1]!) ** 2 +
    (pixels[a * 3 + 2]! - pixels[b * 3 + 2]!) ** 2;
  const corners = [0, width - 1, (height - 1) * width, height * width - 1];
  const isGround = (at: number) => corners.some((corner) => distance(at, corner) < most);
  const look = (at: number) => {
    if (mask[at * 4 + 3] === 0 || !isGround(at)) return;
    mask[at * 4 + 3] = 0;
    waiting.push(at);
  };
  for (let x = 0; x < width; x++) {
    look(x);
    look((height - 1) * width + x);
  }
  for (let y = 0; y < height; y++) {
    look(y * width);
    look(y * width + width - 1);
  }
  for (let at = waiting.pop(); at !== undefined; at = waiting.pop()) {
    const x = at % width;
    if (x > 0) look(at - 1);
    if (x < width - 1) look(at + 1);
    if (at >= width) look(at - width);
    if (at < width * (height - 1)) look(at + width);
  }
  return mask;
}

async function removeBackground(picture: OpenedPicture) {
  const { default: sharp } = await import("sharp");
  const { data, info } = await whole(picture)
    .resize(MASK_SIDE, MASK_SIDE, { fit: "inside", withoutEnlargement: true })
    .flatten({ background: "#fff" })
    .toColourspace("srgb")
    .removeAlpha()
    .raw({ depth: "uchar" })
    .toBuffer({ resolveWithObject: true });
  const small = { width: info.width, height: info.height };
  const size = { width: picture.width, height: picture.height };
  const mask = await sharp(findSubject(data, small), { raw: { ...small, channels: 4 } })
    .resize(size.width, size.height, { fit: "fill" })
    .blur(0.7)
    .png({ compressionLevel: 1 })
    .toBuffer();
  const drawn = whole(picture)
    .toColourspace("srgb")
    .composite([{ input: mask, blend: "dest-in" }]);
  return { drawn, size };
}

/** Where the light comes from, in parts of the picture; without a direction from the middle. */
const LIGHTS: Readonly<Record<LightDirection, readonly [x: number, y: number]>> = {
  none: [0.5, 0.4],
  left: [0, 0.4],
  right: [1, 0.4],
  top: [0.5, 0],
  bottom: [0.5, 1],
};

async function relight(picture: OpenedPicture, { lightDirection = "none" }: GenerationRequest) {
  const size = { width: picture.width, height: picture.height };
  const { canvas, context } = await openCanvas(size);
  const [x, y] = LIGHTS[lightDirection];
  const reach = Math.hypot(size.width, size.height) * (lightDirection === "none" ? 0.6 : 0.95);
  const light = context.createRadialGradient(
    ...([x * size.width, y * size.height, 0, x * size.width, y * size.height, reach] as const),
  );
  light.addColorStop(0, "#fff3dc");
  light.addColorStop(0.45, "#8a8580");
  light.addColorStop(1, "#1c2030");
  context.fillStyle = light;
  context.fillRect(0, 0, size.width, size.height);
  return {
    drawn: whole(picture)
      .toColourspace("srgb")
      .composite([{ input: await canvas.encode("png"), blend: "soft-light" }]),
    size,
  };
}

/** The new room mirrors what lies beside it, out of focus. */
async function expand(picture: OpenedPicture, { aspectRatio = "16:9" }: GenerationRequest) {
  const size = expandedSize(picture, aspectRatio);
  checkSize(size, MAX_EXPANDED_PIXELS);
  const inside = await whole(picture).png({ compressionLevel: 1 }).toBuffer();
  const [left, top] = [size.width - picture.width, size.height - picture.height].map((room) => room >> 1);
  const drawn = whole(picture)
    .extend({
      left,
      top,
      right: size.width - picture.width - left!,
      bottom: size.height - picture.height - top!,
      extendWith: "mirror",
    })
    .blur(Math.max(1, Math.min(size.width, size.height) / 24))
    .composite([{ input: inside, left: left!, top: top! }]);
  return { drawn, size };
}

const TOOLS: Readonly<
  Record<GenerationTool, (picture: OpenedPicture, request: GenerationRequest) => ReturnType<typeof upscale>>
> = { upscale, rembg: removeBackground, relight, expand };

/** The changed picture, as a PNG with its clear parts. */
export async function changePicture(
  tool: GenerationTool,
  request: GenerationRequest,
  { readReference }: Means,
): Promise<Output> {
  const { default: sharp } = await import("sharp");
  const picture = await openPicture(await readReference(request.images![0]!));
  const { drawn, size } = await TOOLS[tool](picture, request);
  const changed = await drawn.png({ compressionLevel: 1 }).toBuffer();
  // A pipeline lays pictures on each other before it changes their size, so the label gets one of its own.
  const bytes = await sharp(changed, { limitInputPixels: MAX_UPSCALED_PIXELS })
    .composite([{ input: await labelPicture(size) }])
    .png()
    .toBuffer();
  return { bytes, type: "image/png", ...size };
}

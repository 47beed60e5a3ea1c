import { mixColors } from "../animation";
import { colorIntToHex } from "../colour";

/** Small questions to pictures and gradients, as templates ask them while they draw. */

const PROBE_SIDE = 24;
const OPAQUE_FROM = 250;
const MAX_TINT_SIDE = 4096;

type Scratch = { canvas: HTMLCanvasElement; context: CanvasRenderingContext2D };

function createScratch(willReadFrequently: boolean): () => Scratch | null {
  let scratch: Scratch | null = null;
  return () => {
    if (!scratch && typeof document !== "undefined") {
      const canvas = document.createElement("canvas");
      const context = canvas.getContext("2d", { willReadFrequently });
      if (context) scratch = { canvas, context };
    }
    return scratch;
  };
}
const probe = createScratch(true);
const tint = createScratch(false);

const transparency = new WeakMap<object, boolean>();

/** Whether parts of a picture can be seen through. Films count as opaque. */
export function imageHasTransparency(image: CanvasImageSource): boolean {
  if (image instanceof HTMLVideoElement || image instanceof VideoFrame) return false;
  const known = transparency.get(image);
  if (known !== undefined) return known;
  const answer = probeTransparency(image);
  transparency.set(image, answer);
  return answer;
}

function probeTransparency(image: CanvasImageSource): boolean {
  const scratch = probe();
  if (!scratch) return false;
  const { canvas, context } = scratch;
  try {
    canvas.width = canvas.height = PROBE_SIDE;
    context.drawImage(image, 0, 0, PROBE_SIDE, PROBE_SIDE);
    const { data } = context.getImageData(0, 0, PROBE_SIDE, PROBE_SIDE);
    for (let at = 3; at < data.length; at += 4) if (data[at] < OPAQUE_FROM) return true;
  } catch {
    // A picture that cannot be read is drawn as it is.
  }
  return false;
}

/** Lays a colour over what is visible of a picture. The canvas is used again with the next call. */
export function tintImage(
  image: CanvasImageSource,
  width: number,
  height: number,
  colour: string,
  alpha: number,
  from?: { x: number; y: number; width: number; height: number },
): HTMLCanvasElement | null {
  const scratch = tint();
  if (!scratch) return null;
  const { canvas, context } = scratch;
  const side = (length: number) => Math.min(MAX_TINT_SIDE, Math.max(1, Math.ceil(length)));
  canvas.width = side(width);
  canvas.height = side(height);
  try {
    if (from) {
      const { x, y } = from;
      context.drawImage(image, x, y, from.width, from.height, 0, 0, canvas.width, canvas.height);
    } else {
      context.drawImage(image, 0, 0, canvas.width, canvas.height);
    }
  } catch {
    return null;
  }
  context.globalCompositeOperation = "source-atop";
  context.globalAlpha = Math.min(1, Math.max(0, alpha));
  context.fillStyle = colour;
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.globalCompositeOperation = "source-over";
  context.globalAlpha = 1;
  return canvas;
}

export interface GradientStop {
  offset: number;
  color: number;
}
export interface SampledGradient {
  kind: "linear" | "radial";
  /** Centre and extent as fractions of the box. */
  px: number;
  py: number;
  sx: number;
  sy: number;
  /** Degrees. */
  rotation: number;
  /** In ascending order. */
  stops: readonly GradientStop[];
}

const NARROW = 1e-6;

export function gradientStopColor(stops: readonly GradientStop[], t: number): number {
  const next = stops.findIndex(({ offset }) => offset >= t);
  if (next <= 0) return (next ? stops.at(-1)! : stops[0]).color;
  const [from, to] = [stops[next - 1], stops[next]];
  const span = to.offset - from.offset;
  const progress = span < NARROW ? 0 : (t - from.offset) / span;
  return mixColors(from.color, to.color, progress);
}

/** The colour of a gradient at a point of the box that it fills, such as "#808080". */
export function sampleGradientColor(
  gradient: SampledGradient,
  x: number,
  y: number,
  width: number,
  height: number,
): string {
  const { px, py, sx, sy, stops } = gradient;
  const turn = (gradient.rotation * Math.PI) / 180;
  /** The end of an axis of that length, measured from the centre. */
  const axis = (length: number, angle: number) => ({
    x: 0.5 * length * Math.cos(angle) * width,
    y: 0.5 * length * Math.sin(angle) * height,
  });
  const along = axis(sx, turn);
  const [dx, dy] = [x - px * width, y - py * height];
  let t: number;
  if (gradient.kind === "linear") {
    const squared = 4 * (along.x ** 2 + along.y ** 2);
    t = squared <= NARROW ? 0 : 0.5 + (2 * (dx * along.x + dy * along.y)) / squared;
  } else {
    const across = axis(sy, turn + Math.PI / 2);
    t = Math.hypot(dx, dy) / Math.max(0.0001, Math.hypot(along.x, along.y), Math.hypot(across.x, across.y));
  }
  return colorIntToHex(gradientStopColor(stops, Math.min(1, Math.max(0, t))));
}

/** The colour of a fill at a point where it is a gradient, else the fallback. */
export function fadeColorAt(
  fill: unknown,
  fallback: string,
  x: number,
  y: number,
  width: number,
  height: number,
): string {
  const gradient = fill as Partial<SampledGradient> | null | undefined;
  const isGradient = gradient?.kind === "linear" || gradient?.kind === "radial";
  if (!isGradient || !Array.isArray(gradient.stops) || !gradient.stops.length) return fallback;
  return sampleGradientColor(gradient as SampledGradient, x, y, width, height);
}

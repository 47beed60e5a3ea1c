import { type GenerationModel, generatedSize, type PixelSize } from "@contracts/generation";
import { describePicture } from "../../pictures";
import type { GenerationRequest } from "../request";
import type { Output } from "../work";
import { type Context, drawLabel, fitPicture, loadPicture, openCanvas, setFont } from "./canvas";
import type { LocalMeans } from "./here";

/** From the sky down to what is nearest. */
type Palette = readonly string[];

const PALETTES: readonly Palette[] = [
  ["#f7dcb4", "#f0a070", "#cf6a55", "#7c3f58", "#35213f"],
  ["#dfe9e4", "#a9c9c0", "#5f9c98", "#2f6470", "#17323f"],
  ["#f4e3ea", "#e0aac4", "#a877ad", "#5f4a8b", "#2a2450"],
  ["#fbe9c0", "#f2c25c", "#d98a3a", "#8a4b2f", "#3a2320"],
  ["#e3ecf7", "#a8c4e6", "#6288bf", "#33508c", "#182448"],
  ["#eef0d6", "#c3cf8e", "#859a55", "#4a6540", "#22352b"],
];

/** Numbers from 0 to 1, always the same ones for the same text. */
function createRandom(text: string): () => number {
  let state = 2166136261;
  for (const letter of text) state = Math.imul(state ^ letter.codePointAt(0)!, 16777619);
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

function drawScene(context: Context, { width, height }: PixelSize, palette: Palette, random: () => number) {
  const short = Math.min(width, height);
  const sky = context.createLinearGradient(0, 0, 0, height);
  sky.addColorStop(0, palette[0]!);
  sky.addColorStop(1, palette[1]!);
  context.fillStyle = sky;
  context.fillRect(0, 0, width, height);

  const sun = { x: width * (0.2 + 0.6 * random()), y: height * (0.24 + 0.16 * random()) };
  const glow = context.createRadialGradient(sun.x, sun.y, 0, sun.x, sun.y, short * 0.6);
  glow.addColorStop(0, "rgba(255, 255, 255, 0.7)");
  glow.addColorStop(1, "rgba(255, 255, 255, 0)");
  context.fillStyle = glow;
  context.fillRect(0, 0, width, height);
  context.fillStyle = "rgba(255, 255, 255, 0.9)";
  context.beginPath();
  context.arc(sun.x, sun.y, short * (0.07 + 0.06 * random()), 0, 2 * Math.PI);
  context.fill();

  const layers = palette.slice(1);
  for (const [index, color] of layers.entries()) {
    const nearness = (index + 1) / layers.length;
    const waves = Array.from({ length: 3 }, (_, number) => ({
      count: (1 + number * 1.7) * (0.7 + random()),
      shift: random() * 2 * Math.PI,
      rise: (height * 0.055) / (number + 1),
    }));
    context.fillStyle = color;
    context.beginPath();
    context.moveTo(0, height);
    for (let step = 0; step <= 160; step++) {
      const along = step / 160;
      const rise = waves.reduce(
        (sum, wave) => sum + wave.rise * Math.sin(along * wave.count * 2 * Math.PI + wave.shift),
        0,
      );
      context.lineTo(along * width, height * (0.42 + 0.42 * nearness) - rise);
    }
    context.lineTo(width, height);
    context.fill();
  }
}

const MAX_WORDS = 9;
const MAX_LINES = 3;

/** The first words of the prompt, at the bottom left. */
function drawWords(context: Context, { width, height }: PixelSize, prompt: string): void {
  const words = prompt.trim().split(/\s+/).filter(Boolean);
  if (words.length === 0) return;
  const pixels = Math.min(width, height) * 0.062;
  const inset = pixels * 0.9;
  setFont(context, pixels, 650);
  context.fillStyle = "#fff";
  context.textBaseline = "alphabetic";
  const lines = [""];
  const shown = words.length > MAX_WORDS ? [...words.slice(0, MAX_WORDS), "…"] : words;
  for (const word of shown) {
    const longer = `${lines.at(-1)} ${word}`.trim();
    if (lines.at(-1) && context.measureText(longer).width > width - 2 * inset) lines.push(word);
    else lines[lines.length - 1] = longer;
  }
  const fitting = lines.slice(0, MAX_LINES);
  for (const [index, line] of fitting.entries()) {
    const y = height - inset - (fitting.length - 1 - index) * pixels * 1.2;
    context.fillText(line, inset, y, width - 2 * inset);
  }
}

/** References in small, in a row at the top right, below the label. */
async function drawReferences(
  context: Context,
  size: PixelSize,
  references: readonly Buffer[],
): Promise<void> {
  const side = Math.round(Math.min(size.width, size.height) * 0.14);
  const gap = Math.round(side * 0.14);
  const perRow = Math.max(1, Math.floor((size.width - gap) / (side + gap)));
  for (const [index, bytes] of references.entries()) {
    const picture = await loadPicture(await fitPicture(bytes, { width: side, height: side }));
    const x = size.width - (gap + side) * ((index % perRow) + 1);
    const y = Math.round(side * 0.62) + (gap + side) * Math.floor(index / perRow);
    context.save();
    context.beginPath();
    context.roundRect(x, y, side, side, side * 0.1);
    context.clip();
    context.drawImage(picture, x, y);
    context.restore();
  }
}

export interface Drawing {
  prompt: string;
  seed: string;
  /** Tells drawings of one generation apart. */
  variant: number;
  references?: readonly Buffer[];
  /** A picture whose colours this one takes. */
  style?: Buffer | null;
  /** Whether it says where it comes from; what is laid over a film does that for all of it. */
  hasLabel?: boolean;
}

/** A drawn landscape as a PNG. */
export async function drawPicture(
  size: PixelSize,
  { prompt, seed, variant, references = [], style, hasLabel = true }: Drawing,
): Promise<Buffer> {
  const { canvas, context } = await openCanvas(size);
  const random = createRandom(`${seed}${variant}`);
  const start = Math.floor(createRandom(seed)() * PALETTES.length);
  const own = PALETTES[(start + variant) % PALETTES.length]!;
  const colors = style ? (await describePicture(style)).colors : [];
  drawScene(context, size, colors.length > 1 ? own.map((_, at) => colors[at % colors.length]!) : own, random);
  await drawReferences(context, size, references);
  drawWords(context, size, prompt);
  if (hasLabel) drawLabel(context, size);
  return canvas.encode("png");
}

/** As many pictures as asked for, each a different one. */
export async function drawPictures(
  model: GenerationModel,
  { prompt, aspectRatio, resolution, count = 1, images = [], styleImage }: GenerationRequest,
  { seed, readReference }: LocalMeans,
): Promise<Output[]> {
  const size = generatedSize(aspectRatio ?? model.aspectRatios[0]!, resolution ?? model.defaultResolution);
  const references = await Promise.all(images.map(readReference));
  const style = styleImage ? await readReference(styleImage) : null;
  const outputs: Output[] = [];
  for (let variant = 0; variant < count; variant++) {
    const bytes = await drawPicture(size, { prompt, seed, variant, references, style });
    outputs.push({ bytes, type: "image/png", ...size });
  }
  return outputs;
}

import { type Box, splitGraphemes } from "@ground/basics";
import { drawCovering, type SlotPicture } from "../draw/paint";
import type { Context2D } from "../draw/shadow";
import type { MockupParams } from "../families/mockup01/params";
import { type FillKeys, readFill, type TemplateGradient } from "../registry/fills";

/** What all drawn screens have in common. */

/** Pictures that settings name, besides those of the slots. */
export type FindPicture = (asset: unknown) => SlotPicture | null;

/** The grey of an empty screen. */
function drawScreenPlaceholder(context: Context2D, { x, y, width, height }: Box): void {
  const shade = context.createLinearGradient(0, y, 0, y + height);
  shade.addColorStop(0, "#2a2a2e");
  shade.addColorStop(1, "#151517");
  context.fillStyle = shade;
  context.fillRect(x, y, width, height);
}

/** Fills a box with the middle of a picture, where there is one. */
export function drawPicture(context: Context2D, picture: SlotPicture | null, box: Box): void {
  if (!drawCovering(context, picture, box)) drawScreenPlaceholder(context, box);
}

export function clipRounded(
  context: Context2D,
  { x, y, width, height }: Box,
  radius: number | number[],
): void {
  context.beginPath();
  context.roundRect(x, y, width, height, radius);
  context.clip();
}

const withOpacity = (colour: string, opacity: number) =>
  `color-mix(in srgb, ${colour} ${Math.round(Math.min(1, Math.max(0, opacity)) * 100)}%, transparent)`;

export function gradientFill(
  context: Context2D,
  { kind, rotation, stops }: TemplateGradient,
  { x, y, width, height }: Box,
  reach: number,
): CanvasGradient {
  const [cx, cy] = [x + width / 2, y + height / 2];
  const turn = (rotation * Math.PI) / 180;
  const [dx, dy] = [Math.cos(turn) * reach, Math.sin(turn) * reach];
  const fill =
    kind === "radial"
      ? context.createRadialGradient(cx, cy, 0, cx, cy, reach)
      : context.createLinearGradient(cx - dx, cy - dy, cx + dx, cy + dy);
  for (const { offset, color, opacity } of [...stops].sort((a, b) => a.offset - b.offset)) {
    fill.addColorStop(Math.min(1, Math.max(0, offset)), withOpacity(color, opacity));
  }
  return fill;
}

export const AVATAR_KEYS: FillKeys = {
  modeKey: "storyAvatarMode",
  colorKey: "storyAvatarColor",
  color2Key: "storyAvatarColor2",
  gradientKey: "storyAvatarGradient",
  assetKey: "storyAvatar",
};

/** A round picture, or what stands for it. */
export function drawAvatar(
  context: Context2D,
  keys: FillKeys,
  params: MockupParams,
  find: FindPicture,
  x: number,
  y: number,
  size: number,
  empty: string,
): void {
  const box = { x, y, width: size, height: size };
  const { mode, color, color2, gradient, assetId } = readFill(keys, params);
  context.save();
  clipRounded(context, box, size / 2);
  const picture = mode === "image" ? find(assetId) : null;
  if (picture) drawPicture(context, picture, box);
  else {
    context.fillStyle = empty;
    if (mode === "color") context.fillStyle = color;
    if (mode === "gradient" && gradient) context.fillStyle = gradientFill(context, gradient, box, size / 2);
    else if (mode === "gradient") {
      const fill = context.createLinearGradient(x, y, x + size, y + size);
      fill.addColorStop(0, color);
      fill.addColorStop(1, color2);
      context.fillStyle = fill;
    }
    context.fillRect(x, y, size, size);
  }
  context.restore();
}

export const setFont = (context: Context2D, weight: number, size: number) => {
  context.font = `${weight} ${size}px "Inter", system-ui, sans-serif`;
};

/** Settles once texts can be drawn in their typeface. */
export const ensureStoryFonts = (): Promise<unknown> =>
  Promise.all([400, 500, 600].map((weight) => document.fonts.load(`${weight} 12px "Inter"`))).catch(() => {});

/** More than any room has, so that a pasted page costs no more than a name. */
const MOST_LETTERS = 120;

/** As much of a text as there is room for, with a sign where it was cut. */
export function fitText(context: Context2D, text: string, width: number): string {
  if (context.measureText(text).width <= width) return text;
  const letters = [...splitGraphemes(text)].slice(0, MOST_LETTERS);
  while (letters.length > 1 && context.measureText(`${letters.join("")}…`).width > width) letters.pop();
  return `${letters.join("")}…`;
}

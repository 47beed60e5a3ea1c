import type { TemplateParams } from "@document/world/templates";
import { clamp } from "@ground/basics";
import { DIGIT_EM_HEIGHT, DIGITS } from "../slots/digits";
import type { Context2D } from "./shadow";

/** A grey card with its number, for a slot without a picture. It is drawn, not kept as pixels. */
export interface Placeholder {
  placeholder: number;
  width: number;
  height: number;
}

const SIZE = { width: 1080, height: 1440 };
const DEFAULT_PLACEHOLDER_COUNT = 9;
const MAX_PLACEHOLDER_COUNT = 500;

export const isPlaceholderImage = (picture: object): picture is Placeholder => "placeholder" in picture;

/** How many cards stand in where a template has no pictures. */
export function placeholderCount(
  params: TemplateParams,
  countOf: (params: TemplateParams) => unknown = ({ count }) => count,
): number {
  const count = countOf(params);
  return clamp(
    typeof count === "number" && count >= 1 ? Math.floor(count) : DEFAULT_PLACEHOLDER_COUNT,
    1,
    MAX_PLACEHOLDER_COUNT,
  );
}

export const placeholderSlotImages = (count: number): Placeholder[] =>
  Array.from({ length: count }, (_, index) => ({ placeholder: index + 1, ...SIZE }));

/** Cards are drawn as the page looks. */
export const isLightTheme = (): boolean => document.documentElement.dataset.kbTheme === "light";

const DARK = {
  greys: ["#d8d8d8", "#d6d6d6", "#d4d4d4", "#d2d2d2", "#d0d0d0", "#cccccc", "#cacaca", "#c8c8c8", "#c4c4c4"],
  ink: "#b8b8b8",
};
const LIGHT = {
  greys: ["#b4b4b4", "#b1b1b1", "#aeaeae", "#ababab", "#a8a8a8", "#a4a4a4", "#a1a1a1", "#9e9e9e", "#9a9a9a"],
  ink: "#ffffff",
};

/** Draws the middle of a placeholder into a box. `scale` is that of the whole card. */
export function drawPlaceholder(
  context: Context2D,
  { placeholder }: Placeholder,
  { x, y, width, height }: { x: number; y: number; width: number; height: number },
  scale: number,
): void {
  const { greys, ink } = isLightTheme() ? LIGHT : DARK;
  context.fillStyle = greys[(placeholder - 1) % greys.length];
  context.fillRect(x, y, width, height);
  context.fillStyle = ink;
  const cardWidth = SIZE.width * scale;
  drawDigitGlyphs(
    context,
    placeholder,
    x + width / 2,
    y + height / 2,
    (cardWidth * 260) / 1080,
    cardWidth * 0.7,
  );
}

const outlines = new Map<string, Path2D>();

export function digitGlyphPath(digit: string): Path2D {
  let outline = outlines.get(digit);
  if (!outline) outlines.set(digit, (outline = new Path2D(DIGITS[Number(digit)].outline)));
  return outline;
}

/** Draws a whole number around a point, as high as given unless that makes it too wide. */
export function drawDigitGlyphs(
  context: Context2D,
  value: number,
  cx: number,
  cy: number,
  height: number,
  maxWidth: number,
): void {
  let pen = 0;
  const digits = [...String(value)].map((digit) => {
    const { advance, left, right } = DIGITS[Number(digit)];
    const placed = { digit, at: pen, left: pen + left, right: pen + right };
    pen += advance;
    return placed;
  });
  const [left, right] = [digits[0].left, digits.at(-1)!.right];
  const scale = Math.min(height / DIGIT_EM_HEIGHT, maxWidth / (right - left));
  context.save();
  context.translate(cx - ((left + right) / 2) * scale, cy + (DIGIT_EM_HEIGHT / 2) * scale);
  // The outlines count upwards from the line that they stand on.
  context.scale(scale, -scale);
  for (const { digit, at } of digits) {
    context.translate(at, 0);
    context.fill(digitGlyphPath(digit));
    context.translate(-at, 0);
  }
  context.restore();
}

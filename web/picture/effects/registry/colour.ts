import { parseColorValue } from "@document/world/colour";

/** Red, green, blue and alpha, each from 0 to 1. */
export type ColorVector = readonly [number, number, number, number];

const BLACK: ColorVector = [0, 0, 0, 1];
const HEX = /^#(?:[\da-f]{4}|[\da-f]{8})$/i;

function alphaOf(text: string): number {
  if (HEX.test(text)) {
    return Number.parseInt(text.length === 5 ? text[4].repeat(2) : text.slice(7), 16) / 255;
  }
  if (text.toLowerCase() === "transparent") return 0;
  const fourth = /\(([^()]*)\)$/
    .exec(text)?.[1]
    .split(/[\s,/]+/)
    .filter(Boolean)[3];
  if (!fourth) return 1;
  const alpha = Number.parseFloat(fourth) / (fourth.endsWith("%") ? 100 : 1);
  return Number.isFinite(alpha) ? Math.min(1, Math.max(0, alpha)) : 1;
}

/** Reads any colour text; black when it is none. */
export function colorVector(value: unknown): ColorVector {
  const text = typeof value === "string" ? value.trim() : "";
  const color = text.toLowerCase() === "transparent" ? 0 : parseColorValue(text);
  if (color === null) return BLACK;
  return [((color >> 16) & 255) / 255, ((color >> 8) & 255) / 255, (color & 255) / 255, alphaOf(text)];
}

/** The same colour as "#rrggbb", or "#rrggbbaa" when it is translucent. */
export function hexColor(text: string): string {
  const vector = colorVector(text);
  const parts = vector[3] < 1 ? vector : vector.slice(0, 3);
  return `#${parts
    .map((part) =>
      Math.round(part * 255)
        .toString(16)
        .padStart(2, "0"),
    )
    .join("")}`;
}

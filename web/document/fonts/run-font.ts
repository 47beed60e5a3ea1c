import { type EditorWorld, FontStyle, TextBaseline, TextCase, TextPosition } from "@document/world/core";
import { cssFamilyName, isFontFaceLoaded, isFontMissed, requestFontFace } from ".";

/** Children of a text with `TextRange` whose characters a piece of text belongs to, in list order. */
export type StyleRanges = readonly number[];

/** The font of one run of a text, after the overrides of its style ranges. */
export interface RunFont {
  size: number;
  family: string;
  weight: string;
  italic: boolean;
  oblique: boolean;
  baseline: TextBaseline;
  /** Letter spacing in em. */
  spacing: number;
  smallCaps: boolean;
}

/** Raised and lowered characters are drawn smaller. */
const SHIFTED_SIZE = 0.62;

type TextStyles = EditorWorld["components"]["TextStyle"];
type TextStyleKey = keyof TextStyles;
type TextStyleValue<K extends TextStyleKey> = TextStyles[K][number];

/** A style field of a run: the entity's value, overridden by each range that sets the field. */
export function runStyleValue<K extends TextStyleKey>(
  world: EditorWorld,
  text: number,
  ranges: StyleRanges,
  key: K,
): TextStyleValue<K> | undefined {
  const column = world.components.TextStyle[key] as TextStyleValue<K>[];
  let value: TextStyleValue<K> | undefined = column[text];
  for (const range of ranges) value = column[range] ?? value;
  return value ?? undefined;
}

/** A text's own size, spacing or leading, as its keyframes have it at the moment. */
export function animatedTextStyleValue(
  world: EditorWorld,
  text: number,
  key: "fontSize" | "letterSpacing" | "leading",
): number | undefined {
  const { Cache, Computed, TextStyle } = world.components;
  const animated = (Cache.keyframeTracks[text]?.length ?? 0) > 0 ? Computed[key][text] : undefined;
  return animated ?? TextStyle[key][text] ?? undefined;
}

function animatedRunValue(
  world: EditorWorld,
  text: number,
  ranges: StyleRanges,
  key: "fontSize" | "letterSpacing",
): number | undefined {
  const column = world.components.TextStyle[key];
  let value = animatedTextStyleValue(world, text, key);
  for (const range of ranges) value = column[range] ?? value;
  return value;
}

/** The run's font size before raised and lowered characters are made smaller. */
export const runFontSize = (world: EditorWorld, text: number, ranges: StyleRanges): number =>
  animatedRunValue(world, text, ranges, "fontSize") ?? 16;

export function resolveRunFont(world: EditorWorld, text: number, ranges: StyleRanges): RunFont {
  const position = runStyleValue(world, text, ranges, "textPosition") ?? TextPosition.NORMAL;
  const style = runStyleValue(world, text, ranges, "fontStyle") ?? FontStyle.NORMAL;
  return {
    size: runFontSize(world, text, ranges) * (position === TextPosition.NORMAL ? 1 : SHIFTED_SIZE),
    family: runStyleValue(world, text, ranges, "fontFamily") || "Inter",
    weight: String(runStyleValue(world, text, ranges, "fontWeight") ?? "400"),
    italic: style !== FontStyle.NORMAL,
    oblique: style === FontStyle.OBLIQUE,
    baseline: runStyleValue(world, text, ranges, "textBaseline") ?? TextBaseline.TOP,
    spacing: animatedRunValue(world, text, ranges, "letterSpacing") ?? 0,
    smallCaps: runStyleValue(world, text, ranges, "textCase") === TextCase.SMALL_CAPS,
  };
}

/** Whether some words of a text are shown in a font that isn't theirs, and may break into other lines. */
export function missesFonts(world: EditorWorld, text: number): boolean {
  const runs: StyleRanges[] = [
    [],
    ...(world.components.Cache.textRanges[text] ?? []).map((range) => [range]),
  ];
  return runs.some((ranges) => {
    const { family, weight, italic } = resolveRunFont(world, text, ranges);
    return isFontMissed(family, weight, italic);
  });
}

const BASELINE_NAMES: Record<TextBaseline, CanvasTextBaseline> = {
  [TextBaseline.TOP]: "top",
  [TextBaseline.MIDDLE]: "middle",
  [TextBaseline.BOTTOM]: "bottom",
  [TextBaseline.ALPHABETIC]: "alphabetic",
};

export type TextContext = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

/** Sets a run's font on a context and asks for the face when the page doesn't hold it yet. */
export function applyRunFont(
  context: TextContext,
  world: EditorWorld,
  text: number,
  ranges: StyleRanges,
): RunFont {
  const font = resolveRunFont(world, text, ranges);
  applyFont(context, font);
  if (!isFontFaceLoaded(font.family, font.weight, font.italic)) {
    requestFontFace(world, font.family, font.weight, font.italic);
  }
  return font;
}

function applyFont(context: TextContext, font: RunFont): void {
  const style = font.oblique ? "oblique " : font.italic ? "italic " : "";
  context.font = `${style}${font.weight.toLowerCase()} ${font.size}px ${cssFamilyName(font.family)}`;
  context.textBaseline = BASELINE_NAMES[font.baseline] ?? "top";
  context.letterSpacing = `${font.spacing * font.size}px`;
  context.fontVariantCaps = font.smallCaps ? "small-caps" : "normal";
}

let measureContext: TextContext | null = null;

/** The one context on which all text is measured, so that every caller gets the same widths. */
export function textMeasureContext(): TextContext {
  if (!measureContext) {
    const canvas =
      typeof OffscreenCanvas === "undefined"
        ? Object.assign(document.createElement("canvas"), { width: 1, height: 1 })
        : new OffscreenCanvas(1, 1);
    const options = { willReadFrequently: true, alpha: true };
    measureContext = canvas.getContext("2d", options) as TextContext;
  }
  return measureContext;
}

/** So large a font's measures are whole pixels, and right to a thousandth for a text. */
const EXACT_SIZE = 10_000;

/** Height above and below the baseline in shares of the font size, which the page rounds to pixels for a text. */
export function measureExactHeight(font: RunFont): { ascent: number; descent: number } {
  const context = textMeasureContext();
  context.save();
  applyFont(context, { ...font, size: EXACT_SIZE, spacing: 0, baseline: TextBaseline.ALPHABETIC });
  const { fontBoundingBoxAscent, fontBoundingBoxDescent } = context.measureText("");
  context.restore();
  return { ascent: fontBoundingBoxAscent / EXACT_SIZE, descent: fontBoundingBoxDescent / EXACT_SIZE };
}

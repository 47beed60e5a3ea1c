/*
 * Places and paints one marker at the first line of each list paragraph, reading positions from
 * the list layout and line tokens made beforehand. The run's font is set on the context first,
 * because the widths that place a marker are measured with it. Colour and blending come from one
 * fill, looked up through the paragraph's ranges. The marker is then drawn as glyph outlines or,
 * failing that, as canvas text, with digits in equal cells for numbers.
 */
import { applyRunFont, type StyleRanges, type TextContext } from "@document/fonts/run-font";
import { type EditorWorld, ListStyle, PaintKind } from "@document/world/core";
import { hasRightToLeft } from "@ground/basics";
import { colorStyle } from "@picture/paint";
import { findWidestDigit } from "../glyph-animation/digits";
import type { AnimatedTextState } from "../glyph-animation/glyph-state";
import { drawGlyphOutlines } from "../glyphs/outline-text";
import { rightToLeftParagraphs } from "../layout/bidi";
import { tabularMarkerWidth } from "../layout/lists";
import { measurePlainText, TABULAR_FIGURES } from "../layout/measure";
import { shownText } from "../layout/runs";
import { listLayoutOf, textLinesOf } from "../layout/token";
import { drawBesideAnimatedToken } from "./animated-token";
import { applyPaintBlend, isPaintVisible, paintColor } from "./paints";

/** A paragraph's marker has its first visible solid fill, else the text's. */
function markerFillOf(world: EditorWorld, text: number, ranges: StyleRanges): number | undefined {
  const { Cache, Paint } = world.components;
  // Reversing puts the last range first and the text last. A range whose fills are all hidden or
  // gradients is passed over, so an earlier range or the text can still supply the colour.
  return [text, ...ranges]
    .reverse()
    .flatMap((owner) => Cache.fills[owner] ?? [])
    .find((fill) => isPaintVisible(world, fill) && Paint[fill] === PaintKind.SOLID);
}

export function listMarkerColor(world: EditorWorld, text: number, ranges: StyleRanges): string {
  const fill = markerFillOf(world, text, ranges);
  return fill === undefined ? "#ffffff" : colorStyle(paintColor(world, fill)).toLowerCase();
}

/** Draws the bullets and numbers in front of a laid-out text's list paragraphs. They come in with their paragraphs. */
export function drawListMarkers(
  context: TextContext,
  world: EditorWorld,
  text: number,
  state: AnimatedTextState | null = null,
): void {
  const lists = listLayoutOf(world, text);
  if (!lists?.paragraphs.some(({ list }) => list)) return;
  const lineParagraph = world.components.TextCache.lineParagraph[text] ?? [];
  const chars = shownText(world, text);
  const backwards = hasRightToLeft(chars) ? rightToLeftParagraphs(chars) : [];
  const { globalAlpha, globalCompositeOperation } = context;
  textLinesOf(world, text)?.forEach((line, index) => {
    const paragraph = lineParagraph[index];
    const { list = null, origin = 0 } = lists.paragraphs[paragraph] ?? {};
    const token = line[0];
    // A wrapped paragraph has several lines with the same paragraph index; only the first gets the
    // marker. A line without tokens has nothing to stand beside.
    if (!list || !token || (index > 0 && lineParagraph[index - 1] === paragraph)) return;
    const { marker, markerX, ranges } = list;
    const numbered = list.style === ListStyle.NUMBER;
    const end = token.line.offsetX + markerX;
    applyRunFont(context, world, text, ranges);
    context.fillStyle = listMarkerColor(world, text, ranges);
    const fill = markerFillOf(world, text, ranges);
    if (fill !== undefined) applyPaintBlend(world, fill, context, globalAlpha);
    const width = measurePlainText(context, marker).width;
    const isPlain = !lists.nested;
    const room = !isPlain && numbered ? tabularMarkerWidth(world, text, ranges, marker) : width;
    // With an end of 40 and a width of 10, a plain marker or a number starts at 30 and ends there,
    // while a nested bullet starts at 35, centred on it.
    let x = isPlain || numbered ? end - room : end - width / 2;
    const isBackwards = backwards[paragraph] ?? false;
    if (isBackwards) {
      // Mirrors the marker: with the text's origin at 24, x at 6 and room 10, the gap is 8, so a
      // line reaching to 200 gets its marker at 208.
      const gap = token.line.offsetX + origin - x - room;
      x = gap + Math.max(...line.map((word) => word.x + word.width));
    }
    context.direction = isBackwards ? "rtl" : "ltr";
    const features = numbered ? TABULAR_FIGURES : null;
    drawBesideAnimatedToken(context, state, token, { x, width: room }, (target) => {
      // The target may be another context than the one set up above, so it is told the direction
      // too.
      target.direction = context.direction;
      if (isPlain || isBackwards) return target.fillText(marker, x, token.y);
      if (drawGlyphOutlines(target, world, text, ranges, marker, x, token.y, "fill", null, features)) return;
      if (numbered) drawInCells(target, marker, x, token.y);
      else target.fillText(marker, x, token.y);
    });
    // Undoes the fill's blending, which would otherwise carry over to the next marker.
    Object.assign(context, { globalAlpha, globalCompositeOperation });
  });
}

/** Draws digits in cells of one width, so that the numbers of a list stand in columns. */
function drawInCells(context: TextContext, marker: string, start: number, y: number): void {
  const widthOf = (chars: string) => measurePlainText(context, chars).width;
  const cell = widthOf(findWidestDigit(widthOf));
  let x = start;
  for (const char of marker) {
    const width = widthOf(char);
    // With cells of 10, a "1" of width 6 is drawn 2 in and advances 10; a full stop keeps its own
    // width.
    const room = char >= "0" && char <= "9" ? cell : width;
    context.fillText(char, x + (room - width) / 2, y);
    x += room;
  }
}

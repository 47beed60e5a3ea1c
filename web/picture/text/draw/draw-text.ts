import {
  applyRunFont,
  runFontSize,
  runStyleValue,
  type StyleRanges,
  type TextContext,
} from "@document/fonts/run-font";
import {
  type EditorWorld,
  hasComponent,
  RevealCaretStyle,
  TextDecoration,
  TextPosition,
} from "@document/world/core";
import type { SegmentSubpath } from "@document/world/geometry";
import { type Box, createSlots } from "@ground/basics";
import {
  applyTextStrokeStyle,
  colorStyle,
  measuredZoom,
  shadowBlurToCanvas,
  shadowOffset,
  strokeWidthOf,
} from "@picture/paint";
import { computeTextAnimationState } from "../glyph-animation/animation";
import { type AnimatedTextState, isTokenHidden, type TypingCaret } from "../glyph-animation/glyph-state";
import {
  extractGlyphSubpaths,
  type OutlinedText,
  outlineText,
  paintOutlinedText,
  shapingRunOf,
} from "../glyphs/outline-text";
import { isDigitsOnly } from "../layout/bidi";
import { hasTextPath, layoutText } from "../layout/layout";
import { measurePlainText, tokenPrefixWidth } from "../layout/measure";
import { type TextLines, type TextToken, textLinesOf } from "../layout/token";
import {
  type DrawPiece,
  drawAnimatedTextLine,
  drawAnimatedTextToken,
  type LineReach,
  type TextDrawMode,
} from "./animated-token";
import { reachAroundLetters } from "./ink-box";
import { drawListMarkers } from "./markers";
import { applyPaintBlend, createPaintStyles, isPaintVisible, paintColor, resolveRunPaints } from "./paints";
import { drawTextPicture } from "./picture";
import { KEPT_RUNS } from "./raster-cache";
import { mapTextOntoPath } from "./text-path";
import { beginTextWarpBatch, endTextWarpBatch } from "./warp-batch";

/** Takes the outlines of texts whose vertices an effect shows. */
export interface GlyphOutlineSink {
  wants(world: EditorWorld, text: number): boolean;
  take(world: EditorWorld, text: number, outlines: SegmentSubpath[]): void;
}

export const glyphOutlines = createSlots<{ sink: GlyphOutlineSink | null }>("glyph outlines", { sink: null });

/** How far raised and lowered characters stand from the line, in the text's units. */
function baselineShift(world: EditorWorld, text: number, ranges: StyleRanges): number {
  const position = runStyleValue(world, text, ranges, "textPosition") ?? TextPosition.NORMAL;
  if (position === TextPosition.NORMAL) return 0;
  const size = runFontSize(world, text, ranges);
  return position === TextPosition.SUPERSCRIPT ? -0.38 * size : 0.16 * size;
}

/** How the characters of a text stand now, after its animators and its path. */
function textStateOf(
  world: EditorWorld,
  text: number,
  lines: TextLines,
  context: TextContext,
): AnimatedTextState | null {
  const prefixWidth = (token: TextToken, length: number) => tokenPrefixWidth(world, text, token, length);
  const measure = (token: TextToken, chars: string) => {
    applyRunFont(context, world, text, token.ranges);
    return measurePlainText(context, chars).width;
  };
  const first = lines[0]?.[0];
  const tabular = first !== undefined && shapingRunOf(world, text, first.ranges)?.tabular === true;
  const reachOf = () => ({
    around: reachAroundLetters(world, text),
    drop: ({ ranges }: TextToken) => baselineShift(world, text, ranges),
  });
  const state = computeTextAnimationState(world, text, lines, prefixWidth, measure, tabular, reachOf);
  return hasTextPath(world, text) ? mapTextOntoPath(world, text, lines, state, prefixWidth) : state;
}

export function layoutAndDrawText(world: EditorWorld, text: number): void {
  if (!world.ctx) return;
  layoutText(world, text);
  drawText(world.ctx, world, text);
}

/** Draws a laid-out text with its shadows, strokes, fills, decorations and list markers. */
export function drawText(context: TextContext, world: EditorWorld, text: number): void {
  const lines = textLinesOf(world, text);
  if (!lines?.some((line) => line.length > 0)) return;
  context.save();
  const state = textStateOf(world, text, lines, context);
  const still = state === null && !glyphOutlines.sink?.wants(world, text);
  if (still && drawTextPicture(context, world, text, lines)) {
    context.restore();
    return;
  }
  for (const _ of textDrawing(context, world, text, lines, state)) {
    // Each step draws one word.
  }
  context.restore();
}

const crowd = { frame: -1, runs: 0, runsBefore: 0 };

/** Whether so many runs move that their pictures would push each other out in every frame. */
function isCrowded(world: EditorWorld, state: AnimatedTextState | null): boolean {
  const { now } = world.timestamp;
  if (crowd.frame !== now) Object.assign(crowd, { frame: now, runs: 0, runsBefore: crowd.runs });
  if (state) for (const { runs } of state.tokens.values()) crowd.runs += runs.length;
  return Math.max(crowd.runs, crowd.runsBefore) > KEPT_RUNS;
}

const touches = (token: TextToken, { x, y, width, height }: Box): boolean =>
  token.x - token.height < x + width &&
  token.x + token.width + token.height > x &&
  token.line.offsetY - token.height < y + height &&
  token.line.offsetY + 2 * token.height > y;

export interface TextDrawingOptions {
  /** Words outside it are left out. */
  area?: Box | null;
  /** Lets the page draw the letters of long texts: much faster, but in steps of whole pixels when they move. */
  quick?: boolean;
  /** Pixels of the context for one of the canvas. Shadows follow the view, which the context's space doesn't tell. */
  fineness?: number;
}

/** Draws a text word by word: whoever has little time may stop between two words and go on later. */
export function* textDrawing(
  context: TextContext,
  world: EditorWorld,
  text: number,
  lines: TextLines,
  state: AnimatedTextState | null,
  { area = null, quick = false, fineness = 1 }: TextDrawingOptions = {},
): Generator<void, void> {
  const { Computed, InnerShadow } = world.components;
  const tokens = lines
    .flat()
    .filter((token) => !isTokenHidden(state, token) && (!area || touches(token, area)));
  const alpha = context.globalAlpha;
  const operation = context.globalCompositeOperation;
  const onPath = hasTextPath(world, text);
  const styleOf = createPaintStyles(world, text, context);
  context.textAlign = "left";

  let fontRanges: StyleRanges | null = null;
  const setFont = (ranges: StyleRanges) => {
    if (ranges !== fontRanges) applyRunFont(context, world, text, ranges);
    fontRanges = ranges;
  };
  // Outlines are drawn sooner than pictures of them, and sharper. The page's own letters would move in steps of whole
  // pixels; a film has no next frame to save work for.
  const drawsDirectly = tokens.length > MANY_TOKENS || world.mode !== "realtime" || isCrowded(world, state);
  const drawToken = (token: TextToken, mode: TextDrawMode, stroked: boolean) => {
    const { ranges } = token;
    const outline = stroked ? "stroke" : "fill";
    const y = token.y + baselineShift(world, text, ranges);
    const quickly = quick && tokens.length > LONG_TEXT && isPlainRun(world, text, ranges);
    // Outlines run from left to right; the page puts what stands beside a number on its proper side.
    const isPlain = (chars: string) => quickly || (token.rtl && !isDigitsOnly(chars));
    if (!state?.tokens.has(token)) {
      const outlined = isPlain(token.chars) ? null : tokenOutline(context, world, text, token, y);
      if (outlined) {
        paintOutlinedText(context, outlined, outline);
        return;
      }
    }
    const piece: DrawPiece = (chars, x, pieceY, target, slice) => {
      const canvas = target ?? context;
      if (target) applyRunFont(target, world, text, ranges);
      const run = isPlain(chars) ? null : shapingRunOf(world, text, ranges);
      const outlined = outlineText(canvas, run, chars, x, pieceY, slice);
      if (outlined) {
        paintOutlinedText(canvas, outlined, outline);
        return;
      }
      canvas.direction = token.rtl ? "rtl" : "ltr";
      if (stroked) canvas.strokeText(chars, x, pieceY);
      else canvas.fillText(chars, x, pieceY);
    };
    const hasOutlines = !isPlain(token.chars) && shapingRunOf(world, text, ranges) !== null;
    drawAnimatedTextToken(context, state, token, y, piece, mode, drawsDirectly || hasOutlines);
  };

  beginTextWarpBatch();
  const scale = measuredZoom(world) * fineness;
  const hasWidth = strokeWidthOf(world, text) > 0;
  for (const token of tokens) {
    const shadows = resolveRunPaints(world, text, token.ranges, "shadows").filter(
      (shadow) => isPaintVisible(world, shadow) && !hasComponent(world, shadow, InnerShadow),
    );
    if (shadows.length === 0) continue;
    const shows = (kind: "fills" | "strokes") =>
      resolveRunPaints(world, text, token.ranges, kind).some((paint) => isPaintVisible(world, paint));
    const stroked = hasWidth && shows("strokes");
    if (!stroked && !shows("fills")) continue;
    setFont(token.ranges);
    if (stroked) applyTextStrokeStyle(context, world, text);
    for (const shadow of shadows) {
      const color = colorStyle(paintColor(world, shadow));
      const offset = shadowOffset(world, Computed.offsetX[shadow] ?? 0, Computed.offsetY[shadow] ?? 0, scale);
      context.shadowOffsetX = offset.x;
      context.shadowOffsetY = offset.y;
      context.shadowBlur = shadowBlurToCanvas(Computed.blur[shadow] ?? 0) * scale;
      context.shadowColor = color;
      context.fillStyle = color;
      context.strokeStyle = color;
      context.globalAlpha = alpha * (Computed.opacity[shadow] ?? 1);
      drawToken(token, "shadow", stroked);
    }
    context.globalAlpha = alpha;
    context.shadowColor = "transparent";
    yield;
  }
  endTextWarpBatch(context);
  context.shadowColor = "transparent";

  beginTextWarpBatch();
  for (const token of hasWidth ? tokens : []) {
    const strokes = resolveRunPaints(world, text, token.ranges, "strokes");
    if (strokes.length === 0) continue;
    setFont(token.ranges);
    applyTextStrokeStyle(context, world, text);
    for (const stroke of strokes) {
      if (!isPaintVisible(world, stroke)) continue;
      applyPaintBlend(world, stroke, context, alpha);
      context.strokeStyle = styleOf(stroke);
      drawToken(token, "stroke", true);
      context.globalCompositeOperation = operation;
    }
    yield;
  }
  endTextWarpBatch(context);

  const reaches = decorationReaches(world, text, lines);
  beginTextWarpBatch();
  for (const token of tokens) {
    setFont(token.ranges);
    for (const fill of resolveRunPaints(world, text, token.ranges, "fills")) {
      if (!isPaintVisible(world, fill)) continue;
      applyPaintBlend(world, fill, context, alpha);
      context.fillStyle = styleOf(fill);
      drawToken(token, "fill", false);
      if (!onPath) drawTextDecoration(context, world, text, token, state, reaches.get(token));
      context.globalCompositeOperation = operation;
    }
    yield;
  }
  endTextWarpBatch(context);
  context.globalAlpha = alpha;

  if (state?.caret) {
    const { token } = state.caret;
    const visible = (kind: "fills" | "strokes") =>
      resolveRunPaints(world, text, token.ranges, kind).findLast((paint) => isPaintVisible(world, paint));
    const paint = visible("fills") ?? visible("strokes");
    if (paint !== undefined) {
      applyPaintBlend(world, paint, context, alpha);
      context.fillStyle = styleOf(paint);
      drawTypingCaret(context, state.caret, runFontSize(world, text, []));
      context.globalCompositeOperation = operation;
      context.globalAlpha = alpha;
    }
  }
  if (onPath) return;
  drawListMarkers(context, world, text, state);
  if (glyphOutlines.sink?.wants(world, text)) {
    const outlines = tokens.flatMap((token) => {
      applyRunFont(context, world, text, token.ranges);
      const y = token.y + baselineShift(world, text, token.ranges);
      const { ranges, chars, x } = token;
      return extractGlyphSubpaths(context, world, text, ranges, chars, x, y) ?? [];
    });
    glyphOutlines.sink.take(world, text, outlines);
  }
}

const tokenOutlines = new WeakMap<TextToken, OutlinedText>();

/** The outlines of a word that stands still, made once for each layout. */
function tokenOutline(
  context: TextContext,
  world: EditorWorld,
  text: number,
  token: TextToken,
  y: number,
): OutlinedText | null {
  const known = tokenOutlines.get(token);
  if (known) return known;
  const run = shapingRunOf(world, text, token.ranges);
  const outlined = outlineText(context, run, token.chars, token.x, y);
  if (outlined) tokenOutlines.set(token, outlined);
  return outlined;
}

const LONG_TEXT = 100;

/** Whether the page draws a run as its outlines show it. */
function isPlainRun(world: EditorWorld, text: number, ranges: StyleRanges): boolean {
  const run = shapingRunOf(world, text, ranges);
  return !run || (run.features === "" && !run.face.fakeBold && !run.face.fakeItalic);
}

/** Long texts would push each other's words out of the cache of word pictures. */
const MANY_TOKENS = 24;

const decorationOf = (world: EditorWorld, text: number, ranges: StyleRanges) =>
  runStyleValue(world, text, ranges, "textDecoration") ?? TextDecoration.NONE;

/**
 * From where to where the line under or through a word goes, in lines with words of both directions. Where they meet, a
 * space stands apart from its word: the line covers it on the way to the next word.
 */
function decorationReaches(world: EditorWorld, text: number, lines: TextLines): Map<TextToken, LineReach> {
  const reaches = new Map<TextToken, LineReach>();
  for (const line of lines) {
    if (!line.some(({ rtl }) => rtl) || line.every(({ rtl }) => rtl)) continue;
    const placed = line.toSorted((a, b) => a.x - b.x);
    for (const [at, token] of placed.entries()) {
      const [before, next] = [placed[at - 1], placed[at + 1]];
      const goesOn =
        next && decorationOf(world, text, next.ranges) === decorationOf(world, text, token.ranges);
      reaches.set(token, {
        from: before ? Math.max(0, before.x + before.width - token.x) : 0,
        to: goesOn ? Math.max(token.width, next.x - token.x) : token.width,
      });
    }
  }
  return reaches;
}

/** Draws the line under or through a word in the current fill style. */
function drawTextDecoration(
  context: TextContext,
  world: EditorWorld,
  text: number,
  token: TextToken,
  state: AnimatedTextState | null,
  reach?: LineReach,
): void {
  const { ranges, y, width } = token;
  const decoration = decorationOf(world, text, ranges);
  if (decoration === TextDecoration.NONE || width <= 0) return;
  const size = runFontSize(world, text, ranges);
  const thickness = Math.max(1, 0.06 * size);
  const baseline =
    y + baselineShift(world, text, ranges) + measurePlainText(context, "H").actualBoundingBoxDescent;
  const top =
    decoration === TextDecoration.UNDERLINE ? baseline + 0.08 * size : baseline - 0.28 * size - thickness / 2;
  drawAnimatedTextLine(context, state, token, top, thickness, reach);
}

/** Draws the caret behind the last character that a typed text shows. */
export function drawTypingCaret(context: TextContext, caret: TypingCaret, fontSize: number): void {
  const { x, y, height, style } = caret;
  if (style === RevealCaretStyle.BAR) {
    context.fillRect(x + 0.04 * fontSize, y, Math.max(1, 0.07 * fontSize), height);
  } else if (style === RevealCaretStyle.BLOCK) {
    context.fillRect(x + 0.04 * fontSize, y, 0.55 * fontSize, height);
  }
}

export * from "@document/fonts";
export {
  animatedTextStyleValue,
  applyRunFont,
  type RunFont,
  resolveRunFont,
  runFontSize,
  type StyleRanges,
  textMeasureContext,
} from "@document/fonts/run-font";
export { type DrawPiece, drawAnimatedTextToken } from "./draw/animated-token";
export {
  drawText,
  drawTypingCaret,
  type GlyphOutlineSink,
  glyphOutlines,
  layoutAndDrawText,
} from "./draw/draw-text";
export { textInkBox } from "./draw/ink-box";
export { drawListMarkers, listMarkerColor } from "./draw/markers";
export { copyTextDrawState, drawTextViaRasterCache } from "./draw/raster-cache";
export {
  getTextPathMapper,
  getTextPathWalker,
  isNearTextPath,
  mapTextOntoPath,
  type TextPathMapper,
  textPathHitSlack,
} from "./draw/text-path";
export { beginTextWarpBatch, endTextWarpBatch, type TextWarpRenderer, textWarp } from "./draw/warp-batch";
export * from "./glyph-animation";
export { findWidestDigit, hasCounterAnimator } from "./glyph-animation/digits";
export {
  type AnimatedRun,
  type AnimatedTextState,
  type AnimatedToken,
  type GlyphTilt,
  type GlyphTransform,
  isTokenHidden,
  type TypingCaret,
} from "./glyph-animation/glyph-state";
export {
  classifyNumberChars,
  computeDigitRoll,
  detectNumberFormat,
  type NumberFormat,
} from "./glyph-animation/numbers";
export {
  drawGlyphOutlines,
  extractGlyphSubpaths,
  glyphOutlineWidth,
  hasTabularFigures,
  isOutlineDrawnRun,
  resolveShapingRun,
  runCapHeight,
  runFontMetrics,
  type ShapingRun,
  type TextSlice,
} from "./glyphs/outline-text";
export { contourToSubpath, fitCubicToQuadChain } from "./glyphs/subpaths";
export { forgetTextAccent, setTextAccent, type TextAccent } from "./layout/accent";
export { arrangeDirections } from "./layout/bidi";
export {
  type CaretLine,
  caretLineAt,
  charIndexAtX,
  lineEndPosition,
  listTextLines,
  stretchesBetween,
  xOfCharIndex,
} from "./layout/caret-lines";
export {
  hasTextPath,
  layoutText,
  leadingOfLineHeight,
  lineHeightForDisplay,
  measureAuthoredTextWidth,
} from "./layout/layout";
export { formatListMarker, type ListLayout, layoutTextLists } from "./layout/lists";
export { applyTextCase, kernedPrefixWidth, textFontGeneration, tokenPrefixWidth } from "./layout/measure";
export { shownText, shownTextKey, splitTextRuns, textRangeSpans } from "./layout/runs";
export { type TextLines, TextToken, textLinesOf } from "./layout/token";

export {
  applyTextStyle,
  applyTextStyleToMany,
  indentListParagraphs,
  toggleBold,
  toggleItalic,
  toggleUnderline,
} from "./commands";
export { keepTextInPlace } from "./in-place";
export { TEXT_STYLE_KEYS, type TextStylePatch } from "./keys";
export { rememberedTextStyle, rememberTextStyle, type TextStylePreset } from "./preset";
export { endTextStylePreview, isTextStylePreviewActive, previewTextStyle } from "./preview";
export {
  clearStyleOverrides,
  colorFillOf,
  shiftTextRanges,
  styleAtPosition,
  styleTextRange,
} from "./ranges";
export { captureTextScaleBase, scaleTextWithBox } from "./scale";
export { type EditedText, editedSelection, setEditedText, type TextSelection } from "./selection";
export { holdTextSide, setTextSizing, type TextSizing, textSizingOf } from "./sizing";
export {
  getCombinedTextStyle,
  summarizeKeyframeTextStyle,
  summarizeListStyle,
  summarizeSelectedTextStyle,
  summarizeTextStyle,
  type TextStyleSummary,
} from "./summaries";

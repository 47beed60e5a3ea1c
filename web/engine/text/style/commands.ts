/*
 * Applies style patches to texts and works out the patches for bold, italic and list level
 * changes. `applyTextStyle` is the common way in: it opens a history transaction, holds the text
 * in place, and splits the patch by how far each field reaches: characters, paragraphs or the
 * whole text. The toggles and the call for many texts wrap it in a transaction of their own, so
 * their changes form one step. Indenting lists writes paragraph styles directly.
 */
import { type EditorWorld, FontStyle, ListStyle, setComponent } from "@engine/world/core";
import { keepTextInPlace } from "./in-place";
import { CHARACTER_KEYS, PARAGRAPH_KEYS, pickStyle, type TextStylePatch, WHOLE_TEXT_KEYS } from "./keys";
import {
  clearStyleOverrides,
  paragraphStyleAt,
  setTextColor,
  styleAtPosition,
  styleParagraph,
  styleTextRange,
} from "./ranges";
import { editedSelection, touchedParagraphs } from "./selection";

/** Sets style fields for all of a text, whatever its ranges said before. */
function styleWholeText(world: EditorWorld, text: number, patch: TextStylePatch): void {
  // Colour is written through `setTextColor`, not as a `TextStyle` field. The overrides are
  // cleared with the full patch, colour included, as a range that kept its own value would still
  // differ from the rest.
  const { color, ...fields } = patch;
  if (Object.keys(fields).length > 0) setStyle(world, text, fields);
  if (color !== undefined) setTextColor(world, text, color);
  clearStyleOverrides(world, text, patch);
}

const setStyle = (world: EditorWorld, text: number, fields: TextStylePatch): void =>
  setComponent(world, text, world.components.TextStyle, fields);

/**
 * Styles a text. While it is edited on the canvas, the characters and paragraphs selected there are styled;
 * else all of it.
 */
export function applyTextStyle(world: EditorWorld, text: number, patch: TextStylePatch): void {
  const all = pickStyle(patch, Object.keys(patch));
  if (!all) return;
  world.history.transaction("Style text", () =>
    keepTextInPlace(world, text, () => styleSelectedText(world, text, all)),
  );
}

/**
 * Fields go to the whole text when it isn't being edited, has no characters, or has only a caret
 * and the patch holds no paragraph field. Otherwise each group of fields is written at its own
 * reach.
 */
function styleSelectedText(world: EditorWorld, text: number, patch: TextStylePatch): void {
  const selection = editedSelection(world, text);
  const paragraph = pickStyle(patch, PARAGRAPH_KEYS);
  const whole = pickStyle(patch, WHOLE_TEXT_KEYS);
  const character = pickStyle(patch, [...CHARACTER_KEYS, "color"]);
  const selected = selection !== null && selection.end > selection.start;
  const chars = world.components.Chars[text] ?? "";
  if (!selection || chars === "" || (!paragraph && !selected)) {
    styleWholeText(world, text, patch);
    return;
  }
  if (paragraph) {
    const touched = touchedParagraphs(chars, selection);
    // When the touched paragraphs run from the first character to the last, the style goes on the
    // text itself and replaces their overrides. With 20 characters, paragraphs 0–8 and 9–20
    // qualify; 9–20 alone is styled as a paragraph.
    if (touched[0]?.start === 0 && touched.at(-1)?.end === chars.length) {
      styleWholeText(world, text, paragraph);
    } else {
      for (const each of touched) styleParagraph(world, text, each, paragraph);
    }
  }
  if (character && selected) {
    styleTextRange(world, text, selection.start, selection.end, character);
  }
  if (whole) setStyle(world, text, whole);
  // Reached with a caret and a patch that mixes paragraph and character fields: the caret's
  // paragraph takes the former, the whole text the latter.
  if (character && !selected) styleWholeText(world, text, character);
}

/** The same patch on several texts, as one step. */
export function applyTextStyleToMany(
  world: EditorWorld,
  texts: readonly number[],
  patch: TextStylePatch,
): void {
  world.history.transaction("Style text", () => {
    for (const text of texts) applyTextStyle(world, text, patch);
  });
}

/**
 * Only "700" counts as bold, so a text at "800" is set to "700" by the first toggle.
 */
const isBold = (style: TextStylePatch) => (style.fontWeight ?? "400") === "700";
const isItalic = (style: TextStylePatch) => (style.fontStyle ?? FontStyle.NORMAL) !== FontStyle.NORMAL;

/** Makes texts bold, or regular when all of them are bold already. */
export function toggleBold(world: EditorWorld, texts: readonly number[]): void {
  // Decided once, before any text changes, from the style at each text's first character. With one
  // text at "700" and one at "400", both become "700"; the next toggle makes both "400".
  const bold = texts.every((text) => isBold(styleAtPosition(world, text, 0)));
  world.history.transaction("Toggle bold", () => {
    for (const text of texts) applyTextStyle(world, text, { fontWeight: bold ? "400" : "700" });
  });
}

export function toggleItalic(world: EditorWorld, texts: readonly number[]): void {
  const italic = texts.every((text) => isItalic(styleAtPosition(world, text, 0)));
  const fontStyle = italic ? FontStyle.NORMAL : FontStyle.ITALIC;
  world.history.transaction("Toggle italic", () => {
    for (const text of texts) applyTextStyle(world, text, { fontStyle });
  });
}

/** The patch with which a key press turns bold or italic over at the edited selection. */
export function toggledAtSelection(
  world: EditorWorld,
  text: number,
  what: "bold" | "italic",
): TextStylePatch {
  // A range is judged by its first character, a caret by the character before it: a caret at 5
  // looks at position 4, one at 0 stays at 0. The patch is only returned, not applied.
  const selection = editedSelection(world, text);
  const position = !selection
    ? 0
    : selection.end > selection.start
      ? selection.start
      : Math.max(0, selection.start - 1);
  const style = styleAtPosition(world, text, position);
  return what === "bold"
    ? { fontWeight: isBold(style) ? "400" : "700" }
    : { fontStyle: isItalic(style) ? FontStyle.NORMAL : FontStyle.ITALIC };
}

/** Moves list paragraphs one level in or out; false when the span touches no list. */
export function indentListParagraphs(
  world: EditorWorld,
  text: number,
  start: number,
  end: number,
  direction: 1 | -1,
): boolean {
  const chars = world.components.Chars[text] ?? "";
  const lists = touchedParagraphs(chars, { start, end }).flatMap((paragraph) => {
    const style = paragraphStyleAt(world, text, paragraph.start);
    return (style.listStyle ?? ListStyle.NONE) === ListStyle.NONE ? [] : [{ paragraph, style }];
  });
  if (lists.length === 0) return false;
  world.history.transaction(direction > 0 ? "Indent list" : "Outdent list", () => {
    for (const { paragraph, style } of lists) {
      // Each paragraph moves from its own level, so levels 1 and 3 indent to 2 and 4. A missing
      // level counts as 1, and the result stays within 1 to 9. A list already at the limit still
      // makes the function return true.
      const listLevel = Math.min(9, Math.max(1, (style.listLevel ?? 1) + direction));
      // An empty text has no characters for a paragraph style to cover, so the level goes on the
      // text itself.
      if (chars === "") setStyle(world, text, { listLevel });
      else styleParagraph(world, text, paragraph, { listLevel });
    }
  });
  return true;
}

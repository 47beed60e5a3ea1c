import { type EditorWorld, FontStyle, ListStyle, setComponent, TextDecoration } from "@document/world/core";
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

type Toggle = "bold" | "italic" | "underline";

/** For each style that a key turns over: whether a text has it, and what gives or takes it. */
const TOGGLES: Record<
  Toggle,
  { isOn: (style: TextStylePatch) => boolean; on: TextStylePatch; off: TextStylePatch }
> = {
  bold: {
    isOn: ({ fontWeight }) => fontWeight === "700",
    on: { fontWeight: "700" },
    off: { fontWeight: "400" },
  },
  italic: {
    isOn: ({ fontStyle }) => (fontStyle ?? FontStyle.NORMAL) !== FontStyle.NORMAL,
    on: { fontStyle: FontStyle.ITALIC },
    off: { fontStyle: FontStyle.NORMAL },
  },
  underline: {
    isOn: ({ textDecoration }) => textDecoration === TextDecoration.UNDERLINE,
    on: { textDecoration: TextDecoration.UNDERLINE },
    off: { textDecoration: TextDecoration.NONE },
  },
};

/** The character whose style tells whether a text has it: within one under edit, that at the selection. */
function tellingPosition(world: EditorWorld, text: number): number {
  const selection = editedSelection(world, text);
  if (!selection) return 0;
  return selection.end > selection.start ? selection.start : Math.max(0, selection.start - 1);
}

/** Gives texts a style, or takes it away when all of them have it already. */
function toggle(world: EditorWorld, texts: readonly number[], what: Toggle): void {
  const { isOn, on, off } = TOGGLES[what];
  const hasIt = (text: number) => isOn(styleAtPosition(world, text, tellingPosition(world, text)));
  const patch = texts.every(hasIt) ? off : on;
  world.history.transaction(`Toggle ${what}`, () => {
    for (const text of texts) applyTextStyle(world, text, patch);
  });
}

export const toggleBold = (world: EditorWorld, texts: readonly number[]): void =>
  toggle(world, texts, "bold");
export const toggleItalic = (world: EditorWorld, texts: readonly number[]): void =>
  toggle(world, texts, "italic");
export const toggleUnderline = (world: EditorWorld, texts: readonly number[]): void =>
  toggle(world, texts, "underline");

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
      const listLevel = Math.min(9, Math.max(1, (style.listLevel ?? 1) + direction));
      if (chars === "") setStyle(world, text, { listLevel });
      else styleParagraph(world, text, paragraph, { listLevel });
    }
  });
  return true;
}

import type { EditorWorld } from "@document/world/core";
import {
  applyTextStyleToMany,
  colorFillOf,
  editedSelection,
  summarizeSelectedTextStyle,
  type TextStylePatch,
} from "@picture/text/style";
import { activeTextEdit, changeText, endTyping, noteSelection } from ".";

/** Writes of one field that follow each other this closely, as in a drag, are one change of an edited text. */
const SAME_CHANGE_MS = 1000;
let lastEdited = { text: -1, keys: "", at: 0 };

const editOf = (world: EditorWorld, texts: readonly number[]) => {
  const edit = activeTextEdit();
  return edit?.world === world && texts.includes(edit.eid) ? edit : null;
};
export const isUnderEdit = (world: EditorWorld, texts: readonly number[]): boolean =>
  editOf(world, texts) !== null;

/** Runs a style change so that it can be undone by itself, also in a text that is being edited on the canvas. */
export function asOneTextChange(
  world: EditorWorld,
  texts: readonly number[],
  patch: TextStylePatch,
  write: () => void,
): void {
  const edit = editOf(world, texts);
  if (!edit) {
    write();
    return;
  }
  const keys = Object.keys(patch).join();
  const now = performance.now();
  const continues =
    lastEdited.text === edit.eid && lastEdited.keys === keys && now - lastEdited.at < SAME_CHANGE_MS;
  if (!continues) endTyping();
  lastEdited = { text: edit.eid, keys, at: now };
  noteSelection(edit);
  changeText(edit, write, true);
}

/** Styles texts as one undo step. In one that is being edited, what is selected there. */
export const styleTexts = (world: EditorWorld, texts: readonly number[], patch: TextStylePatch): void =>
  asOneTextChange(world, texts, patch, () => applyTextStyleToMany(world, texts, patch));

/** The colour of the letters selected in a text that is being edited; null when this fill paints no such. */
export function selectedLettersColor(world: EditorWorld, text: number, fill: number): number | null {
  const selection = editedSelection(world, text);
  if (!selection || selection.start === selection.end || colorFillOf(world, text) !== fill) return null;
  return summarizeSelectedTextStyle(world, text)?.color ?? null;
}

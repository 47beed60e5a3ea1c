import type { EditorWorld } from "@engine/world/core";

/** Characters selected in a text. `anchor` is where the selection began, `focus` where it ends. */
export interface TextSelection {
  start: number;
  end: number;
  anchor: number;
  focus: number;
}

/** The text under edit on the canvas. There is one at most. */
export interface EditedText {
  world: EditorWorld;
  eid: number;
  selection(): TextSelection;
}

let edited: EditedText | null = null;

/** Told by the canvas's text editor, so that style commands act on what is selected there. */
export function setEditedText(text: EditedText | null): void {
  edited = text;
}

/** The selection inside a text, or null when it is not under edit. */
export const editedSelection = (world: EditorWorld, text: number): TextSelection | null =>
  edited?.world === world && edited.eid === text ? edited.selection() : null;

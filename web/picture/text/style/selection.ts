import type { EditorWorld } from "@document/world/core";
import { paragraphStarts } from "../layout/lists";

interface Span {
  start: number;
  end: number;
}

/** Characters selected in a text. `anchor` is where the selection began, `focus` where it ends. */
export interface TextSelection extends Span {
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

/** The paragraphs that a span touches; each with the line feed that ends it. */
export function touchedParagraphs(chars: string, { start, end }: Span): Span[] {
  const starts = paragraphStarts(chars);
  return starts
    .map((from, index) => ({ start: from, end: starts[index + 1] ?? chars.length }))
    .filter((paragraph, index) => {
      const last = index === starts.length - 1;
      const begins = start === end ? paragraph.start <= end : paragraph.start < end;
      return begins && (paragraph.end > start || (last && paragraph.end >= start));
    });
}

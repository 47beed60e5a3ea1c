import type { EditorWorld } from "@document/world/core";
import { editedSelection, type TextSelection } from "@picture/text/style";

/** The one text under edit on the canvas. */
export interface ActiveTextEdit {
  world: EditorWorld;
  eid: number;
  /** The hidden text area through which the keyboard, input methods and the clipboard work. */
  ta: HTMLTextAreaElement;
  /** The text was created for this edit; left empty, it leaves no trace. */
  fresh: boolean;
  initialText: string;
  /** The words of the text area when they last became the layer's, or the layer's the text area's. */
  knownText: string;
  /** Where the person's last letter ends. */
  writtenUpTo: number | null;
  /** How many changes its step held before the person could make any. */
  prepared: number;
  /** An input method is composing. */
  composing: boolean;
  /** The characters that the input method may still change. */
  composed: { start: number; length: number } | null;
  /** When the person last typed or selected, by the page's clock in milliseconds. */
  lastActivity: number;
  /**
   * Where a line wraps without a blank, its end is the beginning of the next one: the position at which the caret stands
   * at the end.
   */
  endsLineAt: number | null;
  /** The x that the caret keeps to while it steps through lines. */
  goalX: number | null;
  clicks: { t: number; x: number; y: number; n: number };
  /** What a press selected; a drag extends it. */
  dragAnchor: [start: number, end: number] | null;
}

let active: ActiveTextEdit | null = null;

export const activeTextEdit = (): ActiveTextEdit | null => active;

export function setActiveTextEdit(edit: ActiveTextEdit | null): void {
  active = edit;
}

export const isTextEdited = (world: EditorWorld, eid: number): boolean =>
  editedSelection(world, eid) !== null;

export function selectionOf(ta: HTMLTextAreaElement): TextSelection {
  const { selectionStart: start, selectionEnd: end, selectionDirection } = ta;
  const backward = selectionDirection === "backward";
  return { start, end, anchor: backward ? end : start, focus: backward ? start : end };
}

export function select(edit: ActiveTextEdit, anchor: number, focus = anchor, endsLine = false): void {
  edit.endsLineAt = endsLine ? focus : null;
  const direction = focus < anchor ? "backward" : "forward";
  edit.ta.setSelectionRange(Math.min(anchor, focus), Math.max(anchor, focus), direction);
  edit.lastActivity = performance.now();
}

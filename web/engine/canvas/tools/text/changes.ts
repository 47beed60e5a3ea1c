import type { EditorWorld } from "@engine/world/core";
import { type ActiveTextEdit, select, selectionOf } from "./state";

/**
 * Undo inside a text under edit. The edit as a whole is one step of the document's history. Every change in it
 * opens a level of that step, which can be taken back alone, with its styles; to redo it, it is made again.
 */
interface Change {
  apply: (() => void)[];
  before: Caret;
  after: Caret;
  /** Further typing joins this change. */
  typing: boolean;
  at: number;
}

type Caret = { anchor: number; focus: number };

const PAUSE_MS = 1000;

let done: Change[] = [];
let undone: Change[] = [];
let before: Caret | null = null;

/** Call it before the text area changes, so that an undo can put the selection back. */
export function noteSelection({ ta }: ActiveTextEdit): void {
  before = selectionOf(ta);
}

/** Makes a change to the edited text that can be undone by itself. Typing without a pause is one change. */
export function changeText(edit: ActiveTextEdit, work: () => void, typing = false): void {
  const { history } = edit.world;
  const now = performance.now();
  const last = done.at(-1);
  const joins = typing && last?.typing && (edit.composing || now - last.at < PAUSE_MS);
  undone = [];
  if (last && joins) {
    work();
    last.apply.push(work);
    last.after = selectionOf(edit.ta);
    last.at = now;
    return;
  }
  history.startTransaction("Edit text");
  work();
  const after = selectionOf(edit.ta);
  done.push({ apply: [work], before: before ?? after, after, typing, at: now });
}

/** The next typed character begins a change of its own. */
export function endTyping(): void {
  const last = done.at(-1);
  if (last) last.typing = false;
}

function show({ world, eid, ta }: ActiveTextEdit): void {
  ta.value = world.components.Chars[eid] ?? "";
}

export function undoTextChange(edit: ActiveTextEdit): void {
  const change = done.pop();
  if (!change) return;
  edit.world.history.rollbackTransaction();
  undone.push(change);
  endTyping();
  show(edit);
  select(edit, change.before.anchor, change.before.focus);
}

export function redoTextChange(edit: ActiveTextEdit): void {
  const change = undone.pop();
  if (!change) return;
  edit.world.history.startTransaction("Edit text");
  for (const apply of change.apply) apply();
  done.push({ ...change, typing: false });
  show(edit);
  select(edit, change.after.anchor, change.after.focus);
}

/** Joins all changes into the step that the edit is. */
export function closeChanges({ history }: EditorWorld): void {
  for (const _ of done) history.commitTransaction();
  done = [];
  undone = [];
  before = null;
}

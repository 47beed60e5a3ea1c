import { type EditHistory, HISTORY_LIMIT, type HistoryGroup, type StepSerial } from "@engine/world/core";

/** Whether the changes of one turn of a chat can be taken back or brought back together, and how many there are. */
export interface TurnUndoState {
  /** "blocked" when something was changed since: then they can only be reached step by step. */
  kind: "none" | "undo" | "redo" | "blocked";
  count: number;
}

/** The turn that runs in each chat; the one that began last takes the steps. */
const openTurns = new Map<string, string>();
/** The steps of each turn. They are forgotten with the history that they belong to. */
const turnsOf = new WeakMap<EditHistory, Map<string, Set<StepSerial>>>();

export function beginTurnUndo(chat: string, turn: string): void {
  openTurns.delete(chat);
  openTurns.set(chat, turn);
}

export const endTurnUndo = (chat: string): void => void openTurns.delete(chat);

/** Gives the steps that a call made to the turn that runs. */
export function noteTurnUndo(history: EditHistory, steps: readonly StepSerial[]): void {
  const turn = [...openTurns.values()].at(-1);
  if (turn === undefined || !steps.length) return;
  const turns = turnsOf.get(history) ?? new Map<string, Set<StepSerial>>();
  turnsOf.set(history, turns);
  turns.set(turn, new Set([...(turns.get(turn) ?? []), ...steps]));
}

/** Reactive. */
export function turnUndoState(history: EditHistory, turn: string): TurnUndoState {
  const steps = turnsOf.get(history)?.get(turn);
  const isOwn = ({ serial }: HistoryGroup) => steps?.has(serial) === true;
  const done = history.velkUndoTop(HISTORY_LIMIT);
  const undone = history.velkRedoTop(HISTORY_LIMIT);
  const count = done.filter(isOwn).length;
  if (count) return { kind: done.slice(-count).every(isOwn) ? "undo" : "blocked", count };
  const back = undone.filter(isOwn).length;
  if (!back) return { kind: "none", count: 0 };
  return { kind: undone.slice(-back).every(isOwn) ? "redo" : "blocked", count: back };
}

function replayTurn(history: EditHistory, turn: string, kind: "undo" | "redo"): void {
  const state = turnUndoState(history, turn);
  if (state.kind !== kind) return;
  for (let left = state.count; left > 0; left--) history[kind]();
}

export const undoTurn = (history: EditHistory, turn: string): void => replayTurn(history, turn, "undo");
export const redoTurn = (history: EditHistory, turn: string): void => replayTurn(history, turn, "redo");

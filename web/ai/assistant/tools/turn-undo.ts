import { type EditHistory, HISTORY_LIMIT, type HistoryGroup, type StepSerial } from "@engine/world/core";
import { createSignal } from "solid-js";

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

/** When the project closes: what a turn changes in it later could only be taken back in part. */
export const endAllTurnUndos = (): void => openTurns.clear();

/** To be asked when a call begins: one that outlasts a stopped turn still belongs to it. */
export const runningTurn = (): string | undefined => [...openTurns.values()].at(-1);

export const isTurnOver = (turn: string): boolean => ![...openTurns.values()].includes(turn);

const [noted, setNoted] = createSignal(0);

/** Gives the steps that a call made to its turn. */
export function noteTurnUndo(
  history: EditHistory,
  turn: string | undefined,
  steps: readonly StepSerial[],
): void {
  if (turn === undefined || !steps.length) return;
  const turns = turnsOf.get(history) ?? new Map<string, Set<StepSerial>>();
  turnsOf.set(history, turns);
  turns.set(turn, new Set([...(turns.get(turn) ?? []), ...steps]));
  setNoted((count) => count + 1);
}

/** Reactive. */
export function turnUndoState(history: EditHistory, turn: string): TurnUndoState {
  noted();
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

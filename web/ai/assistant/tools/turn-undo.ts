import { type EditHistory, HISTORY_LIMIT, type HistoryGroup, type StepSerial } from "@document/world/core";
import { perProject } from "@ground/basics";
import { createSignal } from "solid-js";

/** Whether the changes of one turn of a chat can be taken back or brought back together, and how many there are. */
export interface TurnUndoState {
  /** "blocked" when something was changed since: then they can only be reached step by step. */
  kind: "none" | "undo" | "redo" | "blocked";
  count: number;
}

/**
 * The turn that runs in each chat; the one that began last takes the steps. What it changes once the project has been
 * closed could only be taken back in part.
 */
const openTurns = perProject(() => new Map<string, string>());
interface TurnSteps {
  /** How many changes each step holds. */
  changes: Map<StepSerial, number>;
  /** Those that the assistant has taken back itself: they are no part of what the turn has left behind. */
  takenBack: Set<StepSerial>;
}
/** The steps of each turn. They are forgotten with the history that they belong to. */
const turnsOf = new WeakMap<EditHistory, Map<string, TurnSteps>>();

export function beginTurnUndo(chat: string, turn: string): void {
  openTurns().delete(chat);
  openTurns().set(chat, turn);
}

export const endTurnUndo = (chat: string): void => void openTurns().delete(chat);

/** To be asked when a call begins: one that outlasts a stopped turn still belongs to it. */
export const runningTurn = (): string | undefined => [...openTurns().values()].at(-1);

export const isTurnOver = (turn: string): boolean => ![...openTurns().values()].includes(turn);

const [noted, setNoted] = createSignal(0);

/** So many steps more than the history keeps may one call make. */
const ROOM = 20;

/** Of a turn that outgrows the history the steps become one, before the first of them is forgotten. */
function keepWhole(history: EditHistory, { changes: steps }: TurnSteps): void {
  const done = history.velkUndoTop(HISTORY_LIMIT);
  const own = done.slice(done.findLastIndex(({ serial }) => !steps.has(serial)) + 1);
  const [first] = own;
  if (!first || own.length < HISTORY_LIMIT - ROOM || history.isTransacting) return;
  history.velkFoldInto(first.serial);
  const changes = own.reduce((sum, { serial }) => sum + steps.get(serial)!, 0);
  for (const { serial } of own) steps.delete(serial);
  steps.set(first.serial, changes);
}

/** Gives the steps that a call made to its turn. */
export function noteTurnUndo(
  history: EditHistory,
  turn: string | undefined,
  steps: readonly StepSerial[],
): void {
  if (turn === undefined || !steps.length) return;
  const turns = turnsOf.get(history) ?? new Map<string, TurnSteps>();
  turnsOf.set(history, turns);
  const own: TurnSteps = turns.get(turn) ?? { changes: new Map(), takenBack: new Set() };
  turns.set(turn, own);
  for (const step of steps) if (!own.changes.has(step)) own.changes.set(step, 1);
  keepWhole(history, own);
  setNoted((count) => count + 1);
}

/** To be told when an assistant takes a step back, or brings it back, within its turn. */
export function noteReplay(
  history: EditHistory,
  turn: string | undefined,
  step: StepSerial,
  kind: "undo" | "redo",
): void {
  const own = turn === undefined ? undefined : turnsOf.get(history)?.get(turn);
  if (kind === "redo") own?.takenBack.delete(step);
  else if (own?.changes.has(step)) own.takenBack.add(step);
  setNoted((count) => count + 1);
}

/** What can be done about a turn, with the steps that it takes. */
function readTurn(history: EditHistory, turn: string): TurnUndoState & { steps: number } {
  noted();
  const steps = turnsOf.get(history)?.get(turn);
  for (const kind of ["undo", "redo"] as const) {
    const changesOf = ({ serial }: HistoryGroup) =>
      kind === "redo" && steps?.takenBack.has(serial) ? 0 : (steps?.changes.get(serial) ?? 0);
    const all = kind === "undo" ? history.velkUndoTop(HISTORY_LIMIT) : history.velkRedoTop(HISTORY_LIMIT);
    const own = all.filter(changesOf);
    if (!own.length) continue;
    const count = own.reduce((sum, group) => sum + changesOf(group), 0);
    const isNext = all.slice(-own.length).every(changesOf);
    return { kind: isNext ? kind : "blocked", count, steps: own.length };
  }
  return { kind: "none", count: 0, steps: 0 };
}

/** Reactive. */
export function turnUndoState(history: EditHistory, turn: string): TurnUndoState {
  const { kind, count } = readTurn(history, turn);
  return { kind, count };
}

function replayTurn(history: EditHistory, turn: string, wanted: "undo" | "redo"): void {
  const { kind, steps } = readTurn(history, turn);
  if (kind !== wanted) return;
  for (let left = steps; left > 0; left--) history[wanted]();
}

export const undoTurn = (history: EditHistory, turn: string): void => replayTurn(history, turn, "undo");
export const redoTurn = (history: EditHistory, turn: string): void => replayTurn(history, turn, "redo");

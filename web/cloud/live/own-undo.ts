import type { LiveEditOp } from "@contracts/live-room";
import {
  type Change,
  goFurtherBack,
  isSameJson,
  joinChanges,
  type SharedEntity,
  takeBack,
  WITHIN_PARENT,
} from "@document/store";
import {
  type EditorWorld,
  entitySubtree,
  HISTORY_LIMIT,
  type HistoryCommand,
  type HistoryGroup,
} from "@document/world/core";
import type { OwnEdit } from "../merge/replay";
import type { InFlight, TakenBack } from "./in-flight";
import { createOthersEdits } from "./others-edits";
import type { WorldBridge } from "./world-bridge";

/** A layer as it is now, with the place and look that it had before it came `outside`. */
function moveBack(now: SharedEntity, before: SharedEntity, outside: SharedEntity): SharedEntity {
  const properties: Record<string, unknown> = { ...now.properties };
  for (const name of new Set([...Object.keys(before.properties), ...Object.keys(outside.properties)])) {
    const isChanged = !isSameJson(now.properties[name], outside.properties[name]);
    if (isChanged && name !== "ItemIndex") continue;
    if (before.properties[name] === undefined) delete properties[name];
    else properties[name] = before.properties[name];
  }
  return { parentId: before.parentId, properties };
}

const NOTHING: Change = new Map();

/** What was done in one go: a step, its undo or its redo. */
interface Turn {
  /** Of edits that have their place in the room. */
  change: Change;
  /** Others, and which entities of them belong to it. */
  pending: { edit: OwnEdit; isMeant(id: string): boolean }[];
  /** How much of others the person saw when they began. */
  seen: number;
  /** The history alone would have done something else. */
  isSettled: boolean;
}

function readTurn(turn: Turn): Change {
  const meant = ({ edit, isMeant }: Turn["pending"][number]): Change =>
    new Map([...edit.change].filter(([id]) => isMeant(id)));
  while (turn.pending[0]?.edit.isPlaced) turn.change = joinChanges(turn.change, meant(turn.pending.shift()!));
  return turn.pending.map(meant).reduce(joinChanges, turn.change);
}

interface Around {
  readonly inFlight: InFlight;
  readonly bridge: WorldBridge;
  /** Whether this copy goes with the room's. */
  isInStep(): boolean;
  /** Takes in what the person has done until now; `back` tells that they took something back. */
  takeIn(back?: TakenBack): void;
  /** Brings into the project what others did. */
  show(): void;
}

export type OwnUndo = ReturnType<typeof createOwnUndo>;

/**
 * Lets undo and redo take back the person's own work, and nothing that others have done since. The history does it as if
 * nobody else were there; where somebody is, what it did last tells what the step has to come to.
 */
export function createOwnUndo(world: EditorWorld, around: Around) {
  const { history } = world;
  const others = createOthersEdits();
  /** How much of what others did stands in the project. */
  let shown = 0;
  /** Steps may become one later: each one's commands know what it did last. */
  const turns = new WeakMap<HistoryCommand, Turn>();
  /** What the person did since the last step ended. */
  let made: OwnEdit[] = [];
  let seen = 0;
  /** Steps that have ended, and whose edits aren't known yet. */
  let ended: HistoryGroup[] = [];

  function setTurn({ entries }: HistoryGroup, turn: Omit<Turn, "change" | "seen">) {
    for (const command of entries) turns.delete(command);
    const last = entries.at(-1);
    if (last) turns.set(last, { ...turn, change: NOTHING, seen });
  }

  /** Gives the steps that have ended their edits. Several that end at once are told apart by what they are about. */
  function assign() {
    const edits = made;
    for (const step of ended) {
      const ids = ended.length > 1 ? idsOf(step) : null;
      const isMeant = (id: string) => ids === null || ids.has(id);
      setTurn(step, { pending: edits.map((edit) => ({ edit, isMeant })), isSettled: false });
    }
    if (ended.length > 0) made = [];
    ended = [];
  }

  /** What a step's commands are about; null where one doesn't say. */
  function idsOf({ entries }: HistoryGroup): ReadonlySet<string> | null {
    const ids = new Set<string>();
    for (const { eid, component } of entries) {
      if (eid === undefined) return null;
      for (const one of component === world.components.Deleted ? entitySubtree(world, eid) : [eid]) {
        const id = world.durableIds.get(one) ?? around.bridge.entities.idBefore(one);
        if (id) ids.add(id);
      }
    }
    return ids;
  }

  /** Has a step that was undone or redone take back what it did last, and that alone. */
  function settle(change: Change): LiveEditOp[] {
    const { bridge, inFlight } = around;
    const { document } = inFlight;
    const { entities: wanted, replaced } = takeBack(change, document, others.settle);
    const keep = (id: string) => {
      if (!wanted.has(id)) wanted.set(id, document.records.get(id) ?? null);
      // What lay in it stands alone now.
      if (bridge.entities.eidOf(id) === undefined)
        for (const child of document.children.get(id) ?? []) keep(child);
    };
    for (const id of bridge.touchedIds) if (id) keep(id);
    bridge.put(wanted);
    // Nobody else has it like that yet.
    bridge.compareIds(wanted.keys());
    return replaced;
  }

  /** What had outlived a group or scene by others' work goes back into it, unless somebody has moved it since. */
  function takeBackIn(ids: ReadonlySet<string | undefined>) {
    const { records, freed } = around.inFlight.document;
    const { entities } = around.bridge;
    const inside = new Map<string, SharedEntity>();
    for (const [id, { inside: before, outside }] of freed) {
      const now = records.get(id);
      const isBack = before.parentId !== null && ids.has(before.parentId) && entities.eidOf(before.parentId);
      if (!now || !isBack || now.parentId !== outside.parentId) continue;
      const isMoved = WITHIN_PARENT.some(
        (name) => !isSameJson(now.properties[name], outside.properties[name]),
      );
      if (!isMoved) inside.set(id, moveBack(now, before, outside));
    }
    if (inside.size === 0) return;
    around.bridge.put(inside);
    // The others have to hear of it.
    around.bridge.compareIds(inside.keys());
  }

  const stopSteps = history.velkOnStep((step) => {
    ended.push(step);
    // What comes next belongs to another one.
    if (ended.length === 1) queueMicrotask(() => around.isInStep() && around.takeIn());
  });
  let undoCount = 0;
  const stopBefore = history.velkOnReplaying(() => {
    ({ undoCount } = history);
    if (!around.isInStep()) return;
    around.takeIn();
    if (around.bridge.isBehind) around.show();
    made = [];
  });
  const stopAfter = history.velkOnReplayed(() => {
    if (!around.isInStep() || history.undoCount === undoCount) return;
    const isUndo = history.undoCount < undoCount;
    const [step] = isUndo ? history.velkRedoTop(1) : history.velkUndoTop(1);
    if (!step) return;
    const known = step.entries.flatMap((command) => turns.get(command) ?? []);
    const change = known.map(readTurn).reduce(joinChanges, NOTHING);
    // Also where it did nothing last: then it has nothing to take back.
    const isSettled = known.some((turn) => turn.isSettled || others.count > turn.seen);
    const changed = around.bridge.touchedIds;
    const replaced = isSettled ? settle(change) : [];
    takeBackIn(changed);
    around.takeIn({
      replaced,
      isKnown: () => known.every(({ pending }) => pending.every(({ edit }) => edit.isPlaced)),
      read: () => known.map(readTurn).reduce(joinChanges, NOTHING),
    });
    seen = shown;
    setTurn(step, { pending: made.map((edit) => ({ edit, isMeant: () => true })), isSettled });
    made = [];
  });

  return {
    /** The person has made these. */
    noteOwn(edits: readonly OwnEdit[]): void {
      if (made.length === 0) seen = shown;
      made.push(...edits);
      assign();
    },
    /** Somebody else made `after` of `before`. */
    noteOthers: others.note,
    /**
     * Somebody takes back what the person has replaced since: their own undo leads to what was there before both.
     */
    noteTakenBack(ops: readonly LiveEditOp[]): void {
      const back = ops.filter((op) => op.k === "put" && op.c && op.s && op.b);
      if (back.length === 0) return;
      for (const { entries } of history.velkUndoTop(HISTORY_LIMIT))
        for (const command of entries) {
          const turn = turns.get(command);
          if (!turn) continue;
          readTurn(turn);
          const change = goFurtherBack(turn.change, back);
          turn.isSettled ||= change !== turn.change;
          turn.change = change;
        }
    },
    /** All that others did until now stands in the project. */
    noteShown: (): void => void (shown = others.count),
    stop(): void {
      for (const stop of [stopSteps, stopBefore, stopAfter]) stop();
    },
  };
}

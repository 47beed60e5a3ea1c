import { isLayerRow, isSameJson, type SharedEntity, WITHIN_PARENT } from "@engine/store";
import { type EditorWorld, HISTORY_LIMIT, type HistoryGroup, parentOf } from "@engine/world/core";
import type { InFlight } from "./in-flight";
import { createOthersEdits } from "./others-edits";
import type { WorldBridge } from "./world-bridge";

/** What a layer is nothing without: its paints and keyframes, or the picture that a template is drawn on. */
const isPart = ({ properties: has }: SharedEntity) =>
  !isLayerRow(has) || ("MountPath" in has && !("MountScript" in has));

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

interface Around {
  readonly inFlight: InFlight;
  readonly bridge: WorldBridge;
  /** Whether this copy goes with the room's. */
  isInStep(): boolean;
  /** Takes in what the person has done until now. */
  takeIn(): void;
}

export type OwnUndo = ReturnType<typeof createOwnUndo>;

/** Lets undo and redo take back the person's own work, and nothing that others have done since. */
export function createOwnUndo(world: EditorWorld, around: Around) {
  const { history } = world;
  const others = createOthersEdits();
  /** How many edits of others had come when each step was made, and when it was last undone. */
  const madeAt = new WeakMap<HistoryGroup, number>();
  const undoneAt = new WeakMap<HistoryGroup, number>();
  /** What an undone step had made and others needed: it stayed. */
  const stayed = new WeakMap<HistoryGroup, ReadonlySet<string>>();
  /** The same for the step that is being made. */
  let begunAt: number | null = null;
  /** How many of them stood in the project, and when each entity was first changed by a step. */
  let shown = 0;
  let found = new Map<number, number>();
  const foundAt = new WeakMap<HistoryGroup, ReadonlyMap<number, number>>();

  /** Remembers which steps are older than what others do next. */
  function noteSteps() {
    const { moment } = others;
    for (const step of history.velkUndoTop(HISTORY_LIMIT).reverse()) {
      if (madeAt.has(step)) break;
      madeAt.set(step, begunAt ?? moment);
      foundAt.set(step, found);
    }
    begunAt = history.isTransacting ? (begunAt ?? moment) : null;
    if (!history.isTransacting) found = new Map();
  }

  /**
   * An undo or redo took back what somebody else has done since: that stays. Answers what was gone and is back.
   */
  function bringBackOthers(sinceOf: (id: string) => number, undone?: HistoryGroup): Set<string> {
    const { entities, touchedIds } = around.bridge;
    const { records, children } = around.inFlight.document;
    const wanted = new Map<string, SharedEntity>();
    const partsOf = (id: string) =>
      [...(children.get(id) ?? [])].filter((part) => isPart(records.get(part)!));
    /** Whether others have worked on it or on what belongs to it. */
    const isTheirs = (id: string): boolean =>
      others.has(id, records.get(id)!, sinceOf(id)) || partsOf(id).some(isTheirs);
    const back = new Set<string>();
    const changedHere: string[] = [];
    const bringBack = (id: string) => {
      const entity = records.get(id);
      if (!entity || wanted.has(id)) return;
      const here = entities.eidOf(id);
      // A part may have stayed without its layer.
      if (here !== undefined && (!isPart(entity) || parentOf(world, here) !== null)) return;
      wanted.set(id, entity);
      back.add(id);
      // A layer is nothing without its parts, nor these without their layer.
      for (const part of partsOf(id)) bringBack(part);
      if (isPart(entity) && entity.parentId !== null) bringBack(entity.parentId);
    };
    for (const id of touchedIds) {
      const before = id && records.get(id);
      if (!before) continue;
      const after = entities.read(id);
      if (after) {
        const kept = others.keep(id, before, after, sinceOf(id));
        const at = undone && foundAt.get(undone)?.get(entities.eidOf(id)!);
        const settled = at === undefined ? kept : others.settle(id, before, kept, at);
        if (settled !== after) wanted.set(id, settled);
        if (settled !== kept) changedHere.push(id);
      } else if (isTheirs(id)) bringBack(id);
    }
    if (wanted.size > 0) around.bridge.put(wanted);
    // Nobody else has these values yet.
    around.bridge.compareIds(changedHere);
    return back;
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

  let undoCount = 0;
  const stopBefore = history.velkOnReplaying(() => {
    ({ undoCount } = history);
    noteSteps();
    if (around.isInStep()) around.takeIn();
  });
  const stopAfter = history.velkOnReplayed(() => {
    const isUndo = history.undoCount < undoCount;
    const [step] = isUndo ? history.velkRedoTop(1) : history.velkUndoTop(1);
    const made = (step && madeAt.get(step)) ?? 0;
    const undone = (step && undoneAt.get(step)) ?? 0;
    const isStillThere = (id: string) => step !== undefined && stayed.get(step)?.has(id);
    if (step && isUndo) undoneAt.set(step, others.moment);
    if (!around.isInStep()) return;
    const changed = around.bridge.touchedIds;
    const back = bringBackOthers(
      (id) => (isUndo || isStillThere(id) ? made : undone),
      isUndo ? step : undefined,
    );
    if (step && isUndo) stayed.set(step, back);
    takeBackIn(changed);
  });

  return {
    noteSteps,
    /** Somebody else made `after` of `before`. */
    noteOthers: others.note,
    /** All that others did until now stands in the project. */
    noteShown: (): void => void (shown = others.moment),
    /** The person has changed an entity. */
    noteEdit(eid: number): void {
      if (!found.has(eid)) found.set(eid, shown);
    },
    stop(): void {
      stopBefore();
      stopAfter();
    },
  };
}

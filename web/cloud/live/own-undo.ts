import type { SharedEntity } from "@engine/store";
import { type EditorWorld, HISTORY_LIMIT, type HistoryGroup, parentOf } from "@engine/world/core";
import type { InFlight } from "./in-flight";
import { createOthersEdits } from "./others-edits";
import type { WorldBridge } from "./world-bridge";

const isLayer = ({ properties: has }: SharedEntity) =>
  "Geometry" in has || "Group" in has || "AdjustmentLayer" in has;

/** What a layer is nothing without: its paints and keyframes, or the picture that a template is drawn on. */
const isPart = (entity: SharedEntity) =>
  !isLayer(entity) || ("MountPath" in entity.properties && !("MountScript" in entity.properties));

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
  /** The same for the step that is being made. */
  let begunAt: number | null = null;

  /** Remembers which steps are older than what others do next. */
  function noteSteps() {
    const { moment } = others;
    for (const step of history.velkUndoTop(HISTORY_LIMIT).reverse()) {
      if (madeAt.has(step)) break;
      madeAt.set(step, begunAt ?? moment);
    }
    begunAt = history.isTransacting ? (begunAt ?? moment) : null;
  }

  /** An undo or redo took back what somebody else has done since: that stays. */
  function bringBackOthers(since: number) {
    const { entities, touchedIds } = around.bridge;
    const { records, children } = around.inFlight.document;
    const wanted = new Map<string, SharedEntity>();
    const partsOf = (id: string) =>
      [...(children.get(id) ?? [])].filter((part) => isPart(records.get(part)!));
    /** Whether others have worked on it or on what belongs to it. */
    const isTheirs = (id: string): boolean =>
      others.has(id, records.get(id)!, since) || partsOf(id).some(isTheirs);
    const bringBack = (id: string) => {
      const entity = records.get(id);
      if (!entity || wanted.has(id)) return;
      const here = entities.eidOf(id);
      // A part may have stayed without its layer.
      if (here !== undefined && (!isPart(entity) || parentOf(world, here) !== null)) return;
      wanted.set(id, entity);
      // A layer is nothing without its parts, nor these without their layer.
      for (const part of partsOf(id)) bringBack(part);
      if (isPart(entity) && entity.parentId !== null) bringBack(entity.parentId);
    };
    for (const id of touchedIds) {
      const before = id && records.get(id);
      if (!before) continue;
      const after = entities.read(id);
      if (after) {
        const kept = others.keep(id, before, after, since);
        if (kept !== after) wanted.set(id, kept);
      } else if (isTheirs(id)) bringBack(id);
    }
    if (wanted.size > 0) around.bridge.put(wanted);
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
    const since = (step && (isUndo ? madeAt : undoneAt).get(step)) ?? 0;
    if (step && isUndo) undoneAt.set(step, others.moment);
    if (around.isInStep()) bringBackOthers(since);
  });

  return {
    noteSteps,
    /** Somebody else made `after` of `before`. */
    noteOthers: others.note,
    stop(): void {
      stopBefore();
      stopAfter();
    },
  };
}

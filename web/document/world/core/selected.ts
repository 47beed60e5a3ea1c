import { attachComponent, detachEverywhere, entityExists, queryEntities } from "./entities";
import { notifySelectionChanged } from "./parenting";
import { anyOf, noneOf } from "./store";
import type { EditorWorld } from "./world";

export function selectedLayers(world: EditorWorld): readonly number[] {
  const { Selected, Geometry, Group, Deleted } = world.components;
  return queryEntities(world, [Selected, anyOf(Geometry, Group), noneOf(Deleted)]);
}

/** Selects these and nothing else. Never recorded. */
export function selectEntitiesOnly(world: EditorWorld, eids: Iterable<number>): void {
  const { Selected } = world.components;
  detachEverywhere(world, Selected, false);
  for (const eid of eids) attachComponent(world, eid, Selected, false);
  notifySelectionChanged(world);
}

/** Where commands work on what the person didn't select. */
const besideSelection = new WeakSet<EditorWorld>();

/** Whether such commands run just now. */
export const isSelectionLeftOut = (world: EditorWorld): boolean => besideSelection.has(world);

/** Runs commands that select for themselves: what they choose is no part of their undo steps. */
export function leaveSelectionOut<T>(world: EditorWorld, work: () => T): T {
  if (besideSelection.has(world)) return work();
  besideSelection.add(world);
  try {
    return work();
  } finally {
    besideSelection.delete(world);
  }
}

/**
 * Selects what came of an open undo step, as part of it: undo selects again what was selected before, redo selects
 * this.
 */
export function selectInStep(world: EditorWorld, eids: Iterable<number>): void {
  if (isSelectionLeftOut(world)) {
    selectEntitiesOnly(world, eids);
    return;
  }
  const before = [...queryEntities(world, [world.components.Selected])];
  const after = [...eids];
  // Somebody else may have deleted some since.
  const select = (wanted: number[]) =>
    selectEntitiesOnly(
      world,
      wanted.filter((eid) => entityExists(world, eid)),
    );
  world.history.push({
    label: "Selection",
    execute: () => select(after),
    reverse: () => select(before),
  });
}

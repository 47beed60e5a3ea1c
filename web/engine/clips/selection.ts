/*
 * Replaces the whole selection by moving the Selected component, and notifies once, when the new
 * set is complete.
 */
import {
  attachComponent,
  detachEverywhere,
  type EditorWorld,
  notifySelectionChanged,
} from "@engine/world/core";

/** Selects these and nothing else. Never recorded. */
export function selectEntities(world: EditorWorld, eids: Iterable<number>): void {
  const { Selected } = world.components;
  // With no eids given, this leaves nothing selected.
  detachEverywhere(world, Selected, false);
  for (const eid of eids) attachComponent(world, eid, Selected, false);
  notifySelectionChanged(world);
}

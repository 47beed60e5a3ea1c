/*
 * Moves the selection one level down. It gathers the children of the selected layers first,
 * without deleted, hidden or culled ones, and only then swaps the selection, with a single notice
 * at the end.
 */
import {
  attachComponent,
  ChildOf,
  detachEverywhere,
  type EditorWorld,
  hasComponent,
  isLayer,
  noneOf,
  notifySelectionChanged,
  queryEntities,
} from "@document/world/core";
import { templates } from "@document/world/templates";

/** Selects the layers within the selected ones. A sequence counts as its clips. */
export function selectChildLayers(world: EditorWorld): void {
  const { Selected, Deleted, Hidden, Culled, Sequential } = world.components;
  const taken: number[] = [];
  const collect = (parent: number) => {
    for (const child of queryEntities(world, [noneOf(Deleted, Hidden, Culled), ChildOf(parent)])) {
      const sequence = hasComponent(world, child, Sequential);
      // A sequence is never taken itself: the search goes on inside it, however deep they are
      // nested.
      if (sequence) collect(child);
      else if (isLayer(world, child) && templates.getTemplateDrawingSurface(world, parent) !== child)
        taken.push(child);
    }
  };
  for (const eid of queryEntities(world, [Selected])) if (isLayer(world, eid)) collect(eid);
  // Without children the old selection stays.
  if (taken.length === 0) return;
  detachEverywhere(world, Selected, false);
  for (const eid of taken) attachComponent(world, eid, Selected, false);
  notifySelectionChanged(world);
}

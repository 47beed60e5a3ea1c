/*
 * Lists the selected entities that have Geometry or Group, leaving out those marked Deleted.
 */
import { queryEntities } from "./entities";
import { anyOf, noneOf } from "./store";
import type { EditorWorld } from "./world";

export function selectedLayers(world: EditorWorld): readonly number[] {
  const { Selected, Geometry, Group, Deleted } = world.components;
  return queryEntities(world, [Selected, anyOf(Geometry, Group), noneOf(Deleted)]);
}

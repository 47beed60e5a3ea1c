import { type EditorWorld, noneOf, queryEntities } from "@document/world/core";

/** A name made from a word ("Path", "Scene") that no other item has: "Path", "Path 2", "Path 3" and so on. */
export function uniqueLayerName(world: EditorWorld, base: string): string {
  const { Name, Deleted } = world.components;
  const taken = new Set(queryEntities(world, [Name, noneOf(Deleted)]).map((eid) => Name[eid]));
  let name = base;
  for (let number = 2; taken.has(name); number++) name = `${base} ${number}`;
  return name;
}

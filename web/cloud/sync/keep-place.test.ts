/*
 * Checks that a place noted from one world is found again in a second world of the same project.
 * Layers are matched by durable id, since their entity numbers follow the order in which the rows
 * are created.
 */
import { queryEntities, selectEntitiesOnly, selectOnly } from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { instantiateEntityRows } from "@document/world/rows";
import { expect, it } from "vitest";
import { keepPlace, returnToPlace } from "./keep-place";

function openAnew(...names: string[]) {
  const world = createTestWorld("project");
  const rows = names.map((Name, at) => ({ id: `${at + 1}`, eid: at + 1, Geometry: 0, Scene: {}, Name }));
  const created = instantiateEntityRows(world, rows);
  const eids = Object.fromEntries(names.map((name, at) => [name, created.get(at + 1)!]));
  // The name serves as durable id, so "intro" is the same layer in both worlds though it comes
  // first in one and third in the other.
  for (const [name, eid] of Object.entries(eids)) world.durableIds.set(eid, name);
  return { world, eids };
}

it("finds the person's scene, moment and selection again, though layers have other numbers", () => {
  const before = openAnew("intro", "title", "gone");
  before.world.selection.scene = before.eids.title!;
  before.world.components.Computed.localTime[before.eids.title!] = 42;
  selectEntitiesOnly(before.world, [before.eids.title!, before.eids.gone!]);
  keepPlace(before.world);

  // "gone" has no counterpart here and must drop out of the selection.
  const { world, eids } = openAnew("new", "title", "intro");
  selectOnly(world, eids.new!);
  returnToPlace(world);
  expect(world.selection.scene).toBe(eids.title);
  expect(world.components.Computed.localTime[eids.title!]).toBe(42);
  expect(queryEntities(world, [world.components.Selected])).toEqual([eids.title]);
});

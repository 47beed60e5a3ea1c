/*
 * Checks how changes made elsewhere to the same document mix with the undo history of the person
 * at work. A test builds layers in a fresh world, plays the other side by editing a copy of the
 * world's rows, and has the difference applied. It then steps through undo or redo and compares
 * parents, positions and ids. The order matters: steps taken before the foreign change and after
 * it are replayed against a document that has changed in between.
 */
import { expect, test } from "vitest";
import {
  appendChild,
  attachComponent,
  createEntity,
  deleteEntity,
  type EditorWorld,
  isLive,
  noneOf,
  parentOf,
  queryEntities,
  setComponent,
} from "../core";
import { createTestWorld } from "../core/testing";
import { type EntityRow, serializeEntityRow, takeOverRows } from ".";

/**
 * Deleted entities can still exist for the undo history, so they are filtered out here.
 */
const rowsOf = (world: EditorWorld): EntityRow[] =>
  queryEntities(world, [noneOf(world.components.Deleted)]).map((eid) => serializeEntityRow(world, eid));

function addLayer(world: EditorWorld, name: string, parent?: number): number {
  const { Geometry, Name, Position } = world.components;
  // One transaction makes the whole layer a single step, so one undo removes it.
  return world.history.transaction(name, () => {
    const eid = createEntity(world);
    setComponent(world, eid, Geometry, 0);
    setComponent(world, eid, Name, name);
    setComponent(world, eid, Position, { x: 0, y: 0 });
    if (parent !== undefined) appendChild(world, eid, parent);
    return eid;
  });
}

/** What somebody else makes of the same project, under numbers of their own. */
function takeOver(world: EditorWorld, change: (rows: EntityRow[]) => void): number[] {
  const before = rowsOf(world);
  // A deep copy, since `change` edits rows in place and `before` must keep the old values to
  // compare against.
  const after = structuredClone(before);
  change(after);
  return takeOverRows(world, before, after);
}

test("an undo takes back the person's own change, and nothing that came from elsewhere", () => {
  const world = createTestWorld();
  const { Position, Name } = world.components;
  const layer = addLayer(world, "Box");
  setComponent(world, layer, Position, { x: 50 });
  const steps = world.history.undoCount;
  // The new Position replaces the old object, so it repeats x: a field missing here would count as
  // removed.
  takeOver(world, ([box]) => Object.assign(box!, { Position: { x: 50, y: 7 }, Name: "Crate" }));
  expect([Position.x[layer], Position.y[layer], Name[layer], world.history.undoCount]).toEqual([
    50,
    7,
    "Crate",
    steps,
  ]);
  // Only x returns to 0, because the step recorded x alone; the foreign y of 7 stays.
  world.history.undo();
  expect([Position.x[layer], Position.y[layer], Name[layer]]).toEqual([0, 7, "Crate"]);
  world.history.redo();
  expect([Position.x[layer], Position.y[layer]]).toEqual([50, 7]);
});

test("a layer that somebody else put into a group stays when the group is undone", () => {
  const world = createTestWorld();
  const { Group, Position } = world.components;
  const scene = addLayer(world, "Scene");
  world.history.transaction("Group", () => {
    const group = createEntity(world);
    attachComponent(world, group, Group);
    setComponent(world, group, Position, { x: 100, y: 0 });
    appendChild(world, group, scene);
  });
  const id = "x".repeat(21);
  takeOver(world, (rows) => {
    const group = rows.find((row) => "Group" in row)!;
    rows.push({
      id: "99",
      eid: 99,
      velkEntityId: id,
      Geometry: 0,
      Position: { x: 5, y: 0 },
      ChildOf: group.eid,
    });
  });
  // The row's number 99 belongs to the other side, so the layer is looked up by its durable id.
  const [added] = [...world.durableIds].find(([, one]) => one === id)!;
  world.history.undo();
  // The group's offset is added when the layer moves up to the scene: 5 + 100 = 105.
  expect([isLive(world, added), parentOf(world, added), Position.x[added]]).toEqual([true, scene, 105]);
});

test("a layer that somebody else changed is back in its place when its group is undone", () => {
  const world = createTestWorld();
  const { Group, Position } = world.components;
  const layer = addLayer(world, "Box");
  takeOver(world, (rows) => void (rows[0]!.Position = { x: 5, y: 0 }));
  world.history.transaction("Group", () => {
    const group = createEntity(world);
    attachComponent(world, group, Group);
    setComponent(world, group, Position, { x: 100, y: 0 });
    appendChild(world, layer, group);
    // 5 - 100 = -95 keeps the layer in the same spot inside the group.
    setComponent(world, layer, Position, { x: -95 });
  });
  world.history.undo();
  expect([parentOf(world, layer), Position.x[layer]]).toEqual([null, 5]);
});

test("a layer that was deleted here comes back as the same one, also when its making was undone", () => {
  const world = createTestWorld();
  const layer = addLayer(world, "Box");
  const [row] = rowsOf(world);
  deleteEntity(world, layer);
  // The durable id matches the deleted entity, which is revived under its old number.
  expect(takeOver(world, (rows) => rows.push({ ...row!, Name: "Kept" }))).toEqual([layer]);
  expect([isLive(world, layer), world.components.Name[layer]]).toEqual([true, "Kept"]);
  // Two undos cover the deletion and the creation.
  world.history.undo();
  world.history.undo();
  expect(rowsOf(world)).toEqual([]);
  takeOver(world, (rows) => rows.push(row!));
  // Redoing the creation must not add a second layer beside the one already brought back.
  world.history.redo();
  expect(rowsOf(world).map(({ velkEntityId }) => velkEntityId)).toEqual([row!.velkEntityId]);
});

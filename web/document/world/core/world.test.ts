/*
 * Runs edits through the undo history and compares component values and query results after each
 * undo and redo. Each test builds its own world, so ids count up from 1 and can stand in the
 * expectations as plain numbers. Where a test clears the history after its set-up, undo can reach
 * only the step that is being tested.
 */
import { describe, expect, test } from "vitest";
import {
  appendChild,
  attachComponent,
  ChildOf,
  createEntity,
  deleteEntity,
  detachEverywhere,
  GeometryKind,
  hasComponent,
  noneOf,
  PaintKind,
  queryEntities,
  setComponent,
} from ".";
import { createTestWorld } from "./testing";

describe("the world and its history", () => {
  test("gives a created entity its id and defaults back with a redo", () => {
    const world = createTestWorld();
    expect([createEntity(world), createEntity(world)]).toEqual([1, 2]);
    world.history.undo();
    expect(queryEntities(world, [])).toEqual([1]);
    world.history.redo();
    expect(queryEntities(world, [])).toEqual([1, 2]);
    // The id alone would not show that the derived values came back too, so the width of entity 2
    // is read as well.
    expect(world.components.Computed.width[2]).toBe(300);
  });

  test("takes back a transaction as one step", () => {
    const world = createTestWorld();
    const { Computed, Position } = world.components;
    const eid = createEntity(world);
    // Without this, the creation of the entity would stand in the labels beside "Move".
    world.history.clear();
    world.history.transaction("Move", () => {
      setComponent(world, eid, Position, { x: 10, y: 20 });
      // Leaves out y, which keeps the 20 from the call before; the redo must therefore end at [30,
      // 20].
      setComponent(world, eid, Position, { x: 30 });
    });
    expect(world.history.undoLabels).toEqual(["Move"]);
    world.history.undo();
    // The component was first set inside the transaction, so undo removes it instead of restoring
    // an older value.
    expect(hasComponent(world, eid, Position)).toBe(false);
    expect(Computed.positionX[eid]).toBe(0);
    world.history.redo();
    expect([Position.x[eid], Position.y[eid]]).toEqual([30, 20]);
  });

  test("deletes a group with everything in it, and brings it all back", () => {
    const world = createTestWorld();
    const { Group, Geometry, Deleted, Cache } = world.components;
    const [outer, inner, shape] = [createEntity(world), createEntity(world), createEntity(world)];
    attachComponent(world, outer, Group);
    attachComponent(world, inner, Group);
    setComponent(world, shape, Geometry, GeometryKind.RECT);
    appendChild(world, inner, outer);
    appendChild(world, shape, inner);
    world.history.clear();
    deleteEntity(world, outer);
    expect(queryEntities(world, [Geometry, noneOf(Deleted)])).toEqual([]);
    expect(queryEntities(world, [Group, noneOf(Deleted)])).toEqual([]);
    world.history.undo();
    expect(queryEntities(world, [noneOf(Deleted)])).toEqual([1, 2, 3]);
    // The cached child lists must agree with the parents again: 1 holds 2, and 2 holds 3.
    expect([Cache.children[outer], Cache.children[inner]]).toEqual([[2], [3]]);
    expect(queryEntities(world, [ChildOf(inner)])).toEqual([3]);
  });

  test("leaves older steps alone while a transaction is open", () => {
    const world = createTestWorld();
    const eid = createEntity(world);
    world.history.startTransaction("Drag");
    setComponent(world, eid, world.components.Name, "Moving");
    world.history.undo();
    // The one step is the creation of the entity; the open drag isn't counted.
    expect(world.history.undoCount).toBe(1);
    expect(world.components.Name[eid]).toBe("Moving");
  });

  test("does not end what can be redone when an audio clip is selected", () => {
    const world = createTestWorld();
    const { Audio, Hidden, Paint, Selected } = world.components;
    const [frame, clip] = [createEntity(world), createEntity(world)];
    attachComponent(world, clip, Audio);
    appendChild(world, clip, frame);
    const waveform = createEntity(world);
    setComponent(world, waveform, Paint, PaintKind.WAVEFORM);
    attachComponent(world, waveform, Hidden);
    appendChild(world, waveform, clip);
    // Made only to be undone, which leaves a step to redo.
    createEntity(world);
    world.history.undo();
    // Selecting also uncovers the clip's waveform, and that change must stay unrecorded like the
    // selection itself, or the redo would be lost.
    attachComponent(world, clip, Selected, false);
    expect(hasComponent(world, waveform, Hidden)).toBe(false);
    expect(world.history.canRedo).toBe(true);
    detachEverywhere(world, Selected, false);
    expect(hasComponent(world, waveform, Hidden)).toBe(true);
  });
});

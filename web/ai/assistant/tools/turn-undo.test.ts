import { createEntity, setComponent } from "@engine/world/core";
import { createTestWorld } from "@engine/world/core/testing";
import { expect, test } from "vitest";
import {
  beginTurnUndo,
  endTurnUndo,
  noteTurnUndo,
  redoTurn,
  runningTurn,
  turnUndoState,
  undoTurn,
} from "./turn-undo";

test("the steps of a turn are taken back together until something else was changed", () => {
  const world = createTestWorld();
  const eid = createEntity(world);
  const rename = (name: string) => {
    setComponent(world, eid, world.components.Name, name);
    return [world.history.newestSerial];
  };
  beginTurnUndo("chat", "turn");
  noteTurnUndo(world.history, runningTurn(), rename("one"));
  const late = runningTurn();
  endTurnUndo("chat");
  // The person stopped the turn while this was being done.
  noteTurnUndo(world.history, late, rename("two"));
  expect(turnUndoState(world.history, "turn")).toEqual({ kind: "undo", count: 2 });
  undoTurn(world.history, "turn");
  expect(turnUndoState(world.history, "turn")).toEqual({ kind: "redo", count: 2 });
  expect(world.components.Name[eid]).toBeUndefined();
  redoTurn(world.history, "turn");
  expect(world.components.Name[eid]).toBe("two");
  noteTurnUndo(world.history, runningTurn(), rename("mine"));
  expect(turnUndoState(world.history, "turn")).toEqual({ kind: "blocked", count: 2 });
  undoTurn(world.history, "turn");
  expect(world.components.Name[eid]).toBe("mine");
  expect(turnUndoState(world.history, "other")).toEqual({ kind: "none", count: 0 });
});

test("a turn of more steps than the history keeps is taken back as a whole", () => {
  const world = createTestWorld();
  const eid = createEntity(world);
  const { Name } = world.components;
  setComponent(world, eid, Name, "before");
  beginTurnUndo("chat", "long");
  for (let at = 1; at <= 250; at++) {
    setComponent(world, eid, Name, `${at}`);
    noteTurnUndo(world.history, runningTurn(), [world.history.newestSerial]);
  }
  endTurnUndo("chat");
  expect(turnUndoState(world.history, "long")).toEqual({ kind: "undo", count: 250 });
  undoTurn(world.history, "long");
  expect(Name[eid]).toBe("before");
  redoTurn(world.history, "long");
  expect(Name[eid]).toBe("250");
});

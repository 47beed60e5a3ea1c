/*
 * Checks how the steps of an assistant's turn are undone and redone as one. Each test begins a
 * turn, makes changes and notes their serials under the running turn, then compares turnUndoState
 * and the entity's name.
 */
import { createEntity, setComponent } from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { expect, test } from "vitest";
import {
  beginTurnUndo,
  endTurnUndo,
  noteReplay,
  noteTurnUndo,
  redoTurn,
  runningTurn,
  turnUndoState,
  undoTurn,
} from "./turn-undo";

test("the steps of a turn are taken back together until something else was changed", () => {
  const world = createTestWorld();
  const eid = createEntity(world);
  // Each rename is one step; its serial is returned in the list that noteTurnUndo takes.
  const rename = (name: string) => {
    setComponent(world, eid, world.components.Name, name);
    return [world.history.newestSerial];
  };
  beginTurnUndo("chat", "turn");
  noteTurnUndo(world.history, runningTurn(), rename("one"));
  // Read before the turn ends, as a call does when it begins. Afterwards runningTurn gives
  // undefined, and "two" would belong to no turn.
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
  // No turn runs now, so this step isn't noted. It lies above the turn's two steps and blocks
  // them, and the undoTurn below changes nothing.
  noteTurnUndo(world.history, runningTurn(), rename("mine"));
  expect(turnUndoState(world.history, "turn")).toEqual({ kind: "blocked", count: 2 });
  undoTurn(world.history, "turn");
  expect(world.components.Name[eid]).toBe("mine");
  expect(turnUndoState(world.history, "other")).toEqual({ kind: "none", count: 0 });
});

test("what an assistant has taken back itself is no part of its turn", () => {
  const world = createTestWorld();
  const { history } = world;
  const eid = createEntity(world);
  const { Name } = world.components;
  beginTurnUndo("chat", "turn");
  for (const name of ["kept", "tried"]) {
    setComponent(world, eid, Name, name);
    noteTurnUndo(history, runningTurn(), [history.newestSerial]);
  }
  const tried = history.newestSerial;
  // The history moves first, then the replay is noted for the same serial.
  const replay = (kind: "undo" | "redo") => {
    history[kind]();
    noteReplay(history, runningTurn(), tried, kind);
  };
  replay("undo");
  undoTurn(history, "turn");
  // Both steps can be redone by now, but "tried" was taken back by the assistant and counts 0.
  // Only "kept" is left, so redoTurn stops there.
  expect(turnUndoState(history, "turn")).toEqual({ kind: "redo", count: 1 });
  redoTurn(history, "turn");
  expect(Name[eid]).toBe("kept");
  // Bringing "tried" back makes it part of the turn again, hence the count of 2.
  replay("redo");
  endTurnUndo("chat");
  expect(turnUndoState(history, "turn")).toEqual({ kind: "undo", count: 2 });
});

test("a turn of more steps than the history keeps is taken back as a whole", () => {
  const world = createTestWorld();
  const eid = createEntity(world);
  const { Name } = world.components;
  setComponent(world, eid, Name, "before");
  beginTurnUndo("chat", "long");
  // On the way the turn's older steps are folded into one before the history forgets them. The
  // folded step carries the sum of their changes, so the count still comes to 250 and one undoTurn
  // reaches "before".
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

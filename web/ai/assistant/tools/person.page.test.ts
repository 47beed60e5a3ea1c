/*
 * Checks that tool calls give way to the person: while a transaction of theirs is open, calls stay
 * pending and add no undo step, and they run once it closes. Every test works on the canvas and
 * world that are rebuilt before it, and most compare `undoCount` before and after. Calls are
 * started without awaiting them, so that the person's action can go on meanwhile.
 */
import { type CanvasTest, createCanvasTest } from "@canvas/testing";
import { beginTextEdit, endTextEdit } from "@canvas/tools/text";
import { setTeamReadOnly } from "@cloud/live/state";
import { type EditorWorld, refreshInteractive } from "@document/world/core";
import { loadFontWithTimeout } from "@picture/text";
import { addText } from "@picture/text/testing";
import { afterEach, beforeEach, expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { beginTurnUndo, endTurnUndo, velkAiCallTool } from ".";

let canvas: CanvasTest;
let world: EditorWorld;

beforeEach(async () => {
  canvas = await createCanvasTest();
  world = canvas.world;
  await loadFontWithTimeout(world, "Inter", "400", false);
});
afterEach(() => {
  endTextEdit(world);
  canvas.dispose();
});

/**
 * Starts all calls at once. The frames are 100 high and 200 apart, far to the right of the texts
 * at 50, 50.
 */
const callMany = (count: number) =>
  Promise.all(
    Array.from({ length: count }, (_, at) =>
      velkAiCallTool(world, "create_frame", { width: 100, height: 100, x: 2000, y: at * 200 }),
    ),
  );

test("calls wait until the person has typed their text", async () => {
  const text = addText(world, "Hi", { x: 50, y: 50 });
  const before = world.history.undoCount;
  world.history.startTransaction("Edit text");
  beginTextEdit(world, text, false, "end");
  canvas.frame();
  const calls = callMany(10);
  await userEvent.keyboard(" there");
  expect(world.history.undoCount).toBe(before);
  await userEvent.keyboard(" you{Escape}");
  expect((await calls).filter(({ isError }) => isError)).toEqual([]);
  expect(world.components.Chars[text]).toBe("Hi there you");
  // One step for the typed text and ten for the frames.
  expect(world.history.undoCount).toBe(before + 11);
  // Undoing ten steps takes back just the frames, which shows that the text was committed beneath
  // them.
  for (let left = 10; left > 0; left--) world.history.undo();
  expect(world.components.Chars[text]).toBe("Hi there you");
});

test("a call that waits is dropped when the person stops the answer", async () => {
  beginTurnUndo("chat", "turn");
  const before = world.history.undoCount;
  world.history.startTransaction("Drag");
  const waiting = velkAiCallTool(world, "create_frame", { width: 100, height: 100 }, "velk-chat");
  // The turn has to end while the transaction is still open; after the commit the call could
  // already have run.
  endTurnUndo("chat");
  world.history.commitTransaction();
  expect(await waiting).toMatchObject({
    isError: true,
    content: [{ text: expect.stringContaining("stopped") }],
  });
  expect(world.history.undoCount).toBe(before);
});

test("calls wait until the person has let go of what they drag", async () => {
  const text = addText(world, "Drag me", { x: 50, y: 50 });
  refreshInteractive(world);
  canvas.frame();
  const { Position } = world.components;
  canvas.pointer("pointerdown", 60, 60);
  canvas.frame();
  canvas.pointer("pointermove", 90, 60);
  canvas.frame();
  const before = world.history.undoCount;
  const calls = callMany(10);
  // Gives the calls a frame in which they could wrongly run during the drag.
  await new Promise(requestAnimationFrame);
  canvas.pointer("pointermove", 160, 60);
  canvas.frame();
  expect(world.history.undoCount).toBe(before);
  canvas.pointer("pointerup", 160, 60);
  canvas.frame();
  expect((await calls).filter(({ isError }) => isError)).toEqual([]);
  // The pointer went from 60 to 160, so the text moves from 50 to 150.
  expect(Position.x[text]).toBe(150);
  expect(world.history.undoCount).toBe(before + 11);
});

test("what a teammate edits can only be looked at", async () => {
  setTeamReadOnly({ kind: "viewer" });
  try {
    const [{ isError, content }] = await callMany(1);
    expect([isError, content]).toEqual([true, [{ type: "text", text: expect.stringContaining("teammate") }]]);
    expect((await velkAiCallTool(world, "get_project")).isError).toBeUndefined();
  } finally {
    // This state isn't tied to a world, so a new canvas wouldn't reset it for later tests.
    setTeamReadOnly(null);
  }
  expect(world.history.undoCount).toBe(0);
});

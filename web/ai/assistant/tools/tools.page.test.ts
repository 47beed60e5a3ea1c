/*
 * Runs the assistant's tools against a real stage and reads the results from the world and its
 * history. It covers the steps that calls leave for undo, and calls that arrive over a link with a
 * project named.
 */
import { createStage } from "@engine/render/offline/testing";
import type { EditorWorld } from "@engine/world/core";
import { expect, test } from "vitest";
import { velkAiCallTool, velkAiDescribe, velkAiLinkCall } from ".";

/**
 * Throws what a tool refuses, so a test fails with the tool's own message.
 */
async function call(world: EditorWorld, name: string, args: Record<string, unknown> = {}) {
  const { content, isError } = await velkAiCallTool(world, name, args);
  const [first] = content;
  const text = first.type === "text" ? first.text : "";
  if (isError) throw new Error(text);
  return JSON.parse(text);
}

test("a frame and a text are one step each, and undo takes the text back", async () => {
  const { world } = await createStage();
  const { frame_id } = await call(world, "create_frame", { width: 640, height: 360, background: "#123456" });
  const { layer_id } = await call(world, "add_text", { parent_id: frame_id, text: "Hello" });
  // One step for each of the two calls, so a single undo removes the text and leaves the frame.
  expect(world.history.undoCount).toBe(2);
  expect(world.components.Chars[layer_id]).toBe("Hello");
  await call(world, "undo");
  const { scenes } = await call(world, "get_project");
  expect(scenes).toMatchObject([{ eid: frame_id, width: 640, height: 360 }]);
  expect(world.history.undoCount).toBe(1);
});

test("a call for another project does nothing", async () => {
  const { world } = await createStage();
  const params = { name: "create_frame", arguments: { width: 10, height: 10 }, project: "other" };
  const answer = await velkAiLinkCall(world, "call_tool", params);
  // The refusal comes back as an answer, not as a thrown error, and leaves no step behind.
  expect(answer).toMatchObject({ isError: true });
  expect(world.history.undoCount).toBe(0);
  expect(await velkAiLinkCall(world, "ping", {})).toBeNull();
  expect(velkAiDescribe().tools.length).toBeGreaterThan(3);
});

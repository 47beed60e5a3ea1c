import { addBox, type CanvasTest, createCanvasTest } from "@engine/canvas/testing";
import { setComponent } from "@engine/world/core";
import "@ui/theme/theme.css";
import { afterEach, beforeEach, expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { velkAiCallTool } from "../../tools";
import { openChat } from "../host/chat-host";
import { missingAgent, readyAgent, ScriptedHost, showChatPanel } from "../testing";

const host = new ScriptedHost();
let stage: CanvasTest;
let panel: ReturnType<typeof showChatPanel>;

beforeEach(async () => {
  host.answers = {};
  host.harnesses = [readyAgent, missingAgent];
  host.chats.clear();
  host.sent.length = 0;
  stage = await createCanvasTest(400, 300);
  panel = showChatPanel(stage.world);
});
afterEach(async () => {
  panel.dispose();
  stage.dispose();
  await openChat(null);
});

const field = page.getByLabelText("Message your AI");
const has = (text: string | RegExp) => expect.element(page.getByText(text).first()).toBeVisible();
const send = async (text: string) => {
  await expect.element(field).toBeEnabled();
  await field.fill(text);
  await userEvent.keyboard("{Enter}");
};

test("a message, the steps, the answer, and all of it taken back with one press", async () => {
  const { world } = stage;
  const box = addBox(world, [100, 100, 200, 100]);
  world.history.clear();
  await send("make it wide");
  await has("Thinking");
  expect(host.sent).toMatchObject([{ text: "make it wide", harness: "claude", model: "opus" }]);

  const tool = { id: "a", kind: "tool", name: "mcp__velk__update_layer", title: "Update layer" } as const;
  host.start("chat-1", { ...tool, status: "running" });
  await has("Update layer");
  await velkAiCallTool(world, "update_layer", { layer_id: box, width: 300 }, "velk-chat");
  host.complete("chat-1", { ...tool, status: "done" });
  host.complete("chat-1", { id: "b", kind: "assistant", text: `Done, see id ${box}` });
  host.finish("chat-1");
  await has("Worked | 1 step");
  await page.getByText("Undo 1 change").click();
  expect(world.components.Size.width[box]).toBe(200);
  await has("Undone |");
  await page.getByText("Redo 1 change").click();
  expect(world.components.Size.width[box]).toBe(300);
  setComponent(world, box, world.components.Name, "Mine");
  await has("1 change | undo with Ctrl+Z");
});

test("an answer that streams is whole after a look into another chat", async () => {
  await send("first");
  await has("Thinking");
  host.start("chat-1", { id: "a", kind: "assistant", text: "" });
  host.write("chat-1", "a", "Half an ans");
  await page.getByRole("button", { name: "New chat" }).click();
  host.write("chat-1", "a", "wer and ");
  await page.getByLabelText("Recent").getByText("first").click();
  host.write("chat-1", "a", "the rest");
  host.finish("chat-1");
  await has("Half an answer and the rest");
  expect(panel.textContent!.match(/first/g)).toHaveLength(1);
});

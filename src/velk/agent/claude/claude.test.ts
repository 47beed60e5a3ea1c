/*
 * Checks the two parts of the Claude code that work on plain data: the list of models for the
 * picker, and the reader that turns streamed messages into chat events. The reader's events are
 * folded into chat items before they are compared, so the test judges what a chat would end up
 * with.
 */
import type { ChatItem, ItemEvent } from "@contracts/agent";
import { foldEvent } from "@contracts/agent";
import { expect, it } from "vitest";
import { claudeModels } from "./models";
import { claudeReader } from "./reader";

const opus41 = "claude-opus-4-1-20250805";
// A case holds its title, the rows as the agent gives them, the expected list in order, and the
// expected default id.
it.each([
  [
    "names the model that the default stands for",
    [
      { value: "default", resolvedModel: opus41 },
      { value: "opus", resolvedModel: opus41 },
      { value: "sonnet", resolvedModel: "claude-sonnet-4-5-20250929" },
    ],
    ["opus: Opus 4.1", "sonnet: Sonnet 4.5"],
    "opus",
  ],
  [
    "puts families in order, the newest first, and others last",
    [
      { value: "mystery", displayName: "Mystery" },
      { value: "claude-zebra-1" },
      { value: "claude-haiku-3" },
      { value: "claude-opus-4" },
      { value: "claude-opus-4-1[1m]" },
    ],
    [
      "claude-opus-4-1[1m]: Opus 4.1",
      "claude-opus-4: Opus 4 (older)",
      "claude-haiku-3: Haiku 3",
      "claude-zebra-1: Zebra 1",
      "mystery: Mystery",
    ],
    "claude-opus-4-1[1m]",
  ],
  [
    "prefers the newest of the default's family",
    [
      { value: "default", resolvedModel: "claude-sonnet-4" },
      { value: "claude-opus-4" },
      { value: "sonnet", resolvedModel: "claude-sonnet-4-5" },
    ],
    ["claude-opus-4: Opus 4", "sonnet: Sonnet 4.5", "default: Sonnet 4 (older)"],
    "sonnet",
  ],
  ["has none where the agent lists none", [], [], undefined],
])("%s", (_, rows, listed, chosen) => {
  const { models, defaultModel } = claudeModels(rows);
  // Id, label and age become one string, so a single comparison covers the order as well.
  expect(models.map(({ id, label, older }) => `${id}: ${label}${older ? " (older)" : ""}`)).toEqual(listed);
  expect(defaultModel).toBe(chosen);
});

it("tells a turn from what the agent prints, in whatever order it comes", () => {
  const events: ItemEvent[] = [];
  const reader = claudeReader((event) => events.push(event));
  const event = (event: object, more = {}) => reader.read({ type: "stream_event", event, ...more });
  const begin = (index: number, content_block: object) =>
    event({ type: "content_block_start", index, content_block });
  const add = (index: number, text: string) =>
    event({ type: "content_block_delta", index, delta: { type: "text_delta", text } });
  const whole = (type: string, ...content: object[]) => reader.read({ type, message: { content } });
  // Messages with a missing or wrongly shaped body must neither throw nor emit anything.
  for (const odd of [null, 7, [], {}, { type: "assistant" }, { type: "user", message: { content: "hi" } }])
    reader.read(odd);
  expect(events).toEqual([]);

  // A status other than "connected" yields the error notice, which is the first item expected
  // below.
  reader.read({
    type: "system",
    subtype: "init",
    session_id: "s",
    mcp_servers: [{ name: "velk", status: "failed" }],
  });
  event({ type: "message_start" });
  begin(0, { type: "text" });
  begin(1, { type: "text" });
  // Pieces arrive out of order and are matched by index: "Se" and "cond" go to block 1, "First" to
  // block 0. Index 7 was never begun, so its piece is dropped.
  add(1, "Se");
  add(0, "First");
  add(1, "cond");
  add(7, "nobody's");
  // Whole texts carry no index and are matched in the order of beginning. The first one is empty,
  // so "First" survives from its pieces.
  whole("assistant", { type: "text", text: "" }, { type: "text", text: "Second." });
  const use = { type: "tool_use", id: "one", name: "mcp__velk__add_text" };
  // The expected detail has four parts: the nested "at" is left out, and so is "c", the fifth
  // plain value.
  whole("assistant", { ...use, input: { text: "Hi", at: { x: 1 }, size: 40, a: 1, b: true, c: 2 } });
  // Has a parent tool, so it is a helper's own message and must add no item.
  reader.read({
    type: "assistant",
    parent_tool_use_id: "one",
    message: { content: [{ type: "text", text: "secret" }] },
  });
  const picture = { type: "image", source: { media_type: "image/jpeg", data: "QQ==" } };
  // One character over the limit: 601 become 599 and an ellipsis. Of the eight complete pictures
  // six are kept, and the entry without a source adds none.
  const content = [{ type: "text", text: "x".repeat(601) }, ...Array(8).fill(picture), { type: "image" }];
  whole(
    "user",
    { type: "tool_result", tool_use_id: "one", content, is_error: true },
    { type: "tool_result", tool_use_id: "other" },
  );
  // Gets no result, so it must stay running and be listed as unfinished.
  begin(0, { type: "tool_use", id: "two", name: "Task" });
  // The subtype says success, yet is_error decides that the turn failed.
  reader.read({
    type: "result",
    subtype: "success",
    is_error: true,
    result: "No credit",
    permission_denials: [{ tool_name: "Bash" }],
  });

  const items = events.reduce<readonly ChatItem[]>(foldEvent, []);
  expect(items).toMatchObject([
    { kind: "notice", level: "error", text: expect.stringContaining("could not reach Velk's tools") },
    { kind: "assistant", text: "First" },
    { kind: "assistant", text: "Second." },
    {
      title: "Add text",
      status: "failed",
      detail: "text Hi | size 40 | a 1 | b true",
      output: `${"x".repeat(599)}…`,
    },
    { title: "Task", status: "running" },
    { kind: "notice", level: "info", text: "Blocked: Bash — the chat only has Velk's tools." },
  ]);
  expect((items[3] as { images?: object[] }).images).toEqual(
    Array(6).fill({ mediaType: "image/jpeg", data: "QQ==" }),
  );
  expect(reader.result).toEqual({ ok: false, failure: "No credit" });
  expect(reader.unfinished.map(({ id }) => id)).toEqual(["two"]);
  expect(reader.session).toBe("s");
});

/*
 * Runs a list of events through `foldEvent`, as a page would while an agent answers, and compares
 * the transcript that results.
 */
import { expect, it } from "vitest";
import { type AgentEvent, type ChatItem, foldEvent } from "./agent";

it("folds what an agent does into the transcript", () => {
  const says = (text: string): ChatItem => ({ id: "t:a", kind: "assistant", text });
  const tool: ChatItem = { id: "t:b", kind: "tool", name: "x", title: "X", status: "running", detail: "a 1" };
  // "Hel" and "lo" join to "Hello". The two "lost" pieces must vanish: "t:b" is a tool, which
  // takes no deltas, and "t:c" was never started.
  const events: AgentEvent[] = [
    { type: "item.started", item: says("") },
    { type: "item.started", item: tool },
    { type: "item.delta", itemId: "t:a", text: "Hel" },
    { type: "item.delta", itemId: "t:a", text: "lo" },
    { type: "item.delta", itemId: "t:b", text: "lost" },
    { type: "item.delta", itemId: "t:c", text: "lost" },
    { type: "chat.deleted" },
  ];
  const first: readonly ChatItem[] = [];
  const streamed = events.reduce(foldEvent, first);
  expect(streamed).toEqual([says("Hello"), tool]);
  // Folding builds new lists, so the one it began with is still empty.
  expect(first).toEqual([]);
  // The last form takes the whole place: nothing of the earlier one shines through.
  const { detail: _, ...done } = { ...tool, status: "done" as const };
  expect(foldEvent(streamed, { type: "item.completed", item: done })).toEqual([says("Hello"), done]);
});

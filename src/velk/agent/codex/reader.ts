/*
 * Translates the agent's events into chat items and remembers what is needed to judge the turn.
 * `read` takes one event at a time: a started tool is emitted and kept in `tools`, and its
 * completion takes it out again and emits the final item. Session, completion and failure are kept
 * in the closure and read through the getters.
 */
import type { ToolItem } from "@contracts/agent";
import type { HarnessRunOptions } from "../protocol/harness";
import {
  fieldsOf,
  inputJson,
  listOf,
  newItemId,
  summarizeInput,
  textOr,
  toolTitle,
  truncate,
} from "../protocol/texts";
import type { TurnReader } from "../protocol/turn";

type Fields = Record<string, unknown>;

/** What the agent says about its own settings is nothing to the person. */
const CODEX_SETUP_NOISE = /under-development features|suppress_unstable_features_warning/i;
const TOOLS: readonly unknown[] = ["mcp_tool_call", "command_execution"];

/**
 * Ids serve as keys of `tools`, so a number is made a string for the start and the completion to
 * meet.
 */
const idOf = ({ id }: Fields) => (typeof id === "number" ? String(id) : textOr(id));

function toolItem(item: Fields, status: ToolItem["status"]): ToolItem {
  const type = textOr(item.type);
  // Tools of a server get a joined name: `look` on `velk` becomes `mcp__velk__look`. A command
  // keeps its type as the name and shows the command itself as the title.
  const isOurs = type === "mcp_tool_call";
  const tool = textOr(item.tool, "tool");
  return {
    id: idOf(item) || newItemId("t"),
    kind: "tool",
    name: isOurs ? `mcp__${textOr(item.server, "velk")}__${tool}` : type,
    title: isOurs ? toolTitle(tool) : textOr(item.command, type),
    status,
    detail: summarizeInput(item.arguments),
    input: inputJson(item.arguments),
  };
}

function outputOf(item: Fields): string {
  const { content } = fieldsOf(item.result);
  // Without a content list the output is what the command printed, or failing that the error's
  // message.
  if (!Array.isArray(content)) return textOr(item.aggregated_output) || textOr(fieldsOf(item.error).message);
  return listOf(content)
    .flatMap(({ type, text }) => (type === "text" && typeof text === "string" ? text : []))
    .join("\n");
}

/** Reads the agent's events. Texts come only when they are whole. */
export function codexReader(emit: HarnessRunOptions["emit"]): TurnReader {
  const tools = new Map<string, ToolItem>();
  let session: string | null = null;
  let isCompleted = false;
  let failure: string | undefined;

  function complete(item: Fields) {
    if (item.type === "agent_message" && typeof item.text === "string") {
      const id = idOf(item) || newItemId("a");
      emit({ type: "item.completed", item: { id, kind: "assistant", text: item.text } });
    } else if (TOOLS.includes(item.type)) {
      const status = item.status === "failed" || item.error ? "failed" : "done";
      // The item from the start keeps its id, title and input, and only its status is replaced
      // below. A completion whose start was never seen builds its item here.
      const tool = tools.get(idOf(item)) ?? toolItem(item, status);
      tools.delete(tool.id);
      const output = outputOf(item);
      emit({
        type: "item.completed",
        item: { ...tool, status, ...(output && { output: truncate(output) }) },
      });
    } else if (item.type === "error") {
      const text = textOr(item.message);
      if (!text || CODEX_SETUP_NOISE.test(text)) return;
      emit({ type: "item.completed", item: { id: newItemId("n"), kind: "notice", level: "info", text } });
    }
  }

  return {
    read(line) {
      const event = fieldsOf(line);
      const item = fieldsOf(event.item);
      switch (event.type) {
        case "thread.started":
          // An event without an id leaves the known session in place.
          session = textOr(event.thread_id) || session;
          return;
        case "item.started": {
          if (!TOOLS.includes(item.type)) return;
          const tool = toolItem(item, "running");
          tools.set(tool.id, tool);
          return emit({ type: "item.started", item: tool });
        }
        case "item.completed":
          return complete(item);
        case "turn.completed":
          isCompleted = true;
          return;
        case "turn.failed":
          // The fallback text matters: `result` tests whether `failure` is filled, so an empty
          // message would pass for no failure.
          failure = textOr(fieldsOf(event.error).message) || "Codex failed";
          return;
        case "error":
          failure = textOr(event.message) || "Codex error";
      }
    },
    get result() {
      // Null while the turn has neither completed nor failed. A failure outweighs a completion,
      // whichever came first.
      return isCompleted || failure ? { ok: isCompleted && !failure, failure } : null;
    },
    get session() {
      return session;
    },
    get unfinished() {
      return [...tools.values()];
    },
  };
}

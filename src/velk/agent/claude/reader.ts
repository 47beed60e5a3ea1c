/*
 * Turns the messages of one Claude turn into chat events, and keeps what the caller asks for
 * afterwards: result, session and unfinished tools. Text blocks are announced when they begin,
 * grow by deltas and are completed by the whole message. Tools stay in a map from their start
 * until their result comes. A reader holds the state of a single turn, and messages must be read
 * in the order they arrive.
 */
import type { ToolItem } from "@contracts/agent";
import type { HarnessRunOptions } from "../protocol/harness";
import {
  collectResult,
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

const NO_TOOLS = "Claude could not reach Velk's tools. Keep this project open and try again.";

/** Reads the agent's stream of messages. Pieces of a text come first, then the same text once more as a whole. */
export function claudeReader(emit: HarnessRunOptions["emit"]): TurnReader {
  /** Texts of the message that streams in, by the place of their block. */
  const streaming = new Map<unknown, string>();
  /** Begun and not yet whole, in order: whole blocks don't say which place they had. */
  const begun: { id: string; text: string }[] = [];
  // Tools still waiting for a result, by id. What is left at the end is what "unfinished" returns.
  const tools = new Map<string, ToolItem>();
  let result: TurnReader["result"] = null;
  let session: string | null = null;
  let isWithoutTools = false;

  const say = (level: "error" | "info", text: string) =>
    emit({ type: "item.completed", item: { id: newItemId("n"), kind: "notice", level, text } });

  function startTool(block: Fields, more: Partial<ToolItem> = {}) {
    const id = textOr(block.id) || newItemId("t");
    const name = textOr(block.name, "tool");
    // A tool can come twice: when its block begins, without input, and again as a whole. The
    // second time builds on the known item, so the same id is announced again, now with its
    // details.
    const known = tools.get(id) ?? { id, kind: "tool", name, title: toolTitle(name), status: "running" };
    const tool: ToolItem = { ...known, ...more };
    tools.set(id, tool);
    emit({ type: "item.started", item: tool });
  }

  function readEvent(event: Fields) {
    const block = fieldsOf(event.content_block);
    const delta = fieldsOf(event.delta);
    switch (event.type) {
      case "message_start":
        // Indexes count anew in each message, so old ones would send pieces to the wrong text.
        return streaming.clear();
      case "content_block_start":
        if (block.type === "tool_use") startTool(block);
        if (block.type === "text") {
          const id = newItemId("a");
          streaming.set(event.index, id);
          begun.push({ id, text: "" });
          emit({ type: "item.started", item: { id, kind: "assistant", text: "" } });
        }
        return;
      case "content_block_delta": {
        const itemId = streaming.get(event.index);
        const text = delta.type === "text_delta" ? textOr(delta.text) : "";
        // Pieces for a block that never began, and deltas that aren't text, are dropped.
        if (!itemId || !text) return;
        const item = begun.find(({ id }) => id === itemId);
        if (item) item.text += text;
        emit({ type: "item.delta", itemId, text });
      }
    }
  }

  function readAnswer(block: Fields) {
    if (block.type === "text") {
      // Takes the text that began first. If none did, a new id lets the whole text appear without
      // earlier pieces.
      const { id, text } = begun.shift() ?? { id: newItemId("a"), text: "" };
      // An empty whole text doesn't wipe out what the pieces already gave.
      emit({ type: "item.completed", item: { id, kind: "assistant", text: textOr(block.text) || text } });
    }
    if (block.type === "tool_use") {
      startTool(block, { detail: summarizeInput(block.input), input: inputJson(block.input) });
    }
  }

  function readToolResult({ tool_use_id, is_error, content }: Fields) {
    const tool = tools.get(textOr(tool_use_id));
    // A result for an unknown tool, or a second one for the same tool, is ignored.
    if (!tool) return;
    tools.delete(tool.id);
    // An empty string sets no output at all.
    const answer =
      typeof content === "string" ? (content ? { output: truncate(content) } : {}) : collectResult(content);
    emit({
      type: "item.completed",
      item: { ...tool, status: is_error === true ? "failed" : "done", ...answer },
    });
  }

  function readStart(message: Fields) {
    session = textOr(message.session_id) || session;
    const velk = listOf(message.mcp_servers).find(({ name }) => name === "velk");
    // One notice per reader at most. A list that doesn't mention the server raises none.
    if (isWithoutTools || !velk || velk.status === "connected") return;
    isWithoutTools = true;
    say("error", NO_TOOLS);
  }

  function readEnd({ subtype, is_error, result: text, errors, permission_denials }: Fields) {
    // Filled from the closing text even when the turn went well, so "ok" has to be looked at
    // first. The list of errors counts only where that text is empty.
    const failure =
      textOr(text) ||
      (Array.isArray(errors) ? errors.map((error) => textOr(error, JSON.stringify(error))).join("\n") : "");
    result = { ok: subtype === "success" && is_error !== true, failure };
    for (const { tool_name } of listOf(permission_denials)) {
      say("info", `Blocked: ${toolTitle(textOr(tool_name) || "tool")} — the chat only has Velk's tools.`);
    }
  }

  return {
    read(line) {
      const message = fieldsOf(line);
      // A helper agent's own steps: the chat shows that it was called.
      if (message.parent_tool_use_id) return;
      const blocks = listOf(fieldsOf(message.message).content);
      switch (message.type) {
        case "system":
          return message.subtype === "init" ? readStart(message) : undefined;
        case "stream_event":
          return readEvent(fieldsOf(message.event));
        case "assistant":
          return blocks.forEach(readAnswer);
        case "user":
          return blocks.filter(({ type }) => type === "tool_result").forEach(readToolResult);
        case "result":
          return readEnd(message);
      }
    },
    // Getters, because these values change while messages are read; plain properties would keep
    // what they held at the start.
    get result() {
      return result;
    },
    get session() {
      return session;
    },
    get unfinished() {
      return [...tools.values()];
    },
  };
}

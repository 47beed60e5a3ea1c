/*
 * Answers the command line of the `claude` agent with no model behind it: `claude` matches the
 * first arguments to a call, and `takeTurn` plays one turn of a conversation. A turn reads its
 * whole input, starts the tool server, then carries out the steps that `stepsOf` finds in the
 * prompt and reports them as lines of JSON. Sessions and the signed-out state go through
 * `remember`, so that a later start of the process finds them again.
 */
import { randomUUID } from "node:crypto";
import { sightOf, spokenText, stepsOf, textOf, toolCall } from "./steps.mjs";
import {
  answerLines,
  end,
  pause,
  readInput,
  remember,
  remembers,
  writeLine,
  writeSignInPage,
} from "./talk.mjs";
import { startToolServer } from "./tool-server.mjs";

const SIGNED_OUT = "claude.signed-out";
const MODELS = [
  { value: "default", resolvedModel: "claude-opus-4-1-20250805", displayName: "Default" },
  { value: "opus", resolvedModel: "claude-opus-4-1-20250805", displayName: "Opus" },
  { value: "sonnet", resolvedModel: "claude-sonnet-4-5-20250929", displayName: "Sonnet" },
];
/** An answer comes in pieces, which cut through words and characters alike. */
const PIECE_LENGTH = 7;
const MOST_PIECES = 150;
const PIECE_MS = 15;

/** @param {string[]} args */
async function takeTurn(args) {
  const optionOf = (/** @type {string} */ flag) =>
    args.includes(flag) ? args[args.indexOf(flag) + 1] : undefined;
  const input = await readInput();
  /** @type {{ type: string, text: string }[]} */
  const blocks =
    optionOf("--input-format") === "stream-json"
      ? JSON.parse(input).message.content
      : [{ type: "text", text: input }];
  // Joined by line breaks, because `stepsOf` looks for one command a line: two text blocks must
  // not run into each other.
  const prompt = blocks.flatMap(({ type, text }) => (type === "text" ? text : [])).join("\n");
  const resumed = optionOf("--resume");
  const session_id = resumed ?? optionOf("--session-id") ?? randomUUID();
  // Only an id that an earlier turn has remembered can be resumed. A new one is remembered below,
  // before any step can fail.
  if (resumed && !remembers(`claude.${resumed}`)) {
    process.stderr.write(`There is no session ${resumed}.\n`);
    return end(1);
  }
  remember(`claude.${session_id}`, true);
  const server = await startToolServer(JSON.parse(optionOf("--mcp-config") ?? "").mcpServers.velk);
  const status = server.isConnected ? "connected" : "failed";
  writeLine({ type: "system", subtype: "init", session_id, mcp_servers: [{ name: "velk", status }] });

  const stream = (/** @type {object} */ event) => writeLine({ type: "stream_event", event, session_id });
  const say = (/** @type {"assistant" | "user"} */ role, /** @type {object} */ block) =>
    writeLine({ type: role, message: { role, content: [block] }, session_id });
  const permission_denials = [];
  // Null alone means success: a bare `/fail` gives an empty message, which still has to end the
  // turn as an error.
  let failure = null;
  let lastAnswer = "";
  // The steps come lazily: `/obey` reads `lastAnswer` only when its turn comes, so it sees what
  // the call before it has answered.
  for (const { does, what } of stepsOf(prompt, () => lastAnswer)) {
    if (does === "wait") await pause(Number(what));
    if (does === "deny") permission_denials.push({ tool_name: what, tool_input: {} });
    if (does === "fail") {
      failure = what;
      break;
    }
    if (does === "say" || does === "look") {
      const pictures = blocks.filter(({ type }) => type === "image");
      const text = does === "say" ? spokenText(what) : sightOf(pictures.length);
      stream({ type: "message_start" });
      stream({ type: "content_block_start", index: 0, content_block: { type: "text", text: "" } });
      // Up to 1050 characters go out 7 at a time. Longer texts get longer pieces instead of more:
      // 3000 characters make 150 pieces of 20, so the pauses ask for 2.25 seconds at most.
      const length = Math.max(PIECE_LENGTH, Math.ceil(text.length / MOST_PIECES));
      for (let at = 0; at < text.length; at += length) {
        const delta = { type: "text_delta", text: text.slice(at, at + length) };
        stream({ type: "content_block_delta", index: 0, delta });
        await pause(PIECE_MS);
      }
      say("assistant", { type: "text", text });
    }
    if (does === "call") {
      const { tool, input } = toolCall(what, lastAnswer);
      const use = { type: "tool_use", id: `toolu_${randomUUID()}`, name: `mcp__velk__${tool}` };
      stream({ type: "message_start" });
      stream({ type: "content_block_start", index: 0, content_block: { ...use, input: {} } });
      say("assistant", { ...use, input });
      // An error from the server comes back as an answer with `isError` set, so the turn reports
      // it and goes on to the next step.
      const answer = await server.call(tool, input);
      lastAnswer = textOf(answer);
      const content = answer.content.map((block) =>
        block.type === "image"
          ? { type: "image", source: { type: "base64", media_type: block.mimeType, data: block.data } }
          : block,
      );
      say("user", { type: "tool_result", tool_use_id: use.id, content, is_error: answer.isError === true });
    }
  }
  server.stop();
  writeLine({
    type: "result",
    subtype: failure === null ? "success" : "error_during_execution",
    is_error: failure !== null,
    result: failure ?? "done",
    session_id,
    permission_denials,
  });
  end(failure === null ? 0 : 1);
}

/** False for arguments that it doesn't know. @param {string[]} args */
export async function claude(args) {
  // Compares only the leading words and ignores what follows. The turn therefore has to be tried
  // before the plain `-p`, which would match it too.
  const isFor = (/** @type {string[]} */ ...words) => words.every((word, index) => args[index] === word);
  if (isFor("--version")) process.stdout.write("2.1.3 (local stand-in)\n");
  else if (isFor("update")) process.stdout.write("There is nothing newer.\n");
  else if (isFor("auth", "status")) writeLine({ loggedIn: !remembers(SIGNED_OUT) });
  else if (isFor("auth", "logout")) remember(SIGNED_OUT, true);
  else if (isFor("auth", "login")) {
    writeSignInPage("claude");
    await pause(200);
    process.stdout.write("Paste code here: ");
    // Whatever arrives first on standard input counts as the code.
    await new Promise((done) => process.stdin.once("data", done));
    remember(SIGNED_OUT, false);
    end(0);
  } else if (isFor("-p") && args.includes("--mcp-config")) await takeTurn(args);
  else if (isFor("-p")) {
    answerLines(({ type, request_id }) =>
      type === "control_request"
        ? {
            type: "control_response",
            response: { subtype: "success", request_id, response: { models: MODELS } },
          }
        : null,
    );
  } else return false;
  return true;
}

/*
 * Answers the command line of the `codex` agent: `codex` matches the first arguments to a call,
 * and `takeTurn` runs one `exec` turn. `serverOf` gathers the tool server from the settings among
 * the arguments; the steps in the prompt then run in order, with that server answering the calls,
 * and their outcomes leave as lines of JSON. Threads and the signed-out state are facts on disk,
 * which the next start of the process reads again.
 */
import { randomUUID } from "node:crypto";
import { existsSync } from "node:fs";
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

const SIGNED_OUT = "codex.signed-out";
const MODELS = [
  { id: "stand-in-2", isDefault: true },
  { id: "stand-in-1", upgrade: "stand-in-2" },
];
const SERVER = "mcp_servers.velk.";

/** The tool server that settings on the command line name. @param {string[]} args */
function serverOf(args) {
  const settings = args
    .filter((_, index) => args[index - 1] === "-c" && args[index]?.startsWith(SERVER))
    .map((setting) => {
      // Splits at the first equals sign only, since the value may hold more of them:
      // `mcp_servers.velk.env.MODE="a=b"` gives the name `env.MODE` and, read as JSON, the value
      // `a=b`.
      const split = setting.indexOf("=");
      return [setting.slice(SERVER.length, split), JSON.parse(setting.slice(split + 1))];
    });
  const { command, args: own, ...rest } = Object.fromEntries(settings);
  // What is neither `command` nor `args` ends up in the environment, with `env.` taken off its
  // name.
  const env = Object.entries(rest).map(([name, value]) => [name.replace("env.", ""), value]);
  return { command, args: own, env: Object.fromEntries(env) };
}

/** @param {string[]} args */
async function takeTurn(args) {
  const prompt = await readInput();
  const resumed = args[1] === "resume" ? args[2] : undefined;
  const thread_id = resumed ?? randomUUID();
  if (resumed && !remembers(`codex.${resumed}`)) {
    process.stderr.write(`There is no thread ${resumed}.\n`);
    return end(1);
  }
  remember(`codex.${thread_id}`, true);
  const server = await startToolServer(serverOf(args));
  writeLine({ type: "thread.started", thread_id });
  const complete = (/** @type {object} */ item) => writeLine({ type: "item.completed", item });
  let lastAnswer = "";
  let index = 0;
  for (const { does, what } of stepsOf(prompt, () => lastAnswer)) {
    // Steps that write nothing use up a number too: after an opening `/wait`, the first `/say` is
    // `item_1`.
    const id = `item_${index++}`;
    if (does === "wait") await pause(Number(what));
    if (does === "deny") complete({ id, type: "error", message: `${what} is switched off` });
    if (does === "say") complete({ id, type: "agent_message", text: spokenText(what) });
    if (does === "look") {
      const pictures = args.filter((path, at) => args[at - 1] === "--image" && existsSync(path));
      complete({ id, type: "agent_message", text: sightOf(pictures.length) });
    }
    if (does === "fail") {
      // The return skips the end of the function, so the server has to be stopped here as well.
      server.stop();
      writeLine({ type: "turn.failed", error: { message: what } });
      return end(1);
    }
    if (does === "call") {
      const { tool, input } = toolCall(what, lastAnswer);
      // Both lines about a call carry this item's id, which ties the end to the start.
      const item = { id, type: "mcp_tool_call", server: "velk", tool, arguments: input };
      writeLine({ type: "item.started", item: { ...item, status: "in_progress" } });
      const { content, isError } = await server.call(tool, input);
      lastAnswer = textOf({ content });
      complete({ ...item, status: isError ? "failed" : "completed", result: { content } });
    }
  }
  server.stop();
  writeLine({ type: "turn.completed", usage: {} });
  end(0);
}

/** False for arguments that it doesn't know. @param {string[]} args */
export async function codex(args) {
  // Only leading words are compared, so longer calls stand before shorter ones: `login status`
  // before `login`, `exec --help` before `exec`.
  const isFor = (/** @type {string[]} */ ...words) => words.every((word, index) => args[index] === word);
  if (isFor("--version")) process.stdout.write("codex 0.50.0 (local stand-in)\n");
  else if (isFor("login", "status")) {
    const isSignedOut = remembers(SIGNED_OUT);
    process.stdout.write(isSignedOut ? "Not logged in\n" : "Logged in\n");
    process.exitCode = isSignedOut ? 1 : 0;
  } else if (isFor("logout")) remember(SIGNED_OUT, true);
  else if (isFor("login")) {
    writeSignInPage("codex");
    await pause(300);
    remember(SIGNED_OUT, false);
    end(0);
  } else if (isFor("exec", "--help")) {
    // Older ones can't leave out the person's own settings.
    process.stdout.write(process.env.VELK_STAND_IN_OLD ? "Usage\n" : "Usage\n  --ignore-user-config\n");
  } else if (isFor("mcp", "list", "--json")) process.stdout.write("[]\n");
  else if (isFor("exec")) await takeTurn(args);
  else if (isFor("app-server")) {
    // Messages without an id are notifications and get no reply; a request other than `model/list`
    // gets an empty result.
    answerLines(({ id, method }) =>
      id === undefined
        ? null
        : { jsonrpc: "2.0", id, result: method === "model/list" ? { data: MODELS } : {} },
    );
  } else return false;
  return true;
}

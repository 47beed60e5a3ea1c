// What assistants from outside start: it speaks the Model Context Protocol on standard input and output, and has the
// running application answer. Nothing but the protocol's lines may be written to standard output.
import { readFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";

interface Message {
  id?: string | number;
  method?: string;
  params?: { name?: string; arguments?: object; protocolVersion?: string };
}

interface Answer {
  content: { type: "text"; text: string }[];
  isError?: boolean;
}

interface Described {
  instructions: string;
  tools: object[];
}

const PROTOCOL_VERSIONS = ["2025-11-25", "2025-06-18", "2025-03-26", "2024-11-05"];
const METHOD_NOT_FOUND = -32601;
const PARSE_ERROR = -32700;
/** The link's status where no tab has the project. */
const NO_PROJECT = 503;
/** The same where a tab takes too long to answer. */
const TOO_LATE = 504;
const INTERNAL_ERROR = -32603;
const NOT_RUNNING = "Velk is not running. Open Velk and a project, then try again.";
const CUT_OFF =
  "Velk closed before answering. The step may or may not have been applied. Open the project again and check before you repeat it.";
const STILL_AT_IT =
  "The step may still be under way, or be done. Look at what has changed before you repeat it, or it is done twice.";
/** Each project is closed to assistants until the person lets them in. */
const LET_IN =
  "If it is open, ask the person to let you in: “Use another AI app…” in the project's menu in Velk. Then begin with get_project.";
const OTHER_PROJECT =
  "The person has another project open now than the one you worked in before. Ids from there mean other things here.";
/** The application reads no longer requests, counted in characters. */
const MAX_BODY = 8 * 1024 * 1024;
const RETRY_MS = 5000;
/** Assistants give up on a program that takes long to say what it can do. */
const DESCRIBE_MS = 30_000;

const { env } = process;
const client = env.VELK_MCP_CLIENT || "external";

/** Asked for each call: address and token change with every start of the application. */
function findLink(): { url: string; token: string } {
  if (env.VELK_LINK_URL) {
    return { url: env.VELK_LINK_URL.replace(/\/$/, ""), token: env.VELK_LINK_TOKEN ?? "" };
  }
  return JSON.parse(readFileSync(env.VELK_LINK_FILE || join(homedir(), ".velk", "ai-link.json"), "utf8"));
}

/** No link file, or nobody who listens. */
const NEVER_SENT = ["ENOENT", "ECONNREFUSED"];

async function request<T>(path: string, options: RequestInit = {}): Promise<T> {
  let status: number;
  let answer: T & { error: string };
  try {
    const { url, token } = findLink();
    const headers = { authorization: `Bearer ${token}`, "content-type": "application/json" };
    const response = await fetch(url + path, { ...options, headers });
    status = response.status;
    answer = await response.json();
  } catch (error) {
    const { code = "" } = ((error as Error).cause ?? error) as { code?: string };
    throw new Error(NEVER_SENT.includes(code) ? NOT_RUNNING : CUT_OFF);
  }
  if (status !== 200) throw new Error(answer.error, { cause: status });
  return answer;
}

async function ask<T>(method: string, params: object, signal?: AbortSignal): Promise<T> {
  const body = JSON.stringify({ method, params: { ...params, client, turn: env.VELK_CHAT_TURN } });
  if (body.length > MAX_BODY)
    throw new Error("That is too much for one call. Nothing was changed; send less.");
  return (await request<{ result: T }>("/call", { method: "POST", body, signal })).result;
}

const expectedProject = env.VELK_EXPECT_PROJECT;
/**
 * The project that this assistant has last looked at. Its calls stay there when the person opens another one, whose
 * layers have the same numbers.
 */
let project = expectedProject;
/** The assistant knows how to work here: said at its start, or with its first answer where no project was open then. */
let isInstructed = false;

async function callTool(name: string, args: object): Promise<Answer> {
  const before = project;
  try {
    if (!expectedProject && (!project || name === "get_project")) {
      project = (await request<{ projectId: string | null }>("/status")).projectId ?? undefined;
    }
    const answer = await ask<Answer>("call_tool", { name, arguments: args, project });
    const say = (text: string) => answer.content.push({ type: "text", text });
    if (before && before !== project) say(OTHER_PROJECT);
    const described = isInstructed ? null : await describe().catch(() => null);
    if (described) say(described.instructions);
    isInstructed ||= !!described;
    return answer;
  } catch (error) {
    const { message, cause } = error as Error;
    const texts = [message];
    if (cause === NO_PROJECT && !expectedProject) texts.push(LET_IN);
    if (cause === TOO_LATE) texts.push(STILL_AT_IT);
    return { content: texts.map((text) => ({ type: "text", text })), isError: true };
  }
}

const rpc = (message: object) => ({ jsonrpc: "2.0", ...message });
const write = (message: object): void => void process.stdout.write(`${JSON.stringify(message)}\n`);

/** A chat's own tab says what there is to do: another may show something else. */
const describe = () =>
  ask<Described>("describe", { project: expectedProject }, AbortSignal.timeout(DESCRIBE_MS));

/** Assistants ask once, maybe before a project is open; they are told when there are tools. */
let retry: NodeJS.Timeout | undefined;
async function describeNowOrLater(): Promise<Described | null> {
  try {
    return await describe();
  } catch {
    retry ??= setInterval(async () => {
      const isThere = await describe().catch(() => null);
      if (!isThere || !retry) return;
      clearInterval(retry);
      retry = undefined;
      write(rpc({ method: "notifications/tools/list_changed" }));
    }, RETRY_MS);
    return null;
  }
}

async function answer({ method, params = {} }: Message): Promise<object> {
  switch (method) {
    case "initialize": {
      const wanted = params.protocolVersion ?? "";
      const described = await describeNowOrLater();
      isInstructed = !!described;
      return {
        protocolVersion: PROTOCOL_VERSIONS.includes(wanted) ? wanted : PROTOCOL_VERSIONS[0],
        capabilities: { tools: { listChanged: true } },
        serverInfo: { name: "velk", version: "1.0" },
        instructions: described?.instructions,
      };
    }
    case "ping":
      return {};
    case "tools/list":
      return { tools: (await describeNowOrLater())?.tools ?? [] };
    case "tools/call":
      return callTool(String(params.name), params.arguments ?? {});
    default:
      throw Object.assign(new Error("Method not found"), { code: METHOD_NOT_FOUND });
  }
}

/** Null for notifications and answers, which want none. */
async function reply(message: Message | null): Promise<object | null> {
  if (message?.id === undefined || !message.method) return null;
  try {
    return rpc({ id: message.id, result: await answer(message) });
  } catch (error) {
    const { code = INTERNAL_ERROR, message: text } = error as Error & { code?: number };
    return rpc({ id: message.id, error: { code, message: text } });
  }
}

async function hear(line: string): Promise<void> {
  let heard: Message | (Message | null)[];
  try {
    heard = JSON.parse(line);
  } catch {
    return write(rpc({ id: null, error: { code: PARSE_ERROR, message: "Parse error" } }));
  }
  // Some send several at once, and want their answers together. They count on each other.
  const told: object[] = [];
  for (const message of [heard].flat()) {
    const one = await reply(message);
    if (one) told.push(one);
  }
  if (told[0]) write(Array.isArray(heard) ? told : told[0]);
}

let unfinished = "";
process.stdin.setEncoding("utf8");
process.stdin.on("data", (piece: string) => {
  const [first = "", ...more] = piece.split("\n");
  unfinished += first;
  for (const next of more) {
    if (unfinished.trim()) void hear(unfinished);
    unfinished = next;
  }
});
process.stdin.on("end", () => process.exit(0));

/*
 * Runs the agent area and the AI link area together, through the handlers that a page would reach,
 * with scripted agent programs and real files and processes. `openPage` plays the page: it sends
 * requests, collects pushes and answers tool calls. The areas are made anew before each test, but
 * the home folder is shared by the whole run, so chats and sign-ins of one test are still on disk
 * in the next. Work goes on in the background after a request has returned, which is why the tests
 * wait for a state with `until` before they check it.
 */
import { execFileSync } from "node:child_process";
import { createHash } from "node:crypto";
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import type { AgentMethod, AgentMethods, AgentPush, ChatItem } from "@contracts/agent";
import { foldEvent } from "@contracts/agent";
import type { AiLinkCall } from "@contracts/ai-link";
import { transformWithOxc } from "vite";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { type Ground, type PageView, type Sender, signalSource } from "../../ground";
import { until } from "../../ground/testing";
import { MainBridge, type RequestHandler } from "../../main/main-bridge";
import { aiLinkArea } from "../ai-link/area";
import { agentArea } from "./area";
import { resetAgentEnv } from "./environment/environment";

/**
 * Temporary folder that stands for the person's home; HOME points to it, so the programs started
 * here inherit it too.
 */
let home: string;
/**
 * Does what quitting the application does. Tests may call it themselves, and `afterEach` then
 * calls it a second time.
 */
let end: () => void;
/**
 * The handlers of both areas by channel, replaced before each test.
 */
let handlers: Record<string, RequestHandler>;

/** A tab with an open project, which answers each tool after a moment. */
function openPage() {
  const pushes: AgentPush[] = [];
  // Only the tool calls; the requests to describe the tools are answered but not kept.
  const calls: AiLinkCall[] = [];
  const gone = signalSource();
  const view = {
    id: 1,
    gone: false,
    onGone: gone.on,
    onNewDocument: signalSource().on,
    onMoved: signalSource<string>().on,
    onProcessGone: signalSource().on,
    // Anything that isn't an agent push is taken for a call over the link and gets its answer at
    // once.
    tell(_: string, { channel, data }: { channel: string; data: AgentPush | AiLinkCall }) {
      if (channel === "velk:ai-agent-push") pushes.push(data as AgentPush);
      else answer(data as AiLinkCall);
    },
  } as unknown as PageView;
  // Being async, it turns an error thrown by a handler into a rejected promise, which is what the
  // `rejects` checks need.
  const ask = async (channel: string, data: object) => handlers[channel]!(data, { view } as Sender);
  const answer = (call: AiLinkCall) => {
    if (call.method === "call_tool") calls.push(call);
    const tools = [{ name: "get_project", inputSchema: { type: "object" } }];
    const content = [
      { type: "text", text: `did ${call.params.name}` },
      { type: "image", data: "QUJD", mimeType: "image/png" },
    ];
    // A tool answers with a text and a picture, so the tests can see which of the two ends up in
    // the chat.
    const result = call.method === "describe" ? { instructions: "", tools } : { content };
    void ask("velk:ai-link-reply", { id: call.id, result });
  };
  void ask("velk:ai-link-attach", { on: true, projectId: "p" });
  const call = <Method extends AgentMethod>(method: Method, params: AgentMethods[Method][0]) =>
    ask("velk:ai-agent-call", { method, params }) as Promise<AgentMethods[Method][1]>;
  const events = (chatId: string) =>
    pushes.flatMap((push) => (push.type === "event" && push.chatId === chatId ? push.event : []));
  return {
    pushes,
    calls,
    call,
    events,
    // Builds the items from the pushed events alone, so that they can be compared with what is
    // stored and with what `chats.open` returns.
    items: (chatId: string) => events(chatId).reduce<readonly ChatItem[]>(foldEvent, []),
    // `more` is spread last and can replace any default, such as the harness, or name an existing
    // chat.
    send: (text: string, more = {}) =>
      call("turn.send", { projectId: "p", harness: "claude", model: "default", text, ...more }),
    // Looks at the last update, because earlier turns of the same chat have left idle ones before
    // it.
    idle: (chatId: string) =>
      until(() => events(chatId).findLast((event) => event.type === "chat.updated")?.chat.status === "idle"),
  };
}

beforeAll(async () => {
  home = mkdtempSync(join(tmpdir(), "velk-agent-"));
  vi.stubEnv("HOME", home);
  // Found from the working directory, so the tests have to start in the folder that holds `mcp`
  // and `tools`. The script is turned into plain JavaScript, which Node can run as a program of
  // its own.
  const source = resolve("mcp/velk-mcp.ts");
  writeFileSync(
    join(home, "velk-mcp.mjs"),
    (await transformWithOxc(readFileSync(source, "utf8"), source)).code,
  );
});
beforeEach(async () => {
  // Set again each time, before the areas are made, because the installation test points it to a
  // folder without agents.
  vi.stubEnv("VELK_AGENT_PATH_PREFIX", resolve("tools/stand-in-agents"));
  resetAgentEnv();
  const bridge = new MainBridge({ onWire() {} });
  const quitting = signalSource();
  // The command is this same Node with the script from `beforeAll`. `ownPrograms` recognizes
  // processes by that script's path.
  const facts = {
    homeFolder: home,
    dataFolder: join(home, "data"),
    platform: "linux",
    command: [process.execPath, join(home, "velk-mcp.mjs")],
  };
  const ground = { facts, life: { onAskedToQuit: quitting.on } } as unknown as Ground;
  const agents = agentArea({ bridge, ground });
  // The link asks the agents whether a turn is still being answered; the late call in the stop
  // test is refused on that ground.
  const link = aiLinkArea({ bridge, ground }, (...turn) => agents.host.isAnswering(...turn));
  handlers = { ...agents.handlers, ...link.handlers };
  end = () => {
    quitting.tell();
    link.end?.();
  };
  // Not awaited; the file that the next line waits for is the sign that the link can be reached.
  void link.start?.();
  await until(() => existsSync(join(home, ".velk", "ai-link.json")));
});
afterEach(() => {
  end();
  // Without this, the next `beforeEach` would find the old file and go on before its own link is
  // ready.
  rmSync(join(home, ".velk", "ai-link.json"));
});
afterAll(() => {
  vi.unstubAllEnvs();
  rmSync(home, { recursive: true, force: true });
});

it("has an agent work in the project, and keeps what was said", async () => {
  const page = openPage();
  // Each line of the text is a command to the scripted agent. The request returns with the chat's
  // id before the work is done.
  const { chatId } = await page.send(
    '/call get_project {"depth": 2}\n/call get_guide {"topic": "brand"}\n/say Done',
  );
  await page.idle(chatId);
  // The text names only tool and arguments, so project and client must have been added on the way.
  expect(page.calls.map(({ params }) => params)).toEqual([
    { name: "get_project", arguments: { depth: 2 }, project: "p", client: "velk-chat" },
    { name: "get_guide", arguments: { topic: "brand" }, project: "p", client: "velk-chat" },
  ]);
  // The input is kept as compact JSON, without the space from the message, and the output holds
  // only the text of the answer, not its picture.
  const tool = {
    kind: "tool",
    title: "Get project",
    status: "done",
    input: '{"depth":2}',
    output: "did get_project",
  };
  const items = page.items(chatId);
  expect(items).toMatchObject([
    { kind: "user" },
    tool,
    { title: "Get guide" },
    { kind: "assistant", text: "Done" },
  ]);
  // What that guide says is nobody's business.
  expect(Object.keys(items[2]!).sort()).toEqual(["at", "end", "id", "kind", "name", "status", "title"]);
  // Items of one turn share the part of their id before the colon, here taken from the person's
  // own message.
  const [turn] = items[0]!.id.split(":");
  for (const { id, at, end } of items) {
    expect(id.startsWith(`${turn}:`)).toBe(true);
    expect(end).toBeGreaterThanOrEqual(at!);
  }
  const opened = { chat: { id: chatId, status: "idle", harness: "claude" }, items };
  expect(await page.call("chats.open", { chatId })).toMatchObject(opened);
  const folder = join(home, "data", "agent", "chats", "p");
  // The file may be written later than the event is pushed, so the comparison waits until the idle
  // status is on disk.
  await until(() => readFileSync(join(folder, `${chatId}.json`), "utf8").includes('"status":"idle"'));
  expect(JSON.parse(readFileSync(join(folder, `${chatId}.json`), "utf8")).items).toEqual(items);
});

/** Programs that belong to this test's agents. */
const ownPrograms = () =>
  execFileSync("ps", ["-eo", "stat,args"], { encoding: "utf8" })
    .split("\n")
    .filter((line) => line.includes(join(home, "velk-mcp.mjs")) && !line.startsWith("Z"));

it("stops an agent with all that it has started, and the chat goes on", async () => {
  const page = openPage();
  // The wait of a minute keeps the turn running until the test stops it.
  const { chatId } = await page.send("/call get_project {}\n/wait 60000");
  await expect(page.send("And?", { chatId })).rejects.toThrow("This chat is still working — stop it or wait");
  const [newest] = await page.call("chats.list", { projectId: "p" });
  expect(newest).toMatchObject({ id: chatId, status: "running" });
  await until(() => page.items(chatId).some((item) => item.kind === "tool" && item.status === "done"));
  // More than one process carries the script's path, so the stop below has a whole group to end
  // and not just one program.
  expect(ownPrograms().length).toBeGreaterThan(1);
  await page.call("turn.interrupt", { chatId });
  await page.idle(chatId);
  expect(page.items(chatId).at(-1)).toMatchObject({ kind: "notice", level: "info", text: "Stopped." });
  // Checked without waiting: once the chat is idle, nothing that the agent started may still be
  // running.
  expect(ownPrograms()).toEqual([]);
  // A last call may have been on its way.
  const { url, token } = JSON.parse(readFileSync(join(home, ".velk", "ai-link.json"), "utf8"));
  // A call with a valid token, but after its turn was stopped. It gets 409, and the page's count
  // stays at the one call from before.
  const params = { name: "undo", client: "velk-chat", project: "p" };
  const late = { method: "POST", body: JSON.stringify({ method: "call_tool", params }) };
  const answer = await fetch(`${url}/call`, { ...late, headers: { authorization: `Bearer ${token}` } });
  expect([answer.status, page.calls.length]).toEqual([409, 1]);

  // Two at once, of which one is stopped before there is an agent.
  const both = await Promise.allSettled([page.send("/say A", { chatId }), page.send("/say B", { chatId })]);
  // The first message takes the chat, and the second is refused although neither has an agent yet.
  expect(both.map(({ status }) => status)).toEqual(["fulfilled", "rejected"]);
  await page.call("turn.interrupt", { chatId });
  await page.idle(chatId);
  await page.send("/say Here again", { chatId });
  await page.idle(chatId);
  expect(page.items(chatId).at(-1)).toMatchObject({ text: "Here again" });
  // The agent has cleared away what it remembered.
  rmSync(join(home, ".velk", "stand-in"), { recursive: true });
  // The first message fails because the agent no longer knows the session. The same message sent
  // again then starts a new one and gets its answer.
  for (const text of [expect.stringContaining("no session"), "Anew"]) {
    await page.send("/say Anew", { chatId });
    await page.idle(chatId);
    expect(page.items(chatId).at(-1)).toMatchObject({ text });
  }
  // Another agent begins anew in the same chat.
  await page.send("/call get_project {}\n/fail No credit", { chatId, harness: "codex" });
  await page.idle(chatId);
  expect(page.items(chatId).slice(-2)).toMatchObject([
    { title: "Get project", status: "done" },
    { kind: "notice", level: "error", text: "No credit" },
  ]);
});

it.each(["claude", "codex"])("shows attachments to %s and keeps none of their pictures", async (harness) => {
  const page = openPage();
  const image = { mediaType: "image/png", data: "QUJD" } as const;
  const photo = {
    id: "a",
    name: "Boat",
    kind: "image",
    images: [image],
    thumb: "data:image/png;base64,QUJD",
  };
  // Two pictures from the clip and one from the photo make the 3 that the agent reports.
  const clip = { id: "b", name: "Clip", kind: "video", images: [image, { ...image, at: 1 }], duration: 2 };
  const { chatId } = await page.send("/look", { harness, attachments: [photo, clip] });
  await page.idle(chatId);
  const [asked, answer] = page.items(chatId);
  expect(answer).toMatchObject({ text: "I see 3 pictures." });
  expect(asked).toMatchObject({
    attachments: [
      { name: "Boat", thumb: photo.thumb },
      { name: "Clip", duration: 2 },
    ],
  });
  // Only the full pictures have a `mediaType`, so its absence shows that they were dropped while
  // the thumbnail stayed.
  expect(JSON.stringify(asked)).not.toContain("mediaType");
  // Nothing made for the agent during the turn may be left in its working folder.
  expect(readdirSync(join(home, "data/agent/workspace"))).toEqual([]);
});

it("forgets a chat that is deleted while its agent works", async () => {
  const page = openPage();
  const { chatId } = await page.send("/wait 60000");
  // Makes sure that the deletion meets a running agent and not one that has yet to start.
  await until(() => ownPrograms().length);
  await page.call("chats.delete", { chatId });
  await until(() => !ownPrograms().length);
  await expect(page.call("chats.open", { chatId })).rejects.toThrow(`No chat ${chatId}`);
  // The deletion must be the last event, so whatever the ending agent still says may not bring the
  // chat back. The same goes for its file below.
  expect(page.events(chatId).at(-1)).toEqual({ type: "chat.deleted" });
  expect(readdirSync(join(home, "data/agent/chats/p"))).not.toContain(`${chatId}.json`);
});

it("keeps what was said until the application ends, also of an agent that doesn't end with it", async () => {
  const page = openPage();
  const { chatId } = await page.send("/say Half of it\n/wait 60000");
  await until(() =>
    page.items(chatId).some((item) => item.kind === "assistant" && item.text === "Half of it"),
  );
  end();
  // Read before the agent has had the time to end.
  const path = join(home, "data/agent/chats/p", `${chatId}.json`);
  // Read right after `end` without any wait, so what was said and the session must have been
  // written before `end` returned.
  const kept = JSON.parse(readFileSync(path, "utf8"));
  expect(kept).toMatchObject({
    items: [{ kind: "user" }, { text: "Half of it" }],
    session: expect.any(String),
  });
  await page.idle(chatId);
  // The agent's own end, which comes later, may not overwrite or clear the stored session.
  expect(JSON.parse(readFileSync(path, "utf8")).session).toBe(kept.session);

  await page.send("/wait 60000", { chatId });
  // The disk was full.
  const half = '{"chat":{"id":"half","projectId":"p"},"items":[{"kind":';
  // Cut off in the middle, so it can't be parsed. Deleting all chats has to remove it as well, or
  // the folder would remain.
  writeFileSync(join(home, "data/agent/chats/p/half.json"), half);
  await page.call("chats.deleteAll", { projectId: "p" });
  await until(() => !ownPrograms().length);
  expect(existsSync(join(home, "data/agent/chats/p"))).toBe(false);
  expect(await page.call("chats.list", { projectId: "p" })).toEqual([]);
});

it("lists chats as they are after a crash, the newest first", async () => {
  // The project is "orvel:ann", whose colon becomes an underscore in the folder's name.
  const folder = join(home, "data/agent/chats/orvel_ann");
  mkdirSync(folder, { recursive: true });
  const write = (id: string, updatedAt: number) => {
    // The title contains the very characters that separate the chat from its items in the file, so
    // a reader that merely searches for them would cut in the wrong place. The status is what a
    // crash leaves behind, and it must be listed as idle.
    const chat = { id, projectId: "orvel:ann", title: '},"items":[', status: "running", updatedAt };
    writeFileSync(join(folder, `${id}.json`), JSON.stringify({ chat, items: [], session: null }));
  };
  // The older one is written first, so the expected order has to come from `updatedAt` and not
  // from the order of writing.
  write("old", 1);
  write("new", 2);
  writeFileSync(join(folder, "broken.json"), '{"chat":');
  const page = openPage();
  const chats = await page.call("chats.list", { projectId: "orvel:ann" });
  // The broken file is left out and doesn't make the whole list fail.
  expect(chats.map(({ id, status }) => [id, status])).toEqual([
    ["new", "idle"],
    ["old", "idle"],
  ]);
  expect(await page.call("chats.open", { chatId: "old" })).toMatchObject({
    chat: { status: "idle" },
    items: [],
  });
  expect(await page.call("chats.list", { projectId: "none" })).toEqual([]);
});

// "constructor" and "toString" exist on every plain object, so a careless lookup would find
// something there. The chat id with dots would lead out of the chats' folder if it were used as a
// path.
it.each([
  ["Type a message first", "turn.send", { text: " " }],
  ["Unknown agent constructor", "turn.send", { text: "Hi", harness: "constructor" }],
  ["No chat ../../secret", "turn.send", { text: "Hi", chatId: "../../secret" }],
  ["Unknown agent x", "setup.install", { id: "x" }],
  ["Nothing is waiting for a code", "setup.code", { code: "1" }],
  ["Unknown method toString", "toString", {}],
])("answers “%s” to %s", async (message, method, params) => {
  const request = { projectId: "p", harness: "claude", model: "default", ...params };
  // An Error object compares the whole message, where a plain string would accept any message that
  // contains it.
  await expect(openPage().call(method as "turn.send", request as never)).rejects.toThrow(new Error(message));
});

it("signs the person in, who hands over a code", async () => {
  // Signs the agent out in the shared home first, so that the result doesn't depend on earlier
  // tests.
  execFileSync(resolve("tools/stand-in-agents/claude"), ["auth", "logout"]);
  const page = openPage();
  const states = () => page.pushes.flatMap((push) => (push.type === "setup" ? push.state : []));
  expect(await page.call("harnesses.list", {})).toMatchObject([
    { id: "claude", status: "signed-out", version: "2.1.3" },
    { id: "codex", status: "ready", version: "0.50.0", defaultModel: "stand-in-2" },
  ]);
  // Not awaited, because it settles only after the code has been handed over below.
  const signedIn = page.call("setup.signIn", { id: "claude" });
  await until(() => states().at(-1)?.needsCode);
  // One step at a time holds across agents: the other agent is refused as well.
  await expect(page.call("setup.update", { id: "codex" })).rejects.toThrow(
    "Another setup step is still running",
  );
  // A blank code is refused but doesn't end the waiting, as the real code still works afterwards.
  await expect(page.call("setup.code", { code: " " })).rejects.toThrow("Nothing is waiting");
  await page.call("setup.code", { code: "1234" });
  expect(await signedIn).toEqual({ id: "claude", step: "sign-in", phase: "done" });
  const url = expect.stringMatching(/oauth\/authorize\?agent=claude$/);
  const waiting = { id: "claude", step: "sign-in", phase: "waiting-browser", url };
  // The full sequence, in order: the address is pushed first, and the request for a code follows
  // as a state of its own.
  expect(states()).toEqual([
    { id: "claude", step: "sign-in", phase: "working" },
    waiting,
    { ...waiting, needsCode: true },
    { id: "claude", step: "sign-in", phase: "done" },
  ]);
  // After the sign-in the list of agents is pushed anew, without the page having to ask.
  expect(page.pushes.at(-1)).toMatchObject({
    type: "harnesses",
    harnesses: [
      { status: "ready", defaultModel: "opus", models: [{ label: "Opus 4.1" }, { label: "Sonnet 4.5" }] },
      {},
    ],
  });
});

it("installs an agent only from the script that is expected", async () => {
  // A folder that doesn't exist hides the scripted agents, so the agent has to be installed.
  vi.stubEnv("VELK_AGENT_PATH_PREFIX", join(home, "none"));
  // The doubled backslash leaves `\n` for the shell's printf, which turns it into a line break.
  // The installed program then prints 9.8.7, the version expected at the end.
  const program = "#!/bin/sh\\necho 9.8.7";
  // Leaves the file "ran" before anything else, as a trace that it was started at all.
  const script = `touch "$HOME/ran"; mkdir -p "$HOME/.local/bin"; cd "$HOME/.local/bin"; printf '${program}' > claude; chmod +x claude`;
  const server = createServer((_, response) => response.end(script)).listen(0, "127.0.0.1");
  await until(() => server.listening);
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const page = openPage();
  // Sets the installer's address and expected digest for one attempt; without a digest no
  // installer is set.
  const install = async (digest?: string) => {
    vi.stubEnv("VELK_CLAUDE_INSTALLER", digest && `${address} ${digest}`);
    return page.call("setup.install", { id: "claude" });
  };
  try {
    expect(await install()).toMatchObject({ error: expect.stringContaining("no installer for Claude Code") });
    // Has the length of a SHA-256 digest but isn't the script's, so the download must be refused.
    expect(await install("0".repeat(64))).toMatchObject({
      phase: "failed",
      error: "Claude Code didn't install. Check your internet connection and try again.",
    });
    // Neither attempt so far may have started the script, and only one of the two has given a
    // warning.
    expect(existsSync(join(home, "ran"))).toBe(false);
    expect(warn).toHaveBeenCalledTimes(1);
    // Now the digest is that of the exact text the server sends, so the same script is run.
    expect(await install(createHash("sha256").update(script).digest("hex"))).toMatchObject({ phase: "done" });
    expect(page.pushes.at(-1)).toMatchObject({ harnesses: [{ version: "9.8.7", defaultModel: "opus" }, {}] });
  } finally {
    warn.mockRestore();
    server.close();
  }
});

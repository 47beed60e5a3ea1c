/*
 * Tests the link between assistants and open projects from both ends. `start` runs the
 * application's side in this process on a temporary home folder, `openTab` plays the pages that
 * offer projects, and `post` talks to the link over HTTP as a client would. `assistant` prepares
 * the real MCP script as a child process, which finds the application through the link file in the
 * same home. The tests share `home`, `end` and `handlers`, which are set anew as a test begins and
 * starts the application.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { createServer, get } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { dirname, join, resolve } from "node:path";
import type { AiLinkCall, AiLinkInstallAnswer, AiLinkSetupInfo } from "@contracts/ai-link";
import { Client } from "@modelcontextprotocol/sdk/client/index.js";
import { StdioClientTransport } from "@modelcontextprotocol/sdk/client/stdio.js";
import { ToolListChangedNotificationSchema } from "@modelcontextprotocol/sdk/types.js";
import { transformWithOxc } from "vite";
import { afterEach, beforeEach, expect, it } from "vitest";
import {
  type Facts,
  type Ground,
  type PageView,
  type ProcessGone,
  type Sender,
  signalSource,
} from "../../ground";
import { until } from "../../ground/testing";
import { MainBridge, type RequestHandler } from "../../main/main-bridge";
import { aiLinkArea } from "./area";

let home: string;
/**
 * Has to bear being called twice: one test ends the application in the middle of a call, and
 * `afterEach` does so again.
 */
let end: () => void;
let handlers: Record<string, RequestHandler>;

/** The application with this home folder. */
function start() {
  const bridge = new MainBridge({ onWire() {} });
  // Only these facts are given. The platform is fixed, whatever machine runs the tests, and the
  // command is what the assistant's entry is later expected to be made of.
  const facts = {
    homeFolder: home,
    platform: "linux",
    command: ["/bin/velk", "main.js"],
  } as unknown as Facts;
  const area = aiLinkArea({ bridge, ground: { facts } as Ground }, () => true);
  handlers = { ...area.handlers };
  end = () => area.end?.();
  // Not awaited; tests that need the address wait for it in `link`.
  void area.start?.();
}

const linkFile = () => join(home, ".velk", "ai-link.json");
async function link(): Promise<{ url: string; token: string }> {
  // A file left from before doesn't count: the first test puts "{}" there, which has no pid, so
  // the wait goes on until this process has written its own.
  await until(
    () => existsSync(linkFile()) && JSON.parse(readFileSync(linkFile(), "utf8")).pid === process.pid,
  );
  return JSON.parse(readFileSync(linkFile(), "utf8"));
}

/**
 * Counts on across tests, so no two pages share an id.
 */
let pages = 0;
/** A tab that offers a project, and what it is asked. */
function openTab(projectId: string, answer?: (call: AiLinkCall) => unknown, onlyChat = false) {
  // Kept so that `close` can fire it. The sources of the other page events are made in place and
  // never fire.
  const gone = signalSource();
  const calls: AiLinkCall[] = [];
  const view = {
    id: ++pages,
    gone: false,
    onGone: gone.on,
    onNewDocument: signalSource().on,
    onMoved: signalSource<string>().on,
    onProcessGone: signalSource<ProcessGone>().on,
    // Called when the application asks the page something. The reply carries the id of the call;
    // without `answer` the call stays open, so that a test can look at it or cut it off.
    tell(_: string, { data }: { data: AiLinkCall }) {
      calls.push(data);
      if (answer) void send("velk:ai-link-reply", { id: data.id, result: answer(data) });
    },
  } as unknown as PageView;
  // Passes the page as the sender, which is how the application can tell one tab's replies from
  // another's.
  const send = (channel: string, data: object) => handlers[channel]!(data, { view } as Sender);
  void send("velk:ai-link-attach", { on: true, projectId, onlyChat });
  return { calls, send, close: gone.tell };
}

async function post(body: string, more: Record<string, string> = {}) {
  const { url, token } = await link();
  // `more` comes last and so can replace the right token with a wrong one.
  const headers = { authorization: `Bearer ${token}`, ...more };
  const response = await fetch(`${url}/call`, { method: "POST", headers, body });
  return [response.status, await response.json()];
}
/**
 * Without a project, `JSON.stringify` leaves the field out, so the call names none.
 */
const call = (project?: string) =>
  post(JSON.stringify({ method: "call_tool", params: { name: "undo", project } }));

beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), "velk-link-"));
});
afterEach(() => {
  // The application ends before its folder is removed.
  end();
  rmSync(home, { recursive: true });
});

it("lets nobody in but who may read the link file", async () => {
  mkdirSync(dirname(linkFile()), { mode: 0o755 });
  writeFileSync(linkFile(), "{}", { mode: 0o644 });
  // The umask can take bits away from the mode given on writing; this sets it exactly. File and
  // folder thus begin readable by others, and starting must narrow both.
  chmodSync(linkFile(), 0o644);
  start();
  const { url } = await link();
  expect([linkFile(), dirname(linkFile())].map((path) => statSync(path).mode & 0o777)).toEqual([
    0o600, 0o700,
  ]);

  // An open tab makes the refusals below count: a request let through would show up in its calls.
  const tab = openTab("a");
  expect(await post("{}", { authorization: "Bearer guess" })).toEqual([401, { error: "Bad token" }]);
  // The token is right here, so it is the origin alone that gets the request refused. The next
  // check shows that even the link's own address isn't accepted as an origin.
  expect(await post("{}", { origin: "null" })).toMatchObject([403, {}]);
  expect((await fetch(`${url}/status`, { headers: { origin: url } })).status).toBe(403);
  // A web page whose name is led to this machine.
  const asPage = get(`${url}/status`, { headers: { host: "evil.example" } });
  expect((await once(asPage, "response"))[0].statusCode).toBe(403);
  // The path has to match exactly; a query makes it another one.
  expect((await fetch(`${url}/status?now`)).status).toBe(404);
  // Broken JSON and JSON that isn't an object get the same answer.
  for (const text of ["{", "null", "7"]) expect(await post(text)).toMatchObject([400, {}]);
  // One byte over 8 MiB. The sender gets no status at all: the request breaks off and `fetch`
  // rejects.
  await expect(post(" ".repeat(8 * 1024 * 1024 + 1))).rejects.toThrow("fetch failed");
  expect(tab.calls).toEqual([]);
  expect(await (await fetch(`${url}/status`)).json()).toEqual({ connected: true, projectId: "a" });
});

it("asks the tab of the named project, and answers each call once", async () => {
  start();
  expect(await call()).toMatchObject([
    503,
    { error: expect.stringContaining("No Velk project is connected") },
  ]);
  // Tab a answers at once, while b leaves its calls open.
  const a = openTab("a", ({ params }) => `a ${params.project}`);
  const b = openTab("b");
  // Left waiting on purpose, so that a call to a is answered while this one is still open.
  const waiting = call("b");
  await until(() => b.calls.length);
  expect(await call("a")).toEqual([200, { result: "a a" }]);
  expect(await call("c")).toMatchObject([503, { error: expect.stringContaining("this chat works in") }]);
  // Another tab can't answer in its place.
  a.send("velk:ai-link-reply", { id: b.calls[0]!.id, result: "forged" });
  // Closing the tab settles its open call. The error leaves open whether the step was applied,
  // since the tab had already been asked.
  b.close();
  expect(await waiting).toMatchObject([
    400,
    { error: expect.stringContaining("may or may not have been applied") },
  ]);
  expect(await call("b")).toMatchObject([503, {}]);
  // A call without a project goes to the tab that is left, and the project stays undefined in what
  // the tab receives.
  expect(await call()).toEqual([200, { result: "a undefined" }]);
  a.send("velk:ai-link-attach", { on: false, projectId: "a" });
  expect(await call("a")).toMatchObject([503, {}]);
});

it("lets only the application's own chat into a project where nobody else was let in", async () => {
  start();
  const byClient = (client: string, project?: string) =>
    post(JSON.stringify({ method: "call_tool", params: { name: "undo", client, project } }));
  openTab("open", () => "open");
  // Offered to the application's own chat only. It opens last, so the calls without a project
  // below also show that being newest doesn't bring an outsider in.
  openTab("chat", () => "chat", true);
  expect(await byClient("velk-chat", "chat")).toEqual([200, { result: "chat" }]);
  expect(await byClient("external", "chat")).toMatchObject([503, {}]);
  expect(await byClient("external")).toEqual([200, { result: "open" }]);
  const { url } = await link();
  // The status, which needs no token, doesn't name the chat's project either.
  expect(await (await fetch(`${url}/status`)).json()).toEqual({ connected: true, projectId: "open" });
});

/** An assistant, and how it reaches the application. */
async function assistant(env: Record<string, string> = {}) {
  // Only this one file is compiled, and it runs from the temporary home, where imports relative to
  // the project wouldn't resolve.
  const script = join(home, "velk-mcp.mjs");
  const source = resolve("mcp/velk-mcp.ts");
  writeFileSync(script, (await transformWithOxc(readFileSync(source, "utf8"), source)).code);
  const transport = new StdioClientTransport({
    command: process.execPath,
    args: [script],
    env: { HOME: home, ...env },
  });
  // Not connected yet, so a test can set its handlers first.
  return { script, transport, client: new Client({ name: "test", version: "1" }) };
}

it("tells a chat what can be done in its own tab, whatever others show", async () => {
  start();
  // Waits for the link file, so that the script finds the application as soon as it connects.
  await link();
  const describe = (name: string) => () => ({
    instructions: name,
    tools: [{ name, inputSchema: { type: "object" } }],
  });
  // The expected project opens first and for chats only; "film" is newer and open to everyone, yet
  // mustn't be the one described.
  openTab("boards", describe("sort"), true);
  openTab("film", describe("cut"));
  const { client, transport } = await assistant({
    VELK_MCP_CLIENT: "velk-chat",
    VELK_EXPECT_PROJECT: "boards",
  });
  await client.connect(transport);
  try {
    expect(client.getInstructions()).toBe("sort");
    expect((await client.listTools()).tools).toMatchObject([{ name: "sort" }]);
  } finally {
    // Closes the transport too, which ends the child process even when a check has failed.
    await client.close();
  }
});

it("gives assistants the tools once a project is open, and keeps them in the project that they looked at", async () => {
  // Connects before the application runs, to show that the tools can arrive later.
  const { client, transport } = await assistant();
  const changed = new Promise<void>((done) =>
    client.setNotificationHandler(ToolListChangedNotificationSchema, () => done()),
  );
  await client.connect(transport);
  const said = async (name: string) => {
    // The line separator U+2028 is allowed inside JSON text but counts as a line end for some
    // readers. Messages travel one to a line, so it must come through without splitting one.
    const { content, isError } = await client.callTool({ name, arguments: { text: "ü\u2028" } });
    return [(content as { text: string }[]).map(({ text }) => text).join(" "), isError];
  };
  try {
    expect((await client.listTools()).tools).toEqual([]);
    expect(await said("undo")).toEqual([expect.stringContaining("Velk is not running"), true]);
    start();
    await link();
    expect(await said("undo")).toEqual([
      expect.stringMatching(/No Velk project is connected.+let you in/),
      true,
    ]);
    // Describes one tool when asked to, and otherwise sends the parameters back, so the test can
    // read what reached the tab.
    const answer = ({ method, params }: AiLinkCall) =>
      method === "describe"
        ? { instructions: "Hello", tools: [{ name: "undo", inputSchema: { type: "object" } }] }
        : { content: [{ type: "text", text: JSON.stringify(params) }] };
    const a = openTab("a", answer);
    // Opening the first project has to bring this notification; without it the test would wait
    // here until it times out.
    await changed;
    expect((await client.listTools()).tools).toMatchObject([{ name: "undo" }]);
    // The assistant sent only the name and the arguments; the project and the client are added on
    // the way.
    const params = { name: "undo", arguments: { text: "ü\u2028" }, project: "a", client: "external" };
    // It began before there was a project, and hears only now how to work in one.
    expect((await said("undo"))[0]).toBe(`${JSON.stringify(params)} Hello`);
    expect((await said("undo"))[0]).toBe(JSON.stringify(params));
    openTab("b", answer);
    // The newer tab b doesn't draw the assistant away from a.
    expect((await said("undo"))[0]).toContain('"project":"a"');
    a.close();
    // With a closed, the step fails instead of landing in b unnoticed. Only `get_project` moves
    // the assistant on, says that this is another project, and later steps then go there.
    expect(await said("undo")).toEqual([expect.stringContaining("closed"), true]);
    expect((await said("get_project"))[0]).toMatch(/"project":"b".+another project/);
    expect((await said("undo"))[0]).toContain('"project":"b"');
    // Never answers, so the call is surely open when the application ends.
    const c = openTab("c");
    const cutOff = said("get_project");
    await until(() => c.calls.length);
    end();
    expect(await cutOff).toEqual([expect.stringContaining("may or may not have been applied"), true]);
  } finally {
    await client.close();
  }
});

it("warns an assistant that a step without an answer may still be under way", async () => {
  // Answers every request with 504 at once; the body is read and dropped.
  const slow = createServer((request, response) => {
    request.resume();
    response.writeHead(504).end(JSON.stringify({ error: "Velk did not answer in time." }));
  }).listen(0, "127.0.0.1");
  await once(slow, "listening");
  const { port } = slow.address() as AddressInfo;
  // The address comes from the environment, as the application isn't started and this home has no
  // link file.
  const env = { VELK_LINK_URL: `http://127.0.0.1:${port}`, VELK_EXPECT_PROJECT: "a" };
  const { client, transport } = await assistant(env);
  await client.connect(transport);
  try {
    const answer = await client.callTool({ name: "compose_frame", arguments: {} });
    // The server's own words come first, then the advice to look before repeating the step.
    expect(JSON.stringify(answer)).toMatch(/in time.+before you repeat it/);
  } finally {
    await client.close();
    slow.close();
  }
});

it("answers several messages together when they come so", async () => {
  const { script } = await assistant();
  const program = spawn(process.execPath, [script], {
    env: { HOME: home },
    stdio: ["pipe", "pipe", "inherit"],
  });
  // Takes the first thing printed, so an answer to the empty list sent ahead would be caught here
  // and fail the test.
  const answer = new Promise((told) => program.stdout.once("data", (line) => told(JSON.parse(String(line)))));
  const messages = [
    { id: 1, method: "ping" },
    { method: "notifications/initialized" },
    null,
    { id: 2, method: "x" },
  ];
  program.stdin.write(`[]\n${JSON.stringify(messages)}\n`);
  // Four messages, two answers: the notification and the null get none, and the array must have
  // just this length.
  expect(await answer).toMatchObject([
    { jsonrpc: "2.0", id: 1, result: {} },
    { id: 2, error: { message: "Method not found" } },
  ]);
  program.kill();
});

/**
 * The first part of the application's command, then the rest of it with the flag added.
 */
const ENTRY = { command: "/bin/velk", args: ["main.js", "--velk-mcp"], env: {} };
// Each case holds the settings before and after; null means that they must be refused and left
// alone. An empty file counts as no settings yet, an older entry of the same name is replaced, and
// everything else in the file stays.
it.each([
  ["", { mcpServers: { velk: ENTRY } }],
  [
    { theme: "dark", mcpServers: { velk: { command: "old" }, other: { command: "x" } } },
    { theme: "dark", mcpServers: { velk: ENTRY, other: { command: "x" } } },
  ],
  ["{ not JSON", null],
  [[1], null],
  [{ mcpServers: ["velk"] }, null],
])("adds itself to Claude Desktop's settings %j", async (before, after) => {
  start();
  const { claudeConfigPath: path } = (await handlers["velk:ai-link-setup"]!(
    undefined,
    {} as Sender,
  )) as AiLinkSetupInfo;
  mkdirSync(dirname(path), { recursive: true });
  const kept = join(home, "kept.json");
  const text = typeof before === "string" ? before : JSON.stringify(before);
  writeFileSync(kept, text);
  chmodSync(kept, 0o640);
  // The settings path is a link to a file elsewhere. The new settings must arrive in that file
  // with its mode unchanged, so replacing the link by a plain file would fail.
  symlinkSync(kept, path);
  const answer = (await handlers["velk:ai-link-install-claude"]!(
    undefined,
    {} as Sender,
  )) as AiLinkInstallAnswer;
  expect(answer).toMatchObject({ ok: after !== null, path });
  const info = await handlers["velk:ai-link-setup"]!(undefined, {} as Sender);
  expect(info).toMatchObject({ mcp: ENTRY, serverName: "velk", claudeInstalled: after !== null });
  if (after) {
    expect(JSON.parse(readFileSync(kept, "utf8"))).toEqual(after);
    expect(statSync(kept).mode & 0o777).toBe(0o640);
    // The copy made beforehand lies beside the link and holds the old text to the letter.
    expect(readFileSync(`${path}.before-velk`, "utf8")).toBe(text);
  } else expect([readFileSync(kept, "utf8"), existsSync(`${path}.before-velk`)]).toEqual([text, false]);
});

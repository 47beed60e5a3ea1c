import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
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
import { registerAiLinkHandlers } from "../ai-link/ai-link";
import { registerAiAgentHandlers } from "./agent";
import { resetAgentEnv } from "./environment/environment";

let home: string;
let end: () => void;
let handlers: Map<string, RequestHandler>;

/** A tab with an open project, which answers each tool after a moment. */
function openPage() {
  const pushes: AgentPush[] = [];
  const calls: AiLinkCall[] = [];
  const gone = signalSource();
  const view = {
    id: 1,
    gone: false,
    onGone: gone.on,
    onNewDocument: signalSource().on,
    onProcessGone: signalSource().on,
    tell(_: string, { channel, data }: { channel: string; data: AgentPush | AiLinkCall }) {
      if (channel === "velk:ai-agent-push") pushes.push(data as AgentPush);
      else answer(data as AiLinkCall);
    },
  } as unknown as PageView;
  const ask = async (channel: string, data: object) => handlers.get(channel)!(data, { view } as Sender);
  const answer = (call: AiLinkCall) => {
    if (call.method === "call_tool") calls.push(call);
    const tools = [{ name: "get_project", inputSchema: { type: "object" } }];
    const content = [
      { type: "text", text: `did ${call.params.name}` },
      { type: "image", data: "QUJD", mimeType: "image/png" },
    ];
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
    items: (chatId: string) => events(chatId).reduce<readonly ChatItem[]>(foldEvent, []),
    send: (text: string, more = {}) =>
      call("turn.send", { projectId: "p", harness: "claude", model: "default", text, ...more }),
    idle: (chatId: string) =>
      until(() => events(chatId).findLast((event) => event.type === "chat.updated")?.chat.status === "idle"),
  };
}

beforeAll(async () => {
  home = mkdtempSync(join(tmpdir(), "velk-agent-"));
  vi.stubEnv("HOME", home);
  const source = resolve("mcp/velk-mcp.ts");
  writeFileSync(
    join(home, "velk-mcp.mjs"),
    (await transformWithOxc(readFileSync(source, "utf8"), source)).code,
  );
});
beforeEach(async () => {
  vi.stubEnv("VELK_AGENT_PATH_PREFIX", resolve("tools/stand-in-agents"));
  resetAgentEnv();
  handlers = new Map();
  const bridge = new MainBridge({ onWire() {} });
  bridge.handle = (channel, handler) => handlers.set(channel, handler);
  const ending = signalSource();
  end = ending.tell;
  const facts = {
    homeFolder: home,
    dataFolder: join(home, "data"),
    platform: "linux",
    command: [process.execPath, join(home, "velk-mcp.mjs")],
  };
  const ground = { facts, life: { onEnding: ending.on } } as unknown as Ground;
  registerAiLinkHandlers(bridge, ground);
  registerAiAgentHandlers(bridge, ground);
  await until(() => existsSync(join(home, ".velk", "ai-link.json")));
});
afterEach(() => end());
afterAll(() => {
  vi.unstubAllEnvs();
  rmSync(home, { recursive: true, force: true });
});

it("has an agent work in the project, and keeps what was said", async () => {
  const page = openPage();
  const { chatId } = await page.send(
    '/call get_project {"depth": 2}\n/call get_guide {"topic": "brand"}\n/say Done',
  );
  await page.idle(chatId);
  expect(page.calls.map(({ params }) => params)).toEqual([
    { name: "get_project", arguments: { depth: 2 }, project: "p", client: "velk-chat" },
    { name: "get_guide", arguments: { topic: "brand" }, project: "p", client: "velk-chat" },
  ]);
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
  const [turn] = items[0]!.id.split(":");
  for (const { id, at, end } of items) {
    expect(id.startsWith(`${turn}:`)).toBe(true);
    expect(end).toBeGreaterThanOrEqual(at!);
  }
  const opened = { chat: { id: chatId, status: "idle", harness: "claude" }, items };
  expect(await page.call("chats.open", { chatId })).toMatchObject(opened);
  const folder = join(home, "data", "agent", "chats", "p");
  await until(() => readFileSync(join(folder, `${chatId}.json`), "utf8").includes('"status":"idle"'));
  expect(JSON.parse(readFileSync(join(folder, `${chatId}.json`), "utf8")).items).toEqual(items);
});

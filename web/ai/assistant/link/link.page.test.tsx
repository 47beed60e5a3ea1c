/*
 * Checks the link from end to end by mounting the connector in a page with the far side faked: a
 * socket class in place of the relay, and a recording bridge in place of the desktop process. The
 * relay test follows one link through calls, a lost connection, a takeover by another tab and a
 * new secret, and reads each step from the list of sockets made so far. Its steps build on each
 * other, so their order matters. The other tests cover the offer made for the chat alone and the
 * quoting of the setup command.
 */
import type { EditorEngine } from "@canvas/run";
import { createTestWorld } from "@document/world/core/testing";
import { EngineContext } from "@ui/controls";
import { Toaster } from "@ui/kit";
import { show } from "@ui/kit/testing";
import { ThemePreferenceProvider } from "@ui/theme";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
// The first call would have to wait for them.
import "../tools";
import { AiLinkConnector, availableCarriers, openLinkSetup } from ".";
import { claudeCodeCommand } from "./setup-texts";

/** The relay's end of each connection, in order. */
const relay: FakeSocket[] = [];
/**
 * Adds itself to the list on creation and then does nothing until the test opens, closes or asks,
 * so the test decides when each event happens.
 */
class FakeSocket {
  /**
   * The carrier compares readyState with WebSocket.OPEN before it sends; without this on the
   * replaced global it would drop its messages.
   */
  static readonly OPEN = 1;
  readyState = 0;
  sent: Record<string, unknown>[] = [];
  onopen = () => {};
  onclose = (_: { code: number }) => {};
  onmessage = (_: { data: string }) => {};
  constructor(readonly address: string) {
    relay.push(this);
  }
  open() {
    this.readyState = FakeSocket.OPEN;
    this.onopen();
  }
  send(text: string) {
    this.sent.push(JSON.parse(text));
  }
  async ask(method: string, params = {}) {
    // The number of messages so far serves as the id. After the hello it is 1, and since each ask
    // waits for its reply, the next one gets 2.
    const id = this.sent.length;
    this.onmessage({ data: JSON.stringify({ id, method, params }) });
    return vi.waitUntil(() => this.sent.find((message) => message.id === id));
  }
  /**
   * Without a code this counts as a lost connection, which the carrier retries. Code 4000 tells it
   * that another tab has the link.
   */
  close(code = 1006) {
    this.readyState = 3;
    this.onclose({ code });
  }
}

const pressButton = async (name: string) => {
  // Queried afresh on each try, because the dialog's code is loaded only when it is first shown.
  const buttons = () => [...document.querySelectorAll<HTMLElement>("[role=dialog] button")];
  (await vi.waitUntil(() => buttons().find(({ textContent }) => textContent === name))).click();
};

beforeEach(() => {
  localStorage.clear();
  vi.stubGlobal("WebSocket", FakeSocket);
});
afterEach(() => {
  // Also undoes the fake timers if a test fails while they are on.
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("answers assistants over the relay, and takes the link back from another tab", async () => {
  expect(availableCarriers()).toEqual([]);
  const world = createTestWorld();
  localStorage.setItem("velk.ai.bridge", "https://relay.example/");
  localStorage.setItem(`velk.link.${world.projectId}`, "1");
  const page = show(() => (
    <ThemePreferenceProvider>
      <EngineContext.Provider value={{ initialized: true, world } as unknown as EditorEngine}>
        <AiLinkConnector />
      </EngineContext.Provider>
      <Toaster />
    </ThemePreferenceProvider>
  ));
  // The trailing slash is gone and https has become wss. The secret is 32 random bytes: 44
  // characters in base64, of which one is padding that gets stripped, leaving 43.
  expect(relay[0]!.address).toMatch(/^wss:\/\/relay\.example\/app\/[\w-]{43}$/);
  relay[0]!.open();
  expect(relay[0]!.sent).toEqual([{ hello: { projectId: world.projectId } }]);
  // Broken JSON is ignored without a reply, and the ask after it shows that the link still works.
  relay[0]!.onmessage({ data: "{" });
  expect(await relay[0]!.ask("ping")).toMatchObject({ error: 'Unknown method "ping"' });
  const notices = () => [...document.querySelectorAll("[data-sonner-toast]")].map((one) => one.textContent);
  // Notices share one id, so the two frames show a single one, and get_project only looks. A
  // notice for add_text would have replaced the text expected below.
  for (const name of ["create_frame", "create_frame", "get_project", "add_text"]) {
    await relay[0]!.ask("call_tool", { name, arguments: { width: 640, height: 360 } });
  }
  await vi.waitUntil(() => notices().length);
  expect(notices()).toEqual(["AI: create frame"]);

  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  relay[0]!.close();
  // Exactly the carrier's retry delay, so the second socket exists at once.
  vi.advanceTimersByTime(3000);
  expect(relay).toHaveLength(2);
  // After a takeover no retry is planned, however long the wait; two tabs would otherwise keep
  // taking the link from each other.
  relay[1]!.close(4000);
  vi.advanceTimersByTime(60_000);
  vi.useRealTimers();
  expect(relay).toHaveLength(2);
  openLinkSetup();
  await pressButton("Use it in this tab");
  expect(relay[2]!.address).toBe(relay[0]!.address);
  await pressButton("Make a new link (the old one stops working)");
  // A changed secret runs the connector's effect again: its cleanup closes the old socket before
  // the new one is made.
  expect(relay[2]!.readyState).toBe(3);
  expect(relay[3]!.address).not.toBe(relay[0]!.address);
  page.dispose();
  expect(relay).toHaveLength(4);
});

test("lets the chat's agent go on in a project that was loaded anew, and nobody else", async () => {
  const world = createTestWorld();
  // Has to be there before the connector mounts, since it reads the stored project once, during
  // setup.
  sessionStorage.setItem("velk.link.chat", world.projectId);
  const sent: { channel: string; data: unknown }[] = [];
  const desktop = {
    on: () => () => {},
    send: async (_: string, request: (typeof sent)[0]) => sent.push(request),
  };
  vi.stubGlobal("desktop", desktop);
  const page = show(() => (
    <EngineContext.Provider value={{ initialized: true, world } as unknown as EditorEngine}>
      <AiLinkConnector />
    </EngineContext.Provider>
  ));
  // The link switch was never turned on in storage, so the remembered chat project alone causes
  // this offer, and onlyChat is true.
  expect(sent.map(({ data }) => data)).toContainEqual({
    on: true,
    projectId: world.projectId,
    onlyChat: true,
  });
  page.dispose();
  // The shared setup clears only localStorage.
  sessionStorage.clear();
});

test("writes a command that every shell takes", () => {
  // The path has a space, so it is quoted. The variable also has a dollar sign, which is escaped
  // because shells expand it inside double quotes. The plain argument stays bare.
  const mcp = { command: "/My apps/velk", args: ["--velk-mcp"], env: { FILE: "/a $b/c" } };
  expect(claudeCodeCommand({ mcp, serverName: "velk", claudeConfigPath: "", claudeInstalled: false })).toBe(
    'claude mcp add velk --env "FILE=/a \\$b/c" -- "/My apps/velk" --velk-mcp',
  );
});

/*
 * Tries the command-line server over a real socket in a temporary folder, with `send` as the
 * client and a fake page as the active tab. The test decides when that page has loaded, and so can
 * see the handshake wait for it. The server lives in its module's state, so it is stopped before
 * the folder goes.
 */
import { existsSync, mkdtempSync, rmSync, statSync, writeFileSync } from "node:fs";
import { connect } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { PageView } from "../ground";
import { isHeadless, startCliServer, stopCliServer } from "./cli-server";

let folder: string;
let path: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "velk-cli-"));
  path = join(folder, "s.sock");
});
afterEach(() => {
  stopCliServer();
  rmSync(folder, { recursive: true, force: true });
});

const send = (text: string): Promise<unknown> =>
  new Promise((told, failed) => {
    let answer = "";
    const socket = connect({ path, allowHalfOpen: true });
    socket.on("data", (piece) => (answer += piece));
    socket.on("end", () => told(JSON.parse(answer)));
    socket.on("error", failed);
    // Ending the writing half tells the server that the handshake is whole; it answers only then.
    socket.end(text);
  });

function fakePage() {
  const loaded: (() => void)[] = [];
  const page = {
    id: 1,
    loading: true,
    gone: false,
    crashed: false,
    tell: vi.fn(),
    bringToFront: async () => {},
    onLoaded: (listener: () => void) => {
      loaded.push(listener);
      return () => {};
    },
    // Each of these must return a function, since the wait for the page calls them all when it
    // ends.
    onLoadFailed: () => () => {},
    onGone: () => () => {},
    onProcessGone: () => () => {},
    onNewDocument: () => () => {},
    onMoved: () => () => {},
  };
  const load = () => {
    page.loading = false;
    for (const listener of loaded) listener();
  };
  return { page: page as unknown as PageView & typeof page, load };
}

it("hands a client to the active page once that has loaded, and to nobody else's", async () => {
  // Left by an application that ended badly.
  writeFileSync(path, "");
  const { page, load } = fakePage();
  const announced = vi.fn();
  await startCliServer(() => page, announced, path);
  // The umask 0o177 leaves 0o600 of 0o777: reading and writing for the owner alone.
  expect(statSync(path).mode & 0o777).toBe(0o600);
  expect(isHeadless()).toBe(false);
  const answered = send('{"port": 4000, "token": "a"}');
  // Connecting alone announces the client, so by now it is connected while the page still loads.
  await vi.waitFor(() => expect(announced).toHaveBeenCalledOnce());
  expect(page.tell).not.toHaveBeenCalled();
  load();
  expect(await answered).toEqual({ ok: true });
  expect(page.tell).toHaveBeenCalledWith("cli:connect", { port: 4000, token: "a", creates: [] });
  const refused = { ok: false, error: "Invalid handshake" };
  // A port that is no number, JSON cut short, and a null that can't be taken apart all end in the
  // same refusal.
  for (const text of ['{"port": "4000", "token": "a"}', '{"port": 4000', "null"])
    expect(await send(text)).toEqual(refused);
  page.gone = true;
  expect(await send('{"port": 4000, "token": "a"}')).toEqual({ ok: false, error: "No window" });

  // A second application leaves the first one's socket alone.
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  // It finds the first server listening and returns before removing the file, so `stopCliServer`
  // still closes the first.
  await startCliServer(() => undefined, announced, path);
  expect(warn).toHaveBeenCalledOnce();
  expect(existsSync(path)).toBe(true);
});

/*
 * Runs the desktop bridge and the file handles against a stub put on the window. What the client
 * sends is recorded and handed to the current test's `answer`, whose result goes back through the
 * listener that the client registered. The listeners outlive a test, while the requests and the
 * stub are renewed before each one.
 */
import { type DesktopBridge, MAIN_CHANNELS, type MainRequestEnvelope } from "@contracts/channels";
import { afterEach, beforeEach, expect, it } from "vitest";
import { MainBridgeClient } from "./bridge";
import { DesktopFileHandle, downloadFile, FILE_IMPORT_INPUT_ID } from "./files";

/**
 * One callback per wire: a client that binds later takes the place of the one before.
 */
const listeners = new Map<string, (payload: never) => void>();
const requests: MainRequestEnvelope[] = [];
let answer: (request: MainRequestEnvelope) => object | Promise<object>;
const hear = (wire: string, payload: unknown) => listeners.get(wire)!(payload as never);

beforeEach(() => {
  requests.length = 0;
  (window as { desktop?: DesktopBridge }).desktop = {
    platform: "linux",
    tabs: true,
    getPathForFile: () => "",
    on(wire, callback) {
      listeners.set(wire, callback);
      return () => {};
    },
    async send(_wire, payload) {
      const request = payload as MainRequestEnvelope;
      requests.push(request);
      // The answer is spread last, so its `ok: false` overrides the default and the call rejects.
      hear("main:response", { id: request.id, ok: true, ...(await answer(request)) });
    },
  };
});
afterEach(() => {
  delete (window as { desktop?: DesktopBridge }).desktop;
});

it("matches answers with their requests and keeps one handler per event", async () => {
  const client = new MainBridgeClient();
  answer = ({ data }) =>
    (data as { route: string }).route === "/" ? { data: 7 } : { ok: false, error: "no such thing" };
  expect(await client.call("tabs:create", { route: "/" })).toBe(7);
  await expect(client.call("tabs:create", { route: "bad" })).rejects.toThrow("no such thing");
  // A second answer to a settled id finds nothing pending and is dropped.
  hear("main:response", { id: requests[0]!.id, ok: true, data: 8 });

  const heard: string[] = [];
  const dropFirst = client.handle("tabs:notice", () => heard.push("first"));
  client.handle("tabs:notice", () => heard.push("second"));
  // The second handler has already replaced the first, so this removal must leave the channel
  // alone.
  dropFirst();
  hear("main:event", { channel: "tabs:notice" });
  hear("main:event", { channel: "tabs:other" });
  expect(heard).toEqual(["second"]);
});

it("refuses to ask where there is no desktop process", async () => {
  delete (window as { desktop?: DesktopBridge }).desktop;
  await expect(new MainBridgeClient().call("logs:get")).rejects.toThrow(
    "Main bridge unavailable: not running in desktop",
  );
});

it("fetches one file at a time and asks again after a failure", async () => {
  let underWay = 0;
  let broken = true;
  answer = async ({ channel, data }) => {
    expect(channel).toBe(MAIN_CHANNELS.FILE_TRANSFER);
    // Two overlapping transfers would make this 2; the wait below holds each one open long enough
    // for that to show.
    expect(++underWay).toBe(1);
    await new Promise((later) => setTimeout(later, 20));
    underWay--;
    const { absolutePath } = data as { absolutePath: string };
    if (absolutePath.endsWith("broken.png") && broken) return { ok: false, error: "gone" };
    const files = new DataTransfer();
    // The content is the path itself, which shows whose file came back. For "moved.png" it is
    // empty, and a size of 0 counts as no file.
    files.items.add(new File([absolutePath.endsWith("moved.png") ? "" : absolutePath], "x"));
    (document.getElementById(FILE_IMPORT_INPUT_ID) as HTMLInputElement).files = files.files;
    return {};
  };
  const one = new DesktopFileHandle("C:\\films\\one.png");
  const bad = new DesktopFileHandle("/films/broken.png");
  const two = new DesktopFileHandle("/films/two.png");
  // All four start together. Both calls on `one` share a promise, so only three requests go out,
  // and the failure in the middle must not block `two`.
  const [first, failure, second, again] = await Promise.all([
    one.getFile(),
    bad.getFile().catch((error: Error) => error.message),
    two.getFile(),
    one.getFile(),
  ]);
  expect([one.name, await first.text(), failure, await (second as File).text()]).toEqual([
    "one.png",
    "C:\\films\\one.png",
    "gone",
    "/films/two.png",
  ]);
  expect(again).toBe(first);
  expect(requests).toHaveLength(3);
  broken = false;
  // The failed promise was dropped from the handle, so this call sends a new request.
  expect(await (await bad.getFile()).text()).toBe("/films/broken.png");
  // What the browser makes of a path without a file.
  await expect(new DesktopFileHandle("/films/moved.png").getFile()).rejects.toThrow("no file at");
});

it("names downloads", async () => {
  const names: string[] = [];
  const click = HTMLAnchorElement.prototype.click;
  // Stands in for the real click, so that nothing is downloaded and only the name is kept.
  HTMLAnchorElement.prototype.click = function () {
    names.push(this.download);
  };
  try {
    const type = "image/png";
    // In turn: a plain blob keeps the given name, a File gains the extension of its type, "final"
    // already passes for an extension, a File without a given name uses its own, and a nameless
    // blob becomes "untitled".
    await downloadFile(new Blob(["x"], { type }), "report");
    await downloadFile(new File(["x"], "old", { type }), "report");
    await downloadFile(new File(["x"], "old", { type }), "report.final");
    await downloadFile(new File(["x"], "old.png", { type }));
    await downloadFile(new Blob(["x"]));
  } finally {
    HTMLAnchorElement.prototype.click = click;
  }
  expect(names).toEqual(["report", "report.png", "report.final", "old.png", "untitled"]);
});

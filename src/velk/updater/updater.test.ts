import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { AppUpdateState } from "@contracts/app-update";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { Desk, type Facts, type Sender, signalSource, type UpdateNews, type Updates } from "../../ground";
import { recordOnly } from "../../ground/outside";
import type { RequestHandler } from "../../main/main-bridge";
import { setupAppMenu } from "../menu/menu";
import { startAutoUpdater, type UpdaterOptions } from "./updater";

let folder: string;
beforeEach(() => {
  vi.useFakeTimers({ now: 0 });
  folder = mkdtempSync(join(tmpdir(), "velk-updater-"));
});
afterEach(() => {
  vi.useRealTimers();
  rmSync(folder, { recursive: true });
});

function setUp({
  isInstalled = true,
  isWritable = true,
  source = { feed: "http://a", key: "k" } as { feed: string; key: string } | null,
} = {}) {
  const desk = new Desk(recordOnly);
  const news = signalSource<UpdateNews>();
  const focused = signalSource();
  const shown = signalSource();
  const told: AppUpdateState[] = [];
  const mayEnd = vi.fn(async () => true);
  const updates = {
    onNews: news.on,
    folder,
    isWritable,
    givenUp: null,
    begin: vi.fn(),
    check: vi.fn(),
    install: vi.fn(),
    move: vi.fn(async () => {}),
  };
  const facts = {
    name: "Velk",
    version: "1.4.1",
    platform: "darwin",
    arch: "x64",
    logsFolder: folder,
  } as Facts;
  const updater = startAutoUpdater({
    ground: {
      desk,
      facts,
      panes: [],
      onPaneFocused: focused.on,
      onPaneShown: shown.on,
      life: { onEnding: signalSource().on } as UpdaterOptions["ground"]["life"],
      updates: isInstalled ? (updates as unknown as Updates) : null,
    },
    log: () => {},
    notify: (state) => told.push(state),
    mayEnd,
    source,
  });
  const handlers: Record<string, RequestHandler> = { ...updater.handlers };
  const actions = { updateItems: () => updater.updateMenuItems() } as Parameters<typeof setupAppMenu>[2];
  setupAppMenu(desk, facts, actions);
  return {
    desk,
    updates,
    mayEnd,
    told,
    focus: focused.tell,
    show: shown.tell,
    hear: (...heard: UpdateNews[]) => heard.forEach(news.tell),
    ask: (channel: string) => handlers[`velk:app-update-${channel}`]!(undefined, {} as Sender),
    choose: (item: string) => desk.choose("menu", ["Velk", item]),
    question: () => desk.state().questions.at(-1),
    log: () => readFileSync(join(folder, "updater.log"), "utf8"),
  };
}
const found: UpdateNews[] = [{ kind: "checking" }, { kind: "found" }];

it("looks for updates now and then, and tells every tab of one until a person puts it off", async () => {
  const { desk, updates, mayEnd, told, focus, hear, ask, choose, log } = setUp();
  expect(updates.begin).toHaveBeenCalledWith("http://a", "k");
  vi.advanceTimersByTime(29_999);
  expect(updates.check).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(updates.check).toHaveBeenCalledTimes(1);
  hear({ kind: "checking" }, { kind: "none" });
  focus();
  expect(updates.check).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(600_000);
  focus();
  expect(updates.check).toHaveBeenCalledTimes(2);
  hear({ kind: "checking" }, { kind: "failed", message: "no way there" });
  ask("restart");
  expect(updates.install).not.toHaveBeenCalled();

  vi.advanceTimersByTime(1_800_000);
  hear(...found, { kind: "ready", name: "Velk 1.4.2 " });
  ask("later");
  ask("later");
  expect(told).toEqual([
    { version: "v1.4.2", dismissed: false },
    { version: "v1.4.2", dismissed: true },
  ]);
  expect(ask("state")).toEqual(told[1]);
  expect(desk.state().questions).toEqual([]);
  expect(choose("velk-update-check")).toBe(false);
  // Some tab exports.
  mayEnd.mockResolvedValueOnce(false);
  ask("restart");
  expect(choose("Restart to Update")).toBe(true);
  await vi.waitFor(() => expect(updates.install).toHaveBeenCalledTimes(1));
  vi.advanceTimersByTime(3_600_000);
  expect(updates.check).toHaveBeenCalledTimes(3);
  expect(log()).toMatch(
    /--- session 1.4.1 \(x64\) ---[\s\S]*\[error\] updates: no way there\n[\s\S]*v1.4.2 downloaded/,
  );
});

it("answers whoever asks for updates, to the end", async () => {
  const { desk, updates, told, hear, choose, question } = setUp();
  /** Each sentence takes the place of the one before. */
  const message = () => {
    expect(desk.openQuestions).toHaveLength(1);
    return question();
  };
  const cases: [UpdateNews, string][] = [
    [{ kind: "none" }, "Velk 1.4.1 is up to date."],
    [{ kind: "failed", message: "no way there" }, "Could not check for updates."],
  ];
  for (const [news, sentence] of cases) {
    choose("Check for Updates…");
    hear({ kind: "checking" }, news);
    expect(message()).toMatchObject({ message: sentence });
    desk.answer(0);
  }
  choose("Check for Updates…");
  choose("Check for Updates…");
  expect(message()).toMatchObject({ message: "Already checking for updates…" });
  hear(...found);
  expect(message()).toMatchObject({ message: "An update is available." });
  hear({ kind: "ready", name: "Velk 1.4.2" });
  expect(message()).toMatchObject({ message: "Velk v1.4.2 is ready to install." });
  // The dialog stands in for the notice.
  expect(told).toEqual([{ version: "v1.4.2", dismissed: true }]);
  desk.answer(0);
  await vi.waitFor(() => expect(updates.install).toHaveBeenCalled());
});

it.each([
  [{ isInstalled: false }, "Updates are only available in the installed app."],
  [{ source: null }, "Updates are unavailable in this build."],
  [{ isWritable: false }, "Velk can't update where it is."],
])("says why it can't update: %o", (world, sentence) => {
  const { updates, choose, question } = setUp(world);
  vi.advanceTimersByTime(30_000);
  expect(updates.check).toHaveBeenCalledTimes("isWritable" in world ? 1 : 0);
  choose("Check for Updates…");
  expect(question()).toMatchObject({ message: sentence });
});

it("offers to move once its window shows, and says how when that fails", async () => {
  const { desk, updates, show, question } = setUp({ isWritable: false });
  expect(question()).toBeUndefined();
  show();
  updates.move.mockRejectedValue(new Error("no room"));
  desk.answer(0);
  await vi.waitFor(() => expect(question()).toMatchObject({ message: "Velk couldn't move itself." }));
});

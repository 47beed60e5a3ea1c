import { expect, it } from "vitest";
import { Desk, type PageView, type ProcessGone, signalSource } from "../../ground";
import { recordOnly } from "../../ground/outside";
import { ExportStatus } from "./export-status";
import { ringBitmap } from "./progress-ring";
import { setupTray } from "./tray";

function setUp() {
  const desk = new Desk(recordOnly);
  const world = { focused: false, forward: 0, cancelled: [] as number[] };
  const status = new ExportStatus({
    bridge: { emit() {} },
    desk,
    ownsContents: ({ id }) => id < 9,
    onChange: (running) => tray.showTrayExports(running),
    focusApp: () => world.forward++,
    hasFocus: () => world.focused,
  });
  const tray = setupTray(desk, { name: "Velk", platform: "darwin" }, status, {
    open() {},
    newTab() {},
    cancelExport: ({ id }) => world.cancelled.push(id),
    quit() {},
    updateItems: () => [{ label: "Check for Updates…" }],
  });
  const tab = (id: number) => {
    const gone = signalSource();
    const view = {
      id,
      onGone: gone.on,
      onNewDocument: signalSource().on,
      onMoved: signalSource<string>().on,
      onProcessGone: signalSource<ProcessGone>().on,
    } as unknown as PageView;
    return {
      tell: (update: object) => status.hear(view, update),
      runs: (label: string, percent: unknown, more = {}) =>
        status.hear(view, { state: "running", label, percent, ...more }),
      reveal: (path: unknown) => status.revealExport(path),
      close: gone.tell,
    };
  };
  const menu = () =>
    desk
      .state()
      .tray!.menu!.filter(({ separator }) => !separator)
      .map(({ label }) => label)
      .slice(0, -4);
  return { desk, world, tab, menu };
}

it("shows running exports until their tabs end or go", () => {
  const { desk, world, tab, menu } = setUp();
  const [one, two, stranger] = [tab(1), tab(2), tab(9)];
  one.runs("A", 20, { timeLeft: "2 min left" });
  two.runs("B", 61);
  stranger.runs("C", 0);
  expect(desk.state()).toMatchObject({ awake: true, tray: { hint: "Velk — exporting 2 videos" } });
  expect(menu()).toEqual([
    "Exporting “A” — 20%",
    "2 min left",
    "Cancel “A”",
    "Exporting “B” — 61%",
    "Cancel “B”",
  ]);
  expect(desk.choose("tray", ["Cancel “B”"])).toBe(true);
  expect(world.cancelled).toEqual([2]);
  one.close();
  two.runs("B", 400, { phase: "finalizing", timeLeft: "1 s", batch: { index: 3, total: 5 } });
  expect(menu()).toEqual(["Finishing 3 of 5…", "Cancel Export"]);
  two.tell({ state: "done", outcome: "canceled", title: "x" });
  expect(desk.state()).toMatchObject({ awake: false, tray: { hint: "Velk" }, notifications: [] });
});

it("tells of a finished export outside the window, and shows only files that exports made", () => {
  const { desk, world, tab, menu } = setUp();
  const one = tab(1);
  one.runs("Scene 1", 99);
  const done = { state: "done", outcome: "success", title: "Exported", path: "/films/Scene 1.mp4" };
  one.tell({ ...done, body: "“Scene 1” | 1080 × 1920 MP4, 24 MB" });
  expect(menu()).toEqual(["Exported “Scene 1”", "1080 × 1920 MP4, 24 MB", "Show in Finder"]);
  const [notification] = desk.state().notifications;
  desk.pressNotification(notification!.id);
  expect([one.reveal("/etc/passwd"), one.reveal(7), desk.state().opened]).toEqual([
    false,
    false,
    ["/films/Scene 1.mp4"],
  ]);
  one.tell({ state: "done", outcome: "failed", title: "Export failed" });
  desk.pressNotification(desk.state().notifications[0]!.id);
  expect(world.forward).toBe(1);
  world.focused = true;
  one.tell({ state: "done", outcome: "failed", title: "Export failed" });
  expect(desk.state().notifications).toEqual([]);
});

it("fills the ring clockwise from the top", () => {
  const alpha = (fraction: number, x: number, y: number) => ringBitmap(fraction)[(y * 36 + x) * 4 + 3];
  const [right, left] = [
    [30, 18],
    [5, 18],
  ] as const;
  expect([alpha(0.5, ...right), alpha(0.5, ...left)]).toEqual([255, 76]);
  expect([alpha(Number.NaN, ...right), alpha(1, ...left), alpha(1, 18, 18)]).toEqual([76, 255, 0]);
});

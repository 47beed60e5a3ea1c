/*
 * Runs one export from start to end against a stubbed desktop bridge and compares everything that
 * was sent. Fake timers control the gaps between updates. The running export lives in module
 * state, so the test has to end it.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import {
  beginDesktopExportStatus,
  endDesktopExportStatus,
  isExportRunning,
  updateDesktopExportStatus,
} from "./desktop-status";

const sent: object[] = [];
beforeEach(() => {
  vi.useFakeTimers({ now: 1000 });
  sent.length = 0;
  const send = (_wire: string, { data }: { data: object }) => sent.push(data);
  vi.stubGlobal("desktop", { on: () => () => {}, send });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("the desktop hears of changes, at most four times a second, and only while an export runs", () => {
  updateDesktopExportStatus(5);
  beginDesktopExportStatus("Title", { index: 2, total: 3 }, "/films/Title.mp4");
  const running = {
    state: "running",
    label: "Title",
    batch: { index: 2, total: 3 },
    path: "/films/Title.mp4",
  };
  // The 8 comes 100 ms after the 3 went out and is held back. The 9 comes 300 ms after it and
  // passes. 9.2 rounds to the same 9 and is dropped, until the new phase makes a difference.
  for (const [wait, percent, phase] of [
    [10, 3.4, "encoding"],
    [100, 8, "encoding"],
    [200, 9, "encoding"],
    [900, 9.2, "encoding"],
    [900, 9, "finalizing"],
  ] as const) {
    vi.advanceTimersByTime(wait);
    updateDesktopExportStatus(percent, phase);
  }
  expect(isExportRunning()).toBe(true);
  const end = { outcome: "success", title: "Export finished" } as const;
  endDesktopExportStatus(end);
  // The first call cleared the running export, so neither this one nor the update after it sends
  // anything.
  endDesktopExportStatus(end);
  updateDesktopExportStatus(50);
  expect(isExportRunning()).toBe(false);
  expect(sent).toEqual([
    { ...running, percent: 0 },
    { ...running, percent: 3, phase: "encoding" },
    { ...running, percent: 9, phase: "encoding" },
    { ...running, percent: 9, phase: "finalizing" },
    { state: "done", ...end },
  ]);
});

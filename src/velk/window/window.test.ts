import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, expect, it, vi } from "vitest";
import { Desk, type Facts } from "../../ground";
import { recordOnly } from "../../ground/outside";
import { createBackdropApplier, MACOS_BACKDROP, MACOS_BACKDROP_LIGHT } from "./window-backdrop";
import { WindowTheme } from "./window-theme";

afterEach(() => {
  vi.useRealTimers();
});

it("keeps the theme that pages report", () => {
  const dataFolder = mkdtempSync(join(tmpdir(), "velk-theme-"));
  const start = (prefersDark: boolean) => {
    const desk = new Desk({ ...recordOnly, prefersDark: () => prefersDark });
    const apply = vi.fn();
    const theme = new WindowTheme({ desk, facts: { dataFolder } as Facts }, apply);
    return { desk, theme, apply, report: (data: unknown) => theme.report(data) };
  };
  const { desk, theme, apply, report } = start(true);
  expect(theme.windowBackdropRecipe()).toBe(MACOS_BACKDROP);
  for (const wrong of [undefined, { theme: "system" }, { preference: "dark" }]) report(wrong);
  report({ theme: "light", preference: "system" });
  expect([theme.windowBackdropRecipe(), apply.mock.calls.length]).toEqual([MACOS_BACKDROP_LIGHT, 1]);
  report({ theme: "light", preference: "light" });
  expect([desk.scheme, apply.mock.calls.length]).toEqual(["light", 1]);
  expect(readFileSync(join(dataFolder, "velk-window-theme.json"), "utf8")).toBe(
    '{"theme":"light","source":"light"}',
  );
  const next = start(true);
  expect([next.desk.scheme, next.theme.windowBackdropRecipe()]).toEqual(["light", MACOS_BACKDROP_LIGHT]);
  rmSync(dataFolder, { recursive: true });
});

it("gives up on a backdrop after eleven attempts, and in silence when the window hides", () => {
  vi.useFakeTimers();
  const window = { gone: false, visible: true };
  const setBackdrop = vi.fn(() => false);
  const warn = vi.fn();
  const apply = createBackdropApplier(() => window, setBackdrop, warn);
  apply();
  vi.runAllTimers();
  expect([setBackdrop.mock.calls.length, warn.mock.calls.length]).toEqual([11, 1]);
  expect(setBackdrop).toHaveBeenLastCalledWith(window, 80, 0.07, 0.07, 0.07, 0.9);
  apply();
  window.visible = false;
  vi.runAllTimers();
  expect([setBackdrop.mock.calls.length, warn.mock.calls.length]).toEqual([12, 1]);
});

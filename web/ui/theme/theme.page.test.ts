/*
 * Tests reading, watching and writing the theme preference against the browser's real
 * `localStorage`. Each test gets an empty storage and a fresh copy of the module, and leaves its
 * watcher in `stop` to be ended afterwards.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";

type Preference = typeof import("./preference");
let theme: Preference;
let stop: (() => void) | undefined;

beforeEach(async () => {
  localStorage.clear();
  // The module keeps the last known value and an override in variables, which would otherwise
  // carry over into the next test.
  vi.resetModules();
  theme = await import("./preference");
});
afterEach(() => {
  stop?.();
  vi.restoreAllMocks();
});

/**
 * Browsers send `storage` only to other pages, so the event is made by hand. A null key is what
 * `clear()` reports.
 */
const fromAnotherPage = (key: string | null, value?: string) => {
  if (key && value) localStorage.setItem(key, value);
  else localStorage.clear();
  window.dispatchEvent(new StorageEvent("storage", { key }));
};

test("is dark until something else is chosen, and reads the older key behind an invalid one", () => {
  expect(theme.readThemePreference()).toBe("dark");
  localStorage.setItem(theme.VELK_THEME_STORAGE_KEY, "blue");
  localStorage.setItem(theme.LEGACY_ORVEL_THEME_STORAGE_KEY, "light");
  expect(theme.readThemePreference()).toBe("light");
});

test("reports a change from another page once", () => {
  const report = vi.fn();
  stop = theme.watchThemePreference(report);
  fromAnotherPage(theme.VELK_THEME_STORAGE_KEY, "light");
  window.dispatchEvent(new Event("focus"));
  // Neither event adds a report: on focus the value is still "light", and "blue" is no valid
  // theme.
  window.dispatchEvent(new CustomEvent(theme.VELK_THEME_CHANGED, { detail: "blue" }));
  expect(report.mock.calls).toEqual([["light"]]);
});

test("keeps a choice that storage refuses, until another page clears it", () => {
  const report = vi.fn();
  stop = theme.watchThemePreference(report);
  vi.spyOn(Storage.prototype, "setItem").mockImplementation(() => {
    throw new DOMException("full", "QuotaExceededError");
  });
  theme.writeThemePreference("system");
  expect(theme.readThemePreference()).toBe("system");
  // The null key drops the override, and the empty storage then reads as "dark".
  fromAnotherPage(null);
  expect(theme.readThemePreference()).toBe("dark");
  expect(report.mock.calls).toEqual([["system"], ["dark"]]);
});

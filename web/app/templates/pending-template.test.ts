/*
 * Checks how a stored template request is handed out, with times passed in as arguments so that no
 * clock is needed.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { storePendingTemplate, takeFeaturedTemplateRequest } from "./pending-template";

/**
 * Stands in for localStorage, and lets a test see whether the entry is really gone.
 */
const kept = new Map<string, string>();
beforeEach(() => {
  vi.stubGlobal("localStorage", {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => void kept.set(key, value),
    removeItem: (key: string) => void kept.delete(key),
  });
});
afterEach(() => {
  kept.clear();
  vi.unstubAllGlobals();
});

const MINUTE = 60_000;

test("a template waits for its own project, for half an hour, and is given once", () => {
  // Stored at time 0, it is still valid at exactly 30 minutes, and the refused project before that
  // leaves it in place.
  storePendingTemplate("ours", "globe-01", true, 0);
  expect(takeFeaturedTemplateRequest("another", 10 * MINUTE)).toBe(null);
  expect(takeFeaturedTemplateRequest("ours", 30 * MINUTE)).toMatchObject({ slug: "globe-01", fresh: true });
  expect(takeFeaturedTemplateRequest("ours", 30 * MINUTE)).toBe(null);

  storePendingTemplate("ours", "globe-01", false, 0);
  // At 31 minutes it has expired, so even another project's call removes it.
  expect(takeFeaturedTemplateRequest("another", 31 * MINUTE)).toBe(null);
  expect(kept.size).toBe(0);
});

test.each(["{", "null", '{"projectId":"ours","slug":7,"at":0}'])("%s is no template", (text) => {
  kept.set("velk:pending-template", text);
  expect(takeFeaturedTemplateRequest("ours", 0)).toBe(null);
});

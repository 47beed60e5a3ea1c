/*
 * Checks the list of saved easings against a localStorage kept in a Map: naming and order, lookup
 * by shape, and the takeover of older easings. The tests share one module instance, so its list is
 * emptied before each of them. The last test lends its own functions to the slots from which the
 * takeover reads.
 */
import { lendSlots } from "@ground/basics";
import { beforeEach, expect, test, vi } from "vitest";

const stored = new Map<string, string>();
vi.stubGlobal("localStorage", {
  getItem: (key: string) => stored.get(key) ?? null,
  setItem: (key: string, value: string) => void stored.set(key, value),
  removeItem: (key: string) => void stored.delete(key),
});
/**
 * Imported dynamically because a static import would be evaluated before localStorage is stubbed.
 */
const {
  addCustomBezierEasing,
  addCustomSpringEasing,
  deleteCustomEasing,
  findCustomBezierEasing,
  findCustomSpringEasing,
  getCustomEasings,
  mergeFirstGenerationEasings,
  firstGenerationEasings,
  renameCustomEasing,
} = await import("./custom-easings");

const names = () => getCustomEasings().map(({ name }) => name);
beforeEach(() => {
  for (const { id } of getCustomEasings()) deleteCustomEasing(id);
});

test("new easings take the first free number and stand first", () => {
  const first = addCustomBezierEasing(0.42, 0, 0.58, 1);
  addCustomSpringEasing(0.3, 220);
  addCustomBezierEasing(0, 0, 1, 1);
  // Index 1 is the spring, "Custom 2". Its new name frees that number, which the next easing then
  // takes, while the blank name given to the first changes nothing.
  renameCustomEasing(getCustomEasings()[1].id, `  ${"x".repeat(100)}`);
  renameCustomEasing(first.id, "   ");
  expect(names()).toEqual(["Custom 3", "x".repeat(80), "Custom 1"]);
  expect(addCustomSpringEasing(0.5, 1).name).toBe("Custom 2");
  expect(stored.get("velk.preferences.customEasings")).toContain("Custom 3");
});

test("curves are found by their handles, springs by their exact shape", () => {
  addCustomSpringEasing(0.3, 220);
  expect(findCustomBezierEasing(0, 0, 1, 1)).toBeUndefined();
  // 0.4205 is 0.0005 away from 0.42 and matches; from 0.419 it is 0.0015 away and doesn't.
  const curve = addCustomBezierEasing(0.4205, 0, 0.58, 1);
  expect(findCustomBezierEasing(0.42, 0, 0.58, 1)).toEqual(curve);
  expect(findCustomBezierEasing(0.419, 0, 0.58, 1)).toBeUndefined();
  expect(findCustomSpringEasing(0.3, 220)?.name).toBe("Custom 1");
  expect(findCustomSpringEasing(0.30001, 220)).toBeUndefined();
});

test("easings of the first generation come over once", async () => {
  const curve = { h1x: 0, h1y: 0, h2x: 1, h2y: 1 };
  const fetchEasings = vi.fn(
    async (): Promise<unknown[]> => [{ id: "old", name: " ", ...curve }, { id: "bad" }],
  );
  fetchEasings.mockRejectedValueOnce(new Error("offline"));
  vi.spyOn(console, "warn").mockImplementationOnce(() => {});
  lendSlots(firstGenerationEasings, { signedInUserId: async () => "me", fetchEasings });
  await mergeFirstGenerationEasings();
  expect(names()).toEqual([]);
  await mergeFirstGenerationEasings();
  // The first call fails and leaves the way open, the second merges, and this third one stops
  // before fetching, hence two fetches.
  await mergeFirstGenerationEasings();
  expect(names()).toEqual(["Custom"]);
  expect(fetchEasings).toHaveBeenCalledTimes(2);
});

/*
 * Checks the saved easings against a localStorage that is a plain Map, so that a test can read
 * what was written. The list and its log of changes outlast a test, so both are emptied before
 * each one.
 */
import { lendSlots } from "@engine/basics";
import { beforeEach, expect, test, vi } from "vitest";

const stored = new Map<string, string>();
vi.stubGlobal("localStorage", {
  getItem: (key: string) => stored.get(key) ?? null,
  setItem: (key: string, value: string) => void stored.set(key, value),
  removeItem: (key: string) => void stored.delete(key),
});
/**
 * Static imports are evaluated before the stub above, so the module is imported here, once
 * localStorage has been replaced.
 */
const {
  addCustomBezierEasing,
  addCustomSpringEasing,
  applyCustomEasingOps,
  customEasingStore,
  deleteCustomEasing,
  findCustomBezierEasing,
  findCustomSpringEasing,
  getCustomEasings,
  mergeFirstGenerationEasings,
  firstGenerationEasings,
  renameCustomEasing,
  setCustomEasings,
} = await import("./custom-easings");

const names = () => getCustomEasings().map(({ name }) => name);
beforeEach(() => {
  // Setting the list writes no log entry, so the log has to be emptied by its own key.
  stored.delete("velk.customEasings.ops");
  setCustomEasings([]);
});

test("new easings take the first free number and stand first", () => {
  const first = addCustomBezierEasing(0.42, 0, 0.58, 1);
  addCustomSpringEasing(0.3, 220);
  addCustomBezierEasing(0, 0, 1, 1);
  renameCustomEasing(getCustomEasings()[1].id, `  ${"x".repeat(100)}`);
  renameCustomEasing(first.id, "   ");
  expect(names()).toEqual(["Custom 3", "x".repeat(80), "Custom 1"]);
  // The rename freed number 2; the blank name was ignored, so 1 and 3 are still taken.
  expect(addCustomSpringEasing(0.5, 1).name).toBe("Custom 2");
  expect(JSON.parse(stored.get("velk.customEasings")!).value).toHaveLength(4);
  expect(customEasingStore.ops()).toHaveLength(5);
});

test("curves are found by their handles, springs by their exact shape", () => {
  addCustomSpringEasing(0.3, 220);
  // A spring is stored with the handles 0, 0, 1, 1 as well, and the curve lookup must skip it.
  expect(findCustomBezierEasing(0, 0, 1, 1)).toBeUndefined();
  const curve = addCustomBezierEasing(0.4205, 0, 0.58, 1);
  // 0.4205 is 0.0005 away from 0.42, within the tolerance of 0.001, but 0.0015 away from 0.419.
  expect(findCustomBezierEasing(0.42, 0, 0.58, 1)).toEqual(curve);
  expect(findCustomBezierEasing(0.419, 0, 0.58, 1)).toBeUndefined();
  expect(findCustomSpringEasing(0.3, 220)?.name).toBe("Custom 1");
  expect(findCustomSpringEasing(0.30001, 220)).toBeUndefined();
});

test("the log brings another device's list up to date", () => {
  const entry = (id: string) => ({ id, name: id, h1x: 0, h1y: 0, h2x: 1, h2y: 1 });
  const [a, b, c] = ["a", "b", "c"].map(entry);
  expect(
    applyCustomEasingOps(
      [a, b, c],
      [
        { on: true, entry: b },
        { on: false, id: "a" },
      ],
    ),
  ).toEqual([b, c]);
  // Deleting an unknown id is logged too. Of 305 entries the log keeps the last 300, ids 5 to 304,
  // so settling 298 leaves two.
  for (let count = 0; count < 305; count++) deleteCustomEasing(String(count));
  customEasingStore.settleOps(298);
  expect(customEasingStore.ops()).toEqual([
    { on: false, id: "303" },
    { on: false, id: "304" },
  ]);
  customEasingStore.replaceAll([a, { ...b, h1x: Number.NaN }, { ...c, spring: {} }, null]);
  expect(getCustomEasings()).toEqual([a]);
});

test("easings of the first generation come over once", async () => {
  const curve = { h1x: 0, h1y: 0, h2x: 1, h2y: 1 };
  const fetchEasings = vi.fn(
    async (): Promise<unknown[]> => [{ id: "old", name: " ", ...curve }, { id: "bad" }],
  );
  // The failed fetch does not mark the account as merged, so the second call fetches again; the
  // third stops at the mark.
  fetchEasings.mockRejectedValueOnce(new Error("offline"));
  vi.spyOn(console, "warn").mockImplementationOnce(() => {});
  lendSlots(firstGenerationEasings, { signedInUserId: async () => "me", fetchEasings });
  await mergeFirstGenerationEasings();
  expect(names()).toEqual([]);
  await mergeFirstGenerationEasings();
  await mergeFirstGenerationEasings();
  expect(names()).toEqual(["Custom"]);
  expect(fetchEasings).toHaveBeenCalledTimes(2);
});

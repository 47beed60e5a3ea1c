/*
 * Puts a list and a switch through changes of owner and answers of the account, with a map as
 * `localStorage`. Both preferences live as long as the module, so each test starts by handing them
 * to nobody and emptying the map.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { createPreferenceList, createPreferenceSwitch, givePreferencesTo } from "./preferences";

const stored = new Map<string, string>();
// The settings store takes `localStorage` when it is first used, not on import, so stubbing it
// here is early enough.
vi.stubGlobal("localStorage", {
  getItem: (key: string) => stored.get(key) ?? null,
  setItem: (key: string, value: string) => void stored.set(key, value),
});

const isEntry = (value: unknown) => typeof value === "string";
const colours = createPreferenceList("colours", { isEntry, most: 4 });
const numbers = createPreferenceSwitch("numbers");
const unsentBy = (owner: string) => colours.unsent(owner).map(({ id, now }) => (now ? `+${id}` : `-${id}`));

beforeEach(() => {
  // Must come before the clearing: with the map already empty, the owner would seem unchanged and
  // the signals would keep the last test's values.
  givePreferencesTo(null);
  stored.clear();
});

test("what a person had not sent waits for them, and only nobody's goes to the next one", () => {
  colours.put("nobody's");
  givePreferencesTo("ada");
  colours.put("ada's");
  givePreferencesTo(null);
  expect(colours.value()).toEqual([]);
  colours.put("new");
  colours.put("regretted");
  // With neither owner nor account value, taking something back only drops the earlier change, so
  // ben gets no "-regretted".
  colours.remove("regretted");
  numbers.set(true);
  numbers.set(false);
  givePreferencesTo("ben");
  expect([colours.value(), unsentBy("ben"), unsentBy("ada")]).toEqual([["new"], ["+new"], []]);
  expect(numbers.unsent("ben")).toEqual([]);
  givePreferencesTo("ada");
  expect([colours.value(), unsentBy("ben")]).toEqual([["ada's", "nobody's"], []]);
});

test("changes made during a request are laid over the account's answer", () => {
  givePreferencesTo("ada");
  colours.adopt("ada", ["red", "green"], []);
  colours.put("blue");
  colours.remove("green");
  const sent = colours.unsent("ada");
  const merged = colours.merge(["teal", "green"], sent);
  // Made after `sent` was read, so its stamp is new: `adopt` drops the two sent changes and lays
  // "-blue" over blue and teal.
  colours.remove("blue");
  colours.adopt("ada", merged, sent);
  expect([colours.value(), unsentBy("ada")]).toEqual([["teal"], ["-blue"]]);
  colours.adopt("ben", ["late"], []);
  expect(colours.value()).toEqual(["teal"]);
});

test("keeps what a newer version of the application has saved, and the newest of too many", () => {
  givePreferencesTo("ada");
  colours.adopt("ada", [{ id: "newer" }, "red"], []);
  colours.put("blue");
  expect(colours.value()).toEqual(["blue", "red"]);
  // Blue in front makes five entries, and the limit of four cuts off "b".
  expect(colours.merge([{ id: "newer" }, "red", "a", "b"], colours.unsent("ada"))).toEqual([
    "blue",
    { id: "newer" },
    "red",
    "a",
  ]);
});

import { expect, test } from "vitest";
import { keysLabel, keysOf, normalizeKeys } from "./keys";

const press = (key: string, held: string[] = [], code = "") => ({
  key,
  code,
  metaKey: held.includes("meta"),
  ctrlKey: held.includes("ctrl"),
  altKey: held.includes("alt"),
  shiftKey: held.includes("shift"),
  getModifierState: (name: string) => name === "AltGraph" && held.includes("third"),
});

test.each([
  ["Mod+Z", press("z", ["ctrl"])],
  ["Mod+Z", press("Z", ["meta"])],
  ["Shift+Mod+Z", press("Z", ["meta", "shift"])],
  // Option changes the letter that is written.
  ["Alt+Mod+G", press("©", ["meta", "alt"], "KeyG")],
  // Another script.
  ["Mod+Z", press("я", ["ctrl"], "KeyZ")],
  // Shift only serves to reach the sign.
  ["Mod++", press("+", ["ctrl", "shift"], "Equal")],
  ["1", press("1", ["shift"], "Digit1")],
  ["[", press("[", ["ctrl", "alt", "third"], "Digit8")],
  // Where the system tells of the third level alone, Control was pressed, too.
  ["Mod+[", press("[", ["ctrl", "third"], "Digit8")],
  ["Mod+[", press("х", ["ctrl"], "BracketLeft")],
  ["Ctrl+Mod+M", press("m", ["ctrl", "meta"])],
  ["Shift+ArrowLeft", press("ArrowLeft", ["shift"])],
  ["R", press("R")],
])("%s", (keys, event) => {
  expect(keysOf(event)).toBe(normalizeKeys(keys));
});

test("keys are written as the system does", () => {
  const written = (mac: boolean) =>
    ["Shift+Mod+G", "Alt+Mod+C", "Mod++", "Backspace", "]"].map((keys) => keysLabel(keys, mac));
  expect(written(true)).toEqual(["⇧⌘G", "⌥⌘C", "⌘+", "⌫", "]"]);
  expect(written(false)).toEqual(["Ctrl+Shift+G", "Ctrl+Alt+C", "Ctrl++", "Backspace", "]"]);
});

/*
 * Drives the typography section in a browser page through its fields, buttons and menus, then
 * checks the text components and the undo history. Before each test a fresh panel opens with two
 * white texts of different size selected, so mixed values are the starting point. The page's own
 * font loading is wrapped: three families wait until a test releases them, which lets the tests
 * decide the order in which fonts arrive. Those releases outlive a single test, since the map that
 * holds them belongs to the module.
 */
import "@ui/theme/theme.css";
import { activeTextEdit, beginTextEdit, endTextEdit } from "@canvas/tools/text";
import { FontStyle, GeometryKind, setComponent, TextAlign } from "@document/world/core";
import { openPanel, type PanelTest } from "@editor/paints/testing";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { chooseFontFamily, chooseFontStyle } from "./font-choice";

/** Some fonts come when the test says so. */
const arrivals = new Map<string, { promise: Promise<void>; resolve(): void }>();
/**
 * The loader and a test may ask for a font in either order, and both get the same entry. Once
 * resolved it stays so, and later loads of that font no longer wait.
 */
function arrivalOf(font: string) {
  let resolve = () => {};
  const promise = new Promise<void>((arrive) => (resolve = arrive));
  // The promise made above is dropped when the font has an entry already; replacing the entry
  // would strand whoever awaits the old one.
  const arrival = arrivals.get(font) ?? { promise, resolve };
  arrivals.set(font, arrival);
  return arrival;
}
/**
 * Bound and kept before the method is replaced, as the wrapper below still has to call the real
 * one on its own object.
 */
const load = document.fonts.load.bind(document.fonts);
document.fonts.load = async (font, text) => {
  // A request such as "italic 700 16px Outfit" waits under "Outfit 700"; the slant is no part of
  // the key. Other families match nothing and load at once.
  const [, weight, family] = /(\d+) .*(Caveat|Lora|Outfit)/.exec(font) ?? [];
  if (family) await arrivalOf(`${family} ${weight}`).promise;
  return load(font, text);
};

let t: PanelTest;
let texts: number[];
beforeEach(async () => {
  t = await openPanel();
  texts = [16, 40].map((fontSize, at) => {
    const text = t.layer(GeometryKind.TEXT, [10, 10 + at * 60, 0, 0]);
    setComponent(t.world, text, t.c.Chars, "Dusk");
    setComponent(t.world, text, t.c.TextStyle, { fontFamily: "Inter", fontSize });
    t.paint(text, 0xffffff);
    return text;
  });
  await t.select(...texts);
});
afterEach(() => t.close());

const field = (label: string) => t.panel.querySelector<HTMLInputElement>(`input[aria-label="${label}"]`)!;
/**
 * Waits for the request first, so that a release stands for a load the code really asked for, then
 * lets frames pass for the result to be written.
 */
const arrive = async (font: string) => {
  await vi.waitFor(() => expect(arrivals.has(font)).toBe(true));
  arrivalOf(font).resolve();
  await t.frames();
};

test("texts that differ say so and change together, in one step", async () => {
  const { TextStyle } = t.c;
  expect([field("Font size").value, field("Font size").placeholder]).toEqual(["", "Mixed"]);
  expect(field("Line height").placeholder).toBe("Auto");
  await t.type("Font size", "24{Enter}");
  expect(texts.map((text) => TextStyle.fontSize[text])).toEqual([24, 24]);
  expect([field("Font size").value, t.world.history.undoLabels]).toEqual(["24", ["Style text"]]);
  await t.press("button", "Type settings");
  await t.press("button", "Justified");
  // The section's own toggle has no button for justified text, so none of its buttons may be
  // pressed.
  await vi.waitFor(() => {
    const pressed = t.panel.querySelectorAll('[aria-label="Horizontal alignment"] [aria-pressed="true"]');
    expect([texts.map((text) => TextStyle.textAlign[text]), pressed.length]).toEqual([
      [TextAlign.JUSTIFY, TextAlign.JUSTIFY],
      0,
    ]);
  });
});

test("fonts that arrive late give way to what was chosen after them", async () => {
  const { TextStyle } = t.c;
  const now = { weight: "400", italic: false };
  // Not awaited, because both choices must be under way together. The later one, Caveat, then
  // arrives first, and Lora must not overwrite it.
  const late = chooseFontFamily(t.world, texts, "Lora", now);
  const last = chooseFontFamily(t.world, texts, "Caveat", now);
  await arrive("Caveat 400");
  await arrive("Lora 400");
  await Promise.all([late, last]);
  expect(texts.map((text) => TextStyle.fontFamily[text])).toEqual(["Caveat", "Caveat"]);

  // An italic that was chosen while the family loads stays with the family.
  const family = chooseFontFamily(t.world, texts, "Outfit", now);
  // Only the first text gets the bold italic, so the family that lands last must keep that style
  // there and set the second text upright.
  const style = chooseFontStyle(t.world, [texts[0]!], "Outfit", "700i");
  await arrive("Outfit 700");
  await style;
  await arrive("Outfit 400");
  await family;
  expect(texts.map((text) => [TextStyle.fontFamily[text], TextStyle.fontStyle[text]])).toEqual([
    ["Outfit", FontStyle.ITALIC],
    ["Outfit", FontStyle.NORMAL],
  ]);
  // Four choices leave three steps: Lora, overtaken before it arrived, adds none.
  expect(t.world.history.undoLabels).toEqual(["Style text", "Style text", "Style text"]);
});

test("the line height stays as typed, also where it counts from the font's own", async () => {
  const { TextStyle } = t.c;
  setComponent(t.world, texts[0]!, TextStyle, { lineHeightUnit: 0 });
  setComponent(t.world, texts[1]!, TextStyle, { lineHeightUnit: 2 });
  // What a font counts from is known once it has loaded.
  await vi.waitFor(
    async () => {
      // Typed anew on each try, since a value entered before the font is known may not read back
      // as 150%.
      await t.type("Line height", "150{Enter}");
      await t.frames();
      expect(field("Line height").value).toBe("150%");
    },
    { interval: 300 },
  );
  // The same 150% is stored as 1.5 where it counts from the size, and as a smaller factor where it
  // counts from a taller line of the font's own.
  const [ofFont, ofSize] = texts.map((text) => TextStyle.leading[text]!);
  expect(ofSize).toBe(1.5);
  expect(ofFont).toBeLessThan(1.5);
});

test("a family shows on the canvas while the pointer rests on it", async () => {
  const { TextStyle } = t.c;
  const families = () => texts.map((text) => TextStyle.fontFamily[text]);
  setComponent(t.world, texts[1]!, TextStyle, { fontFamily: "Lora" });
  // Drops the steps so far, so that the counts below tell of the menu alone.
  t.world.history.clear();
  await t.press("button", /^Font /);
  await vi.waitFor(() => expect(document.activeElement).toHaveAttribute("aria-label", "Search fonts"));
  // The texts differ, so none of the families is theirs.
  const ticked = () => document.querySelectorAll('[role="menuitemcheckbox"][aria-checked="true"]');
  await vi.waitFor(() => expect(ticked()).toHaveLength(0));
  await userEvent.keyboard(" MONO");
  await t.frames();
  const names = [...document.querySelectorAll('[role="menuitemcheckbox"]')].map((row) => row.textContent!);
  expect(names.length).toBeGreaterThan(3);
  expect(names.filter((name) => !/mono/i.test(name))).toEqual([]);
  await t.pointAt("menuitemcheckbox", "JetBrains Mono");
  await vi.waitFor(() => expect(families()).toEqual(["JetBrains Mono", "JetBrains Mono"]));
  await userEvent.keyboard("{Escape}");
  await t.menuGone();
  // Escape must restore each text's own family and leave neither an undo step nor an open
  // transaction behind.
  expect([families(), t.world.history.undoCount, t.world.history.isTransacting]).toEqual([
    ["Inter", "Lora"],
    0,
    false,
  ]);
  await t.press("button", /^Font /);
  await t.press("menuitemcheckbox", "Caveat");
  await arrive("Caveat 400");
  await vi.waitFor(() => expect(families()).toEqual(["Caveat", "Caveat"]));
  expect(t.world.history.undoCount).toBe(1);
});

test("in a text under edit the selected letters are styled, each change undone by itself", async () => {
  const { Cache, Color, TextStyle } = t.c;
  const [, text] = texts;
  await t.select(text!);
  t.world.history.startTransaction("Edit text");
  beginTextEdit(t.world, text!, false, "end");
  const { ta } = activeTextEdit()!;
  // Selects "us" in "Dusk", so the size and colour typed next go to one range of letters.
  ta.setSelectionRange(1, 3);
  await t.frames();
  await t.type("Font size", "60{Enter}");
  await t.type("Color", "f80{Enter}");
  const styles = () =>
    Cache.textRanges[text!]!.map((range) => [
      TextStyle.fontSize[range],
      Cache.fills[range]!.map((fill) => Color[fill]),
    ]);
  // The range carries 60 and the orange, while the text as a whole keeps 40 and white.
  expect([styles(), TextStyle.fontSize[text!], Color[Cache.fills[text!]![0]!]]).toEqual([
    [[60, [0xff8800]]],
    40,
    0xffffff,
  ]);
  // Typing in the panel moved the focus there; the undo keys have to reach the text's own input.
  ta.focus();
  await userEvent.keyboard("{Control>}z{/Control}");
  expect(styles()).toEqual([[60, []]]);
  endTextEdit(t.world);
  // The steps inside the edit end up as the single step of the transaction opened before it.
  expect(t.world.history.undoLabels).toEqual(["Edit text"]);
});

/*
 * Checks how styles land on a text and its ranges, how summaries read them back, and how box
 * sizing and the Scale tool change type. A test starts from the text `abcdefgh` with an empty undo
 * history, so the expected positions and undo counts can be read off directly. `write` plays the
 * part of typing and `select` that of an editor with a selection; results come back as range
 * bounds, as the style at a position or as a summary. The edited text is held in a variable
 * outside the world, which is why it is reset after each test and not just replaced with the
 * world.
 */
import { replaceTrackKeyframes } from "@document/world/animation";
import {
  attachComponent,
  createEditorWorld,
  createEntity,
  createInertStore,
  EditorTool,
  type EditorWorld,
  GeometryKind,
  ListStyle,
  listTextRanges,
  setComponent,
} from "@document/world/core";
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { formatListMarker } from "../layout/lists";
import {
  applyTextStyle,
  captureTextScaleBase,
  clearStyleOverrides,
  endTextStylePreview,
  getCombinedTextStyle,
  indentListParagraphs,
  previewTextStyle,
  scaleTextWithBox,
  setEditedText,
  setTextSizing,
  shiftTextRanges,
  styleAtPosition,
  styleTextRange,
  summarizeListStyle,
  summarizeTextStyle,
  textSizingOf,
} from "./index";

let world: EditorWorld;
let text: number;

// The history is cleared last, so that an undo in a test can't reach into the making of the text
// and `undoCount` starts at 0.
beforeEach(() => {
  world = createEditorWorld("styles", null as unknown as AudioContext, createInertStore());
  text = createEntity(world);
  setComponent(world, text, world.components.Geometry, GeometryKind.TEXT);
  write("abcdefgh");
  setComponent(world, text, world.components.TextStyle, {});
  world.history.clear();
});
afterEach(() => setEditedText(null));

/**
 * The ranges are shifted first, while `Chars` still has the old words: the shift is worked out
 * from old and new together, and after the write both would be the same.
 */
const write = (chars: string) => {
  shiftTextRanges(world, text, world.components.Chars[text] ?? "", chars);
  setComponent(world, text, world.components.Chars, chars);
};
const spans = () => listTextRanges(world, text).map(({ start, end }) => [start, end]);
/**
 * Selects forwards, with the anchor at the start. The bounds are fixed at the call, so a `write`
 * afterwards doesn't move the selection.
 */
const select = (start: number, end: number) =>
  setEditedText({ world, eid: text, selection: () => ({ start, end, anchor: start, focus: end }) });

describe("ranges", () => {
  test("a new style splits the ranges that it begins or ends in", () => {
    styleTextRange(world, text, 0, 4, { fontWeight: "700" });
    styleTextRange(world, text, 2, 5, { fontSize: 30, color: 0xff0000 });
    expect(spans()).toEqual([
      [0, 2],
      [2, 4],
      [4, 5],
    ]);
    // Position 4 is no longer bold and 5 is back to the text's own style, since a range's end
    // doesn't belong to it. Weight 400 and size 16 come from the text, not from a range.
    const styles = [1, 3, 4, 5].map((position) => {
      const { fontWeight, fontSize, color } = styleAtPosition(world, text, position);
      return [fontWeight, fontSize, color];
    });
    expect(styles).toEqual([
      ["700", 16, undefined],
      ["700", 30, 0xff0000],
      ["400", 30, 0xff0000],
      ["400", 16, undefined],
    ]);
    // One undo takes back the second style together with the splits it made, and leaves the first
    // range whole.
    world.history.undo();
    expect(spans()).toEqual([[0, 4]]);
  });

  test.each([
    ["typing at its end goes on in its style", "abcdXefgh", [[2, 5]]],
    ["typing before it doesn't", "abXcdefgh", [[3, 5]]],
    ["deleting all of it removes it", "abefgh", []],
    ["typing over its first half keeps the rest", "aXdefgh", [[2, 3]]],
    ["typing over exactly it keeps the style", "abXYZefgh", [[2, 5]]],
  ])("%s", (_, chars, expected) => {
    // The styled range covers `cd`. In `aXdefgh` an X has replaced `bc`, so only `d` keeps the
    // weight, now at 2 to 3; in `abXYZefgh` the three new letters take the place of `cd`, hence 2
    // to 5.
    styleTextRange(world, text, 2, 4, { fontWeight: "700" });
    write(chars);
    expect(spans()).toEqual(expected);
  });

  test("cleared overrides come back with an undo; a range without any goes", () => {
    styleTextRange(world, text, 0, 4, { fontWeight: "700", color: 1 });
    // The range loses its weight but survives because it still has a colour. Once that is cleared
    // too, nothing is left to hold and the range goes.
    clearStyleOverrides(world, text, { fontWeight: "400" });
    expect(styleAtPosition(world, text, 0)).toMatchObject({ fontWeight: "400", color: 1 });
    world.history.transaction("clear", () => clearStyleOverrides(world, text, { color: 0 }));
    expect(spans()).toEqual([]);
    world.history.undo();
    expect(styleAtPosition(world, text, 0).color).toBe(1);
  });
});

describe("where a style goes", () => {
  test("to all of a text that isn't edited, over its ranges", () => {
    styleTextRange(world, text, 0, 4, { fontWeight: "700" });
    applyTextStyle(world, text, { fontWeight: "300" });
    expect([0, 6].map((at) => styleAtPosition(world, text, at).fontWeight)).toEqual(["300", "300"]);
    // One step for the range and one for the whole text, however many ranges the second had to
    // change.
    expect(world.history.undoCount).toBe(2);
  });

  test("characters to the selection, alignment to the text, lists to the touched paragraphs", () => {
    write("one\ntwo\nthree");
    // Paragraphs start at 0, 4 and 8, and the selection is the `w` of `two`. Only that letter
    // turns bold, the list style spreads over 4 to 8, and the alignment is stored on the text
    // itself.
    select(5, 6);
    applyTextStyle(world, text, { fontWeight: "700", textAlign: 1, listStyle: ListStyle.NUMBER });
    const { fontWeight, listStyle } = styleAtPosition(world, text, 5);
    expect([fontWeight, listStyle]).toEqual(["700", ListStyle.NUMBER]);
    expect([0, 4, 8].map((at) => styleAtPosition(world, text, at).listStyle)).toEqual([0, 2, 0]);
    expect(styleAtPosition(world, text, 4).fontWeight).toBe("400");
    expect(world.components.TextStyle.textAlign[text]).toBe(1);
    expect(summarizeTextStyle(world, text).mixed).toEqual(
      expect.arrayContaining(["fontWeight", "listStyle"]),
    );
    expect(summarizeListStyle(world, text, {})).toEqual({ listStyle: ListStyle.NUMBER, listLevel: 1 });
    // This selection reaches from `one` into `two`, so a plain paragraph meets a numbered one. The
    // level isn't mixed, as levels are compared among list paragraphs only.
    select(2, 6);
    expect(summarizeListStyle(world, text, {}).mixed).toEqual(["listStyle"]);
  });

  test("a preview leaves no trace", () => {
    styleTextRange(world, text, 0, 4, { fontWeight: "700" });
    const { undoCount } = world.history;
    previewTextStyle(world, [text], { fontWeight: "300" });
    // The second preview follows the first without an end between them. Ending must therefore go
    // back to the style before the first one, not to weight 300.
    previewTextStyle(world, [text], { fontWeight: "100", color: 5 });
    expect(styleAtPosition(world, text, 0)).toMatchObject({ fontWeight: "100", color: 5 });
    endTextStylePreview(world);
    expect(spans()).toEqual([[0, 4]]);
    expect(styleAtPosition(world, text, 0)).toMatchObject({ fontWeight: "700" });
    expect(world.history.undoCount).toBe(undoCount);
    expect(getCombinedTextStyle(world, [text])?.mixed).toEqual(["fontWeight"]);
  });

  test("a preview leaves what somebody else chooses meanwhile", () => {
    previewTextStyle(world, [text], { fontFamily: "Lora" });
    const { TextStyle } = world.components;
    // Written past the undo history while the preview still shows Lora. Ending the preview may
    // only restore a value that is still the previewed one; otherwise it would wipe out this
    // choice.
    world.history.untrack(() => setComponent(world, text, TextStyle, { fontFamily: "Space Grotesk" }));
    endTextStylePreview(world);
    expect(TextStyle.fontFamily[text]).toBe("Space Grotesk");
  });

  describe("to an empty paragraph, for the words that will be typed there", () => {
    // Fills in the defaults, so that a paragraph without list fields compares equal to one that
    // says NONE and 1.
    const listOf = (at: number) => {
      const { listStyle = ListStyle.NONE, listLevel = 1 } = styleAtPosition(world, text, at);
      return [listStyle, listLevel];
    };
    test.each([
      ["at the end", "title\n", 6, "title\none"],
      ["before others", "title\n\nmore", 6, "title\none\nmore"],
      ["after an empty one", "title\n\n", 7, "title\n\none"],
    ])("%s", (_, before, at, after) => {
      write(before);
      // A caret in an empty paragraph has to touch that paragraph alone. In `title` with a line
      // feed, at 6, the first paragraph ends at 6 and drops out, while the last one, from 6 to 6,
      // is let in by the special case for the last paragraph.
      select(at, at);
      applyTextStyle(world, text, { listStyle: ListStyle.BULLET });
      expect(summarizeListStyle(world, text, {}).listStyle).toBe(ListStyle.BULLET);
      indentListParagraphs(world, text, at, at, 1);
      write(after);
      expect(listOf(at)).toEqual([ListStyle.BULLET, 2]);
      expect([listOf(0), listOf(at - 1)]).toEqual([
        [ListStyle.NONE, 1],
        [ListStyle.NONE, 1],
      ]);
      // Enter and the next word come as two separate writes, as they do in typing. The new
      // paragraph starts four characters on, behind `one` and its line feed, and must take over
      // bullet and level.
      write(after.replace("one", "one\n"));
      write(after.replace("one", "one\ntwo"));
      expect(listOf(at + 4)).toEqual([ListStyle.BULLET, 2]);
    });

    test("and plain text behind a list stays plain", () => {
      write("item\nplain");
      select(0, 0);
      applyTextStyle(world, text, { listStyle: ListStyle.BULLET });
      // The new letters go in at 5, exactly where the list paragraph with its line feed ends. Bold
      // would go on from there, but a list style must not spill into the next paragraph.
      write("item\nvery plain");
      expect([listOf(0), listOf(5)]).toEqual([
        [ListStyle.BULLET, 1],
        [ListStyle.NONE, 1],
      ]);
    });
  });

  test("list levels stay between 1 and 9", () => {
    // Without a list there is no level to change, which the false reports.
    expect(indentListParagraphs(world, text, 0, 0, 1)).toBe(false);
    applyTextStyle(world, text, { listStyle: ListStyle.BULLET });
    const levelAfter = (direction: 1 | -1, times: number) => {
      for (let time = 0; time < times; time++) indentListParagraphs(world, text, 0, 0, direction);
      return styleAtPosition(world, text, 0).listLevel;
    };
    // The three calls build on each other: down from 1 stays at 1, up gives 2, and ten more stop
    // at 9.
    expect([levelAfter(-1, 1), levelAfter(1, 1), levelAfter(1, 10)]).toEqual([1, 2, 9]);
  });
});

test("a box that no longer follows its words stays as high as it is", () => {
  const { AutoHeight, Computed, Size } = world.components;
  setComponent(world, text, Size, { width: 100, height: 40 });
  attachComponent(world, text, AutoHeight);
  // The stored height is 40 while the words now reach 60. Fixing the box takes the computed
  // height; with the stored one it would jump back to 40.
  [Computed.width[text], Computed.height[text]] = [100, 60];
  setTextSizing(world, text, "fixed");
  expect([textSizingOf(world, text), Size.height[text]]).toEqual(["fixed", 60]);
});

test("a size with keyframes is the one at the playhead, and is scaled from there", () => {
  const { Computed, TextStyle } = world.components;
  replaceTrackKeyframes(world, text, "textStyle.fontSize", [
    { time: 0, value: 20 },
    { time: 30, value: 80 },
  ]);
  // A third of the way from 20 to 80 gives 40, and 1.5 times that is 60. The playhead has to stand
  // here before the capture, which notes the size at that moment.
  Computed.localTime[text] = 10;
  expect(summarizeTextStyle(world, text).fontSize).toBe(40);
  world.selection.tool = EditorTool.SCALE;
  captureTextScaleBase(world, [text]);
  scaleTextWithBox(world, text, 1.5);
  expect(TextStyle.fontSize[text]).toBe(60);
});

test("the Scale tool scales type, never below 1", () => {
  const { TextStyle } = world.components;
  styleTextRange(world, text, 0, 2, { fontSize: 40 });
  world.selection.tool = EditorTool.SCALE;
  captureTextScaleBase(world, [text]);
  expect(scaleTextWithBox(world, text, 0.5)).toBe(true);
  expect([TextStyle.fontSize[text], styleAtPosition(world, text, 0).fontSize]).toEqual([8, 20]);
  // Factors count from the captured sizes, not from the 8 just set. Here 0.005 is raised to 0.01,
  // 16 times that rounds to 0, and the lower limit makes it 1.
  scaleTextWithBox(world, text, 0.005);
  expect(TextStyle.fontSize[text]).toBe(1);
  world.selection.tool = EditorTool.MOVE;
  expect(scaleTextWithBox(world, text, 0.5)).toBe(false);
});

// Numbers, letters and Roman numerals take turns by level, so level 4 counts like level 1. Letters
// double after `z`, which makes item 27 `aa`.
test.each([
  [1, 3, "3."],
  [2, 27, "aa."],
  [3, 1994, "mcmxciv."],
  [4, 4, "4."],
  [0, 1, "1."],
])("the marker of level %d, item %d", (level, count, marker) => {
  expect(formatListMarker(level, count)).toBe(marker);
});

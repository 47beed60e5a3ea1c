/*
 * Exercises the text tool in a browser page: typing, undo, input methods, the pointer, and where a
 * text stays when its size changes. Tests add a text, open an edit in it, type or press, and then
 * compare the layer's words, styles, caret and history steps. Key presses mostly come from
 * `userEvent`; events are made by hand where a test needs an input method or an exact key and
 * code. `canvas.frame()` runs between steps so that layout and the edit catch up with the world.
 */
import { type CanvasTest, createCanvasTest } from "@canvas/testing";
import { listTextKeyframes, toggleTextKeyframe } from "@document/keyframes";
import { readMatrix } from "@document/transforms";
import {
  activateScene,
  appendChild,
  attachComponent,
  createEntity,
  deleteEntity,
  EditorTool,
  type EditorWorld,
  entityExists,
  GeometryKind,
  hasComponent,
  listTextRanges,
  refreshInteractive,
  selectOnly,
  setComponent,
  TextAlign,
  TextDecoration,
} from "@document/world/core";
import { applyAffine } from "@document/world/geometry";
import { listTextLines, loadFontWithTimeout, textLinesOf } from "@picture/text";
import { colorFillOf, styleAtPosition, styleTextRange } from "@picture/text/style";
import { setTextColor } from "@picture/text/style/ranges";
import { addText } from "@picture/text/testing";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { caretPlace } from "./geometry";
import { activeTextEdit, beginTextEdit, endTextEdit, wordCommands } from "./index";

let canvas: CanvasTest;
let world: EditorWorld;

beforeEach(async () => {
  canvas = await createCanvasTest();
  world = canvas.world;
  // Caret places and line breaks depend on letter widths, so the font has to be there before a
  // test measures or clicks.
  await loadFontWithTimeout(world, "Inter", "400", false);
});
// The active edit is module state that outlives a canvas. It is ended while its world still
// exists, or the next test would begin with it open.
afterEach(() => {
  endTextEdit(world);
  canvas.dispose();
});

const charsOf = (text: number) => world.components.Chars[text];
/**
 * Holds only while an edit is open; after Escape or `endTextEdit` there is no text area to return.
 */
const area = () => activeTextEdit()!.ta;

/**
 * Opens the transaction before the edit begins, since the edit writes into it; this is why
 * everything typed counts as one step. The caret starts behind the last letter, so typing appends.
 */
function startEdit(text: number, fresh = false) {
  world.history.startTransaction("Edit text");
  beginTextEdit(world, text, fresh, "end");
  canvas.frame();
}

describe("typing", () => {
  test("replaces the words of the selected layer after Enter", async () => {
    const [editText] = wordCommands;
    const text = addText(world, "Jon Berg", { x: 50, y: 50 });
    expect(editText.enabled!(world)).toBe(false);
    selectOnly(world, text);
    expect(editText.enabled!(world)).toBe(true);
    editText.perform(world);
    // Opened this way, the edit has all words selected, so typing replaces "Jon Berg" instead of
    // adding to it.
    await userEvent.keyboard("John Berg{Escape}");
    expect(charsOf(text)).toBe("John Berg");
    expect(world.history.undoLabels).toEqual(["Edit text"]);
  });

  test("shows a text that is edited after Enter, wherever in the film it stands", () => {
    const { Computed, Delay, Geometry, Scene, Trim } = world.components;
    const scene = createEntity(world);
    setComponent(world, scene, Geometry, GeometryKind.RECT);
    attachComponent(world, scene, Scene);
    setComponent(world, scene, Trim, { start: 0, end: 300 });
    activateScene(world, scene);
    const text = addText(world, "Later", { x: 50, y: 50 });
    appendChild(world, text, scene);
    setComponent(world, text, Delay, 40);
    setComponent(world, text, Trim, { start: 0, end: 60 });
    canvas.frame();
    selectOnly(world, text);
    wordCommands[0].perform(world);
    // The text is seen from 40 to 40 + 60 = 100 in its scene, and the playhead is put in the
    // middle: (40 + 100) / 2 = 70.
    expect(Computed.localTime[scene]).toBe(70);
  });

  test("writes into the layer, and the whole edit is one step", async () => {
    const text = addText(world, "Hi", { x: 50, y: 50 });
    startEdit(text);
    await userEvent.keyboard(" there{Enter}you");
    expect(charsOf(text)).toBe("Hi there\nyou");
    // The words are in the layer at once, but its lines are read after a frame has laid them out.
    canvas.frame();
    expect(textLinesOf(world, text)).toHaveLength(2);
    await userEvent.keyboard("{Escape}");
    expect(activeTextEdit()).toBeNull();
    expect(world.selection.tool).toBe(EditorTool.MOVE);
    expect(world.history.undoCount).toBe(1);
    world.history.undo();
    expect(charsOf(text)).toBe("Hi");
  });

  test("can be undone and redone inside the edit, with its styles", async () => {
    const text = addText(world, "one two", { x: 50, y: 50 });
    startEdit(text);
    // Selects "two", the letters 4 to 6; position 5, which is checked below, lies inside it.
    area().setSelectionRange(4, 7);
    await userEvent.keyboard("{Control>}b{/Control}");
    expect(styleAtPosition(world, text, 5).fontWeight).toBe("700");
    await userEvent.keyboard("{Delete}");
    expect(charsOf(text)).toBe("one ");
    // Undo inside the edit goes back one change at a time: first the deletion, with the bold
    // letters restored as they were, then the bold itself.
    await userEvent.keyboard("{Control>}z{/Control}");
    expect(charsOf(text)).toBe("one two");
    expect(styleAtPosition(world, text, 5).fontWeight).toBe("700");
    await userEvent.keyboard("{Control>}z{/Control}");
    expect(styleAtPosition(world, text, 5).fontWeight).toBe("400");
    // Two redos bring back the bold and then the deletion.
    await userEvent.keyboard("{Control>}{Shift>}z{/Shift}{/Control}{Control>}{Shift>}z{/Shift}{/Control}");
    expect(charsOf(text)).toBe("one ");
    endTextEdit(world);
    // The steps inside the edit fold into one outside it, so a single undo restores the words and
    // leaves no styled range behind.
    expect(world.history.undoCount).toBe(1);
    world.history.undo();
    expect(charsOf(text)).toBe("one two");
    expect(listTextRanges(world, text)).toEqual([]);
  });

  test("a text left empty is gone, a fresh one without a trace", async () => {
    const text = addText(world, "x", { x: 50, y: 50 });
    startEdit(text);
    await userEvent.keyboard("{Backspace}{Escape}");
    // A text that existed before is marked as deleted rather than removed, so that undo can bring
    // it back with its words.
    expect(hasComponent(world, text, world.components.Deleted)).toBe(true);
    expect(world.history.undoCount).toBe(1);
    world.history.undo();
    expect(charsOf(text)).toBe("x");
  });

  test("goes on in what somebody else has written in the same text, and ends when they delete it", async () => {
    const text = addText(world, "one two", { x: 50, y: 50 });
    startEdit(text);
    // Writes as another person would: outside the history, so that it is no step of this person's.
    // The frame lets the open edit take notice.
    const elsewhere = (work: () => void) => {
      world.history.untrack(work);
      canvas.frame();
    };
    elsewhere(() => setComponent(world, text, world.components.Chars, "three two"));
    // The caret was at the end of "one two", position 7, and has to be at the new end, 9, for the
    // mark to land behind "three two".
    await userEvent.keyboard("!");
    expect(charsOf(text)).toBe("three two!");
    elsewhere(() => deleteEntity(world, text));
    expect(activeTextEdit()).toBeNull();
    // The edit's transaction must be closed along with it, or later changes would fall into a step
    // that nobody ends.
    expect(world.history.isTransacting).toBe(false);
    // Undoing one's own typing must not revive a text that somebody else deleted.
    elsewhere(() => world.history.undo());
    expect(hasComponent(world, text, world.components.Deleted)).toBe(true);
  });

  test("a text that changes over time is edited in its keyframe", async () => {
    const text = addText(world, "before", { x: 50, y: 50 });
    toggleTextKeyframe(world, text);
    startEdit(text);
    await userEvent.keyboard("{Control>}a{/Control}after");
    expect(charsOf(text)).toBe("after");
    endTextEdit(world);
    // The words have to reach the keyframe too, not just the layer, and one undo takes them back
    // there as well.
    expect(listTextKeyframes(world, text).map(charsOf)).toEqual(["after"]);
    world.history.undo();
    expect(listTextKeyframes(world, text).map(charsOf)).toEqual(["before"]);
  });

  test("Tab moves list items in and out, and ends the edit elsewhere", async () => {
    const text = addText(world, "one\ntwo", { x: 50, y: 50, listStyle: 1 });
    startEdit(text);
    // The caret is in "two", so "one" keeps level 1 while "two" goes 1, 2, 3 and back to 2.
    // Positions 0 and 4 are where the two items begin.
    await userEvent.keyboard("{Tab}{Tab}{Shift>}{Tab}{/Shift}");
    expect([0, 4].map((at) => styleAtPosition(world, text, at).listLevel)).toEqual([1, 2]);
    const plain = addText(world, "plain", { x: 50, y: 250 });
    endTextEdit(world);
    startEdit(plain);
    // Without a list there is no level to change, so Tab leaves the text.
    await userEvent.keyboard("{Tab}");
    expect(activeTextEdit()).toBeNull();
  });

  test("one undo takes back the last word of an input method", () => {
    const text = addText(world, "", { x: 50, y: 50 });
    startEdit(text);
    const ta = area();
    // The clock is held by the test, so that the three compositions lie exactly 1.5 seconds apart
    // however fast the loop runs.
    const clock = vi.spyOn(performance, "now");
    for (const [at, words] of ["今日は", "今日は天気が", "今日は天気がいいから"].entries()) {
      clock.mockReturnValue(1e6 + 1500 * at);
      ta.dispatchEvent(new CompositionEvent("compositionstart"));
      // An event made by script does not change the field, so the value is set by hand before the
      // input is reported.
      ta.value = words;
      ta.dispatchEvent(new InputEvent("input", { inputType: "insertCompositionText" }));
      ta.dispatchEvent(new CompositionEvent("compositionend"));
    }
    clock.mockRestore();
    // The last composition added "いいから"; one undo removes just that and leaves what the second one
    // had reached.
    ta.dispatchEvent(new KeyboardEvent("keydown", { key: "z", code: "KeyZ", ctrlKey: true }));
    expect(charsOf(text)).toBe("今日は天気が");
  });

  test("an input method's text arrives once", () => {
    const text = addText(world, "", { x: 50, y: 50 });
    startEdit(text);
    const ta = area();
    ta.dispatchEvent(new CompositionEvent("compositionstart"));
    // Each value replaces the one before, as an input method does while it composes. Adding them
    // up would leave "ににほ…" in the layer.
    for (const value of ["に", "にほ", "にほん", "日本"]) {
      ta.value = value;
      ta.dispatchEvent(new InputEvent("input", { inputType: "insertCompositionText" }));
    }
    ta.dispatchEvent(new CompositionEvent("compositionend"));
    expect(charsOf(text)).toBe("日本");
    // The intermediate spellings are no steps of their own: one undo goes from "日本" straight to
    // the empty text.
    ta.dispatchEvent(new KeyboardEvent("keydown", { key: "z", code: "KeyZ", ctrlKey: true }));
    expect(charsOf(text)).toBe("");
    ta.value = "x";
    ta.dispatchEvent(new InputEvent("input", { inputType: "insertText" }));
  });
});

test("keys do what they say on every keyboard", () => {
  const text = addText(world, "", { x: 50, y: 50 });
  startEdit(text);
  const ta = area();
  ta.value = "x";
  ta.dispatchEvent(new InputEvent("input", { inputType: "insertText" }));
  // `key` is the letter that the layout yields and `code` the place on the keyboard. The two
  // differ here on purpose, to show that shortcuts go by the letter.
  const press = (key: string, code: string) =>
    ta.dispatchEvent(new KeyboardEvent("keydown", { key, code, ctrlKey: true, cancelable: true }));
  // A German keyboard has Z and Y the other way round.
  press("z", "KeyY");
  expect(charsOf(text)).toBe("");
  press("y", "KeyZ");
  expect(charsOf(text)).toBe("x");
  // Nothing is selected, and the underline goes to the style of the text as a whole.
  press("u", "KeyU");
  expect(world.components.TextStyle.textDecoration[text]).toBe(TextDecoration.UNDERLINE);
});

describe("what a person does beside an open text", () => {
  /** A new text as the text tool leaves it, and a layer beside it. */
  function openFresh() {
    const other = addText(world, "other", { x: 50, y: 250 });
    // Drops the steps of `addText`, so that the labels checked later come from the test alone.
    world.history.clear();
    // Stays open when this function returns; the edit carries on in it, and typed words are
    // therefore recorded as "Draw shape".
    world.history.startTransaction("Draw shape");
    const text = createEntity(world);
    setComponent(world, text, world.components.Geometry, GeometryKind.TEXT);
    setComponent(world, text, world.components.Chars, "");
    setComponent(world, text, world.components.TextStyle, {});
    beginTextEdit(world, text, true);
    canvas.frame();
    return { text, other };
  }
  const hide = (eid: number) =>
    world.history.transaction("Hide", () => attachComponent(world, eid, world.components.Hidden));
  const isHidden = (eid: number) => hasComponent(world, eid, world.components.Hidden);

  test("stays when a new text is left without words", () => {
    const { text, other } = openFresh();
    // A transaction that concerns another layer ends the edit first. The fresh text has no words,
    // so its entity is gone altogether and "Draw shape" leaves no step.
    hide(other);
    expect([activeTextEdit(), entityExists(world, text), isHidden(other)]).toEqual([null, false, true]);
    expect(world.history.undoLabels).toEqual(["Hide"]);
    world.history.undo();
    expect(isHidden(other)).toBe(false);
    world.history.redo();
    expect(isHidden(other)).toBe(true);
  });

  test("is a step of its own behind the words typed before it", async () => {
    const { text, other } = openFresh();
    await userEvent.keyboard("word");
    hide(other);
    expect([activeTextEdit(), charsOf(text)]).toEqual([null, "word"]);
    // The words were committed before the hiding began, so undo takes back the hiding alone.
    expect(world.history.undoLabels).toEqual(["Draw shape", "Hide"]);
    world.history.undo();
    expect([isHidden(other), charsOf(text)]).toEqual([false, "word"]);
  });

  test("belongs to the text where it is about its looks, and can be undone and redone inside it", async () => {
    const { text } = openFresh();
    const { Color } = world.components;
    // A change to the edited text's own looks; unlike `hide`, it leaves the edit open and becomes
    // a step inside it.
    const paint = (color: number) =>
      world.history.transaction("Fill", () => setTextColor(world, text, color));
    const color = () => Color[colorFillOf(world, text)!];
    paint(0xff0000);
    await userEvent.keyboard("word");
    paint(0x00ff00);
    const undo = "{Control>}z{/Control}";
    const redo = "{Control>}{Shift>}z{/Shift}{/Control}";
    // The steps are red, "word", green. The first undo returns to red with the word still there,
    // and the next two remove the word and then the fill.
    await userEvent.keyboard(undo);
    expect([color(), charsOf(text)]).toEqual([0xff0000, "word"]);
    await userEvent.keyboard(undo + undo);
    expect([colorFillOf(world, text), charsOf(text)]).toEqual([null, ""]);
    await userEvent.keyboard(redo + redo + redo);
    expect([color(), charsOf(text)]).toEqual([0x00ff00, "word"]);
    // All three changes end up in the one step that the drawing had opened.
    endTextEdit(world);
    expect(world.history.undoLabels).toEqual(["Draw shape"]);
  });
});

test("opening and closing a text with keyframes keeps what can be redone", () => {
  const text = addText(world, "before", { x: 50, y: 50 });
  toggleTextKeyframe(world, text);
  setComponent(world, text, world.components.Chars, "other");
  // Counted before the hiding, which is then undone, so the count is the same again and one step
  // waits to be redone.
  const { undoCount } = world.history;
  world.history.transaction("Hide", () => attachComponent(world, text, world.components.Hidden));
  world.history.undo();
  startEdit(text);
  // The edit shows the words of the keyframe, not the "other" written to the layer. Closing it
  // unchanged must add no step, as a new one would discard what can be redone.
  expect(area().value).toBe("before");
  endTextEdit(world);
  expect([world.history.undoCount, world.history.canRedo]).toEqual([undoCount, true]);
});

describe("the pointer", () => {
  test("a double click opens a text at the word that was clicked", () => {
    const text = addText(world, "first second", { x: 50, y: 50 });
    canvas.frame();
    // The text begins at x 50, so this is 10 pixels in, on its first letters.
    canvas.doubleClick(60, 70);
    expect(activeTextEdit()?.eid).toBe(text);
    expect(area().selectionStart).toBeLessThan(3);
    canvas.frame();
    // Presses now place the caret; two select a word.
    canvas.click(250, 70);
    const { selectionStart } = area();
    // "second" begins at position 6, behind "first" and the blank.
    expect(selectionStart).toBeGreaterThan(6);
    // A second press at the same place makes a double click, which selects the word.
    canvas.click(250, 70);
    const selected = () => area().value.slice(area().selectionStart, area().selectionEnd);
    expect(selected()).toBe("second");
    // What the menu offers is for the marked word.
    canvas.click(250, 70, { button: 2 });
    expect(selected()).toBe("second");
    // Far from the text, so the press ends the edit.
    canvas.click(600, 500);
    canvas.frame();
    expect(activeTextEdit()).toBeNull();
  });

  test("Home and End go to the ends of a wrapped line", async () => {
    const text = addText(world, "first second third", { x: 50, y: 50, box: { width: 260, height: 200 } });
    startEdit(text);
    area().setSelectionRange(3, 3);
    await userEvent.keyboard("{End}");
    // The line breaks at the blank behind "second": 5 + 1 + 6 = 12. End stops before that blank,
    // as position 13 already begins the next line.
    expect(area().selectionStart).toBe(12);
    // Steps over the blank to 13, goes to the end at 18, and selects back to the beginning of
    // "third" without reaching the first line.
    await userEvent.keyboard("{ArrowRight}{End}{Shift>}{Home}{/Shift}");
    expect([area().selectionStart, area().selectionEnd]).toEqual([13, 18]);
  });

  test("the caret stays at the end of a line that wraps without a blank", async () => {
    const text = addText(world, "東京の朝は早い。今日もいい天気", {
      x: 50,
      y: 50,
      box: { width: 260, height: 200 },
    });
    startEdit(text);
    const end = listTextLines(world, text)[0].end;
    // The end of the first line and the beginning of the second are the same position here, so the
    // line is needed to tell where the caret is seen.
    const caretLine = () => [area().selectionStart, caretPlace(activeTextEdit()!).line.index];
    area().setSelectionRange(1, 1);
    await userEvent.keyboard("{End}");
    expect(caretLine()).toEqual([end, 0]);
    await userEvent.keyboard("{ArrowDown}{ArrowUp}");
    expect(caretLine()).toEqual([end, 0]);
    // Reached letter by letter, the same position counts as the beginning of the second line.
    await userEvent.keyboard("{ArrowLeft}{ArrowRight}");
    expect(caretLine()).toEqual([end, 1]);
    // Near the right edge of the box, at 50 + 260 = 310, and level with the first line: a press
    // there belongs to that line's end.
    canvas.click(305, 70);
    expect(caretLine()).toEqual([end, 0]);
  });

  test("arrows keep to their column over a short line", async () => {
    const text = addText(world, "mmmmmmmm\nm\nmmmmmmmm", { x: 50, y: 50 });
    startEdit(text);
    area().setSelectionRange(5, 5);
    await userEvent.keyboard("{ArrowDown}");
    // The second line holds one letter, positions 9 to 10, so column 5 is cut to its end.
    expect(area().selectionStart).toBe(10);
    await userEvent.keyboard("{ArrowDown}");
    // The third line begins at 11, and the remembered column gives 11 + 5 = 16. Had the short line
    // replaced it, this would be 12.
    expect(area().selectionStart).toBe(16);
    // Back through 10 and 5; from the first line, a further step up goes to the very beginning.
    await userEvent.keyboard("{ArrowUp}{ArrowUp}{ArrowUp}");
    expect(area().selectionStart).toBe(0);
  });
});

describe("a text stays where it begins", () => {
  test("while its side is dragged", () => {
    const text = addText(world, "one two three four", { x: 50, y: 150, lineHeightUnit: 2 });
    canvas.frame();
    selectOnly(world, text);
    canvas.frame();
    const { Computed, Position } = world.components;
    const { width, height } = { width: Computed.width[text], height: Computed.height[text] };
    // Pulls the middle of the right side in to x 180. The words wrap onto more lines, so the
    // height grows while the corner stays.
    canvas.drag([50 + width, 150 + height / 2], [180, 150 + height / 2]);
    expect(Computed.height[text]).toBeGreaterThan(height);
    expect([Position.x[text], Position.y[text]]).toEqual([50, 150]);
  });

  // `share` is how far along the top edge the fixed point lies: 0 for the left end, 0.5 for the
  // middle of a centred text. `from` is where the larger letters begin: 0 takes all seven, 4 just
  // "two".
  test.each([
    { name: "turned, with larger letters", rotation: 40, textAlign: TextAlign.LEFT, share: 0, from: 0 },
    { name: "centred, with one larger word", rotation: 0, textAlign: TextAlign.CENTER, share: 0.5, from: 4 },
  ])("$name", ({ rotation, textAlign, share, from }) => {
    const text = addText(world, "one two", { x: 250, y: 150, textAlign });
    const { Computed, Rotation, WorldTransform } = world.components;
    setComponent(world, text, Rotation, rotation, false);
    // Follows the point through the world transform instead of reading the position, since a
    // turned or centred text may need a new position to stay where it is seen.
    const start = () => {
      canvas.frame();
      const { x, y } = applyAffine(readMatrix(WorldTransform, text), share * Computed.width[text], 0);
      return [Math.round(x), Math.round(y)];
    };
    // Goes before the width is read, because `start` runs the frame that measures the text; the
    // same order holds for the checks below.
    const before = start();
    const width = Computed.width[text];
    const steps = world.history.undoCount;
    styleTextRange(world, text, from, 7, { fontSize: 80 });
    expect(start()).toEqual(before);
    expect(Computed.width[text]).toBeGreaterThan(width);
    // Keeping the text in place belongs to the style change and must not add a second step.
    expect(world.history.undoCount).toBe(steps + 1);
  });

  test("while more is typed into it, turned as it is", async () => {
    const text = addText(world, "turned", { x: 250, y: 150 });
    setComponent(world, text, world.components.Rotation, 40, false);
    canvas.frame();
    const { WorldTransform } = world.components;
    // `e` and `f` are the shift of the matrix, which is where the text's own origin lands.
    const start = () => [WorldTransform.e[text], WorldTransform.f[text]].map(Math.round);
    const before = start();
    startEdit(text);
    await userEvent.keyboard(" a long way{Enter}and on");
    canvas.frame();
    expect(start()).toEqual(before);
  });
});

test("the Scale tool enlarges the type of a text that is in a group", () => {
  const text = addText(world, "€ 4.90", { x: 50, y: 50, fontSize: 40 });
  const { Group, Computed, TextStyle } = world.components;
  const group = createEntity(world);
  attachComponent(world, group, Group);
  appendChild(world, text, group);
  refreshInteractive(world);
  canvas.frame();
  world.selection.tool = EditorTool.SCALE;
  // The group is selected, not the text, so the type grows only if the tool looks inside groups.
  selectOnly(world, group);
  canvas.frame();
  const { width, height } = { width: Computed.width[text], height: Computed.height[text] };
  // Moves the lower right corner out by one more width and height. Both double, and the type goes
  // from 40 to 80.
  canvas.drag([50 + width, 50 + height], [50 + 2 * width, 50 + 2 * height]);
  expect(TextStyle.fontSize[text]).toBe(80);
});

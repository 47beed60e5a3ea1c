/*
 * Runs number, slider, paint and text fields, and the deletion keys, in a real browser page with
 * real key and pointer input. Most fields sit on a signal that their change handler writes back
 * to, so a test sees both the calls and what the field then shows. Where undo matters, the writes
 * go through a history in a stub document, and the number of its steps tells whether a whole
 * gesture was gathered into one. What a test has rendered is kept in one shared variable and
 * disposed after it, so each test renders its own field.
 */
import "../theme/theme.css";
import { createHistory, type EditHistory, type EditorWorld } from "@document/world/core";
import { createSignal } from "solid-js";
import { afterEach, describe, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { doublePress, middleOf, mouse, show } from "../kit/testing";
import { TextFieldInput } from "../kit/text-field";
import { useDeletionKeys } from "./deletion-keys";
import { DocumentContext } from "./document";
import { NumberField, type NumberFieldProps } from "./number-field";
import { PaintField } from "./paint-field";
import { SliderField, type SliderFieldProps } from "./slider-field";
import { TextField } from "./text-field";

let shown: ReturnType<typeof show> | undefined;
// Disposal takes down the listeners and the DOM of the last render. The optional call covers a
// test that fails before it has shown anything.
afterEach(() => shown?.dispose());

/** A document that only remembers its steps: each written value is one recorded change. */
function recordingWorld() {
  const history = createHistory();
  // The setter is handed only to the history, so a value changes when its step is executed. A
  // handler made here must therefore be the field's one way to write, or undo would miss a change.
  const write =
    <T,>(read: () => T, set: (value: T) => void) =>
    (value: T) => {
      // Read at the time of the write, not at the undo. Writes of 1, 12 and 15 over a 10 remember
      // 10, 1 and 12, so reversing them from the newest back ends at 10.
      const before = read();
      history.push({ label: "set", execute: () => set(value), reverse: () => set(before) });
    };
  // The cast hides that nothing but the history exists. A field that starts to read components
  // from its document needs a fuller stub here.
  return { history, write, world: { history } as unknown as EditorWorld };
}

/**
 * The given props are spread last, so a test can replace any default, even the handler. The
 * returned spy is then no longer the one that gets called.
 */
function numberField(props: NumberFieldProps, start: number | string = 10) {
  const { history, write, world } = recordingWorld();
  const [value, setValue] = createSignal<number | string>(start);
  // The spy wraps the recording writer, so a call is counted and also carried out, and the new
  // value flows back into the field.
  const onNumber = vi.fn(write<number | string>(value, setValue));
  shown = show(() => (
    <DocumentContext.Provider value={() => world}>
      <NumberField aria-label="Value" icon={<i />} value={value()} onNumber={onNumber} {...props} />
    </DocumentContext.Provider>
  ));
  const input = shown.querySelector("input")!;
  return { input, onNumber, history, value, icon: shown.querySelector("i")! };
}

/**
 * Selecting first makes the first key replace the old text. The keyboard helper reads { and [ as
 * the start of a key name, so each is doubled to be typed as itself.
 */
async function type(input: HTMLInputElement, text: string) {
  input.focus();
  input.select();
  await userEvent.keyboard(text.replace(/[{[]/g, "$&$&"));
}

describe("a number field", () => {
  // Each row gives props, typed text and the value expected, where undefined means that nothing is
  // written. A unit may follow a plain number, but "20px+5" stops at 20 while "20+5" adds up.
  // Typed values snap to the step, so 1.3 becomes 1.5 at a step of 0.5, unless typedStep is finer:
  // 96 stays 96 although the step is 5.
  test.each<[NumberFieldProps, string, number | undefined]>([
    [{ unit: "°" }, "45°+15", 60],
    [{ unit: "px" }, "20px+5", 20],
    [{ unit: "px" }, "20+5", 25],
    [{ step: 0.5 }, "1.3", 1.5],
    [{ step: 0.1 }, "2,5", 2.5],
    [{ step: 0.1 }, "1/3", 0.3],
    [{ step: 5, typedStep: 1 }, "96", 96],
    [{ min: 0 }, "-4", 0],
    [{ min: 3 }, " ", 3],
    [{ skipEmpty: true }, " ", undefined],
    [{}, "none", undefined],
    [{}, "Infinity", undefined],
  ])("%o reads %s as %s", async (props, text, value) => {
    const { input, onNumber } = numberField({ limitEvents: true, ...props });
    await type(input, text);
    // With limitEvents the keys alone write nothing; the single write comes with Enter.
    expect(onNumber).not.toHaveBeenCalled();
    await userEvent.keyboard("{Enter}");
    expect(document.activeElement).not.toBe(input);
    expect(onNumber.mock.calls).toEqual(value === undefined ? [] : [[value]]);
    // Refused text gives way to the starting 10. An accepted value is shown with its unit, so
    // "45°+15" ends as "60°".
    expect(input.value).toBe(`${value ?? 10}${props.unit ?? ""}`);
  });

  test.each([
    [5, "+5"],
    [0, "0"],
    [-5, "-5"],
    ["", ""],
  ])("shows the sign of %s", (value, text) => {
    // Zero carries no sign, and an empty value stays empty instead of turning into a 0.
    expect(numberField({ showSign: true }, value).input.value).toBe(text);
  });

  test("follows what is typed, as one step to undo", async () => {
    const { input, onNumber, history, value } = numberField({});
    await type(input, "12+3");
    // One write per key: "1", "12", "12+" and "12+3". The unfinished sum still reads as 12, hence
    // the repeated value. These four recorded changes must end up as one undo step.
    expect(onNumber.mock.calls).toEqual([[1], [12], [12], [15]]);
    expect(input.value).toBe("12+3");
    await userEvent.keyboard("{Enter}");
    expect(history.undoCount).toBe(1);
    history.undo();
    expect(value()).toBe(10);
  });

  test("Escape forgets what was typed", async () => {
    const { input, onNumber } = numberField({ limitEvents: true });
    input.focus();
    input.select();
    await userEvent.keyboard("7{Escape}");
    expect(onNumber).not.toHaveBeenCalled();
    expect([input.value, document.activeElement === input]).toEqual(["10", false]);
  });

  // The arrow moves 10 to 11 as an edit of its own. Typing then writes live, and Escape must
  // return to the 11 that stood there when typing began, not to the 10 before it.
  test("Escape takes back what was written while typing, but no arrow steps before it", async () => {
    const { input, value } = numberField({});
    input.focus();
    await userEvent.keyboard("{ArrowUp}");
    input.select();
    await userEvent.keyboard("70{Escape}");
    expect([value(), input.value]).toEqual([11, "11"]);
  });

  test("stays selected while its value moves on, and keeps what is typed", async () => {
    const [value, setValue] = createSignal(1);
    shown = show(() => <NumberField autoSelect limitEvents value={value()} onNumber={() => {}} />);
    const input = shown.querySelector("input")!;
    input.focus();
    // A new value from outside replaces the text, which would normally drop the selection. It has
    // to be selected again, or the 4 would be added to 123 instead of replacing it.
    setValue(123);
    await userEvent.keyboard("4");
    // From the first typed key on, the text belongs to the user: 124 must not overwrite the 4, so
    // that the 5 makes "45".
    setValue(124);
    await userEvent.keyboard("5");
    expect(input.value).toBe("45");
  });

  test("Tab leads to the next value, Shift+Tab to the key between", async () => {
    const { input } = numberField({ keyframe: <button type="button">Key</button> });
    const next = document.createElement("input");
    document.body.append(next);
    input.focus();
    await userEvent.keyboard("{Tab}");
    expect(document.activeElement).toBe(next);
    await userEvent.keyboard("{Shift>}{Tab}{/Shift}");
    expect(document.activeElement?.textContent).toBe("Key");
    // Added by the test itself and not part of what is rendered, so disposal wouldn't remove it.
    next.remove();
  });

  test("leaves undoing to the document unless something was typed", async () => {
    const { input } = numberField({ limitEvents: true });
    input.focus();
    // Focus is the sign that is checked. After a typed 7 the shortcut belongs to the text, and the
    // field keeps focus; after an arrow step nothing is typed, and the field gives focus up.
    await userEvent.keyboard("7{Control>}z{/Control}");
    expect(document.activeElement).toBe(input);
    await userEvent.keyboard("{ArrowUp}{Control>}z{/Control}");
    expect(document.activeElement).not.toBe(input);
  });

  test("steps from what it shows, not to multiples", async () => {
    const { input, onNumber } = numberField({ step: 0.5, limitEvents: true }, 1.2);
    input.focus();
    await userEvent.keyboard("{ArrowUp}");
    // One step of 0.5 on top of 1.2. Snapping to multiples would have given 1.5.
    expect(onNumber).toHaveBeenLastCalledWith(1.7);
    await userEvent.keyboard("{Shift>}{ArrowDown}{/Shift}");
    expect(onNumber).toHaveBeenLastCalledWith(-3);
  });

  test("is scrubbed by its icon, as one step to undo", async () => {
    const { icon, onNumber, history, value } = numberField({ sliderEnabled: true });
    const { x, y } = middleOf(icon.parentElement!);
    await mouse.press(x, y);
    await mouse.drag(x + 5, y);
    await mouse.drag(x + 10, y);
    expect(onNumber).toHaveBeenLastCalledWith(40);
    await mouse.drag(x + 10, y + 1, { shift: true });
    // The pointer stands at the same x as before, yet the change from 10 grows from 30 to 300.
    // Shift thus scales the whole distance since the press, not only what is moved after it.
    expect(onNumber).toHaveBeenLastCalledWith(310);
    await mouse.release(x + 10, y);
    // A move after the release must no longer reach the field, or the value would leave 310.
    await mouse.drag(x + 50, y);
    expect(value()).toBe(310);
    expect(history.undoCount).toBe(1);
    expect(history.isTransacting).toBe(false);
  });
});

function sliderField(props: Partial<SliderFieldProps> = {}, start = 20) {
  const { history, write, world } = recordingWorld();
  const [value, setValue] = createSignal(start);
  shown = show(() => (
    <DocumentContext.Provider value={() => world}>
      {/* 208 px wide, of which 200 count. */}
      <div style={{ width: "208px", display: "flex" }}>
        <SliderField label="Opacity" value={value()} onChange={write(value, setValue)} {...props} />
      </div>
    </DocumentContext.Provider>
  ));
  const field = shown.querySelector<HTMLElement>('[data-slot="slider-field"]')!;
  const box = field.getBoundingClientRect();
  // Two pixels for each percent, since 200 px stand for the default range of 0 to 100.
  const at = (percent: number) => box.left + 8 + percent * 2;
  return { field, at, y: box.top + 14, input: field.querySelector("input")!, value, history };
}

describe("a slider field", () => {
  test("follows the pointer, snaps, and makes one step to undo", async () => {
    const { at, y, value, history } = sliderField({ step: 5, detents: [50] });
    await mouse.press(at(90), y);
    await mouse.drag(at(91), y);
    // One percent is 2 px, too little to count as a drag, so the value doesn't jump to the pointer
    // yet.
    expect(value()).toBe(20);
    await mouse.drag(at(51.6), y);
    expect(value()).toBe(50);
    await mouse.drag(at(57), y);
    expect(value()).toBe(55);
    await mouse.release(at(57), y);
    expect(history.undoCount).toBe(1);
    // The single writes are labelled "set"; the label of the slider's own transaction is what
    // remains for the whole drag.
    expect(history.undoLabels).toEqual(["Adjust value"]);
    history.undo();
    expect(value()).toBe(20);
  });

  test("moves on from its value with Alt held, ten times finer", async () => {
    const { at, y, value } = sliderField();
    await mouse.press(at(80), y);
    await mouse.drag(at(70), y, { alt: true });
    // The first move with Alt only sets the place to count from. The next goes 20 percent further,
    // from 70 to 90, and a tenth of that takes 20 to 22. Counting from the press at 80 would give
    // 21.
    expect(value()).toBe(20);
    await mouse.drag(at(90), y, { alt: true });
    expect(value()).toBe(22);
    await mouse.release(at(90), y, { alt: true });
    expect(value()).toBe(22);
  });

  test("a press alone changes nothing and starts typing, also beside the value", async () => {
    const { at, y, value, history, input } = sliderField({ format: (v) => `${v}%` });
    await mouse.press(at(80), y);
    await mouse.release(at(80), y);
    expect([value(), document.activeElement === input]).toEqual([20, true]);
    input.blur();
    await mouse.click(input);
    expect(document.activeElement).toBe(input);
    // The three characters of "20%": the suffix from the format is selected too, so typing
    // replaces it.
    expect(input.selectionEnd! - input.selectionStart!).toBe(3);
    input.blur();
    // Going in and out of the field must not leave even an empty step.
    expect(history.undoCount).toBe(0);
    await mouse.click(input);
    await userEvent.keyboard("150{Enter}");
    // Typed numbers are held to the range, so 150 becomes 100. Unreadable text, below, leaves that
    // value as it is.
    expect([value(), input.value]).toEqual([100, "100%"]);
    await type(input, "none");
    input.blur();
    expect([value(), input.value]).toEqual([100, "100%"]);
  });

  test("goes on showing its value to whoever is in it, and takes that for no edit", () => {
    const [value, setValue] = createSignal(20);
    const onChange = vi.fn(setValue);
    // Rendered without a document around it, so the field has to work where there is no history.
    shown = show(() => <SliderField value={value()} onChange={onChange} />);
    const input = shown.querySelector("input")!;
    input.focus();
    setValue(30);
    expect(input.value).toBe("30");
    // Leaving must compare with the 30 now shown, not with the 20 it had on entering; otherwise
    // the blur would write a value nobody typed.
    input.blur();
    expect([value(), onChange.mock.calls]).toEqual([30, []]);
  });

  test("a double press resets, and callers hear of a drag that began and ended", () => {
    const calls: [string, number][] = [];
    const { field, at, y, value } = sliderField({
      resetTo: 100,
      onDragStart: (v) => calls.push(["start", v]),
      onDragEnd: (v) => calls.push(["end", v]),
    });
    doublePress(field, { x: at(80), y });
    expect(value()).toBe(100);
    // A reset is reported like a drag, so callers that open a transaction at the start also get
    // the end that closes it. Both calls carry the new 100, not the old 20.
    expect(calls).toEqual([
      ["start", 100],
      ["end", 100],
    ]);
  });

  test("arrow keys step by 1, 10 and a tenth: one step for callers that make it, and none is left open", async () => {
    // Assigned only after the field is rendered, which is early enough because the handlers below
    // first run on a key press.
    let history!: EditHistory;
    const shownField = sliderField({
      onDragStart: () => history.startTransaction("Edit amount"),
      onDragEnd: () => history.commitTransaction(),
    });
    history = shownField.history;
    const { input, value } = shownField;
    input.focus();
    await userEvent.keyboard("{ArrowUp}{Shift>}{ArrowUp}{/Shift}");
    expect(value()).toBe(31);
    await userEvent.keyboard("{Alt>}{ArrowDown}{/Alt}");
    // 20 + 1 + 10 - 0.1 is 30.9. Three key presses leave one label, the caller's own, and the
    // transaction is closed again.
    expect([value(), history.isTransacting, history.undoLabels]).toEqual([30.9, false, ["Edit amount"]]);
    await userEvent.keyboard("{Escape}");
    expect(value()).toBe(30.9);
    input.focus();
    await userEvent.keyboard("{ArrowUp}");
    expect(history.undoCount).toBe(2);
  });

  // With min equal to max, the pointer's share of the range has no meaning. The drag must leave 20
  // alone and not produce something that isn't a number.
  test("stands still without a range", async () => {
    const { at, y, value } = sliderField({ min: 20, max: 20 });
    await mouse.press(at(10), y);
    await mouse.drag(at(90), y);
    await mouse.release(at(90), y);
    expect(value()).toBe(20);
  });
});

describe("a paint field", () => {
  // The default also applies to an explicit undefined, so this helper can't show a field without
  // an opacity.
  function paintField(opacity: number | undefined = 0.8) {
    const [color, setColor] = createSignal(0xe85736);
    const [alpha, setAlpha] = createSignal(opacity);
    const calls: string[] = [];
    const changed = vi.fn(setColor);
    shown = show(() => (
      <div style={{ width: "200px", display: "flex" }}>
        <PaintField
          color={color()}
          opacity={alpha()}
          onChangeColor={changed}
          onChangeOpacity={setAlpha}
          onStartTransaction={() => calls.push("start")}
          onEndTransaction={() => calls.push("end")}
        />
      </div>
    ));
    const [hex, percent] = shown.querySelectorAll("input");
    const field = shown.querySelector<HTMLElement>('[data-slot="paint-field"]')!;
    return { field, hex, percent, color, alpha, calls, changed };
  }

  test("scrubs the opacity to where the pointer stands; less than 3 px is a press", async () => {
    const { field, hex, alpha, calls } = paintField();
    const { left } = field.getBoundingClientRect();
    const { x, y } = middleOf(hex);
    await mouse.press(x, y);
    await mouse.drag(x + 2, y);
    await mouse.release(x + 2, y);
    expect([alpha(), calls, document.activeElement === hex]).toEqual([0.8, [], true]);
    expect(hex.selectionEnd! - hex.selectionStart!).toBe(6);
    // The press before put focus here. Without this blur, the last check couldn't tell whether the
    // drag had started typing.
    hex.blur();
    await mouse.press(left + 40, y);
    await mouse.drag(left + 50, y);
    // The pointer is 50 px into a field of 200 px, so the opacity is 0.25, whatever it was before.
    // Moving on from 0.8 by the 10 px dragged would give 0.85.
    expect(alpha()).toBeCloseTo(0.25);
    await mouse.release(left + 50, y);
    expect(calls).toEqual(["start", "end"]);
    expect(document.activeElement).not.toBe(hex);
  });

  // Names and three-digit shorthand are both read. The colour that is already set, unreadable text
  // and Escape cause no call, and the box returns to its six capital digits.
  test.each([
    ["red{Enter}", 0xff0000],
    ["f00{Enter}", 0xff0000],
    ["e85736{Enter}", undefined],
    ["zz{Enter}", undefined],
    ["fff{Escape}", undefined],
  ])("typing %s gives %s", async (keys, color) => {
    const { hex, changed } = paintField();
    hex.focus();
    hex.select();
    await userEvent.keyboard(keys);
    expect(changed.mock.calls).toEqual(color === undefined ? [] : [[color]]);
    expect(hex.value).toBe(color === undefined ? "E85736" : "FF0000");
  });

  test("reads an opacity with a decimal comma", async () => {
    const { percent, alpha } = paintField();
    percent.select();
    await userEvent.keyboard("12,6%{Enter}");
    // 12.6 percent is rounded to a whole 13 percent before it is stored as a fraction.
    expect(alpha()).toBe(0.13);
  });
});

test("a text that is typed into the document is one step to undo, and loses no letter that comes back late", async () => {
  const { history, write, world } = recordingWorld();
  const [text, setText] = createSignal("Title");
  // The value returns a frame after it is written, so the field is handed older text while further
  // letters are typed. It must not put that text back over them.
  const onChange = write(text, (next) => requestAnimationFrame(() => setText(next)));
  shown = show(() => (
    <DocumentContext.Provider value={() => world}>
      <TextField value={text()} onChange={onChange}>
        <TextFieldInput />
      </TextField>
    </DocumentContext.Provider>
  ));
  const input = shown.querySelector("input")!;
  await type(input, "Lemons");
  expect(input.value).toBe("Lemons");
  input.blur();
  await expect.poll(text).toBe("Lemons");
  history.undo();
  // The undo also passes through the delayed setter, so the old text has to be waited for.
  await expect.poll(() => input.value).toBe("Title");
  expect(history.canUndo).toBe(false);
});

test("Backspace is for the list in which something is picked, also once that is gone", async () => {
  const [entries, setEntries] = createSignal(["one", "two"]);
  const [picked, setPicked] = createSignal<string | null>("one");
  const reachesCanvas = vi.fn();
  const List = () => {
    useDeletionKeys(
      () => picked() !== null,
      () => {
        setEntries((all) => all.filter((entry) => entry !== picked()));
        setPicked(null);
      },
    );
    return <p>{entries().join()}</p>;
  };
  shown = show(() => <List />);
  window.addEventListener("keydown", reachesCanvas);
  // Backspace removes "one" and clears the pick. Delete then finds nothing picked, yet it must
  // still be kept from the window, where it could delete something else.
  await userEvent.keyboard("{Backspace}{Delete}");
  expect([shown.querySelector("p")!.textContent, reachesCanvas.mock.calls.length]).toEqual(["two", 0]);
  const { x, y } = middleOf(shown.querySelector("p")!);
  // A press ends that hold on the keys, even on the list's own text, because nothing is picked any
  // more. The next Backspace gets through.
  await mouse.press(x, y);
  await mouse.release(x, y);
  await userEvent.keyboard("{Backspace}");
  window.removeEventListener("keydown", reachesCanvas);
  expect(reachesCanvas).toHaveBeenCalledOnce();
});

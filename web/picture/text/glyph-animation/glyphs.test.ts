/*
 * Runs computeTextAnimatorGlyphs on made-up words of known size and compares the outcome with
 * values worked out by hand. Words stand on a grid of 10 per character, settings are filled up
 * from one set of defaults, and the resulting runs are gathered word after word, so that a test
 * reads text, places, transforms and clips from one flat list. The tests share nothing that
 * changes and hold in whatever order they run.
 */
import type { TextAnimatorSettings } from "@document/text-animator";
import {
  RevealCaretStyle,
  TextAnimatorBasis,
  TextAnimatorOrigin,
  TextMotion,
  TextUnitOrder,
} from "@document/world/core";
import { describe, expect, test } from "vitest";
import type { UnitToken } from "./glyph-state";
import { type AnimatorRecord, computeTextAnimatorGlyphs } from "./glyphs";

/** Words in a font whose characters are all 10 wide and 20 high, with their baseline at 16. */
const lineOf = (text: string, y = 0): UnitToken[] => {
  let x = 0;
  // A word keeps the space behind it: "to 1000 now" becomes "to ", "1000 " and "now" at x 0, 30
  // and 80.
  return text.split(/(?<= )/).map((chars) => {
    const width = chars.length * 10;
    const metrics = { alphabeticBaseline: -16, fontBoundingBoxAscent: 0 };
    const token = { chars, x, y, width, height: 20, metrics, top: y + 4, bottom: y + 16 };
    x += width;
    return token;
  });
};

/**
 * The defaults stand halfway through a fade without easing. What a test passes wins, since it is
 * spread last.
 */
const animator = (settings: Partial<AnimatorRecord>): AnimatorRecord => ({
  motion: TextMotion.FADE,
  basis: TextAnimatorBasis.CHAR,
  order: TextUnitOrder.READING,
  overlap: 0,
  amount: 0,
  style: 0,
  channels: null,
  delay: 0,
  origin: TextAnimatorOrigin.CENTER,
  progress: 0.5,
  ease: null,
  spanFrames: 30,
  fps: 30,
  ...settings,
});

const LAYER = { x: 0, y: 0, width: 200, height: 20 };
const widthOf = (_: UnitToken, text: string) => text.length * 10;

/**
 * With cells, digits count as unequal and are measured; without, there is no measure and they are
 * taken as equally wide.
 */
function animate(lines: UnitToken[][], settings: Partial<AnimatorRecord>[], cells = false) {
  const prefix = (_: UnitToken, length: number) => length * 10;
  const state = computeTextAnimatorGlyphs(
    settings.map(animator),
    lines,
    prefix,
    LAYER,
    cells ? widthOf : null,
    !cells,
  );
  // Tokens are looked up by identity, so lines must hold the very objects that were passed in. A
  // hidden word has an entry without runs and adds nothing.
  return { ...state, runs: lines.flat().flatMap((token) => state.tokens.get(token)!.runs) };
}

const shown = (runs: { chars: string }[]) => runs.map(({ chars }) => chars).join("");

test("typed characters appear in order, with the caret behind the last", () => {
  const typing = { motion: TextMotion.REVEAL, style: RevealCaretStyle.BAR };
  // Three of the five characters show, the space among them, which puts the caret at 3 * 10.
  const half = animate([lineOf("ab cd")], [{ ...typing, progress: 0.5 }]);
  expect(shown(half.runs)).toBe("ab ");
  expect(half.caret).toMatchObject({ x: 30, height: 20, style: RevealCaretStyle.BAR });
  // With nothing typed the caret waits at the first word's start. A finished animator is skipped
  // before it sets a caret style, so no caret is left.
  expect(animate([lineOf("ab cd")], [{ ...typing, progress: 0 }]).caret?.x).toBe(0);
  expect(animate([lineOf("ab cd")], [{ ...typing, progress: 1 }]).caret).toBeNull();
});

test("a scramble leaves blanks and places alone, settles from the left and repeats itself", () => {
  // At 0.3 the first three of eleven characters have settled. Both calls share the text that seeds
  // the choice and the step of 0.3 * 30, so they pick the same letters.
  const scramble = { motion: TextMotion.SCRAMBLE, amount: 30, progress: 0.3 };
  const first = shown(animate([lineOf("HELLO WORLD")], [scramble]).runs);
  expect(first).toHaveLength(11);
  expect(first.slice(0, 3)).toBe("HEL");
  expect(first[5]).toBe(" ");
  expect(first).not.toBe("HELLO WORLD");
  const again = animate([lineOf("HELLO WORLD")], [scramble], true).runs;
  expect(shown(again)).toBe(first);
  expect(again.flatMap(({ transforms }) => transforms)).toEqual([]);
});

describe("transforms", () => {
  const move = (channels: Record<string, number>, rest: Partial<TextAnimatorSettings> = {}) => ({
    motion: TextMotion.MOVE,
    basis: TextAnimatorBasis.WORD,
    overlap: 1,
    channels: { opacity: 1, ...channels },
    ...rest,
  });

  test("animators multiply their opacities and stack their moves", () => {
    const { runs } = animate(
      [lineOf("ab")],
      [
        { overlap: 1, motion: TextMotion.FADE },
        { ...move({ opacity: 0.5, x: 20 }), progress: 0 },
        { ...move({ y: 8 }), progress: 0 },
      ],
    );
    // The fade gives 0.5 halfway, the first move 0.5 at its start and the second 1.
    expect(runs[0].alpha).toBeCloseTo(0.25);
    expect(runs[0].transforms.map(({ dx, dy }) => [dx, dy])).toEqual([
      [20, 0],
      [0, 8],
    ]);
  });

  test("every second unit moves the other way, and tracking spreads a line about its middle", () => {
    const alternate = animate([lineOf("a b c")], [{ ...move({ y: 10, alternate: 1 }), progress: 0 }]);
    expect(alternate.runs.map(({ transforms }) => transforms[0].dy)).toEqual([10, -10, 10]);
    const tracking = move({ tracking: 6 }, { basis: TextAnimatorBasis.CHAR });
    const spread = animate([lineOf("abc")], [{ ...tracking, progress: 0 }]);
    // The letters lie at -1, 0 and 1 about the middle, times 6. The middle one gets no transform
    // at all, hence the fallback to 0.
    expect(spread.runs.map(({ transforms }) => transforms[0]?.dx ?? 0)).toEqual([-6, 0, 6]);
    // Here the first letter stands rightmost, so spreading outwards takes it to the right.
    const hebrew = [{ ...lineOf("אבג")[0], rtl: true }];
    const backwards = animate([hebrew], [{ ...tracking, progress: 0 }]);
    expect(backwards.runs.map(({ transforms }) => transforms[0]?.dx ?? 0)).toEqual([6, 0, -6]);
  });

  test("a masked unit starts outside its window", () => {
    const { runs } = animate([lineOf("ab")], [{ ...move({ y: 5, mask: 1 }), progress: 0 }]);
    const [{ transforms, clips }] = runs;
    // The way of 5 is shorter than the window's height of 16, so it is stretched by 16 / 5.
    expect(clips[0].height).toBe(16);
    expect(transforms[0].dy).toBeCloseTo(16);
  });

  test("a wipe hides the unit until it has begun", () => {
    const wipe = { motion: TextMotion.WIPE_RIGHT, basis: TextAnimatorBasis.WORD, overlap: 1 };
    // At 0 the clip is empty and the word yields no run; at 0.5 it covers half of the word's 20.
    expect(animate([lineOf("ab")], [{ ...wipe, progress: 0 }]).runs).toEqual([]);
    expect(animate([lineOf("ab")], [{ ...wipe, progress: 0.5 }]).runs[0].clips[0]).toMatchObject({
      width: 10,
    });
  });
});

describe("counters", () => {
  const counter = { motion: TextMotion.COUNTER, amount: 0, overlap: 1 };

  test("leading places and their separators stay hidden until they are counted", () => {
    // Half of 1250 is 625, which has no thousands place: that digit is hidden, and the separator
    // with it.
    const { runs } = animate([lineOf("1,250")], [{ ...counter, style: 1, progress: 0.5 }]);
    expect(shown(runs)).toBe("625");
  });

  test("a value shown as one piece takes the place of the number", () => {
    const tally = { ...counter, style: 1, channels: { align: 1 }, progress: 0.5 };
    // The first digit's glyph carries all of "500" and the other three are hidden. The space
    // behind them stays, as it isn't part of the number.
    const { runs } = animate([lineOf("to 1000 now")], [tally], true);
    expect(shown(runs)).toBe("to 500 now");
  });

  test.each([
    ["0%", 10, ["10%", "8%", "5%", "0%"]],
    ["99", 100, ["100", "100", "100", "99"]],
    ["3", -3, ["-3", "-2", "0", "3"]],
  ])("%s counted from %d shows each value between them", (text, amount, values) => {
    // These starting values need another digit or a sign, so both styles show the value as one
    // piece. Halfway from 100 to 99 is 99.5, which rounds to 100.
    for (const style of [0, 1])
      for (const [at, progress] of [0, 0.2, 0.5, 1].entries()) {
        const { runs } = animate([lineOf(text)], [{ ...counter, amount, style, progress }], true);
        expect(shown(runs)).toBe(values[at]);
        // Edges as drawn, moves included: beside "10" the percent sign keeps its x0 of 10 and is
        // moved by 10 more, to 20.
        const ends = runs.map(({ x0, width, transforms }) => {
          const left = x0 + transforms.reduce((sum, { dx }) => sum + dx, 0);
          return [left, left + width];
        });
        // The slice drops the first run, so the index here is that of the run before.
        for (const [after, [left]] of ends.slice(1).entries())
          expect(left).toBeGreaterThanOrEqual(ends[after]![1]);
      }
  });

  test("a rolling digit shares its window with the next one", () => {
    // Halfway from 0 to 5 is 2.5: the 2 has left by half a window and the 3 is half a window short
    // of its place.
    const { runs } = animate([lineOf("5")], [{ ...counter, channels: { turns: 0 }, progress: 0.5 }]);
    expect(runs.map(({ chars }) => chars)).toEqual(["2", "3"]);
    const [leaving, arriving] = runs.map(({ transforms }) => transforms[0].dy);
    expect(leaving).toBeLessThan(0);
    expect(arriving - leaving).toBeCloseTo(runs[0].clips[0].height);
    expect(runs[0].feather).toBeGreaterThan(0);
  });

  test("a number ends with its line", () => {
    // A line break ends the number. Read on across it, the 1 of "Q1" would join in and 1250 would
    // be counted, not 250.
    const lines = [lineOf("Q1"), lineOf("250", 20)];
    const { runs } = animate(lines, [{ ...counter, style: 1, progress: 0.5 }]);
    expect(shown(runs)).toBe("Q1125");
  });

  test("a finished counter shows what is written", () => {
    const { runs } = animate([lineOf("1,250")], [{ ...counter, progress: 1 }], true);
    expect(shown(runs)).toBe("1,250");
  });
});

test.each([
  ["אבג ", [30, 20, 10]],
  ["123 ", [10, 20, 30]],
  // These letters join, and would look different alone.
  ["مرح ", [0]],
])("the letters of %s keep their places in a text that runs right to left", (chars, places) => {
  // Hebrew letters go down from the right, while digits still rise from left to right behind the
  // space at 0. Joined Arabic letters come as one run over the whole word.
  const word = { ...lineOf(chars)[0], rtl: true };
  const { runs } = animate([[word]], [{ progress: 0.9, overlap: 0.9 }]);
  expect(runs.map(({ x0 }) => x0)).toEqual(places);
});

/*
 * Checks layout and drawing of text on a real canvas in a browser page: line breaks, alignment,
 * writing direction, fonts, lists, carets and text on paths. A test gets a new 600 by 300 stage,
 * and the helpers read the world of that stage. Layout is checked through line tokens and
 * `Computed`, drawing by scanning pixels after `stage.draw()`. Loaded fonts outlive a stage
 * because they belong to the page, so a test that compares the time before and after a load needs
 * a family that hasn't been loaded earlier.
 */
import { createStage, type Stage } from "@canvas/run/stage.testing";
import { addBox } from "@canvas/testing";
import { entityScreenQuad } from "@document/camera";
import { askForFontsAgain } from "@document/fonts/document-fonts";
import { forgetOutlineFaces } from "@document/fonts/outlines";
import { listTextKeyframes, setKeyframe, toggleTextKeyframe } from "@document/keyframes";
import { runFrameSystem } from "@document/loop";
import { updateTextAnimatorDelays } from "@document/text-animator";
import { refreshLocalTimes } from "@document/time";
import {
  appendChild,
  attachComponent,
  createEntity,
  type EditorWorld,
  entitySubtree,
  FontStyle,
  ListStyle,
  listTextRanges,
  setComponent,
  TextAlign,
  TextAnimatorBasis,
  TextBaseline,
  TextDecoration,
  TextMotion,
} from "@document/world/core";
import { instantiateEntityRows, serializeEntityRow } from "@document/world/rows";
import { hitTestEntity } from "@picture/render/hit";
import { beforeAll, beforeEach, describe, expect, test } from "vitest";
import {
  charIndexAtX,
  getTextPathMapper,
  layoutText,
  layoutTextLists,
  listTextLines,
  loadFontWithTimeout,
  loadWorldTextFonts,
  outlineFacesOfFamily,
  textLinesOf,
  xOfCharIndex,
} from "./index";
import { applyTextStyle, setTextSizing, styleTextRange } from "./style";
import { addText } from "./testing";

let stage: Stage;
let world: EditorWorld;

beforeAll(async () => {
  // This `world` hides the outer one and serves only to load Inter, whose letter widths many of
  // the expected numbers below rest on.
  const { world } = await createStage();
  await loadFontWithTimeout(world, "Inter", "400", false);
});
beforeEach(async () => {
  stage = await createStage(600, 300);
  world = stage.world;
});

/**
 * Lays out first, so that the lines are those of the present words and style.
 */
const linesOf = (text: number) => {
  layoutText(world, text);
  return textLinesOf(world, text)!;
};
const wordsOf = (text: number) => linesOf(text).map((line) => line.map((token) => token.chars));
const heightOf = (text: number) => world.components.Computed.height[text];

/** Columns and rows of the canvas that hold ink of a colour. */
function inkOf(matches: (r: number, g: number, b: number) => boolean = (r) => r < 128) {
  const { width, height } = stage.canvas;
  const { data } = world.ctx!.getImageData(0, 0, width, height);
  // The bounds start inside out, so the first matching pixel sets all four. Without a match they
  // stay that way, with a count of 0.
  const found = { left: width, right: -1, top: height, bottom: -1, count: 0 };
  for (let at = 0; at < data.length; at += 4) {
    // Transparent pixels read as black, so without the alpha check an empty canvas would count as
    // ink.
    if (data[at + 3] < 128 || !matches(data[at], data[at + 1], data[at + 2])) continue;
    // Four bytes make a pixel: on a canvas 600 wide, byte 2404 is pixel 601, which is column 1 of
    // row 1.
    const x = (at / 4) % width;
    const y = Math.floor(at / 4 / width);
    found.left = Math.min(found.left, x);
    found.right = Math.max(found.right, x);
    found.top = Math.min(found.top, y);
    found.bottom = Math.max(found.bottom, y);
    found.count++;
  }
  return found;
}

describe("lines", () => {
  test("a box breaks behind a space, inside a long word and at line feeds", () => {
    // The space stays at the end of the line it breaks, so joining the pieces gives back the
    // characters unchanged.
    expect(wordsOf(addText(world, "ab cd", { box: { width: 70, height: 100 } }))).toEqual([["ab "], ["cd"]]);
    const pieces = wordsOf(addText(world, "mmmmmmmm", { box: { width: 100, height: 100 } })).flat();
    expect(pieces.length).toBeGreaterThan(2);
    expect(pieces.join("")).toBe("mmmmmmmm");
    // The box is narrower than one emoji, and each emoji is several code points joined together. A
    // line still takes a whole one: it is neither cut apart nor dropped.
    expect(wordsOf(addText(world, "👩‍👩‍👧👩‍👩‍👧", { box: { width: 10, height: 100 } }))).toEqual([
      ["👩‍👩‍👧"],
      ["👩‍👩‍👧"],
    ]);
    // A line feed at the end opens an empty line, where a caret can stand.
    expect(wordsOf(addText(world, "one\n"))).toEqual([["one"], [""]]);
  });

  test("a text whose width has keyframes comes back with its own lines, wherever the playhead is", () => {
    const text = addText(world, "a sentence that is as wide as its box lets it be", {
      box: { width: 520, height: 60 },
    });
    const lines = wordsOf(text).length;
    setKeyframe(world, text, "width", { time: 30, value: 520 });
    const rows = entitySubtree(world, text).map((eid) => serializeEntityRow(world, eid));
    // The copy's lines are read straight away, without `linesOf`, which would lay it out again and
    // hide lines that came back wrong.
    const copy = instantiateEntityRows(world, rows, new Map(), () => false).get(text)!;
    expect(textLinesOf(world, copy)).toHaveLength(lines);
  });

  test("leading stretches all lines but the last", () => {
    const natural = linesOf(addText(world, "a"))[0][0].height;
    const relative = addText(world, "a\nb\nc", { leading: 1.5 });
    const absolute = addText(world, "a\nb\nc", { leading: 1.2, lineHeightUnit: 1, paragraphSpacing: 5 });
    layoutText(world, relative);
    layoutText(world, absolute);
    // Two lines at 1.5 and a last one at 1 add up to 4 natural heights.
    expect(heightOf(relative)).toBe(Math.ceil(4 * natural));
    // Here a line is 40 × 1.2 = 48 high, the last one included, and the two gaps between the
    // paragraphs add 5 each: 154 in all.
    expect(heightOf(absolute)).toBe(3 * 48 + 2 * 5);
  });

  test("letters of all sizes stand on one baseline", () => {
    for (const lineHeightUnit of [0, 2]) {
      const text = addText(world, "big small", { lineHeightUnit });
      styleTextRange(world, text, 4, 9, { fontSize: 16 });
      // Takes each token's baseline from its y, so that letters of size 40 and 16 can be compared
      // although their tops differ.
      const [big, small] = linesOf(text)[0].map(({ y, metrics }) => y - metrics.alphabeticBaseline);
      expect(Math.abs(big - small)).toBeLessThan(0.01);
    }
  });

  test("alignment", () => {
    const chars = "one two three four";
    const box = { width: 200, height: 100 };
    // Measures the first line only, from its first token to the end of its last, with the space at
    // which it wraps.
    const edge = (textAlign: TextAlign) => {
      const [first] = linesOf(addText(world, chars, { textAlign, box }));
      const last = first.at(-1)!;
      return { left: first[0].x, right: last.x + last.width };
    };
    const left = edge(TextAlign.LEFT);
    const centre = edge(TextAlign.CENTER);
    expect(left.left).toBe(0);
    expect(Math.abs(centre.left - (200 - centre.right))).toBeLessThan(2);
    // A precision of -1 allows a difference of up to 5, which leaves room for the space at the end
    // of the line.
    expect(edge(TextAlign.RIGHT).right).toBeCloseTo(200, -1);
    // The space at which the line wraps hangs over the edge.
    expect(edge(TextAlign.JUSTIFY).right).toBeGreaterThan(200);
  });

  test("a centred text that grows keeps its centre, and one undo brings back both", () => {
    const { Chars, Computed, Position } = world.components;
    const text = addText(world, "Short", { x: 100, textAlign: TextAlign.CENTER });
    layoutText(world, text);
    const centre = () => Position.x[text] + Computed.width[text] / 2;
    const before = centre();
    // No layout is asked for before the check, so the change of words must by itself bring both
    // the new width and the new position. Half a pixel is allowed for rounding.
    setComponent(world, text, Chars, "Quite a bit longer");
    expect(Math.abs(centre() - before)).toBeLessThanOrEqual(0.5);
    world.history.undo();
    layoutText(world, text);
    // The position has to be exactly 100 again. If the move were a step of its own, one undo would
    // bring back the words but leave the text shifted.
    expect([Chars[text], Position.x[text]]).toEqual(["Short", 100]);
    expect(centre()).toBe(before);
  });

  test("lines are as high before their font's file has been read as after", async () => {
    const family = "Inter Tight";
    await loadFontWithTimeout(world, family, "400", false);
    // Makes a new text at each call, so that the second height can't come from the first one's
    // layout.
    const heightNow = () => {
      const text = addText(world, "a\nb\nc", {
        fontFamily: family,
        fontSize: 48,
        lineHeightUnit: 2,
        leading: 0,
      });
      layoutText(world, text);
      return world.components.Computed.height[text];
    };
    const after = heightNow();
    // Runs the comparison backwards: the height with the file read is taken first, then what was
    // read is dropped, while the font itself remains loaded.
    forgetOutlineFaces(family);
    expect(heightNow()).toBe(after);
  });

  test("an animation by line keeps its length while its text waits for its font, and after it", async () => {
    const { Keyframe, TextAnimator } = world.components;
    const words = "Everything you need for a long summer on the road with friends";
    const text = addText(world, words, { fontFamily: "Bebas Neue", box: { width: 300, height: 300 } });
    // Both are filled inside the untracked block, so setting up the animation adds no undo steps.
    let [animator, end] = [0, 0];
    world.history.untrack(() => {
      animator = createEntity(world);
      const settings = { motion: TextMotion.REVEAL, basis: TextAnimatorBasis.LINE, delay: 0.4 };
      setComponent(world, animator, TextAnimator, settings);
      appendChild(world, animator, text);
      setKeyframe(world, animator, "textAnimator.progress", { time: 0, value: 0 });
      end = setKeyframe(world, animator, "textAnimator.progress", { time: 36, value: 1 });
    });
    // Updates the delays after each layout, since an animation by line depends on how many lines
    // there are.
    const lines = () => {
      layoutText(world, text);
      updateTextAnimatorDelays(world);
      return textLinesOf(world, text)?.length;
    };
    const timing = () => [TextAnimator.delay[animator], Keyframe.time[end]];
    // Holds only while Bebas Neue isn't there and another face breaks the words differently. The
    // delay and the last keyframe must not be adapted to that passing number of lines.
    expect(lines()).not.toBe(3);
    expect(timing()).toEqual([0.4, 36]);
    await loadFontWithTimeout(world, "Bebas Neue", "400", false);
    // Polled because the lines needn't be new at the moment the load resolves.
    await expect.poll(lines).toBe(3);
    expect(timing()).toEqual([0.4, 36]);
  });

  test("centred words stay in the middle of the box that they lose", () => {
    const { Computed, Position } = world.components;
    const sketch = { textAlign: TextAlign.CENTER, textBaseline: TextBaseline.MIDDLE };
    const text = addText(world, "Hello", { x: 100, ...sketch, box: { width: 300, height: 200 } });
    layoutText(world, text);
    // The same text loses first its height, then its width. The box began at 100, 0 with 300 by
    // 200, so the middle to keep is 250, 100 through both steps.
    for (const sizing of ["auto-height", "auto"] as const) {
      setTextSizing(world, text, sizing);
      layoutText(world, text);
      expect(Computed.height[text]).toBeLessThan(150);
      expect(Math.abs(Position.x[text] + Computed.width[text] / 2 - 250)).toBeLessThanOrEqual(0.5);
      expect(Math.abs(Position.y[text] + Computed.height[text] / 2 - 100)).toBeLessThanOrEqual(0.5);
    }
    expect(Computed.width[text]).toBeLessThan(150);
  });

  test("a style for the whole text reaches the letters in its keyframes", () => {
    const text = addText(world, "Hello world", {});
    styleTextRange(world, text, 6, 11, { fontSize: 40 });
    toggleTextKeyframe(world, text);
    const [key] = listTextKeyframes(world, text);
    expect(listTextRanges(world, key!)).toHaveLength(1);
    applyTextStyle(world, text, { fontSize: 24 });
    // The keyframe has its own copy of the range, and size was all that the range set. Clearing
    // the size leaves it empty, so it is removed there as well.
    expect(listTextRanges(world, key!)).toEqual([]);
  });

  test("the frame of a text that changes over time is that of the words seen, though its box stays as wide", () => {
    const { Chars, Computed } = world.components;
    const text = addText(world, "Goodbye", { x: 100, y: 50 });
    layoutText(world, text);
    // The width of `Goodbye`, noted before the keyframe gets longer words. The box must keep it,
    // while frame and hit test follow the words that are seen.
    const box = Computed.width[text];
    toggleTextKeyframe(world, text);
    setComponent(world, listTextKeyframes(world, text)[0]!, Chars, "Hello world, again");
    // The systems run by hand and in this order before the draw, as no loop is running here.
    for (const name of ["motion", "velkTextMeasure"] as const) runFrameSystem(world, name);
    stage.draw();
    const { right } = inkOf();
    const [, corner] = entityScreenQuad(world, text);
    expect(Computed.width[text]).toBe(box);
    expect(right).toBeGreaterThan(100 + box);
    expect(Math.abs(corner.x - right)).toBeLessThan(8);
    // Just inside the right end of the ink and therefore beyond the box: a hit test against the
    // box alone would miss it.
    expect(hitTestEntity(world, text, { x: right - 2, y: 50 + heightOf(text) / 2 })).toBe(true);
  });

  test.each([
    ["middle", TextAlign.CENTER, 0.5],
    ["end", TextAlign.RIGHT, 1],
  ])("a text whose letters grow in the film keeps its %s where it is set there", (_, textAlign, share) => {
    const scene = addBox(world, [0, 0, 600, 300], { scene: true, fill: 0xffffff });
    const text = addText(world, "Hello", { x: 250, y: 50, fontSize: 20, textAlign, parent: scene });
    for (const [time, value] of [[0, 20] as const, [60, 80] as const])
      setKeyframe(world, text, "textStyle.fontSize", { time, value });
    const seenAt = (time: number) => {
      // The time is set on the scene, and `refreshLocalTimes` hands it on to the text inside.
      world.components.Computed.localTime[scene] = time;
      refreshLocalTimes(world);
      for (const name of ["motion", "velkTextMeasure"] as const) runFrameSystem(world, name);
      stage.draw();
      const { left, right } = inkOf();
      // The point that should stand still: with a share of 0.5 the middle of the ink, with 1 its
      // right end.
      return { width: right - left, point: left + (right - left) * share };
    };
    const [small, large] = [seenAt(0), seenAt(60)];
    // The size grows fourfold, from 20 to 80. Asking for more than three times makes sure the
    // letters did grow, or a still text would pass the next check.
    expect(large.width).toBeGreaterThan(3 * small.width);
    expect(Math.abs(large.point - small.point)).toBeLessThan(8);
    // Its box, and with it a gradient or a frame, is that of the words.
    expect(Math.abs(world.components.Computed.width[text] - large.width)).toBeLessThan(20);
    setComponent(world, text, world.components.TextStyle, { fontSize: 50 });
    // Changing the size by hand must not move the point either, neither at the keyframes nor
    // halfway between them.
    for (const time of [0, 30, 60]) expect(Math.abs(seenAt(time).point - large.point)).toBeLessThan(8);
    const { width } = seenAt(60);
    setTextSizing(world, text, "auto-height");
    expect(seenAt(60).width).toBe(width);
  });

  test("words that run right to left stand in their reading order", () => {
    const shown = (chars: string) => {
      const [line] = linesOf(addText(world, chars));
      // Sorts tokens from left to right as they stand, since their order in the line needn't be
      // that. Trimming takes off the space a word may carry.
      return line.toSorted((a, b) => a.offset - b.offset).map((token) => token.chars.trim());
    };
    // The paragraph runs left to right, but the two Hebrew words inside it run the other way, so
    // the first of them stands to the right of the second.
    expect(shown("a שלום עולם b")).toEqual(["a", "עולם", "שלום", "b"]);
    // A number after Hebrew belongs to the same right-to-left stretch and stands to the left of
    // the word, though its digits read left to right.
    expect(shown("a שלום 12")).toEqual(["a", "12", "שלום"]);
  });

  test.each([
    "ten שלום עולם ten",
    "שלום עולם ten ten שלום",
    "ten مرحبا ten",
    "שלום ten",
    "ten שלום",
    "ten שלום 12 עולם ten",
  ])("one line runs under all words of “%s”", (chars) => {
    addText(world, chars, { x: 20, textDecoration: TextDecoration.UNDERLINE });
    stage.draw();
    const { width, height } = stage.canvas;
    const { data } = world.ctx!.getImageData(0, 0, width, height);
    // Turns pixel rows into strings, trimmed so that only gaps inside the ink remain as blanks.
    const rows = Array.from({ length: height }, (_, y) =>
      Array.from({ length: width }, (_, x) => (data[4 * (y * width + x)]! < 128 ? "#" : " "))
        .join("")
        .trim(),
    );
    // The row with the most ink is the underline. A blank in it would be a gap between words or
    // where the direction changes.
    const longest = rows.toSorted((a, b) => b.replaceAll(" ", "").length - a.replaceAll(" ", "").length)[0]!;
    expect([longest.length > 150, longest.indexOf(" ")]).toEqual([true, -1]);
  });

  test.each(["עולם 2027 שלום", "שלום (2027)!", "مرحبا 2027، نعم.", "12 שלום Velk"])(
    "%j stands as a page writes it",
    (chars) => {
      const inkedColumns = () => {
        const { width, height } = stage.canvas;
        const { data } = world.ctx!.getImageData(0, 0, width, height);
        const isDark = (x: number, y: number) => data[4 * (y * width + x)] < 128;
        const rows = Array.from({ length: height }, (_, y) => y);
        return Array.from({ length: width }, (_, x) => x).filter((x) => rows.some((y) => isDark(x, y)));
      };
      // Columns of one drawing that have no partner within 3 pixels in the other. It is asked both
      // ways, because extra letters and missing letters show up on different sides.
      const strays = (from: number[], others: number[]) =>
        from.filter((x) => !others.some((other) => Math.abs(x - other) < 4));
      addText(world, chars);
      stage.draw();
      const drawn = inkedColumns();
      const context = world.ctx!;
      context.fillStyle = "white";
      // Wipes the first drawing, so that the second scan sees only what the browser writes. Both
      // begin at x 0; only columns are compared, so their different heights don't matter.
      context.fillRect(0, 0, 600, 300);
      Object.assign(context, {
        fillStyle: "black",
        font: "400 40px Inter",
        textAlign: "left",
        direction: "rtl",
      });
      context.fillText(chars, 0, 100);
      const written = inkedColumns();
      // Two empty drawings would match as well, so there must be enough ink to compare.
      expect(written.length).toBeGreaterThan(100);
      expect([strays(drawn, written), strays(written, drawn)]).toEqual([[], []]);
    },
  );

  test("their lines end at one edge, and pieces of a justified word stay together", () => {
    const box = { width: 200, height: 300 };
    const edges = linesOf(addText(world, "שלום עולם שלום עולם שלום", { box })).map((line) => {
      // In right-to-left text a line's last token is its leftmost, and a space at its end lies at
      // its left. The 11 leaves that space out of the comparison.
      const end = line.at(-1)!;
      return Math.round(end.x + (end.chars.endsWith(" ") ? 11 : 0));
    });
    expect(edges.length).toBeGreaterThan(1);
    expect(Math.max(...edges) - Math.min(...edges)).toBeLessThan(3);

    const text = addText(world, "one two three four", { box, textAlign: TextAlign.JUSTIFY });
    // Colouring the `n` cuts `one` into three tokens. Justifying may widen the gaps between words,
    // but these pieces have to touch, each beginning where the one before ends.
    styleTextRange(world, text, 1, 2, { color: 0xff });
    const [first, second, third] = linesOf(text)[0];
    expect(second.offset).toBeCloseTo(first.offset + first.width);
    expect(third.offset).toBeCloseTo(second.offset + second.width);
  });
});

test("the caret finds back to the place it was put at", () => {
  const text = addText(world, "AVATAR office\n\nend", { box: { width: 200, height: 200 } });
  layoutText(world, text);
  const lines = listTextLines(world, text);
  expect(lines.map(({ start, end, hardBreak }) => [start, end, hardBreak])).toEqual([
    [0, 7, false],
    [7, 13, true],
    [14, 14, true],
    [15, 18, false],
  ]);
  for (const line of lines) {
    // Where a line merely wraps, its end is also the start of the next: 7 ends the first line and
    // begins the second. That position is left to the next line, while ends before a line feed and
    // at the end of the text are tested.
    const last = line.hardBreak || line.index === 3 ? line.end : line.end - 1;
    for (let position = line.start; position <= last; position++) {
      // Goes from position to x and back. Kerned pairs as in `AVATAR` show whether both directions
      // measure alike.
      const x = xOfCharIndex(world, text, line, position);
      expect(charIndexAtX(world, text, lines, line.index, x)).toBe(position);
    }
  }
});

test("a press beside a line puts the caret at its nearer end, also where that is the first one", () => {
  const text = addText(world, "שלום עולם טוב");
  layoutText(world, text);
  const lines = listTextLines(world, text);
  // Hebrew starts at the right, so a press to the right of the line gives 0 and one to its left
  // gives 13, the length of the text.
  const beside = [lines[0].x1 + 20, lines[0].x0 - 20].map((x) => charIndexAtX(world, text, lines, 0, x));
  expect(beside).toEqual([0, 13]);

  const round = addText(world, "HHH", { x: 150, y: 100 });
  setComponent(world, round, world.components.Size, { width: 200, height: 200 });
  // A circle of radius 100, clockwise from its top. The arc stops just short of its start because
  // an arc between two equal points draws nothing.
  const path = { paths: [{ d: "M100 0 A100 100 0 1 1 99.9 0 Z" }], w: 200, h: 200 };
  setComponent(world, round, world.components.TextPath, { path });
  stage.draw();
  // It begins at the top and goes on to the right.
  expect(getTextPathMapper(world, round)!.toFlat(96, 0).x).toBeCloseTo(-4, 0);
  // A quarter of the way round is 100 × π / 2 ≈ 157. The points are in the text's own space, so
  // its position of 150, 100 doesn't enter.
  expect(getTextPathMapper(world, round)!.toFlat(200, 100).x).toBeCloseTo(157, 0);
});

test("a family with one weight keeps it, whatever weight a text asks for", async () => {
  await loadFontWithTimeout(world, "The Bold Font", "500", false);
  await loadFontWithTimeout(world, "Montserrat", "900", false);
  const [bold] = linesOf(addText(world, "Weight", { fontFamily: "The Bold Font", fontWeight: "500" }));
  const [black] = linesOf(addText(world, "Weight", { fontFamily: "Montserrat", fontWeight: "900" }));
  expect(bold[0].width).toBeCloseTo(black[0].width, 1);
});

test("a text stands where its font has it as soon as that is there, though others still load", async () => {
  // The page tells of fonts when none is loading any more.
  document.fonts.removeEventListener("loadingdone", askForFontsAgain);
  addText(world, "Heist", { x: 20, y: 120, fontFamily: "Anton", fontSize: 120, verticalTrim: 1 });
  const top = () => {
    stage.draw();
    return inkOf().top;
  };
  const before = top();
  // With the page's event switched off, only the load itself can make the text take its new place.
  await loadFontWithTimeout(world, "Anton", "400", false);
  const now = top();
  // The listener is put back before the checks, so that a failing one doesn't leave later tests
  // without it.
  document.fonts.addEventListener("loadingdone", askForFontsAgain);
  askForFontsAgain();
  expect(now).not.toBe(before);
  // Asking for fonts again must change nothing more; otherwise the text would have jumped a second
  // time.
  expect(now).toBe(top());
});

test("films wait for the fonts of single words, and of words that stand in no text", async () => {
  const text = addText(world, "One slanted word", { fontFamily: "Playfair Display" });
  // Only a range is italic, so looking at the text's own style alone would miss this face.
  styleTextRange(world, text, 4, 11, { fontStyle: FontStyle.ITALIC });
  await loadWorldTextFonts(world, "Привет");
  const isThere = (font: string, letters: string) =>
    document.fonts.check(`${font} 16px "Playfair Display"`, letters);
  // The Cyrillic word is in no text of the world and is only passed to the loader. Its letters are
  // checked apart, as a family may keep scripts in separate files.
  expect([isThere("italic", "slanted"), isThere("", "Привет")]).toEqual([true, true]);
});

test("nested lists count every level by itself", () => {
  const text = addText(world, "a\nb\nc\nd\ne", { listStyle: 2, lineHeightUnit: 2 });
  // A range takes in a letter and its line feed, thus one paragraph. The single `c` at level 3
  // counts as `i`, and going back to level 1 goes on with 2 instead of starting over.
  for (const [index, listLevel] of [1, 2, 2, 3, 1].entries()) {
    styleTextRange(world, text, index * 2, index * 2 + 2, { listLevel });
  }
  const markers = layoutTextLists(world, text, "a\nb\nc\nd\ne").paragraphs.map(({ list }) => list?.marker);
  expect(markers).toEqual(["1.", "a.", "b.", "i.", "2."]);
});

describe("on the canvas", () => {
  test("a range has its own colour", () => {
    const text = addText(world, "HHHH", { x: 20, y: 20, color: 0x0000ff });
    styleTextRange(world, text, 2, 4, { color: 0xff0000 });
    stage.draw();
    const blue = inkOf((r, _, b) => b > 200 && r < 50);
    const red = inkOf((r, _, b) => r > 200 && b < 50);
    expect(blue.count).toBeGreaterThan(100);
    expect(red.count).toBeGreaterThan(100);
    // Red starts where blue has ended: the range is drawn in its own colour only, not over letters
    // in the text's colour.
    expect(red.left).toBeGreaterThan(blue.right);
  });

  test("numbers stand right-aligned before the paragraphs of a list", () => {
    const text = addText(world, "H\nH\nH", { x: 20, y: 20, listStyle: 2 });
    stage.draw();
    const [line] = linesOf(text);
    const { paragraphs } = world.components.TextCache.listLayout[text] as {
      paragraphs: { list: { marker: string; markerX: number } }[];
    };
    expect(paragraphs.map(({ list }) => list.marker)).toEqual(["1.", "2.", "3."]);
    const ink = inkOf();
    expect(ink.left).toBeLessThan(20 + line[0].x - 20);
    expect(paragraphs[0].list.markerX).toBeLessThan(line[0].x);
  });

  test("the markers of a list are as faint as its words", () => {
    const { Cache, Computed } = world.components;
    const text = addText(world, "H", { x: 20, y: 20, listStyle: ListStyle.BULLET });
    // Black at 0.3 over white comes to about 179. A marker drawn at full strength would give
    // values below 160, which the second count rules out.
    Computed.opacity[Cache.fills[text][0]] = 0.3;
    stage.draw();
    expect([inkOf((r) => r < 240).count > 0, inkOf((r) => r < 160).count]).toEqual([true, 0]);
  });

  test("the bullets of Hebrew paragraphs stand on their right", () => {
    const text = addText(world, "שלום", { listStyle: ListStyle.BULLET });
    stage.draw();
    const [word] = linesOf(text)[0];
    const ink = inkOf();
    // The word stays at the left edge and the bullet makes the ink reach further right, still
    // within the computed width, which therefore includes room for the marker.
    expect(ink.left).toBeLessThan(8);
    expect(ink.right).toBeGreaterThan(word.x + word.width + 5);
    expect(ink.right).toBeLessThanOrEqual(world.components.Computed.width[text]);
  });

  test("films draw the letters where the canvas shows them", () => {
    // Placed between whole pixels, so that a different way of rounding in the two modes would
    // show.
    addText(world, "Sphinx of black quartz", { x: 20.3, y: 20.6 });
    stage.draw();
    const shown = inkOf();
    world.mode = "offline-video";
    stage.draw();
    const film = inkOf();
    // Makes sure that the film has its letters, not just an outline box that happens to agree.
    expect(film.right - film.left).toBeGreaterThan(300);
    for (const side of ["left", "right", "top", "bottom"] as const) {
      expect(Math.abs(film[side] - shown[side])).toBeLessThanOrEqual(1);
    }
  });

  test("a large text keeps its shadow while the view moves", () => {
    const { Blur, Offset, Shadow } = world.components;
    const text = addText(world, "HHH ".repeat(30), {
      fontSize: 100,
      color: 0x0000ff,
      box: { width: 900, height: 900 },
    });
    const shadow = createEntity(world);
    attachComponent(world, shadow, Shadow);
    setComponent(world, shadow, Offset, { x: 0, y: 12 });
    setComponent(world, shadow, Blur, 0);
    appendChild(world, shadow, text);
    const shadowAt = (x: number, y: number) => {
      // Magnifies by 2 and moves the view by x and y, with the clock 16 further on, so that
      // successive draws look like a view in motion.
      world.camera = { a: 2, b: 0, c: 0, d: 2, e: -x, f: -y };
      world.timestamp.now += 16;
      stage.draw();
      // The letters are pure blue, so dark pixels with little blue can only be shadow.
      return inkOf((_, __, b) => b < 100).count;
    };
    // Its result isn't needed; the draw gives the next one an earlier view to have moved from.
    shadowAt(0, 0);
    const moving = shadowAt(900, 900);
    world.mode = "offline-video";
    // The same place drawn for a film is the measure, and the moving view may differ from it by
    // less than a tenth.
    const whole = shadowAt(900, 900);
    expect(whole).toBeGreaterThan(5000);
    expect(Math.abs(moving / whole - 1)).toBeLessThan(0.1);
  });

  test("only the glyphs that fit stand on an open path", () => {
    const text = addText(world, "HHHHHHHHHH", { x: 20, y: 100, textBaseline: TextBaseline.ALPHABETIC });
    // A straight path 100 long, too short for ten letters of size 40. With the text at 20, 100,
    // ink may reach from 20 to 120 and must stay on the baseline.
    const path = { paths: [{ d: "M0 0 L100 0" }], w: 100, h: 1 };
    setComponent(world, text, world.components.Size, { width: 100, height: 1 });
    setComponent(world, text, world.components.TextPath, { path });
    stage.draw();
    const ink = inkOf();
    expect(ink.left).toBeGreaterThanOrEqual(20);
    expect(ink.right).toBeLessThanOrEqual(120);
    expect(ink.bottom).toBeLessThanOrEqual(101);
    const mapper = getTextPathMapper(world, text)!;
    // A point 30 along the path and 5 above it must come back unchanged from the way there and
    // back.
    const there = mapper.toPath(30, -5);
    expect(mapper.toFlat(there.x, there.y)).toMatchObject({
      x: expect.closeTo(30, 1),
      y: expect.closeTo(-5, 1),
    });
  });

  test("letters that are made bold have one tone where they are see-through", async () => {
    await loadFontWithTimeout(world, "Anton", "700", false);
    const text = addText(world, "HH", {
      x: 20,
      y: 20,
      fontFamily: "Anton",
      fontWeight: "700",
      fontSize: 200,
    });
    setComponent(world, text, world.components.Appearance, { opacity: 0.5 });
    stage.draw();
    expect(inkOf((value) => value < 150).count).toBeGreaterThan(5000);
    // Half-transparent black over white gives about 128. If a letter and the stroke that thickens
    // it were painted one over the other, the overlap would fall to about 64.
    expect(inkOf((value) => value < 120).count).toBe(0);
  });

  test("a family that nobody has is drawn in another face", async () => {
    const family = "No Such Family";
    // Loading an unknown family has to end without an error, or the text would never get to be
    // drawn.
    await loadFontWithTimeout(world, family, "400", false);
    expect(outlineFacesOfFamily(family)).toBeNull();
    addText(world, "HHH", { x: 20, y: 20, fontFamily: family });
    stage.draw();
    expect(inkOf().count).toBeGreaterThan(100);
  });
});

test("an entity without characters has the height of a line", () => {
  const text = createEntity(world);
  // Has characters, though none, and neither style nor box. Its height must come from defaults, as
  // there are no letters to measure.
  setComponent(world, text, world.components.Chars, "");
  layoutText(world, text);
  expect(heightOf(text)).toBeGreaterThan(10);
});

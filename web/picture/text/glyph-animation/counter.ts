import { computeUnitOrder } from "@document/text-animator";
import { CounterStyle, TextAnimatorBasis } from "@document/world/core";
import { findWidestDigit } from "./digits";
import type { UnitToken } from "./glyph-state";
import { type AnimatorRecord, type GlyphState, plainTransform, unitTimes } from "./glyphs";
import {
  classifyNumberChars,
  computeDigitRoll,
  type DigitRoll,
  detectNumberFormat,
  type NumberFormat,
} from "./numbers";
import { baselineOf, type TextUnitBoxes, type TokenSlot } from "./units";

/** The parts of a computation that a counter changes. */
export interface CounterWork<T extends UnitToken> {
  slots: readonly TokenSlot<T>[];
  glyphs: readonly GlyphState[];
  boxes: TextUnitBoxes<T>;
  /** Width of a text in a token's font. */
  cellMeasure: ((token: T, text: string) => number) | null;
  /** The font's digits are all equally wide. */
  tabularDigits: boolean;
}

interface CounterOptions {
  /** 1 rolls downwards. */
  direction: number;
  turns: number;
  /** Above 0 keeps leading zeros. */
  zeros: number;
  /** Room above and below the rolling window, in percent of the digit's height. */
  padding: number;
  /** Fading at the window's edges, in percent of its height. */
  feather: number;
  /** 1 shows a counted value as one piece of text. */
  align: number;
}

const DEFAULTS: CounterOptions = { direction: 0, turns: 1, zeros: 0, padding: 12, feather: 15, align: 0 };
const LEAST_SHIFT = 0.01;

const rollBy = (px: number, py: number, dx: number, dy: number) => ({
  ...plainTransform(px, py, dx, dy),
  rolls: true,
});

export function readCounterOptions(channels: Record<string, number> | null | undefined): CounterOptions {
  const options = { ...DEFAULTS };
  for (const key of Object.keys(DEFAULTS) as (keyof CounterOptions)[]) {
    const value = channels?.[key];
    if (Number.isFinite(value)) options[key] = value!;
  }
  return options;
}

/** A value's digit at a place; empty for a leading place that isn't shown. */
function digitAtPlace(value: number, place: number, decimals: number, zeros: boolean): string {
  const scaled = Math.round(Math.abs(value) * 10 ** decimals);
  const unit = 10 ** (place + decimals);
  if (place > 0 && scaled < unit && !zeros) return "";
  return String(Math.floor(scaled / unit + 1e-9) % 10);
}

/** A value written as the text's number is. */
function formatCounterValue(
  format: NumberFormat,
  value: number,
  zeros: boolean,
  integerDigits: number,
): string {
  const [whole, fraction] = Math.abs(value).toFixed(format.decimals).split(".");
  const padded = zeros ? whole.padStart(integerDigits, "0") : whole;
  const grouped = format.thousands ? padded.replace(/\B(?=(\d{3})+$)/g, format.thousands) : padded;
  const written = fraction ? grouped + format.decimal + fraction : grouped;
  return value < 0 && /[1-9]/.test(written) ? `-${written}` : written;
}

/** Whether a value needs a place that the written number hasn't: another digit, or a sign. */
const isLonger = (value: number, { decimals }: NumberFormat, integerDigits: number): boolean =>
  value < 0 || Math.abs(value).toFixed(decimals).split(".")[0].length > integerDigits;

/** Counts the number written in a text: its digits roll, or its value runs up. */
export function applyCounterAnimator<T extends UnitToken>(
  animator: AnimatorRecord,
  progress: number,
  { slots, glyphs, boxes, cellMeasure, tabularDigits }: CounterWork<T>,
): void {
  const { text, glyphAt } = textOfLines(slots);
  const format = detectNumberFormat(text);
  const chars = format ? classifyNumberChars(text, format) : [];
  const digits = chars.filter(({ kind }) => kind === "digit");
  if (!format || digits.length === 0) return;
  const options = readCounterOptions(animator.channels);
  const zeros = options.zeros > 0;

  const slotAt = (glyph: number) =>
    slots.find(({ start, segs }) => glyph >= start && glyph < start + segs.length);
  const firstGlyph = glyphAt.get(format.from) ?? 0;
  const numberSlot = slotAt(firstGlyph);
  const cells = !tabularDigits && cellMeasure && numberSlot ? cellMeasure : null;
  if (cells && numberSlot) giveCells(numberSlot, glyphs, cells);
  const measure = (text: string) => (cells && numberSlot ? cells(numberSlot.token, text) : 0);
  /** Moves a digit to the middle of its cell. */
  const centring = (glyph: GlyphState, digit: string) =>
    cells && glyph.cell ? (glyph.cell.width - measure(digit)) / 2 : 0;
  const shift = (glyph: GlyphState, by: number) => {
    if (Math.abs(by) > LEAST_SHIFT) glyph.transforms.push(rollBy(0, 0, by, 0));
  };

  if (progress >= 1 - 1e-9) {
    for (const { index } of digits) {
      const glyph = glyphs[glyphAt.get(index)!];
      if (glyph.cell) shift(glyph, centring(glyph, glyph.ch));
    }
    return;
  }

  const start = Number.isFinite(animator.amount) ? animator.amount : 0;
  const tallies = animator.style === CounterStyle.TALLY;
  const counted = start + (format.value - start) * unitTimes(animator, 1).clamped(0);
  const integerDigits = digits.filter(({ place }) => place >= 0).length;
  const isWhole = (tallies && options.align === 1) || isLonger(start, format, integerDigits);
  if (isWhole && cellMeasure && numberSlot) {
    const value = formatCounterValue(format, counted, zeros, integerDigits);
    for (const { index } of chars) glyphs[glyphAt.get(index)!].visible = false;
    const glyph = glyphs[firstGlyph];
    const before = numberSlot.segs.slice(0, firstGlyph - numberSlot.start).join("");
    const x0 = glyph.cell?.x0 ?? (before === "" ? 0 : boxes.prefixWidth(numberSlot.token, before.length));
    glyph.visible = true;
    glyph.ch = value;
    const widthOf = digitCells(numberSlot.token, cellMeasure);
    glyph.cell = { x0, width: cellMeasure(numberSlot.token, value) };
    // What follows, such as a unit, makes room.
    const missing = widthOf(value) - widthOf(text.slice(format.from, format.to));
    if (missing > 0)
      for (const { start, segs, line } of slots)
        for (let at = start; line === numberSlot.line && at < start + segs.length; at++)
          if (at > glyphAt.get(format.to - 1)!) glyphs[at].transforms.push(plainTransform(0, 0, missing, 0));
    return;
  }

  const rankOf = computeUnitOrder(digits.length, animator.order);
  const times = unitTimes(animator, digits.length);
  const rolls = new Map<number, DigitRoll>();
  digits.forEach(({ index, place }, at) => {
    if (tallies) {
      const ch = digitAtPlace(counted, place, format.decimals, zeros);
      rolls.set(index, { ch, next: ch, frac: 0 });
      return;
    }
    const from = digitAtPlace(start, place, format.decimals, zeros);
    rolls.set(index, computeDigitRoll(from, text[index], times.atLeastZero(rankOf[at]), options));
  });

  let previous: DigitRoll = { ch: "", next: "", frac: 0 };
  for (const { index, kind } of chars) {
    const position = glyphAt.get(index)!;
    const glyph = glyphs[position];
    if (kind === "decimal") continue;
    if (kind === "thousands") {
      if (!zeros && previous.ch === "") glyph.visible = false;
      continue;
    }
    const roll = rolls.get(index) ?? previous;
    previous = roll;
    if (roll.ch === "" && roll.frac === 0) {
      glyph.visible = false;
      continue;
    }
    glyph.ch = roll.ch;
    if (roll.frac === 0) {
      shift(glyph, centring(glyph, roll.ch));
      continue;
    }
    const slot = slotAt(position)!;
    const { token } = slot;
    const box = glyph.cell
      ? { x: token.x + glyph.cell.x0, y: token.y, width: glyph.cell.width, height: token.height }
      : boxes.box(TextAnimatorBasis.CHAR, slot, position);
    const ink = boxes.inkBox(TextAnimatorBasis.CHAR, slot, box);
    const baseline = Number.isFinite(token.metrics?.alphabeticBaseline)
      ? baselineOf(token)
      : ink.y + ink.height;
    const room = (Math.max(0, options.padding) / 100) * box.height;
    const height = Math.max(1, baseline - ink.y) + 2 * room;
    const leaving = rollBy(box.x, box.y, centring(glyph, roll.ch), -roll.frac * height);
    const arriving = rollBy(box.x, box.y, centring(glyph, roll.next), (1 - roll.frac) * height);
    glyph.clips.push({ x: box.x - 2, y: ink.y - room, width: box.width + 4, height, kind: "roll" });
    if (options.feather > 0 && room > 0) {
      glyph.feather = Math.min(room, (Math.min(50, options.feather) / 100) * height);
    }
    if (roll.ch === "") {
      glyph.ch = roll.next;
      glyph.transforms.push(arriving);
    } else {
      glyph.transforms.push(leaving);
      glyph.ghost = { ch: roll.next, of: leaving, transform: arriving };
    }
  }
}

/** The whole text with the glyph at each of its positions. A number ends at the end of its line. */
function textOfLines(slots: readonly TokenSlot[]): { text: string; glyphAt: Map<number, number> } {
  const glyphAt = new Map<number, number>();
  let text = "";
  slots.forEach(({ start, segs, line }, at) => {
    if (at > 0 && line !== slots[at - 1].line) text += "\n";
    segs.forEach((seg, index) => {
      for (let unit = 0; unit < seg.length; unit++) glyphAt.set(text.length + unit, start + index);
      text += seg;
    });
  });
  return { text, glyphAt };
}

/** Measures texts as if all digits were as wide as the widest. */
function digitCells<T extends UnitToken>(token: T, measure: (token: T, text: string) => number) {
  const widest = findWidestDigit((digit) => measure(token, digit));
  return (text: string) => measure(token, text.replace(/\d/g, widest));
}

/** Gives every character of a token its place as if all digits were as wide as the widest. */
function giveCells<T extends UnitToken>(
  { token, start, segs }: TokenSlot<T>,
  glyphs: readonly GlyphState[],
  measure: (token: T, text: string) => number,
): void {
  const widthOf = digitCells(token, measure);
  let before = "";
  let left = 0;
  segs.forEach((seg, index) => {
    before += seg;
    const right = index === segs.length - 1 ? token.width : widthOf(before);
    glyphs[start + index].cell = { x0: left, width: Math.max(0, right - left) };
    left = right;
  });
}

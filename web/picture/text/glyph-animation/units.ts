import { TextAnimatorBasis, TextAnimatorOrigin } from "@document/world/core";
import { runsBackwards, segsOf } from "@ground/basics";
import { charSpan } from "../layout/bidi";
import type { ClipBox, UnitToken } from "./glyph-state";

/** The lines, words and characters of a laid-out text, as animators move them. */

export type UnitLines<T extends UnitToken> = readonly (readonly T[])[];

export interface TokenSlot<T extends UnitToken = UnitToken> {
  token: T;
  line: number;
  /** Index of its first glyph. */
  start: number;
  /** Its characters as a person sees them. */
  segs: readonly string[];
}

export interface UnitIndex {
  /** Unit of every glyph. */
  unitOf: readonly number[];
  count: number;
  /** Each unit's distance from the middle of its line, in units. */
  spread: readonly number[];
}

export type UnitIndices = Record<TextAnimatorBasis, UnitIndex>;

export function slotsOf<T extends UnitToken>(lines: UnitLines<T>): TokenSlot<T>[] {
  const slots: TokenSlot<T>[] = [];
  let start = 0;
  lines.forEach((tokens, line) => {
    for (const token of tokens) {
      const segs = segsOf(token);
      slots.push({ token, line, start, segs });
      start += segs.length;
    }
  });
  return slots;
}

const spreadOver = (count: number): number[] =>
  Array.from({ length: count }, (_, unit) => unit - (count - 1) / 2);

/** Spreads the units of each line about the line's middle. `xs` tells where they stand, unless from left to right. */
function spreadByLine(lineOfUnit: readonly number[], xs: readonly number[] | null): number[] {
  const sizes = new Map<number, number>();
  const places: number[] = [];
  const order = [...lineOfUnit.keys()];
  if (xs) order.sort((a, b) => xs[a] - xs[b]);
  for (const unit of order) {
    const line = lineOfUnit[unit];
    places[unit] = sizes.get(line) ?? 0;
    sizes.set(line, places[unit] + 1);
  }
  return places.map((place, unit) => place - (sizes.get(lineOfUnit[unit])! - 1) / 2);
}

export const isBlank = (text: string): boolean => text.trim() === "";

/** The unit of every glyph under each basis. Blanks go with the character before them. */
export function indexGlyphUnits(slots: readonly TokenSlot[]): UnitIndices {
  const line: number[] = [];
  const word: number[] = [];
  const char: number[] = [];
  const lineOfChar: number[] = [];
  const charXs: number[] = [];
  slots.forEach((slot, index) => {
    const { token, segs } = slot;
    const step = (runsBackwards(token) ? -1 : 1) / (segs.length + 1);
    segs.forEach((seg, at) => {
      line.push(slot.line);
      word.push(index);
      if (!isBlank(seg)) {
        lineOfChar.push(slot.line);
        charXs.push(token.x + at * step);
      }
      char.push(Math.max(0, lineOfChar.length - 1));
    });
  });
  const isMixed = slots.some(({ token }) => token.rtl);
  const wordXs = slots.map(({ token }) => token.x);
  const lineCount = (slots.at(-1)?.line ?? -1) + 1;
  const layerCount = line.length > 0 ? 1 : 0;
  return {
    [TextAnimatorBasis.LAYER]: {
      unitOf: line.map(() => 0),
      count: layerCount,
      spread: spreadOver(layerCount),
    },
    [TextAnimatorBasis.LINE]: { unitOf: line, count: lineCount, spread: spreadOver(lineCount) },
    [TextAnimatorBasis.WORD]: {
      unitOf: word,
      count: slots.length,
      spread: spreadByLine(
        slots.map((slot) => slot.line),
        isMixed ? wordXs : null,
      ),
    },
    [TextAnimatorBasis.CHAR]: {
      unitOf: char,
      count: lineOfChar.length,
      spread: spreadByLine(lineOfChar, isMixed ? charXs : null),
    },
  };
}

const knownUnits = new WeakMap<object, { slots: TokenSlot[]; units: UnitIndices }>();

/** The units of a laid-out text, worked out once: each layout makes lines of its own. */
export function unitsOf<T extends UnitToken>(
  lines: UnitLines<T>,
): { slots: readonly TokenSlot<T>[]; units: UnitIndices } {
  let known = knownUnits.get(lines);
  if (!known) {
    const slots = slotsOf<UnitToken>(lines);
    known = { slots, units: indexGlyphUnits(slots) };
    knownUnits.set(lines, known);
  }
  return known as { slots: TokenSlot<T>[]; units: UnitIndices };
}

const INK_PADDING = 2;
const hasInk = ({ top, bottom }: UnitToken) => Number.isFinite(top) && Number.isFinite(bottom);
const NO_BOX: ClipBox = { x: 0, y: 0, width: 0, height: 0 };

function boundsOf(tokens: readonly UnitToken[]): ClipBox {
  if (tokens.length === 0) return NO_BOX;
  const x = Math.min(...tokens.map((token) => token.x));
  const y = Math.min(...tokens.map((token) => token.y));
  const right = Math.max(...tokens.map((token) => token.x + token.width));
  const bottom = Math.max(...tokens.map((token) => token.y + token.height));
  return { x, y, width: right - x, height: bottom - y };
}

/** y of a token's alphabetic baseline. */
export function baselineOf({ y, height, bottom, metrics }: UnitToken): number {
  const above = metrics?.alphabeticBaseline;
  return Number.isFinite(above) ? y - above! : (bottom ?? y + height);
}

/** Width of a token's first characters. */
export type PrefixWidth<T extends UnitToken> = (token: T, length: number) => number;

/** What a text draws beside the ink of its letters. */
export interface InkReach<T extends UnitToken> {
  /** How far its lines and shadows go around them. */
  around: number;
  /** How far below its place a word is drawn. */
  drop(token: T): number;
}

/** Where units lie: the boxes that they turn about, wipe over and come out of. */
export class TextUnitBoxes<T extends UnitToken = UnitToken> {
  readonly #lineBoxes = new Map<number, ClipBox>();
  #reach: InkReach<T> | undefined;

  constructor(
    readonly layer: ClipBox,
    readonly lines: UnitLines<T>,
    readonly prefixWidth: PrefixWidth<T>,
    /** Asked only where letters come through a window. */
    readonly reachOf: (() => InkReach<T>) | null = null,
  ) {}

  box(basis: TextAnimatorBasis, slot: TokenSlot<T>, glyph: number): ClipBox {
    const { token, line, segs } = slot;
    if (basis === TextAnimatorBasis.LAYER) return this.layer;
    if (basis === TextAnimatorBasis.LINE) {
      let box = this.#lineBoxes.get(line);
      if (!box) {
        box = boundsOf(this.lines[line] ?? []);
        this.#lineBoxes.set(line, box);
      }
      return box;
    }
    const { x, y, width, height } = token;
    if (basis === TextAnimatorBasis.WORD) return { x, y, width, height };
    const before = segs.slice(0, glyph - slot.start).join("").length;
    const to = before + segs[glyph - slot.start].length;
    const span = charSpan(token, before, to, (length) => this.prefixWidth(token, length));
    return { x: x + span.x0, y, width: span.width, height };
  }

  /** y about which a unit scales and turns. */
  pivotY(basis: TextAnimatorBasis, slot: TokenSlot<T>, box: ClipBox, origin: TextAnimatorOrigin): number {
    if (origin === TextAnimatorOrigin.TOP) return box.y;
    if (origin === TextAnimatorOrigin.BOTTOM) return box.y + box.height;
    if (origin !== TextAnimatorOrigin.BASELINE) return box.y + box.height / 2;
    const tokens = basis === TextAnimatorBasis.LAYER ? (this.lines.at(-1) ?? []) : this.#tokens(basis, slot);
    const baselines = tokens.map(baselineOf);
    const lowest = Math.max(...baselines.filter(Number.isFinite));
    return Number.isFinite(lowest) ? lowest : box.y + box.height;
  }

  /** The box of a unit's ink: all units of one line have the same height. */
  inkBox(basis: TextAnimatorBasis, slot: TokenSlot<T>, box: ClipBox): ClipBox {
    return this.#inkBox(basis, slot, box, () => 0, INK_PADDING);
  }

  /** The place of all that is drawn with a unit, through which it comes. */
  window(basis: TextAnimatorBasis, slot: TokenSlot<T>, box: ClipBox): ClipBox {
    this.#reach ??= this.reachOf?.() ?? { around: 0, drop: () => 0 };
    const { around, drop } = this.#reach;
    return this.#inkBox(basis, slot, box, drop, INK_PADDING + around);
  }

  #inkBox(
    basis: TextAnimatorBasis,
    slot: TokenSlot<T>,
    box: ClipBox,
    drop: (token: T) => number,
    padding: number,
  ): ClipBox {
    const tokens = this.#tokens(basis, slot);
    if (tokens.length === 0 || !tokens.every(hasInk)) return box;
    const ofLine = basis === TextAnimatorBasis.WORD || basis === TextAnimatorBasis.CHAR;
    const tall = ofLine ? [...tokens, ...(this.lines[slot.line] ?? []).filter(hasInk)] : tokens;
    const top = Math.min(...tall.map((token) => token.top! + drop(token))) - padding;
    const bottom = Math.max(...tall.map((token) => token.bottom! + drop(token))) + padding;
    const left = Math.min(box.x, ...tokens.map((token) => token.left ?? token.x)) - padding;
    const right =
      Math.max(box.x + box.width, ...tokens.map((token) => token.right ?? token.x + token.width)) + padding;
    return { x: left, y: top, width: right - left, height: bottom - top };
  }

  #tokens(basis: TextAnimatorBasis, slot: TokenSlot<T>): readonly T[] {
    if (basis === TextAnimatorBasis.LAYER) return this.lines.flat();
    if (basis === TextAnimatorBasis.LINE) return this.lines[slot.line] ?? [];
    return [slot.token];
  }
}

import { findKeyframeTrack, keyframesOf, valueAtRest } from "@document/world/animation";
import {
  appendChild,
  createEntity,
  deleteEntity,
  type EditorWorld,
  hasComponent,
  ListStyle,
  listTextRanges,
  PaintKind,
  setComponent,
  type TextRangeRef,
} from "@document/world/core";
import { keepTextInPlace } from "./in-place";
import { PARAGRAPH_KEYS, TEXT_STYLE_KEYS, type TextStylePatch } from "./keys";

/** The fill that gives a text or a range its colour. */
export function colorFillOf(world: EditorWorld, owner: number): number | null {
  const { Cache, Paint } = world.components;
  const fill = Cache.fills[owner]?.[0];
  return fill !== undefined && Paint[fill] === PaintKind.SOLID ? fill : null;
}

export function setTextColor(world: EditorWorld, owner: number, color: number): void {
  const { Cache, Paint, Color } = world.components;
  let fill = Cache.fills[owner]?.[0];
  if (fill === undefined) {
    fill = createEntity(world);
    appendChild(world, fill, owner);
  }
  if (Paint[fill] !== PaintKind.SOLID || !hasComponent(world, fill, Paint)) {
    setComponent(world, fill, Paint, PaintKind.SOLID);
  }
  setComponent(world, fill, Color, color);
}

/** The style fields that a text or a range sets itself, with its colour. Those with keyframes are as they are now. */
function ownStyle(world: EditorWorld, owner: number): TextStylePatch {
  const { TextStyle } = world.components;
  const style: Record<string, unknown> = {};
  for (const key of TEXT_STYLE_KEYS) {
    const value = TextStyle[key][owner];
    if (value !== undefined && value !== null) style[key] = value;
  }
  for (const key of ["fontSize", "letterSpacing", "leading"] as const)
    if (findKeyframeTrack(world, owner, `textStyle.${key}`) !== null)
      style[key] = valueAtRest(world, owner, `textStyle.${key}`);
  const fill = colorFillOf(world, owner);
  if (fill !== null) style.color = valueAtRest(world, fill, "color");
  return style;
}

/** The style that a character has; at position −1 the text's own alone. */
export function styleAtPosition(
  world: EditorWorld,
  text: number,
  position: number,
  rangesOwner = text,
): TextStylePatch {
  const style = ownStyle(world, text);
  for (const { rid, start, end } of listTextRanges(world, rangesOwner)) {
    if (start <= position && position < end) Object.assign(style, ownStyle(world, rid));
  }
  return style;
}

const waitingRangeOf = (world: EditorWorld, text: number): TextRangeRef | undefined =>
  listTextRanges(world, text).find(({ start, end }) => start === end);

/** The style of the paragraph that begins at `start`. An empty last one goes by the line feed before it. */
export function paragraphStyleAt(world: EditorWorld, text: number, start: number): TextStylePatch {
  const length = world.components.Chars[text]?.length ?? 0;
  if (start === 0 || start < length) return styleAtPosition(world, text, start);
  const waiting = waitingRangeOf(world, text);
  return { ...styleAtPosition(world, text, start - 1), ...(waiting && ownStyle(world, waiting.rid)) };
}

function styleOwner(world: EditorWorld, owner: number, { color, ...fields }: TextStylePatch): void {
  if (Object.keys(fields).length > 0) setComponent(world, owner, world.components.TextStyle, fields);
  if (color !== undefined) setTextColor(world, owner, color);
}

function createRange(
  world: EditorWorld,
  text: number,
  start: number,
  end: number,
  style: TextStylePatch,
): number {
  const range = createEntity(world);
  setComponent(world, range, world.components.TextRange, { start, end });
  appendChild(world, range, text);
  styleOwner(world, range, style);
  return range;
}

function splitRangeAt(world: EditorWorld, text: number, position: number): void {
  const range = listTextRanges(world, text).find(({ start, end }) => start < position && position < end);
  if (!range) return;
  createRange(world, text, position, range.end, ownStyle(world, range.rid));
  setComponent(world, range.rid, world.components.TextRange, { end: position });
}

/** Gives the characters from `from` to `to` a style, as one step. */
export function styleTextRange(
  world: EditorWorld,
  text: number,
  from: number,
  to: number,
  style: TextStylePatch,
): void {
  const length = world.components.Chars[text]?.length ?? 0;
  const start = Math.min(length, Math.max(0, from));
  const end = Math.min(length, Math.max(start, to));
  if (start >= end) return;
  world.history.transaction("Style text", () =>
    keepTextInPlace(world, text, () => styleSpan(world, text, start, end, style)),
  );
}

function styleSpan(
  world: EditorWorld,
  text: number,
  start: number,
  end: number,
  style: TextStylePatch,
): void {
  splitRangeAt(world, text, start);
  splitRangeAt(world, text, end);
  let cursor = start;
  for (const range of listTextRanges(world, text)) {
    if (range.end <= start) continue;
    if (range.start >= end) break;
    if (range.start > cursor) createRange(world, text, cursor, range.start, style);
    styleOwner(world, range.rid, style);
    cursor = range.end;
  }
  if (cursor < end) createRange(world, text, cursor, end, style);
}

/** Gives a paragraph a list style, as one step. An empty last one keeps it for the words that will be typed there. */
export function styleParagraph(
  world: EditorWorld,
  text: number,
  { start, end }: { start: number; end: number },
  style: TextStylePatch,
): void {
  if (start < end) {
    styleTextRange(world, text, start, end, style);
    return;
  }
  const waiting = waitingRangeOf(world, text);
  world.history.transaction("Style text", () => {
    if (waiting) styleOwner(world, waiting.rid, style);
    else createRange(world, text, start, end, style);
  });
}

const listStyleOf = (style: TextStylePatch) => ({
  listStyle: style.listStyle ?? ListStyle.NONE,
  listLevel: style.listLevel ?? 1,
});

/** Where a range lies after a change from `oldText` to `newText`; null when all its characters went. */
function shiftedRange(
  { start, end }: TextRangeRef,
  at: number,
  removed: number,
  inserted: number,
): { start: number; end: number } | null {
  const delta = inserted - removed;
  const move = (position: number, isStart: boolean): number => {
    if (position < at) return position;
    if (position === at && isStart) return removed === 0 ? position + inserted : at;
    if (position === at) return start < at && removed === 0 ? position + inserted : position;
    const inside = isStart ? position < at + removed : position <= at + removed;
    return inside ? at + inserted : position + delta;
  };
  const moved = { start: move(start, true), end: move(end, false) };
  return moved.end > moved.start ? moved : null;
}

/**
 * Keeps styled characters styled while a text changes. Call it before the new text is written. What is typed at
 * the end of a range takes its style, what is typed in front of it doesn't. Lists go by paragraphs: words typed at
 * the start of one belong to it.
 */
export function shiftTextRanges(world: EditorWorld, text: number, oldText: string, newText: string): void {
  if (oldText === newText) return;
  const ranges = listTextRanges(world, text);
  if (ranges.length === 0) return;
  const shorter = Math.min(oldText.length, newText.length);
  let prefix = 0;
  while (prefix < shorter && oldText[prefix] === newText[prefix]) prefix++;
  let suffix = 0;
  while (suffix < shorter - prefix && oldText.at(-1 - suffix) === newText.at(-1 - suffix)) suffix++;
  const removed = oldText.length - prefix - suffix;
  const inserted = newText.length - prefix - suffix;
  const words = newText.slice(prefix, prefix + inserted);
  const opensParagraph = (prefix === 0 || oldText[prefix - 1] === "\n") && /[^\n]/.test(words);
  const list = opensParagraph ? listStyleOf(paragraphStyleAt(world, text, prefix)) : null;
  for (const range of ranges) {
    if (range.start === range.end) {
      const start = range.start + inserted - removed;
      if (prefix + removed >= range.start) deleteEntity(world, range.rid);
      else setComponent(world, range.rid, world.components.TextRange, { start, end: start });
      continue;
    }
    const end = Math.min(range.end, oldText.length);
    const moved = shiftedRange({ ...range, end }, prefix, removed, inserted);
    if (!moved) deleteEntity(world, range.rid);
    else if (moved.start !== range.start || moved.end !== range.end) {
      setComponent(world, range.rid, world.components.TextRange, moved);
    }
  }
  if (!list) return;
  const now = listStyleOf(styleAtPosition(world, text, prefix));
  if (PARAGRAPH_KEYS.some((key) => now[key] !== list[key])) {
    styleSpan(world, text, prefix, prefix + inserted, list);
  }
}

/** Takes the given fields off every range, also in the text's keyframes, so that the text's own values show. */
export function clearStyleOverrides(
  world: EditorWorld,
  text: number,
  { color, ...fields }: TextStylePatch,
): void {
  const { TextStyle, Paint, Cache } = world.components;
  const columns = TextStyle as unknown as Record<string, unknown[]>;
  const track = findKeyframeTrack(world, text, "chars");
  const keyframes = track === null ? [] : keyframesOf(world, track);
  for (const { rid } of [text, ...keyframes].flatMap((owner) => listTextRanges(world, owner))) {
    const overridden = Object.keys(fields).filter((key) => columns[key]?.[rid] !== undefined);
    for (const key of overridden) {
      const before = columns[key][rid];
      world.history.push({
        label: `clearing ${key} override`,
        eid: rid,
        execute() {
          columns[key][rid] = undefined;
        },
        reverse() {
          columns[key][rid] = before;
        },
      });
    }
    if (overridden.length > 0) setComponent(world, rid, TextStyle, {});
    if (color !== undefined) {
      for (const fill of [...(Cache.fills[rid] ?? [])]) {
        if (hasComponent(world, fill, Paint)) deleteEntity(world, fill);
      }
    }
    const paints = [Cache.fills[rid], Cache.strokes[rid], Cache.shadows[rid]].flat().filter(Boolean);
    if (paints.length === 0 && Object.keys(ownStyle(world, rid)).length === 0) {
      deleteEntity(world, rid);
    }
  }
}

/*
 * Checks and converts the loosely typed values that a program passes as props, and throws errors
 * that name the prop when one does not fit. Text is trimmed and checked first, and colours and
 * code names build on that. Times end up as frames, whether alone or inside a keyframe list.
 */
import { isRecord } from "@contracts/values";
import { parseEasingText } from "@document/keyframes";
import type { TrackKey } from "@document/world/animation";
import { parseTime } from "@ground/basics";
import { normalizeCssColor } from "@picture/paint";

/**
 * Objects go through JSON, since String would show them only as "[object Object]".
 */
const shown = (value: unknown) => (typeof value === "object" ? JSON.stringify(value) : String(value));

/** A sentence about a value that can't be taken. */
export const mustBe = (subject: string, wanted: string, value: unknown) =>
  new Error(`${subject} must be ${wanted}, value: ${shown(value)}`);
export const wrongValue = (name: string, wanted: string, value: unknown) =>
  mustBe(`\`${name}\``, wanted, value);

export function numberOf(name: string, value: unknown): number {
  if (typeof value !== "number" || Number.isNaN(value)) throw wrongValue(name, "a number", value);
  return value;
}

export function textOf(name: string, value: unknown): string {
  if (typeof value !== "string") throw wrongValue(name, "a string", value);
  const text = value.trim();
  if (!text) throw new Error(`\`${name}\` must be a non-empty string`);
  return text;
}

/** 0xRRGGBB of a CSS colour. */
export function colorOf(name: string, value: unknown): number {
  const text = textOf(name, value);
  const colour = normalizeCssColor(text);
  // Only the first six hex digits count, so an alpha is dropped: "#ff8000cc" gives 0xff8000. The
  // rgb form gives the same number for "rgb(255, 128, 0)" by shifting red by 16 bits and green by
  // 8.
  const digits = colour && /^#([\da-f]{6})/i.exec(colour)?.[1];
  const parts = colour && /^rgba?\((\d+), (\d+), (\d+)/.exec(colour);
  if (digits) return Number.parseInt(digits, 16);
  if (parts) return (Number(parts[1]) << 16) | (Number(parts[2]) << 8) | Number(parts[3]);
  throw new Error(`${name} is not a valid CSS color: "${text}"`);
}

const plainName = (name: string) => name.toLowerCase().replace(/[^a-z\d]/g, "");

/** The code that a name stands for, such as "slide-up" for SLIDE_UP. */
export function findCode<Code extends number>(
  codes: Readonly<Record<string, Code>>,
  text: string,
): Code | undefined {
  // Both sides lose case and punctuation, so "slide-up", "slideUp" and SLIDE_UP all compare as
  // "slideup". If two codes shrink to the same name, the first entry wins.
  const wanted = plainName(text);
  return Object.entries(codes).find(([code]) => plainName(code) === wanted)?.[1];
}

export function codeOf<Code extends number>(
  name: string,
  codes: Readonly<Record<string, Code>>,
  value: unknown,
): Code {
  const found = findCode(codes, textOf(name, value));
  if (found === undefined) throw new Error(`invalid ${name} value: "${value}"`);
  return found;
}

/** Frames of a time: seconds, "1:30", or "45f", which are frames already. Null for what is no time. */
export function framesOf(value: unknown, frameRate: number): number | null {
  // A number with "f" is taken as it stands, even with a fraction or a minus sign. Other times are
  // rounded: 1.5 seconds at 30 frames a second is frame 45.
  const frames = typeof value === "string" ? /^\s*(-?\d+(?:\.\d+)?)f\s*$/i.exec(value) : null;
  if (frames) return Number(frames[1]);
  const seconds = parseTime(value);
  return seconds === null ? null : Math.round(seconds * frameRate);
}

/** The keyframes that a program gives in place of a value, the first one first. */
export function parseKeyframeList(
  name: string,
  list: readonly unknown[],
  frameRate: number,
  convert: (value: unknown) => number,
): Required<TrackKey>[] {
  if (!list.length) throw new Error(`\`${name}\` keyframe list must not be empty`);
  const keys = list.map((entry) => {
    if (!isRecord(entry)) throw new Error(`\`${name}\` keyframes must be { time, value, easing? } objects`);
    const time = framesOf(entry.time, frameRate);
    if (time === null)
      throw new Error(`\`${name}\` keyframe \`time\` must be a time value, value: ${shown(entry.time)}`);
    return { time, value: convert(entry.value), easing: parseEasingText(entry.easing) as string };
  });
  // Sorting puts equal times side by side, which the search for duplicates relies on. It works on
  // the mapped array, so the caller's list keeps its order. At 30 frames a second, 1 second and
  // "30f" collide at frame 30.
  keys.sort((a, b) => a.time - b.time);
  const twice = keys.find((key, at) => at > 0 && keys[at - 1]!.time === key.time);
  if (twice) throw new Error(`\`${name}\` has two keyframes at frame ${twice.time}`);
  return keys;
}

import type { TranscriptWord } from "@document/sources";
import { joinWords, splitWords } from "@ground/basics";
import { createTurns } from "@ground/page";

/** Something said: its words, with the time of each. */
export interface CaptionCue {
  text: string;
  words: TranscriptWord[];
}

const TIMESTAMP = /(?:\d{1,2}:)?\d{1,2}:\d{2}[.,]\d{1,3}/g;
/** How WebVTT writes letters that mean something in it, or can't be seen. */
const ESCAPED: Readonly<Record<string, string>> = {
  "&amp;": "&",
  "&lt;": "<",
  "&gt;": ">",
  "&quot;": '"',
  "&#39;": "'",
  "&nbsp;": " ",
  "&lrm;": "\u200E",
  "&rlm;": "\u200F",
};
/** Captions that are worked on at a time. */
const STEP = 100;
/** A caption may break after a word that ends with one of these. */
export const CAPTION_BREAK_PUNCTUATION: readonly string[] = [...".!?,;", ..."。．！？，、；", ..."؟،؛", "।"];

/** Seconds of a subtitle's time stamp, such as 01:02:03,500. */
export const parseTimestamp = (text: string): number =>
  text
    .replace(",", ".")
    .split(":")
    .reduce((seconds, field) => seconds * 60 + Number(field), 0);

/** Reads a SubRip or WebVTT file, in steps. Words share the time of their cue by their lengths. */
export async function parseSubtitles(text: string): Promise<CaptionCue[]> {
  const giveTurn = createTurns();
  const cues: CaptionCue[] = [];
  const lines = text.replace(/^\uFEFF/, "").split(/\r\n?|\n/);
  let block: string[] = [];
  for (let at = 0; at <= lines.length; at++) {
    const line = lines[at];
    // Some programs put a blank between two cues instead of an empty line, or nothing.
    const isNext = line?.includes("-->") && block.some((before) => before.includes("-->"));
    if (line && !isNext) {
      block.push(line);
      continue;
    }
    if (isNext && /^\d+\s*$/.test(block.at(-1)!)) block.pop();
    const cue = block.length ? parseCue(block) : null;
    if (cue) cues.push(cue);
    block = isNext ? [line!] : [];
    if (cues.length % STEP === 0) await giveTurn();
  }
  return cues.sort((a, b) => a.words[0].start - b.words[0].start);
}

function parseCue(lines: string[]): CaptionCue | null {
  // Numbers, names, the header and notes stand before it or have none.
  const at = lines.findIndex((line) => line.includes("-->"));
  const [start, end] = (lines[at]?.match(TIMESTAMP) ?? []).map(parseTimestamp);
  if (start === undefined || end === undefined || end <= start) return null;
  const spoken = lines
    .slice(at + 1)
    .join(" ")
    .replace(/<[^>]*>/g, "")
    .replace(/\{[^}]*\}/g, "")
    .replace(/&#?\w+;/g, (name) => ESCAPED[name] ?? name);
  const texts = splitWords(spoken);
  if (!texts.length) return null;

  const perCharacter = (end - start) / texts.reduce((sum, { length }) => sum + length, 0);
  let before = 0;
  const words = texts.map((word) => {
    const from = start + before * perCharacter;
    before += word.length;
    return { text: word, start: from, end: start + before * perCharacter };
  });
  return { text: joinWords(words), words };
}

/** How much a caption shows at a time: seconds, or characters without blanks. */
export type CaptionLimit = { duration: number } | { length: number };

/** The words that a caption shows together. A group never spans two cues and ends with a sentence. */
export function groupCaptionWords(cues: readonly CaptionCue[], limit: CaptionLimit): TranscriptWord[][] {
  const sizeOf = ({ text, start, end }: TranscriptWord) =>
    "duration" in limit ? end - start : text.trimEnd().length;
  const most = "duration" in limit ? limit.duration : limit.length;
  const groups: TranscriptWord[][] = [[]];
  for (const { words } of cues) {
    groups.push([]);
    let size = 0;
    for (const word of words) {
      if (size + sizeOf(word) > most) {
        groups.push([]);
        size = 0;
      }
      groups.at(-1)!.push(word);
      size += sizeOf(word);
      if (CAPTION_BREAK_PUNCTUATION.includes(word.text.trimEnd().at(-1) ?? "")) {
        groups.push([]);
        size = 0;
      }
    }
  }
  return groups.filter((group) => group.length > 0);
}

/** The same in steps, for files of any length. */
export async function groupManyCaptionWords(
  cues: readonly CaptionCue[],
  limit: CaptionLimit,
): Promise<TranscriptWord[][]> {
  const giveTurn = createTurns();
  const groups: TranscriptWord[][] = [];
  for (let at = 0; at < cues.length; at += STEP) {
    for (const group of groupCaptionWords(cues.slice(at, at + STEP), limit)) groups.push(group);
    await giveTurn();
  }
  return groups;
}

/** The group that is spoken at a time, of several the one that began last; −1 between groups. */
export const findWordGroupIndexAt = (groups: readonly TranscriptWord[][], seconds: number): number =>
  groups.findLastIndex((group) => group[0].start <= seconds && seconds <= (group.at(-1)?.end ?? 0));

/** Two parts of about the same length, cut between words. */
export function splitWordsInHalf(words: readonly TranscriptWord[]): [TranscriptWord[], TranscriptWord[]] {
  // Some words bring a blank of their own, which would count as one more word.
  const text = words.map((word) => word.text.trimEnd()).join(" ");
  let cut = text.length;
  let before = Math.ceil(text.length / 2);
  let after = before;
  for (; before > 0 && after < text.length - 1; before--, after++) {
    if (text[before] === " ") cut = before;
    else if (text[after] === " ") cut = after;
    else continue;
    break;
  }
  const count = text.slice(0, cut).split(" ").length;
  return [words.slice(0, count), words.slice(count)];
}

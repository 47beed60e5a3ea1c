/*
 * Feeds subtitle text to the parser and checks cue order, words and times in seconds, then groups
 * and halves words without any file. Those later cases build their cues with `said`, which gives
 * each word the same duration, so the expected groups can be worked out by hand.
 */
import { joinWords } from "@ground/basics";
import { describe, expect, test } from "vitest";
import { groupCaptionWords, parseSubtitles, splitWordsInHalf } from "./subtitles";

describe("subtitle files", () => {
  test("are read with a time for each word", async () => {
    // The later cue stands first, so the result shows that start times decide the order, not
    // position or number.
    const srt =
      "\uFEFF2\r\n00:00:04,000 --> 00:00:05,000\r\nlater\r\n\r\n1\r\n00:00:01,000 --> 00:00:02,000\r\nhello <i>world</i>";
    const cues = await parseSubtitles(srt);
    expect(cues.map(({ text }) => text)).toEqual(["hello world", "later"]);
    // Ten letters share one second, 0.1 each, so "hello" ends at 1 + 5 × 0.1 = 1.5.
    expect(cues[0].words).toEqual([
      { text: "hello", start: 1, end: 1.5 },
      { text: "world", start: 1.5, end: 2 },
    ]);
  });

  test.each([
    ["東京の朝は「早い」。元気？", ["東京", "の", "朝", "は", "「早い」。", "元気？"]],
    ["สวัสดีชาวโลก วันนี้", ["สวัสดี", "ชาว", "โลก ", "วัน", "นี้"]],
    ["2027年 Velk ok", ["2027", "年 ", "Velk", "ok"]],
    ["مرحبا بالعالم", ["مرحبا", "بالعالم"]],
  ])("have the words of %j, which is written as it was", async (text, words) => {
    const [cue] = await parseSubtitles(`00:01.0 --> 00:02.0\n${text}`);
    expect(cue.words.map((word) => word.text)).toEqual(words);
    expect(joinWords(cue.words)).toBe(text);
  });

  test("say what their escaped letters stand for, and keep cues apart that no empty line parts", async () => {
    // A line holding just a blank doesn't end a cue; the next arrow does, and the "2" before it
    // must not become spoken text.
    const cues = await parseSubtitles(
      "1\n00:01.0 --> 00:02.0\nTom &amp; Ann &lt;3\n \n2\n00:03.0 --> 00:04.0\n \nlater",
    );
    expect(cues.map(({ text, words }) => [text, words[0].start])).toEqual([
      ["Tom & Ann <3", 1],
      ["later", 3],
    ]);
  });

  test.each([
    ["without hours", "WEBVTT\n\n00:01.5 --> 00:03.0 align:start\nhi", [[1.5, 3]]],
    ["with hours", "01:02:03.5 --> 01:02:04.5\nhi", [[3723.5, 3724.5]]],
    ["of no length", "00:01.0 --> 00:01.0\nhi", []],
    ["without words", "00:01.0 --> 00:02.0\n<b></b>{\\an8}", []],
    ["without a time", "NOTE\nnothing to see", []],
  ])("take a cue %s", async (_name, text, times) => {
    const cues = await parseSubtitles(text);
    // Cues without words are dropped while parsing, so reading the first and last word can't fail
    // here.
    expect(cues.map(({ words }) => [words[0].start, words.at(-1)!.end])).toEqual(times);
  });
});

const said = (text: string, seconds = 0.1) => ({
  text,
  words: text.split(" ").map((word, at) => ({ text: word, start: at * seconds, end: (at + 1) * seconds })),
});

// "one" would still fit after "hello," (6 + 3 of 10), so the comma makes that break. "long"
// exceeds its limit alone yet keeps a group.
test.each([
  ["by length", [said("hello, one three")], { length: 10 }, ["hello,", "one three"]],
  ["by duration", [said("a b c"), said("long", 3)], { duration: 0.21 }, ["a b", "c", "long"]],
  ["never over two cues", [said("a"), said("b")], { length: 50 }, ["a", "b"]],
])("words are grouped %s", (_name, cues, limit, groups) => {
  const texts = groupCaptionWords(cues, limit).map((group) => group.map(({ text }) => text).join(" "));
  expect(texts).toEqual(groups);
});

test("a list of words is halved between words", () => {
  // The middle of these 8 characters, index 4, is the blank after "bb".
  const [first, second] = splitWordsInHalf(said("a bb ccc").words);
  expect([first.length, second.length]).toEqual([2, 1]);
});

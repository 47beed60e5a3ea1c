/*
 * Has a maker write down what a sound says and brings its answer into sentences of timed words.
 * The answer can hold times at three depths, and the finest wins: words inside a sentence, then
 * one list of words for the whole sound, then the bare text of a sentence.
 */
import type { RemoteMaker } from "../../server";
import { ask } from "./ask";
import { nameOf } from "./maker";

export interface SpokenWord {
  text: string;
  start: number;
  end: number;
}

/** What is said in a sound file, sentence by sentence, as pages take it. Makers without times of words spread them evenly. */
export async function listen(
  maker: RemoteMaker,
  sound: Buffer,
  type: string,
): Promise<{ words: SpokenWord[] }[]> {
  const body = () => {
    const form = new FormData();
    form.append("file", new Blob([new Uint8Array(sound)], { type }), `speech.${type.split("/")[1]}`);
    form.append("model", nameOf(maker, "speech"));
    form.append("response_format", "verbose_json");
    form.append("timestamp_granularities[]", "word");
    form.append("timestamp_granularities[]", "segment");
    return form;
  };
  interface Heard {
    words?: { word: string; start: number; end: number }[];
    segments?: { text: string; start: number; end: number; words?: Heard["words"] }[];
  }
  const heard = (await (await ask(maker, "/audio/transcriptions", { body })).json()) as Heard;
  const plain = (words: NonNullable<Heard["words"]>) =>
    words.map(({ word, start, end }) => ({ text: word.trim(), start, end }));
  const all = plain(heard.words ?? []);
  if (!heard.segments?.length) return all.length > 0 ? [{ words: all }] : [];
  return heard.segments.flatMap(({ text, start, end, words }, index, segments) => {
    if (words?.length) return { words: plain(words) };
    // The last sentence has no next one, so it takes what remains.
    const next = segments[index + 1]?.start ?? Number.POSITIVE_INFINITY;
    // The times of words and sentences are rounded apart.
    const middle = (word: SpokenWord) => (word.start + word.end) / 2;
    // A word from 1.5 to 1.9 has its middle at 1.7 and goes to the sentence begun by then. The
    // first sentence counts from 0, so that words before its start aren't lost.
    const own = all.filter((word) => middle(word) >= (index === 0 ? 0 : start) && middle(word) < next);
    if (all.length > 0) return own.length > 0 ? { words: own } : [];
    const parts = text.trim().split(/\s+/).filter(Boolean);
    // Three words from 2 to 5 seconds get one second each.
    const each = (end - start) / parts.length;
    const spread = parts.map((part, at) => ({
      text: part,
      start: start + at * each,
      end: start + (at + 1) * each,
    }));
    return spread.length > 0 ? { words: spread } : [];
  });
}

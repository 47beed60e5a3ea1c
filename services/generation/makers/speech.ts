import type { Output } from "../work";

const RATE = 24_000;
const LONGEST_WORD_SECONDS = 0.6;
const MAX_WORDS = 600;

/** A quiet tone for each word, as long as the word, since nothing here can speak. */
export function speak(text: string): Output {
  const words = text.trim().split(/\s+/).slice(0, MAX_WORDS);
  const pieces = words.map((word, index) => {
    const seconds = Math.min(LONGEST_WORD_SECONDS, 0.12 + word.length * 0.05);
    const isEnd = /[.!?…]$/.test(word);
    const pitch = isEnd ? 165 : 196 + 22 * (index % 3);
    const samples = new Int16Array(Math.round((seconds + (isEnd ? 0.3 : 0.06)) * RATE));
    for (let at = 0; at < seconds * RATE; at++) {
      const swell = Math.sin((Math.PI * at) / (seconds * RATE));
      samples[at] = 5000 * swell * Math.sin((2 * Math.PI * pitch * at) / RATE);
    }
    return Buffer.from(samples.buffer);
  });
  const sound = Buffer.concat(pieces);
  const head = Buffer.alloc(44);
  head.write("RIFF", 0);
  head.writeUInt32LE(36 + sound.length, 4);
  head.write("WAVEfmt ", 8);
  head.writeUInt32LE(16, 16);
  head.writeUInt16LE(1, 20);
  head.writeUInt16LE(1, 22);
  head.writeUInt32LE(RATE, 24);
  head.writeUInt32LE(RATE * 2, 28);
  head.writeUInt16LE(2, 32);
  head.writeUInt16LE(16, 34);
  head.write("data", 36);
  head.writeUInt32LE(sound.length, 40);
  return { bytes: Buffer.concat([head, sound]), type: "audio/wav" };
}

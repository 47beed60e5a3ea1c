import { execFile } from "node:child_process";
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";

const run = promisify(execFile);

/** What is said in the fixture "talk.wav", and the second at which each sentence begins. */
export const TALK = [
  { at: 1, text: "the river runs under seven bridges" },
  { at: 5, text: "every evening people walk along the water" },
];

/**
 * For tests inside a page: writes down what is said in a sound file, as a service would. It knows the sentences of the
 * talk alone, for without them it would get most words wrong.
 * @param {unknown} _context @param {string} base64
 */
export async function listen(_context, base64) {
  const folder = await mkdtemp(join(tmpdir(), "velk-listener-"));
  try {
    const [sound, wave, grammar] = ["speech", "speech.wav", "talk.gram"].map((name) => join(folder, name));
    await writeFile(sound, Buffer.from(base64, "base64"));
    await run("ffmpeg", ["-v", "error", "-i", sound, "-ac", "1", "-ar", "16000", wave]);
    const sentences = TALK.map(({ text }) => text).join(" | ");
    await writeFile(grammar, `#JSGF V1.0;\ngrammar talk;\npublic <talk> = ( ${sentences} )* ;\n`);
    const { stdout } = await run("pocketsphinx_continuous", [
      ...["-infile", wave],
      ...["-jsgf", grammar],
      ...["-time", "yes"],
    ]);
    /** @type {{ words: { text: string; start: number; end: number }[] }[]} */
    const segments = [{ words: [] }];
    for (const line of stdout.split("\n")) {
      const [, text, start, end] = /^(\S+) (\d+\.\d+) (\d+\.\d+) \d/.exec(line) ?? [];
      if (text === "<sil>") segments.push({ words: [] });
      // "the(2)" is another way to say "the".
      else if (text && /^[a-z]/.test(text))
        segments.at(-1)?.words.push({
          text: text.replace(/\(.*/, ""),
          start: Number(start),
          end: Number(end),
        });
    }
    return segments;
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

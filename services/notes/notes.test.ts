/*
 * Makes pictures and films that carry a place in their notes, leaves the notes out, and checks two
 * things: the place is gone from the bytes, and what is seen and heard is the same as before.
 * Pictures are made and decoded with sharp, films with ffmpeg, which must be installed. Each case
 * first makes sure that the place is in the file, as the check for its absence would otherwise
 * prove nothing.
 */
import { execFile } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { readFile, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";
import sharp from "sharp";
import { afterAll, expect, it } from "vitest";
import { fixture } from "../../e2e/fixtures.mjs";
import { findNotes, leaveBlank } from ".";

const run = promisify(execFile);
const folder = mkdtempSync(join(tmpdir(), "velk-notes-"));
afterAll(() => rmSync(folder, { recursive: true }));

const HOME = "+48.2082+016.3738/";

/** The file without its notes, as it comes from the disk. */
async function leaveOutNotes(bytes: Buffer): Promise<Buffer> {
  const notes = await findNotes(bytes.length, async (start, end) => bytes.subarray(start, end));
  // Pieces of 1000 bytes, so that notes may begin in one piece and end in another, as they do when
  // a file is streamed.
  const pieces = Array.from({ length: Math.ceil(bytes.length / 1000) }, (_, at) =>
    bytes.subarray(1000 * at, 1000 * (at + 1)),
  );
  const bare: Buffer[] = [];
  for await (const piece of leaveBlank(pieces, notes)) bare.push(piece);
  return Buffer.concat(bare);
}

/** Two frames of which the second one is darker. */
const moving = () => {
  // The frames lie below each other in one image of 8 by 16, and `pageHeight` cuts it into two of
  // 8 by 8.
  const frames = Buffer.concat([200, 90].map((light) => Buffer.alloc(3 * 8 * 8, light)));
  return sharp(frames, { raw: { width: 8, height: 16, channels: 3, pageHeight: 8 } });
};
const still = () => sharp({ create: { width: 8, height: 4, channels: 3, background: "#a41" } });
const told = { IFD0: { ImageDescription: HOME } };
/**
 * This turn has to outlive the notes that it stands in, or the picture would be shown lying on its
 * side.
 */
const turned = () => still().withExif(told).withMetadata({ orientation: 6 });

it.each([
  ["JPEG", () => still().withExif(told).jpeg().toBuffer()],
  [
    "JPEG with a film of the moment",
    async () => Buffer.concat([await still().jpeg().toBuffer(), Buffer.from(`ftyp ${HOME}`)]),
  ],
  ["turned JPEG", () => turned().jpeg().toBuffer()],
  ["turned PNG", () => turned().png().toBuffer()],
  ["turned WebP", () => turned().webp().toBuffer()],
  ["AVIF", () => still().withExif(told).avif().toBuffer()],
  ["moving PNG", () => moving().withExif(told).png().toBuffer()],
  ["moving WebP", () => moving().withExif(told).webp().toBuffer()],
  [
    "moving GIF",
    async () => {
      const bytes = await moving().gif().toBuffer();
      const comment = Buffer.from([0x21, 0xfe, HOME.length, ...Buffer.from(HOME), 0]);
      // The comment goes in before the last byte, which ends a GIF; behind it, it would be no part
      // of the picture's blocks.
      return Buffer.concat([bytes.subarray(0, -1), comment, bytes.subarray(-1)]);
    },
  ],
] as const)("leaves everything out of a %s but the picture", async (_, make) => {
  const bytes = await make();
  expect(bytes.includes(HOME)).toBe(true);
  const bare = await leaveOutNotes(bytes);
  expect(bare.includes(HOME)).toBe(false);
  // Raw pixels come unturned, so the turn is compared on its own. A picture that names none counts
  // as 1, the same as one that says so.
  const seenOf = async (picture: Buffer) => ({
    pixels: await sharp(picture, { animated: true }).raw().toBuffer(),
    turn: (await sharp(picture).metadata()).orientation ?? 1,
  });
  expect(await seenOf(bare)).toEqual(await seenOf(bytes));
});

it.each([
  ["as phones write it", "clip.mp4", "home.mov", ["-map", "0", "-metadata", `location=${HOME}`]],
  // Some cameras tell where they are all the time.
  ["with a track of places", "clip.mp4", "way.mp4", ["-map", "0", "-map", "1", "-c:s", "mov_text"]],
  ["with tags", "frames.webm", "home.webm", ["-map", "0", "-metadata", `location=${HOME}`]],
])("leaves the places out of a film %s, and no picture or sound", async (_, source, name, more) => {
  const [places, file, copy] = ["places.srt", name, `bare-${name}`].map((one) => join(folder, one));
  // Three subtitles of almost a second each. Only the case that maps the second input takes them
  // into its film.
  const lines = [0, 1, 2].map((at) => `${at + 1}\n00:00:0${at},000 --> 00:00:0${at},900\nGPS ${HOME}\n`);
  await writeFile(places!, lines.join("\n"));
  // The options of a case come after `-c copy`, so `-c:s mov_text` wins for subtitles while all
  // else is copied.
  await run("ffmpeg", [
    "-v",
    "error",
    "-i",
    await fixture(source),
    "-i",
    places!,
    "-c",
    "copy",
    ...more,
    file!,
  ]);
  const bytes = await readFile(file!);
  expect(bytes.includes(HOME)).toBe(true);
  const bare = await leaveOutNotes(bytes);
  await writeFile(copy!, bare);
  expect(bare.includes(HOME)).toBe(false);
  // A checksum for each decoded frame, so changes elsewhere in the file don't count. The question
  // mark lets films without sound pass.
  const playedOf = async (path: string) =>
    (await run("ffmpeg", ["-v", "error", "-i", path, "-map", "0:v", "-map", "0:a?", "-f", "framemd5", "-"]))
      .stdout;
  expect(await playedOf(copy!)).toBe(await playedOf(file!));
});

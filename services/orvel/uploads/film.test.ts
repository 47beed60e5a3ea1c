/*
 * Checks film reading and copying against real fixture films, so ffmpeg and ffprobe must be
 * installed. One test compares posters that readFilm draws from bytes in memory; the other hands
 * writePlayableCopy a folder holding SENT and probes the COPY it leaves there.
 */
import { execFile } from "node:child_process";
import { copyFile, mkdtemp, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";
import sharp from "sharp";
import { expect, it } from "vitest";
import { fixture } from "../../../e2e/fixtures.mjs";
import { readFilm } from "./film";
import { COPY, SENT, writePlayableCopy } from "./playable";

async function posterOf(film: Buffer) {
  const { poster } = await readFilm("ffmpeg", film.length, async (start, end) => film.subarray(start, end));
  return sharp(poster!);
}

it("shows a mirrored film as players do before it plays", async () => {
  const film = await readFile(await fixture("upright.mp4"));
  // Buffer.from duplicates the bytes, so the edit below leaves the original film unmirrored for
  // the reference poster.
  const mirrored = Buffer.from(film);
  // Its width counts to the left.
  mirrored.writeInt32BE(-0x10000, mirrored.indexOf("tkhd") + 44);
  const [expected, poster] = await Promise.all([
    sharp(await (await posterOf(film)).flop().png().toBuffer())
      .raw()
      .toBuffer(),
    (await posterOf(mirrored)).raw().toBuffer(),
  ]);
  // Both posters are lossy WebP, so channel values may differ by under 4 of 255 on average. A
  // shorter poster yields NaN, which fails too.
  const difference = expected.reduce((sum, value, at) => sum + Math.abs(value - poster[at]!), 0);
  expect(difference / expected.length).toBeLessThan(4);
});

it("copies a camcorder's film with its uncompressed sound", async () => {
  const folder = await mkdtemp(join(tmpdir(), "velk-copy-"));
  try {
    await copyFile(await fixture("uncompressed.m2ts"), join(folder, SENT));
    expect(await writePlayableCopy("ffmpeg", folder)).toBe(true);
    // With p=0 each line is a bare codec name, one per stream.
    const probe = ["-v", "error", "-show_entries", "stream=codec_name", "-of", "csv=p=0", join(folder, COPY)];
    const { stdout } = await promisify(execFile)("ffprobe", probe);
    expect(stdout.trim().split("\n")).toEqual(["h264", "aac"]);
  } finally {
    await rm(folder, { recursive: true });
  }
});

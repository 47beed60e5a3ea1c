/*
 * Runs real encoders on small films and reads the results back, so `ffmpeg` and `ffprobe` must be
 * on the path. Each test gets a fresh folder with one film path in it, and makes its own page,
 * whose leaving it can trigger. Small shell scripts take the encoder's place where it has to fail.
 * Besides the films themselves, the tests check what is left on disk after a failure or once the
 * page has gone.
 */
import { execFileSync } from "node:child_process";
import {
  chmodSync,
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, test } from "vitest";
import { fixture } from "../../../e2e/fixtures.mjs";
import { type ProcessGone, signalSource } from "../../ground";
import { until } from "../../ground/testing";
import { FileWrites } from "../file-writes/file-writes";
import { grantFileWrite } from "../file-writes/write-grants";
import { resolveFfmpeg } from "./encoder";
import { makePlayable } from "./playable";
import { ProResJobs } from "./prores";

let folder: string;
let path: string;
/**
 * Never reset between tests, so no two pages made here share an id.
 */
let lastId = 1000;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "velk-film-"));
  path = join(folder, "film.mov");
});
afterEach(() => rmSync(folder, { recursive: true }));

/**
 * Offers just what `whenPageLeaves` listens to. Only `leave` ever tells anything, and it tells the
 * `onGone` listeners; the `gone` field stays false.
 */
function page() {
  const gone = signalSource();
  const never = signalSource();
  const id = ++lastId;
  return {
    id,
    gone: false,
    onGone: gone.on,
    onNewDocument: never.on,
    onMoved: signalSource<string>().on,
    onProcessGone: signalSource<ProcessGone>().on,
    leave: gone.tell,
  };
}

const film = { width: 64, height: 64, fps: 24, alpha: true, audio: true, audioBitrate: 128_000 };
/**
 * In the order top left, top right, bottom left, bottom right; the third is half clear.
 */
const COLOURS = [
  [200, 40, 30, 255],
  [20, 160, 220, 255],
  [90, 200, 60, 128],
  [250, 250, 250, 255],
];
/** Four flat squares. */
const picture = Uint8Array.from({ length: 64 * 64 * 4 }, (_, i) => {
  // Four bytes make a pixel and 256 a row. Byte 8323 is in column 32 and row 32, so it belongs to
  // square 1 + 2 = 3, and as `i & 3` is 3 it holds the alpha, 255.
  const [x, y] = [(i >> 2) % 64, i >> 8];
  return COLOURS[(x >> 5) + 2 * (y >> 5)]![i & 3]!;
});
/** A tenth of a second of silence. */
const sound = () => {
  // A WAV header of 44 bytes, then 4800 mono samples of two bytes at 48 kHz. The two frames below
  // last 0.083 s at 24 a second, so this sound outlasts them and `-shortest` doesn't cut the
  // picture.
  const data = Buffer.alloc(44 + 9600);
  data.write("RIFF");
  // RIFF counts what follows its first eight bytes: 44 + 9600 − 8.
  data.writeUInt32LE(36 + 9600, 4);
  data.write("WAVEfmt ", 8);
  data.writeUInt32LE(16, 16);
  data.writeUInt16LE(1, 20);
  data.writeUInt16LE(1, 22);
  data.writeUInt32LE(48_000, 24);
  data.writeUInt32LE(96_000, 28);
  data.writeUInt16LE(2, 32);
  data.writeUInt16LE(16, 34);
  data.write("data", 36);
  data.writeUInt32LE(9600, 40);
  return data;
};

it("writes films with the colours and the clearness of their pictures", async () => {
  const jobs = new ProResJobs(new FileWrites(), resolveFfmpeg);
  const tab = page();
  grantFileWrite(tab, path, "create");
  const { id } = await jobs.start(tab, { ...film, path });
  await jobs.addSound(tab, id, sound());
  await jobs.addFrame(tab, id, picture);
  await jobs.addFrame(tab, id, picture);
  // Sound is taken only before the first frame, because the encoder gets it as a finished file
  // beside the piped pictures.
  await expect(jobs.addSound(tab, id, sound())).rejects.toThrow("Audio must be delivered before");
  expect(await jobs.finish(tab, id)).toEqual({ size: readFileSync(path).length });

  const fields = "codec_name,profile,pix_fmt,color_space,color_range,nb_frames,r_frame_rate";
  const facts = execFileSync("ffprobe", [
    "-v",
    "error",
    "-show_entries",
    `stream=${fields}`,
    "-of",
    "csv=p=0",
    path,
  ]);
  // `ffprobe` prints fields in its own order, not in that of the request. It reports twelve bits
  // for 4444 although the encoder is told ten.
  expect(facts.toString().trim().split("\n")).toEqual([
    "prores,4444,yuva444p12le,tv,bt709,24/1,2",
    expect.stringMatching(/^aac,/),
  ]);
  // Names the matrix and range that the encoder was told to write, so that the colours come back
  // as they went in.
  const shown = execFileSync("ffmpeg", [
    ...["-v", "error", "-i", path, "-frames:v", "1"],
    ...["-vf", "scale=in_color_matrix=bt709:in_range=tv", "-pix_fmt", "rgba", "-f", "rawvideo", "-"],
  ]);
  for (const [at, colour] of COLOURS.entries()) {
    // The middle of each square, away from edges that compression may smear. Square 2 is read at
    // column 16, row 48: (16 + 64 × 48) × 4 = 12352. Each channel may be off by two at most.
    const pixel = (16 + 32 * (at & 1) + 64 * (16 + 32 * (at >> 1))) * 4;
    for (const [channel, value] of colour.entries()) {
      expect(Math.abs(shown[pixel + channel]! - value), `colour ${at}, channel ${channel}`).toBeLessThan(3);
    }
  }
});

const program = (lines: string) => {
  const file = join(folder, "encoder");
  writeFileSync(file, `#!/bin/sh\n${lines}\n`);
  chmodSync(file, 0o755);
  return file;
};

// Without lines the real encoder runs. `exec` puts `sleep` in the shell's place; otherwise a kill
// would end only the shell, and `sleep` would hold stderr open and delay "close".
test.each<[string, string | undefined, string]>([
  ["dies", "echo No space left on device >&2; exit 3", "ffmpeg exited early (3): No space left on device"],
  ["says nothing", "exec sleep 600", "ffmpeg stopped answering"],
  ["is stopped by its page", undefined, "ffmpeg exited early (-1)"],
])("an encoder that %s leaves the film that was there", async (_, lines, message) => {
  const jobs = new ProResJobs(
    new FileWrites(),
    () => (lines ? program(lines) : resolveFfmpeg()),
    undefined,
    300,
  );
  const tab = page();
  writeFileSync(path, "old");
  grantFileWrite(tab, path, "replace");
  const { id } = await jobs.start(tab, { ...film, path });
  await jobs.addSound(tab, id, sound());
  const drawing = (async () => {
    // Goes on until a frame fails, since the pipe may swallow the first ones even when the encoder
    // reads nothing.
    for (;;) await jobs.addFrame(tab, id, picture);
  })();
  // The failure may come before the `expect` below listens, and would then count as unhandled.
  drawing.catch(() => {});
  if (!lines) {
    // Once a frame has been taken, the encoder is surely running when its page leaves.
    await jobs.addFrame(tab, id, picture);
    tab.leave();
  }
  // After the page has left, either the waiting frame hears of the exit or the next one finds no
  // job; both are right.
  await expect(drawing).rejects.toThrow(lines ? message : /exited early|No ProRes job/);
  // Must resolve even when the job is already gone.
  await jobs.abort(tab, id);
  await until(() => !existsSync(join(tmpdir(), `velk-prores-${id}.wav`)));
  // The script and the old film may stay; any other name is a leftover of the failed one.
  const isLeft = () => readdirSync(folder).some((name) => !["encoder", "film.mov"].includes(name));
  await until(() => !isLeft());
  expect(readFileSync(path, "utf8")).toBe("old");
});

it("finds the encoder that a setting names, then one beside the application, then any", () => {
  const own = program("");
  expect(resolveFfmpeg(folder, { VELK_ENCODER: own, PATH: "" })).toBe(own);
  // A setting that names a missing file gives nothing, even though the path has an encoder to
  // offer.
  expect(
    resolveFfmpeg(folder, { VELK_ENCODER: join(folder, "none"), PATH: process.env.PATH }),
  ).toBeUndefined();
  expect(resolveFfmpeg(folder, { PATH: "" })).toBeUndefined();
  expect(existsSync(resolveFfmpeg(folder)!)).toBe(true);
});

test.each([
  ["yuv422p10le", "3", "h264,yuv420p"],
  ["yuva444p10le", "4", "vp9,yuv420p"],
])(
  "a film in ProRes with %s becomes one that pages play, and goes with its page",
  async (pixels, profile, made) => {
    // Half clear, and odd in both directions: H.264 in yuv420p needs even sides, so the opaque
    // film has to be cropped to 64x62.
    const colour = ["-f", "lavfi", "-i", "color=red@0.5:s=65x63:d=0.2,format=rgba"];
    const encoding = ["-c:v", "prores_ks", "-profile:v", profile, "-pix_fmt", pixels];
    execFileSync("ffmpeg", ["-v", "error", ...colour, ...encoding, path]);
    const tab = page();
    const copy = await makePlayable(tab, path, resolveFfmpeg()!);
    const ask = [
      "-v",
      "error",
      "-show_entries",
      "stream=codec_name,pix_fmt:stream_tags=alpha_mode",
      "-of",
      "csv=p=0",
    ];
    const facts = execFileSync("ffprobe", [...ask, copy])
      .toString()
      .trim();
    // VP9 keeps clearness apart from the picture, so the pixel format reads yuv420p and only the
    // `alpha_mode` tag of 1 shows it.
    expect(facts).toBe(pixels.startsWith("yuva") ? `${made},1` : made);
    tab.leave();
    // Leaving doesn't wait for the copy's removal, so the test has to.
    await until(() => !existsSync(copy));

    // A list of other files isn't read.
    writeFileSync(path, `ffconcat version 1.0\nfile ${join(folder, "other.mov")}\n`);
    await expect(makePlayable(page(), path, resolveFfmpeg()!)).rejects.toThrow("ffmpeg failed");
  },
);

it("gives a camcorder's film another sound and leaves its picture as it is", async () => {
  const film = await fixture("uncompressed.m2ts");
  const copy = await makePlayable(page(), film, resolveFfmpeg()!, undefined, true);
  // Hashes the decoded pictures, so the containers may differ, but encoding the picture again with
  // loss would show.
  const pictures = (path: string) =>
    execFileSync("ffmpeg", ["-v", "error", "-i", path, "-map", "0:v", "-f", "md5", "-"]).toString();
  expect(pictures(copy)).toBe(pictures(film));
  const ask = ["-v", "error", "-select_streams", "a", "-show_entries", "stream=codec_name", "-of", "csv=p=0"];
  expect(
    execFileSync("ffprobe", [...ask, copy])
      .toString()
      .trim(),
  ).toBe("aac");
});

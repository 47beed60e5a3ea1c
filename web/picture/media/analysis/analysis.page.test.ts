/*
 * Checks the media analysis on films and sounds whose content is known beforehand. The films have
 * their frame numbers painted in, so a test can read from a finished picture or copy which frame
 * is really there. The sounds are tones at seeded times, written twice with a known delay, or
 * pulses with known pauses. Fingerprints and the choice of frames are tested on plain areas and
 * computed values instead.
 */
import { addAsset, toneFile } from "@canvas/offline/testing";
import { createStage } from "@canvas/run/stage.testing";
import { type AssetRecord, openMediaInput } from "@document/sources";
import { seededRandom } from "@ground/basics";
import { CanvasSink } from "mediabunny";
import { expect, test } from "vitest";
import { fixtureAsset, paintedNumber } from "../testing/fixtures";
import { alignAudioClips, renderFrameSheets, renderVideoFilmstrip, renderWaveformImage } from ".";
import { openMediaAnalysisStream } from "./analysis-copy";
import { createFrameFingerprinter, FINGERPRINT_SIDE, fingerprintDistance } from "./fingerprint";
import { pickNovelFrames } from "./novel-frames";

const read = async (address: string) => createImageBitmap(await (await fetch(address)).blob());

/** The numbers painted into cells of one size, row by row. */
function numbersIn(
  sheet: ImageBitmap,
  [left, top, width, height]: readonly [number, number, number, number],
  [columns, across, down]: readonly [number, number, number],
  count: number,
) {
  // Each cell is cut out by drawing the whole sheet shifted to the left and up, so that only the
  // cell falls on the small canvas.
  return Array.from({ length: count }, (_, at) => {
    const canvas = new OffscreenCanvas(width, height);
    const [x, y] = [left + (at % columns) * across, top + Math.floor(at / columns) * down];
    canvas.getContext("2d")!.drawImage(sheet, -x, -y);
    return paintedNumber(canvas);
  });
}

const FILM = { width: 320, height: 180, frameRate: 30, duration: 10 };

test("a filmstrip shows a film's frames in rows, each at its time", async () => {
  const film = await fixtureAsset("frames.webm", FILM);
  const strip = await read((await renderVideoFilmstrip(film)).dataUrl);
  expect([strip.width, strip.height]).toEqual([1680, 1344]);
  // Five cells of 336 px make up the width of 1680, six rows of 224 px the height of 1344. The
  // upper 28 px of each row are left out. Thirty cells for 10 s stand a third of a second apart,
  // which is 10 frames.
  const numbers = numbersIn(strip, [0, 28, 336, 196], [5, 336, 224], 30);
  expect(numbers).toEqual(numbers.map((_, at) => at * 10));
  // A tenth of a second holds three frames only; the cells after them read as 0.
  const part = await read((await renderVideoFilmstrip(film, { start: 2, end: 2.1 })).dataUrl);
  expect(numbersIn(part, [0, 28, 336, 196], [5, 336, 224], 5)).toEqual([60, 61, 62, 0, 0]);

  const upright = await renderVideoFilmstrip({ ...film, height: 240 });
  const { width, height } = await read(upright.dataUrl);
  expect([width, height]).toEqual([1764, 1344]);
});

/** The last frame that there is up to the one that a timecode names. */
const changing = (time: number) => {
  // A new picture comes in the first 20 frames of every 120, and at each multiple of 47. At 0.4 s,
  // frame 24 is named and 19 still shows; at 5 s, frame 300 is named and 282 shows. Frame 0 is
  // kept, so the search backwards ends.
  const isKept = (frame: number) => frame % 120 < 20 || frame % 47 === 0;
  let frame = Math.round(time * 60);
  while (!isKept(frame)) frame--;
  return frame;
};

test.each([
  ["frames.webm", 30, (time: number) => Math.round(time * 30)],
  ["cinema.webm", 24000 / 1001, (time: number) => Math.round(time * 24)],
  ["screen.mp4", 60, changing],
] as const)(
  "contact sheets of %s show the frames that their labels name",
  async (name, frameRate, frameAt) => {
    const film = await fixtureAsset(name, { ...FILM, frameRate });
    // These aren't ascending, and the cells must come in the order given here.
    const times = [0, 5, 0.4, 1.7, 7.9, 3.25];
    const [sheet, ...others] = await renderFrameSheets(film, { times });
    expect([others, sheet!.timecode.slice(0, 3)]).toEqual([[], "0f–"]);
    const picture = await read(`data:image/png;base64,${sheet!.base64}`);
    // The last column has no gap after it, so the quotient falls just short of a whole number: two
    // columns give 648 / 328, or 1.98.
    const columns = Math.round((picture.width - 32) / 328);
    // Of a cell's 180 px only the upper 140 are read, clear of the label at its foot.
    const numbers = numbersIn(picture, [16, 16, 320, 140], [columns, 328, 188], times.length);
    expect(numbers).toEqual(times.map(frameAt));
  },
);

test("a waveform tells where a sound is silent", async () => {
  const sound = await fixtureAsset("pulses.wav", { type: "AUDIO", duration: 10 });
  const { dataUrl, silences } = await renderWaveformImage(sound, { start: 2 });
  const image = await read(dataUrl);
  expect([image.width, image.height]).toEqual([1680, 1372]);
  // The pauses fill the second half of each second, from 2.5 to 10 s. They are told in the clip's
  // seconds, not counted from the start of the window.
  expect(silences).toHaveLength(8);
  for (const [at, { start, end }] of silences.entries()) {
    expect(start).toBeCloseTo(2.5 + at, 1);
    expect(end).toBeCloseTo(3 + at, 1);
  }
  const silent = await fixtureAsset("frames.webm", FILM);
  await expect(renderWaveformImage(silent)).rejects.toThrow("No audio track found");
});

test("a sound that begins later is found in the other one", async () => {
  const { world } = await createStage();
  const random = seededRandom(5);
  const tones: [from: number, to: number][] = [];
  for (let at = 0; at < 19; at += 0.3 + random()) tones.push([at, at + 0.1 + 0.2 * random()]);
  const record = (file: File): AssetRecord =>
    world.assets.get(addAsset(world, file, { type: "AUDIO", duration: 22 }))!;
  // The same tones 1.5 s later: the first sound then begins at second 1.5 of this one. Both are
  // too short for `alignLongOnes`, so they are compared whole.
  const late = tones.map(([from, to]): [number, number] => [from + 1.5, to + 1.5]);
  const { offsetSeconds, confidence } = await alignAudioClips(
    record(toneFile(20, tones)),
    record(toneFile(21.5, late)),
  );
  expect(Math.abs(offsetSeconds - 1.5)).toBeLessThan(0.02);
  expect(confidence).toBeGreaterThan(0.9);
});

test("long recordings are lined up by all that they share, not only by the same opening", async () => {
  const { world } = await createStage();
  const random = seededRandom(6);
  const talk = (from: number, to: number) => {
    const tones: [from: number, to: number][] = [];
    for (let at = from; at < to - 1; at += 0.3 + random()) tones.push([at, at + 0.1 + 0.2 * random()]);
    return tones;
  };
  const record = (tones: [number, number][], laterBy: number) => {
    const moved = tones.map(([from, to]): [number, number] => [from + laterBy, to + laterBy]);
    const file = toneFile(400 + laterBy, moved, 8000);
    return world.assets.get(addAsset(world, file, { type: "AUDIO", duration: 400 + laterBy }))!;
  };
  // The opening outlasts the 120 s that are compared first. The middle stretch, from 170 to 230 s
  // of the first recording, lies wholly in the rest.
  const [opening, rest] = [talk(0, 130), talk(130, 400)];
  const first = record([...opening, ...rest], 0);
  const { offsetSeconds } = await alignAudioClips(first, record([...opening, ...rest], 20));
  expect(Math.abs(offsetSeconds - 20)).toBeLessThan(0.02);
  // `random` goes on from where it was, so this rest differs from the one above. The openings
  // still agree, the middles don't, and the comparison of the whole has to refuse.
  const other = record([...opening, ...talk(130, 400)], 20);
  await expect(alignAudioClips(first, other)).rejects.toThrow("too little common sound");
});

test("a fingerprint says how light each part of a picture is", async () => {
  const canvas = new OffscreenCanvas(FINGERPRINT_SIDE, FINGERPRINT_SIDE);
  const context = canvas.getContext("2d")!;
  const fingerprinter = await createFrameFingerprinter();
  const paint = async (left: string, right: string) => {
    context.fillStyle = left;
    context.fillRect(0, 0, 128, 256);
    context.fillStyle = right;
    context.fillRect(128, 0, 128, 256);
    return fingerprinter.fingerprint(canvas);
  };
  // Both share one canvas, so the second is painted only once the first fingerprint is there.
  const [first, second] = [await paint("black", "white"), await paint("#00ff00", "white")];
  fingerprinter.dispose();
  // Cells 15 and 16 lie on either side of the border between the colors, in the first row. Green
  // counts for 0.72 of white's lightness.
  expect([first[0], first[15], first[16], second[0]].map((cell) => cell!.toFixed(2))).toEqual([
    "0.00",
    "0.00",
    "1.00",
    "0.72",
  ]);
  // Half of the cells change, each by 0.72. The expected 0.5 is the share that changed; a mean
  // difference would be 0.36.
  expect(fingerprintDistance(first, second)).toBe(0.5);
});

test("of a film, the first frame of each shot is picked, and the calmest of a long motion", async () => {
  const looks = (values: number[]) =>
    values.map((value, at) => ({ seconds: at / 2, fingerprint: new Float32Array(1024).fill(value) }));
  expect(await pickNovelFrames(looks(Array(40).fill(0.5)), 30)).toEqual([0]);
  // A new shot every two seconds; the third one repeats the first.
  const shots = [0.1, 0.5, 0.1, 0.9].flatMap((value) => Array(4).fill(value));
  // The looks are half a second apart, so shots begin at 0, 2, 4 and 6 s. After a cut, the look
  // half a second later is expected.
  expect(await pickNovelFrames(looks(shots), 30)).toEqual([0, 2.5, 4.5, 6.5]);
  expect(await pickNovelFrames(looks(shots), 1)).toEqual([0]);
  // The value rises by 0.04 a look, but by 0.025 only at looks 8 and 15. Those are the calm ones,
  // at 4 and 7.5 s.
  const pan = Array.from({ length: 21 }, (_, at) => at * 0.04 - 0.015 * Math.floor(at / 7.5));
  expect(await pickNovelFrames(looks(pan), 30)).toEqual([0, 4, 7.5]);
});

test("a copy of a stretch holds the clip's own seconds, whenever its file begins to count", async () => {
  const asset = await fixtureAsset("stream.mkv", FILM);
  const { readable, writable } = new TransformStream<Uint8Array, Uint8Array>();
  // Reading starts before anything is written; otherwise the writer would wait for a reader that
  // comes only after it.
  const copied = new Response(readable).blob();
  await openMediaAnalysisStream(asset, { start: 1, end: 2 }).run(writable);
  const track = await (await openMediaInput(await copied)).getPrimaryVideoTrack();
  const numbers: (number | null)[] = [];
  for await (const { canvas } of new CanvasSink(track!).canvases())
    numbers.push(paintedNumber(canvas as OffscreenCanvas));
  // At 24 frames a second, the last picture of the copy begins at about 1.96 s, which is frame 58
  // of the film. Frame 60 would already lie beyond the end.
  expect([numbers[0], numbers.at(-1)! >= 57 && numbers.at(-1)! < 60]).toEqual([30, true]);
});

/*
 * Checks in a real browser that decoded sound is heard at the right moment, on the right side and
 * unaltered. Most tests pass overlapping or adjoining windows to a decoder's `playTo`, as a player
 * would frame by frame, and then measure the rendered samples, or the start times of the nodes
 * where the context stands still. Others read samples directly or schedule them by hand. The
 * fixtures have tones or beeps at known seconds, so that expected times can be worked out.
 */
import { loadPrimaryAudioTrack } from "@document/sources";
import { expect, test } from "vitest";
import { fixtureAsset, fixtureFile } from "../testing/fixtures";
import { AudioClipDecoder } from "./clip-decoder";
import { prepareSamples, readSamples } from "./samples";
import { ScheduledSound } from "./scheduled-sound";
import { readTimedSamples } from "./timed-samples";

const MONO = { sampleRate: 48_000, channels: 1 } as const;

/** Half a second of a clip of four from `relativeFrom` on. */
const windowAt = (relativeFrom: number, relativeDelay: number) => ({
  relativeFrom,
  relativeTo: relativeFrom + 0.5,
  relativeDelay,
  currentTime: relativeFrom,
  trimStart: 0,
  trimEnd: 4,
  playbackRate: 1,
});

test.each([
  ["from memory", 4],
  ["as a stream", 60],
])("a sound played %s is the file's own, sample by sample", async (_, duration) => {
  const decoder = new AudioClipDecoder(await fixtureAsset("tone.wav", { ...MONO, type: "AUDIO", duration }));
  await decoder.init();
  const context = new OfflineAudioContext(1, 96_000, 48_000);
  decoder.prime(context);
  // Waits until the short sound lies in memory as a whole, or this case might be played as a
  // stream as well.
  if (duration < 30) await expect.poll(() => decoder.whole).not.toBeNull();
  // Windows of half a second start every thirtieth, so neighbours overlap and any sound scheduled
  // twice would show as a difference. The last one ends at about 2.47 seconds, past the 2 seconds
  // rendered.
  for (let frame = 0; frame < 60; frame++) {
    await decoder.playTo({ context, input: context.destination }, windowAt(frame / 30, 0));
  }
  const played = (await context.startRendering()).getChannelData(0);
  const file = await (await fixtureFile("tone.wav")).arrayBuffer();
  // The context has the file's own sample rate, so decoding doesn't resample what is compared.
  const wanted = (await new OfflineAudioContext(1, 1, 48_000).decodeAudioData(file)).getChannelData(0);
  let worst = 0;
  for (let i = 0; i < played.length; i++) worst = Math.max(worst, Math.abs(played[i]! - wanted[i]!));
  expect(worst).toBeLessThan(0.0001);
});

test.each([3, 5, 6, 7, 8])("of %i channels, those in the middle and behind are heard, too", async (count) => {
  const context = new OfflineAudioContext(2, 100 * count, 48_000);
  const bus = { context, input: context.destination };
  // Each channel is loud alone in its own 100 samples: channel 2 sounds from 200 to 299 and is
  // measured at 250, away from the edges.
  for (let loud = 0; loud < count; loud++) {
    const samples = Array.from({ length: count }, (_, at) =>
      new Float32Array(100).fill(at === loud ? 0.5 : 0),
    );
    new ScheduledSound().schedule(bus, samples, 100 * loud, 100 * loud, 100 * loud + 100);
  }
  const played = await context.startRendering();
  const heard = Array.from({ length: count }, (_, at) =>
    [0, 1].map((side) => played.getChannelData(side)[100 * at + 50]! > 0.1),
  );
  // The fourth of six and more is for the bass, which small loudspeakers leave out.
  const silent = heard.flatMap((sides, at) => (sides.includes(true) ? [] : at));
  expect(silent).toEqual(count < 6 ? [] : [3]);
  expect(heard[2]).toEqual([true, true]);
  // The last two stand on either side behind.
  if (count > 3) {
    expect(heard.slice(-2)).toEqual([
      [true, false],
      [false, true],
    ]);
  }
});

test("a short sound that is used often lies in memory once", async () => {
  const asset = await fixtureAsset("tone.wav", { ...MONO, type: "AUDIO", duration: 4 });
  const clips = [1, 2].map(() => new AudioClipDecoder(asset));
  for (const clip of clips) clip.prime(new OfflineAudioContext(1, 1, 48_000));
  await expect.poll(() => clips.every(({ whole }) => whole)).toBe(true);
  // `toBe` compares identity: both decoders must hold the same object, not equal copies.
  expect(clips[1]!.whole).toBe(clips[0]!.whole);
});

test("a stream that has drifted from the picture moves on to it without being decoded again", async () => {
  const tone = await fixtureAsset("tone.webm", { ...MONO, type: "AUDIO", duration: 60 });
  const decoder = new AudioClipDecoder(tone);
  await decoder.init();
  const context = new AudioContext({ sampleRate: 48_000 });
  // While suspended the context's clock stands still, so start times depend on the delays alone.
  await context.suspend();
  const bus = { context, input: context.destination };
  const playAt = async (relativeFrom: number, relativeDelay: number) => {
    await decoder.playTo(bus, windowAt(relativeFrom, relativeDelay));
    return Math.min(...decoder.audioNodes.values()) / 48_000;
  };
  const first = await playAt(0, 10);
  const stream = decoder.iterator;
  // Without drift, position 0.1 would be due 0.1 seconds after the first; the delay asks for 0.25.
  // As `playAt` takes the earliest node, none from the old schedule may be left before that.
  expect(await playAt(0.1, 10.25)).toBeCloseTo(first + 0.25, 5);
  expect(decoder.iterator).toBe(stream);
  // A loop's jump back needs what was played already.
  await playAt(0, 10.5);
  expect(decoder.iterator).not.toBe(stream);
  decoder.dispose();
  await context.close();
});

test.each(["gap.webm", "gap.mp4"])("what follows a hole in %s is heard at its own time", async (name) => {
  const asset = await fixtureAsset(name, { ...MONO, type: "AUDIO", duration: 8 });
  const track = (await loadPrimaryAudioTrack(asset))!;
  // Decoders begin a little before what is read: just behind the hole that is before it.
  for (const from of [0, 3, 3.4, 3.72, 3.76, 4.5]) {
    // Both ways of reading must agree, whichever second they begin at.
    for (const samples of [readTimedSamples(track, from), readSamples(asset, from)]) {
      const beeps = new Set<number>();
      for await (const sample of samples) {
        const data = new Float32Array(sample.numberOfFrames);
        sample.copyTo(data, { planeIndex: 0, format: "f32-planar" });
        const loud = data.findIndex((value) => Math.abs(value) > 0.1);
        // Rounds the start of the loud part to twentieths of a second. A sample that begins within
        // a beep gives a fraction such as 3.05, which is dropped below.
        if (loud >= 0) beeps.add(Math.round(20 * (sample.timestamp + loud / 48_000)) / 20);
        sample.close();
      }
      const whole = [...beeps].filter(Number.isInteger);
      // A set keeps the order of insertion, so this checks the order of the beeps, too. From 3.4
      // on, only 4 to 7 may be heard.
      expect(whole, `${from}`).toEqual([0, 1, 2, 3, 4, 5, 6, 7].filter((second) => second >= from));
    }
  }
});

test.each([
  ["slow-clock.webm", 1.0009],
  ["fast-clock.mp4", 1 / 1.0009],
])("sound whose clock runs apart from the picture's stays with that: %s", async (name, speed) => {
  const decoder = new AudioClipDecoder(await fixtureAsset(name, { ...MONO, type: "VIDEO", duration: 31 }));
  await decoder.init();
  const context = new OfflineAudioContext(1, 30 * 48_000, 48_000);
  const bus = { context, input: context.destination };
  for (let at = 0; at < 30; at += 0.5) await decoder.playTo(bus, { ...windowAt(at, 0), trimEnd: 30 });
  const played = (await context.startRendering()).getChannelData(0);
  for (const beep of [1, 10, 20, 29]) {
    const from = Math.round((beep - 0.5) * 48_000);
    // The search starts half a second early to pass over the beep before. If nothing loud follows,
    // `findIndex` gives -1 and the time is about half a second off, which fails below.
    const heard = (from + played.subarray(from).findIndex((value) => Math.abs(value) > 0.2)) / 48_000;
    // The beep at 29 belongs at about 29.026 with the slow clock; ignoring the speed would miss by
    // 26 milliseconds, far beyond the 7 allowed.
    expect(Math.abs(heard - beep * speed), `${beep}`).toBeLessThan(0.007);
  }
  // None of the silences between has a click in it.
  const quiet = played.subarray(20.2 * 48_000, 20.8 * 48_000).every((value) => Math.abs(value) < 0.01);
  expect(quiet).toBe(true);
});

test("compressed sound keeps up with a page that is busy drawing", async () => {
  const asset = await fixtureAsset("clip.mp4", { ...MONO, type: "VIDEO", duration: 4 });
  await prepareSamples(asset);
  let frame = 0;
  let isBusy = true;
  const draw = () => {
    // Blocks the page's thread for 30 milliseconds in each frame, as heavy drawing would.
    for (const from = performance.now(); performance.now() - from < 30; );
    frame++;
    if (isBusy) requestAnimationFrame(draw);
  };
  requestAnimationFrame(draw);
  let seconds = 0;
  /** The page's frames between which some of it came. */
  const arrivals = new Set<number>();
  for await (const sample of readSamples(asset, 0)) {
    seconds += sample.duration;
    arrivals.add(frame);
    sample.close();
  }
  isBusy = false;
  expect(seconds).toBeCloseTo(4, 1);
  // Counts each frame in which samples arrived as its 30 busy milliseconds. For 4 seconds of sound
  // that allows 66 frames, so samples must come several at a time rather than one a frame.
  expect(arrivals.size * 0.03).toBeLessThan(seconds / 2);
});

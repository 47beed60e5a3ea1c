/*
 * Renders two seconds of one file through the decoder offline and compares them with the browser's
 * own decoding.
 */
import { expect, test } from "vitest";
import { fixtureAsset, fixtureFile } from "../testing/fixtures";
import { AudioClipDecoder } from "./clip-decoder";

test.each([
  ["from memory", 4],
  ["as a stream", 60],
])("a sound played %s is the file's own, sample by sample", async (_, duration) => {
  // Both cases name the same file: a recorded duration of 4 is under the decoder's 30-second
  // limit, 60 is over it.
  const facts = { type: "AUDIO", duration, sampleRate: 48_000, channels: 1 } as const;
  const decoder = new AudioClipDecoder(await fixtureAsset("tone.wav", facts));
  await decoder.init();
  const context = new OfflineAudioContext(1, 96_000, 48_000);
  decoder.prime(context);
  // Offline, a stream once begun goes on to its end, so the whole sound must be there before the
  // first `playTo`.
  if (duration < 30) await expect.poll(() => decoder.whole).not.toBeNull();
  for (let frame = 0; frame < 60; frame++) {
    const relativeFrom = frame / 30;
    const window = {
      relativeFrom,
      relativeTo: relativeFrom + 0.5,
      trimStart: 0,
      trimEnd: 4,
      playbackRate: 1,
    };
    const bus = { context, input: context.destination };
    await decoder.playTo(bus, { ...window, currentTime: relativeFrom, relativeDelay: 0 });
  }
  const played = (await context.startRendering()).getChannelData(0);
  const file = await (await fixtureFile("tone.wav")).arrayBuffer();
  const wanted = (await new OfflineAudioContext(1, 1, 48_000).decodeAudioData(file)).getChannelData(0);
  let worst = 0;
  // Were the file shorter than the rendering, `worst` would become NaN and the check below would
  // fail.
  for (let i = 0; i < played.length; i++) worst = Math.max(worst, Math.abs(played[i]! - wanted[i]!));
  expect(worst).toBeLessThan(0.0001);
});

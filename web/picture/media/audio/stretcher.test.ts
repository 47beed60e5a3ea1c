/*
 * Runs generated sound through `TimeStretcher` and measures what comes out: length, pitch, power,
 * and where clicks land. `stretch` plays the decoder's part, appending a piece at a time, then
 * finalizing once and joining the parts per channel. The last two tests call the class directly,
 * for the pass-through at factor 1 and the rules around the end.
 */
import { describe, expect, test } from "vitest";
import { TimeStretcher } from "./stretcher";

const RATE = 48_000;
const tone = (hz: number, seconds: number, rate = RATE) =>
  Float32Array.from({ length: seconds * rate }, (_, i) => Math.sin((2 * Math.PI * hz * i) / rate));

/** All output for sound handed over in pieces as a decoder gives them. */
function stretch(channels: Float32Array[], playbackRate: number, piece = 1024, rate = RATE): Float32Array[] {
  const stretcher = new TimeStretcher(channels.length, rate, 1 / playbackRate);
  const parts: Float32Array[][] = [];
  // Copied at once, since the stretcher's next call writes over the arrays it returned.
  const keep = (out: Float32Array[] | null) => out && parts.push(out.map((channel) => channel.slice()));
  for (let at = 0; at < channels[0]!.length; at += piece) {
    keep(stretcher.append(channels.map((channel) => channel.subarray(at, at + piece))));
  }
  keep(stretcher.finalize());
  return channels.map((_, c) => {
    const joined = new Float32Array(parts.reduce((length, part) => length + part[c]!.length, 0));
    let at = 0;
    for (const part of parts) {
      joined.set(part[c]!, at);
      at += part[c]!.length;
    }
    return joined;
  });
}

/** Upward zero crossings a second. */
function pitch(samples: Float32Array, rate = RATE): number {
  let crossings = 0;
  for (let i = 1; i < samples.length; i++) if (samples[i - 1]! < 0 && samples[i]! >= 0) crossings++;
  return (crossings * rate) / samples.length;
}

describe.each([0.5, 0.9, 1.1, 1.5, 2, 4])("at a playback rate of %d", (playbackRate) => {
  test("a tone keeps its pitch and its strength and takes the time it should", () => {
    const [out] = stretch([tone(440, 4)], playbackRate);
    expect(out!.length / RATE).toBeCloseTo(4 / playbackRate, 1);
    // A tenth of a second goes at either end, so that the edges count neither for pitch nor for
    // power.
    const middle = out!.subarray(RATE / 10, out!.length - RATE / 10);
    expect(Math.abs(pitch(middle) - 440)).toBeLessThan(5);
    // The mean square of a full sine is 0.5; pieces laid over one another out of step would lower
    // it.
    const power = middle.reduce((sum, value) => sum + value * value, 0) / middle.length;
    expect(power).toBeCloseTo(0.5, 1);
  });
});

test("sound stays at its time however long it is", () => {
  // A click a second: the last must come where the picture of that moment is.
  const clicks = new Float32Array(60 * RATE);
  for (let s = 1; s < 60; s++) clicks.fill(1, s * RATE, s * RATE + 200);
  const [out] = stretch([clicks], 1.1);
  // The last click begins at 59 / 1.1, about 53.64 s. The 33 ms allowed hold its 200 samples (4
  // ms) and a search offset of up to 512 samples (11 ms).
  const heard = out!.findLastIndex((value) => value > 0.5) / RATE;
  expect(Math.abs(heard - 59 / 1.1)).toBeLessThan(1 / 30);
});

test("sound handed over in pieces of any size comes out the same", () => {
  const sound = Float32Array.from({ length: RATE }, (_, i) => Math.sin(i * i * 1e-5) * Math.cos(i * 0.3));
  const [whole] = stretch([sound], 0.9, sound.length);
  for (const piece of [333, 5000]) {
    const [out] = stretch([sound], 0.9, piece);
    expect(out).toHaveLength(whole!.length);
    // Compared exactly: -1 means that no sample differs.
    expect(out!.findIndex((value, i) => value !== whole![i])).toBe(-1);
  }
});

test("at normal speed samples pass through untouched", () => {
  const sound = tone(440, 1);
  expect(new TimeStretcher(1, RATE, 1).append([sound])![0]).toBe(sound);
});

test("nothing can follow the end, and the rest comes once", () => {
  const stretcher = new TimeStretcher(1, 44_100, 0.5);
  // 512 * 44100 / 48000 is 470.4, rounded down.
  expect(stretcher.synthesisHopSize).toBe(470);
  stretcher.append([tone(440, 1, 44_100)]);
  expect(stretcher.finalize()).not.toBeNull();
  expect(stretcher.finalize()).toBeNull();
  expect(() => stretcher.append([tone(440, 1)])).toThrow(
    "Cannot append more buffers after calling finalize.",
  );
});

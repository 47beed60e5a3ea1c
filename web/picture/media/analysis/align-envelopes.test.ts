/*
 * Builds loudness curves from seeds and checks that `alignEnvelopes` finds how far two of them are
 * apart, or throws where they have too little in common. `talk` makes the loudness, and
 * `recording` adds the noise of one microphone to a stretch of it. Since all chance is seeded,
 * every run compares the same curves.
 */
import { seededRandom } from "@ground/basics";
import { expect, test } from "vitest";
import { alignEnvelopes } from "./align-envelopes";

const PER_SECOND = 100;

/** How loud somebody talks, moment by moment: syllables of all strengths, and breaths between them. */
function talk(seed: number, seconds: number): Float64Array {
  const random = seededRandom(seed);
  const loudness = new Float64Array(seconds * PER_SECOND);
  for (let at = 0; at < loudness.length; ) {
    const length = Math.round((0.1 + 0.2 * random()) * PER_SECOND);
    const strength = random() ** 2;
    for (let i = 0; i < length && at + i < loudness.length; i++)
      loudness[at + i] = strength * Math.sin((Math.PI * (i + 0.5)) / length);
    // After about one syllable in eight comes a pause of 0.3 to 1.3 s.
    at += length + (random() < 0.12 ? Math.round((0.3 + random()) * PER_SECOND) : 0);
  }
  return loudness;
}

/** What a microphone hears of it, with a noise of its own 10 dB below. */
function recording(loudness: Float64Array, seed: number): Float64Array {
  const random = seededRandom(seed);
  const noise = Math.sqrt(loudness.reduce((sum, value) => sum + value ** 2, 0) / loudness.length / 10);
  return loudness.map((value) => Math.hypot(value, noise * (0.85 + 0.3 * random())));
}

test.each([3, 17.31, 54.5, 90])("two recordings of one talk, %s s apart, are lined up", (apart) => {
  // The latest stretch runs from 90 to 210 s, so 220 s hold them all.
  const whole = talk(apart, 220);
  const from = (second: number, seed: number) => {
    const start = Math.round(second * PER_SECOND);
    return recording(whole.slice(start, start + 120 * PER_SECOND), seed);
  };
  // The offset is counted in the second curve, so it turns negative when the two are swapped.
  const later = alignEnvelopes(from(apart, 1), from(0, 2), PER_SECOND);
  expect(Math.abs(later.offsetSeconds - apart)).toBeLessThan(0.02);
  const earlier = alignEnvelopes(from(0, 3), from(apart, 4), PER_SECOND);
  expect(Math.abs(earlier.offsetSeconds + apart)).toBeLessThan(0.02);
});

test("different talks and silence are told apart", () => {
  const [one, other] = [recording(talk(1, 120), 1), recording(talk(2, 120), 2)];
  expect(() => alignEnvelopes(one, other, PER_SECOND)).toThrow("too little common sound");
  // Without variance no shift gets a score, so this fails before any likeness is judged.
  const silence = new Float64Array(120 * PER_SECOND);
  expect(() => alignEnvelopes(one, silence, PER_SECOND)).toThrow("don't overlap enough");
});

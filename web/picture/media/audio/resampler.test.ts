/*
 * Sends pure tones through a `Resampler` and compares what comes out with the same tone computed
 * directly at the new rate, or with silence where that rate can't hold it.
 */
import { expect, test } from "vitest";
import { Resampler } from "./resampler";

const tone = (hertz: number, rate: number, seconds: number) =>
  Float32Array.from({ length: rate * seconds }, (_, i) => Math.sin((2 * Math.PI * hertz * i) / rate));

test.each([
  [44_100, 48_000, 7000],
  [44_100, 48_000, 16_000],
  [96_000, 44_100, 12_000],
  [22_050, 48_000, 8000],
])(
  "from %i to %i samples a second a tone of %i Hz stays as it was, in pieces of any size",
  (from, to, hertz) => {
    const resampler = new Resampler(1, from, to);
    const input = tone(hertz, from, 1);
    const output: number[] = [];
    // Sizes run 1, 10, 73, 514, 3601, 210: the first piece is shorter than the filter's reach and
    // yields nothing yet.
    for (let at = 0, size = 1; at < input.length; at += size, size = (size * 7 + 3) % 5000) {
      output.push(...resampler.push([input.subarray(at, at + size)])[0]!);
    }
    output.push(...resampler.flush()[0]!);
    expect(Math.abs(output.length - to)).toBeLessThanOrEqual(1);
    const wanted = tone(hertz, to, 1);
    let worst = 0;
    // Near both ends the filter mixes in the silence around the tone, so 200 samples there don't
    // count.
    for (let i = 200; i < to - 200; i++) worst = Math.max(worst, Math.abs(output[i]! - wanted[i]!));
    expect(worst).toBeLessThan(0.01);
  },
);

test("a tone that the new rate can't hold is silent instead of another tone", () => {
  const output = new Resampler(1, 96_000, 44_100).push([tone(30_000, 96_000, 1)])[0]!;
  expect(output.subarray(200).reduce((most, value) => Math.max(most, Math.abs(value)), 0)).toBeLessThan(
    0.001,
  );
});

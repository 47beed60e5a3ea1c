/*
 * Checks when the painter calls an effect's renderer again and when it tells it that frames follow
 * one another. A stub renderer notes the time and the animated flag of each call, so skipped
 * drawings show as missing entries.
 */
import { expect, test } from "vitest";
import type { EffectDefinition } from "../registry/definition";
import { SieveEffectPainter } from "./cpu-painter";

test("a picture remembers those before it only while they follow one another", () => {
  const drawn: [seconds: number, animated: boolean][] = [];
  const definition: EffectDefinition = {
    ...{ key: "memory", label: "", group: "Film", description: "", fragment: "", image: "raw" },
    params: [],
    presets: [],
    cpu({ seconds, animated }, canvas) {
      drawn.push([seconds, animated]);
      return { canvas, sx: 0, sy: 0, sw: 4, sh: 4 };
    },
  };
  const painter = new SieveEffectPainter(definition);
  const source = new OffscreenCanvas(4, 4).getContext("2d", { willReadFrequently: true })!;
  const show = (seconds: number, color: string, params = {}) => {
    source.fillStyle = color;
    source.fillRect(0, 0, 4, 4);
    const size = { width: 4, height: 4, w: 4, h: 4, renderScale: 1 };
    painter.renderEffect({ ...size, source, inset: [0, 0, 0, 0], params, seconds });
  };
  // Settings are compared by identity, so the same object must be passed for them to count as
  // unchanged.
  const plain = {};
  // A photo that plays is drawn once; then come a film, a jump, and another setting.
  for (const seconds of [0, 0.1, 0.2]) show(seconds, "red", plain);
  show(0.3, "green", plain);
  show(0.4, "blue", plain);
  show(5, "red", plain);
  show(5, "red", { other: 1 });
  // 0.1 and 0.2 are skipped but still move the clock, so 0.3 follows. The step to 5 is too long,
  // and a step of 0 doesn't count as following.
  expect(drawn).toEqual([
    [0, false],
    [0.3, true],
    [0.4, true],
    [5, false],
    [5, false],
  ]);
});

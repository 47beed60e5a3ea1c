/*
 * Follows easing texts from what someone writes to the function that moves a value. The first
 * tests sample resolved functions at a shared list of points and hold curves against a slow search
 * of their own. Later ones parse, normalize and name texts without a world. The last two build
 * tracks and keyframes, because mirroring and pasting depend on a keyframe's channel and on the
 * values around it.
 */
import { keyframesOf, replaceTrackKeyframes } from "@document/world/animation";
import { createEntity, setComponent } from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { clamp01 } from "@ground/basics";
import { describe, expect, test } from "vitest";
import {
  copyEasingOf,
  easingForDisplay,
  formatScrambleEasing,
  matchEasingPreset,
  mirrorCubicBezier,
  normalizeEasingFields,
  parseEasingText,
  parseScrambleEasing,
  pasteEasing,
  resolveEasing,
  setKeyframe,
} from ".";

const POINTS = Array.from({ length: 1001 }, (_, at) => at / 1000);

/** The y of a curve at x, found by walking along it. */
function curveAt(x: number, [x1, y1, x2, y2]: number[]): number {
  // One coordinate of a cubic Bézier with handles a and b. The start is 0, so its term drops out;
  // the end is 1, which leaves t ** 3.
  const along = (t: number, a: number, b: number) =>
    3 * a * t * (1 - t) ** 2 + 3 * b * t * t * (1 - t) + t ** 3;
  // Halving works because x never falls as t grows while x1 and x2 lie between 0 and 1. Sixty
  // rounds narrow t to about the precision of a double.
  let [low, high] = [0, 1];
  for (let round = 0; round < 60; round++) {
    const middle = (low + high) / 2;
    if (along(middle, x1, x2) < x) low = middle;
    else high = middle;
  }
  return along(low, y1, y2);
}

describe("at a thousand points", () => {
  // [1, 0, 0, 1] stands upright at x = 0.5, where a small error in x costs most in y. The last row
  // has handles above 1 and below 0.
  test.each([
    [0.42, 0, 0.58, 1],
    [0.001, 0, 0, 1],
    [1, 0, 0, 1],
    [0.3, 1.4, 1, -0.2],
  ])("the curve %d, %d, %d, %d", (...handles) => {
    // The array joins with commas and no blanks; with blanks the text would count as linear.
    const ease = resolveEasing(`cubicBezier(${handles})`);
    for (const x of POINTS) expect(Math.abs(ease(x) - curveAt(x, handles))).toBeLessThan(0.001);
  });

  test("steps hold until the end of each", () => {
    const [hold, three] = [resolveEasing("steps(1)"), resolveEasing("steps(3)")];
    for (const x of POINTS) {
      expect(hold(x)).toBe(x < 1 ? 0 : 1);
      expect(three(x)).toBeCloseTo(x < 1 / 3 ? 0 : x < 2 / 3 ? 1 / 3 : x < 1 ? 2 / 3 : 1, 9);
    }
  });

  test("springs run from 0 to 1, and pass beyond with a bounce only", () => {
    const reach = (text: string) => Math.max(...POINTS.map(resolveEasing(text)));
    expect(reach("spring(0,500)")).toBe(1);
    expect(reach("spring(0.3,220)")).toBeGreaterThan(1.01);
    expect(reach("spring(0.8,800)")).toBeGreaterThan(reach("spring(0.3,220)"));
    // When it has come near its end for good, in shares of the way.
    const settles = (duration: number) =>
      POINTS.findLast((at) => Math.abs(1 - resolveEasing(`spring(0.3,${duration})`)(at)) > 0.01)!;
    // A longer duration settles later within the same span: 628 stays within 1% from about 0.7 on,
    // 2000 only close to the end.
    expect([220, 628, 2000].map(settles).map((at) => Math.round(at * 10) / 10)).toEqual([0.2, 0.7, 1]);
    for (const bounce of [0, 0.5, 1]) {
      const ease = resolveEasing(`spring(${bounce},628)`);
      expect([ease(0), ease(1)]).toEqual([0, 1]);
      // The entries count from 0 in the shortened list, so POINTS[at] is the point just before x.
      for (const [at, x] of POINTS.slice(1).entries())
        expect(Math.abs(ease(x) - ease(POINTS[at]))).toBeLessThan(0.1);
    }
  });
});

test("any other text is linear", () => {
  for (const text of ["", "linear", undefined, null]) expect(resolveEasing(text)).toBe(clamp01);
  for (const text of [
    "Linear",
    "cubicBezier(0.42, 0, 0.58, 1)",
    "cubicBezier(1e-3,0,0.58,1)",
    "cubicBezier(1.2.3,0,0,1)",
    "spring(-,500)",
    "steps(3,TRUE)",
    "velkScramble(0.5)",
  ]) {
    expect(POINTS.map(resolveEasing(text))).toEqual(POINTS);
    expect(resolveEasing(text)(1.5)).toBe(1);
  }
  // A count of 0 is still read as steps; a linear easing would give 0.5 here.
  expect(resolveEasing("steps(0)")(0.5)).toBe(0);
});

test("scramble texts", () => {
  expect([0.333, 1.234, 0.01, 0].map(formatScrambleEasing)).toEqual([
    "velkScramble(0.33)",
    "velkScramble(1.23)",
    "velkScramble(0.05)",
    "velkScramble(0.05)",
  ]);
  expect(["velkScramble(0.5)", "", "steps(1)", "velkScramble( 1)"].map(parseScrambleEasing)).toEqual([
    0.5,
    null,
    null,
    null,
  ]);
});

// Curve numbers are rounded to four decimals, 0.123456 to 0.1235. Spring numbers are not, so
// 0.0000001, which prints as 1e-7, has to be written out.
test.each([
  [null, ""],
  ["LINEAR", ""],
  ["Ease", "cubicBezier(0.87,0,0.13,1)"],
  [" ease_out ", "cubicBezier(0.16,1,0.3,1)"],
  ["cubic-bezier(0.25, 0.25, 0.75, 0.75)", "cubicBezier(0.25,0.25,0.75,0.75)"],
  ["cubicBezier(0.123456,-.5,1,1.5)", "cubicBezier(0.1235,-0.5,1,1.5)"],
  ["STEPS( 3 , TRUE )", "steps(3,true)"],
  ["spring(0.50,600)", "spring(0.5,600)"],
  ["spring(0.0000001,600)", "spring(0.0000001,600)"],
])("%s is stored as %s", (written, stored) => {
  expect(parseEasingText(written)).toBe(stored);
  // A stored text parses to itself, so normalizing twice changes nothing more.
  expect(parseEasingText(stored)).toBe(stored);
});

test("what is no easing is refused with a sentence, and with it the whole batch", () => {
  expect(() => parseEasingText(3)).toThrow(/, not 3$/);
  expect(() => parseEasingText("cubicBezier(1.2,0,0,1)")).toThrow(
    '"cubicBezier(1.2,0,0,1)": x1 and x2 must be between 0 and 1',
  );
  expect(() => parseEasingText("steps(2.5)")).toThrow(
    /^Unknown easing "steps\(2.5\)". Use a preset name \(Flow, /,
  );
  const batch = [{ keys: [{ easing: "Ease In" }, { easing: null }] }, { easing: "Bouncy" }];
  expect(() => normalizeEasingFields(batch)).toThrow(/"Bouncy"/);
  // Fields are rewritten in place and in order: "Ease In" and null were already converted when
  // "Bouncy" threw, and the second run meets their stored texts.
  batch.pop();
  normalizeEasingFields(batch);
  expect(batch).toEqual([{ keys: [{ easing: "cubicBezier(0.42,0,1,1)" }, { easing: "" }] }]);
});

test("curves have the first name that fits", () => {
  // Expo In Out has the same handles but comes later in the list.
  expect(matchEasingPreset(1, 0, 0, 1)?.name).toBe("Snap");
  expect(matchEasingPreset(0.8604, 0.14, 0.14, 0.86)?.name).toBe("Flow");
  expect(matchEasingPreset(0.862, 0.14, 0.14, 0.86)).toBeUndefined();
});

test("the curve of an exit reads like that of an entrance", () => {
  expect(mirrorCubicBezier("cubicBezier(0.42,0,1,1)")).toBe("cubicBezier(0,0,0.58,1)");
  expect(mirrorCubicBezier("steps(3)")).toBe("steps(3)");
  const world = createTestWorld();
  const animator = createEntity(world);
  setComponent(world, animator, world.components.TextAnimator, {});
  // Tells for each keyframe whether its curve is shown mirrored: 1 - 0.84, 1 - 0, 1 - 0.7, 1 - 0
  // gives 0.16, 1, 0.3, 1. The track just written is taken to be the animator's last child.
  const shown = (channel: string, values: number[]) => {
    replaceTrackKeyframes(
      world,
      animator,
      channel,
      values.map((value, time) => ({ time, value })),
    );
    const track = world.entities.children[animator]!.at(-1)!;
    return keyframesOf(world, track).map(
      (keyframe) =>
        easingForDisplay(world, keyframe, "cubicBezier(0.7,0,0.84,0)") === "cubicBezier(0.16,1,0.3,1)",
    );
  };
  expect(shown("opacity", [1, 0])).toEqual([false, false]);
  // The stretch from 1 to 1 does not fall, the one from 1 to 0 does. The last keyframe starts none
  // and goes by the stretch that it ends.
  expect(shown("textAnimator.progress", [1, 1, 0])).toEqual([false, true, true]);

  const keyframes = keyframesOf(world, world.entities.children[animator]!.at(-1)!);
  const { Keyframe } = world.components;
  setComponent(world, keyframes[0], Keyframe, { easing: "cubicBezier(0.16,1,0.3,1)" });
  // Whichever keyframe is copied, what travels is the curve as shown. The rising form is stored on
  // the first keyframe and its mirror on the two of the falling stretch, so every round ends the
  // same.
  for (const source of keyframes) {
    copyEasingOf(world, source);
    pasteEasing(world, keyframes);
    const stored = keyframes.map((keyframe) => Keyframe.easing[keyframe]);
    expect(stored).toEqual(["0.16,1,0.3,1", "0.7,0,0.84,0", "0.7,0,0.84,0"].map((c) => `cubicBezier(${c})`));
  }
});

test("a curve stays off the keyframes of texts, which have none", () => {
  const world = createTestWorld();
  const { Keyframe } = world.components;
  const layer = createEntity(world);
  setComponent(world, layer, world.components.Geometry, 0);
  const [text, place] = ["chars", "position.x"].map((channel) =>
    setKeyframe(world, layer, channel, { time: 0, value: 0 }),
  );
  setComponent(world, text, Keyframe, { easing: formatScrambleEasing(0.5) });
  setComponent(world, place, Keyframe, { easing: "spring(0.5,628)" });
  copyEasingOf(world, place);
  // Copying from the text keyframe leaves the spring copied before in place, as the paste below
  // shows.
  copyEasingOf(world, text);
  // Emptied first, so that the spring found at the end can only come from the paste.
  setComponent(world, place, Keyframe, { easing: "" });
  pasteEasing(world, [text, place]);
  expect([text, place].map((key) => Keyframe.easing[key])).toEqual(["velkScramble(0.5)", "spring(0.5,628)"]);
});

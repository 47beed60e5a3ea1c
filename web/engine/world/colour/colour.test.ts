import { expect, test } from "vitest";
import {
  AsyncMutex,
  assertPipelineStages,
  captureResult,
  colorIntToHex,
  colorIntToRgb,
  colorIntToRgba,
  ensureFilePermissions,
  fileBaseName,
  formatMediaDuration,
  hslToRgb,
  hsvToRgb,
  parseColorValue,
  rgbToHsl,
  rgbToHsv,
} from ".";

// Short hex text is filled up: "7" and "12" repeat to six digits, "abcd" and "#12345" get zeros at
// the end, and longer text keeps its first six. "constructor" is a property that plain objects
// inherit, so a careless lookup by name would find a function.
test.each([
  ["mint", 0x3eb489],
  ["Red ", 0xff0000],
  ["rgb(1, 2, 3)", 0x010203],
  ["rgba(100% 0% 0% / 40%)", 0xff0000],
  ["hsl(120, 100%, 25%)", 0x008000],
  ["#1af", 0x11aaff],
  ["#11aaff80", 0x11aaff],
  ["fff", 0xffffff],
  ["7", 0x777777],
  ["12", 0x121212],
  ["abcd", 0xabcd00],
  ["#12345", 0x123450],
  ["1122334455", 0x112233],
  ["xyz", null],
  ["constructor", 0xcccccc],
  ["  ", null],
])("reads the colour %j", (text, expected) => {
  expect(parseColorValue(text)).toBe(expected);
});

test("colours go to text and to other models and back", () => {
  expect(colorIntToHex(255)).toBe("#0000FF");
  expect(colorIntToRgba(0xff0000, 0.456)).toBe("rgba(255, 0, 0, 0.46)");
  expect(colorIntToRgba()).toBe("rgba(255, 255, 255, 1)");
  expect(rgbToHsl(255, 0, 128)).toEqual({ h: 330, s: 100, l: 50 });
  expect(hslToRgb(330, 100, 50)).toEqual({ r: 255, g: 0, b: 128 });
  // Hue goes round the circle, so -30 is 330, and a saturation of 120 counts as 100.
  expect(hsvToRgb(-30, 120, 100)).toEqual({ r: 255, g: 0, b: 128 });
  for (const color of [0x000000, 0xffffff, 0x8a2be2, 0x12f0a1]) {
    const { r, g, b } = colorIntToRgb(color);
    const hsv = rgbToHsv(r, g, b);
    const back = hsvToRgb(hsv.h, hsv.s, hsv.v);
    // Whole-number models lose a little: the hue of 255, 0, 128 is really about 329.9, not 330.
    // Hence a tolerance of 2 per channel.
    expect(Math.max(Math.abs(back.r - r), Math.abs(back.g - g), Math.abs(back.b - b))).toBeLessThanOrEqual(2);
  }
});

test.each([
  [{ type: "VIDEO", duration: 59.9 }, "0:59"],
  [{ type: "AUDIO", duration: 3600 }, "1:00:00"],
  [{ type: "SEQUENCE", duration: Number.NaN }, "0:00"],
  [{ type: "IMAGE", duration: 5 }, null],
])("labels %j", (asset, label) => {
  expect(formatMediaDuration(asset)).toBe(label);
});

test("failures are gathered and told", async () => {
  // `allSettled` takes the plain 1 as fulfilled and keeps the input order, so the reasons come out
  // as "no disk", then "late".
  const stages = await Promise.allSettled([Promise.reject(new Error("no disk")), 1, Promise.reject("late")]);
  expect(() => assertPipelineStages(stages)).toThrow("2 pipeline stage(s) failed:\nno disk\nlate");
  expect(() => assertPipelineStages([stages[1]])).not.toThrow();
  expect(
    captureResult(() => {
      throw "odd";
    }).error?.message,
  ).toBe("Unknown error");
});

test("a mutex serves its callers in the order they came", async () => {
  const mutex = new AsyncMutex();
  const log: string[] = [];
  const work = async (name: string) => {
    const release = await mutex.acquire();
    log.push(`${name} in`);
    // Gives the waiting callers a turn while the mutex is held; without it the log could not show
    // an overlap.
    await Promise.resolve();
    log.push(`${name} out`);
    release();
  };
  await Promise.all([work("a"), work("b"), work("c")]);
  expect(log).toEqual(["a in", "a out", "b in", "b out", "c in", "c out"]);
});

test("only files without permission are asked for", async () => {
  const handle = (known: PermissionState, answer: PermissionState) => ({
    queryPermission: async () => known,
    requestPermission: async () => answer,
  });
  expect(await ensureFilePermissions([])).toBe(true);
  // The first handle would answer "denied", so the result is true only if it is never asked.
  expect(await ensureFilePermissions([handle("granted", "denied"), handle("prompt", "granted")])).toBe(true);
  expect(await ensureFilePermissions([handle("prompt", "denied")])).toBe(false);
});

test("the base name is what follows the last separator of either kind", () => {
  expect(["/a/b.mov", "C:\\clips\\c.mov", "d.mov"].map(fileBaseName)).toEqual(["b.mov", "c.mov", "d.mov"]);
});

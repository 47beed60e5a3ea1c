import { formatMediaDuration } from "@engine/media/source";
import { ensureFilePermissions } from "@engine/page";
import { expect, test } from "vitest";
import {
  AsyncMutex,
  assertPipelineStages,
  captureResult,
  fileBaseName,
  formatClockTime,
  formatDimensions,
  formatFrameRate,
  formatFrames,
  formatPlaceInTime,
  formatSeconds,
} from ".";

test.each([
  [formatSeconds(1.6), "1.60s"],
  [formatFrames(1.5), "45f"],
  [formatClockTime(4.9), "0:04"],
  [formatClockTime(Number.NaN), "0:00"],
  [formatPlaceInTime(1096), "00:10.96"],
  [formatDimensions(1920, 1080), "1920 × 1080"],
  [formatFrameRate(30000 / 1001), "29.97 FPS"],
])("%s", (text, expected) => expect(text).toBe(expected));

test.each([
  [{ type: "VIDEO", duration: 59.9 }, "0:59"],
  [{ type: "AUDIO", duration: 3600 }, "1:00:00"],
  [{ type: "SEQUENCE", duration: Number.NaN }, "0:00"],
  [{ type: "IMAGE", duration: 5 }, null],
])("labels %j", (asset, label) => {
  expect(formatMediaDuration(asset)).toBe(label);
});

test("failures are gathered and told", async () => {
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
  expect(await ensureFilePermissions([handle("granted", "denied"), handle("prompt", "granted")])).toBe(true);
  expect(await ensureFilePermissions([handle("prompt", "denied")])).toBe(false);
});

test("the base name is what follows the last separator of either kind", () => {
  expect(["/a/b.mov", "C:\\clips\\c.mov", "d.mov"].map(fileBaseName)).toEqual(["b.mov", "c.mov", "d.mov"]);
});

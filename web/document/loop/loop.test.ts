/*
 * Exercises the profiler, the hot spot summary, draft playback and the readiness wait through the
 * folder's index. Apart from the summary, what is tested keeps its state in module variables, so
 * the steps within a test build on each other and their order matters. Timers are faked around
 * each test, which lets a wait of 30 seconds pass at once.
 */
import { attachComponent, createEntity, setComponent } from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import {
  draftStep,
  markProjectReady,
  onPlaybackStopped,
  quantizeFrame,
  summarizeProfileHotspots,
  updateDraftPlayback,
  velkPerfCount,
  velkPerfEnable,
  velkPerfFormat,
  velkPerfFrame,
  velkPerfNested,
  velkPerfResting,
  velkPerfSnapshot,
  velkPerfSystem,
  velkPerfTick,
  waitForProjectReady,
} from ".";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const lines = () => velkPerfFormat(velkPerfSnapshot());

test("the profiler tells frame, systems and counts, and starts afresh when switched on again", () => {
  velkPerfEnable(true);
  expect(lines()).toEqual(["measuring…"]);
  // Longer than the 2000 ms limit, so it is dropped; otherwise the average would start at 2500
  // instead of 20.
  velkPerfFrame(2500);
  velkPerfFrame(20);
  velkPerfSystem("render", 6);
  velkPerfNested("templates", 1);
  // Nested times add up until the tick: 1 + 0.25 = 1.25, shown as 1.3.
  velkPerfNested("templates", 0.25);
  velkPerfCount("3d", 2);
  velkPerfTick(8, 30);
  expect(lines()).toEqual([
    "frame 20.0 ms (50 fps) | engine 8.0 | other 12.0 | budget 33.3",
    "render 6.0 | templates 1.3",
    "3D 2.0/f",
  ]);
  // What is no longer reported fades instead of vanishing.
  velkPerfTick(8, 60);
  // 1000 / 60 leaves 16.7 ms, and the frame average is still 20. The missing 3D count enters as 0:
  // 2 + 0.1 * (0 - 2) = 1.8.
  expect(lines()[0]).toContain("budget 16.7 | OVER");
  expect(lines()[2]).toBe("3D 1.8/f");
  velkPerfResting(true);
  expect(lines()[0]).toBe("resting | 10 ticks/s | engine 8.0 ms");
  velkPerfEnable(false);
  expect(lines()).toEqual(["measuring…"]);
});

test("hot spots are the application's own functions, not what they call", () => {
  const profile = {
    resources: ["https://app/web/picture/render/draw.ts?t=1", "https://app/node_modules/three/three.js"],
    frames: [
      { name: "drawEntity", resourceId: 0 },
      { name: "multiply", resourceId: 1 },
    ],
    stacks: [{ frameId: 0 }, { frameId: 1, parentId: 0 }, { frameId: 1 }],
    samples: [...Array(8).fill({ stackId: 1 }), { stackId: 2 }, { stackId: 2 }, {}],
  };
  // Eight samples climb from multiply to its caller drawEntity; two have no caller and stay with
  // multiply. The sample without a stack is not counted, hence 8 / 10 and 2 / 10.
  expect(summarizeProfileHotspots(profile)).toEqual([
    { name: "drawEntity", file: "draw.ts", share: 0.8 },
    { name: "multiply", file: "three.js", share: 0.2 },
  ]);
  expect(summarizeProfileHotspots({ ...profile, samples: profile.samples.slice(0, 9) })).toEqual([]);
});

test("playback turns to drafts while it stutters and back once it is fluent", () => {
  const world = createTestWorld();
  const { Scene, Playback } = world.components;
  const scene = createEntity(world);
  attachComponent(world, scene, Scene);
  const stopped = vi.fn();
  onPlaybackStopped(stopped);
  const steady = (deltaMs: number) => {
    world.timestamp.delta = deltaMs;
    for (let i = 0; i < 60; i += 1) updateDraftPlayback(world);
    return draftStep(world);
  };
  setComponent(world, scene, Playback, { playing: 1 });
  // 300 is too long to be a sample, 30 crosses 28, 20 lies between both thresholds and keeps the
  // draft, 10 falls below 14, and 40 starts it again.
  expect([300, 30, 20, 10, 40].map(steady)).toEqual([1, 2, 2, 1, 2]);
  setComponent(world, scene, Playback, { playing: 0 });
  expect([steady(40), stopped.mock.calls.length]).toEqual([1, 1]);
  expect([quantizeFrame(7, 2, 1), quantizeFrame(8, 2, 1), quantizeFrame(8, 2, 0)]).toEqual([7, 7, 8]);
});

test("whoever waits for a project goes on when it is ready, or after a while with a warning", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const both = Promise.all([waitForProjectReady("a"), waitForProjectReady("a")]);
  // Both waits are registered by now, since a promise's executor runs synchronously. Releasing
  // them also clears their timers.
  markProjectReady("a");
  await both;
  await waitForProjectReady("a");
  expect(warn).not.toHaveBeenCalled();
  const never = waitForProjectReady("b");
  vi.advanceTimersByTime(30_000);
  await never;
  expect(warn).toHaveBeenCalledWith("[engine] timed out waiting for project b to become ready");
  warn.mockRestore();
});

import { attachComponent, createEntity, setComponent } from "@engine/world/core";
import { createTestWorld } from "@engine/world/core/testing";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import {
  createMountCulledCheck,
  createMountOutsideClipCheck,
  frameUsesOf,
  type PaintState,
  sampleGradientColor,
  templateSourceProbes,
  waitForPaintedTime,
} from ".";

test("a template draws while any part of it can be seen", () => {
  const world = createTestWorld();
  const { MountScript, Culled, Computed, Key } = world.components;
  const roots = [createEntity(world), createEntity(world)];
  for (const root of roots) setComponent(world, root, MountScript, { mountId: "m", scriptAssetId: "s" });
  const culled = createMountCulledCheck(world, "m");
  attachComponent(world, roots[0], Culled, false);
  expect(culled()).toBe(false);
  attachComponent(world, roots[1], Culled, false);
  expect(culled()).toBe(true);

  const outside = createMountOutsideClipCheck(world, "m");
  for (const root of roots) Computed.visibility[root] = 0;
  expect(outside()).toBe(true);
  setComponent(world, roots[0], Key, "velk:frame-abcdef");
  frameUsesOf(world).drawnKeys.set("velk:frame-abcdef", 1);
  expect(outside()).toBe(false);

  // In a film it counts whether a template that shows it is seen.
  world.mode = "offline-video";
  const host = createEntity(world);
  expect(culled()).toBe(true);
  frameUsesOf(world).dependants.set(roots[0], [host]);
  expect(culled()).toBe(false);
});

describe("waiting for a painted time", () => {
  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => void vi.useRealTimers());

  test("ends with the paint, and is given up sooner the second time", async () => {
    const state: PaintState = { paintedT: 1, waiters: [] };
    const slow = new Set<string>();
    const missed = vi.fn();
    const done = vi.fn();
    const paint = (seconds: number) => {
      state.paintedT = seconds;
      for (const { resolve } of state.waiters.splice(0)) resolve();
    };
    void waitForPaintedTime(state, "key", 2, slow, missed).then(done);
    paint(1.5);
    await vi.advanceTimersByTimeAsync(0);
    expect(done).not.toHaveBeenCalled();
    paint(1.995);
    await vi.advanceTimersByTimeAsync(0);
    expect(done).toHaveBeenCalledTimes(1);

    for (const wait of [2000, 100]) {
      void waitForPaintedTime(state, "key", 1.98, slow, missed, true).then(done);
      await vi.advanceTimersByTimeAsync(wait);
    }
    expect(done).toHaveBeenCalledTimes(3);
    expect(missed).toHaveBeenCalledTimes(1);
  });
});

test.each([
  ["linear", 0, 50, 10, "#000000"],
  ["linear", 1, 50, 10, "#808080"],
  ["linear", 1, 100, 90, "#FFFFFF"],
  ["radial", 1, 75, 50, "#808080"],
] as const)("a %s gradient of extent %d at %d, %d is %s", (kind, sx, x, y, colour) => {
  const stops = [
    { offset: 0, color: 0 },
    { offset: 1, color: 0xffffff },
  ];
  const gradient = { kind, px: 0.5, py: 0.5, sx, sy: sx, rotation: 0, stops };
  expect(sampleGradientColor(gradient, x, y, 100, 100)).toBe(colour);
});

test("two programs are told apart by what they do", () => {
  const program = (end: number, body = "draw();") =>
    `// header ${end}\n/* a\n note */\nconst KEY = "velk:a";\nconst END = "${end}f";\n\n  ${body}`;
  const { significantLines, endFrame, constText, differOnlyInLoop } = templateSourceProbes;
  const [first, second] = [significantLines(program(120)), significantLines(program(90))];
  expect(first).toBe('const KEY = "velk:a";\nconst END = "120f";\ndraw();');
  expect([endFrame(first), constText(first, "KEY")]).toEqual([120, "velk:a"]);
  expect(differOnlyInLoop(first, second)).toBe(true);
  expect(differOnlyInLoop(first, significantLines(program(90, "other();")))).toBe(false);
});

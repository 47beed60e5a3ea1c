/*
 * These tests run an engine in a real page, on a canvas inside a container of 400 by 300 CSS
 * pixels, with real timers. Most of them register a "syncDom" system before `init` and use it as a
 * probe: it counts frames, throws or records timestamps while the loop runs. The first reads
 * pixels back from the canvas instead.
 */
import { addBox } from "@engine/canvas/testing";
import { createInertStore, type EditorWorld, provideServices } from "@engine/world/core";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createEngine, type EditorEngine, registerFrameSystem } from ".";

let engine: EditorEngine;
let canvas: HTMLCanvasElement;

beforeEach(() => {
  provideServices({ createProjectStore: createInertStore });
  const container = document.createElement("div");
  container.style.cssText = "width: 400px; height: 300px";
  canvas = document.createElement("canvas");
  canvas.id = "engine-canvas";
  container.append(canvas);
  // An element has a layout size only once it is in the document, and the canvas is fitted to that
  // size.
  document.body.append(container);
  engine = createEngine("engine-test");
});
afterEach(() => {
  engine.dispose();
  canvas.parentElement?.remove();
});

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
/**
 * Reads device pixels, so callers multiply CSS positions by the ratio.
 */
const pixel = (x: number, y: number) => [...(canvas.getContext("2d")?.getImageData(x, y, 1, 1).data ?? [])];

/** Counts the frames that really ran. */
function countTicks(): () => number {
  let ticks = 0;
  registerFrameSystem("syncDom", () => {
    ticks += 1;
  });
  return () => ticks;
}

test("an engine shows the world on its canvas and fits the canvas to its place", async () => {
  await engine.init(canvas);
  expect(engine.initialized).toBe(true);
  addBox(engine.world, [50, 50, 100, 100]);
  await wait(60);
  const ratio = devicePixelRatio;
  expect([canvas.width, canvas.height]).toEqual([400 * ratio, 300 * ratio]);
  expect(pixel(100 * ratio, 100 * ratio)).toEqual([255, 0, 0, 255]);
  expect(pixel(40 * ratio, 40 * ratio)).not.toEqual([255, 0, 0, 255]);

  const parent = canvas.parentElement as HTMLElement;
  parent.style.width = "200px";
  const regions = engine.world.hitRegions.length;
  engine.resize();
  expect(canvas.width).toBe(200 * ratio);
  // Setting a canvas's width wipes it, and nothing is awaited here, so `resize` itself must have
  // drawn again.
  expect(pixel(100 * ratio, 100 * ratio)).toEqual([255, 0, 0, 255]);
  expect(engine.world.hitRegions).toHaveLength(regions);
});

test("an untouched editor rests, and a key wakes it", async () => {
  const ticks = countTicks();
  await engine.init(canvas);
  await wait(1600);
  const resting = ticks();
  await wait(1000);
  // 6 to 11 frames in a second is a resting pace; at that pace the 300 ms after the key would
  // bring about 3, not more than 8.
  expect(ticks() - resting).toBeLessThanOrEqual(11);
  expect(ticks() - resting).toBeGreaterThan(5);
  const before = ticks();
  window.dispatchEvent(new KeyboardEvent("keydown", { key: "a" }));
  await wait(300);
  expect(ticks() - before).toBeGreaterThan(8);
});

test("a system that throws each time is reported once and stops nothing", async () => {
  const report = vi.spyOn(console, "error").mockImplementation(() => {});
  let calls = 0;
  registerFrameSystem("syncDom", () => {
    calls += 1;
    throw new Error("broken panel");
  });
  await engine.init(canvas);
  await wait(200);
  registerFrameSystem("syncDom", () => {});
  expect(calls).toBeGreaterThan(3);
  expect(report.mock.calls.filter(([text]) => String(text).startsWith("[velk tick]"))).toHaveLength(1);
  report.mockRestore();
});

test("a long pause between frames is no jump in time", async () => {
  const seen: { now: number; delta: number }[] = [];
  registerFrameSystem("syncDom", (world: EditorWorld) => {
    // Copied, because the timestamp object can change in place, as it does below.
    seen.push({ ...world.timestamp });
  });
  await engine.init(canvas);
  await wait(50);
  // The next frame seems to come over 5000 ms later, yet its delta must be one 60 Hz frame, about
  // 16.7 ms. No frame can run before the list is emptied, so `seen[0]` is that frame.
  engine.world.timestamp.now -= 5000;
  seen.length = 0;
  await wait(80);
  expect(seen[0].delta).toBeCloseTo(1000 / 60);
  expect(seen[1].delta).toBeCloseTo(seen[1].now - seen[0].now);
});

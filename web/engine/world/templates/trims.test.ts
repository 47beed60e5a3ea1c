/*
 * Checks that trimming a clip changes the duration of its template. Each test builds a frame with
 * one layer, lends mock functions to `templates`, changes `Trim` and lets the fake timers run out
 * before it looks at the recorded calls. What was lent is given back after each test, because
 * `templates` is shared between them.
 */
import { lendSlots } from "@engine/basics";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { attachComponent, type EditorWorld, setComponent } from "../core";
import { createTestWorld } from "../core/testing";
import { instantiateEntityRows } from "../rows";
import { type TemplateServices, templates } from ".";

let giveBack = () => {};
beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  giveBack();
});

/** A frame with one layer in it, one of which hosts a template of 2 seconds. */
function template(host: "frame" | "layer", loopSeconds: (params: Record<string, unknown>) => number) {
  const world = createTestWorld();
  const [frame, layer] = instantiateEntityRows(world, [
    { id: "1", eid: 1, Geometry: 0, Scene: {}, Key: "velk:one" },
    { id: "2", eid: 2, Geometry: 0, Key: "velk:two", Trim: { start: 0, end: 60 }, ChildOf: 1 },
  ]).values();
  const clips = {
    hostKind: (_world: EditorWorld, eid: number) =>
      eid === frame && host === "frame" ? "scene" : eid === layer && host === "layer" ? "layer" : null,
    isOwnClip: () => true,
    readParams: async () => ({ duration: 2, __dockDrag: 1, count: 3 }),
    // With no unsaved duration to compare with, a trimmed layer goes on to be saved.
    liveDuration: () => undefined,
    loopSeconds: (_world: EditorWorld, _host: number, params: Record<string, unknown>) => loopSeconds(params),
    setLength: vi.fn(),
    persist: vi.fn(async () => {}),
  } satisfies Partial<TemplateServices>;
  // The layer is the answer for whichever host is asked about, so it counts as the surface of the
  // frame and of itself.
  giveBack = lendSlots(templates, { ...clips, drawingSurfaceOf: () => layer });
  return { world, frame, layer, clips };
}

/**
 * A loop that follows its parameter, unlike the fixed `() => 2` below.
 */
const duration = (params: Record<string, unknown>) => params.duration as number;

test("a template layer lasts as long as its clip, and its frame with it", async () => {
  const { world, frame, layer, clips } = template("layer", duration);
  const { Trim } = world.components;
  setComponent(world, layer, Trim, { end: 100 });
  // Both changes fall within the settling time, so one save is expected, with the last length: 90
  // frames at 30 per second are 3 seconds.
  setComponent(world, layer, Trim, { end: 90 });
  await vi.runAllTimersAsync();
  expect(Trim.end[frame]).toBe(90);
  // `__dockDrag` is left out of what is saved, while `count` passes through.
  expect(clips.persist.mock.calls).toEqual([[world, layer, { duration: 3, count: 3 }]]);
});

// The two numbers are the expected calls of `persist` and `setLength`.
test.each([
  ["takes the new length", duration, 1, 0],
  ["gets its clip back when its content decides", () => 2, 0, 1],
])("a template frame whose clip is dragged %s", async (_name, loop, saved, reset) => {
  const { world, layer, clips } = template("frame", loop);
  const { Trim, TrimDragOrigin } = world.components;
  setComponent(world, layer, Trim, { end: 80 });
  // Attached after the first change, so that only the second one counts as a drag.
  attachComponent(world, layer, TrimDragOrigin);
  setComponent(world, layer, Trim, { end: 90 });
  await vi.runAllTimersAsync();
  expect([clips.persist.mock.calls.length, clips.setLength.mock.calls.length]).toEqual([saved, reset]);
});

/*
 * Tests that trimming a clip reaches both the template's duration and the frame around it, and
 * that undo takes the frame back. The template service is replaced by spies, so the tests see what
 * is asked of it and not what a real template does.
 */
import { lendSlots } from "@ground/basics";
import { afterEach, expect, test, vi } from "vitest";
import { attachComponent, type EditorWorld, setComponent } from "../core";
import { createTestWorld } from "../core/testing";
import { instantiateEntityRows } from "../rows";
import { type TemplateServices, templates } from ".";

let giveBack = () => {};
afterEach(() => giveBack());

/** A frame with one layer in it, one of which hosts a template of 2 seconds. */
function template(host: "frame" | "layer") {
  const world = createTestWorld();
  const [frame, layer] = instantiateEntityRows(world, [
    { id: "1", eid: 1, Geometry: 0, Scene: {}, Key: "velk:one" },
    { id: "2", eid: 2, Geometry: 0, Key: "velk:two", Trim: { start: 0, end: 60 }, ChildOf: 1 },
  ]).values();
  const clips = {
    hostKind: (_world: EditorWorld, eid: number) =>
      eid === frame && host === "frame" ? "scene" : eid === layer && host === "layer" ? "layer" : null,
    isOwnClip: () => true,
    setDuration: vi.fn(),
  } satisfies Partial<TemplateServices>;
  // The layer is the drawing surface in both setups; only hostKind decides whether frame or layer
  // is the host.
  giveBack = lendSlots(templates, { ...clips, getTemplateDrawingSurface: () => layer });
  return { world, frame, layer, clips };
}

test("a template layer lasts as long as its clip, and its frame with it", async () => {
  const { world, frame, layer, clips } = template("layer");
  const { Trim } = world.components;
  setComponent(world, frame, Trim, { end: 70 });
  setComponent(world, layer, Trim, { end: 90 });
  // 90 frames at 30 per second make the 3 seconds.
  expect([Trim.end[frame], clips.setDuration.mock.calls]).toEqual([90, [[world, layer, 3]]]);
  await Promise.resolve();
  world.history.undo();
  // Frame fitting can be queued as a microtask; this wait would let a late one overwrite the
  // restored 70.
  await Promise.resolve();
  expect(Trim.end[frame]).toBe(70);
});

test("a template frame gets a new duration when its clip was dragged", () => {
  const { world, frame, layer, clips } = template("frame");
  const { Trim, TrimDragOrigin } = world.components;
  // Without TrimDragOrigin this change is no drag, so only the later move to 90 is reported.
  setComponent(world, layer, Trim, { end: 80 });
  attachComponent(world, layer, TrimDragOrigin);
  setComponent(world, layer, Trim, { end: 90 });
  expect(clips.setDuration.mock.calls).toEqual([[world, frame, 3]]);
});

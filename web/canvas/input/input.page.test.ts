/*
 * Runs the canvas's input from browser event to region callback on a real test canvas. Events sent
 * by `pointer`, `key` or `dispatchEvent` are only queued or noted; the callbacks run once `frame`
 * or `settleCanvasInput` works through the queue. Each frame uses up `world.hitRegions`, so
 * `frameWith` puts regions there just before it, and those regions write what they hear into
 * `heard`. The order in that list is what most pointer tests check.
 */
import { addBox, type CanvasTest, createCanvasTest } from "@canvas/testing";
import {
  deleteEntity,
  EditorTool,
  type EditorWorld,
  type HitRegion,
  hasComponent,
} from "@document/world/core";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { findTopHitRegion, parseHudRegionId, settleCanvasInput } from ".";

let canvasTest: CanvasTest;
let heard: string[];
beforeEach(async () => {
  canvasTest = await createCanvasTest();
  heard = [];
});
afterEach(() => canvasTest.dispose());

/** Regions that write down what they hear, put there before each frame's input. */
function listen(...places: [id: string, x: number, y: number, width: number, height: number][]): HitRegion[] {
  // Regions count as drawn in the order given, so where two overlap the later one is on top. The
  // corners go round the rectangle from its top left, as `pointInQuad` gets them.
  return places.map(([id, x, y, width, height]) => ({
    target: {
      kind: "hud",
      id,
      quad: [
        { x, y },
        { x: x + width, y },
        { x: x + width, y: y + height },
        { x, y: y + height },
      ],
    },
    callback: (_world: EditorWorld, event) => heard.push(`${id} ${event.type}`),
  }));
}
/**
 * The world gets its own array, so a list can be handed in for several frames. Bounds are
 * remembered per array, so a new one is also measured anew.
 */
const frameWith = (regions: HitRegion[]) => {
  canvasTest.world.hitRegions = [...regions];
  canvasTest.frame();
};

test("a click is heard as a drag that went nowhere, and the topmost region hears it", () => {
  const regions = listen(["low", 0, 0, 200, 200], ["high", 100, 0, 100, 200]);
  const { pointer, canvas } = canvasTest;
  pointer("pointerdown", 150, 50);
  pointer("pointerup", 150, 50);
  const { left, top } = canvas.getBoundingClientRect();
  // The listener subtracts the canvas's box from the position, so its offset is added here first.
  canvas.dispatchEvent(new MouseEvent("click", { clientX: left + 150, clientY: top + 50 }));
  frameWith(regions);
  // The drag starts before its region hears the press and ends before it hears the release:
  // `dispatch` handles the gesture first and passes on the plain event last.
  expect(heard).toEqual([
    "high dragstart",
    "high pointerdown",
    "high dragend",
    "high pointerup",
    "high click",
  ]);
});

// Hovering compares target ids, not region objects, so the second move brings no new
// `pointerenter`. The drag to 150 first moves the hover from left to right, then tells left of the
// drag, and only then gives the move to right. The release at 5000 lies over no region, so all
// that is heard of it is left's `dragend`.
test("a drag stays with its region; regions rebuilt each frame are the same to the pointer", () => {
  const regions = () => listen(["left", 0, 0, 100, 200], ["right", 100, 0, 100, 200]);
  const { pointer } = canvasTest;
  pointer("pointermove", 50, 50, { buttons: 0 });
  frameWith(regions());
  pointer("pointermove", 60, 50, { buttons: 0 });
  frameWith(regions());
  pointer("pointerdown", 60, 50);
  pointer("pointermove", 150, 50);
  frameWith(regions());
  // Let go over another part of the page.
  window.dispatchEvent(new PointerEvent("pointerup", { clientX: 5000, clientY: 0, pointerId: 1 }));
  frameWith(regions());
  expect(heard).toEqual([
    "left pointerenter",
    "left pointermove",
    "left pointermove",
    "left dragstart",
    "left pointerdown",
    "left pointerleave",
    "right pointerenter",
    "left drag",
    "right pointermove",
    "left dragend",
  ]);
});

test("letting a drag go over something else is no click on that", () => {
  const regions = listen(["layer", 0, 0, 100, 200], ["button", 100, 0, 100, 200]);
  const { pointer, canvas } = canvasTest;
  const { left, top } = canvas.getBoundingClientRect();
  const press = (from: number, to: number) => {
    pointer("pointerdown", from, 50);
    pointer("pointermove", to, 50);
    pointer("pointerup", to, 50);
    canvas.dispatchEvent(new MouseEvent("click", { clientX: left + to, clientY: top + 50 }));
    frameWith(regions);
  };
  // Pressed on the layer at 50 and let go at 150: the button is another target than the pressed
  // one, and 100 pixels are more than the slop of 4, so it hears no click.
  press(50, 150);
  expect(heard).toContain("layer dragend");
  expect(heard).not.toContain("button click");
  // Here press and click meet the same target, so the distance doesn't matter.
  press(150, 152);
  expect(heard).toContain("button click");
});

test("a handler that fails does not keep the release from its gesture", () => {
  const { pointer, world } = canvasTest;
  const [region] = listen(["handle", 0, 0, 100, 100]);
  const failing: HitRegion = {
    ...region,
    callback: (_world, event) => {
      heard.push(event.type);
      if (event.type === "drag") throw new Error("drag failed");
    },
  };
  // All three wait for one frame. The error of the move is kept until the queue is empty and
  // thrown then, so the release still gets its turn.
  pointer("pointerdown", 50, 50);
  pointer("pointermove", 60, 50);
  pointer("pointerup", 60, 50);
  expect(() => frameWith([failing])).toThrow("drag failed");
  expect(heard).toContain("dragend");
  heard = [];
  vi.spyOn(console, "error").mockImplementation(() => {});
  frameWith([failing]);
  // Nothing is left over for the next frame: no drag is held and no event is queued.
  expect([heard, world.pointer.state]).toEqual([[], "lifted"]);
  vi.restoreAllMocks();
});

test("a press just after choosing a tool meets what that tool draws", () => {
  const { pointer, world } = canvasTest;
  // This frame settles which tool was drawn. Before any frame that is null, and then no press
  // waits.
  frameWith([]);
  pointer("pointermove", 50, 50, { buttons: 0 });
  world.selection.tool = EditorTool.TEXT;
  pointer("pointerdown", 50, 50);
  pointer("pointerup", 50, 50);
  // Only the move, queued before the press, meets the old region. The press has another tool than
  // the drawn one, so it waits, and the release behind it waits too to keep the order.
  frameWith(listen(["old", 0, 0, 100, 100]));
  frameWith(listen(["new", 0, 0, 100, 100]));
  // Only moves change what is hovered, so the old region hears no `pointerleave` here.
  expect(heard).toEqual([
    "old pointerenter",
    "old pointermove",
    "new dragstart",
    "new pointerdown",
    "new dragend",
    "new pointerup",
  ]);
});

test("what was clicked before a key is heard before it, but for what a new tool has yet to draw", () => {
  const { pointer, world } = canvasTest;
  frameWith([]);
  const click = () => {
    pointer("pointerdown", 50, 50);
    pointer("pointerup", 50, 50);
    settleCanvasInput(world);
  };
  // Settling doesn't use up the regions as a frame does, so they are set once and serve both
  // clicks.
  world.hitRegions = listen(["old", 0, 0, 100, 100]);
  click();
  expect(heard).toEqual(["old dragstart", "old pointerdown", "old dragend", "old pointerup"]);
  heard = [];
  world.selection.tool = EditorTool.TEXT;
  click();
  // Settling leaves the drawn tool as it was, so the press is still early in this frame and is
  // heard in the next.
  frameWith(listen(["old", 0, 0, 100, 100]));
  expect(heard).toEqual([]);
  frameWith(listen(["new", 0, 0, 100, 100]));
  expect(heard[0]).toBe("new dragstart");
});

test("keys are those held on the canvas, and none once the window is left", () => {
  const { world, key } = canvasTest;
  const field = document.body.appendChild(document.createElement("input"));
  // It has to bubble to reach the listener on the window, which then ignores it because its target
  // is a text field.
  field.dispatchEvent(new KeyboardEvent("keydown", { key: "z", bubbles: true }));
  field.remove();
  key("keydown", "Control");
  key("keydown", "A");
  // Keys are kept in lower case, and Control or Meta adds "mod" as a second entry, which goes
  // again with its release.
  expect([...world.keys]).toEqual(["control", "mod", "a"]);
  key("keyup", "Control");
  expect([...world.keys]).toEqual(["a"]);
  window.dispatchEvent(new Event("blur"));
  expect(world.keys.size).toBe(0);
});

test("an entity is hit in its shape while it lives, and hovering marks it without a step", () => {
  const { world, frame, pointer } = canvasTest;
  const { Hovering } = world.components;
  const box = addBox(world, [100, 100, 50, 50]);
  frame();
  // The regions are those drawn by the frame above; the box covers 100 to 150 both ways, so 120 is
  // inside and 90 is not.
  expect(findTopHitRegion(world, { clientX: 120, clientY: 120 })?.target.id).toBe(box);
  expect(findTopHitRegion(world, { clientX: 90, clientY: 120 })?.target.id).toBe("canvas");
  pointer("pointermove", 120, 120, { buttons: 0 });
  frame();
  // The tag is set raw, so pointing at a layer leaves nothing to undo.
  expect([hasComponent(world, box, Hovering), world.history.undoCount]).toEqual([true, 0]);
  deleteEntity(world, box);
  // No frame has run since, so the box's region is still in the list; it is passed over because
  // its entity no longer lives.
  expect(findTopHitRegion(world, { clientX: 120, clientY: 120 })?.target.id).toBe("canvas");
});

// An empty rest would become 0 as a number, so it is ruled out before converting. The prefix must
// stand at the start: "clipplay:3" contains "play:" but doesn't begin with it.
test.each([
  ["label:12", "label", 12],
  ["label:", "label", null],
  ["label:a", "label", null],
  ["clipplay:3", "play", null],
])("%s names for %s the entity %s", (id, prefix, expected) => {
  expect(parseHudRegionId(id, prefix)).toBe(expected);
});

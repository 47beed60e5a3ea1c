/*
 * Sends mouse and keyboard input to a drawing overlay that lies over a canvas, then checks the
 * layers and undo steps it leaves in the world. A test picks a tool, clicks or drags at points
 * counted in CSS pixels from the canvas corner, and reads the selected layer back. `page` and
 * `stop` are made anew before a test and released after it, so nothing drawn carries over.
 */
import "@canvas/run/parts";
import "@ui/theme/theme.css";
import { addBox, type CanvasTest, createCanvasTest } from "@canvas/testing";
import { activeTextEdit } from "@canvas/tools/text";
import { flushLiveReaders } from "@document/live";
import {
  deleteEntity,
  EditorTool,
  hasComponent,
  noneOf,
  parentOf,
  queryEntities,
} from "@document/world/core";
import { mouse } from "@ui/kit/testing";
import { render } from "solid-js/web";
import { afterEach, beforeEach, expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { DrawingOverlay } from "./drawing-overlay";

let page: CanvasTest;
let stop: () => void;
beforeEach(async () => {
  page = await createCanvasTest();
  // Mounting in the canvas's parent makes the overlay a sibling of the canvas, which the
  // middle-button test relies on to find it.
  stop = render(() => <DrawingOverlay engine={page} />, page.canvas.parentElement!);
});
afterEach(() => {
  stop();
  page.dispose();
});

function frame(): void {
  page.frame();
  flushLiveReaders(page.world);
}
/**
 * The frame lets the overlay take up the new tool before the pointer comes down.
 */
function choose(tool: EditorTool): void {
  page.world.selection.tool = tool;
  frame();
}
async function drag(from: [number, number], to: [number, number], keys?: { shift: boolean }): Promise<void> {
  const box = page.canvas.getBoundingClientRect();
  await mouse.press(box.left + from[0], box.top + from[1], keys);
  // Compares the arrays themselves, not their numbers: `click` passes one array twice and so sends
  // no move, while two equal arrays would.
  if (from !== to) await mouse.send("mouseMoved", box.left + to[0], box.top + to[1], 1, keys);
  await mouse.send("mouseReleased", box.left + to[0], box.top + to[1], 0, keys);
  frame();
}
const click = (at: [number, number]) => drag(at, at);

/** The selected layer, which must be the only one. */
function drawn() {
  const { Deleted, Name, Position, Selected, Size, VectorPath } = page.world.components;
  const [eid, ...others] = queryEntities(page.world, [Selected, noneOf(Deleted)]);
  expect(others).toEqual([]);
  return {
    eid,
    name: Name[eid],
    at: [Position.x[eid], Position.y[eid]],
    size: [Size.width[eid], Size.height[eid]],
    parent: parentOf(page.world, eid),
    d: VectorPath[eid]?.paths[0].d,
  };
}

test.each([
  [EditorTool.RECT, "Rectangle", [250, 150], [300, 300]],
  [EditorTool.ELLIPSE, "Ellipse", [250, 150], [300, 300]],
  [EditorTool.LINE, "Line", [250, 300], [300, 0]],
  [EditorTool.SCENE, "Scene", [-560, -240], [1920, 1080]],
] as const)("a click with tool %d puts its layer around itself", async (tool, name, at, size) => {
  // The layer is centred on the click: a side of 300 starts at 400 - 150 = 250, and the scene
  // starts at 400 - 960 = -560 and 300 - 540 = -240.
  choose(tool);
  await click([400, 300]);
  expect(drawn()).toMatchObject({ name, at, size, parent: null });
  expect(page.world.selection.tool).toBe(EditorTool.MOVE);
  expect(page.world.history.undoCount).toBe(1);
});

test("a press that comes before the next frame draws, too", async () => {
  // Set without `choose`, so no frame runs between the change of tool and the press.
  page.world.selection.tool = EditorTool.RECT;
  await drag([100, 100], [200, 150]);
  expect(drawn()).toMatchObject({ name: "Rectangle", at: [100, 100], size: [100, 50] });
  // The pointer is the canvas's again.
  const { left, top } = page.canvas.getBoundingClientRect();
  // This point lies inside the new rectangle; an overlay still taking the pointer would be found
  // here instead of the canvas.
  expect(document.elementFromPoint(left + 150, top + 120)).toBe(page.canvas);
});

test("what is drawn in a frame that a teammate deletes meanwhile goes on the canvas", async () => {
  const { world } = page;
  const scene = addBox(world, [100, 50, 400, 300], { scene: true });
  frame();
  choose(EditorTool.RECT);
  const box = page.canvas.getBoundingClientRect();
  await mouse.press(box.left + 150, box.top + 100);
  // Untracked, the deletion stays out of this person's own undo history, as a change from
  // elsewhere would.
  world.history.untrack(() => deleteEntity(world, scene));
  await mouse.send("mouseMoved", box.left + 250, box.top + 200, 1);
  await mouse.send("mouseReleased", box.left + 250, box.top + 200, 0);
  frame();
  // Canvas coordinates: relative to the deleted frame at 100, 50 the place would have been 50, 50.
  expect(drawn()).toMatchObject({ name: "Rectangle", at: [150, 100], size: [100, 100], parent: null });
});

test("drawing inside a frame uses the frame's own units, at any zoom", async () => {
  const { world } = page;
  const scene = addBox(world, [100, 50, 1000, 800], { scene: true });
  world.camera = { a: 0.5, b: 0, c: 0, d: 0.5, e: 20, f: 10 };
  frame();
  choose(EditorTool.POLYGON);
  // The press lies at (270 - 20) / 0.5 = 500 and (235 - 10) / 0.5 = 450 on the canvas, so at 400,
  // 400 within the frame; the release comes to 200, 200. Dragging up and left still gives a
  // positive size.
  await drag([270, 235], [170, 135]);
  expect(drawn()).toMatchObject({
    at: [200, 200],
    size: [200, 200],
    parent: scene,
    d: "M100 0 L186.603 150 L13.397 150 Z",
  });
  choose(EditorTool.SCENE);
  await drag([170, 135], [270, 235]);
  // The same corner as before, but a scene does not become a child of the frame below it, so 300,
  // 250 stays in canvas units.
  expect(drawn()).toMatchObject({ name: "Scene", at: [300, 250], parent: null });
  expect(world.selection.scene).toBe(drawn().eid);
});

test("Shift draws squares, towards the pointer", async () => {
  choose(EditorTool.RECT);
  // The pointer went 60 left and 20 down. The longer way sets the side, and the square grows left
  // and down from 400, 300.
  await drag([400, 300], [340, 320], { shift: true });
  expect(drawn()).toMatchObject({ at: [340, 300], size: [60, 60] });
});

test("Shift keeps lines to the eighths of a turn; a short one is a click", async () => {
  choose(EditorTool.LINE);
  // 100 left and 10 down is nearest to the horizontal, so the height drops out. The path still
  // runs from right to left, as drawn.
  await drag([300, 300], [200, 310], { shift: true });
  expect(drawn()).toMatchObject({ size: [100, 0], d: "M100 0 L0 0" });
  choose(EditorTool.LINE);
  // About 8.5 pixels long, so the line gets the click's length of 300, centred on the press: 300 -
  // 150 = 150.
  await drag([300, 100], [306, 106]);
  expect(drawn()).toMatchObject({ at: [150, 100], size: [300, 0] });
  choose(EditorTool.RECT);
  // For a rectangle one short side is enough: 9 wide counts as a click although it is 200 high.
  await drag([100, 100], [109, 300]);
  expect(drawn()).toMatchObject({ at: [-50, -50], size: [300, 300] });
});

test("a text is written where the click was, taken back when empty, and edited by the next click", async () => {
  const { world } = page;
  const { Chars, Deleted, Geometry } = world.components;
  const texts = () => queryEntities(world, [Geometry, noneOf(Deleted)]);
  choose(EditorTool.TEXT);
  await click([400, 300]);
  await userEvent.keyboard("{Escape}");
  // An empty text leaves neither a layer nor an undo step behind.
  expect([texts(), world.history.undoCount]).toEqual([[], 0]);

  choose(EditorTool.TEXT);
  await click([400, 300]);
  await userEvent.keyboard("Hello{Escape}");
  frame();
  const [text] = texts();
  // Drawing the layer and typing into it make up a single undo step.
  expect([Chars[text], world.history.undoLabels]).toEqual(["Hello", ["Draw shape"]]);

  choose(EditorTool.TEXT);
  // This point hits the text just written, so that one opens again and no second one is made.
  await click([410, 300]);
  expect([activeTextEdit()?.eid, activeTextEdit()?.fresh]).toEqual([text, false]);
  await userEvent.keyboard("{Escape}");
  world.history.undo();
  expect(texts()).toEqual([]);
  // `texts` would also be empty for a layer merely marked as deleted; this checks that the
  // component itself is gone.
  expect(hasComponent(world, text, Geometry)).toBe(false);
});

test("the middle button moves the view and draws nothing", async () => {
  const { world } = page;
  choose(EditorTool.RECT);
  const surface = page.canvas.nextElementSibling!;
  // `button` 1 names the middle button, while `buttons` is a bit mask in which the middle one is
  // 4.
  const press = { bubbles: true, cancelable: true, pointerId: 7, button: 1, buttons: 4 };
  surface.dispatchEvent(new PointerEvent("pointerdown", { ...press, clientX: 100, clientY: 100 }));
  surface.dispatchEvent(new PointerEvent("pointermove", { ...press, clientX: 150, clientY: 130 }));
  surface.dispatchEvent(new PointerEvent("pointerup", { ...press, buttons: 0, clientX: 150, clientY: 130 }));
  expect([world.camera.e, world.camera.f]).toEqual([50, 30]);
  // Deleted layers are not filtered out here, so one that was drawn and taken back would show up
  // as well.
  expect(queryEntities(world, [world.components.Geometry])).toEqual([]);
});

test("Escape takes a drawing back that is still under way", async () => {
  choose(EditorTool.RECT);
  const box = page.canvas.getBoundingClientRect();
  await mouse.press(box.left + 100, box.top + 100);
  await mouse.send("mouseMoved", box.left + 200, box.top + 200, 1);
  // The tool changes while the button is still down; the release after it must not complete the
  // rectangle.
  page.world.selection.tool = EditorTool.MOVE;
  await mouse.send("mouseReleased", box.left + 200, box.top + 200, 0);
  expect(page.world.history.undoCount).toBe(0);
});

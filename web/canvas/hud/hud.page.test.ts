/*
 * Tests the display over the canvas: most tests change the world, call frame() to draw, then read
 * the regions that drawing left in world.hitRegions, or a pixel. A change shows there only after
 * another frame(). canvasTest is made anew for each test and disposed after it; the tests of label
 * text, ink and cursors call their functions directly.
 */
import { registerDrop } from "@canvas/gestures";
import { addBox, type CanvasTest, createCanvasTest } from "@canvas/testing";
import {
  activateScene,
  attachComponent,
  deleteEntity,
  detachComponent,
  hasComponent,
  setComponent,
} from "@document/world/core";
import { afterEach, beforeEach, expect, test } from "vitest";
import { contrastingOutlineColor, cursorValue, fitLabelText } from ".";

let canvasTest: CanvasTest;
beforeEach(async () => {
  canvasTest = await createCanvasTest();
});
afterEach(() => canvasTest.dispose());

/**
 * Keeps the order of the regions and drops targets of other kinds, so comparing with toEqual
 * checks the order too.
 */
const regionIds = () =>
  canvasTest.world.hitRegions.flatMap(({ target }) => (target.kind === "hud" ? [target.id] : []));
/**
 * Measures along the x axis only, so it suits upright boxes. A missing region gives 0.
 */
const regionWidth = (id: string) => {
  const region = canvasTest.world.hitRegions.find(({ target }) => target.id === id);
  return region?.target.kind === "hud" ? region.target.quad[1].x - region.target.quad[0].x : 0;
};

test("a selected layer has a frame under its turning zones, edges and corners, at any resolution", () => {
  const { world, frame } = canvasTest;
  const box = addBox(world, [100, 100, 200, 100]);
  attachComponent(world, box, world.components.Selected, false);
  frame();
  const handles = ["selection", "rtl", "rtr", "rbr", "rbl", "l", "t", "r", "b", "tl", "tr", "br", "bl"];
  expect(regionIds()).toEqual(["canvas", ...handles]);
  expect([regionWidth("tl"), regionWidth("rtl")]).toEqual([8, 16]);
  // Regions are in canvas pixels, so twice the resolution has to double their widths.
  world.resolution = 2;
  frame();
  frame();
  expect([regionWidth("tl"), regionWidth("rtl")]).toEqual([16, 32]);
  world.hudMode = "moving";
  frame();
  expect(regionIds()).toEqual(["canvas"]);
});

test("a scene carries its name, its play button and its length; a narrow one what fits", () => {
  const { canvas, frame, pointer, world } = canvasTest;
  const { Name, Playback, Trim, Position, Size } = world.components;
  const scene = addBox(world, [100, 100, 400, 300], { scene: true });
  setComponent(world, scene, Name, "Opening", false);
  setComponent(world, scene, Playback, { playing: 0 }, false);
  setComponent(world, scene, Trim, { start: 0, end: 75 * 30 }, false);
  frame();
  expect(regionIds()).toEqual([
    "canvas",
    `play:${scene}`,
    `label:${scene}`,
    `duration:${scene}`,
    `focus:${scene}`,
  ]);
  setComponent(world, scene, Size, { width: 24, height: 300 }, false);
  frame();
  expect(regionIds()).toEqual(["canvas", `play:${scene}`]);

  // Its name is also its handle.
  setComponent(world, scene, Size, { width: 400, height: 300 }, false);
  // Lays the name out again for the full width, as the drag needs its region.
  frame();
  // Starts 10 above the scene's top edge, on its name, and moves by 30 and 20: from 100, 100 to
  // 130, 120.
  canvasTest.drag([130, 90], [160, 110]);
  expect([Position.x[scene], Position.y[scene]]).toEqual([130, 120]);

  // It may go into another scene when it is dropped, whose timeline is shown then.
  const other = addBox(world, [600, 100, 100, 100], { scene: true });
  // The dropped scene is deleted here, before the click that follows the release.
  const release = registerDrop(() => {
    deleteEntity(world, scene);
    activateScene(world, other);
  });
  pointer("pointerdown", 160, 110);
  frame();
  pointer("pointermove", 190, 130);
  frame();
  pointer("pointerup", 190, 130);
  const { left, top } = canvas.getBoundingClientRect();
  // The click that a browser sends after a release, made by hand with the canvas offset added. It
  // must not change the scene that the drop made active.
  canvas.dispatchEvent(new MouseEvent("click", { clientX: left + 190, clientY: top + 130 }));
  frame();
  // Comes before the check, so that a failed one doesn't leave the handler registered.
  release();
  expect(world.selection.scene).toBe(other);
});

test("a scene whose name stands between selected ones joins them by that", () => {
  const { world, click, frame } = canvasTest;
  const { Name, Selected } = world.components;
  // The first and the last together span y from 50 to 550, so the name of the middle one, clicked
  // at 240, lies within the bounds of the selection.
  const scenes = [50, 250, 450].map((y) =>
    addBox(world, [100, y, 200, 100], { scene: true, fill: 0xffffff }),
  );
  for (const scene of scenes) setComponent(world, scene, Name, "Scene", false);
  for (const scene of [scenes[0], scenes[2]]) attachComponent(world, scene, Selected, false);
  frame();
  frame();
  click(110, 240, { shiftKey: true });
  expect(scenes.map((scene) => hasComponent(world, scene, Selected))).toEqual([true, true, true]);
});

test("a scene hides the labels of those behind it, unless they are selected", () => {
  const { frame, world } = canvasTest;
  const behind = addBox(world, [100, 200, 400, 200], { scene: true });
  setComponent(world, behind, world.components.Name, "Behind", false);
  const front = addBox(world, [60, 100, 300, 200], { scene: true });
  // The scene added later lies in front. It covers x from 60 to 360 and y from 100 to 300, and
  // with that the name just above 100, 200; moved to y 400 it is clear of it.
  const isThere = () => regionIds().includes(`label:${behind}`);
  frame();
  expect(isThere()).toBe(false);
  attachComponent(world, behind, world.components.Selected, false);
  frame();
  expect(isThere()).toBe(true);
  detachComponent(world, behind, world.components.Selected, false);
  setComponent(world, front, world.components.Position, { x: 60, y: 400 }, false);
  frame();
  expect(isThere()).toBe(true);
});

test("a scene without a fill has an edge on the canvas", () => {
  const { world, frame } = canvasTest;
  // The fill has the background's colour, so a difference after hiding it comes from the edge and
  // not from the fill.
  const scene = addBox(world, [100, 100, 200, 100], { scene: true, fill: world.background });
  const edge = () => [...world.ctx!.getImageData(100, 150, 1, 1).data];
  frame();
  const ground = edge();
  attachComponent(world, world.components.Cache.fills[scene][0], world.components.Hidden);
  frame();
  expect(edge()[0] - ground[0]).toBeGreaterThan(10);
});

test("a text is shortened until it fits, or left out", () => {
  const context = canvasTest.world.ctx as CanvasRenderingContext2D;
  // Letters of one width let the limits be counted: 5.5 hold two letters and three dots, while 3.5
  // can't hold even one letter with its dots.
  context.font = "11px monospace";
  const letter = context.measureText("m").width;
  expect(fitLabelText(context, "Opening", letter * 7.5)?.value).toBe("Opening");
  expect(fitLabelText(context, "Opening", letter * 5.5)?.value).toBe("Op...");
  expect(fitLabelText(context, "Opening", letter * 3.5)).toBeNull();
  // Several code points that show as one sign, which shortening must keep whole.
  const emoji = context.measureText("👩🏽‍🚀").width;
  expect(fitLabelText(context, "👩🏽‍🚀👩🏽‍🚀👩🏽‍🚀", 1.2 * emoji + 3 * letter)?.value).toBe("👩🏽‍🚀...");
});

test("labels take the ink that reads best on the canvas", () => {
  expect([0x1e1e1e, 0xffffff].map((ground) => contrastingOutlineColor(ground, false))).toEqual([
    "rgba(242, 242, 242, 0.64)",
    "rgba(13, 13, 13, 0.64)",
  ]);
});

test("drawn cursors are pictures that the browser takes, turned with the selection", () => {
  const element = document.createElement("div");
  for (const name of ["ew-resize", "nwse-rotate", "trim-left", "scale-nesw"]) {
    element.style.cursor = cursorValue(name, 0.5);
    expect(element.style.cursor).toContain("data:image/svg+xml");
  }
  // A base of 0 turned by 90 degrees equals a base of 90 left unturned. The trim shapes ignore the
  // angle.
  expect(cursorValue("nwse-rotate", Math.PI / 2)).toBe(cursorValue("nesw-rotate"));
  expect(cursorValue("trim-left", 1)).toBe(cursorValue("trim-left"));
  // "toString" is inherited from Object.prototype, so a lookup that didn't ask for own keys would
  // find it.
  expect([cursorValue("cross"), cursorValue("grab"), cursorValue("toString")]).toEqual([
    "crosshair",
    "grab",
    "default",
  ]);
});

/*
 * Drives focus frame by frame on a canvas page that is made anew for each test and disposed of
 * afterwards. The shared scene is 1600 by 900 and starts away from the origin, so the camera has
 * to move to show it. Where the view ends up is read from the scene's WorldBounds, which are
 * compared with screen pixels. Changes to focus take effect in a frame, so a test runs one or more
 * before it looks.
 */
import { zoomToFitFrame } from "@document/camera";
import { runCommand } from "@document/commands";
import {
  activateScene,
  deleteEntity,
  hasComponent,
  selectEntitiesOnly,
  selectedLayers,
  setComponent,
} from "@document/world/core";
import { afterEach, beforeEach, expect, test } from "vitest";
import { addBox, type CanvasTest, createCanvasTest } from "../testing";
import { enterFocus, focusedScene } from ".";

let page: CanvasTest;
let scene: number;
beforeEach(async () => {
  page = await createCanvasTest();
  scene = addBox(page.world, [1000, 0, 1600, 900], { scene: true });
  setComponent(page.world, scene, page.world.components.Name, "Scene");
});
afterEach(() => page.dispose());

const frames = (count: number) => {
  for (let i = 0; i < count; i++) page.frame();
};
const bounds = () => {
  const { WorldBounds } = page.world.components;
  return [WorldBounds.minX[scene], WorldBounds.minY[scene], WorldBounds.maxX[scene], WorldBounds.maxY[scene]];
};

test("the view flies to a focused scene and stays with it", () => {
  page.frame();
  enterFocus(page.world, scene);
  frames(2);
  // Two frames in, the flight is still under way and the left edge hasn't reached its margin.
  expect(bounds()[0]).toBeGreaterThan(24);
  frames(40);
  const fitted = bounds();
  expect(fitted[0]).toBeCloseTo(24);
  // The width decides the fit: (800 - 48) / 1600 = 0.47, at which the scene spans 24 to 776.
  expect(fitted[2]).toBeCloseTo(800 - 24);

  // Zoomed out and panned away, it comes back.
  page.camera.zoom(400, 300, 0.2);
  page.camera.pan(500, 0);
  frames(2);
  expect(bounds().map(Math.round)).toEqual(fitted.map(Math.round));
  page.camera.zoom(400, 300, 2);
  page.camera.pan(5000, 0);
  // Zoomed in, the scene is wider than its room, so panning is allowed, but only until its right
  // edge meets the margin at 776.
  frames(2);
  expect(Math.round(bounds()[2])).toBe(800 - 24);
});

test.each([
  ["scaled", { scale: 2, turn: 0 }],
  ["turned", { scale: 1, turn: 90 }],
])("a %s scene fits into the view, too", (_how, { scale, turn }) => {
  const { Rotation, Scale } = page.world.components;
  setComponent(page.world, scene, Scale, { x: scale, y: scale });
  setComponent(page.world, scene, Rotation, turn);
  page.frame();
  const isInView = () => {
    const [left, top, right, bottom] = bounds();
    // The smallest gap to the four edges of the view, with a pixel of slack below the margin of
    // 24.
    return Math.min(left, top, 800 - right, 600 - bottom) >= 23;
  };
  zoomToFitFrame(page.world, scene);
  page.frame();
  expect(isInView()).toBe(true);
  enterFocus(page.world, scene);
  frames(42);
  // The scaled scene is limited by its width and touches the left margin of 24. The turned one is
  // 900 wide and 1600 high, so the height decides and its top lies at 44.
  expect([isInView(), bounds().map(Math.round)[turn ? 1 : 0]]).toEqual([true, turn ? 44 : 24]);
});

test("a scene that its template makes anew stays focused; without it, focus ends", () => {
  const { world } = page;
  const { Key } = world.components;
  setComponent(world, scene, Key, "velk:frame-abcdef");
  page.frame();
  enterFocus(world, scene);
  frames(30);
  const next = addBox(world, [1000, 0, 1600, 900], { scene: true });
  deleteEntity(world, scene);
  // The same key on another entity is what lets focus find its scene again.
  setComponent(world, next, Key, "velk:frame-abcdef");
  page.frame();
  expect([focusedScene(world), world.selection.scene]).toEqual([next, next]);
  activateScene(world, null);
  deleteEntity(world, next);
  // These frames stay within the grace period for a lost scene; the 60 further ones go past it.
  frames(30);
  expect(focusedScene(world)).toBe(next);
  frames(60);
  expect(focusedScene(world)).toBeNull();
});

test("keys and drags are about what lies in the focused scene; what is selected elsewhere is shown instead", () => {
  const { world } = page;
  const { Deleted, Position } = world.components;
  const [box, other] = [
    addBox(world, [100, 100, 200, 200], { parent: scene }),
    addBox(world, [4000, 0, 100, 100], { scene: true }),
  ];
  page.frame();
  enterFocus(world, scene);
  frames(30);
  runCommand(world, "select-all");
  expect(selectedLayers(world)).toEqual([box]);
  runCommand(world, "delete");
  page.frame();
  // Nothing is selected by now, so neither command may fall back on the scene itself.
  runCommand(world, "delete");
  runCommand(world, "nudge");
  page.drag([300, 300], [400, 350]);
  expect([box, scene, other].map((eid) => hasComponent(world, eid, Deleted))).toEqual([true, false, false]);
  expect([Position.x[scene], Position.y[scene]]).toEqual([1000, 0]);
  // A selection outside the focused scene takes focus along to its own root in the next frame.
  selectEntitiesOnly(world, [other]);
  page.frame();
  expect(focusedScene(world)).toBe(other);
});

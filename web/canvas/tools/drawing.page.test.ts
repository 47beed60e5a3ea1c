/*
 * Checks that a shape drawn in a turned or mirrored scene covers the dragged area as seen on
 * screen. The gesture is made directly from points, without pointer events, and the resulting
 * layer is found by its selection.
 */
import { entityScreenQuad } from "@document/camera";
import { queryEntities, setComponent } from "@document/world/core";
import { afterEach, beforeEach, expect, test } from "vitest";
import { addBox, type CanvasTest, createCanvasTest } from "../testing";
import { continueGesture, startGesture } from "./drawing";
import { ellipseTool } from "./shape";

let page: CanvasTest;
beforeEach(async () => {
  page = await createCanvasTest();
});
afterEach(() => page.dispose());

test.each([
  [0, 1],
  [30, 1],
  [0, -1],
  [30, -1],
])("a drag draws its own box in a scene turned by %d degrees with a scale of %d", (turn, scaleX) => {
  const { world, frame } = page;
  const { Rotation, Scale, Selected } = world.components;
  const scene = addBox(world, [100, 100, 400, 400], { scene: true });
  setComponent(world, scene, Rotation, turn);
  setComponent(world, scene, Scale, { x: scaleX, y: 1 });
  frame();
  const gesture = startGesture(world, { x: 250, y: 250 });
  expect(gesture.scene).toBe(scene);
  ellipseTool.draw(world, continueGesture(world, gesture, { x: 330, y: 290 }, false));
  frame();
  const quad = entityScreenQuad(world, queryEntities(world, [Selected])[0]);
  const [xs, ys] = [quad.map(({ x }) => Math.round(x)), quad.map(({ y }) => Math.round(y))];
  // Corner order changes with turning and mirroring, so only the outer bounds are compared. Left
  // unturned within a scene at 30 degrees, the 80 by 40 box would span about 89 by 75. The
  // tolerance leaves room for sizes rounded to whole units.
  const span = [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)];
  span.forEach((at, index) => {
    expect(Math.abs(at - [250, 250, 330, 290][index])).toBeLessThan(2);
  });
});

/*
 * Checks how the view is adapted when the canvas changes size, and when a scene counts as in view.
 * Each test sets the camera by hand for a scene of 1920 by 1080 at the origin, calls the keeper
 * with the old and the new size, and compares the scene's edges on the canvas. The keeper gets no
 * camera, only sizes: it works on the world it was created with.
 */
import {
  attachComponent,
  createEntity,
  type EditorWorld,
  GeometryKind,
  setComponent,
} from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { resizeEntity } from "@document/world/geometry";
import { beforeEach, expect, test } from "vitest";
import { createViewKeeper, isSceneInView } from ".";

const LARGE = { width: 1600, height: 900 };
const SMALL = { width: 600, height: 500 };
let world: EditorWorld;

beforeEach(() => {
  world = createTestWorld();
  const scene = createEntity(world);
  setComponent(world, scene, world.components.Geometry, GeometryKind.RECT);
  attachComponent(world, scene, world.components.Scene);
  // `seen` counts on this size and on the scene lying at the origin.
  resizeEntity(world, scene, { width: 1920, height: 1080 });
  world.selection.scene = scene;
});

const show = (a: number, e: number, f: number) => void (world.camera = { a, b: 0, c: 0, d: a, e, f });
/** Where the scene lies on the canvas. */
function seen() {
  const { a, e, f } = world.camera;
  return [e, f, e + 1920 * a, f + 1080 * a].map(Math.round);
}

test("a film in view keeps its middle and its share when the canvas shrinks and grows again", () => {
  // At 0.7 the scene measures 1344 by 756, which leaves 128 pixels at each side and 72 above and
  // below: it is centred in `LARGE`.
  show(0.7, 128, 72);
  const before = seen();
  // One keeper serves the whole chain, and each step starts from the view that the last one left.
  const keepView = createViewKeeper(world);
  keepView(LARGE, SMALL);
  const [left, top, right, bottom] = seen() as [number, number, number, number];
  expect([(left + right) / 2, (top + bottom) / 2]).toEqual([300, 250]);
  expect(left).toBeGreaterThan(0);
  expect(right - left).toBeGreaterThan(400);
  keepView(SMALL, LARGE);
  expect(seen()).toEqual(before);
  // Nor does it stay large once there was hardly any room.
  const low = { width: 1600, height: 60 };
  // At a height of 60 the scene has to become tiny, yet the way back must restore the full size.
  keepView(LARGE, low);
  keepView(low, LARGE);
  expect(seen()).toEqual(before);
  // Beyond its own pixels it doesn't grow, and finds back all the same.
  for (const [from, to] of [
    [LARGE, { width: 4000, height: 3000 }],
    [{ width: 4000, height: 3000 }, LARGE],
  ] as const) {
    keepView(from, to);
    // Keeping its share of 1344 / 1600 = 84 % in a width of 4000 would take a scale of 1.75.
    expect(world.camera.a).toBeLessThanOrEqual(1);
  }
  expect(seen()).toEqual(before);
});

test("a film that fills the canvas but for an edge stays whole in any size, with its name above it", () => {
  const edge = 24;
  // The scale is 552 / 1920 = 0.2875, so the scene touches the edge of 24 at both sides and has 60
  // pixels above it.
  show((SMALL.width - 2 * edge) / 1920, edge, 60);
  const keepView = createViewKeeper(world);
  const sizes = [SMALL, LARGE, { width: 1300, height: 1100 }, { width: 500, height: 260 }, SMALL];
  for (const [at, size] of sizes.slice(1).entries()) {
    // `at` counts from the second size on, so `sizes[at]` is the one before `size`.
    keepView(sizes[at]!, size);
    const [left, upper, right, bottom] = seen() as [number, number, number, number];
    // The smallest of the four gaps decides. One pixel is allowed because `seen` rounds.
    expect(Math.min(left, upper, size.width - right, size.height - bottom)).toBeGreaterThanOrEqual(edge - 1);
  }
});

test("whoever looks at a detail goes on looking at it", () => {
  show(3, -2000, -1500);
  createViewKeeper(world)(LARGE, SMALL);
  // The scene covers the canvas at this scale, so only the middle is kept: the offset moves by
  // (600 - 1600) / 2 = -500 and (500 - 900) / 2 = -200.
  expect(world.camera).toMatchObject({ a: 3, e: -2500, f: -1700 });
});

test("a view from a larger window may show hardly anything of the film here, or cut it off", () => {
  show(0.7, 128, 72);
  const slightlySmaller = { width: 1400, height: 900 };
  const sizes = [LARGE, slightlySmaller, SMALL];
  // The scene ends at x = 1472 and y = 828. A width of 1400 cuts off 72 pixels, which is already
  // enough for false.
  expect(sizes.map((size) => isSceneInView(world, size))).toEqual([true, false, false]);
});

/*
 * Drags gradient handles on a real canvas page and reads the placement back from the fill. Each
 * test paints a fresh box, and the undo labels tell whether a press met a gradient handle or
 * something else.
 */
import {
  appendChild,
  createEntity,
  EditorTool,
  PaintKind,
  selectOnly,
  setComponent,
} from "@document/world/core";
import { afterEach, beforeEach, expect, test } from "vitest";
import { addBox, type CanvasTest, createCanvasTest } from "../testing";
import { clearGradientEditTarget, setGradientEditTarget } from ".";

let page: CanvasTest;
beforeEach(async () => {
  page = await createCanvasTest();
});
afterEach(() => page.dispose());

/** A box of 200 × 100 at (100, 100) that is painted with a gradient. */
function addGradient(paint: PaintKind): number {
  const { world } = page;
  const layer = addBox(world, [100, 100, 200, 100]);
  let fill = 0;
  // Kept out of the history, so that the labels checked later come from the drags alone.
  world.history.untrack(() => {
    fill = createEntity(world);
    setComponent(world, fill, world.components.Paint, paint);
    appendChild(world, fill, layer);
  });
  selectOnly(world, layer);
  page.frame();
  setGradientEditTarget(world, layer, fill);
  // The handles can be pressed only once a frame has drawn them.
  page.frame();
  return fill;
}

function placement(fill: number) {
  const { Position, Scale, Rotation } = page.world.components;
  return [Position.x[fill], Position.y[fill], Scale.x[fill], Rotation[fill]];
}

test("a linear gradient follows its ends, in one step for each drag", () => {
  const { world } = page;
  const fill = addGradient(PaintKind.LINEAR_GRADIENT);
  // The corner (300, 200) is (1, 1) in units of the box. Halfway from (0, 0.5) lies (0.5, 0.75),
  // the length is √(1² + 0.5²) = 1.118, and the angle is atan(0.5) = 26.57 degrees.
  page.drag([300, 150], [300, 200]);
  // From the middle of the left side to the lower right corner, whose own handle lies below.
  expect(placement(fill)).toEqual([0.5, 0.75, 1.118, 26.57]);
  page.drag([300, 200], [100, 150]);
  // Both ends now meet at (0, 0.5), yet the length stops at 0.0001 and not at 0.
  expect(placement(fill).slice(0, 3)).toEqual([0, 0.5, 0.0001]);
  expect(world.history.undoLabels).toEqual(["Place gradient", "Place gradient"]);
  world.history.undo();
  expect(placement(fill)).toEqual([0.5, 0.75, 1.118, 26.57]);

  // With this tool the gradient's handles are gone, and the same corner resizes the box.
  world.selection.tool = EditorTool.MOVE;
  page.frame();
  page.drag([300, 200], [320, 220]);
  expect(world.history.undoLabels).toEqual(["Place gradient", "Resize"]);
});

test.each([
  { paint: PaintKind.RADIAL_GRADIENT, from: [300, 150], to: [200, 190] },
  { paint: PaintKind.ANGULAR_GRADIENT, from: [200, 200], to: [260, 180] },
] as const)("the handle of gradient $paint stays under the pointer", ({ paint, from, to }) => {
  const fill = addGradient(paint);
  page.drag([...from], [...to]);
  const first = placement(fill);
  // Were the handle elsewhere, the press would miss it and move the layer.
  page.drag([...to], [...to]);
  page.drag([...to], [to[0] + 8, to[1]]);
  expect(placement(fill)).not.toEqual(first);
  expect(new Set(page.world.history.undoLabels)).toEqual(new Set(["Place gradient"]));
  clearGradientEditTarget(page.world, fill);
  expect(page.world.selection.tool).toBe(EditorTool.MOVE);
});

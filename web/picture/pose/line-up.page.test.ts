/*
 * Drags tilted layers with a simulated pointer and checks where they snap. A layer that is tilted
 * itself lines up by its outline on the screen, while layers in a tilted frame line up in that
 * frame's own coordinates. The tests add boxes, run a frame, tilt, select, and then drag between
 * points that are worked out from the pose of that moment.
 */
import { addBox, type CanvasTest, createCanvasTest } from "@canvas/testing";
import { entityScreenQuad, entityScreenTransform, projectPoint } from "@document/camera";
import { appendChild, attachComponent } from "@document/world/core";
import { applyAffine } from "@document/world/geometry";
import { addShaderEffect, findLayerEffect, writeEffectParams } from "@picture/effects";
import { afterEach, beforeEach, expect, test } from "vitest";

let stage: CanvasTest;
beforeEach(async () => {
  stage = await createCanvasTest();
});
afterEach(() => stage.dispose());

/**
 * Needs a frame after the layer was added, because the reference size is read from its computed
 * width.
 */
function tilt(layer: number, angles: Record<string, number>) {
  const definition = findLayerEffect("transform-3d")!;
  const effect = addShaderEffect(stage.world, layer, definition);
  const refSize = stage.world.components.Computed.width[layer];
  writeEffectParams(stage.world, effect, definition, {
    ...definition.presets[0].params,
    refSize,
    perspective: 60,
    ...angles,
  });
  stage.frame();
}

/**
 * Adds to the selection and clears nothing, so calling it for several layers selects them
 * together.
 */
function select(layer: number) {
  attachComponent(stage.world, layer, stage.world.components.Selected, false);
  stage.frame();
}

/** Where a point of a layer's box is seen. */
function seen(layer: number, x: number, y: number): [number, number] {
  // The transform gives the place on the flat canvas; the projection then moves it to where the
  // pose shows it.
  const flat = applyAffine(entityScreenTransform(stage.world, layer), x, y);
  const point = projectPoint(stage.world, layer, flat)!;
  return [point.x, point.y];
}

/** In steps as small as a hand's: the pose follows the size. */
function drag(from: [number, number], to: [number, number]) {
  const { frame, pointer } = stage;
  pointer("pointerdown", ...from);
  frame();
  // The goal comes twice, so one more move is handled after the pose has followed the last real
  // step.
  for (const share of [0.2, 0.4, 0.6, 0.8, 0.9, 0.96, 1, 1]) {
    pointer("pointermove", from[0] + (to[0] - from[0]) * share, from[1] + (to[1] - from[1]) * share);
    frame();
  }
  pointer("pointerup", ...to);
  frame();
}

test.each([
  ["right edge", [1, 0.5], "x", { rotateY: 35 }],
  ["lower edge", [0.5, 1], "y", { rotateX: 20 }],
  ["lower right corner", [1, 1], "x", { rotateX: 20, rotateY: 35 }],
] as const)(
  "the %s of a tilted layer lines up with a neighbour where it is seen",
  (_name, [u, v], axis, angles) => {
    const { world, frame } = stage;
    const layer = addBox(world, [100, 100, 200, 120]);
    // The neighbour's left and upper edges both lie at 400, which is what the dragged edge has to
    // find.
    addBox(world, [400, 400, 50, 50]);
    frame();
    tilt(layer, angles);
    select(layer);
    const [x, y] = seen(layer, 200 * u, 120 * v);
    // Lets go at 397, three pixels short, so only snapping can bring the edge to 400.
    drag([x, y], axis === "x" ? [397, y + 30] : [x, 397]);
    frame();
    // The corners run clockwise from the upper left: 1 and 2 end the right edge, 2 and 3 the lower
    // one.
    const [, , corner, left] = entityScreenQuad(world, layer);
    const edge = axis === "x" ? [corner.x, entityScreenQuad(world, layer)[1].x] : [corner.y, left.y];
    // A tilted edge has two ends at different distances, and one of them on the line is enough.
    expect(Math.min(...edge.map((value) => Math.abs(value - 400)))).toBeLessThan(1);
  },
);

test("layers in a tilted one line up on its plane", () => {
  const { world, frame } = stage;
  const { Position, Scene, Size } = world.components;
  const around = addBox(world, [100, 100, 500, 400]);
  attachComponent(world, around, Scene, false);
  const [still, moved] = [addBox(world, [40, 60, 100, 80]), addBox(world, [260, 160, 90, 80])];
  for (const layer of [still, moved]) appendChild(world, layer, around);
  frame();
  tilt(around, { rotateX: 15, rotateY: -40 });
  select(moved);
  // Moves by 30 and -97 on the plane: x goes from 260 to 290, y from 160 to 63, which snaps to the
  // other box's top at 60.
  drag(seen(moved, 45, 40), seen(moved, 75, -57));
  frame();
  expect([Position.x[moved], Position.y[moved]]).toEqual([290, 60]);
  drag(seen(moved, 45, 80), seen(moved, 45, 120));
  expect(Size.height[moved]).toBeGreaterThan(100);
  // The lower edge is let go at 60 + 77 = 137 and snaps to the other box's lower edge at 60 + 80 =
  // 140, so the height is 80 again.
  drag(seen(moved, 45, Size.height[moved]), seen(moved, 45, 77));
  expect([Position.y[moved], Size.height[moved]]).toEqual([60, 80]);
});

test("several layers in a tilted one line up on its plane", () => {
  const { world, frame } = stage;
  const { Position, Scene } = world.components;
  const around = addBox(world, [100, 100, 500, 400]);
  attachComponent(world, around, Scene, false);
  const [still, ...moved] = [
    addBox(world, [40, 60, 100, 80]),
    addBox(world, [260, 160, 90, 80]),
    addBox(world, [360, 180, 50, 80]),
  ];
  for (const layer of [still, ...moved]) appendChild(world, layer, around);
  frame();
  tilt(around, { rotateX: 15, rotateY: -40 });
  for (const layer of moved) select(layer);
  // The first layer snaps from 63 to 60, and the second must take the same -100 in all: 180
  // becomes 80.
  drag(seen(moved[0], 45, 40), seen(moved[0], 75, -57));
  frame();
  expect(moved.map((layer) => [Position.x[layer], Position.y[layer]])).toEqual([
    [290, 60],
    [390, 80],
  ]);
});

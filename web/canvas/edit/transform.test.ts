/*
 * Checks that edits to a layer's shape keep what they should: its corner, its scale and a history
 * of single steps. Each test builds its own world with one entity. The tests run no frames, so
 * they write Computed by hand and call updateLocalTransform before reading a matrix.
 */
import { readMatrix, updateLocalTransform } from "@document/transforms";
import { createEntity, GeometryKind, setComponent } from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { resizeEntity } from "@document/world/geometry";
import { textSizingOf } from "@picture/text/style";
import { expect, test } from "vitest";
import { makeScaleSeparate, makeScaleUniform, setLayerSide } from "./transform";

test("a text keeps the side that is set, as one step", () => {
  const world = createTestWorld();
  const { Computed, Geometry, Size } = world.components;
  const text = createEntity(world);
  setComponent(world, text, Geometry, GeometryKind.TEXT);
  Computed.width[text] = 99;
  Computed.height[text] = 15;
  world.history.clear();
  setLayerSide(world, text, "width", 60);
  expect([Size.width[text], textSizingOf(world, text)]).toEqual([60, "auto-height"]);
  Computed.width[text] = 60;
  // A side is held at 1 or more, so -90 is stored as 1.
  setLayerSide(world, text, "height", -90);
  expect([Size.width[text], Size.height[text], textSizingOf(world, text)]).toEqual([60, 1, "fixed"]);
  // The history was cleared after the set-up, so two undos empty it only if each call above made
  // one step.
  world.history.undo();
  world.history.undo();
  expect([textSizingOf(world, text), world.history.canUndo]).toEqual(["auto", false]);
});

test("a turned layer stays at its corner when one of its sides is set", () => {
  const world = createTestWorld();
  const { Geometry, LocalTransform, Rotation } = world.components;
  const box = createEntity(world);
  setComponent(world, box, Geometry, GeometryKind.RECT);
  resizeEntity(world, box, { width: 100, height: 50 });
  setComponent(world, box, Rotation, 90);
  const corner = () => {
    updateLocalTransform(world, box);
    const { e, f } = readMatrix(LocalTransform, box);
    return [Math.round(e), Math.round(f)];
  };
  // A quarter turn about the middle (50, 25) takes (0, 0) to (75, -25). At width 300 the middle
  // would be (150, 25) and the corner (175, -125) if the position didn't make up for it.
  expect(corner()).toEqual([75, -25]);
  setLayerSide(world, box, "width", 300);
  expect(corner()).toEqual([75, -25]);
});

test("a scale is the same in its other mode, also while the layer grows into place", () => {
  const world = createTestWorld();
  const { Computed, Geometry, Scale, UniformScale } = world.components;
  const box = createEntity(world);
  setComponent(world, box, Geometry, GeometryKind.RECT);
  setComponent(world, box, UniformScale, 2);
  const grow = () => {
    // The stored scale is 2. A change of mode that read these passing values would store 0.6.
    Computed.scaleX[box] = Computed.scaleY[box] = 0.6;
  };
  grow();
  makeScaleSeparate(world, box);
  expect([Scale.x[box], Scale.y[box]]).toEqual([2, 2]);
  grow();
  makeScaleUniform(world, box);
  expect(UniformScale[box]).toBe(2);
});

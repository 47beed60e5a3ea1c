/*
 * Checks how setting one side of a text changes its sizing mode, from "auto" through "auto-height"
 * to "fixed", and that each call is a single undo step.
 */
import { textSizingOf } from "@engine/text/style";
import { createEntity, GeometryKind, setComponent } from "@engine/world/core";
import { createTestWorld } from "@engine/world/core/testing";
import { expect, test } from "vitest";
import { setLayerSide } from "./transform";

test("a text keeps the side that is set, as one step", () => {
  const world = createTestWorld();
  const { Computed, Geometry, Size } = world.components;
  const text = createEntity(world);
  setComponent(world, text, Geometry, GeometryKind.TEXT);
  // The measured size is written by hand, here and before the second call.
  Computed.width[text] = 99;
  Computed.height[text] = 15;
  world.history.clear();
  setLayerSide(world, text, "width", 60);
  expect([Size.width[text], textSizingOf(world, text)]).toEqual([60, "auto-height"]);
  Computed.width[text] = 60;
  // A negative side ends up as 1, and the width of 60 stays.
  setLayerSide(world, text, "height", -90);
  expect([Size.width[text], Size.height[text], textSizingOf(world, text)]).toEqual([60, 1, "fixed"]);
  world.history.undo();
  world.history.undo();
  expect([textSizingOf(world, text), world.history.canUndo]).toEqual(["auto", false]);
});

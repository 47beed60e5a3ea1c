/*
 * Checks that a layer's value can be reached by its name alone, for a built-in property and for
 * one whose family is registered by prefix. Both tests work on a rectangle inside another one, in
 * a fresh world, and follow the key state as values are written, keyed and undone.
 */
import { replaceTrackKeyframes } from "@engine/world/animation";
import { appendChild, createEntity, GeometryKind, setComponent } from "@engine/world/core";
import { createTestWorld } from "@engine/world/core/testing";
import { expect, test } from "vitest";
import { animatedValue, registerPropertyFamily } from "./animated-value";

function layerInScene() {
  const world = createTestWorld();
  const { Geometry } = world.components;
  const [scene, layer] = [createEntity(world), createEntity(world)];
  for (const eid of [scene, layer]) setComponent(world, eid, Geometry, GeometryKind.RECT);
  appendChild(world, layer, scene);
  return { world, layer };
}

test("a value is read, written and keyed under its name alone", () => {
  const { world, layer } = layerInScene();
  const opacity = animatedValue(world, layer, "opacity")!;
  expect([opacity.label, opacity.display?.unit, opacity.keyState()]).toEqual(["Opacity", "%", "free"]);
  opacity.write(0.4);
  opacity.toggleKey();
  expect([opacity.read(), opacity.keyState()]).toEqual([0.4, "active"]);
  // One undo takes back the key.
  world.history.undo();
  expect(opacity.keyState()).toBe("free");
  // Every plain object inherits `constructor`, so a lookup that doesn't check for own names would
  // wrongly find something here.
  expect(animatedValue(world, layer, "constructor")).toBeNull();
});

test("parameters that join as a family need no more than a name and a number", () => {
  const { world, layer } = layerInScene();
  registerPropertyFamily("test:", () => ({ label: "Grain", display: { min: 0 } }));
  const grain = animatedValue(world, layer, "test:grain")!;
  grain.write(3);
  // Unlike opacity above, this value is "active" after a write alone, with no call to `toggleKey`.
  expect([grain.label, grain.read(), grain.keyState()]).toEqual(["Grain", 3, "active"]);
  replaceTrackKeyframes(world, layer, "test:grain", [{ time: 50, value: 9 }]);
  // The single keyframe's 9 replaces the written 3.
  expect([grain.read(), grain.keyState()]).toEqual([9, "keyed"]);
});

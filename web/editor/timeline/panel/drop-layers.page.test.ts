/*
 * Drops one of two grouped layers beside a layer outside the group and checks that neither the
 * dropped layer nor the sibling left behind changes on screen. Both readings of the world
 * transforms follow a frame.
 */
import { addBox, createCanvasTest } from "@canvas/testing";
import { groupSelection, selectEntitiesOnly } from "@document/clips";
import { parentOf, setComponent } from "@document/world/core";
import { expect, test } from "vitest";
import { reparentSelectedLayers } from "./drop-layers";

test("a layer that is dropped outside its turned and scaled group looks as before, and so do the others", async () => {
  const { world, frame, dispose } = await createCanvasTest();
  const { Rotation, Scale, WorldTransform } = world.components;
  const scene = addBox(world, [0, 0, 900, 700], { scene: true });
  const [moved, other, outside] = [200, 400, 10].map((x) => addBox(world, [x, x, 50, 50], { parent: scene }));
  selectEntitiesOnly(world, [moved, other]);
  const group = groupSelection(world)!;
  setComponent(world, group, Rotation, 30);
  setComponent(world, group, Scale, { x: 2, y: 2 });
  world.selection.scene = scene;
  frame();
  // Two layers with four entries each give eight numbers: a and b change with turn and scale, e
  // and f with position.
  const seen = () =>
    [moved, other].flatMap((eid) => (["a", "b", "e", "f"] as const).map((key) => WorldTransform[key][eid]));
  const before = seen();
  selectEntitiesOnly(world, [moved]);
  reparentSelectedLayers(world, { row: outside, layer: outside, position: "above" });
  frame();
  expect(parentOf(world, moved)).toBe(scene);
  // One digit lets each number differ by less than 0.05.
  for (const [index, value] of seen().entries()) expect(value).toBeCloseTo(before[index], 1);
  dispose();
});

/*
 * Checks that a batch of changes leaves a group and its scene with the right list of layers and
 * the right ends, and that undoing and redoing the batch as one step does so too.
 */
import { expect, it } from "vitest";
import { appendChild, attachComponent, changeTogether, createEntity, GeometryKind, setComponent } from ".";
import { createTestWorld } from "./testing";

it("brings containers up to date once many layers have come, gone and come back", () => {
  const world = createTestWorld();
  const { Cache, Computed, Geometry, Group, ItemIndex, Scene, Trim } = world.components;
  const add = (parent: number | null, end: number) => {
    const layer = createEntity(world);
    setComponent(world, layer, Geometry, GeometryKind.RECT);
    setComponent(world, layer, Trim, { start: 0, end });
    if (parent !== null) appendChild(world, layer, parent);
    return layer;
  };
  const scene = createEntity(world);
  attachComponent(world, scene, Scene);
  const group = createEntity(world);
  attachComponent(world, group, Group);
  appendChild(world, group, scene);
  add(scene, 50);
  // As long as the empty group, which doesn't count for its scene.
  const layers = [150, 20, 30].map((end) => add(null, end));
  // How many layers the group lists, then where the group and the scene end.
  const ends = () => [Cache.children[group]?.length ?? 0, Computed.end[group], Computed.end[scene]];
  expect(ends()).toEqual([0, 150, 50]);

  world.history.transaction("Fill", () =>
    changeTogether(world, () => {
      for (const [at, layer] of layers.entries()) {
        // The indexes 2, 1, 0 run against the order of adding, so a list kept in order of arrival
        // would fail.
        setComponent(world, layer, ItemIndex, 2 - at);
        appendChild(world, layer, group);
      }
    }),
  );
  // The group ends at 150 before and after; only the scene's step from 50 to 150 shows that the
  // change reached its parent.
  expect([Cache.children[group], ...ends()]).toEqual([layers.toReversed(), 3, 150, 150]);
  world.history.undo();
  expect(ends()).toEqual([0, 150, 50]);
  world.history.redo();
  expect(ends()).toEqual([3, 150, 150]);
});

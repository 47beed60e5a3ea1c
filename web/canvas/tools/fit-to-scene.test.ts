/*
 * Checks the position and size that `fitToScene` gives to selected photos, alone or in a sequence.
 * Repeated calls switch between fitting inside the scene and filling it, so the calls within a
 * test build on each other.
 */
import { groupSelection } from "@document/clips";
import {
  appendChild,
  attachComponent,
  createEntity,
  deleteEntity,
  GeometryKind,
  selectEntitiesOnly,
  setComponent,
} from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { expect, test } from "vitest";
import { fitToScene } from "./fit-to-scene";

const inScene = (width: number, height: number) => {
  const world = createTestWorld();
  const { Geometry, Scene, Size } = world.components;
  const box = (wide: number, high: number) => {
    const eid = createEntity(world);
    setComponent(world, eid, Geometry, GeometryKind.RECT);
    setComponent(world, eid, Size, { width: wide, height: high });
    return eid;
  };
  const scene = box(width, height);
  attachComponent(world, scene, Scene);
  return { world, scene, box };
};

test("photos of a sequence are fitted into their scene, then fill it, then are fitted again", () => {
  const { world, scene, box } = inScene(1600, 900);
  const { Position, Size } = world.components;
  const photos = [box(4000, 3000), box(800, 450)];
  const deleted = box(100, 300);
  for (const photo of [...photos, deleted]) appendChild(world, photo, scene);
  selectEntitiesOnly(world, [...photos, deleted]);
  groupSelection(world, true);
  // Deleted only after grouping, so the sequence was made from three boxes but two are left to
  // fit.
  deleteEntity(world, deleted);
  const boxes = () =>
    photos.map((eid) => [Position.x[eid], Position.y[eid], Size.width[eid], Size.height[eid]]);
  const whole = [0, 0, 1600, 900];
  // Fitting 4000 by 3000 takes the smaller factor, 900 / 3000 = 0.3, and leaves (1600 - 1200) / 2
  // = 200 at each side. Filling takes 0.4, so 1200 - 900 = 300 overhangs, half of it above. The
  // other photo has the scene's proportions, so both give the same box.
  for (const photo of [
    [200, 0, 1200, 900],
    [0, -150, 1600, 1200],
    [200, 0, 1200, 900],
  ]) {
    fitToScene(world);
    expect(boxes()).toEqual([photo, whole]);
  }
});

test("a turned, scaled or shifted photo reaches the edges of its scene as it is seen", () => {
  const { world, scene, box } = inScene(1600, 900);
  const { AnchorPosition, Offset, Position, Rotation, Scale, Size } = world.components;
  const photo = box(4000, 3000);
  appendChild(world, photo, scene);
  selectEntitiesOnly(world, [photo]);
  const fitted = () => {
    fitToScene(world);
    return [Position.x[photo], Position.y[photo], Size.width[photo], Size.height[photo]];
  };
  setComponent(world, photo, Rotation, 90);
  // 675 wide and 900 high on its side, about the scene's middle.
  expect(fitted()).toEqual([350, 113, 900, 675]);
  setComponent(world, photo, Rotation, 0);
  setComponent(world, photo, Scale, { x: 0.5, y: 0.5 });
  // At half scale, 2400 by 1800 is seen as 1200 by 900. Scaling is about the middle, so x is 800 -
  // 1200 = -400.
  expect(fitted()).toEqual([-400, -450, 2400, 1800]);
  setComponent(world, photo, Offset, { x: 100, y: 0 });
  // The position makes up for the offset of 100.
  expect(fitted()).toEqual([-500, -450, 2400, 1800]);
  // From here the position stands for the photo's middle: 800 - 100 = 700, and 450.
  attachComponent(world, photo, AnchorPosition);
  expect(fitted()).toEqual([700, 450, 2400, 1800]);
});

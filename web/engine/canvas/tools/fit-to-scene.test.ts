import { groupSelection } from "@engine/clips";
import {
  appendChild,
  attachComponent,
  createEntity,
  deleteEntity,
  GeometryKind,
  selectEntitiesOnly,
  setComponent,
} from "@engine/world/core";
import { createTestWorld } from "@engine/world/core/testing";
import { expect, test } from "vitest";
import { fitToScene } from "./fit-to-scene";

test("photos of a sequence are fitted into their scene, then fill it, then are fitted again", () => {
  const world = createTestWorld();
  const { Geometry, Position, Scene, Size } = world.components;
  const box = (width: number, height: number) => {
    const eid = createEntity(world);
    setComponent(world, eid, Geometry, GeometryKind.RECT);
    setComponent(world, eid, Size, { width, height });
    return eid;
  };
  const scene = box(1600, 900);
  attachComponent(world, scene, Scene);
  const photos = [box(4000, 3000), box(800, 450)];
  const deleted = box(100, 300);
  for (const photo of [...photos, deleted]) appendChild(world, photo, scene);
  selectEntitiesOnly(world, [...photos, deleted]);
  groupSelection(world, true);
  deleteEntity(world, deleted);
  const boxes = () =>
    photos.map((eid) => [Position.x[eid], Position.y[eid], Size.width[eid], Size.height[eid]]);
  const whole = [0, 0, 1600, 900];
  for (const photo of [
    [200, 0, 1200, 900],
    [0, -150, 1600, 1200],
    [200, 0, 1200, 900],
  ]) {
    fitToScene(world);
    expect(boxes()).toEqual([photo, whole]);
  }
});

/*
 * Builds a small world with one open scene and checks where new layers land in it: their stacking
 * order, position and first frame. Each test moves the playhead by writing the scene's local time
 * directly, then adds layers and reads the components back.
 */
import {
  attachComponent,
  createEntity,
  type EditorWorld,
  GeometryKind,
  setComponent,
  stackingOrderOf,
} from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { resizeEntity } from "@document/world/geometry";
import { beforeEach, expect, test } from "vitest";
import { addAdjustmentLayer, addNewLayer, canAddAdjustmentLayer } from ".";

let world: EditorWorld;
let scene: number;

/**
 * The box has no parent yet; its size must be set before it is added, since centring reads it.
 */
function box(width: number, height: number): number {
  const eid = createEntity(world);
  setComponent(world, eid, world.components.Geometry, GeometryKind.RECT);
  resizeEntity(world, eid, { width, height });
  return eid;
}

beforeEach(() => {
  world = createTestWorld();
  const { Playback, Scene } = world.components;
  scene = box(1920, 1080);
  attachComponent(world, scene, Scene);
  attachComponent(world, scene, Playback);
  world.selection.scene = scene;
});

test("new layers lie in front and in the middle, from the playhead on, in a late scene too", () => {
  const { Computed, Delay, ItemIndex, Position, Scene } = world.components;
  const title = box(100, 100);
  addNewLayer(world, title, scene);
  // Set after the title was added, so that one keeps 0, while the explicit begin of 60 below wins
  // over 90.
  Computed.localTime[scene] = 90;
  const inner = box(800, 600);
  attachComponent(world, inner, Scene);
  // It stood elsewhere before, far below.
  setComponent(world, inner, ItemIndex, 0);
  addNewLayer(world, inner, scene, { begin: 60 });
  const photo = box(400, 200);
  addNewLayer(world, photo, inner);
  expect(stackingOrderOf(world, scene)).toEqual([title, inner]);
  // In the scene (1920 - 800) / 2 = 560 and (1080 - 600) / 2 = 240; inside the inner one (800 -
  // 400) / 2 = 200.
  expect([Position.x[inner], Position.y[inner], Position.x[photo], Position.y[photo]]).toEqual([
    560, 240, 200, 200,
  ]);
  // The photo's delay counts from its parent's start: 90 - 60 = 30.
  expect([Delay[title], Delay[inner], Delay[photo], Computed.start[photo]]).toEqual([0, 60, 30, 90]);
});

test("with nothing selected an adjustment layer changes all layers, from the playhead on", () => {
  // The scene is still empty here.
  expect(canAddAdjustmentLayer(world)).toBe(false);
  const layers = [box(100, 100), box(100, 100)];
  for (const layer of layers) addNewLayer(world, layer, scene);
  world.components.Computed.localTime[scene] = 40;
  const added = addAdjustmentLayer(world)!;
  expect(world.components.AdjustTargets.eids[added]).toEqual(layers);
  expect([world.components.Delay[added], stackingOrderOf(world, scene).at(-1)]).toEqual([40, added]);
});

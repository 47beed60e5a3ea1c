/*
 * Checks aligning and distributing on real test worlds, with the focus on layers that were cut
 * into a sequence and on layers caught in the middle of an animation. Each test builds a scene,
 * selects layers, refreshes the transforms and then compares the stored positions. The cuts are
 * made by `splitAtPlayhead`, which needs the current scene, its local time and the selection to be
 * set beforehand.
 */
import { selectEntitiesOnly, splitAtPlayhead } from "@document/clips";
import { refreshTransforms } from "@document/transforms";
import {
  appendChild,
  attachComponent,
  createEntity,
  GeometryKind,
  parentOf,
  setComponent,
  stackingOrderOf,
} from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { resizeEntity } from "@document/world/geometry";
import { expect, test } from "vitest";
import { alignSelection, canDistribute, distributeSelection } from "./align";

/**
 * The sizes fix the numbers expected later: a square of 100 in a scene of 400 by 300 touches the
 * right edge at x = 300 and the bottom edge at y = 200.
 */
function squareInScene() {
  const world = createTestWorld();
  const { Geometry, Scene } = world.components;
  const [scene, square] = [createEntity(world), createEntity(world)];
  for (const eid of [scene, square]) setComponent(world, eid, Geometry, GeometryKind.RECT);
  attachComponent(world, scene, Scene);
  appendChild(world, square, scene);
  resizeEntity(world, scene, { width: 400, height: 300 });
  resizeEntity(world, square, { width: 100, height: 100 });
  return { world, scene, square };
}

test("clips are aligned to their frame, alone and with the sequence that a cut has made", () => {
  const { world, scene, square } = squareInScene();
  const { Computed, Position } = world.components;
  world.selection.scene = scene;
  // The playhead has to stand inside the square's time for the cut to yield two clips; after it,
  // the square's parent is the new sequence and no longer the scene.
  Computed.localTime[scene] = 30;
  selectEntitiesOnly(world, [square]);
  splitAtPlayhead(world);
  const sequence = parentOf(world, square)!;
  const clips = stackingOrderOf(world, sequence);
  // Selecting comes first, then the refresh, as the alignment measures bounds that must reflect
  // the moves made before.
  const align = (layers: number[], to: "align-right" | "align-bottom") => {
    selectEntitiesOnly(world, layers);
    refreshTransforms(world, scene);
    alignSelection(world, to);
  };
  // A single clip goes alone to 400 - 100 = 300 and its neighbor stays at 0. Aligning the sequence
  // instead moves each of its clips, to 300 - 100 = 200.
  align([clips[0]!], "align-right");
  expect(clips.map((clip) => Position.x[clip] ?? 0)).toEqual([300, 0]);
  align([sequence], "align-bottom");
  expect(clips.map((clip) => Position.y[clip])).toEqual([200, 200]);
});

test("a layer that was cut is spread among others as one", () => {
  const world = createTestWorld();
  const { Computed, Geometry, Position, Scene } = world.components;
  const box = (x: number, width: number) => {
    const eid = createEntity(world);
    setComponent(world, eid, Geometry, GeometryKind.RECT);
    setComponent(world, eid, Position, { x, y: 0 });
    resizeEntity(world, eid, { width, height: 100 });
    return eid;
  };
  const scene = box(0, 1000);
  attachComponent(world, scene, Scene);
  const layers = [0, 150, 900].map((x) => box(x, 100));
  for (const layer of layers) appendChild(world, layer, scene);
  world.selection.scene = scene;
  Computed.localTime[scene] = 30;
  selectEntitiesOnly(world, [layers[1]!]);
  splitAtPlayhead(world);
  const sequence = parentOf(world, layers[1]!)!;
  const places = () => stackingOrderOf(world, sequence).map((clip) => Position.x[clip]);
  selectEntitiesOnly(world, [sequence, layers[0]!]);
  // The sequence counts as one thing, however many clips it has, so with one more layer there are
  // two to spread, and three are needed.
  expect([places(), canDistribute(world)]).toEqual([[150, 150], false]);
  selectEntitiesOnly(world, [sequence, layers[0]!, layers[2]!]);
  refreshTransforms(world, scene);
  // The layers reach over 0–100, 150–250 and 900–1000. They fill 300 of 1000, which leaves gaps of
  // (1000 - 300) / 2 = 350, so the middle one starts at 100 + 350 = 450. Both clips move by the
  // same 300 and stay together.
  distributeSelection(world, "distribute-horizontal");
  expect(places()).toEqual([450, 450]);
});

test("a layer that comes in is aligned to where it rests", () => {
  const { world, scene, square } = squareInScene();
  const { Computed, Position } = world.components;
  // What "Slide" and "Grow" show in their first frames.
  Computed.offsetX[square] = 200;
  Computed.scaleX[square] = Computed.scaleY[square] = 0.5;
  selectEntitiesOnly(world, [square]);
  refreshTransforms(world, scene);
  alignSelection(world, "align-right");
  // The right edge at rest counts: 400 - 100 = 300. The computed offset of 200 and the half scale
  // must not enter the stored position, or the layer would miss the edge once its entrance is
  // over.
  expect(Position.x[square]).toBe(300);
});

/*
 * Layers are edited by the editor's own commands and functions, and the tests check where these
 * then lie, at the playhead and along their paths. A test builds its layers in a world made anew
 * for it, shows a frame, edits, shows a frame again where it reads matrices, and compares numbers.
 * The world and its scene are shared variables that the helpers read, so a helper works once both
 * are set. An edit of something animated counts from what was last shown, which is why a frame
 * usually comes before it. The first import is there for its side effects alone.
 */
import "@canvas/run/parts";
import { setShape, toggleAnchorPosition } from "@canvas/edit/transform";
import { applyScaleToContent, collectScalableContent, createDragWriter } from "@canvas/gestures";
import { runTransformSystem } from "@canvas/run/transform-pass";
import {
  copySelection,
  duplicateSelection,
  groupSelection,
  pasteEntities,
  reparentInPlace,
  ungroupEntities,
} from "@document/clips";
import { getCommand, performCommand } from "@document/commands";
import { deleteLayers } from "@document/commands/delete";
import { setKeyframe } from "@document/keyframes";
import { runMotionSystem } from "@document/loop/motion-pass";
import { addTextAnimation, findTextPreset } from "@document/text-animator";
import { refreshLocalTimes } from "@document/time";
import { findKeyframeTrack, keyframesOf } from "@document/world/animation";
import {
  appendChild,
  attachComponent,
  createEntity,
  type EditorWorld,
  GeometryKind,
  parentOf,
  queryEntities,
  selectEntitiesOnly,
  setComponent,
} from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { resizeEntity } from "@document/world/geometry";
import { setAdjustmentTargets } from "@picture/effects";
import { beforeEach, expect, test } from "vitest";
import { readMatrix } from ".";

let world: EditorWorld;
/**
 * The scene whose local time stands for the playhead in showFrame, and the usual parent of the
 * layers.
 */
let scene: number;

/**
 * With null as its parent a layer stays a root, as scenes do here. The size comes last, once the
 * layer has its parent.
 */
function addLayer(parent: number | null, x: number, y = 0, size = 100): number {
  const layer = createEntity(world);
  setComponent(world, layer, world.components.Geometry, GeometryKind.RECT);
  setComponent(world, layer, world.components.Position, { x, y });
  if (parent !== null) appendChild(world, layer, parent);
  resizeEntity(world, layer, { width: size, height: size });
  return layer;
}

function addScene(x: number, size: number): number {
  const added = addLayer(null, x, 0, size);
  attachComponent(world, added, world.components.Scene);
  return added;
}

/** Lets a layer fly from x 0 to 300 within 30 frames. */
function fly(layer: number): void {
  // Keyframes hang under a track and the track under its layer. With linear easing the layer is at
  // 150 in frame 15, halfway between two keyframes, so an edit there has to add one.
  const { KeyframeTrack, Keyframe } = world.components;
  const track = createEntity(world);
  setComponent(world, track, KeyframeTrack, { property: "position.x" });
  appendChild(world, track, layer);
  for (const time of [0, 30]) {
    const key = createEntity(world);
    setComponent(world, key, Keyframe, { time, value: time * 10, easing: "linear" });
    appendChild(world, key, track);
  }
}

/**
 * Works for layers with a track for x; without one the lookup gives null, which the assertion
 * hides from the type checker. The pairs keep the order in which keyframesOf lists the keyframes.
 */
function pathOf(layer: number): [time: number, value: number][] {
  const { time, value } = world.components.Keyframe;
  return keyframesOf(world, findKeyframeTrack(world, layer, "position.x")!).map((key) => [
    time[key],
    value[key],
  ]);
}

/**
 * The order matters: times follow from the scene's, motion is evaluated at those times, and the
 * matrices are built from what motion gives. Turned round, matrices would show the frame before.
 */
function showFrame(frame: number): void {
  world.components.Computed.localTime[scene] = frame;
  refreshLocalTimes(world);
  runMotionSystem(world);
  runTransformSystem(world);
}

beforeEach(() => {
  world = createTestWorld();
  scene = addScene(0, 1000);
  world.selection.scene = scene;
});

// At frame 15 the layer is seen at 150, so one step to the right gives a keyframe of 151. Counted
// from the stored position of 0 it would give 1 and break the flight. The keyframes at both ends
// keep their values.
test("an arrow key moves a flying layer from where it is seen", () => {
  const layer = addLayer(scene, 0);
  fly(layer);
  showFrame(15);
  selectEntitiesOnly(world, [layer]);
  performCommand(world, getCommand("nudge"), "arrowright");
  expect(pathOf(layer)).toEqual([
    [0, 0],
    [15, 151],
    [30, 300],
  ]);
});

// The copied layer lies at y 500, far below a scene that is 200 high. It comes to rest in the
// middle instead: (200 - 100) / 2 = 50. Its path may be shifted as a whole, so the test compares
// the distance between the ends, 300, and not the ends themselves.
test("a flying layer that is pasted into a smaller scene flies as it did, within sight", () => {
  const layer = addLayer(scene, 0, 500);
  fly(layer);
  showFrame(15);
  selectEntitiesOnly(world, [layer]);
  copySelection(world);
  const small = addScene(2000, 200);
  selectEntitiesOnly(world, [small]);
  pasteEntities(world);
  // Pasting leaves the new layer selected, which is how the test gets hold of it.
  const [copy] = queryEntities(world, [world.components.Selected]);
  const [from, to] = pathOf(copy).map(([, x]) => x);
  expect(to - from).toBe(300);
  expect(world.components.Position.y[copy]).toBe(50);
});

// The group's box changes with the flight: from x 0 to 300 in frame 0, from 200 to 400 in frame
// 30. Its middle goes from 150 to 300, and a turn about that moving middle would swing the still
// layer along.
test.each<[string, (group: number) => void]>([
  ["turned", (group) => setComponent(world, group, world.components.Rotation, 90)],
  ["placed by its anchor", (group) => toggleAnchorPosition(world, group)],
])("a group that is %s and whose one layer flies leaves the others where they are", (_, change) => {
  const [still, flying] = [addLayer(scene, 200, 200), addLayer(scene, 0, 400)];
  fly(flying);
  showFrame(0);
  selectEntitiesOnly(world, [still, flying]);
  change(groupSelection(world)!);
  const { e, f } = world.components.WorldTransform;
  const placeAt = (frame: number) => {
    showFrame(frame);
    return [Math.round(e[still]), Math.round(f[still])];
  };
  // The reference is taken after the change, since turning the group may itself move the still
  // layer. What counts is that it stays there from then on.
  const place = placeAt(0);
  expect([placeAt(10), placeAt(30)]).toEqual([place, place]);
  // Without the flying layer the box shrinks to the still one, which again must not shift it.
  deleteLayers(world, [flying]);
  expect(placeAt(0)).toEqual(place);
});

test.each<[string, (group: number, member: number) => void]>([
  ["deleted", (_, member) => deleteLayers(world, [member])],
  ["hidden", (_, member) => attachComponent(world, member, world.components.Hidden)],
  ["moved by its field", (_, member) => setShape(world, member, world.components.Position, { x: 400 })],
  [
    "taken out",
    (_, member) => world.history.transaction("Take out", () => reparentInPlace(world, member, scene)),
  ],
  ["freed with all others", (group) => ungroupEntities(world, [group], "Ungroup")],
])("a layer that is %s while its group comes in or turns moves no other one", (_, change) => {
  const comeIn = (group: number) => void addTextAnimation(world, group, findTextPreset("spin")!, "in");
  const turn = (group: number) => {
    setKeyframe(world, group, "rotation", { time: 0, value: 0 });
    setKeyframe(world, group, "rotation", { time: 60, value: 90 });
    showFrame(0);
  };
  // Both animations run in the same world, each with a pair of layers and a group of its own.
  for (const animate of [comeIn, turn]) {
    const [still, member] = [addLayer(scene, 200, 200), addLayer(scene, 500, 450)];
    selectEntitiesOnly(world, [still, member]);
    const group = groupSelection(world)!;
    animate(group);
    const placeAt = (frame: number) => {
      showFrame(frame);
      const { e, f } = world.components.WorldTransform;
      return [Math.round(e[still]), Math.round(f[still])];
    };
    // The look is noted at frame 60 but the edit is made at frame 0. An edit that made up for the
    // group's new box at the playhead alone would pass at 0 and fail here.
    const before = placeAt(60);
    showFrame(0);
    change(group, member);
    const isFree = parentOf(world, still) !== group;
    // A layer freed from a turning group has lost the 90 degrees that the group had at frame 60,
    // so its place there cannot be the same and is not compared.
    if (!isFree || animate === comeIn) expect(placeAt(60)).toEqual(before);
  }
});

test("a turned group in the corner of a frame grows with it", () => {
  const { LocalTransform, Rotation, UniformScale } = world.components;
  const corner = addLayer(scene, 0);
  selectEntitiesOnly(world, [corner, addLayer(scene, 150, 60)]);
  const group = groupSelection(world)!;
  setComponent(world, group, Rotation, 30);
  setComponent(world, group, UniformScale, 1.5);
  // The counter merely repeats the passes: both times the playhead is at 0, and the second starts
  // from what the first left in the world.
  for (let frame = 0; frame < 2; frame++) showFrame(0);
  const { e, f } = readMatrix(LocalTransform, group);
  // Collected before the scene is resized, so that the content is taken as it was at the old size.
  const content = collectScalableContent(world, scene);
  const writer = createDragWriter(world);
  // The factor 2 is that of the frame, 2000 / 1000. The writer is finished inside the transaction,
  // so its writes belong to the same step.
  world.history.transaction("Scale", () => {
    resizeEntity(world, scene, { width: 2000, height: 2000 });
    applyScaleToContent(world, content, 2, writer);
    writer.finish();
  });
  showFrame(0);
  const after = readMatrix(LocalTransform, group);
  // Measured in the scene's space. Math.round reads its first argument alone, so the index that
  // map passes along does no harm.
  expect([after.e, after.f].map(Math.round)).toEqual([2 * e, 2 * f].map(Math.round));
});

test("a group in which everything is hidden counts nowhere in a turned one around it", () => {
  const { Hidden, Rotation } = world.components;
  const layers = [addLayer(scene, 200, 200), addLayer(scene, 300, 100), addLayer(scene, 50, 400)];
  selectEntitiesOnly(world, layers.slice(1));
  const inner = groupSelection(world)!;
  selectEntitiesOnly(world, [layers[0], inner]);
  const outer = groupSelection(world)!;
  setComponent(world, outer, Rotation, 30);
  showFrame(0);
  // Both members of the inner group are hidden, so it has nothing left to show, though it is
  // itself not hidden.
  for (const eid of layers.slice(1)) attachComponent(world, eid, Hidden);
  showFrame(0);
  const { originX, originY, width, height } = world.components.Computed;
  const box = () => [originX, originY, width, height].map((side) => Math.round(side[outer]));
  const before = box();
  // As when the project is opened anew.
  originX[inner] = originY[inner] = 0;
  showFrame(0);
  expect(box()).toEqual(before);
});

test("arrow keys move layers once, whether their adjustment layer is selected with them or alone", () => {
  const { AdjustmentLayer, WorldTransform } = world.components;
  const [box, other] = [addLayer(scene, 100), addLayer(scene, 300)];
  const adjustment = createEntity(world);
  attachComponent(world, adjustment, AdjustmentLayer);
  appendChild(world, adjustment, scene);
  setAdjustmentTargets(world, adjustment, [box, other]);
  const placesAfter = (...selected: number[]) => {
    selectEntitiesOnly(world, selected);
    performCommand(world, getCommand("nudge"), "shift+arrowright");
    showFrame(0);
    return [box, other].map((eid) => WorldTransform.e[eid]);
  };
  // Shift makes a step of 10. Moved by themselves and once more by their adjustment layer, the
  // boxes would be at 120 and 320 already.
  expect(placesAfter(box, other, adjustment)).toEqual([110, 310]);
  // Goes on from the places above: now the adjustment layer takes the step, and its targets follow
  // from 110 to 120 and from 310 to 320.
  expect(placesAfter(adjustment)).toEqual([120, 320]);
});

test("an adjustment layer changes a layer once that is its target beside the group that it lies in", () => {
  const { AdjustmentLayer, Position, WorldTransform } = world.components;
  const [first, second] = [addLayer(scene, 100, 50), addLayer(scene, 300, 50)];
  selectEntitiesOnly(world, [first, second]);
  const group = groupSelection(world)!;
  const adjustment = createEntity(world);
  attachComponent(world, adjustment, AdjustmentLayer);
  appendChild(world, adjustment, scene);
  setComponent(world, adjustment, Position, { x: 60, y: 0 });
  setAdjustmentTargets(world, adjustment, [second, group]);
  showFrame(0);
  // Both move by 60. The second is reached directly and through its group; changed twice it would
  // be at 420.
  expect([first, second].map((eid) => WorldTransform.e[eid])).toEqual([160, 360]);
});

test("an adjustment layer goes on changing what a new scene is made of", () => {
  const { AdjustmentLayer, AdjustTargets, Position, WorldTransform } = world.components;
  const [first, second] = [addLayer(scene, 100, 50), addLayer(scene, 300, 50)];
  const adjustment = createEntity(world);
  attachComponent(world, adjustment, AdjustmentLayer);
  appendChild(world, adjustment, scene);
  setComponent(world, adjustment, Position, { x: 7, y: 0 });
  setAdjustmentTargets(world, adjustment, [first, second]);
  const makeScene = (...layers: number[]) => {
    selectEntitiesOnly(world, layers);
    performCommand(world, getCommand("create-scene"));
    showFrame(0);
    return parentOf(world, first)!;
  };
  const places = () => [first, second].map((eid) => WorldTransform.e[eid]);
  // One of its targets: it changes the scene in place of that.
  const around = makeScene(first);
  expect(AdjustTargets.eids[adjustment]).toEqual([second, around]);
  expect(places()).toEqual([107, 307]);
  // Brings back both layers as targets, so that the second case starts from where the first did.
  world.history.undo();
  // All of them: it goes along.
  const aroundAll = makeScene(first, second);
  expect(parentOf(world, adjustment)).toBe(aroundAll);
  expect(AdjustTargets.eids[adjustment]).toEqual([first, second]);
  expect(places()).toEqual([107, 307]);
});

test("a copied adjustment layer changes nothing in the scene that it came from", () => {
  const { AdjustmentLayer, AdjustTargets } = world.components;
  const box = addLayer(scene, 100);
  const adjustment = createEntity(world);
  attachComponent(world, adjustment, AdjustmentLayer);
  appendChild(world, adjustment, scene);
  setAdjustmentTargets(world, adjustment, [box]);
  const pasted = (target: number) => {
    selectEntitiesOnly(world, [adjustment]);
    copySelection(world);
    selectEntitiesOnly(world, [target]);
    pasteEntities(world);
    return AdjustTargets.eids[queryEntities(world, [world.components.Selected])[0]];
  };
  // Pasted beside its target, the copy changes that too; pasted into another scene, it has no
  // targets, as the box stayed behind.
  expect([pasted(scene), pasted(addScene(2000, 500))]).toEqual([[box], []]);
  // A copy of what it changes looks like that.
  selectEntitiesOnly(world, [box]);
  duplicateSelection(world);
  const [copy] = queryEntities(world, [world.components.Selected]);
  // The original adjustment layer takes on the duplicate, after the box that it already had.
  expect(AdjustTargets.eids[adjustment]).toEqual([box, copy]);
});

import "@canvas/run/parts";
import { groupSelection, splitAtPlayhead, trimToSpan } from "@document/clips";
import { addAdjustmentLayer } from "@document/clips/adjustment-layer";
import { askForFontsAgain } from "@document/fonts/document-fonts";
import { keepTurnedGroups, readMatrix, settleSubtree } from "@document/transforms";
import {
  deleteKeyframes,
  findKeyframeTrack,
  keyframesOf,
  replaceTrackKeyframes,
} from "@document/world/animation";
import {
  appendChild,
  attachComponent,
  createEntity,
  type EditorWorld,
  GeometryKind,
  isLive,
  moveToParent,
  PaintKind,
  queryEntities,
  selectEntitiesOnly,
  setComponent,
  stackingOrderOf,
} from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { resizeEntity } from "@document/world/geometry";
import { beforeEach, describe, expect, test } from "vitest";
import { deleteLayers } from ".";

let world: EditorWorld;
let scene: number;

function layer(parent: number | null = scene, x = 0, size = 100): number {
  const eid = createEntity(world);
  setComponent(world, eid, world.components.Geometry, GeometryKind.RECT);
  setComponent(world, eid, world.components.Position, { x, y: 0 });
  if (parent !== null) appendChild(world, eid, parent);
  resizeEntity(world, eid, { width: size, height: size });
  return eid;
}

function groupOf(members: number[], asSequence = false): number {
  selectEntitiesOnly(world, members);
  return groupSelection(world, asSequence)!;
}

beforeEach(() => {
  world = createTestWorld();
  scene = layer(null, 0, 1000);
  attachComponent(world, scene, world.components.Scene);
  world.selection.scene = scene;
});

describe("groups and sequences that are left empty", () => {
  test("go with the step that took the last layer out, whatever that was", () => {
    const [first, second] = [layer(), layer()];
    const group = groupOf([groupOf([first], true)]);
    const other = groupOf([second]);
    const before = world.history.undoCount;
    moveToParent(world, first, scene);
    deleteLayers(world, [second]);
    expect([group, other].map((eid) => isLive(world, eid))).toEqual([false, false]);
    expect(world.history.undoCount).toBe(before + 3);
    for (let step = 0; step < 3; step++) world.history.undo();
    expect(stackingOrderOf(world, scene)).toEqual([group, other]);
  });

  test("stay when something comes back before the step ends, and when a program made them", () => {
    const member = layer();
    const group = groupOf([member]);
    world.history.transaction("Drag", () => {
      moveToParent(world, member, scene);
      moveToParent(world, member, group);
    });
    expect(isLive(world, group)).toBe(true);
    setComponent(world, group, world.components.MountPath, { mountId: "a", path: "0" } as never);
    deleteLayers(world, [member]);
    expect(isLive(world, group)).toBe(true);
  });
});

test.each([true, false])(
  "a scene stays as long as it was when it is left empty, in a sequence: %s",
  (isInSequence) => {
    const { Computed, Scene, Trim } = world.components;
    const [intro, film] = [layer(), layer()];
    attachComponent(world, intro, Scene);
    const title = layer(intro);
    setComponent(world, title, Trim, { start: 10, end: 40 });
    setComponent(world, film, Trim, { start: 40, end: 90 });
    if (isInSequence) groupOf([intro, film], true);
    const spans = () => [intro, film].map((eid) => [Computed.start[eid], Computed.end[eid]]);
    const before = spans();
    deleteLayers(world, [title]);
    expect(spans()).toEqual(before);
    world.history.undo();
    expect(spans()).toEqual(before);
    setComponent(world, title, Trim, { end: 30 });
    expect(Computed.end[intro]).toBe(before[0]![1]! - 10);
  },
);

test("a turned group stays where it is when a member is hidden", () => {
  const { Hidden, LocalTransform, Rotation } = world.components;
  const members = [layer(), layer(scene, 400, 50)];
  const group = groupOf(members);
  setComponent(world, group, Rotation, 40);
  settleSubtree(world, group);
  keepTurnedGroups(world);
  const before = readMatrix(LocalTransform, group);
  attachComponent(world, members[1]!, Hidden);
  settleSubtree(world, group);
  const after = readMatrix(LocalTransform, group);
  for (const part of ["a", "b", "e", "f"] as const) expect(after[part]).toBeCloseTo(before[part], 1);
});

test("a turned group gets no other place by a font that comes while something else is dragged", () => {
  const { Computed, Position, Rotation } = world.components;
  const [text, other] = [layer(), layer()];
  const group = groupOf([text, layer(scene, 400, 50)]);
  setComponent(world, group, Rotation, 40);
  keepTurnedGroups(world);
  const place = () => [Position.x[group], Position.y[group]];
  const before = place();
  world.history.startTransaction("Move");
  setComponent(world, other, Position, { x: 5 });
  askForFontsAgain();
  // Its words are wider now.
  Computed.width[text] = 700;
  keepTurnedGroups(world);
  expect(place()).toEqual(before);
});

describe("the last keyframe", () => {
  test.each<[string, [number, number], number]>([
    ["position.x", [0, 300], 150],
    ["rotation", [0, 90], 45],
    ["opacity", [1, 0], 0.5],
    ["color", [0x000000, 0x0000fe], 0x00007f],
  ])("of %s leaves what is shown", (channel, [from, to], shown) => {
    const { Appearance, Color, Computed, Paint, Position, Rotation } = world.components;
    const eid = layer();
    const fill = createEntity(world);
    setComponent(world, fill, Paint, PaintKind.SOLID);
    setComponent(world, fill, Color, 0xffffff);
    appendChild(world, fill, eid);
    const holder = channel === "color" ? fill : eid;
    replaceTrackKeyframes(world, holder, channel, [
      { time: 0, value: from },
      { time: 30, value: to },
    ]);
    Computed.localTime[eid] = 15;
    const track = findKeyframeTrack(world, holder, channel)!;
    world.history.transaction("Delete", () => deleteKeyframes(world, keyframesOf(world, track)));
    const values = {
      "position.x": Position.x[eid],
      rotation: Rotation[eid],
      opacity: Appearance.opacity[eid],
      color: Color[fill],
    };
    expect(values[channel as keyof typeof values]).toBe(shown);
    expect(findKeyframeTrack(world, holder, channel)).toBeNull();
    world.history.undo();
    expect(keyframesOf(world, track)).toHaveLength(2);
  });
});

describe("cutting", () => {
  test("leaves what lies over other clips beside its other half, to the end of the scene", () => {
    const { AdjustmentLayer, Computed } = world.components;
    selectEntitiesOnly(world, [layer()]);
    addAdjustmentLayer(world);
    Computed.localTime[scene] = 50;
    splitAtPlayhead(world);
    const spans = queryEntities(world, [AdjustmentLayer]).map((eid) => [
      Computed.start[eid],
      Computed.end[eid],
    ]);
    expect(spans).toEqual([
      [0, 50],
      [50, 150],
    ]);
  });

  test("keeps a layer within a span, and says when nothing of it is left", () => {
    const { Computed } = world.components;
    const eid = layer();
    expect(trimToSpan(world, eid, 20, 90)).toBe(true);
    expect([Computed.start[eid], Computed.end[eid]]).toEqual([20, 90]);
    expect(trimToSpan(world, eid, 90, 120)).toBe(false);
  });
});

import "@canvas/run/parts";
import { replaceTrackKeyframes } from "@document/world/animation";
import {
  AnimationPhase,
  AnimationType,
  appendChild,
  attachComponent,
  type Component,
  type ComponentData,
  createEntity,
  type EditorWorld,
  GeometryKind,
  setComponent,
  TextMotion,
} from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { lendSlots } from "@ground/basics";
import { expect, onTestFinished, test } from "vitest";
import { drawPasses } from "../draw";
import { applyLayerTextAnimator, clearLayerTilts, evaluateEntityMotion, getLayerTilt } from ".";

function layer(world: EditorWorld, kind: GeometryKind = GeometryKind.RECT): number {
  const eid = createEntity(world);
  setComponent(world, eid, world.components.Geometry, kind);
  return eid;
}

function child<C extends Component>(
  world: EditorWorld,
  parent: number,
  component: C,
  data: ComponentData<C>,
): number {
  const eid = createEntity(world);
  setComponent(world, eid, component, data);
  appendChild(world, eid, parent);
  return eid;
}

/** What the layer shows at some of its frames. */
function shown(world: EditorWorld, eid: number, field: "opacity" | "volume" | "offsetX", frames: number[]) {
  const { Computed } = world.components;
  return frames.map((frame) => {
    Computed.localTime[eid] = frame;
    evaluateEntityMotion(world, eid);
    return Math.round(Computed[field][eid] * 1000) / 1000;
  });
}

test("an entrance waits in its first state, an exit stays in its last", () => {
  const world = createTestWorld();
  const { Animation, Trim, Appearance } = world.components;
  const eid = layer(world);
  setComponent(world, eid, Appearance, { opacity: 0.5 });
  child(world, eid, Animation, {
    type: AnimationType.FADE,
    phase: AnimationPhase.IN,
    duration: 30,
    delay: 10,
  });
  expect(shown(world, eid, "opacity", [0, 10, 39, 40])).toEqual([0, 0, 1, 0.5]);

  setComponent(world, eid, Trim, { start: 20, end: 100 });
  child(world, eid, Animation, {
    type: AnimationType.FADE,
    phase: AnimationPhase.OUT,
    duration: 20,
    delay: 0,
  });
  expect(shown(world, eid, "opacity", [30, 79, 80, 100, 110])).toEqual([0, 0.5, 1, 0, 0]);
});

test("a layer outside its time stands in its group where its keyframes put it", () => {
  const world = createTestWorld();
  const { Computed, Group, Position } = world.components;
  const group = createEntity(world);
  attachComponent(world, group, Group);
  const eid = layer(world);
  setComponent(world, eid, Position, { x: 0, y: 0 });
  appendChild(world, eid, group);
  replaceTrackKeyframes(world, eid, "position.x", [
    { time: 0, value: 10 },
    { time: 10, value: 90 },
  ]);
  const placeAt = (frame: number) => {
    Computed.localTime[eid] = frame;
    Computed.visibility[eid] = frame < 0 ? 0 : 1;
    evaluateEntityMotion(world, eid);
    return Computed.positionX[eid];
  };
  expect([10, -5].map(placeAt)).toEqual([90, 10]);
});

test("sound fades by its gain, whatever its volume in decibels", () => {
  const world = createTestWorld();
  const { Animation, Volume } = world.components;
  const eid = layer(world);
  setComponent(world, eid, Volume, -6);
  child(world, eid, Animation, {
    type: AnimationType.GAIN,
    phase: AnimationPhase.IN,
    duration: 10,
    delay: 0,
  });
  const [silent, half, full] = shown(world, eid, "volume", [0, 5, 10]);
  expect([silent, full]).toEqual([-Infinity, -6]);
  expect(half).toBeLessThan(-6);
  expect(half).toBeGreaterThan(-20);
});

test("keyframes move layers and what belongs to them", () => {
  const world = createTestWorld();
  const { Computed, Paint, Scale } = world.components;
  const eid = layer(world);
  const fill = child(world, eid, Paint, 0);
  setComponent(world, eid, Scale, { x: 1, y: 3 });
  replaceTrackKeyframes(world, eid, "offset.x", [
    { time: 0, value: 0 },
    { time: 10, value: 100, easing: "steps(1)" },
    { time: 20, value: 200 },
  ]);
  replaceTrackKeyframes(world, fill, "color", [
    { time: 0, value: 0x000000 },
    { time: 10, value: 0x204060 },
  ]);
  expect(shown(world, eid, "offsetX", [-5, 5, 15, 20, 99])).toEqual([0, 50, 100, 200, 200]);
  shown(world, eid, "offsetX", [5]);
  expect(Computed.color[fill]).toBe(0x102030);
  expect([Computed.scaleX[eid], Computed.scaleY[eid]]).toEqual([1, 3]);
  replaceTrackKeyframes(world, eid, "scale", [{ time: 0, value: 2 }]);
  shown(world, eid, "offsetX", [5]);
  expect([Computed.scaleX[eid], Computed.scaleY[eid]]).toEqual([2, 2]);
});

test("without its keyframes a layer has its own size again", () => {
  const world = createTestWorld();
  const { Computed, Size } = world.components;
  const eid = layer(world);
  setComponent(world, eid, Size, { width: 100, height: 80 });
  replaceTrackKeyframes(world, eid, "width", [{ time: 0, value: 50 }]);
  shown(world, eid, "opacity", [0]);
  expect(Computed.width[eid]).toBe(50);
  replaceTrackKeyframes(world, eid, "width", []);
  expect(Computed.width[eid]).toBe(100);
});

test("an animator moves a shape as a whole, and leaves texts to their letters", () => {
  const world = createTestWorld();
  const { Computed, TextAnimator, PathTrim } = world.components;
  const play = (kind: GeometryKind, animator: object) => {
    const eid = layer(world, kind);
    if (kind === GeometryKind.PATH) setComponent(world, eid, PathTrim, { start: 0.2, end: 1 });
    const eye = child(world, eid, TextAnimator, animator);
    replaceTrackKeyframes(world, eye, "textAnimator.progress", [{ time: 0, value: 0.5 }]);
    for (let frame = 0; frame < 3; frame++) {
      clearLayerTilts(world);
      evaluateEntityMotion(world, eid);
      applyLayerTextAnimator(world, eye);
    }
    return eid;
  };
  const slid = play(GeometryKind.RECT, { motion: TextMotion.SLIDE_UP, amount: 40 });
  expect([Computed.offsetY[slid], Computed.opacity[slid]]).toEqual([20, 0.5]);
  const text = play(GeometryKind.TEXT, { motion: TextMotion.SLIDE_UP, amount: 40 });
  expect([Computed.offsetY[text], Computed.opacity[text]]).toEqual([0, 1]);
  expect(Computed.trimEnd[play(GeometryKind.PATH, { motion: TextMotion.DRAW })]).toBeCloseTo(0.6);
  expect(Computed.trimEnd[play(GeometryKind.RECT, { motion: TextMotion.DRAW })]).toBeCloseTo(0.5);

  const tilt = { motion: TextMotion.MOVE, channels: { rotationX: 90, perspective: 80 } };
  const flat = play(GeometryKind.RECT, tilt);
  expect(getLayerTilt(world, flat)).toEqual({ rotateX: 45, rotateY: 0, perspective: 80 });
  expect(Computed.scaleY[flat]).toBeCloseTo(Math.SQRT1_2);
  onTestFinished(lendSlots(drawPasses, { layer3d: { appliesTo: () => false, draw: () => false } }));
  expect(Computed.scaleY[play(GeometryKind.RECT, tilt)]).toBe(1);
});

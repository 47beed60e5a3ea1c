/*
 * Checks that copied keyframes arrive on the right holder, at the right time and with their
 * contents. The tests build small trees of layers, paints, effects and animations, select
 * keyframes, copy them, move the selection and the playhead, and paste. The clipboard outlives a
 * change of selection and even of world, so each test copies before it relies on what a paste
 * brings. Several tests also compare undo counts, to show that a paste without effect leaves no
 * step.
 */
import "@canvas/run/parts";
import { deleteSelection } from "@document/commands";
import { setKeyframe, toggleKeyframeAtPlayhead, toggleTextKeyframe } from "@document/keyframes";
import {
  evaluateChannelKeyframes,
  findKeyframeTrack,
  keyframesOf,
  replaceTrackKeyframes,
} from "@document/world/animation";
import {
  appendChild,
  attachComponent,
  createEntity,
  deleteEntity,
  detachEverywhere,
  type EditorWorld,
  EffectType,
  entitySubtree,
  GeometryKind,
  hasComponent,
  noneOf,
  PaintKind,
  queryEntities,
  setComponent,
} from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { instantiateEntityRows, serializeEntityRow } from "@document/world/rows";
import { beforeEach, expect, test } from "vitest";
import { copyKeyframes, pasteKeyframes } from "./keyframe-clipboard";

/**
 * Assigned anew before each test; the helpers read this variable when called, so they follow when
 * a test puts another world in its place.
 */
let world: EditorWorld;
beforeEach(() => {
  world = createTestWorld();
});

function layer(kind: GeometryKind = GeometryKind.RECT): number {
  const eid = createEntity(world);
  setComponent(world, eid, world.components.Geometry, kind);
  return eid;
}

/**
 * Creates a child and lets `set` give it its components before it is attached to the parent.
 */
function inside<T extends number>(parent: T, set: (eid: number) => void): number {
  const eid = createEntity(world);
  set(eid);
  appendChild(world, eid, parent);
  return eid;
}

/**
 * A channel without a track gives an empty list, so a missing track and an empty one look the same
 * to the tests.
 */
const keysOf = (eid: number, channel: string): number[] => {
  const track = findKeyframeTrack(world, eid, channel);
  return track === null ? [] : keyframesOf(world, track);
};
const timesOf = (eid: number, channel: string) =>
  keysOf(eid, channel).map((keyframe) => world.components.Keyframe.time[keyframe]);

/**
 * Replaces the whole selection, including keyframes that an earlier paste left selected.
 */
function select(...eids: number[]): void {
  detachEverywhere(world, world.components.Selected, false);
  for (const eid of eids) attachComponent(world, eid, world.components.Selected, false);
}

test("copied keyframes land at the playhead in place of those that stand there", () => {
  const { Computed, Keyframe, Paint, Selected } = world.components;
  const [from, to] = [layer(), layer()];
  // The source has two fills and the target one. The colour copied from the second fill is
  // expected on the target's single fill, although that has another position.
  const fills = [from, from, to].map((parent) =>
    inside(parent, (eid) => setComponent(world, eid, Paint, PaintKind.SOLID)),
  );
  replaceTrackKeyframes(world, from, "position.x", [
    { time: 30, value: 1, easing: "spring(0.5,628)" },
    { time: 45, value: 2 },
  ]);
  replaceTrackKeyframes(world, fills[1], "color", [{ time: 30, value: 0xff0000 }]);
  replaceTrackKeyframes(world, to, "position.x", [
    { time: 100.4, value: 7 },
    { time: 100.6, value: 8 },
  ]);
  select(...keysOf(from, "position.x"), ...keysOf(fills[1], "color"));
  expect(copyKeyframes(world)).toBe(true);

  select(to);
  Computed.localTime[to] = 100;
  expect(pasteKeyframes(world)).toBe(true);
  // The copied times 30 and 45 become 100 and 115. The old key at 100.4 falls on the playhead's
  // frame and gives way, while the one at 100.6 is nearer to 101 and stays.
  expect(timesOf(to, "position.x")).toEqual([100, 100.6, 115]);
  expect(timesOf(fills[2], "color")).toEqual([100]);
  const [first, kept] = keysOf(to, "position.x");
  expect([Keyframe.value[first], Keyframe.easing[first]]).toEqual([1, "spring(0.5,628)"]);
  expect([first, kept].map((key) => hasComponent(world, key, Selected))).toEqual([true, false]);
  // One undo takes back the new keys on both holders and returns the replaced one.
  world.history.undo();
  expect(timesOf(to, "position.x")).toEqual([100.4, 100.6]);
});

test("the keyframes of an effect land on one of its kind, wherever that stands", () => {
  const { Effect, Shader } = world.components;
  const addEffect = (parent: number, key: string) =>
    inside(parent, (eid) => {
      setComponent(world, eid, Effect, { type: EffectType.SHADER, value: 0 });
      setComponent(world, eid, Shader, { code: `paper:${key}`, uniforms: {} });
    });
  const [from, to, other] = [layer(), layer(), layer()];
  const glow = addEffect(from, "glow");
  // The vignette stands first here, so matching by position instead of by shader key would pick
  // the wrong effect.
  const [vignette, wanted] = [addEffect(to, "vignette"), addEffect(to, "glow")];
  addEffect(other, "vignette");
  const channel = "velk:shader.glow.amount";
  replaceTrackKeyframes(world, glow, channel, [{ time: 0, value: 1 }]);
  select(...keysOf(glow, channel));
  copyKeyframes(world);
  for (const target of [to, other]) {
    select(target);
    pasteKeyframes(world);
  }
  expect([vignette, wanted].map((effect) => timesOf(effect, channel))).toEqual([[], [0]]);
  // The two are the layer and its vignette: no glow effect and no track were added for keyframes
  // that have no place here.
  expect(entitySubtree(world, other)).toHaveLength(2);
});

test("keyframes of a path keep their path, and an animation takes only progress", () => {
  const { Computed, Keyframe, TextAnimator, VectorPath } = world.components;
  const path = layer(GeometryKind.PATH);
  setComponent(world, path, VectorPath, { paths: [{ d: "M0 0 L10 0" }], w: 10, h: 1 });
  toggleKeyframeAtPlayhead(world, path);
  const animator = inside(path, (eid) => setComponent(world, eid, TextAnimator, {}));
  setKeyframe(world, animator, "textAnimator.progress", { time: 0, value: 0 });
  select(...keysOf(path, "path"));
  copyKeyframes(world);
  // Moved after copying, so the copy lands at 20 beside the original at 0.
  Computed.localTime[path] = 20;
  pasteKeyframes(world);
  expect(timesOf(path, "path")).toEqual([0, 20]);
  expect(keysOf(path, "path").every((key) => Keyframe.path[key])).toBe(true);

  // The clipboard still holds the path keyframe. An animation takes nothing but progress, so its
  // single key at 0 remains as it was.
  select(...keysOf(animator, "textAnimator.progress"));
  pasteKeyframes(world);
  expect(timesOf(animator, "textAnimator.progress")).toEqual([0]);
  // Pasted over its only keyframe, an animation stays.
  select(...keysOf(animator, "textAnimator.progress"));
  // The pasted key is added before the old one at the same time is deleted. In the other order the
  // track would be empty for a moment and the animation would go with its last keyframe.
  copyKeyframes(world);
  Computed.localTime[path] = 0;
  pasteKeyframes(world);
  expect(hasComponent(world, animator, world.components.Deleted)).toBe(false);
  expect(timesOf(animator, "textAnimator.progress")).toEqual([0]);

  // Cut, they have nothing left to go back to.
  for (const key of keysOf(animator, "textAnimator.progress")) deleteEntity(world, key);
  // Counted after the deletions, so that any difference below could come from the paste alone.
  const steps = world.history.undoCount;
  pasteKeyframes(world);
  expect(world.history.undoCount).toBe(steps);
});

test("keyframes of a colour stop land on the same stop of another gradient", () => {
  const { ColorStop, Computed, Paint } = world.components;
  const layers = [layer(), layer()];
  const [from, to] = layers.map((parent) => {
    const fill = inside(parent, (eid) => setComponent(world, eid, Paint, PaintKind.LINEAR_GRADIENT));
    return [0, 0.5, 1].map((offset) =>
      inside(fill, (eid) => setComponent(world, eid, ColorStop, { offset })),
    );
  });
  // Just the middle stop, at offset 0.5, is animated. Its key at 5 should arrive at 20 on the
  // middle stop of the other gradient, with nothing on its neighbours or on the layer.
  replaceTrackKeyframes(world, from[1], "stop.color", [{ time: 5, value: 0xff0000 }]);
  select(...keysOf(from[1], "stop.color"));
  copyKeyframes(world);
  select(layers[1]);
  Computed.localTime[layers[1]] = 20;
  pasteKeyframes(world);
  expect(to.map((stop) => timesOf(stop, "stop.color"))).toEqual([[], [20], []]);
  expect(timesOf(layers[1], "stop.color")).toEqual([]);
});

test("a motion that was stored, and one that was pasted, is the same motion", () => {
  const { Computed } = world.components;
  const eid = layer();
  const easings = ["", "cubicBezier(0.3,1.4,1,-0.2)", "spring(0.5,628)", "steps(3,true)", "steps(1)", ""];
  // Keys stand at fractional times, 0, 7.25, 14.5 and so on up to 36.25, with a different kind of
  // easing between them. Rounding a time on the way would shift the curve and fail the exact
  // comparison.
  const keys = easings.map((easing, at) => ({ time: at * 7.25, value: (at * 37.123) % 11, easing }));
  replaceTrackKeyframes(world, eid, "rotation", keys);
  // Samples every 0.04 frames up to 39.96, which also covers the stretch after the last key.
  const motionOf = (animated: number) =>
    Array.from({ length: 1000 }, (_, at) =>
      evaluateChannelKeyframes(world, keysOf(animated, "rotation"), at * 0.04, "rotation"),
    );

  // The trip through JSON drops whatever a plain text form can't hold, so the motion has to
  // survive on serialized values alone.
  const rows = entitySubtree(world, eid).map((member) => serializeEntityRow(world, member));
  const read = instantiateEntityRows(world, JSON.parse(JSON.stringify(rows))).get(eid)!;
  expect(motionOf(read)).toEqual(motionOf(eid));

  const pasted = layer();
  select(...keysOf(eid, "rotation"));
  copyKeyframes(world);
  select(pasted);
  // The first key was copied from 0, so pasting at 0 leaves all times as they were and the two
  // motions can be compared sample by sample.
  Computed.localTime[pasted] = 0;
  pasteKeyframes(world);
  expect(motionOf(pasted)).toEqual(motionOf(eid));
});

test("a text and a whole animation that were cut come back with their keyframes", () => {
  const { Chars, Computed, Keyframe, TextAnimator } = world.components;
  const text = layer(GeometryKind.TEXT);
  setComponent(world, text, Chars, "One");
  toggleTextKeyframe(world, text);
  Computed.localTime[text] = 10;
  toggleTextKeyframe(world, text);
  setComponent(world, keysOf(text, "chars")[1]!, Chars, "Two");
  // The amount of 7 is a mark: it shows at the end that the animation came back with its own
  // settings and not as a fresh one.
  const animator = inside(text, (eid) => setComponent(world, eid, TextAnimator, { amount: 7 }));
  for (const [time, value] of [
    [0, 0],
    [20, 1],
  ] as const)
    setKeyframe(world, animator, "textAnimator.progress", { time, value });

  // The text's first key, "One" at 0, is left out and so must outlive the cut. The earliest copied
  // key is the progress at 0, from which the others are measured.
  select(text, keysOf(text, "chars")[1]!, ...keysOf(animator, "textAnimator.progress"));
  copyKeyframes(world);
  deleteSelection(world);
  expect(hasComponent(world, animator, world.components.Deleted)).toBe(true);
  Computed.localTime[text] = 30;
  pasteKeyframes(world);
  // "Two" stood 10 frames after the earliest copied key, so with the playhead at 30 it lands at
  // 40.
  expect(keysOf(text, "chars").map((key) => [Keyframe.time[key], Chars[key]])).toEqual([
    [0, "One"],
    [40, "Two"],
  ]);
  // The old animation is deleted, so the query finds the newly made one, with its progress moved
  // from 0 and 20 to 30 and 50.
  const [again] = queryEntities(world, [TextAnimator, noneOf(world.components.Deleted)]);
  expect([TextAnimator.amount[again!], timesOf(again!, "textAnimator.progress")]).toEqual([7, [30, 50]]);
});

test("what a layer doesn't have gets no keyframes", () => {
  const [text, box] = [layer(GeometryKind.TEXT), layer()];
  setComponent(world, text, world.components.TextStyle, { fontSize: 20 });
  replaceTrackKeyframes(world, text, "textStyle.fontSize", [{ time: 0, value: 30 }]);
  select(...keysOf(text, "textStyle.fontSize"));
  copyKeyframes(world);
  select(box);
  const steps = world.history.undoCount;
  pasteKeyframes(world);
  // A rectangle has no font size to animate: it gets no track, and the attempt adds nothing to the
  // history.
  expect([keysOf(box, "textStyle.fontSize"), world.history.undoCount]).toEqual([[], steps]);
});

test("keyframes of two layers that meet on one take turns, and last as long there as they did", () => {
  const { Computed, Keyframe, PlaybackRate } = world.components;
  const [a, b, slow] = [layer(), layer(), layer()];
  setComponent(world, slow, PlaybackRate, 0.5);
  // Each value is the number of its own layer, which tells afterwards whose keyframe won.
  for (const eid of [a, b])
    replaceTrackKeyframes(world, eid, "position.x", [
      { time: 10, value: eid },
      { time: 40, value: eid },
    ]);
  select(...keysOf(a, "position.x"), ...keysOf(b, "position.x"));
  copyKeyframes(world);
  select(slow);
  Computed.localTime[slow] = 0;
  pasteKeyframes(world);
  // Half the speed means half the layer frames for the same duration, so the distance of 30
  // becomes 15. Both layers' keys meet at 0 and 15, where the ones pasted later, those of `b`,
  // replace those of `a`.
  expect(keysOf(slow, "position.x").map((key) => [Keyframe.time[key], Keyframe.value[key]])).toEqual([
    [0, b],
    [15, b],
  ]);
});

test("an animation's keyframes bring it along into another project, where another one has its number", () => {
  const animate = (name: string) => {
    const eid = layer();
    const animation = inside(eid, (at) => setComponent(world, at, world.components.TextAnimator, {}));
    setComponent(world, animation, world.components.Name, name);
    setKeyframe(world, animation, "textAnimator.progress", { time: 0, value: 0 });
    return { eid, animation };
  };
  const { animation } = animate("Fade");
  select(...keysOf(animation, "textAnimator.progress"));
  copyKeyframes(world);
  world = createTestWorld("another");
  const { eid, animation: twin } = animate("Dissolve");
  // The case depends on this: both animations have the same number, so the number alone would take
  // "Dissolve" for the copied "Fade".
  expect(twin).toBe(animation);
  select(eid);
  pasteKeyframes(world);
  const { Deleted, Name, TextAnimator } = world.components;
  expect(queryEntities(world, [TextAnimator, noneOf(Deleted)]).map((at) => Name[at])).toEqual([
    "Dissolve",
    "Fade",
  ]);
});

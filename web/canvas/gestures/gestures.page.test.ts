/*
 * Drives a small canvas with simulated pointer, wheel and key events and checks what they leave
 * behind: positions, sizes, parents, the selection and the undo steps. Each test builds layers at
 * known places, runs a frame so that what is computed from the components can catch up, then drags
 * or clicks at coordinates worked out from those places. All tests go through one fixture that is
 * replaced before each of them, and the small helpers read from it. The order of events and frames
 * matters throughout, since hit regions, bounds and visibility are read as the last frame left
 * them.
 */
import { addBox, type CanvasTest, createCanvasTest } from "@canvas/testing";
import { findTextLayerAt } from "@canvas/tools";
import { entityScreenTransform } from "@document/camera";
import { groupSelection } from "@document/clips";
import { deleteSelection, getCommand, performCommand } from "@document/commands";
import { setKeyframe } from "@document/keyframes";
import { addTextAnimation, findTextPreset } from "@document/text-animator";
import { boundsAtRest, matrixAtRest, transformOrigin } from "@document/transforms";
import { findKeyframeTrack, keyframesOf } from "@document/world/animation";
import {
  appendChild,
  attachComponent,
  createEntity,
  detachComponent,
  EditorTool,
  EffectType,
  hasComponent,
  PaintKind,
  queryEntities,
  refreshInteractive,
  selectEntitiesOnly,
  setComponent,
  stackingOrderOf,
} from "@document/world/core";
import { applyAffine, type Quad, resizeEntity, rotationAffine } from "@document/world/geometry";
import { setAdjustmentTargets } from "@picture/effects";
import { addText } from "@picture/text/testing";
import { afterEach, beforeEach, expect, test } from "vitest";
import { enterGroup } from ".";

/**
 * Replaced before each test, so the helpers below look it up whenever they are called. A world or
 * a component store kept outside a test would belong to a fixture that has been disposed of.
 */
let test_: CanvasTest;
beforeEach(async () => {
  test_ = await createCanvasTest();
});
afterEach(() => test_.dispose());

/**
 * Reads the stored component, which is relative to the parent: a layer at 50, 50 in a scene at 0,
 * 50 gives 50, 50, though it shows at 50, 100. Tests that care about the place on screen read
 * WorldBounds or WorldTransform instead.
 */
const positionOf = (eid: number) => {
  const { x, y } = test_.world.components.Position;
  return [x[eid], y[eid]];
};
const sizeOf = (eid: number) => {
  const { width, height } = test_.world.components.Size;
  return [width[eid], height[eid]];
};
const selection = () => queryEntities(test_.world, [test_.world.components.Selected]);
const steps = () => test_.world.history.undoLabels;

/**
 * Adds to the selection and doesn't clear it; selectEntitiesOnly is the one that replaces. It
 * leaves no undo step, so a test may expect an empty history afterwards, and it ends with a frame
 * so that the handles of the selection can be taken hold of at once.
 */
function select(...layers: number[]) {
  for (const eid of layers) attachComponent(test_.world, eid, test_.world.components.Selected, false);
  test_.frame();
}

// The first drag covers 3 and 2 pixels, about 3.6 in all, and has to count as a press that held
// still: no move and no step. The second moves by 30 and 12, so 100, 100 becomes 130, 112.
test("dragging a layer is one step; less than a few pixels is none", () => {
  const { world, drag, frame } = test_;
  const eid = addBox(world, [100, 100, 200, 100]);
  frame();
  drag([150, 150], [153, 152]);
  expect(positionOf(eid)).toEqual([100, 100]);
  expect(steps()).toEqual([]);
  drag([150, 150], [180, 162]);
  expect(positionOf(eid)).toEqual([130, 112]);
  expect(steps()).toEqual(["Transform"]);
  expect(selection()).toEqual([eid]);
  world.history.undo();
  expect(positionOf(eid)).toEqual([100, 100]);
  world.history.redo();
  expect(positionOf(eid)).toEqual([130, 112]);
});

// The box is shown away from its own Position, because the adjustment layer shifts and perhaps
// turns it. A drag therefore has to be converted back through that change: written to Position as
// it is, a pointer move of 40, 20 would go the wrong way at 90 degrees.
test.each([0, 90])(
  "a layer that an adjustment layer moves, turned by %d degrees, follows the pointer",
  (turn) => {
    const { world, drag, frame } = test_;
    const { AdjustmentLayer, Position, Rotation, Scene, WorldBounds } = world.components;
    const scene = addBox(world, [0, 0, 800, 600]);
    attachComponent(world, scene, Scene);
    const box = addBox(world, [100, 100, 100, 100], { parent: scene });
    const adjustment = createEntity(world);
    attachComponent(world, adjustment, AdjustmentLayer);
    appendChild(world, adjustment, scene);
    resizeEntity(world, adjustment, { width: 800, height: 600 });
    setComponent(world, adjustment, Position, { x: 60, y: 0 });
    setComponent(world, adjustment, Rotation, turn);
    setAdjustmentTargets(world, adjustment, [box]);
    frame();
    // Measured on the canvas and rounded, as the turned case brings in fractions. The drags start
    // from this place, since the stored position of 100, 100 doesn't tell where the box is seen.
    const place = () => [WorldBounds.minX[box], WorldBounds.minY[box]].map(Math.round);
    const [x, y] = place();
    select(box);
    drag([x + 50, y + 50], [x + 90, y + 70], { metaKey: true });
    expect(place()).toEqual([x + 40, y + 20]);
    // After the move the box covers x + 40 to x + 140, so this takes hold of the edge that is on
    // the right as seen. Pulled by 20 it must end at x + 160 while the left one stays, whichever
    // side of the unturned box that edge is.
    drag([x + 140, y + 100], [x + 160, y + 100]);
    expect([WorldBounds.minX[box], WorldBounds.maxX[box]].map(Math.round)).toEqual([x + 40, x + 160]);
  },
);

// The corner goes from 400, 300 to 700, 500 while 100, 100 stays, which doubles everything. The
// box shows at 60 to 160 within the scene, so it ends at 100 + 2 × 60 = 220 and 100 + 2 × 160 =
// 420. That only comes out if the shift of the adjustment layer doubles too.
test.each(["scene", "group"])(
  "with the Scale tool a %s grows with what its adjustment layer does",
  (kind) => {
    const { world, drag, frame } = test_;
    const { AdjustmentLayer, Effect, Group, Position, WorldBounds } = world.components;
    const scene = addBox(world, [100, 100, 300, 200], { scene: true });
    const box = addBox(world, [0, 0, 100, 100], { parent: scene });
    const other = addBox(world, [200, 100, 100, 100], { parent: scene });
    selectEntitiesOnly(world, [box, other]);
    // The two boxes together span 0, 0 to 300, 200, exactly the area of the scene, so the group
    // has its corner at the same place and one drag serves both cases.
    const holder = kind === "scene" ? scene : groupSelection(world)!;
    const adjustment = createEntity(world);
    attachComponent(world, adjustment, AdjustmentLayer);
    appendChild(world, adjustment, holder);
    resizeEntity(world, adjustment, { width: 300, height: 200 });
    setComponent(world, adjustment, Position, { x: 60, y: 0 });
    setAdjustmentTargets(world, adjustment, [box]);
    const blur = createEntity(world);
    setComponent(world, blur, Effect, { type: EffectType.LAYER_BLUR, value: 4 });
    appendChild(world, blur, adjustment);
    selectEntitiesOnly(world, [holder]);
    world.selection.tool = EditorTool.SCALE;
    frame();
    drag([400, 300], [700, 500]);
    frame();
    expect([hasComponent(world, holder, Group), WorldBounds.minX[box], WorldBounds.maxX[box]]).toEqual([
      kind === "group",
      220,
      420,
    ]);
    // The adjustment layer's own offset goes from 60 to 120, and the blur that hangs below it from
    // 4 to 8: the scaling has to reach children of children.
    expect([Position.x[adjustment], Effect.value[blur]]).toEqual([120, 8]);
  },
);

// Outside the scene the adjustment layer no longer acts on the box, so its shift and quarter turn
// drop away at the moment the parent changes. The box must not jump by them: its middle has to be
// where the pointer let go, at 550, 300.
test("a layer that an adjustment layer moves is taken out of its reach under the pointer", () => {
  const { world, drag, frame } = test_;
  const { AdjustmentLayer, Position, Rotation, WorldBounds } = world.components;
  const scene = addBox(world, [0, 0, 400, 400], { scene: true, fill: 0xffffff });
  const box = addBox(world, [100, 100, 40, 40], { parent: scene });
  const adjustment = createEntity(world);
  attachComponent(world, adjustment, AdjustmentLayer);
  appendChild(world, adjustment, scene);
  resizeEntity(world, adjustment, { width: 400, height: 400 });
  setComponent(world, adjustment, Position, { x: 60, y: 0 });
  setComponent(world, adjustment, Rotation, 90);
  setAdjustmentTargets(world, adjustment, [box]);
  frame();
  // The middle of the bounds is the same point whether or not the box is turned, which makes it
  // fit for comparing the place before and after the turn is lost.
  const middle = (): [number, number] => [
    (WorldBounds.minX[box] + WorldBounds.maxX[box]) / 2,
    (WorldBounds.minY[box] + WorldBounds.maxY[box]) / 2,
  ];
  select(box);
  drag(middle(), [550, 300], { metaKey: true });
  frame();
  expect([world.entities.parents[box], ...middle()]).toEqual([undefined, 550, 300]);
});

// The first move changes x alone and y follows with the second. If the history took its starting
// value only from what the first step changed, undo would bring back x and leave y at 140.
test("a drag that sets out along one axis is taken back along both", () => {
  const { world, pointer, frame } = test_;
  const eid = addBox(world, [100, 100, 200, 100]);
  frame();
  pointer("pointerdown", 150, 150);
  for (const [x, y] of [
    [180, 150],
    [180, 190],
  ] as const) {
    // A frame runs between the events, so the move along x can take effect by itself before the
    // one along y arrives.
    frame();
    pointer("pointermove", x, y);
  }
  frame();
  pointer("pointerup", 180, 190);
  frame();
  expect(positionOf(eid)).toEqual([130, 140]);
  world.history.undo();
  expect(positionOf(eid)).toEqual([100, 100]);
});

// The pointer goes from 350 to 154, which would put the left edge at 300 - 196 = 104. The
// neighbour ends at 100, near enough to pull the layer there and show one snap line; with the key
// held it stays at 104 and there is none.
test("a moved layer snaps to its neighbour, unless the command key is held", () => {
  const { world, pointer, frame, key } = test_;
  addBox(world, [0, 0, 100, 100]);
  const moved = addBox(world, [300, 240, 100, 100]);
  frame();
  for (const held of [false, true]) {
    if (held) key("keydown", "Meta");
    pointer("pointerdown", 350, 290);
    frame();
    pointer("pointermove", 154, 290);
    frame();
    expect(positionOf(moved)[0]).toBe(held ? 104 : 100);
    // Looked at while the button is still down, as the line belongs to the drag in progress.
    expect(world.snapLines).toHaveLength(held ? 0 : 1);
    pointer("pointerup", 154, 290);
    frame();
    if (held) key("keyup", "Meta");
    // Puts the layer back at 300, so that the second round starts from the same place as the
    // first.
    world.history.undo();
    frame();
  }
});

// The space bar goes down while the button is still held. From then on the layer must stay at 130,
// the later move to 300, 300 included, and the transaction must be closed: left open, it would
// swallow the changes that follow.
test("taking hold of the view in the middle of a drag ends the drag", () => {
  const { world, pointer, frame, key } = test_;
  const eid = addBox(world, [100, 100, 200, 100]);
  frame();
  const events: (() => void)[] = [
    () => pointer("pointerdown", 150, 150),
    () => pointer("pointermove", 180, 150),
    () => key("keydown", " "),
    () => pointer("pointerup", 180, 150),
    () => key("keyup", " "),
    () => pointer("pointermove", 300, 300, { buttons: 0 }),
  ];
  // The events are sent one by one with a frame after each, so that the drag is under way when the
  // key arrives.
  for (const event of events) {
    event();
    frame();
  }
  expect(positionOf(eid)).toEqual([130, 100]);
  expect(world.history.isTransacting).toBe(false);
  expect(steps()).toEqual(["Transform"]);
  world.history.undo();
  expect(positionOf(eid)).toEqual([100, 100]);
});

// With Alt the right edge goes out by 20 and the left one by as much: x falls from 100 to 80 and
// the width grows from 200 to 240. With Shift the 2 to 1 shape is kept although the pointer moves
// 100 across and only 30 down.
test("handles resize: both ways with Alt, in proportion with Shift, and a line stays a line", () => {
  const { world, drag, frame } = test_;
  const box = addBox(world, [100, 100, 200, 100]);
  select(box);
  drag([300, 130], [320, 130], { altKey: true });
  expect([positionOf(box), sizeOf(box)]).toEqual([
    [80, 100],
    [240, 100],
  ]);
  // The next drag takes hold of the old corner at 300, 200, so the size has to be back and a frame
  // has to have placed the handles there again.
  world.history.undo();
  frame();
  drag([300, 200], [400, 230], { shiftKey: true });
  expect(sizeOf(box)[0] / sizeOf(box)[1]).toBeCloseTo(2, 1);
  world.history.undo();
  frame();
  // Past the opposite edge a layer stops at one pixel.
  drag([100, 150], [700, 150]);
  // The left edge is pulled far past the right one at 300. The layer doesn't turn inside out: the
  // right edge stays, so a width of 1 gives x = 299.
  expect([positionOf(box), sizeOf(box)]).toEqual([
    [299, 100],
    [1, 100],
  ]);
  world.history.undo();
  expect(sizeOf(box)).toEqual([200, 100]);

  // Untracked, so that making the box a line adds no undo step. A height of 0 has to stay 0 while
  // the end is pulled from 400 to 450; neither the limit of one pixel nor a division by the height
  // may get in the way.
  world.history.untrack(() => setComponent(world, box, world.components.Size, { width: 300, height: 0 }));
  frame();
  drag([400, 100], [450, 100]);
  expect([positionOf(box), sizeOf(box)]).toEqual([
    [100, 100],
    [350, 0],
  ]);
});

// As the layer turns about its middle, making it wider moves that middle, and the position has to
// make up for it. The middle goes from 400, 250 to 400, 275, so the stored position changes from
// 300, 200 to 275, 225 while the upper side stays at y = 150.
test("a rotated layer keeps its opposite corner while it is resized", () => {
  const { world, drag } = test_;
  const box = addBox(world, [300, 200, 200, 100]);
  setComponent(world, box, world.components.Rotation, 90, false);
  select(box);
  // Turned about its middle (400, 250) it covers x 350 to 450 and y 150 to 350; its right edge lies below.
  drag([380, 350], [380, 400]);
  expect(sizeOf(box)).toEqual([250, 100]);
  const { minX, minY, maxX, maxY } = world.components.WorldBounds;
  // The bounds on the canvas are compared because Position changes even though the opposite side
  // stands still.
  expect([minX, minY, maxX, maxY].map((side) => Math.round(side[box]))).toEqual([350, 150, 450, 400]);
});

// Shift rounds the angle that results, not the amount of turning. The layer starts at 7 degrees
// and is turned by 40, which makes 47 and lands on 45; rounding the 40 would give 45 more and end
// at 52.
test("dragging outside a corner turns the layer; Shift lands on steps of 15 degrees", () => {
  const { world, drag } = test_;
  const box = addBox(world, [300, 200, 200, 100]);
  setComponent(world, box, world.components.Rotation, 7, false);
  select(box);
  // The corners lie about 112 from the middle at 400, 250, the root of 100² + 50². A radius of 122
  // is therefore some 10 pixels outside, where a drag turns the layer instead of resizing it.
  const corner = (degrees: number): [number, number] => {
    const angle = (degrees * Math.PI) / 180;
    return [400 + 122 * Math.cos(angle), 250 + 122 * Math.sin(angle)];
  };
  const start = (Math.atan2(50, 100) * 180) / Math.PI + 7;
  drag(corner(start), corner(start + 40), { shiftKey: true });
  expect(world.components.Rotation[box]).toBe(45);
  expect(steps().at(-1)).toBe("Rotate");
});

// Only the position has keyframes. Turning must leave its two stops alone, while moving the layer
// at time 4 has to add a third; otherwise it would fall back onto its old path and not be where it
// was dropped.
test("a flying layer goes where it is dragged to, and turns without a new stop on its way", () => {
  const { world, drag, frame } = test_;
  const { Computed, Position } = world.components;
  const scene = addBox(world, [0, 0, 700, 500], { scene: true, fill: 0xffffff });
  const box = addBox(world, [300, 100, 100, 100], { parent: scene });
  for (const [time, value] of [
    [0, 0],
    [9, 300],
  ] as const)
    setKeyframe(world, box, "position.x", { time, value });
  // The time lies between the stops at 0 and 9, so the layer is on its way. The frame then works
  // out positionX for that moment, and the drags take their coordinates from it.
  Computed.localTime[scene] = 4;
  frame();
  select(box);
  const corner = Computed.positionX[box] + 100;
  // Starts 11 pixels outside the lower right corner, in the zone that turns. If the turn also
  // wrote the position, it would show as a third stop.
  drag([corner + 11, 211], [corner - 60, 240]);
  const stops = () => keyframesOf(world, findKeyframeTrack(world, box, "position.x")!).length;
  expect([stops(), world.components.Rotation[box] !== undefined]).toEqual([2, true]);
  // To the very number that was set last.
  expect(Position.x[box]).toBe(300);
  // The box is held in its middle and goes to where its left edge is at 300. Position.x holds 300
  // already, so a write that is dropped because the number is unchanged would lose the new stop.
  // Compare createDragWriter, which records every write to a layer with keyframe tracks.
  drag([corner - 50, 150], [350, 150], { metaKey: true });
  frame();
  expect([stops(), Math.round(Computed.positionX[box])]).toEqual([3, 300]);
});

// Where the marquee begins decides what it can take. From 50, 50 on the empty canvas it yields the
// scene and the box beside it but not the layer in the scene; from 350, 350 in the scene it yields
// that layer and not the scene. Touching is enough: the outside box reaches to 500, the marquee to
// 470.
test("a marquee from the empty canvas takes scenes whole, one inside a scene its layers", () => {
  const { world, drag, click, frame } = test_;
  const scene = addBox(world, [100, 100, 300, 300], { scene: true, fill: 0xffffff });
  const inside = addBox(world, [20, 20, 50, 50], { parent: scene });
  const outside = addBox(world, [450, 100, 50, 50]);
  frame();
  drag([50, 50], [470, 200]);
  expect(selection()).toEqual([scene, outside]);
  // A click on the empty canvas clears the selection, so the next marquee is judged alone.
  click(700, 500);
  drag([350, 350], [130, 130]);
  expect(selection()).toEqual([inside]);
  click(700, 500);
  expect(selection()).toEqual([]);
  expect(steps()).toEqual([]);
});

// The hidden box covers the visible one. At 125, 125 both are hit and the visible one wins; at
// 300, 300 there is only the hidden one, which can still be picked.
test("a hidden layer lets clicks through to what shows below it, and is picked where nothing does", () => {
  const { world, click, frame } = test_;
  const seen = addBox(world, [100, 100, 50, 50]);
  const hidden = addBox(world, [50, 50, 300, 300]);
  attachComponent(world, hidden, world.components.Hidden);
  frame();
  click(300, 300);
  expect(selection()).toEqual([hidden]);
  click(125, 125);
  expect(selection()).toEqual([seen]);
});

// The scenes overlap from x = 200 to 400. At 300, 200 the pointer is on the empty ground of the
// front one, which gives no selection at all, and above all not the photo behind it. The title at
// 450, 350 in front is picked as usual.
test("the ground of a scene hides what lies behind it from the pointer", () => {
  const { world, click, drag, frame } = test_;
  const behind = addBox(world, [100, 100, 300, 300], { scene: true });
  const photo = addBox(world, [0, 0, 300, 300], { parent: behind });
  const front = addBox(world, [200, 100, 300, 300], { scene: true });
  const title = addBox(world, [250, 250, 40, 40], { parent: front });
  frame();
  click(150, 200);
  expect(selection()).toEqual([photo]);
  click(300, 200);
  expect(selection()).toEqual([]);
  click(470, 370);
  expect(selection()).toEqual([title]);
  const { Appearance, Cache } = world.components;
  // The ground can become see-through in two ways, by the opacity of the scene or by that of its
  // fill. Each is tried alone and set back to 1 afterwards, so the second round doesn't pass
  // because of the first.
  for (const glass of [front, Cache.fills[front]![0]!]) {
    setComponent(world, glass, Appearance, { opacity: 0.5 });
    frame();
    click(300, 200);
    expect(selection()).toEqual([photo]);
    setComponent(world, glass, Appearance, { opacity: 1 });
  }
  selectEntitiesOnly(world, [front]);
  frame();
  // The front scene goes from 200, 100 to 220, 130. Relative to the scene at 100, 100 that takes
  // it in, this is 120, 30.
  drag([300, 200], [320, 230]);
  // It was let go over the other one, and lies in it now.
  expect([positionOf(front), positionOf(behind)]).toEqual([
    [120, 30],
    [100, 100],
  ]);
});

test("a marquee leaves out what shows nothing: hidden layers, clips at other times, sounds and adjustment layers", () => {
  const { world, drag, frame } = test_;
  const { AdjustmentLayer, Audio, Computed, Delay, Hidden, Trim } = world.components;
  const scene = addBox(world, [100, 100, 300, 300], { scene: true, fill: 0xffffff });
  // Six boxes lie at the very same place with the same fill, so the marquee touches them all and
  // only their components can tell them apart.
  const [seen, hidden, past, later, sound, adjustment] = [0, 1, 2, 3, 4, 5].map(() =>
    addBox(world, [20, 20, 50, 50], { parent: scene, fill: 0xff0000 }),
  ) as [number, number, number, number, number, number];
  attachComponent(world, hidden, Hidden);
  setComponent(world, past, Trim, { start: 0, end: 30 });
  setComponent(world, later, Delay, 60);
  attachComponent(world, sound, Audio);
  attachComponent(world, adjustment, AdjustmentLayer);
  Computed.localTime[scene] = 40;
  frame();
  frame();
  // Checks the setup before the marquee is drawn. At time 40 one clip has ended at 30 and the
  // other begins at 60; were either visible, the result below would prove nothing about time.
  expect([past, later].map((eid) => Computed.visibility[eid])).toEqual([0, 0]);
  drag([350, 350], [130, 130]);
  expect(selection()).toEqual([seen]);
});

// The scene ends at x = 400. The first box covers 360 to 440 and is partly seen; the second begins
// at 420 and is cut off entirely, although the marquee, which reaches 460, passes over it.
test("a marquee that leaves its scene takes nothing that the scene cuts off", () => {
  const { world, drag, frame } = test_;
  const scene = addBox(world, [100, 100, 300, 300], { scene: true, fill: 0xffffff });
  const seen = addBox(world, [260, 20, 80, 50], { parent: scene });
  addBox(world, [320, 20, 50, 50], { parent: scene });
  frame();
  drag([300, 250], [460, 110]);
  expect(selection()).toEqual([seen]);
});

// The bounds of the group run from 50 to 550 and take in the gap, but its members cover only 50 to
// 150 and 450 to 550. A marquee from 200 to 400 meets neither, so the group is left out; one up to
// 500 meets the last member and takes the group in its place.
test("a marquee in the gap of a group takes what is seen there, and the group with one of its members", () => {
  const { world, drag, frame } = test_;
  const [first, last] = [50, 450].map((x) => addBox(world, [x, 100, 100, 100]));
  selectEntitiesOnly(world, [first, last]);
  const group = groupSelection(world)!;
  const between = addBox(world, [250, 100, 100, 100]);
  selectEntitiesOnly(world, []);
  frame();
  drag([200, 50], [400, 250]);
  expect(selection()).toEqual([between]);
  drag([200, 50], [500, 250]);
  expect(selection()).toEqual([group, between]);
});

// The members carry nothing of their own that hides them; the container does. Marquee, click and
// the search for a text layer all have to look at the parents as well as at the layer itself.
test.each(["hidden", "over", "clear"])("what lies in a container that is %s isn't picked", (how) => {
  const { world, click, drag, frame } = test_;
  const { Appearance, Group, Hidden, Sequential, Trim } = world.components;
  const scene = addBox(world, [0, 0, 400, 400], { scene: true, fill: 0xffffff });
  const title = addBox(world, [20, 20, 50, 50], { parent: scene });
  const sequence = createEntity(world);
  for (const tag of [Group, Sequential]) attachComponent(world, sequence, tag);
  appendChild(world, sequence, scene);
  const film = addBox(world, [0, 0, 300, 300], { parent: sequence });
  const words = addText(world, "Old title", { x: 100, y: 100, parent: sequence });
  frame();
  // The same marquee before the container is changed: all three layers are within reach, so what
  // is lacking later is due to the container.
  drag([350, 350], [60, 60]);
  expect(selection()).toEqual([title, film, words]);
  expect(findTextLayerAt(world, { x: 120, y: 120 })).toBe(words);

  if (how === "hidden") attachComponent(world, sequence, Hidden);
  else if (how === "over") setComponent(world, sequence, Trim, { start: 0, end: 10 });
  else setComponent(world, sequence, Appearance, { opacity: 0 });
  // Time 40 is past the end of 10 that the second case sets. The other two cases don't depend on
  // the time and run at the same one.
  world.components.Computed.localTime[scene] = 40;
  frame();
  frame();
  click(700, 500);
  drag([350, 350], [60, 60]);
  expect(selection()).toEqual([title]);
  expect(findTextLayerAt(world, { x: 120, y: 120 })).toBeNull();
  click(700, 500);
  // This point lies on the title and also within the film, which covers 0 to 300. The film must
  // not catch the click while its container shows nothing.
  click(40, 40);
  expect(selection()).toEqual([title]);
});

// Both members cover the same square, so the place alone can't decide between them. In
// doubleClickLayer the member to enter comes from childAtPoint, which has to pass over the hidden
// one.
test("a double click into a group takes the member that is seen there", () => {
  const { world, doubleClick, frame } = test_;
  const [seen, hidden] = [0, 1].map(() => addBox(world, [100, 100, 100, 100]));
  selectEntitiesOnly(world, [seen, hidden]);
  groupSelection(world);
  attachComponent(world, hidden, world.components.Hidden);
  frame();
  doubleClick(150, 150);
  expect(selection()).toEqual([seen]);
});

// The text with index 5 is created first and the one with index 1 after it, so the order has to
// come from ItemIndex and not from the order of creation. A picture at 9 blocks both texts until
// half its opacity is gone.
test("of texts that lie over each other the front one is written into, and none below a picture", () => {
  const { world, frame } = test_;
  const { Appearance, ItemIndex } = world.components;
  const scene = addBox(world, [0, 0, 400, 400], { scene: true, fill: 0xffffff });
  const [front, back] = [0, 1].map(() => addText(world, "Title", { x: 100, y: 100, parent: scene }));
  setComponent(world, front, ItemIndex, 5);
  setComponent(world, back, ItemIndex, 1);
  frame();
  const written = () => findTextLayerAt(world, { x: 120, y: 120 });
  expect(written()).toBe(front);
  const cover = addBox(world, [50, 50, 300, 300], { parent: scene });
  setComponent(world, cover, ItemIndex, 9);
  frame();
  expect(written()).toBeNull();
  setComponent(world, cover, Appearance, { opacity: 0.5 });
  frame();
  expect(written()).toBe(front);
});

// The mask covers the left 100 of the photo's 200 pixels. At 270 the photo is masked away and the
// press falls through to the box below; at 120 it is seen and takes the press itself. The result
// has to be the same in both modes.
test.each([0, 1])("where a mask of mode %d hides a layer, a press goes to what is seen there", (mode) => {
  const { world, click, frame } = test_;
  const { IsMask, MaskMode } = world.components;
  const below = addBox(world, [250, 100, 50, 50]);
  const photo = addBox(world, [100, 100, 200, 100]);
  const mask = addBox(world, [0, 0, 100, 100], { parent: photo });
  attachComponent(world, mask, IsMask);
  setComponent(world, mask, MaskMode, mode);
  frame();
  click(270, 120);
  expect(selection()).toEqual([below]);
  click(120, 120);
  expect(selection()).toEqual([photo]);
});

// Parents change but the place on the canvas follows the pointer. From 50, 100 the layer moves by
// 250 and 3 to 300, 103 with no parent, then by 150 and 10 to 450, 113, which is 50, 63 inside the
// scene at 400, 50. Each drag is one step, so two undos lead back.
test("a layer dragged out of its scene and into another goes along without a jump", () => {
  const { world, drag, frame } = test_;
  const first = addBox(world, [0, 50, 200, 200], { scene: true });
  const second = addBox(world, [400, 50, 200, 200], { scene: true });
  const layer = addBox(world, [50, 50, 60, 60], { parent: first, fill: 0x00ff00 });
  frame();
  const parents = () => world.entities.parents[layer];
  drag([70, 120], [320, 123]);
  expect(parents()).toBeUndefined();
  expect(positionOf(layer)).toEqual([300, 103]);
  drag([320, 123], [470, 133]);
  expect(parents()).toBe(second);
  expect(positionOf(layer)).toEqual([50, 63]);
  expect(world.selection.scene).toBe(second);
  world.history.undo();
  world.history.undo();
  expect([parents(), ...positionOf(layer)]).toEqual([first, 50, 50]);

  // Nor does it turn when it leaves a turned one.
  const { Rotation, WorldTransform } = world.components;
  setComponent(world, first, Rotation, 30, false);
  frame();
  const [a, b] = [WorldTransform.a[layer], WorldTransform.b[layer]];
  // In a scene turned by 30 degrees, 10 across and 30 down from the layer's origin is about 24, 21
  // in its own coordinates, well inside its 60 by 60. Once it is out, the layer needs a Rotation
  // of 30 of its own to look unchanged.
  drag([WorldTransform.e[layer] + 10, WorldTransform.f[layer] + 30], [320, 400]);
  frame();
  expect([parents(), Rotation[layer]]).toEqual([undefined, 30]);
  expect(WorldTransform.a[layer]).toBeCloseTo(a);
  expect(WorldTransform.b[layer]).toBeCloseTo(b);
});

// The point of release, 420, 150, lies in both scenes. The one added later is in front and has to
// win.
test("of scenes that overlap, a dragged layer goes into the one in front", () => {
  const { world, frame, drag } = test_;
  addBox(world, [300, 50, 200, 200], { scene: true });
  const front = addBox(world, [350, 50, 200, 200], { scene: true });
  const box = addBox(world, [50, 400, 40, 40], { fill: 0xff0000 });
  frame();
  drag([70, 420], [420, 150]);
  expect(world.entities.parents[box]).toBe(front);
});

// The press lands on the ground layer, which covers the whole scene, yet the selected scene is
// what moves; the ground keeps its parent. The scene goes to 420, 80, which is 20, 30 in the film,
// and gets the film's current time of 20 as its Delay. One undo takes back parent and place
// together.
test("a selected scene is dragged by the layer that fills it, and into another one, where it plays from now on", () => {
  const { world, drag, frame } = test_;
  const { Computed, Delay } = world.components;
  const film = addBox(world, [400, 50, 300, 300], { scene: true });
  const scene = addBox(world, [0, 50, 200, 200], { scene: true });
  const ground = addBox(world, [0, 0, 200, 200], { parent: scene });
  frame();
  select(scene);
  Computed.localTime[film] = 20;
  drag([100, 150], [520, 180]);
  const { parents } = world.entities;
  expect([parents[ground], parents[scene], Delay[scene]]).toEqual([scene, film, 20]);
  expect(positionOf(scene)).toEqual([20, 30]);
  world.history.undo();
  expect([parents[scene], ...positionOf(scene)]).toEqual([undefined, 0, 50]);
});

test("a layer inside a selected scene can be picked, the scene's empty ground moves it", () => {
  const { world, drag, click, frame } = test_;
  const scene = addBox(world, [100, 100, 300, 300], { scene: true });
  const inside = addBox(world, [20, 20, 50, 50], { parent: scene });
  select(scene);
  drag([300, 300], [310, 320]);
  expect(positionOf(scene)).toEqual([110, 120]);
  click(150, 160);
  expect(selection()).toEqual([inside]);
  // What covers a selected layer does not keep it from being dragged.
  const cover = addBox(world, [130, 140, 50, 50]);
  frame();
  drag([150, 160], [160, 175]);
  expect([positionOf(inside), positionOf(cover)]).toEqual([
    [30, 35],
    [130, 140],
  ]);
});

// A drag and a click answer differently at the same point. A drag favours a selected layer even
// when it is covered, but not a large selected one that lies behind what was pressed; a click
// takes what is in front.
test("a title is dragged from the selected film behind it; a covered layer can still be dragged", () => {
  const { world, drag, click, pointer, frame } = test_;
  const film = addBox(world, [0, 0, 600, 400]);
  const title = addBox(world, [200, 100, 100, 50]);
  select(film);
  drag([250, 120], [260, 140]);
  expect([positionOf(film), positionOf(title)]).toEqual([
    [0, 0],
    [210, 120],
  ]);
  // The title was selected by the press. Now something larger comes to lie on it.
  const cover = addBox(world, [150, 90, 300, 200]);
  frame();
  drag([250, 140], [240, 150]);
  expect([positionOf(title), positionOf(cover)]).toEqual([
    [200, 130],
    [150, 90],
  ]);
  // A click is about what can be seen, and so is the menu.
  click(250, 150);
  expect(selection()).toEqual([cover]);
  click(20, 380);
  select(title);
  // The click on the film's bare corner selected it, and select added the title, so Shift adds the
  // cover as a third.
  click(250, 150, { shiftKey: true });
  expect(selection()).toEqual([film, title, cover]);
  click(20, 380);
  // Only the press is sent, without a release: the secondary button has to change the selection
  // right away, since a menu would act on it.
  pointer("pointerdown", 250, 150, { button: 2, buttons: 2 });
  frame();
  expect(selection()).toEqual([cover]);
});

test("the controls of a clip stay while the pointer is on them", () => {
  const { world, pointer, frame } = test_;
  const { Playback, Trim, Computed } = world.components;
  const clip = addBox(world, [100, 100, 400, 300]);
  setComponent(world, clip, Playback, { playing: 0 }, false);
  setComponent(world, clip, Trim, { start: 0, end: 300 }, false);
  frame();
  // Searched for anew on each call, because the list of hit regions can change with every frame
  // and an old entry wouldn't show that the control is gone.
  const bar = () => world.hitRegions.find(({ target }) => target.id === `clipseek:${clip}`)?.target;
  pointer("pointermove", 300, 150, { buttons: 0 });
  frame();
  const shown = bar();
  if (shown?.kind !== "hud") throw new Error("A clip that is pointed at shows its controls");
  const [from, to] = shown.quad;
  // Several frames in a row, as controls that vanish once the pointer leaves the clip for them
  // would come and go from one frame to the next.
  for (let i = 0; i < 3; i++) {
    pointer("pointermove", (from.x + to.x) / 2, from.y + 2, { buttons: 0 });
    frame();
    expect(bar()).toBeDefined();
  }
  // The middle of the bar stands for the middle of the clip, 150 of 300. A few units of tolerance
  // allow for the bar's width in pixels.
  test_.click((from.x + to.x) / 2, from.y + 2);
  expect(Math.abs(Computed.localTime[clip] - 150)).toBeLessThan(3);
});

// The bar stands for the part from 60 to 120 and not for the whole film, so its middle means 60 +
// 30 = 90.
test("a film that lies beside the scenes is played there, and wound within the part that was kept of it", () => {
  const { world, frame, click } = test_;
  const { AssetId, Computed, Paint, Playback, Trim } = world.components;
  world.assets.set("film", { id: "film", type: "VIDEO", duration: 10 } as never);
  const clip = addBox(world, [100, 100, 400, 300]);
  const fill = createEntity(world);
  setComponent(world, fill, Paint, PaintKind.VIDEO);
  setComponent(world, fill, AssetId, "film");
  appendChild(world, fill, clip);
  setComponent(world, clip, Trim, { start: 60, end: 120 });
  select(clip);
  frame();
  const press = (control: string) => {
    const target = world.hitRegions.find((region) => region.target.id === `${control}:${clip}`)?.target;
    if (target?.kind !== "hud") throw new Error(`There is no ${control}`);
    // The first and third corners of the quad lie opposite each other, so the point halfway
    // between them is its middle.
    const [a, , c] = target.quad;
    click((a.x + c.x) / 2, (a.y + c.y) / 2);
  };
  press("clipseek");
  expect(Math.abs(Computed.localTime[clip]! - 90)).toBeLessThan(3);
  press("clipplay");
  expect(Playback.playing[clip]).toBe(1);
});

// Entering lasts as long as the selection stays in the group: after the double click a plain click
// goes straight to the second member. Picking the box outside ends it, and the same click at 220,
// 120 then gives the group again.
test("a double click enters a group; its members are picked alone until something else is", () => {
  const { world, click, doubleClick, frame } = test_;
  const { Group, ItemIndex } = world.components;
  const [first, second, other] = [100, 200, 400].map((x) => addBox(world, [x, 100, 60, 60]));
  let group = 0;
  world.history.untrack(() => {
    group = createEntity(world);
    attachComponent(world, group, Group);
    for (const member of [first, second]) appendChild(world, member, group);
    setComponent(world, group, ItemIndex, 9);
  });
  refreshInteractive(world);
  frame();
  click(120, 120);
  expect(selection()).toEqual([group]);
  doubleClick(120, 120);
  expect(selection()).toEqual([first]);
  click(220, 120);
  expect(selection()).toEqual([second]);
  click(420, 120);
  expect(selection()).toEqual([other]);
  click(220, 120);
  expect(selection()).toEqual([group]);
});

// Changing one member changes the bounds of the group and with them the middle it is turned about.
// Unless the group's own position makes up for that, every other member shifts on the canvas. The
// drags start inside the member, on its corner, and 8 pixels outside that corner.
test.each<[string, (change: CanvasTest) => void]>([
  ["moved", ({ drag }) => drag([150, 150], [80, 40])],
  ["resized", ({ drag }) => drag([100, 100], [40, 60])],
  ["turned", ({ drag }) => drag([92, 92], [150, 80])],
  ["nudged", ({ world }) => performCommand(world, getCommand("nudge"), "shift+arrowleft")],
  ["deleted", ({ world }) => deleteSelection(world)],
])("a member of a turned group is %s, the others stay where they are", (_name, change) => {
  const { world, frame } = test_;
  const { Rotation, WorldTransform: at } = world.components;
  const [member, other] = [addBox(world, [100, 100, 100, 100]), addBox(world, [400, 300, 100, 100])];
  select(member, other);
  const group = groupSelection(world)!;
  setComponent(world, group, Rotation, 30);
  // Cancels the group's 30 degrees, so the member stands upright and its handles lie along the
  // axes.
  setComponent(world, member, Rotation, -30);
  frame();
  // Upright again where it began, so that its handles are where the drags look for them.
  world.camera.e += 100 - at.e[member];
  world.camera.f += 100 - at.f[member];
  frame();
  enterGroup(world, group, member);
  frame();
  const before = [at.e[other], at.f[other]];
  const { undoCount } = world.history;
  change(test_);
  frame();
  // The change to the member and the adjustment of its group have to share one undo step.
  expect(world.history.undoCount).toBe(undoCount + 1);
  expect(at.e[other]).toBeCloseTo(before[0], 1);
  expect(at.f[other]).toBeCloseTo(before[1], 1);
});

// The point lies on the box inside the first scene. Since that scene is part of the selection, the
// press counts as one on the selection and must not narrow it to the inner box.
test("a secondary click on what lies in one of several selected frames keeps them all", () => {
  const { world, click, frame } = test_;
  const scenes = [100, 300].map((x) => addBox(world, [x, 100, 100, 100], { scene: true, fill: 0xffffff }));
  addBox(world, [20, 20, 50, 50], { parent: scenes[0] });
  selectEntitiesOnly(world, scenes);
  frame();
  click(145, 145, { button: 2, buttons: 2 });
  expect(selection()).toEqual(scenes);
});

// A plain press on one of several selected layers can also begin a drag of them all, so the
// selection is only checked for a single layer after the release. Shift adds a layer, and takes it
// out again if it is already selected.
test("a click picks one of several, a secondary click keeps them all", () => {
  const { world, click, frame } = test_;
  const first = addBox(world, [100, 100, 50, 50]);
  const second = addBox(world, [200, 100, 50, 50]);
  frame();
  click(120, 120);
  click(220, 120, { shiftKey: true });
  expect(selection()).toEqual([first, second]);
  click(120, 120, { button: 2, buttons: 2 });
  expect(selection()).toEqual([first, second]);
  test_.pointer("pointerdown", 120, 120);
  frame();
  test_.pointer("pointerup", 120, 120);
  frame();
  expect(selection()).toHaveLength(1);
  click(220, 120, { shiftKey: true });
  expect(selection()).toEqual([first, second]);
  click(120, 120, { shiftKey: true });
  expect(selection()).toEqual([second]);
});

test("an adjustment layer lets clicks through to what it changes", () => {
  const { world, click, frame } = test_;
  const { AdjustmentLayer, Geometry } = world.components;
  const picture = addBox(world, [100, 100, 100, 100]);
  const adjustment = addBox(world, [0, 0, 400, 400]);
  attachComponent(world, adjustment, AdjustmentLayer, false);
  // The box came with a geometry of its own; without it the layer has no shape to be hit. It is
  // selected as well, and even so the click has to reach the picture.
  detachComponent(world, adjustment, Geometry, false);
  select(adjustment);
  frame();
  click(150, 150);
  expect(selection()).toEqual([picture]);
});

// The sound lies in front of the picture but shows nothing, so a click passes through it. Once it
// is selected the same click stays with it, and the picture, which was selected too, is dropped.
test("a sound over a picture lets clicks through until it is selected in the timeline", () => {
  const { world, click, frame } = test_;
  const picture = addBox(world, [100, 100, 200, 200]);
  const sound = addBox(world, [120, 120, 100, 60]);
  attachComponent(world, sound, world.components.Audio, false);
  frame();
  click(150, 150);
  expect(selection()).toEqual([picture]);
  select(sound);
  click(150, 150);
  expect(selection()).toEqual([sound]);
});

// The difference from a silent-looking sound is the paint of its fill: with a waveform there is
// something to see, so it can be picked without being selected first.
test("a sound that shows on the canvas is selected by a click on it", () => {
  const { world, click, frame } = test_;
  const sound = addBox(world, [120, 120, 100, 60]);
  const { Audio, Cache, Paint } = world.components;
  attachComponent(world, sound, Audio, false);
  setComponent(world, Cache.fills[sound]![0]!, Paint, PaintKind.WAVEFORM);
  frame();
  click(150, 150);
  expect(selection()).toEqual([sound]);
});

// Two pixels are below the threshold for handles as well. The first drag is on the right edge, the
// second 8 pixels outside the lower right corner, where it would turn the layer.
test("a press on a handle that hardly moves changes nothing", () => {
  const { world, drag } = test_;
  const box = addBox(world, [100, 100, 200, 100]);
  select(box);
  drag([300, 150], [302, 150]);
  drag([308, 208], [308, 210]);
  expect([sizeOf(box), steps()]).toEqual([[200, 100], []]);
});

test("the Scale tool enlarges a scene with everything in it", () => {
  const { world, drag } = test_;
  const { CornerRadius, Effect, Keyframe, KeyframeTrack, Offset, Shader, Shadow, ShadowSpread } =
    world.components;
  // Adds a bare child without an undo step, so that the single undo further down takes back the
  // scaling and not the setup.
  const addPart = (parent: number) => {
    let part = 0;
    world.history.untrack(() => {
      part = createEntity(world);
      appendChild(world, part, parent);
    });
    return part;
  };
  const scene = addBox(world, [100, 100, 200, 200], { scene: true });
  const inside = addBox(world, [20, 40, 60, 60], { parent: scene });
  setComponent(world, inside, CornerRadius, 8, false);
  const shadow = addPart(inside);
  world.history.untrack(() => {
    attachComponent(world, shadow, Shadow);
    setComponent(world, shadow, Offset, { x: 3, y: -4 });
    setComponent(world, shadow, ShadowSpread, 5);
  });
  const track = addPart(shadow);
  const keyframe = addPart(track);
  const blur = addPart(scene);
  const repeat = addPart(inside);
  world.history.untrack(() => {
    setComponent(world, track, KeyframeTrack, { property: "offset.x" });
    setComponent(world, keyframe, Keyframe, { time: 0, value: 7, easing: "" });
    setComponent(world, blur, Effect, { type: EffectType.LAYER_BLUR, value: 2 });
    // The two uniforms behave differently: stepY is a length and doubles from 80 to 160, while
    // offset stays at 50 although it is a number in the same record.
    setComponent(world, repeat, Shader, { code: "paper:repeat", uniforms: { stepY: 80, offset: 50 } });
  });
  world.selection.tool = EditorTool.SCALE;
  select(scene);
  // The corner moves from 300, 300 to 500, 500 against the fixed one at 100, 100, a factor of 2.
  // Every length below the scene has to follow, down to the keyframe, which hangs three levels
  // below the inner layer and goes from 7 to 14 because its track drives offset.x.
  drag([300, 300], [500, 500]);
  expect([sizeOf(scene), sizeOf(inside), positionOf(inside), CornerRadius[inside]]).toEqual([
    [400, 400],
    [120, 120],
    [40, 80],
    16,
  ]);
  const lengths = () => [
    Offset.x[shadow],
    Offset.y[shadow],
    ShadowSpread[shadow],
    Keyframe.value[keyframe],
    Effect.value[blur],
    Shader.uniforms[repeat]?.stepY,
    Shader.uniforms[repeat]?.offset,
  ];
  expect(lengths()).toEqual([6, -8, 10, 14, 4, 160, 50]);
  world.history.undo();
  expect([sizeOf(inside), positionOf(inside), CornerRadius[inside]]).toEqual([[60, 60], [20, 40], 8]);
  expect(lengths()).toEqual([3, -4, 5, 7, 2, 80, 50]);
  expect(hasComponent(world, scene, world.components.Selected)).toBe(true);
});

/** A scene of 400 × 400 at 100, 50 with another of 200 × 200 at 150, 100 in it. */
function nestedScenes() {
  const outer = addBox(test_.world, [100, 50, 400, 400], { scene: true, fill: 0xffffff });
  // Its place is relative to the outer scene; on the canvas it covers 250, 150 to 450, 350, and
  // the drags below are measured against that.
  const inner = addBox(test_.world, [150, 100, 200, 200], { parent: outer, scene: true, fill: 0xcccccc });
  return { outer, inner };
}

// The box starts at 270, 170 on the canvas. Moved by -150, -100 it comes to 120, 70, which is 20,
// 20 in the outer scene; moved on by 160, 110 it comes to 280, 180, which is 30, 30 in the inner
// one.
test("a layer goes into the innermost scene under the pointer, and out of it", () => {
  const { world, drag, frame } = test_;
  const { outer, inner } = nestedScenes();
  const box = addBox(world, [20, 20, 40, 40], { parent: inner });
  frame();
  const { parents } = world.entities;
  select(box);
  drag([290, 190], [140, 90], { metaKey: true });
  expect([parents[box], ...positionOf(box)]).toEqual([outer, 20, 20]);
  drag([140, 90], [300, 200], { metaKey: true });
  expect([parents[box], ...positionOf(box)]).toEqual([inner, 30, 30]);
  // A title that lay over the inner scene from the beginning doesn't fall into it.
  const title = addBox(world, [200, 200, 40, 40], { parent: outer });
  frame();
  selectEntitiesOnly(world, [title]);
  // The title lies at 300, 250 on the canvas, above the inner scene both before and after the
  // move. It keeps its parent: being over a scene isn't enough if it was over it when the drag
  // began.
  drag([320, 270], [340, 290], { metaKey: true });
  expect([parents[title], ...positionOf(title)]).toEqual([outer, 220, 220]);
});

// One pointer moves both layers, but each finds its own parent. After the long drag the first lies
// at 470, inside the right scene, and becomes its child at 70; the second lies at 870, past that
// scene's end at 700, and ends on the canvas.
test("of several dragged layers only those go elsewhere that are seen there", () => {
  const { world, drag, frame } = test_;
  const [left, right] = [0, 400].map((x) =>
    addBox(world, [x, 50, 300, 300], { scene: true, fill: 0xffffff }),
  );
  const [a, b] = [left, right].map((parent) => addBox(world, [50, 50, 40, 40], { parent }));
  frame();
  select(a, b);
  drag([70, 120], [90, 120], { metaKey: true });
  const { parents } = world.entities;
  expect([parents[a], ...positionOf(a), parents[b], ...positionOf(b)]).toEqual([left, 70, 50, right, 70, 50]);
  drag([90, 120], [490, 120], { metaKey: true });
  expect([parents[a], ...positionOf(a)]).toEqual([right, 70, 50]);
  expect(parents[b]).toBeUndefined();
});

test("a dragged layer stays under the pointer while the canvas is scrolled", () => {
  const { world, canvas, pointer, frame } = test_;
  addBox(world, [0, 0, 300, 200], { scene: true, fill: 0xffffff });
  const below = addBox(world, [0, 700, 300, 200], { scene: true, fill: 0xffffff });
  const box = addBox(world, [400, 100, 40, 40]);
  frame();
  pointer("pointerdown", 420, 120);
  frame();
  pointer("pointermove", 120, 300, { metaKey: true });
  frame();
  // No pointer event follows the wheel until the release, so the layer has to be placed again by
  // the scrolling itself. The lower scene comes up under the resting pointer and takes the layer
  // in, while its place on the screen stays 100, 280.
  canvas.dispatchEvent(new WheelEvent("wheel", { deltaY: 500, bubbles: true, cancelable: true }));
  frame();
  frame();
  const { WorldBounds } = world.components;
  expect([WorldBounds.minX[box], WorldBounds.minY[box]]).toEqual([100, 280]);
  pointer("pointerup", 120, 300);
  frame();
  expect(world.entities.parents[box]).toBe(below);
  expect([WorldBounds.minX[box], WorldBounds.minY[box]]).toEqual([100, 280]);
});

// At time 15 the layer is halfway from 0 to 300, at 150. The copy is dragged straight down, so its
// path across must be the same; the extra stop at 15 holds just the 150 that the path already
// passes through.
test("a copy that is dragged keeps its flight; one of a scene stands beside it, one of a clip above its sequence", () => {
  const { world, drag, frame } = test_;
  const { Computed, Keyframe, WorldBounds } = world.components;
  const scene = addBox(world, [0, 0, 600, 400], { scene: true, fill: 0xffffff });
  const flying = addBox(world, [0, 50, 60, 60], { parent: scene });
  for (const [time, value] of [
    [0, 0],
    [30, 300],
  ] as const)
    setKeyframe(world, flying, "position.x", { time, value });
  Computed.localTime[scene] = 15;
  frame();
  drag([180, 80], [180, 180], { altKey: true, metaKey: true });
  const [copy] = selection();
  const track = findKeyframeTrack(world, copy, "position.x")!;
  expect(keyframesOf(world, track).map((key) => [Keyframe.time[key], Keyframe.value[key]])).toEqual([
    [0, 0],
    [15, 150],
    [30, 300],
  ]);
  expect([WorldBounds.minX[copy], WorldBounds.minY[copy]]).toEqual([150, 150]);

  const clips = [300, 400].map((x) => addBox(world, [x, 300, 50, 50], { parent: scene }));
  selectEntitiesOnly(world, clips);
  const sequence = groupSelection(world, true)!;
  frame();
  // In a sequence the clips take turns, so which of the two can be taken hold of depends on the
  // time. The visibility tells.
  const shown = clips.find((eid) => Computed.visibility[eid] !== 0)!;
  selectEntitiesOnly(world, [shown]);
  const x = WorldBounds.minX[shown] + 20;
  drag([x, 320], [x, 220], { altKey: true, metaKey: true });
  const [clip] = selection();
  // Inside the sequence the copy would push the clips along. It goes to the scene instead, with
  // the start of the clip it came from, and the sequence keeps its two children.
  expect(world.entities.parents[clip]).toBe(scene);
  expect([Computed.start[clip], Computed.visibility[clip]]).toEqual([Computed.start[shown], 1]);
  expect(world.components.Cache.children[sequence]).toEqual(clips);

  selectEntitiesOnly(world, [scene]);
  frame();
  // Moved by 60, the copy still lies largely over the scene it was made from, and yet must not
  // become its child.
  drag([590, 390], [650, 390], { altKey: true, metaKey: true });
  expect([selection().length, world.entities.parents[selection()[0]]]).toEqual([1, undefined]);
});

// At 99 with a delay of 90 the layer is 9 into its own time. The other scene has a clock of its
// own, so the delay can't be carried over as it is: the layer has to start at 0 there and still
// show its moment 9.
test("a layer that is taken to another scene goes on showing what it showed", () => {
  const { world, drag, frame } = test_;
  const { Computed, Delay } = world.components;
  const [first, second] = [0, 400].map((x) =>
    addBox(world, [x, 50, 300, 300], { scene: true, fill: 0xffffff }),
  );
  const layer = addBox(world, [50, 50, 40, 40], { parent: first });
  setComponent(world, layer, Delay, 90);
  Computed.localTime[first] = 99;
  frame();
  drag([70, 120], [470, 120], { metaKey: true });
  frame();
  expect([world.entities.parents[layer], Computed.visibility[layer], Computed.localTime[layer]]).toEqual([
    second,
    1,
    9,
  ]);
  expect(Computed.start[layer]).toBe(0);
});

test("a layer that passes over a scene lies on the canvas as before, one that leaves it before all others", () => {
  const { world, drag, frame, pointer } = test_;
  const scene = addBox(world, [300, 100, 200, 200], { scene: true });
  const inside = addBox(world, [10, 10, 50, 50], { parent: scene });
  const [photo, title] = [addBox(world, [20, 100, 150, 150]), addBox(world, [40, 120, 50, 50])];
  // As they are when somebody draws them.
  for (const layer of [scene, photo, title]) detachComponent(world, layer, world.components.ItemIndex);
  select(title);
  pointer("pointerdown", 60, 140);
  frame();
  // Both stops belong to one drag with the button held down. The parent is noted at each: the
  // scene at 350, none at 70, so the layer changes its parent while it is on the way and not only
  // at the release.
  const parentsOnTheWay = [350, 70].map((x) => {
    pointer("pointermove", x, 200);
    frame();
    return world.entities.parents[title];
  });
  pointer("pointerup", 70, 200);
  frame();
  expect(parentsOnTheWay).toEqual([scene, undefined]);
  expect(stackingOrderOf(world, null)).toEqual([scene, photo, title]);
  selectEntitiesOnly(world, [inside]);
  frame();
  // This layer really does change its parent and has no earlier place among those on the canvas,
  // so it goes to the end of the order. Undo takes it out again and leaves the other three as they
  // were.
  drag([335, 135], [150, 230]);
  expect(stackingOrderOf(world, null)).toEqual([scene, photo, title, inside]);
  world.history.undo();
  expect(stackingOrderOf(world, null)).toEqual([scene, photo, title]);
});

// At time 18 the animation still adds to the layer's look. What the drags write must be the values
// at rest, a rotation of 20 and the old position, without the part that the animation adds for the
// moment.
test.each(["rotate", "spin", "twist"])(
  "a layer dragged while it comes in with %s rests as it was meant to",
  (preset) => {
    const { world, drag, frame } = test_;
    const { Computed, Rotation } = world.components;
    const scene = addBox(world, [0, 0, 800, 600], { scene: true });
    const eid = addBox(world, [300, 200, 200, 100], { parent: scene });
    addTextAnimation(world, eid, findTextPreset(preset)!, "in");
    Computed.localTime[scene] = 18;
    select(eid);
    frame();
    // The handles follow the layer as it is shown in mid-animation, so their places can't be
    // worked out from its box and are taken from the hit regions.
    const regionOf = (id: string) => {
      const region = world.hitRegions.find(({ target }) => target.kind === "hud" && target.id === id)!;
      const [from, , to] = (region.target as { quad: Quad }).quad;
      return { x: (from.x + to.x) / 2, y: (from.y + to.y) / 2 };
    };
    const origin = transformOrigin(world, eid);
    const middle = applyAffine(entityScreenTransform(world, eid), origin.x, origin.y);
    const corner = regionOf("rbr");
    // Turns the arrow from the middle to the grip by 20 degrees; added to the middle again, it
    // gives the place where the pointer has to let go.
    const turned = applyAffine(rotationAffine(20), corner.x - middle.x, corner.y - middle.y);
    drag([corner.x, corner.y], [middle.x + turned.x, middle.y + turned.y]);
    expect(Rotation[eid]).toBeCloseTo(20, 0);
    expect(positionOf(eid)).toEqual([300, 200]);

    // The middle of the left edge, in the layer's height of 100, taken at rest. It lies opposite
    // the side that is pulled and so must not move.
    const start = () => {
      const { x, y } = applyAffine(matrixAtRest(world, eid), 0, 50);
      return [x, y];
    };
    const before = start();
    frame();
    const side = regionOf("r");
    // The layer's own x axis as it runs on the screen. Divided by its length it is a unit vector,
    // so the side is pulled 40 pixels straight outwards however the layer is turned.
    const { a, b } = entityScreenTransform(world, eid);
    const length = Math.hypot(a, b);
    drag([side.x, side.y], [side.x + (a / length) * 40, side.y + (b / length) * 40], { metaKey: true });
    expect(Computed.width[eid]).toBeGreaterThan(220);
    const after = start();
    expect(Math.hypot(after[0] - before[0], after[1] - before[1])).toBeLessThan(1);
  },
);

// The members span 100, 100 to 300, 200. Pulling the corner to 500, 300 makes the group 400 by
// 200, so the pivot has to move along to 200, 100; left where it was, the animation would grow
// from a point off the middle.
test("a group that comes in goes on growing from its middle once it is made larger", () => {
  const { world, drag, frame } = test_;
  const { Computed, Pivot } = world.components;
  const scene = addBox(world, [0, 0, 800, 600], { scene: true });
  const members = [
    addBox(world, [100, 100, 50, 50], { parent: scene }),
    addBox(world, [250, 150, 50, 50], { parent: scene }),
  ];
  selectEntitiesOnly(world, members);
  const group = groupSelection(world)!;
  addTextAnimation(world, group, findTextPreset("grow")!, "in");
  Computed.localTime[scene] = 60;
  frame();
  frame();
  drag([300, 200], [500, 300], { metaKey: true });
  expect(Computed.width[group]).toBe(400);
  expect([Pivot.x[group], Pivot.y[group]]).toEqual([200, 100]);
});

// The first member is still growing while the corner is pulled, so the group's visible extent is
// not the one it will have. The upper left corner is therefore checked at rest, where it has to
// remain at 100, 100.
test("a group that is made larger while one of its layers comes in keeps its other corner", () => {
  const { world, drag, frame } = test_;
  const scene = addBox(world, [0, 0, 800, 600], { scene: true });
  const members = [
    addBox(world, [100, 100, 100, 80], { parent: scene }),
    addBox(world, [250, 150, 50, 50], { parent: scene }),
  ];
  selectEntitiesOnly(world, members);
  const group = groupSelection(world)!;
  addTextAnimation(world, members[0]!, findTextPreset("grow")!, "in");
  frame();
  frame();
  drag([300, 200], [380, 260], { metaKey: true });
  const { minX, minY, maxX } = boundsAtRest(world, group);
  expect([minX, minY, maxX > 370]).toEqual([100, 100, true]);
});

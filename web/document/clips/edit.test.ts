/*
 * Checks the edits made to layers and clips (grouping, masking, splitting, copying, pasting,
 * transitions, moving between parents) by running them against a real document world and reading
 * its components afterwards. Tests build layers and frames with small helpers, select some, run an
 * edit and compare stacking order, positions and computed start and end frames. Many edits run
 * through a wrapper that also proves they make one undo step, can be undone and redone, and that
 * hands back what was selected. World and open frame live in two variables that are renewed before
 * each test and that the helpers read when called. Authored times go in as Delay and Trim;
 * expectations read Computed, which holds times as they play in the surrounding frame.
 */
import { frameSelection } from "@canvas/commands/new-scene";
import { deleteSelection } from "@document/commands";
import { setKeyframe } from "@document/keyframes";
import { readMatrix, settleSubtree } from "@document/transforms";
import {
  findKeyframeTrack,
  keyframesOf,
  resetComputedFromAuthored,
  TRIM_TO_END,
} from "@document/world/animation";
import {
  appendChild,
  attachComponent,
  createEntity,
  detachComponent,
  type EditorWorld,
  GeometryKind,
  hasComponent,
  moveToParent,
  noneOf,
  PaintKind,
  parentOf,
  queryEntities,
  setComponent,
  stackingOrderOf,
  TransitionType,
} from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { multiplyAffine, resizeEntity } from "@document/world/geometry";
import { AMONG_CARDS_KEY, templates } from "@document/world/templates";
import { lendSlots } from "@ground/basics";
import { notices } from "@ground/page";
import { beforeEach, describe, expect, test, vi } from "vitest";
import {
  addAdjustmentLayer,
  addTransition,
  clipAfterCut,
  copySelection,
  duplicateSelection,
  freeFramesBefore,
  groupSelection,
  pasteEntities,
  planUseAsMask,
  reparentInPlace,
  selectEntitiesOnly,
  splitAtPlayhead,
  stepSelectionOrder,
  ungroupSelection,
  unwrapSequence,
  updateEndAnchors,
  useSelectionAsMask,
} from ".";

/**
 * Both are replaced before each test, and one test replaces them halfway through. The helpers
 * below read them at the time of the call, so they then build and measure in the new world.
 */
let world: EditorWorld;
let scene: number;

/**
 * Without a parent a layer goes into the open frame, while null leaves it on the canvas. The span
 * is a first and an end frame counted from the beginning of the parent, so [10, 70] lasts 60
 * frames.
 */
interface LayerOptions {
  x?: number;
  y?: number;
  size?: number;
  parent?: number | null;
  name?: string;
  span?: [number, number];
}

/**
 * The default parent is looked up at each call, so it follows the current frame. Null is not
 * replaced by that default, which is how a layer stays without a parent. Each new layer is added
 * after its siblings, so layers created later lie further in front.
 */
function layer({ x = 0, y = 0, size = 100, parent = scene, name, span }: LayerOptions = {}): number {
  const { Geometry, Position, Name, Delay, Trim } = world.components;
  const eid = createEntity(world);
  setComponent(world, eid, Geometry, GeometryKind.RECT);
  setComponent(world, eid, Position, { x, y });
  if (name) setComponent(world, eid, Name, name);
  if (parent !== null) appendChild(world, eid, parent);
  resizeEntity(world, eid, { width: size, height: size });
  if (span) {
    // Delay holds the beginning and Trim the length: [200, 210] becomes a Delay of 200 and a Trim
    // from 0 to 10. Without a span neither is set.
    setComponent(world, eid, Delay, span[0]);
    setComponent(world, eid, Trim, { start: 0, end: span[1] - span[0] });
  }
  return eid;
}

/**
 * Passing null as the parent matters in the setup before each test, where the variable does not
 * yet name a frame of the new world. The second resize replaces the square that the layer helper
 * made.
 */
function frame(x: number, width = 1920): number {
  const eid = layer({ x, parent: null });
  attachComponent(world, eid, world.components.Scene);
  resizeEntity(world, eid, { width, height: 1080 });
  return eid;
}

const selected = () => [...queryEntities(world, [world.components.Selected])];
const at = (eid: number) => [world.components.Position.x[eid], world.components.Position.y[eid]];
/**
 * Deleted entities keep their number and are only marked, so they have to be left out of the
 * count. What remains includes tracks, keyframes and fills, which makes it notice leftovers that
 * no stacking order would show.
 */
const living = () => queryEntities(world, [noneOf(world.components.Deleted)]).length;

/** One step, and undo brings everything back. Answers what the edit selected. */
function oneStep(edit: () => void): number[] {
  // Looks at the direct children of the open frame only. What changes deeper inside shows here at
  // most as a different number of living entities, so tests of nested layers need expectations of
  // their own.
  const snapshot = () => ({
    living: living(),
    order: stackingOrderOf(world, scene),
    places: stackingOrderOf(world, scene).map(at),
  });
  // The number of steps is kept beside the snapshot because undo has to bring it back as well,
  // whereas the snapshot taken after the edit is compared without it.
  const before = { steps: world.history.undoCount, ...snapshot() };
  edit();
  expect(world.history.undoCount).toBe(before.steps + 1);
  const after = snapshot();
  // Read before the undo, which changes the selection. The numbers still hold for the caller
  // afterwards, since redo brings back the same entities.
  const chosen = selected();
  world.history.undo();
  expect({ steps: world.history.undoCount, ...snapshot() }).toEqual(before);
  // The edit is left redone. Callers can therefore check its result directly, or call undo once
  // more to look at the state before it.
  world.history.redo();
  expect(snapshot()).toEqual(after);
  return chosen;
}

// The open frame is set by hand, because edits such as splitting and pasting take the playhead and
// their target from it.
beforeEach(() => {
  world = createTestWorld();
  scene = frame(0);
  world.selection.scene = scene;
});

describe("groups", () => {
  test("stand among the cards of a template where all of their members did", () => {
    const { Key } = world.components;
    const members = [layer(), layer(), layer()];
    for (const eid of members.slice(1)) setComponent(world, eid, Key, AMONG_CARDS_KEY);
    // Undoing the group puts the members back into the frame, so that the second call starts from
    // the same layers. One member without the key is enough for the group to get none.
    const keyOfGroup = (of: number[]) => {
      selectEntitiesOnly(world, of);
      const group = groupSelection(world)!;
      const key = hasComponent(world, group, Key) ? Key[group] : null;
      world.history.undo();
      return key;
    };
    expect([keyOfGroup(members), keyOfGroup(members.slice(1))]).toEqual([null, AMONG_CARDS_KEY]);
  });

  // The group takes the smallest x and y of its members, here 100 and 50, and they are counted
  // from there: the layer at (300, 50) becomes (200, 0). It stands where its frontmost member
  // stood, between "above" and "front". The selected layer on the canvas has another parent and is
  // not taken in.
  test("stand around their members, in the place of the frontmost", () => {
    const [a, below, b, above, c] = [
      layer({ x: 100, y: 50 }),
      layer(),
      layer({ x: 300, y: 50 }),
      layer(),
      layer({ x: 200, y: 250 }),
    ];
    const front = layer();
    const alone = layer({ parent: null });
    selectEntitiesOnly(world, [a, b, c, alone]);
    let group = 0;
    oneStep(() => {
      group = groupSelection(world)!;
    });
    expect(selected()).toEqual([group]);
    // Undo has to bring back the whole former selection, including the layer that the group left
    // out.
    world.history.undo();
    expect(selected()).toEqual([a, b, c, alone]);
    world.history.redo();
    expect(at(group)).toEqual([100, 50]);
    expect([a, b, c].map(at)).toEqual([
      [0, 0],
      [200, 0],
      [100, 200],
    ]);
    expect(stackingOrderOf(world, scene)).toEqual([below, above, group, front]);
    expect(stackingOrderOf(world, group)).toEqual([a, b, c]);
  });

  // The group begins at (40, 0) and is given a Delay of 30, so each layer must get both back: the
  // first returns from (0, 40) to (40, 40) and starts at 30. The mask comes out behind the others
  // and no longer masks, although it was made between them.
  test("leave their layers in place and time when they go", () => {
    const [a, mask, b, front] = [layer({ x: 40, y: 40 }), layer({ x: 60 }), layer({ x: 90 }), layer()];
    selectEntitiesOnly(world, [a, mask, b]);
    const group = groupSelection(world)!;
    const { Delay, IsMask } = world.components;
    attachComponent(world, mask, IsMask);
    setComponent(world, group, Delay, 30);
    selectEntitiesOnly(world, [group]);
    oneStep(() => ungroupSelection(world));
    expect(stackingOrderOf(world, scene)).toEqual([mask, a, b, front]);
    expect([a, mask, b].map(at)).toEqual([
      [40, 40],
      [60, 0],
      [90, 0],
    ]);
    expect([a, mask, b].map((eid) => Delay[eid])).toEqual([30, 30, 30]);
    expect(hasComponent(world, mask, IsMask)).toBe(false);
  });

  test("take in a turned sequence as it looks, and let it go so", () => {
    const { LocalTransform, Rotation } = world.components;
    const clip = layer({ x: 40, y: 60 });
    selectEntitiesOnly(world, [clip]);
    const sequence = groupSelection(world, true)!;
    setComponent(world, sequence, Rotation, 30);
    // Gives the matrix of the sequence as seen in the frame, whether it lies there directly or
    // within a group. The repeated settling shows whether a place drifts when it is worked out
    // anew.
    const place = () => {
      // Again and again, as frames do.
      for (let frame = 0; frame < 3; frame++) settleSubtree(world, scene);
      const above = parentOf(world, sequence)!;
      const own = readMatrix(LocalTransform, sequence);
      const seen = above === scene ? own : multiplyAffine(readMatrix(LocalTransform, above), own);
      // Rounding to a tenth hides floating point noise. Adding 0 turns a negative zero into a
      // plain one, which toEqual would otherwise tell apart.
      return Object.values(seen).map((value) => Math.round(value * 10) / 10 + 0);
    };
    const before = place();
    selectEntitiesOnly(world, [sequence]);
    oneStep(() => groupSelection(world));
    expect(place()).toEqual(before);
    oneStep(() => ungroupSelection(world));
    expect(place()).toEqual(before);
  });

  // Before ungrouping, the look of a layer is the group's matrix times its own. Afterwards its own
  // matrix alone has to equal that product, so rotation, scale and mirroring of the group must all
  // have gone into the layer.
  test("leave their layers as they look when they are turned, scaled and mirrored", () => {
    const { Flip, Rotation, Scale, UniformScale, LocalTransform } = world.components;
    const [a, b] = [layer({ x: 40 }), layer({ x: 300, y: 200 })];
    setComponent(world, a, UniformScale, 0.5);
    setComponent(world, b, Rotation, 20);
    selectEntitiesOnly(world, [a, b]);
    const group = groupSelection(world)!;
    setComponent(world, group, Rotation, 30);
    setComponent(world, group, Scale, { x: 2, y: 2 });
    setComponent(world, group, Flip, { x: -1, y: 1 });
    settleSubtree(world, group);
    const matrixOf = (eid: number) => readMatrix(LocalTransform, eid);
    const before = [a, b].map((eid) => multiplyAffine(matrixOf(group), matrixOf(eid)));
    oneStep(() => ungroupSelection(world));
    for (const [index, eid] of [a, b].entries()) {
      resetComputedFromAuthored(world, eid);
      settleSubtree(world, eid);
      const now = matrixOf(eid);
      // Entries a to d hold turn and scale and are compared to three decimals. From e on they are
      // distances in pixels, where one decimal is enough.
      for (const [key, value] of Object.entries(before[index]))
        expect(now[key as "a"]).toBeCloseTo(value, key < "e" ? 3 : 1);
    }
  });

  // The group is placed at x = 100, so the keyframes at 100 and 400 must become 0 and 300. If only
  // the layer's own position were changed, the animation would still move it by the old
  // coordinates.
  test("take the motion of animated members along", () => {
    const { Keyframe, KeyframeTrack } = world.components;
    const moving = layer({ x: 100 });
    const track = createEntity(world);
    setComponent(world, track, KeyframeTrack, { property: "position.x" });
    appendChild(world, track, moving);
    const keys = [100, 400].map((value, index) => {
      const key = createEntity(world);
      setComponent(world, key, Keyframe, { time: index * 30, value });
      appendChild(world, key, track);
      return key;
    });
    selectEntitiesOnly(world, [moving]);
    groupSelection(world);
    expect(keys.map((key) => Keyframe.value[key])).toEqual([0, 300]);
  });

  // Selected alone, the open frame gives nothing to group. Selected together with a layer inside
  // it, it is passed over: the group is made within the frame, which stays on the canvas.
  test("never take in the frame that is open", () => {
    selectEntitiesOnly(world, [scene]);
    expect(groupSelection(world)).toBeNull();
    const inside = layer();
    selectEntitiesOnly(world, [scene, inside]);
    expect([parentOf(world, groupSelection(world)!), parentOf(world, scene)]).toEqual([scene, null]);
  });

  // The second clip would begin at 10, while the first still plays, so it waits until 30 and then
  // ends at 90. The third keeps its start at 200, as gaps are not closed. Unlike in a plain group,
  // the position of a member is not recounted: x stays 50.
  test("of clips that play in turn wait for one another", () => {
    const clips = [layer({ x: 50, span: [0, 30] }), layer({ span: [10, 70] }), layer({ span: [200, 210] })];
    selectEntitiesOnly(world, clips);
    groupSelection(world, true);
    expect(at(clips[0])).toEqual([50, 0]);
    expect(clips.map((clip) => world.components.Computed.start[clip])).toEqual([0, 30, 200]);
  });

  test("lose their transitions when they no longer play in turn, until that is undone", () => {
    const { Transition } = world.components;
    const clips = [layer({ span: [0, 30] }), layer({ span: [30, 60] })];
    selectEntitiesOnly(world, clips);
    groupSelection(world, true);
    setComponent(world, clips[0], Transition, { duration: 10 });
    // The new sequence is still selected from the grouping above, and that is what gets unwrapped.
    oneStep(() => unwrapSequence(world));
    expect(hasComponent(world, clips[0], Transition)).toBe(false);
    // The removed transition has to come back with its values, here a duration of 10, and not
    // merely as a component.
    world.history.undo();
    expect([hasComponent(world, clips[0], Transition), Transition.duration[clips[0]]]).toEqual([true, 10]);
  });
});

// The mask and what lies in front of it move into the group, while the layer behind stays outside.
// The stacking order of the group leaves the mask out, which is why its parent is checked
// separately. All begin at 420 in the frame's time, so the start of the group must not be added to
// theirs a second time.
test("a shape masks the layers in front of it, in a group named after it", () => {
  const span: [number, number] = [420, 520];
  const star = { name: "Star", x: 20, span };
  const [behind, mask, photo, text] = [layer(), layer(star), layer({ span }), layer({ span })];
  selectEntitiesOnly(world, [mask]);
  const [group] = oneStep(() => useSelectionAsMask(world));
  expect(stackingOrderOf(world, scene)).toEqual([behind, group]);
  expect(stackingOrderOf(world, group)).toEqual([photo, text]);
  expect(parentOf(world, mask)).toBe(group);
  expect([group, mask, photo].map((eid) => world.components.Computed.start[eid])).toEqual([420, 420, 420]);
  expect(world.components.Name[group]).toBe("Star");
  // These two now lie in different parents, one in the frame and one in the group, so there is no
  // common place for a mask's group. The open frame by itself gives no plan either.
  selectEntitiesOnly(world, [behind, photo]);
  expect(planUseAsMask(world)).toBeNull();
  selectEntitiesOnly(world, [scene]);
  expect(planUseAsMask(world)).toBeNull();
});

// Moving b and c forward from a, b, c, d takes them past d as a block and keeps their order. A
// second move finds nothing in front of them and must not leave an empty step in the history.
test("neighbours move one step together, and those at the end stay", () => {
  const [a, b, c, d] = [layer(), layer(), layer(), layer()];
  selectEntitiesOnly(world, [b, c]);
  oneStep(() => stepSelectionOrder(world, "forward"));
  expect(stackingOrderOf(world, scene)).toEqual([a, d, b, c]);
  const steps = world.history.undoCount;
  stepSelectionOrder(world, "forward");
  expect(world.history.undoCount).toBe(steps);
  stepSelectionOrder(world, "backward");
  expect(stackingOrderOf(world, scene)).toEqual([a, b, c, d]);
});

describe("deleting", () => {
  // The clip is the only thing in the sequence, and the sequence the only thing in the group.
  // Deleting the clip therefore has to climb two levels, all within one undo step.
  test("takes emptied groups and sequences along", () => {
    const clip = layer({ span: [0, 30] });
    selectEntitiesOnly(world, [clip]);
    const sequence = groupSelection(world, true)!;
    selectEntitiesOnly(world, [sequence]);
    const group = groupSelection(world)!;
    selectEntitiesOnly(world, [clip]);
    oneStep(() => deleteSelection(world));
    expect([sequence, group].some((eid) => !hasComponent(world, eid, world.components.Deleted))).toBe(false);
    expect(stackingOrderOf(world, scene)).toEqual([]);
    expect(selected()).toEqual([]);
  });

  test("the open frame opens another", () => {
    const other = frame(4000);
    selectEntitiesOnly(world, [scene]);
    deleteSelection(world);
    expect(world.selection.scene).toBe(other);
  });
});

// The second clip begins at 50 and the first ends at 30, which leaves 20 frames; once the first is
// lengthened to 50 none are left. Infinity means nothing is in the way, either because a clip is
// the first in its sequence or because it lies in none.
test("a clip can begin earlier until it meets the one before it in its sequence", () => {
  const sequence = layer();
  attachComponent(world, sequence, world.components.Sequential);
  const [first, second] = [
    layer({ parent: sequence, span: [0, 30] }),
    layer({ parent: sequence, span: [50, 90] }),
  ];
  const free = layer({ span: [50, 90] });
  const room = () => [first, second, free].map((clip) => freeFramesBefore(world, clip));
  expect(room()).toEqual([Infinity, 20, Infinity]);
  setComponent(world, first, world.components.Trim, { end: 50 });
  expect(room()[1]).toBe(0);
});

describe("splitting", () => {
  const span = (eid: number) => [world.components.Computed.start[eid], world.components.Computed.end[eid]];

  test("a template that can't be split says so", () => {
    const info = vi.fn();
    // Notices and templates belong to the module and not to the world, so a new world does not
    // reset them. Each loan returns a function that puts the former slots back.
    const giveBack = [
      lendSlots(notices, { info }),
      lendSlots(templates, { getTemplateDrawingSurface: () => scene }),
    ];
    const steps = world.history.undoCount;
    splitAtPlayhead(world);
    expect(info).toHaveBeenCalledExactlyOnceWith("Templates cannot be split");
    expect(world.history.undoCount).toBe(steps);
    for (const give of giveBack) give();
  });

  // With the title selected, the playhead at 40 cuts the title only, and the template's own split
  // is not called. Once just the frame and the drawing surface are selected, the same command is
  // passed on to the template.
  test("cuts what is selected over a template, whose film is cut where nothing is", () => {
    const surface = layer({ span: [0, 100] });
    const title = layer({ span: [0, 100] });
    const split = vi.fn();
    const giveBack = lendSlots(templates, {
      getTemplateDrawingSurface: () => surface,
      canSplitScreen: () => true,
      split,
    });
    // This is where splitting and pasting find the playhead: the local time of the open frame.
    world.components.Computed.localTime[scene] = 40;
    selectEntitiesOnly(world, [scene, title]);
    const [half] = oneStep(() => splitAtPlayhead(world));
    expect([title, half, surface].map((eid) => span(eid!))).toEqual([
      [0, 40],
      [40, 100],
      [0, 100],
    ]);
    expect(split).not.toHaveBeenCalled();
    selectEntitiesOnly(world, [scene, surface]);
    splitAtPlayhead(world);
    expect(split).toHaveBeenCalledOnce();
    giveBack();
  });

  // Cutting the layers on their own as well as through their group would cut them twice. Both
  // halves of the group must hold two layers, one piece of each.
  test("cuts a group once, though its layers are selected, too", () => {
    const [one, two] = [layer({ span: [0, 100] }), layer({ span: [0, 100] })];
    selectEntitiesOnly(world, [one, two]);
    const group = groupSelection(world)!;
    world.components.Computed.localTime[scene] = 40;
    selectEntitiesOnly(world, [group, one, two]);
    const [half] = oneStep(() => splitAtPlayhead(world)) as [number];
    expect([group, half].map((eid) => [span(eid), stackingOrderOf(world, eid).length])).toEqual([
      [[0, 40], 2],
      [[40, 100], 2],
    ]);
  });

  // At double speed the 100 frames of material play in 50, so the clip runs from 10 to 60. Cut at
  // 40, the first piece uses 60 of them in 30 frames and the second the remaining 40 in 20. The
  // pair goes into a new sequence that takes the clip's place between its neighbours.
  test("cuts a clip into two that play in turn", () => {
    const { Computed, EndAnchor, Keyframe, Paint, VideoDecoder, PlaybackRate } = world.components;
    const [behind, clip, front] = [layer(), layer({ span: [10, 110] }), layer()];
    setComponent(world, clip, PlaybackRate, 2);
    const fadeOut = createEntity(world);
    setComponent(world, fadeOut, Keyframe, { time: 90, value: 0, easing: "" });
    // The keyframe at 90 is tied to the end of the material, 10 frames before 100.
    setComponent(world, fadeOut, EndAnchor, 10);
    appendChild(world, fadeOut, clip);
    updateEndAnchors(world);
    const fill = createEntity(world);
    setComponent(world, fill, Paint, PaintKind.VIDEO);
    appendChild(world, fill, clip);
    const decoder = {};
    VideoDecoder[fill] = decoder;
    Computed.localTime[scene] = 40;
    selectEntitiesOnly(world, [clip]);
    const [copy] = oneStep(() => splitAtPlayhead(world));
    const sequence = parentOf(world, copy)!;
    expect(stackingOrderOf(world, scene)).toEqual([behind, sequence, front]);
    expect(stackingOrderOf(world, sequence)).toEqual([clip, copy]);
    expect([clip, copy].map(span)).toEqual([
      [10, 40],
      [40, 60],
    ]);
    // Compared by identity: the fill of the second piece uses the very decoder object of the
    // first.
    expect(VideoDecoder[world.components.Cache.fills[copy][0]]).toBe(decoder);
    // The first piece now ends earlier. If its keyframe were still tied to the end, this call
    // would move it along with that; it has to stay at 90.
    updateEndAnchors(world);
    expect(Keyframe.time[fadeOut]).toBe(90);

    // Once more, within the sequence. What leads into the next clip stays at the end.
    const { Transition } = world.components;
    // The transition is set on the second piece, the last clip of the sequence. After the next cut
    // it must be found on the last of three pieces only, since it leads out of the end and not
    // into the cut.
    setComponent(world, copy, Transition, {}, false);
    Computed.localTime[scene] = 50;
    selectEntitiesOnly(world, [sequence]);
    oneStep(() => splitAtPlayhead(world));
    expect(stackingOrderOf(world, sequence).map(span)).toEqual([
      [10, 40],
      [40, 50],
      [50, 60],
    ]);
    const passOn = stackingOrderOf(world, sequence).map((eid) => hasComponent(world, eid, Transition));
    expect(passOn).toEqual([false, false, true]);
  });

  // A layer that is adjusted stays adjusted as a whole after it is cut: its second half is
  // appended to the targets. When the adjustment layer itself is cut or duplicated, the new one
  // gets the same list of targets.
  test("lets the halves of a clip, and those of an adjustment layer, keep what belongs to them", () => {
    const { AdjustmentLayer, AdjustTargets, Computed, Geometry } = world.components;
    const [clip, other] = [layer({ span: [0, 100] }), layer({ span: [0, 100] })];
    const adjustment = layer({ span: [0, 100] });
    // The helper makes each layer a rectangle, which an adjustment layer is not.
    detachComponent(world, adjustment, Geometry);
    attachComponent(world, adjustment, AdjustmentLayer);
    setComponent(world, adjustment, AdjustTargets, { eids: [clip, other] });
    Computed.localTime[scene] = 40;
    selectEntitiesOnly(world, [clip]);
    const [half] = oneStep(() => splitAtPlayhead(world));
    expect(AdjustTargets.eids[adjustment]).toEqual([clip, other, half]);
    selectEntitiesOnly(world, [adjustment]);
    const [second] = oneStep(() => splitAtPlayhead(world));
    expect(AdjustTargets.eids[second]).toEqual([clip, other, half]);
    selectEntitiesOnly(world, [adjustment]);
    const [copy] = oneStep(() => duplicateSelection(world));
    expect(AdjustTargets.eids[copy]).toEqual([clip, other, half]);
  });

  // One clip ends at 40 and the other begins there. A cut has to fall inside a clip, as it would
  // otherwise leave a piece of no length, so nothing happens and no step is added.
  test("leaves clips alone that the playhead does not cut", () => {
    selectEntitiesOnly(world, [layer({ span: [0, 40] }), layer({ span: [40, 90] })]);
    world.components.Computed.localTime[scene] = 40;
    const steps = world.history.undoCount;
    splitAtPlayhead(world);
    expect(world.history.undoCount).toBe(steps);
  });
});

describe("copies", () => {
  // Creation, stacking and selection each have a different order here. Only the stacking order,
  // set through the item index, may decide how the copies lie. The nested layer is copied without
  // its parent and ends up in front, as its parent stood in front of the others.
  test("lie on each other as their originals do, whatever came first and was selected first", () => {
    const { ItemIndex, Name } = world.components;
    const [back, front, middle] = ["back", "front", "middle"].map((name) => layer({ name }));
    const inside = layer({ parent: layer(), name: "inside" });
    for (const [index, eid] of [back, middle, front].entries()) setComponent(world, eid, ItemIndex, index);
    const target = frame(3000);
    selectEntitiesOnly(world, [inside, front, back, middle] as number[]);
    copySelection(world);
    selectEntitiesOnly(world, [target]);
    pasteEntities(world);
    expect(stackingOrderOf(world, target).map((eid) => Name[eid])).toEqual([
      "back",
      "middle",
      "front",
      "inside",
    ]);
  });

  test.each([
    { playhead: 40, onSequence: false, expected: [30, 60] },
    { playhead: 100, onSequence: false, expected: [100, 130] },
    // Neither it nor what follows is cut for it.
    { playhead: 40, onSequence: true, expected: [60, 90] },
    { playhead: 30, onSequence: true, expected: [30, 60] },
    { playhead: 100, onSequence: true, expected: [100, 130] },
  ])(
    "of clips are pasted where the playhead at $playhead meets them",
    ({ playhead, onSequence, expected }) => {
      // The original plays from 30 to 60. Off a sequence, a playhead at 40 lies within it and the
      // copy takes the same time, while at 100 the copy begins at the playhead. On a sequence two
      // clips can't overlap: at 40 the copy goes behind the original, and at 30 it takes its place
      // and the original moves.
      const { Computed, Sequential } = world.components;
      const row = onSequence ? layer() : scene;
      if (onSequence) attachComponent(world, row, Sequential);
      const clip = layer({ parent: row, span: [30, 60] });
      selectEntitiesOnly(world, [clip]);
      copySelection(world);
      world.selection.scene = scene;
      Computed.localTime[scene] = playhead;
      pasteEntities(world);
      const [copy] = selected();
      expect([Computed.start[copy!], Computed.end[copy!]]).toEqual(expected);
      if (onSequence) expect(Computed.duration[clip]).toBe(30);
    },
  );

  // Each clip lasts 50 frames. With the middle one gone, frames 50 to 100 are free. Pasted at 0 it
  // pushes the first clip into exactly that gap, so the third has no need to move from 100.
  test("of clips that are cut and pasted before another one change places with it", () => {
    const { Computed } = world.components;
    const row = layer();
    attachComponent(world, row, world.components.Sequential);
    const clips = [0, 50, 100].map((start) => layer({ parent: row, span: [start, start + 50] }));
    selectEntitiesOnly(world, [clips[1]!]);
    // Copied first, since deleting takes the clip out of the selection. What was copied has to
    // remain usable after its original is deleted.
    copySelection(world);
    deleteSelection(world);
    world.selection.scene = scene;
    Computed.localTime[scene] = 0;
    const [moved] = oneStep(() => pasteEntities(world));
    expect([moved, clips[0], clips[2]].map((clip) => Computed.start[clip!])).toEqual([0, 50, 100]);
  });

  // Layers that are still being generated are dropped both when selected themselves and when they
  // lie inside a copied group, whose copy then holds one layer instead of two. If nothing else was
  // selected, copying reports that there was nothing to copy.
  test("leave out what still waits for its picture", () => {
    const [picture, waiting] = [layer({ x: 10 }), layer()];
    const group = layer();
    const inside = [layer({ parent: group, x: 20 }), layer({ parent: group })];
    for (const eid of [waiting, inside[1]!]) attachComponent(world, eid, world.components.Generating);
    selectEntitiesOnly(world, [picture, waiting, group]);
    oneStep(() => duplicateSelection(world));
    const [copy, groupCopy, ...others] = selected();
    expect([at(copy!), stackingOrderOf(world, groupCopy!).map(at), others]).toEqual([[10, 0], [[20, 0]], []]);
    selectEntitiesOnly(world, [waiting]);
    expect(copySelection(world)).toBe(false);
  });

  // The copy keeps the position (10, 0) and is stacked directly above its original, below the
  // other layer. The second duplication has no selection of its own set up: it works on the one
  // that undo restored.
  test("lie on their originals in a frame, and undo selects those again", () => {
    const [a, b] = [layer({ x: 10 }), layer({ x: 20 })];
    selectEntitiesOnly(world, [a]);
    oneStep(() => duplicateSelection(world));
    world.history.undo();
    expect(selected()).toEqual([a]);
    duplicateSelection(world);
    const [copy] = selected();
    expect(at(copy)).toEqual([10, 0]);
    expect(stackingOrderOf(world, scene)).toEqual([a, copy, b]);
  });

  // The copy of the clip from 10 to 40 lasts 30 frames and begins at 40. Only 10 frames are free
  // before the next clip at 50, so what follows moves by the missing 20: from 50 to 70 and from
  // 100 to 120.
  test("of clips on a sequence play after their originals, and the next ones after them", () => {
    const { Computed } = world.components;
    const clips = [layer({ span: [10, 40] }), layer({ span: [50, 80] }), layer({ span: [100, 110] })];
    selectEntitiesOnly(world, clips);
    groupSelection(world, true);
    selectEntitiesOnly(world, [clips[0]]);
    duplicateSelection(world);
    expect([...clips, ...selected()].map((clip) => Computed.start[clip])).toEqual([10, 70, 120, 40]);
  });

  // The frames reach from 0 to 1920 and from 2000 to 3920, so the copy has to begin beyond 3920
  // and not merely beside its original. The layer selected along with its frame is copied as part
  // of it, which leaves one selected copy. That copy is also opened.
  test("of frames find room beside all others and have keys of their own", () => {
    frame(2000);
    setComponent(world, scene, world.components.Key, "velk:frame-abcdef");
    selectEntitiesOnly(world, [scene, layer()]);
    duplicateSelection(world);
    const [copy] = selected();
    expect(at(copy)[0]).toBeGreaterThan(2000 + 1920);
    expect(world.selection.scene).toBe(copy);
    // The prefix of the key is kept and the rest has to differ, as two frames must not share a
    // key.
    expect(world.components.Key[copy]).toMatch(/^velk:frame-(?!abcdef)/);
  });

  // While the selection is a plain layer, the copy goes to the parent of its original. After
  // another frame is selected, the same clipboard is pasted there at the same position.
  test("are pasted into the selected frame, else beside their originals", () => {
    const a = layer({ x: 10 });
    const other = frame(2000);
    selectEntitiesOnly(world, [a]);
    expect(copySelection(world)).toBe(true);
    const [copy] = oneStep(() => pasteEntities(world));
    expect(parentOf(world, copy)).toBe(scene);
    selectEntitiesOnly(world, [other]);
    pasteEntities(world);
    expect([parentOf(world, selected()[0]), at(selected()[0])]).toEqual([other, [10, 0]]);
  });

  // The scene that is pasted is 400 wide and goes into one of 1920, so it is centred at (1920 -
  // 400) / 2 = 760. Both are equally high, which leaves y at 0. Its Delay is the playhead, 40.
  test("play from the playhead on when they are scenes that go into the selected one", () => {
    const { Computed, Delay } = world.components;
    const other = frame(3000, 400);
    selectEntitiesOnly(world, [other]);
    copySelection(world);
    selectEntitiesOnly(world, [scene]);
    Computed.localTime[scene] = 40;
    const [copy] = oneStep(() => pasteEntities(world));
    expect([parentOf(world, copy), Delay[copy], at(copy)]).toEqual([scene, 40, [760, 0]]);
  });

  // Pasted while it is itself selected, the inner scene is not put into itself but onto the
  // canvas. A Delay of 30 made sense only within the outer scene, so the copy drops it and the
  // original keeps it.
  test("begin at once when they are scenes that began late in another one", () => {
    const { Delay } = world.components;
    const inner = frame(0);
    moveToParent(world, inner, scene);
    setComponent(world, inner, Delay, 30);
    selectEntitiesOnly(world, [inner]);
    copySelection(world);
    pasteEntities(world);
    const [copy] = selected();
    expect([parentOf(world, copy), Delay[copy], Delay[inner]]).toEqual([null, 0, 30]);
  });

  // At y = 1480 the group would lie below a frame that is 1080 high. It is centred instead: (1920
  // - 100) / 2 = 910 and (1080 - 100) / 2 = 490.
  test("in a group are brought into sight in a lower frame", () => {
    selectEntitiesOnly(world, [layer({ x: 80, y: 1480 })]);
    selectEntitiesOnly(world, [groupSelection(world)!]);
    copySelection(world);
    selectEntitiesOnly(world, [frame(2000)]);
    pasteEntities(world);
    expect(at(selected()[0])).toEqual([910, 490]);
  });

  test("from another project go into the open frame, where they can be seen", () => {
    const far = layer({ x: 9000, parent: null });
    selectEntitiesOnly(world, [far]);
    copySelection(world);
    // The clipboard belongs to the page and outlives the world it was filled from. The entity
    // numbers of the first world mean nothing in this one, so pasting can't rely on the original
    // or its parent being there.
    world = createTestWorld("second");
    scene = frame(0);
    world.selection.scene = scene;
    pasteEntities(world);
    expect([parentOf(world, selected()[0]), at(selected()[0])]).toEqual([scene, [910, 490]]);
  });
});

describe("a transition", () => {
  const { DISSOLVE, FADE_TO_BLACK } = TransitionType;
  const spans = (clips: readonly number[]) =>
    clips.map((clip) => [world.components.Computed.start[clip], world.components.Computed.end[clip]]);

  test("is offered where another clip begins at the end of one, and puts both into a sequence", () => {
    const { Sequential, Transition } = world.components;
    const ground = layer({ span: [0, 300] });
    // Let go a frame too early by hand.
    const [a, b, c] = [
      layer({ span: [0, 50] }),
      layer({ span: [49, 100] }),
      layer({ x: 5, span: [100, 130] }),
    ];
    // A clip is offered the one that begins where it ends, with one frame of tolerance: 49 still
    // counts for an end at 50. Nothing begins at 300 or at 130, so the ground and the last clip
    // get none.
    expect([ground, a, b, c].map((clip) => clipAfterCut(world, clip))).toEqual([null, b, c, null]);
    oneStep(() => addTransition(world, a, DISSOLVE));
    const sequence = parentOf(world, a)!;
    expect([hasComponent(world, sequence, Sequential), stackingOrderOf(world, sequence)]).toEqual([
      true,
      [a, b],
    ]);
    // The second clip is moved from 49 to 50 and keeps its 51 frames, so it now ends at 101 rather
    // than being trimmed to 100.
    expect(spans([a, b])).toEqual([
      [0, 50],
      [50, 101],
    ]);
    oneStep(() => addTransition(world, b, FADE_TO_BLACK));
    // The third clip joins the sequence that is already there instead of starting another. It
    // follows the new end at 101, with its 30 frames and its position kept. A transition is stored
    // on the clip it leads out of, so the last one has none.
    expect([stackingOrderOf(world, sequence), at(c), spans([c])]).toEqual([[a, b, c], [5, 0], [[101, 131]]]);
    expect([a, b, c].map((clip) => hasComponent(world, clip, Transition))).toEqual([true, true, false]);
  });
});

// The clip after b is not in b's own sequence but comes next in the one around it. For the two to
// pass into each other they need the same parent, so c is brought into the inner sequence and the
// outer one keeps only that.
test("a transition leads out of a sequence into the clip behind it in the sequence around both", () => {
  const [a, b, c] = [layer({ span: [0, 50] }), layer({ span: [50, 90] }), layer({ span: [90, 120] })];
  selectEntitiesOnly(world, [a, b]);
  const inner = groupSelection(world, true)!;
  selectEntitiesOnly(world, [inner, c]);
  const outer = groupSelection(world, true)!;
  oneStep(() => addTransition(world, b, TransitionType.DISSOLVE));
  expect([stackingOrderOf(world, inner), stackingOrderOf(world, outer)]).toEqual([[a, b, c], [inner]]);
});

test("what was deleted is selected again once it is back", () => {
  const gone = layer({});
  selectEntitiesOnly(world, [gone]);
  deleteSelection(world);
  expect(selected()).toEqual([]);
  world.history.undo();
  expect(selected()).toEqual([gone]);
  world.history.redo();
  expect(selected()).toEqual([]);
});

describe("paths", () => {
  // Lists the keyframes as pairs of time and value. Null means there is no track for the channel,
  // which differs from a track without keyframes.
  const keys = (eid: number, channel: string) => {
    const track = findKeyframeTrack(world, eid, channel);
    const { time, value } = world.components.Keyframe;
    return track === null ? null : keyframesOf(world, track).map((key) => [time[key], value[key]]);
  };
  const fly = (eid: number) => {
    for (const [time, value] of [
      [0, 0],
      [30, 300],
    ])
      setKeyframe(world, eid, "position.x", { time, value });
  };

  // The group stands at (100, 200), so both keys lose 100, although the playhead at 15 lies
  // between them. The y channel was never animated and must not get a track from a mere shift.
  test("go along whole into a moved, a turned and a scaled group, and come back out of it", () => {
    const [flying, still] = [layer({ x: 300, y: 50 }), layer({ x: 100, y: 200 })];
    fly(flying);
    world.components.Computed.localTime[scene] = 15;
    selectEntitiesOnly(world, [still]);
    const group = groupSelection(world)!;
    const { Rotation, UniformScale, Pivot } = world.components;
    reparentInPlace(world, flying, group);
    expect(keys(flying, "position.x")).toEqual([
      [0, -100],
      [30, 200],
    ]);
    expect(keys(flying, "position.y")).toBeNull();
    // Taken out before the group is turned, so that the second move starts from the original path
    // again.
    reparentInPlace(world, flying, scene);
    setComponent(world, group, Pivot, { x: 0, y: 0 });
    setComponent(world, group, Rotation, 90);
    setComponent(world, group, UniformScale, 2);
    settleSubtree(world, group);
    reparentInPlace(world, flying, group);
    // Upwards in the group is to the right on the canvas.
    const [[, first], [, last]] = keys(flying, "position.y")! as [number[], number[]];
    // A path of 300 to the right becomes 150 upwards inside a group that is turned by 90 degrees
    // and twice as large, hence -150. Comparing the two ends with each other leaves out where the
    // group stands.
    expect(last! - first!).toBeCloseTo(-150);
    reparentInPlace(world, flying, scene);
    expect(keys(flying, "position.x")).toEqual([
      [0, 0],
      [30, 300],
    ]);
  });
});

describe("pasting", () => {
  // The music comes from no sequence, so it lands in the frame although a sequence is selected,
  // and that sequence keeps its two clips. A clip that comes from a sequence is accepted.
  test("puts onto a selected sequence only clips of sequences", () => {
    const clips = [layer({ span: [0, 100] }), layer({ span: [100, 200] })];
    const music = layer({ span: [0, 200] });
    selectEntitiesOnly(world, clips);
    const sequence = groupSelection(world, true)!;
    for (const [copied, lands] of [
      [music, scene],
      [clips[0]!, sequence],
    ] as const) {
      selectEntitiesOnly(world, [copied]);
      copySelection(world);
      selectEntitiesOnly(world, [sequence]);
      pasteEntities(world);
      expect(selected().map((eid) => parentOf(world, eid))).toEqual([lands]);
      if (copied === music) expect(stackingOrderOf(world, sequence)).toEqual(clips);
    }
  });

  // The original lies in the first frame, but the second one is open and a layer in it is
  // selected, so the copy goes there. It comes without the layers it masked and therefore has to
  // arrive as an ordinary layer.
  test("goes into the scene that is open, and a mask then masks nothing", () => {
    const [mask, other] = [layer({ x: 20 }), layer({ x: 40 })];
    selectEntitiesOnly(world, [mask, other]);
    useSelectionAsMask(world);
    selectEntitiesOnly(world, [mask]);
    copySelection(world);
    const second = frame(3000);
    world.selection.scene = second;
    const beside = layer({ parent: second });
    selectEntitiesOnly(world, [beside]);
    pasteEntities(world);
    const [copy] = selected();
    expect([parentOf(world, copy!), hasComponent(world, copy!, world.components.IsMask)]).toEqual([
      second,
      false,
    ]);
  });
});

test.each([
  ["dragged out", (inner: number) => reparentInPlace(world, inner, null)],
  [
    "pasted there",
    (inner: number) => {
      selectEntitiesOnly(world, [inner]);
      copySelection(world);
      selectEntitiesOnly(world, []);
      pasteEntities(world);
    },
  ],
])(
  "a scene that is %s begins with the first thing in it, also what lay before its beginning",
  (_how, take) => {
    const { Computed, Delay } = world.components;
    const inner = frame(0);
    moveToParent(world, inner, scene);
    setComponent(world, inner, Delay, 60);
    // Counted from the scene's beginning, the two layers start at -30 and 10. On its own the scene
    // has to begin with the earlier one, so both move by 30 and start at 0 and 40.
    for (const start of [-30, 10]) layer({ parent: inner, span: [start, start + 50] });
    world.history.transaction("Take out", () => take(inner));
    // Dragged out, this is the scene itself, and pasted it is the copy. Either way it is the one
    // thing on the canvas beside the frame of the test.
    const alone = stackingOrderOf(world, null).find((eid) => eid !== scene)!;
    expect(stackingOrderOf(world, alone).map((eid) => Computed.start[eid])).toEqual([0, 40]);
  },
);

test.each([
  ["begins in it and is longer", [20, 170], [20, 60]],
  ["lasts all the time", [0, 300], [10, 60]],
  ["belongs to another time", [200, 220], [10, 30]],
  ["begins at its very end", [55, 205], [30, 60]],
])("what is put into a clip and %s plays within that and the free room behind it", (_how, span, left) => {
  // The clip shows something from 10 to 50 and the next begins at 60, so the title has to fit
  // between 10 and 60. From 20 to 170 it is cut at 60. From 200 to 220 it keeps its 20 frames and
  // begins at 10. From 55 it would have just 5 frames left, so it is moved back to 30.
  const { Computed, Sequential } = world.components;
  const [row, intro] = [layer(), frame(0)];
  let [own, next] = [0, 0];
  // Step by step they would make room for each other before they have their times.
  world.history.untrack(() => {
    attachComponent(world, row, Sequential);
    moveToParent(world, intro, row);
    own = layer({ parent: intro, span: [10, 50] });
    next = layer({ parent: row, span: [60, 100] });
  });
  const title = layer({ span: span as [number, number] });
  const spans = () => [title, own, next].map((eid) => [Computed.start[eid], Computed.end[eid]]);
  // Moving the title changes its parent as well as its times. The transaction gathers this into
  // the one step that is expected.
  oneStep(() => world.history.transaction("Put in", () => reparentInPlace(world, title, intro)));
  expect(spans()).toEqual([left, [10, 50], [60, 100]]);
});

// Neither the original start at 200 nor the playhead at 10 fits, since the inner scene begins at
// 60. The copy begins together with it, and the scene must not be pulled forward.
test("what is pasted into a scene that begins later begins with that", () => {
  const { Computed, Delay } = world.components;
  const inner = frame(0);
  world.history.untrack(() => {
    moveToParent(world, inner, scene);
    setComponent(world, inner, Delay, 60);
  });
  selectEntitiesOnly(world, [layer({ span: [200, 230] })]);
  copySelection(world);
  Computed.localTime[scene] = 10;
  selectEntitiesOnly(world, [inner]);
  const [copy] = oneStep(() => pasteEntities(world)) as [number];
  expect([parentOf(world, copy), Computed.start[copy], Computed.start[inner]]).toEqual([inner, 60, 60]);
});

// A layer of 200 frames would make the group longer and push the next clip away. Checking the
// group and its neighbour shows that the copy was fitted into the 50 frames instead.
test("what is pasted into a clip plays within that, too", () => {
  const { Computed, Group, Sequential } = world.components;
  const [row, group] = [layer(), layer()];
  let next = 0;
  world.history.untrack(() => {
    attachComponent(world, row, Sequential);
    attachComponent(world, group, Group);
    moveToParent(world, group, row);
    layer({ parent: group, span: [0, 50] });
    next = layer({ parent: row, span: [50, 100] });
  });
  selectEntitiesOnly(world, [layer({ span: [0, 200] })]);
  copySelection(world);
  selectEntitiesOnly(world, [group]);
  oneStep(() => pasteEntities(world));
  expect([group, next].map((eid) => [Computed.start[eid], Computed.end[eid]])).toEqual([
    [0, 50],
    [50, 100],
  ]);
});

// The clip and both titles play at the same time, which a sequence would not allow. So only the
// clip goes back into the row, while the titles move to the frame in front of it and keep their
// starts at 10 and 0.
test("layers that are seen together still are once their group is none, also where it was a clip", () => {
  const { Computed, Sequential } = world.components;
  const row = layer();
  const clips = [layer({ span: [0, 50] }), layer({ span: [50, 100] })] as const;
  world.history.untrack(() => {
    attachComponent(world, row, Sequential);
    for (const clip of clips) moveToParent(world, clip, row);
  });
  selectEntitiesOnly(world, [clips[0]]);
  const group = groupSelection(world)!;
  const titles: number[] = [];
  world.history.untrack(() => {
    for (const span of [
      [10, 40],
      [0, 50],
    ])
      titles.push(layer({ parent: group, span: span as [number, number] }));
  });
  selectEntitiesOnly(world, [group]);
  oneStep(() => ungroupSelection(world));
  expect([...clips, ...titles].map((eid) => Computed.start[eid])).toEqual([0, 50, 10, 0]);
  expect([stackingOrderOf(world, row), stackingOrderOf(world, scene)]).toEqual([
    [...clips],
    [row, ...titles],
  ]);
});

// A wrapper within the row would span from 0 to 150 and collide with the clip at 50. It therefore
// goes into the frame in front of the row, which keeps the middle clip, and the gap that opens
// before that clip is not closed.
test.each([
  ["group", () => void groupSelection(world)],
  ["scene", () => void frameSelection(world)],
])("a %s around clips that another one lies between leaves all where they play", (_what, wrap) => {
  const { Computed, Sequential } = world.components;
  const row = layer();
  const clips = [0, 50, 100].map((start) => layer({ span: [start, start + 50] })) as [number, number, number];
  world.history.untrack(() => {
    attachComponent(world, row, Sequential);
    for (const clip of clips) moveToParent(world, clip, row);
  });
  selectEntitiesOnly(world, [clips[0], clips[2]]);
  const [wrapper] = oneStep(wrap) as [number];
  expect(clips.map((clip) => Computed.start[clip])).toEqual([0, 50, 100]);
  expect([stackingOrderOf(world, row), stackingOrderOf(world, scene)]).toEqual([[clips[1]], [row, wrapper]]);
});

// Listing the layers beside their group would apply the adjustment to them twice.
test("an adjustment layer changes a group once, though its layers are selected, too", () => {
  const inside = [layer(), layer()];
  selectEntitiesOnly(world, inside);
  const group = groupSelection(world)!;
  selectEntitiesOnly(world, [group, ...inside]);
  expect(world.components.AdjustTargets.eids[addAdjustmentLayer(world)!]).toEqual([group]);
});

test("what moves in a group goes on doing so at its time once the group is a mask, and a plain shape covers all", () => {
  const { Computed, Rotation } = world.components;
  const iris = layer({ span: [60, 90] });
  setKeyframe(world, iris, "rotation", { time: 0, value: 0 });
  setComponent(world, iris, Rotation, 0);
  selectEntitiesOnly(world, [iris]);
  const moving = groupSelection(world)!;
  const plain = layer({ span: [30, 40] });
  // Without a Trim the shape has no length of its own. As a mask it then covers the picture's 300
  // frames and gives up its start at 30, whereas the animated one in the group must stay at 60 to
  // 90.
  detachComponent(world, plain, world.components.Trim);
  for (const mask of [moving, plain]) {
    const picture = layer({ span: [0, 300] });
    selectEntitiesOnly(world, [mask, picture]);
    oneStep(() => useSelectionAsMask(world));
  }
  expect([iris, plain].map((eid) => [Computed.start[eid], Computed.end[eid]])).toEqual([
    [60, 90],
    [0, 300],
  ]);
});

describe("what lasts to the end of its frame", () => {
  /** A title without a length of its own, in a frame of 600 frames. */
  function composed(...starts: number[]): number[] {
    const { Trim } = world.components;
    setComponent(world, scene, Trim, { start: 0, end: 600 });
    return starts.map((start) => {
      // The span of one frame serves only to set the Delay, as its Trim is replaced on the next
      // line by the mark for lasting to the end. That end is the frame's, which is why the frame
      // gets a fixed length first.
      const eid = layer({ span: [start, start + 1] });
      setComponent(world, eid, Trim, { start: 0, end: TRIM_TO_END });
      return eid;
    });
  }
  const span = (eid: number) => [world.components.Computed.start[eid], world.components.Computed.end[eid]];
  test.each([
    ["a group", () => void groupSelection(world)],
    ["a scene", () => void frameSelection(world)],
    ["a mask's group", () => void useSelectionAsMask(world)],
  ])("does so in %s, and comes back as it was", (_where, wrap) => {
    const titles = composed(0, 30);
    selectEntitiesOnly(world, titles);
    oneStep(wrap);
    expect(titles.map(span)).toEqual([
      [0, 600],
      [30, 600],
    ]);
    // Lengthening the frame afterwards tells a kept mark from a copied number: had wrapping
    // written 600 into the titles, they would not follow to 700. The same is checked once more
    // after the wrapper is gone.
    setComponent(world, scene, world.components.Trim, { end: 700 });
    expect(titles.map((eid) => span(eid)[1])).toEqual([700, 700]);
    ungroupSelection(world);
    expect(titles.map((eid) => span(eid)[1])).toEqual([700, 700]);
  });

  // Three photos that each last to the end can't play in turn for 600 frames apiece, so each gets
  // a third, 200 frames.
  test("shares the frame's time in a sequence", () => {
    const photos = composed(0, 0, 0);
    selectEntitiesOnly(world, photos);
    oneStep(() => groupSelection(world, true));
    expect(photos.map(span)).toEqual([
      [0, 200],
      [200, 400],
      [400, 600],
    ]);
  });

  // Within the group, or on the canvas, lasting to the end would mean a different end. The length
  // is therefore fixed at what it was: the title still plays from 30 to 600, though the group's
  // own content ends at 100, and the other lasts 600.
  test("keeps its length where the end lies elsewhere", () => {
    const [title, other] = composed(30, 0) as [number, number];
    const group = layer();
    attachComponent(world, group, world.components.Group);
    layer({ parent: group, span: [0, 100] });
    world.history.transaction("Move", () => reparentInPlace(world, title, group));
    world.history.transaction("Move", () => reparentInPlace(world, other, null));
    expect([span(title), world.components.Computed.duration[other]]).toEqual([[30, 600], 600]);
  });
});

test.each([
  ["a group", () => void groupSelection(world)],
  ["a sequence", () => void groupSelection(world, true)],
  ["a scene", () => void frameSelection(world)],
])("a clip that is put into %s goes on turning into the next one", (_what, wrap) => {
  const { Group, Sequential, Transition } = world.components;
  const row = layer();
  // The row is both a group and a sequence. The second clip is created but not kept in a variable;
  // it is there so that the transition has something to lead into.
  for (const kind of [Group, Sequential]) attachComponent(world, row, kind);
  const [clip] = [layer({ parent: row, span: [0, 50] }), layer({ parent: row, span: [50, 100] })];
  setComponent(world, clip, Transition, { type: TransitionType.DISSOLVE, duration: 12 });
  selectEntitiesOnly(world, [clip]);
  const [wrapper] = oneStep(wrap) as [number];
  const passes = () =>
    [wrapper, clip].map((eid) => hasComponent(world, eid, Transition) && Transition.duration[eid]);
  // The wrapper now stands beside the next clip, so the transition with its 12 frames has to sit
  // on it and no longer on the clip inside.
  expect(passes()).toEqual([12, false]);
  // A wrapper without the group component is not taken apart here, so for it the way back is not
  // checked.
  if (!hasComponent(world, wrapper, Group)) return;
  ungroupSelection(world);
  expect(passes()[1]).toBe(12);
});

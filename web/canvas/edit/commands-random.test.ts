/*
 * Builds documents from seeds, runs randomly picked commands on them and compares what is seen
 * before and after. A command answers which layers it may change, and all others that were visible
 * have to stay in place at the playhead and, where that can be expected, at a second moment. The
 * open scene in `world.selection.scene` and its entry in `Computed.localTime` are shared by nearly
 * all helpers, and `frame` has to run before computed values are read. A second test runs the same
 * command on two copies of a document, one with its animations removed, and compares what is
 * stored.
 */
import { type Random, seededRandom } from "@ground/basics";
import "@canvas/run/parts";
import { runTransformSystem } from "@canvas/run/transform-pass";
import {
  addAdjustmentLayer,
  addTransition,
  clipAfterCut,
  copySelection,
  duplicateSelection,
  groupSelection,
  pasteEntities,
  planUseAsMask,
  reparentInPlace,
  setClipEnd,
  setClipStart,
  splitAtPlayhead,
  ungroupSelection,
  unwrapSequence,
  useSelectionAsMask,
} from "@document/clips";
import { getCommand, performCommand } from "@document/commands";
import { nudgeKeyframes, setKeyframe } from "@document/keyframes";
import { runMotionSystem } from "@document/loop/motion-pass";
import { addTextAnimation, removeAllAnimations, TEXT_ANIMATION_PRESETS } from "@document/text-animator";
import { refreshLocalTimes } from "@document/time";
import { holdGroups, placeAtRest, placeOnCanvas } from "@document/transforms";
import { keyframesOf, owningLayerOf, valueAtRest } from "@document/world/animation";
import {
  ancestorsOf,
  appendChild,
  attachComponent,
  createEntity,
  type EditorWorld,
  entitySubtree,
  GeometryKind,
  hasComponent,
  isLayer,
  isLive,
  noneOf,
  parentOf,
  queryEntities,
  sceneAround,
  selectEntitiesOnly,
  setComponent,
  stackingOrderOf,
  TransitionType,
} from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { applyAffine, type Point, resizeEntity } from "@document/world/geometry";
import { serializeEntityRow } from "@document/world/rows";
import { expect, test } from "vitest";
import { alignSelection } from "./align";
import { keyStateOf, toggleKeys } from "./animated-value";
import {
  addTransformRow,
  makeScaleSeparate,
  makeScaleUniform,
  setLayerSide,
  toggleAnchorPosition,
} from "./transform";

/**
 * Commands in no sensible order, on layers that fly, lie in turned groups, sequences and late scenes. After each, whatever
 * it wasn't meant to change is seen where it was, and one undo brings back all that was there. While layers come and go,
 * they rest where they did.
 */

/** How many pairs of commands each seed tries. */
const PAIRS = Number(process.env.PAIRS) || 25;

/**
 * Both ends can come up: from 0 to 6 there are 6 - 0 + 1 = 7 values.
 */
const whole = (random: Random, low: number, high: number) => low + Math.floor(random() * (high - low + 1));
/**
 * An empty list would give undefined in spite of the type, so callers check lists that may be
 * empty before they pick.
 */
const pick = <T>(random: Random, list: readonly T[]): T => list[Math.floor(random() * list.length)]!;

// The document

interface Stage {
  world: EditorWorld;
  /**
   * Only the two outer scenes. One that lies inside another isn't listed here.
   */
  scenes: number[];
  /** Groups are scaled alike along both axes: what turns in them can go on turning outside. */
  isEven: boolean;
  /** Layers have entrances and exits, and the playhead stands in one of them. */
  isMoving: boolean;
}

/**
 * All draws come from one stream of random numbers, so an added or removed draw gives every seed
 * another document from there on.
 */
function addLayer(world: EditorWorld, parent: number | null, random: Random): number {
  const { Geometry, Position, Delay, Trim, Rotation, Name } = world.components;
  const layer = createEntity(world);
  setComponent(world, layer, Geometry, GeometryKind.RECT);
  setComponent(world, layer, Name, `Layer ${layer}`);
  setComponent(world, layer, Position, { x: whole(random, 0, 500), y: whole(random, 0, 400) });
  if (parent !== null) appendChild(world, layer, parent);
  resizeEntity(world, layer, { width: whole(random, 20, 200), height: whole(random, 20, 200) });
  if (random() < 0.3) setComponent(world, layer, Rotation, whole(random, -180, 180));
  if (random() < 0.4) setComponent(world, layer, Delay, whole(random, 0, 40));
  if (random() < 0.3) {
    const start = whole(random, 0, 20);
    // The end lies at least 20 after the start, so the span is never empty: a start of 20 ends
    // between 40 and 140.
    setComponent(world, layer, Trim, { start, end: start + whole(random, 20, 120) });
  }
  const { Anchor, AnchorPosition, Appearance, Flip, Offset, Pivot, Skew } = world.components;
  if (random() < 0.1) setComponent(world, layer, Flip, { x: -1, y: 1 });
  if (random() < 0.1) setComponent(world, layer, Anchor, { x: 0, y: 1 });
  if (random() < 0.1) attachComponent(world, layer, AnchorPosition);
  if (random() < 0.1) setComponent(world, layer, Pivot, { x: 10, y: 30 });
  if (random() < 0.1) setComponent(world, layer, Skew, { x: 20, y: 0 });
  if (random() < 0.1) setComponent(world, layer, Offset, { x: 30, y: -20 });
  if (random() < 0.1) setComponent(world, layer, Appearance, { opacity: 0.5 });
  if (random() < 0.4) animate(world, layer, random);
  return layer;
}

function animate(world: EditorWorld, layer: number, random: Random): void {
  const channels = pick(random, [
    ["position.x", "position.y"],
    ["position.x"],
    ["rotation"],
    ["scale"],
    ["position.x", "rotation"],
  ]);
  // The ranges don't meet, so the two keyframes of a channel are at least 10 apart and in order.
  const times = [whole(random, 0, 20), whole(random, 30, 90)];
  for (const channel of channels) {
    for (const time of times) {
      // A scale is a factor from 0.5 to 1.5, while positions and angles take whole numbers up to
      // 300.
      const value = channel === "scale" ? 0.5 + random() : whole(random, 0, 300);
      setKeyframe(world, layer, channel, { time, value });
    }
  }
}

const COMING_AND_GOING = ["fade", "grow", "spin", "rotate", "twist", "slide-left"];

/** Gives most layers an entrance, an exit or both, and puts the playhead into one of them. */
function comeAndGo(stage: Stage, random: Random): void {
  const { world, scenes } = stage;
  const presets = TEXT_ANIMATION_PRESETS.filter(({ id }) => COMING_AND_GOING.includes(id));
  for (const scene of scenes) {
    // `layersOf` looks into the open scene, so each scene has to be opened before its layers are
    // gathered. `buildStage` opens the first one again afterwards.
    world.selection.scene = scene;
    const moments: number[] = [];
    for (const layer of layersOf(stage)) {
      for (const side of ["in", "out"] as const) {
        // Drawn for each side by itself: about 49 in 100 layers get both, 42 get one and 9 get
        // none.
        if (random() < 0.3) continue;
        addTextAnimation(world, layer, pick(random, presets), side, whole(random, 5, 30));
        const { start, end } = world.components.Computed;
        const into = whole(random, 0, 6);
        // Up to 6 after the start for an entrance, or as far before the last moment for an exit.
        // An end of 100 gives 93 to 99.
        moments.push(side === "in" ? start[layer]! + into : end[layer]! - 1 - into);
      }
    }
    // Replaces the time that `buildStage` has set. A scene in which no layer got an animation
    // keeps that time.
    if (moments.length) world.components.Computed.localTime[scene] = Math.max(0, pick(random, moments));
  }
}

function buildStage(random: Random, isMoving: boolean): Stage {
  const world = createTestWorld();
  const { Scene, Position, Rotation, Scale, UniformScale, Delay } = world.components;
  const scenes: number[] = [];
  const isEven = random() < 0.6;
  const addScene = (parent: number | null, x: number) => {
    const scene = createEntity(world);
    setComponent(world, scene, world.components.Geometry, GeometryKind.RECT);
    attachComponent(world, scene, Scene);
    setComponent(world, scene, Position, { x, y: whole(random, 0, 60) });
    if (parent !== null) appendChild(world, scene, parent);
    resizeEntity(world, scene, { width: 900, height: 700 });
    return scene;
  };
  // The scenes are 900 wide and begin 1200 apart, so there are 300 px between them.
  for (const x of [0, 1200]) {
    const scene = addScene(null, x);
    scenes.push(scene);
    world.selection.scene = scene;
    for (let count = whole(random, 2, 4); count > 0; count--) addLayer(world, scene, random);
    const members = [
      addLayer(world, scene, random),
      addLayer(world, scene, random),
      addLayer(world, scene, random),
    ];
    selectEntitiesOnly(world, members);
    refreshLocalTimes(world);
    // The second argument is true in about 4 of 10 cases. Whether a sequence came of it is read
    // from the component below, and a sequence gets neither a turn nor a scale.
    const group = groupSelection(world, random() < 0.4)!;
    if (!hasComponent(world, group, world.components.Sequential)) {
      if (random() < 0.7) setComponent(world, group, Rotation, whole(random, -90, 90));
      // Uneven stages scale each axis by its own factor. Even ones use a single factor or none,
      // which is what the check at a second moment relies on.
      if (!isEven) setComponent(world, group, Scale, { x: 0.5 + random(), y: 0.5 + random() });
      else if (random() < 0.5) setComponent(world, group, UniformScale, 0.5 + random());
    }
    if (random() < 0.5) {
      // A scene within a scene, with a delay of its own, so that its layers run on another time
      // than those around it.
      const inner = addScene(scene, whole(random, 0, 300));
      setComponent(world, inner, Delay, whole(random, 0, 30));
      addLayer(world, inner, random);
      addLayer(world, inner, random);
    }
  }
  for (const scene of scenes) world.components.Computed.localTime[scene] = whole(random, 0, 100);
  const stage = { world, scenes, isEven, isMoving };
  if (isMoving) comeAndGo(stage, random);
  // Commands pick their layers from the open scene, so they begin in the first one, with nothing
  // selected.
  world.selection.scene = scenes[0]!;
  selectEntitiesOnly(world, []);
  // It keeps the last hundred steps only, and more of them couldn't be counted.
  world.history.clear();
  return stage;
}

/**
 * Has to follow each change of the playhead or of components before places are read. Times come
 * first, then the animated values, then the transforms that are made of them.
 */
function frame(world: EditorWorld): void {
  refreshLocalTimes(world);
  runMotionSystem(world);
  runTransformSystem(world);
}

// What is seen

const CORNERS = [
  [0, 0],
  [1, 0],
  [1, 1],
  [0, 1],
] as const;

/**
 * The corners keep the order of CORNERS and are compared one by one. A layer that was mirrored in
 * place therefore counts as moved, though its outline is the same.
 */
interface Seen {
  quad: Point[];
  opacity: number;
}

/**
 * A layer is out of sight as soon as anything above it is, so all its ancestors are asked too.
 */
function isSeen(world: EditorWorld, eid: number): boolean {
  const { Computed, Hidden } = world.components;
  return [eid, ...ancestorsOf(world, eid)].every(
    (above) => Computed.visibility[above] !== 0 && !hasComponent(world, above, Hidden),
  );
}

/** Where the visible layers lie on the canvas, or while they come and go, where they rest. */
function seenLayers({ world, isMoving }: Stage): Map<number, Seen> {
  const { Computed, Deleted, Geometry, IsMask, Scene } = world.components;
  const seen = new Map<number, Seen>();
  for (const eid of queryEntities(world, [Geometry, noneOf(Deleted, IsMask, Scene)])) {
    if (!isSeen(world, eid)) continue;
    // In an entrance or exit, the place on the canvas depends on how far the animation has come,
    // which a command may rightly change. There the place at rest is compared, and the opacity at
    // rest with it.
    const place = (isMoving ? placeAtRest : placeOnCanvas)(world, eid);
    const [width, height] = [Computed.width[eid] ?? 0, Computed.height[eid] ?? 0];
    // The unit corners are stretched to the layer's size before its transform is applied. For a
    // layer of 200 by 50, [1, 1] stands for the point 200, 50 in its own space.
    const quad = CORNERS.map(([x, y]) => applyAffine(place, x * width, y * height));
    const opacity = isMoving ? valueAtRest(world, eid, "opacity") : (Computed.opacity[eid] ?? 1);
    seen.set(eid, { quad, opacity });
  }
  return seen;
}

/** How far a layer may be off: what a command writes is rounded. */
const TOLERANCE_PX = 0.1;

/**
 * The corner that is furthest off counts. A turn about the centre shows this way, though the
 * centre stays where it was.
 */
const distance = (a: Seen, b: Seen): number =>
  Math.max(...a.quad.map(({ x, y }, at) => Math.hypot(x - b.quad[at]!.x, y - b.quad[at]!.y)));

const isAt = (a: Seen, b: Seen): boolean => distance(a, b) <= TOLERANCE_PX;

/**
 * Sorted, so that the order in which the query answers makes no difference to the comparison. An
 * undefined field is left out when the rows are turned into JSON.
 */
const rowsOf = (world: EditorWorld) =>
  queryEntities(world, [world.components.Computed, noneOf(world.components.Deleted)])
    // Which rows of the layer list are open is no step.
    .map((eid) => ({ ...serializeEntityRow(world, eid), Expanded: undefined }))
    .sort((a, b) => a.eid - b.eid);

// The commands

interface Command {
  /**
   * Shown in the log of a failure, and also matched against ABOUT_ANIMATIONS: a name changed here
   * has to be changed there.
   */
  name: string;
  /** At other moments than that of the playhead the layers may look otherwise. */
  looksAlikeNowOnly?: boolean;
  /**
   * Does its work on what it picks. Answers the layers that it was meant to change, with all in them; null where it found
   * nothing to do.
   */
  run(stage: Stage, random: Random): Iterable<number> | null;
}

/** Layers in the open scene that one could press, but no scenes. */
const layersOf = ({ world }: Stage): number[] =>
  entitySubtree(world, world.selection.scene!).filter(
    (eid) =>
      eid !== world.selection.scene &&
      isLayer(world, eid) &&
      isLive(world, eid) &&
      !hasComponent(world, eid, world.components.Scene),
  );

const isSequence = ({ world }: Stage, eid: number | null): boolean =>
  eid !== null && hasComponent(world, eid, world.components.Sequential);

/** Selects one to three layers with one parent. */
function selectSome(stage: Stage, random: Random, fits: (eid: number) => boolean = () => true): number[] {
  const { world } = stage;
  const layers = layersOf(stage).filter(fits);
  // Done before the early return, so that a command which runs all the same finds nothing
  // selected, rather than what an earlier one left.
  selectEntitiesOnly(world, []);
  if (!layers.length) return [];
  const first = pick(random, layers);
  // Each sibling joins with odds of 0.4, so five fitting layers under one parent give 1 + 4 × 0.4
  // = 2.6 on average.
  const siblings = layers.filter((eid) => parentOf(world, eid) === parentOf(world, first) && random() < 0.4);
  // The first layer is among its own siblings and may be drawn again, hence the set.
  const chosen = [...new Set([first, ...siblings])];
  selectEntitiesOnly(world, chosen);
  return chosen;
}

/** What adjustment layers among these change, with all in it. */
const adjustedBy = (world: EditorWorld, eids: readonly number[]): number[] =>
  eids
    .flatMap((eid) => entitySubtree(world, eid))
    .flatMap((eid) => world.components.AdjustTargets.eids[eid] ?? [])
    .flatMap((eid) => entitySubtree(world, eid));

const within = (world: EditorWorld, eids: readonly number[]): number[] => [
  ...eids.flatMap((eid) => entitySubtree(world, eid)),
  ...adjustedBy(world, eids),
];

/** Clips of sequences make room for one another: what happens to one of them may move the others on. */
const isPlain = (stage: Stage) => (eid: number) =>
  [eid, ...ancestorsOf(stage.world, eid)].every((above) => !isSequence(stage, above));

/** All in the sequence in which a layer plays in turn; nothing where it doesn't. */
const inSequenceOf = (stage: Stage, eid: number): number[] => {
  // Only what lies above the layer is asked. A sequence that isn't inside another one gives
  // nothing.
  const sequence = ancestorsOf(stage.world, eid).find((above) => isSequence(stage, above));
  return sequence === undefined ? [] : within(stage.world, [sequence]);
};

const isCutByPlayhead =
  ({ world }: Stage) =>
  (eid: number) => {
    const { Computed } = world.components;
    const now = Computed.localTime[world.selection.scene!]!;
    // Strict at both ends: a clip from 10 to 50 is cut from 11 to 49 in whole numbers, but not at
    // 10 or 50, where one half would be empty.
    return Computed.start[eid]! < now && now < Computed.end[eid]!;
  };

/**
 * The length and order of this list decide what a seed picks, so a new entry changes the runs of
 * all seeds. Each entry selects for itself and doesn't rely on what was selected before.
 */
const COMMANDS: Command[] = [
  {
    name: "nudge",
    run(stage, random) {
      const chosen = selectSome(stage, random, (eid) => !isSequence(stage, eid));
      performCommand(stage.world, getCommand("nudge"), pick(random, ["arrowleft", "shift+arrowdown"]));
      // What adjustment layers act on is included, as it may look different when the adjustment
      // layer has moved.
      return within(stage.world, chosen);
    },
  },
  {
    name: "align",
    run(stage, random) {
      const chosen = selectSome(stage, random, isPlain(stage));
      alignSelection(stage.world, pick(random, ["align-left", "align-center-vertical"] as const));
      return within(stage.world, chosen);
    },
  },
  {
    name: "group",
    run(stage, random) {
      const [first] = selectSome(stage, random);
      if (first === undefined) return null;
      // Asked before grouping, while the layer still has its old parents. Outside a sequence this
      // is empty, and then grouping may not move anything.
      const others = inSequenceOf(stage, first);
      groupSelection(stage.world);
      return others;
    },
  },
  {
    name: "ungroup",
    run(stage) {
      const { world } = stage;
      const { Group, Sequential, Deleted } = world.components;
      // Searches the whole document, not only the open scene. Deleted entities can still be found
      // by a query, so they are ruled out by name.
      const [group] = queryEntities(world, [Group, noneOf(Sequential, Deleted)]);
      if (group === undefined) return null;
      // Once the group is dissolved its ancestors can't be relied on, so they are read here.
      const others = inSequenceOf(stage, group);
      selectEntitiesOnly(world, [group]);
      ungroupSelection(world);
      return others;
    },
  },
  {
    name: "unwrap sequence",
    run({ world }) {
      const { Sequential, Deleted } = world.components;
      const [sequence] = queryEntities(world, [Sequential, noneOf(Deleted)]);
      if (sequence === undefined) return null;
      selectEntitiesOnly(world, [sequence]);
      unwrapSequence(world);
      // An empty answer is the strictest one: every layer has to stay where it was seen.
      return [];
    },
  },
  {
    name: "put into another parent",
    run(stage, random) {
      const { world } = stage;
      const [layer] = selectSome(stage, random);
      // A layer can't go into itself or into something that lies in it, as that would close a
      // ring. A hidden holder would take the layer out of sight, and a sequence would decide its
      // time.
      const holders = [world.selection.scene!, ...layersOf(stage)].filter(
        (eid) =>
          (eid === world.selection.scene || hasComponent(world, eid, world.components.Group)) &&
          !isSequence(stage, eid) &&
          isSeen(world, eid) &&
          // A trimmed group shows nothing beside its span.
          !hasComponent(world, eid, world.components.Trim) &&
          eid !== layer &&
          !ancestorsOf(world, eid).includes(layer!),
      );
      if (layer === undefined || !holders.length) return null;
      const parent = pick(random, holders);
      // It doesn't reach into another scene.
      const adjusts = hasComponent(world, layer, world.components.AdjustmentLayer);
      if (adjusts && sceneAround(world, layer) !== sceneAround(world, parent)) return null;
      // Taken before the move and settled after it, within the same transaction, so that moving
      // the layer and adjusting the groups are undone as one step.
      const settleGroups = holdGroups(world, [layer, ...stackingOrderOf(world, parent)]);
      world.history.transaction("Reparent", () => {
        reparentInPlace(world, layer, parent);
        settleGroups();
      });
      return [];
    },
  },
  {
    name: "duplicate in place",
    run(stage, random) {
      const chosen = selectSome(stage, random);
      // Without an offset the copies lie exactly on their originals. The comparison goes by the
      // layers that were there before, so it checks that the originals didn't move.
      duplicateSelection(stage.world, { offset: false });
      return adjustedBy(stage.world, chosen);
    },
  },
  {
    name: "copy and paste",
    run(stage, random) {
      const chosen = selectSome(stage, random, isPlain(stage));
      // What was copied before lay in another document.
      if (!copySelection(stage.world)) return null;
      // Pastes half of the time with nothing selected and half of the time with the scene
      // selected.
      selectEntitiesOnly(stage.world, random() < 0.5 ? [] : [stage.world.selection.scene!]);
      pasteEntities(stage.world);
      return adjustedBy(stage.world, chosen);
    },
  },
  {
    name: "split",
    run(stage, random) {
      const tests = [isPlain(stage), isCutByPlayhead(stage)];
      // Both tests have to hold: the playhead lies within the clip, and no sequence holds it,
      // where a split could move the clips that follow.
      const chosen = selectSome(stage, random, (eid) => tests.every((holds) => holds(eid)));
      if (!chosen.length) return null;
      splitAtPlayhead(stage.world);
      return [];
    },
  },
  {
    name: "transition",
    run(stage, random) {
      const [clip] = selectSome(stage, random, isPlain(stage));
      // This may answer null, yet the selection has already changed. That is harmless to the
      // comparison of rows only as long as selecting isn't stored in them, so nothing else is done
      // before this point.
      if (clip === undefined || clipAfterCut(stage.world, clip) === null) return null;
      addTransition(stage.world, clip, TransitionType.DISSOLVE);
      // What follows moves up to the end of the first clip.
      return null;
    },
  },
  {
    name: "delete",
    run(stage, random) {
      const chosen = selectSome(stage, random);
      // The others in a film close up.
      const gone = [...within(stage.world, chosen), ...chosen.flatMap((eid) => inSequenceOf(stage, eid))];
      performCommand(stage.world, getCommand("delete"));
      return gone;
    },
  },
  {
    name: "hide",
    run(stage, random) {
      const chosen = selectSome(stage, random);
      // Hidden layers drop out of what is seen and would be reported as gone if they weren't named
      // here.
      const gone = within(stage.world, chosen);
      performCommand(stage.world, getCommand("hide"));
      return gone;
    },
  },
  {
    name: "cut a whole group out",
    run(stage, random) {
      const { world } = stage;
      const groups = layersOf(stage).filter((eid) => hasComponent(world, eid, world.components.Group));
      if (!groups.length) return null;
      const members = stackingOrderOf(world, pick(random, groups));
      // The children are selected, not the group itself, so that it loses all its members in one
      // cut.
      selectEntitiesOnly(world, members);
      performCommand(world, getCommand("cut"));
      return within(world, members);
    },
  },
  {
    name: "trim",
    run(stage, random) {
      const { world } = stage;
      const { Computed } = world.components;
      const [clip] = selectSome(stage, random, isPlain(stage));
      if (clip === undefined) return null;
      // Reaches 10 beyond both ends, so that clips also get longer: one from 20 to 60 gets an edge
      // between 10 and 70. Below, anything under 0 becomes 0.
      const at = whole(random, Computed.start[clip]! - 10, Computed.end[clip]! + 10);
      const setEdge = pick(random, [setClipStart, setClipEnd]);
      world.history.transaction("Trim", () => setEdge(world, clip, Math.max(0, at)));
      return within(world, [clip]);
    },
  },
  {
    name: "use as mask",
    run(stage, random) {
      const { world } = stage;
      selectSome(stage, random, (eid) => !hasComponent(world, eid, world.components.IsMask));
      // Asked before the command runs, because the plan names the layer that will become the mask.
      // Only that one may go out of sight.
      const plan = planUseAsMask(world);
      if (!plan) return null;
      useSelectionAsMask(world);
      return within(world, [plan.mask]);
    },
  },
  {
    name: "adjust",
    run(stage, random) {
      const { world } = stage;
      const { AdjustmentLayer, IsMask } = world.components;
      const isAdjustable = (eid: number) =>
        isPlain(stage)(eid) && ![AdjustmentLayer, IsMask].some((mark) => hasComponent(world, eid, mark));
      const chosen = selectSome(stage, random, isAdjustable);
      // With nothing of the kind selected, all layers are adjusted.
      if (chosen.length === 0) return null;
      world.history.transaction("Adjust", () => {
        // Moving the adjustment layer within the same transaction keeps both changes one step for
        // undo.
        const adjustment = addAdjustmentLayer(world);
        if (adjustment !== null) setComponent(world, adjustment, world.components.Position, { x: 30, y: 20 });
      });
      return within(world, chosen);
    },
  },
  {
    name: "add keyframes",
    run(stage, random) {
      // One number can't hold what is scaled along each axis by itself.
      const isScaledEvenly = (eid: number) => !hasComponent(stage.world, eid, stage.world.components.Scale);
      const [layer] = selectSome(stage, random, isScaledEvenly);
      if (layer === undefined) return null;
      const names = pick(random, [
        ["position.x", "position.y"],
        ["rotation"],
        ["opacity"],
        ["scale"],
        ["offset.x", "offset.y"],
      ]);
      // Where one stands already, it goes.
      const isThere = names.some((name) => keyStateOf(stage.world, layer, name) === "active");
      toggleKeys(stage.world, layer, names);
      // New keyframes take the value that is there, so nothing may look different. One that is
      // removed can let the layer fall to another value, so then the layer itself is exempt.
      return isThere ? within(stage.world, [layer]) : [];
    },
  },
  {
    name: "scale each axis by itself, or both alike",
    looksAlikeNowOnly: true,
    run(stage, random) {
      const { world } = stage;
      const [layer] = selectSome(stage, random);
      if (layer === undefined) return null;
      const isAlike = valueAtRest(world, layer, "scale.x") === valueAtRest(world, layer, "scale.y");
      // Where the axes differ, one factor couldn't keep the look, so such a layer always gets
      // separate ones. Where they agree, either form is tried.
      (isAlike && random() < 0.5 ? makeScaleUniform : makeScaleSeparate)(world, layer);
      return [];
    },
  },
  {
    name: "place by the anchor, or turn about a pivot",
    run(stage, random) {
      const { world } = stage;
      const [layer] = selectSome(stage, random, (eid) => !isSequence(stage, eid));
      if (layer === undefined) return null;
      if (random() < 0.5) toggleAnchorPosition(world, layer);
      else addTransformRow(world, layer, "pivot");
      // Another anchor or pivot changes the numbers by which a layer is placed, but not where it
      // is seen.
      return [];
    },
  },
  {
    name: "set a side",
    run(stage, random) {
      const { world } = stage;
      const { AnchorPosition, Group, Scene } = world.components;
      const [layer] = selectSome(stage, random, (eid) =>
        [AnchorPosition, Group, Scene].every((mark) => !hasComponent(world, eid, mark)),
      );
      if (layer === undefined) return null;
      // A function, since the corner has to be worked out anew once the side has changed.
      const corner = () => applyAffine(placeAtRest(world, layer), 0, 0);
      const before = corner();
      setLayerSide(world, layer, pick(random, ["width", "height"]), whole(random, 5, 300));
      frame(world);
      const after = corner();
      // The layer is exempt from the general comparison because its size changes. That its top
      // left corner stays is therefore checked here.
      expect(Math.hypot(after.x - before.x, after.y - before.y)).toBeLessThan(TOLERANCE_PX);
      return within(world, [layer]);
    },
  },
  {
    name: "remove an animation",
    looksAlikeNowOnly: true,
    run(stage, random) {
      const { world } = stage;
      const tracks = queryEntities(world, [world.components.KeyframeTrack, noneOf(world.components.Deleted)]);
      if (!tracks.length) return null;
      // All keyframes of one track are selected, so the deletion takes the whole animation and not
      // a part of it. The layer has to keep the look it has at the playhead.
      selectEntitiesOnly(world, keyframesOf(world, pick(random, tracks)));
      performCommand(world, getCommand("delete"));
      return [];
    },
  },
  {
    name: "move keyframes",
    run(stage, random) {
      const { world } = stage;
      const { Deleted, Keyframe } = world.components;
      const keyframes = queryEntities(world, [Keyframe, noneOf(Deleted)]);
      if (!keyframes.length) return null;
      const keyframe = pick(random, keyframes);
      selectEntitiesOnly(world, [keyframe]);
      nudgeKeyframes(world, pick(random, [-10, -1, 1, 10]));
      // Other keyframe times may change the layer at any moment, so it is exempt with all that
      // lies in it.
      return within(world, [owningLayerOf(world, keyframe)!]);
    },
  },
];

/**
 * Leaves the playhead at the given time. Whoever looks at another moment has to go back
 * afterwards.
 */
function seenAt(stage: Stage, time: number): Map<number, Seen> {
  const { world } = stage;
  world.components.Computed.localTime[world.selection.scene!] = time;
  frame(world);
  return seenLayers(stage);
}

function differences(before: Map<number, Seen>, after: Map<number, Seen>, changed: Set<number>): string[] {
  // Goes by the layers seen before. Those that a command adds are not checked by themselves, so
  // copies and new groups raise no fault.
  return [...before].flatMap(([eid, was]) => {
    if (changed.has(eid)) return [];
    // Of a clip that was cut, the other half plays from there on.
    const isOther = ([other, seen]: [number, Seen]) => !before.has(other) && isAt(was, seen);
    // The layer itself comes first. Only if it is out of sight may a new layer in the same place
    // stand in for it.
    const now = after.get(eid) ?? [...after].find(isOther)?.[1];
    if (!now) return `${eid} is gone`;
    if (!isAt(was, now)) return `${eid} is ${distance(was, now).toFixed(2)} px away`;
    // Reached only when the place is right, so a layer gives one sentence at most.
    return Math.abs(was.opacity - now.opacity) > 0.001 ? `${eid} has another opacity` : [];
  });
}

/** Runs one command and answers what is wrong after it, in sentences. */
function tryCommand(stage: Stage, command: Command, random: Random): string[] {
  const { world } = stage;
  const now = world.components.Computed.localTime[world.selection.scene!]!;
  const other = whole(random, 0, 100);
  const laterBefore = seenAt(stage, other);
  // The present moment is looked at last, so that the playhead stands there again when the command
  // runs.
  const before = seenAt(stage, now);
  const rows = rowsOf(world);
  // Compared with the count after the command. This works only while the history is below its
  // limit, which is why the stage clears it.
  const steps = world.history.undoCount;
  const meant = command.run(stage, random);
  frame(world);
  const faults: string[] = [];
  // Null skips the comparison of what is seen, but the steps and the undo are still checked. An
  // empty list compares every layer.
  if (meant) {
    const changed = new Set(meant);
    faults.push(...differences(before, seenLayers(stage), changed));
    const later =
      stage.isEven && !command.looksAlikeNowOnly
        ? differences(laterBefore, seenAt(stage, other), changed)
        : [];
    faults.push(...later.map((fault) => `${fault} at ${other} instead of ${now}`));
    // The look at the other moment has moved the playhead, and the next command has to start from
    // where this one did.
    seenAt(stage, now);
  }
  // No step at all is fine, as a command may have found nothing to do. Two or more would take the
  // user several undos.
  const made = world.history.undoCount - steps;
  if (made > 1) faults.push(`${made} steps`);
  if (made === 1) {
    world.history.undo();
    const undone = rowsOf(world);
    if (JSON.stringify(undone) !== JSON.stringify(rows)) faults.push("undo left something");
    // Brings the change back, so that the next command works on what this one left.
    world.history.redo();
    frame(world);
  }
  return faults;
}

test.each([
  [1, false],
  [2, false],
  [3, false],
  [4, false],
  [5, true],
  [6, true],
])("commands change what they are meant to (seed %i, layers come and go: %s)", (seed, isMoving) => {
  for (let pair = 0; pair < PAIRS; pair++) {
    // The factor keeps the seeds apart: seed 1 begins at 100003 and seed 2 at 200006, so no pair
    // is tried twice while there are fewer than 100003 of them.
    const random = seededRandom(seed * 100_003 + pair);
    const stage = buildStage(random, isMoving);
    frame(stage.world);
    const log: string[] = [];
    for (let at = 0; at < 2; at++) {
      const command = pick(random, COMMANDS);
      log.push(command.name);
      // The pair and the log stand on both sides, so they never fail, but a failure shows which
      // commands led to it.
      expect({ pair, log, faults: tryCommand(stage, command, random) }).toEqual({ pair, log, faults: [] });
    }
  }
});

/** These look for keyframes, also those of animations, or keep the time in which an animation plays. */
const ABOUT_ANIMATIONS = ["remove an animation", "move keyframes", "use as mask"];

/** All that is stored but animations, without the numbers that they count in. */
function storedApartFromAnimations(world: EditorWorld): string {
  const { Computed, Deleted, TextAnimator } = world.components;
  // Rows below a text animator belong to its animation too, so it is enough that any ancestor has
  // one.
  const isOfAnimation = (eid: number) =>
    [eid, ...ancestorsOf(world, eid)].some((above) => hasComponent(world, above, TextAnimator));
  const rows = queryEntities(world, [Computed, noneOf(Deleted)])
    .filter((eid) => !isOfAnimation(eid))
    .sort((a, b) => a - b)
    .map((eid) => {
      // Left out because they may differ between two worlds in which other entities came and went.
      // The rows are sorted before this, while their numbers are still there.
      const {
        eid: _,
        id,
        velkEntityId,
        ChildOf,
        Expanded,
        ItemIndex,
        ...row
      } = serializeEntityRow(world, eid);
      return row;
    });
  // Rounded to steps of 0.02, so that tiny differences in computing don't count: 12.347 becomes
  // 12.34.
  return JSON.stringify(rows, (_, value) =>
    typeof value === "number" ? Math.round(value * 50) / 50 : value,
  );
}

test("commands store the same whether layers come and go at that moment or not", () => {
  const commands = COMMANDS.filter(({ name }) => !ABOUT_ANIMATIONS.includes(name));
  for (let pair = 0; pair < 2 * PAIRS; pair++) {
    const [moving, still] = [true, false].map((comesAndGoes) => {
      const random = seededRandom(700_001 + pair);
      // Both copies are built with animations, and one loses them afterwards. Built without them,
      // it would use up fewer random numbers, and the two would differ in more than their
      // animations.
      const stage = buildStage(random, true);
      const { world, scenes } = stage;
      for (const scene of comesAndGoes ? [] : scenes)
        for (const layer of entitySubtree(world, scene)) removeAllAnimations(world, layer);
      // Removing the animations may have left steps behind, which are no part of what is compared.
      world.history.clear();
      frame(world);
      // Both copies have drawn equally often up to here, so they get the same command.
      const command = pick(random, commands);
      command.run(stage, random);
      return { pair, command: command.name, stored: storedApartFromAnimations(world) };
    });
    expect(moving).toEqual(still);
  }
});

import { layerMotion } from "@document/loop/motion-pass";
import {
  ensureKeyframeTrack,
  evaluateChannelKeyframes,
  findKeyframeTrack,
  getChannelTable,
  isScaledAsWhole,
  keyframesOf,
  type PropertyName,
  replaceTrackKeyframes,
  valueAtRest,
  valueSetLast,
} from "@document/world/animation";
import {
  appendChild,
  type Component,
  createEntity,
  detachComponent,
  type EditorWorld,
  hasComponent,
  isLive,
  setComponent,
  suspend,
} from "@document/world/core";
import {
  type Affine,
  applyAffine,
  invertAffine,
  moveAlongAxis,
  multiplyAffine,
  type Point,
  transformedRectBounds,
  translationAffine,
} from "@document/world/geometry";
import { layerParts, linearNow, positionForAnchor } from "./at-rest";
import { updateContainerSize } from "./container";
import { originFromPosition, transformOrigin, updateLocalTransform } from "./local";

/**
 * How layers are put elsewhere. A place with keyframes has the number that was set last, the one at which it rests at the
 * playhead, and a path that goes through that. Whoever moves a layer means where it rests now, and whoever puts it into
 * another parent means all of its path.
 */

const AXES = ["x", "y"] as const;

/** Where the position of a layer stands at the playhead while nothing comes or goes. */
export const positionAtRest = (world: EditorWorld, eid: number): Point => ({
  x: valueAtRest(world, eid, "position.x"),
  y: valueAtRest(world, eid, "position.y"),
});

/**
 * Works out what is shown of a layer at the playhead, and its matrix, for an edit that goes on before the next frame.
 * Its times must be known.
 */
export function refreshShown(world: EditorWorld, eid: number): void {
  const { evaluation } = layerMotion;
  if (evaluation) {
    evaluation.clearLayerTilts(world, eid);
    evaluation.evaluateEntityMotion(world, eid);
    for (const child of world.entities.children[eid] ?? [])
      if (isLiveAnimator(world, child)) evaluation.applyLayerTextAnimator(world, child);
  }
  updateLocalTransform(world, eid);
}

const isLiveAnimator = (world: EditorWorld, eid: number): boolean =>
  hasComponent(world, eid, world.components.TextAnimator) && isLive(world, eid);

/** How wide and how high a layer is in its parent, turned and scaled as it rests at the playhead. */
export function extentAtRest(world: EditorWorld, eid: number): { width: number; height: number } {
  const { width, height } = world.components.Computed;
  const box = transformedRectBounds(linearNow(world, eid), width[eid] ?? 0, height[eid] ?? 0);
  return { width: box.maxX - box.minX, height: box.maxY - box.minY };
}

/** The position with which a layer of a given size has its middle at a point of its parent's space. */
export function positionForMiddle(
  world: EditorWorld,
  eid: number,
  at: Point,
  { width, height }: { width: number; height: number },
): Point {
  const origin = transformOrigin(world, eid, width, height);
  const apart = applyAffine(linearNow(world, eid), origin.x - width / 2, origin.y - height / 2);
  return positionForAnchor(world, eid, { x: at.x + apart.x, y: at.y + apart.y }, origin);
}

/** Moves a layer from where it rests now: one that flies gets a keyframe at the playhead. */
export function moveAtPlayhead(world: EditorWorld, eid: number, by: Point): void {
  const from = positionAtRest(world, eid);
  const change: Partial<Point> = {};
  for (const axis of AXES) if (by[axis]) change[axis] = from[axis] + by[axis];
  if (change.x === undefined && change.y === undefined) return;
  setComponent(world, eid, world.components.Position, change);
  refreshShown(world, eid);
}

/** Moves a layer by a distance, its whole path included. */
export function shiftPosition(world: EditorWorld, eid: number, by: Point): void {
  for (const axis of AXES) {
    const value = valueSetLast(world, eid, `position.${axis}`) + by[axis];
    if (by[axis]) moveAlongAxis(world, eid, axis, value, { by: by[axis] });
  }
  if (by.x || by.y) refreshShown(world, eid);
}

/** Finer than people write: half a hundredth of a degree can be seen at the far end of a large layer. */
const fourDecimals = (value: number): number => Math.round(value * 10_000) / 10_000 + 0;
const isNear = (a: number, b: number): boolean => Math.abs(a - b) < 0.00005;
const isUpright = ({ a, b, c, d }: Affine): boolean =>
  isNear(a, 1) && isNear(b, 0) && isNear(c, 0) && isNear(d, 1);

/**
 * Gives a layer that went from one parent to another the look that it had, at the playhead and on its whole path.
 * `change` takes points of the old parent's space into the new one's. An adjustment layer goes on doing to its targets
 * what it did.
 */
export function takeOverTransform(world: EditorWorld, eid: number, change: Affine): void {
  // A parent scaled to nothing has no way into its space.
  if (!Object.values(change).every(Number.isFinite)) return;
  const { AdjustmentLayer, Offset, Position } = world.components;
  const turned = linearNow(world, eid);
  const old = transformOrigin(world, eid);
  // A sequence is as large as its new parent, and turns about its middle.
  updateContainerSize(world, eid);
  const origin = transformOrigin(world, eid);
  const placed = (point: Point): Point => originFromPosition(world, eid, point);
  const linear = { ...change, e: 0, f: 0 };
  // Its matrix moves points of the parent's space: they come from the new one now.
  const adjusts = hasComponent(world, eid, AdjustmentLayer);
  const kept = adjusts ? applyAffine(invertAffine(change), origin.x, origin.y) : origin;
  const apart = applyAffine(turned, kept.x - old.x, kept.y - old.y);
  /** From the position to where the new origin lies, before and after. */
  const from = { x: placed(old).x + apart.x, y: placed(old).y + apart.y };
  const to = placed(origin);
  if (isUpright(change)) {
    const x = fourDecimals(change.e + from.x - to.x);
    const y = fourDecimals(change.f + from.y - to.y);
    shiftPosition(world, eid, { x, y });
    return;
  }
  const seen = multiplyAffine(linear, turned);
  turnTo(world, eid, adjusts ? multiplyAffine(seen, invertAffine(linear)) : seen);
  if (isMoved(world, eid, "offset")) mapPath(world, eid, "offset", Offset, linear);
  const before = translationAffine(from.x, from.y);
  const after = translationAffine(-to.x, -to.y);
  mapPath(world, eid, "position", Position, [after, change, before].reduce(multiplyAffine));
  refreshShown(world, eid);
}

/** Turns, skews and scales a layer so that it lies as the matrix says at the playhead; what is animated goes along. */
function turnTo(world: EditorWorld, eid: number, matrix: Affine): void {
  const { Rotation, Scale, Skew, UniformScale } = world.components;
  const before = layerParts(world, eid, linearNow(world, eid));
  const after = layerParts(world, eid, matrix);
  // In a mirror all turns run the other way round.
  const isMirrored = after.scaleY * before.scaleY < 0;
  const turn = (channel: PropertyName, component: Component, value: number) => {
    const now = valueAtRest(world, eid, channel);
    const isKeyed = findKeyframeTrack(world, eid, channel) !== null;
    if (isNear(value, now) && !(isMirrored && isKeyed)) return;
    const way = isMirrored ? -1 : 1;
    changeAll(world, eid, channel, component, (was) => fourDecimals(value + way * (was - now)));
  };
  if (isMirrored || !isNear(after.rotation, before.rotation) || !isNear(after.skewX, before.skewX)) {
    turn("rotation", Rotation, after.rotation);
    turn("skew.x", Skew, after.skewX);
    turn("skew.y", Skew, 0);
  }
  const ratio = { x: after.scaleX / before.scaleX, y: after.scaleY / before.scaleY };
  if (isNear(ratio.x, 1) && isNear(ratio.y, 1)) return;
  if (isScaledAsWhole(world, eid)) {
    if (isNear(ratio.x, ratio.y)) {
      changeAll(world, eid, "scale", UniformScale, (scale) => scale * ratio.x);
      return;
    }
    scaleSeparately(world, eid);
  }
  for (const axis of AXES) changeAll(world, eid, `scale.${axis}`, Scale, (scale) => scale * ratio[axis]);
}

/** Has a layer that is scaled as a whole scaled along each axis by itself; it looks the same. */
function scaleSeparately(world: EditorWorld, eid: number): void {
  const { Keyframe, Scale, UniformScale } = world.components;
  const scale = valueSetLast(world, eid, "scale");
  const track = findKeyframeTrack(world, eid, "scale");
  const keys = (track === null ? [] : keyframesOf(world, track)).map((keyframe) => ({
    time: Keyframe.time[keyframe],
    value: Keyframe.value[keyframe],
    easing: Keyframe.easing[keyframe],
  }));
  detachComponent(world, eid, UniformScale);
  suspend(world, ["autoKeyframes"], () => setComponent(world, eid, Scale, { x: scale, y: scale }));
  if (track === null) return;
  for (const axis of AXES) replaceTrackKeyframes(world, eid, `scale.${axis}`, keys);
  replaceTrackKeyframes(world, eid, "scale", []);
}

/** Changes what was set of a value and all its keyframes alike. */
function changeAll(
  world: EditorWorld,
  eid: number,
  channel: PropertyName,
  component: Component,
  change: (value: number) => number,
): void {
  const { Keyframe } = world.components;
  const { field } = getChannelTable(world)[channel];
  const value = change(valueSetLast(world, eid, channel));
  suspend(world, ["autoKeyframes"], () =>
    setComponent(world, eid, component, (field === null ? value : { [field]: value }) as never),
  );
  const track = findKeyframeTrack(world, eid, channel);
  for (const keyframe of track === null ? [] : keyframesOf(world, track))
    setComponent(world, keyframe, Keyframe, { value: change(Keyframe.value[keyframe]) });
}

type Pair = "position" | "offset";

const isMoved = (world: EditorWorld, eid: number, pair: Pair): boolean =>
  AXES.some(
    (axis) =>
      valueSetLast(world, eid, `${pair}.${axis}`) ||
      findKeyframeTrack(world, eid, `${pair}.${axis}`) !== null,
  );

/**
 * Takes each point of a path through a matrix. Turned, a way along one axis leads along both: each moment with a
 * keyframe on one then gets one on the other.
 */
function mapPath(
  world: EditorWorld,
  eid: number,
  pair: Pair,
  component: EditorWorld["components"]["Position" | "Offset"],
  matrix: Affine,
): void {
  const { EndAnchor, Keyframe } = world.components;
  const turns = !isNear(matrix.b, 0) || !isNear(matrix.c, 0);
  const lines = AXES.map((axis) => {
    const channel = `${pair}.${axis}` as const;
    const track = findKeyframeTrack(world, eid, channel);
    return { axis, channel, keys: track === null ? [] : keyframesOf(world, track) };
  });
  const pointAt = (time: number | null): Point => {
    const [x, y] = lines.map(
      ({ channel, keys }) =>
        (time === null ? null : evaluateChannelKeyframes(world, keys, time, channel)) ??
        valueSetLast(world, eid, channel),
    );
    const at = applyAffine(matrix, x, y);
    return { x: fourDecimals(at.x), y: fourDecimals(at.y) };
  };
  const stops = new Map<number, { model: number; at: Point }>();
  for (const { keys } of lines) {
    for (const key of keys) {
      const time = Keyframe.time[key];
      if (!stops.has(time)) stops.set(time, { model: key, at: pointAt(time) });
    }
  }
  const authored = pointAt(null);
  suspend(world, ["autoKeyframes"], () => setComponent(world, eid, component, authored));
  for (const { axis, channel, keys } of lines) {
    if (!keys.length && !(turns && stops.size)) continue;
    const track = ensureKeyframeTrack(world, eid, channel);
    for (const [time, { model, at }] of stops) {
      const known = keys.filter((key) => Keyframe.time[key] === time);
      for (const key of known) setComponent(world, key, Keyframe, { value: at[axis] });
      if (known.length || !turns) continue;
      const key = createEntity(world);
      setComponent(world, key, Keyframe, { time, value: at[axis], easing: Keyframe.easing[model] });
      if (hasComponent(world, model, EndAnchor)) setComponent(world, key, EndAnchor, EndAnchor[model]);
      appendChild(world, key, track);
    }
  }
}

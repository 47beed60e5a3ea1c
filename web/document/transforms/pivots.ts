import { evaluateUnitState } from "@document/text-animator/pose";
import { readTextAnimator } from "@document/text-animator/settings";
import { findKeyframeTrack } from "@document/world/animation";
import {
  ancestorsOf,
  type EditorWorld,
  entitySubtree,
  GeometryKind,
  hasComponent,
  isLayer,
  isLive,
  onComponent,
  parentOf,
  perWorld,
  type StepUpkeep,
  setComponent,
} from "@document/world/core";
import { isTranslation, type Point, twoDecimals } from "@document/world/geometry";
import { matrixAtRest } from "./at-rest";
import { fillsParent } from "./container";
import { effectPlaces } from "./effect-places";
import { transformOrigin, updateLocalTransform } from "./local";

/**
 * A group turns and scales about the middle of what it holds, and that middle goes elsewhere with each layer in it that
 * flies or is changed. All the others would go with it, at moments that nobody looks at: so a group keeps the point about
 * which it turns, as its pivot, as soon as it moves itself, stands in space, or is turned or placed by that point while
 * something in it moves.
 */

/** What the open step turned, scaled, animated or put elsewhere. The groups around may need a pivot for it. */
const touched = perWorld(() => new Set<number>());
export const notePlaced = (world: EditorWorld, eid: number): void => void touched(world).add(eid);

const TURNS = ["rotation", "scale", "scale.x", "scale.y", "skew.x", "skew.y"];
const CHANGES_BOX = /^(position|offset|anchor|rotation|scale|skew|width|height|textStyle|chars|path)\b/;

/** Whether entrances, exits or animations of their kind move a layer, or only those that `counts` tells. */
function hasAnimations(world: EditorWorld, layer: number, counts = (_animator: number) => true): boolean {
  const { Cache, TextAnimator } = world.components;
  return (
    (Cache.animations[layer]?.length ?? 0) > 0 ||
    (world.entities.children[layer] ?? []).some(
      (part) => hasComponent(world, part, TextAnimator) && isLive(world, part) && counts(part),
    )
  );
}

/** One that only fades or slides is the same about any point. */
function turnsOrScales(world: EditorWorld, animator: number): boolean {
  const from = evaluateUnitState(readTextAnimator(world, animator), 0);
  const { scale, sx, sy, rotation, skewX, skewY, tiltX, tiltY } = from;
  return (
    [scale, sx, sy].some((factor) => factor !== 1) || [rotation, skewX, skewY, tiltX, tiltY].some(Boolean)
  );
}

/** Whether a layer moves by itself, or its box changes while time passes. */
function isAnimated(world: EditorWorld, layer: number): boolean {
  const { Cache, Geometry, KeyframeTrack } = world.components;
  return (
    (Cache.keyframeTracks[layer] ?? []).some(
      (track) =>
        KeyframeTrack.target[track] === layer && CHANGES_BOX.test(KeyframeTrack.property[track] ?? ""),
    ) ||
    // A text comes letter by letter, in a box that stays.
    (Geometry[layer] !== GeometryKind.TEXT && hasAnimations(world, layer))
  );
}

/** Whether a group turns, grows or tilts by itself. */
export function movesItself(world: EditorWorld, group: number): boolean {
  const { Cache } = world.components;
  // Asked of every group in every frame, and most have nothing of the kind.
  if (Cache.effects[group]?.length && effectPlaces.isTilted(world, group)) return true;
  if (!Cache.keyframeTracks[group]?.length && !Cache.animations[group]?.length) return false;
  return (
    hasAnimations(world, group, (animator) => turnsOrScales(world, animator)) ||
    TURNS.some((channel) => findKeyframeTrack(world, group, channel) !== null)
  );
}

/** Whether a group stands elsewhere, at this moment, as soon as the middle of what it holds does. */
export const standsByMiddle = (
  world: EditorWorld,
  group: number,
  matrix = matrixAtRest(world, group),
): boolean => hasComponent(world, group, world.components.AnchorPosition) || !isTranslation(matrix);

/** Whether a group has to keep the point about which it turns, and has none yet. */
export function needsPivot(world: EditorWorld, group: number): boolean {
  const { Group, Pivot } = world.components;
  if (!hasComponent(world, group, Group) || hasComponent(world, group, Pivot)) return false;
  if (fillsParent(world, group)) return false;
  if (movesItself(world, group)) return true;
  if (!standsByMiddle(world, group)) return false;
  return entitySubtree(world, group).some(
    (eid) => eid !== group && isLive(world, eid) && isAnimated(world, eid),
  );
}

export function keepPivot(world: EditorWorld, group: number, { x, y }: Point): void {
  setComponent(world, group, world.components.Pivot, { x: twoDecimals(x), y: twoDecimals(y) });
  updateLocalTransform(world, group);
}

export const pivotUpkeep: StepUpkeep = {
  follow(world) {
    const changed = touched(world);
    if (!changed.size) return;
    const live = [...changed].filter((eid) => isLive(world, eid));
    changed.clear();
    // A track may get its layer in a step of its own.
    for (const eid of live) if (parentOf(world, eid) === null && !isLayer(world, eid)) changed.add(eid);
    for (const group of new Set(live.flatMap((eid) => [eid, ...ancestorsOf(world, eid)])))
      if (needsPivot(world, group)) keepPivot(world, group, transformOrigin(world, group));
  },
  accept: (world) => touched(world).clear(),
};

export function watchTurned(world: EditorWorld): void {
  const {
    Animation,
    AnchorPosition,
    Effect,
    KeyframeTrack,
    Rotation,
    Scale,
    Skew,
    TextAnimator,
    UniformScale,
  } = world.components;
  const changed = touched(world);
  const note = (eid: number) => {
    if (!world.history.replaying && !world.suspended.rows) changed.add(eid);
  };
  for (const component of [Rotation, Scale, Skew, TextAnimator, UniformScale])
    onComponent(world, "set", component, note);
  for (const component of [Animation, AnchorPosition, Effect, KeyframeTrack])
    onComponent(world, "add", component, note);
}

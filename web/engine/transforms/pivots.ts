import { findKeyframeTrack } from "@engine/world/animation";
import {
  ancestorsOf,
  type EditorWorld,
  entitySubtree,
  GeometryKind,
  hasComponent,
  isLive,
  onComponent,
  perWorld,
  type StepUpkeep,
  setComponent,
} from "@engine/world/core";
import { isTranslation, twoDecimals } from "@engine/world/geometry";
import { fillsParent } from "./container";
import { readMatrix, transformOrigin, updateLocalTransform } from "./local";

/**
 * A group turns and scales about the middle of what it holds. While one of its layers flies, that middle wanders, and
 * all the others would with it: such a group gets a pivot where it turns at that moment.
 */

/** What the open step turned, scaled, animated or put elsewhere. The groups around may need a pivot for it. */
const touched = perWorld(() => new Set<number>());
export const notePlaced = (world: EditorWorld, eid: number): void => void touched(world).add(eid);

const TURNS = ["rotation", "scale", "scale.x", "scale.y", "skew.x", "skew.y"];
const CHANGES_BOX = /^(position|offset|anchor|rotation|scale|skew|width|height|textStyle|chars|path)\b/;

function isTurned(world: EditorWorld, group: number): boolean {
  updateLocalTransform(world, group);
  return (
    !isTranslation(readMatrix(world.components.LocalTransform, group)) ||
    TURNS.some((channel) => findKeyframeTrack(world, group, channel) !== null)
  );
}

/** Whether a layer moves by itself, or its box changes while time passes. */
function isAnimated(world: EditorWorld, layer: number): boolean {
  const { Cache, Geometry, KeyframeTrack, TextAnimator } = world.components;
  const isText = Geometry[layer] === GeometryKind.TEXT;
  return (
    (Cache.animations[layer]?.length ?? 0) > 0 ||
    (Cache.keyframeTracks[layer] ?? []).some(
      (track) =>
        KeyframeTrack.target[track] === layer && CHANGES_BOX.test(KeyframeTrack.property[track] ?? ""),
    ) ||
    (!isText &&
      (world.entities.children[layer] ?? []).some(
        (part) => hasComponent(world, part, TextAnimator) && isLive(world, part),
      ))
  );
}

export const pivotUpkeep: StepUpkeep = {
  follow(world) {
    const changed = touched(world);
    if (!changed.size) return;
    const { Group, Pivot } = world.components;
    const live = [...changed].filter((eid) => isLive(world, eid));
    changed.clear();
    for (const group of new Set(live.flatMap((eid) => [eid, ...ancestorsOf(world, eid)]))) {
      if (!hasComponent(world, group, Group) || hasComponent(world, group, Pivot)) continue;
      if (fillsParent(world, group) || !isTurned(world, group)) continue;
      const inside = entitySubtree(world, group).filter((eid) => eid !== group && isLive(world, eid));
      if (!inside.some((eid) => isAnimated(world, eid))) continue;
      const { x, y } = transformOrigin(world, group);
      setComponent(world, group, Pivot, { x: twoDecimals(x), y: twoDecimals(y) });
      updateLocalTransform(world, group);
    }
  },
  accept: (world) => touched(world).clear(),
};

export function watchTurned(world: EditorWorld): void {
  const { Animation, KeyframeTrack, Rotation, Scale, Skew, TextAnimator, UniformScale } = world.components;
  const changed = touched(world);
  const note = (eid: number) => {
    if (!world.history.replaying && !world.suspended.rows) changed.add(eid);
  };
  for (const component of [Rotation, Scale, Skew, UniformScale]) onComponent(world, "set", component, note);
  for (const component of [Animation, KeyframeTrack, TextAnimator])
    onComponent(world, "add", component, note);
}

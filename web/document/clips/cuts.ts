import { updateLocalTransform } from "@document/transforms";
import {
  deleteEntity,
  detachComponent,
  type EditorWorld,
  hasComponent,
  parentOf,
  setComponent,
  stackingOrderOf,
  TransitionType,
} from "@document/world/core";
import { createGroup } from "./grouping";
import { shiftClip } from "./overlaps";
import { reparentInPlace } from "./reparent";
import { arrangeLayers } from "./stacking";

const isInSequence = (world: EditorWorld, clip: number): boolean => {
  const parent = parentOf(world, clip);
  return parent !== null && hasComponent(world, parent, world.components.Sequential);
};

/** Two clips that a hand put one behind the other may miss each other by so much. */
const SLACK_SECONDS = 0.2;

/** The clip that is seen from the moment on in which this one ends, in the same frame or group; null without any. */
export function clipAfterCut(world: EditorWorld, clip: number): number | null {
  const { Audio, AdjustmentLayer, Computed, Hidden, Sequential } = world.components;
  const end = Computed.end[clip] ?? 0;
  const distance = (eid: number) => Math.abs((Computed.start[eid] ?? 0) - end);
  const isSeen = (eid: number) =>
    !hasComponent(world, eid, Audio) && !hasComponent(world, eid, AdjustmentLayer);
  const own = parentOf(world, clip);
  if (own === null || !isSeen(clip) || hasComponent(world, clip, Sequential)) return null;
  const beginsIn = (parent: number, besides?: number) =>
    stackingOrderOf(world, parent)
      .filter(
        (eid) =>
          eid !== besides &&
          isSeen(eid) &&
          !hasComponent(world, eid, Hidden) &&
          distance(eid) <= SLACK_SECONDS * world.frameRate &&
          (Computed.start[eid] ?? 0) > (Computed.start[clip] ?? 0) &&
          (Computed.end[eid] ?? 0) > end,
      )
      .sort((a, b) => distance(a) - distance(b))[0];
  let next = beginsIn(own, clip);
  const around = parentOf(world, own);
  if (next === undefined && around !== null && isInSequence(world, clip)) next = beginsIn(around, own);
  while (next !== undefined && hasComponent(world, next, Sequential)) next = beginsIn(next);
  return next ?? null;
}

/** Puts two clips into one sequence, where the first can turn into the second. */
function joinClips(world: EditorWorld, clip: number, next: number): void {
  const [from, to] = [parentOf(world, clip)!, parentOf(world, next)!];
  const [isFromSequence, isToSequence] = [isInSequence(world, clip), isInSequence(world, next)];
  if (isFromSequence && from === to) return;
  if (isFromSequence || isToSequence) {
    const sequence = isFromSequence ? from : to;
    const inside = stackingOrderOf(world, sequence);
    // Of two sequences one behind the other the later one goes up in the earlier one.
    const isMerged = isFromSequence && isToSequence && parentOf(world, from) === parentOf(world, to);
    const added = !isFromSequence ? [clip] : isMerged ? stackingOrderOf(world, to) : [next];
    for (const eid of added) reparentInPlace(world, eid, sequence);
    arrangeLayers(world, sequence, isFromSequence ? [...inside, ...added] : [...added, ...inside]);
    if (isMerged) deleteEntity(world, to);
    return;
  }
  const order = stackingOrderOf(world, from);
  const front = Math.max(order.indexOf(clip), order.indexOf(next));
  const sequence = createGroup(world, true, { x: 0, y: 0 });
  arrangeLayers(world, sequence, [clip, next]);
  arrangeLayers(
    world,
    from,
    order.flatMap((eid, at) => (at === front ? sequence : eid === clip || eid === next ? [] : eid)),
  );
  for (const eid of [clip, next]) updateLocalTransform(world, eid);
}

/** Lets the second clip begin exactly where the first one ends. Those that follow give way. */
function closeGap(world: EditorWorld, clip: number, next: number): void {
  const { Computed } = world.components;
  shiftClip(world, next, (Computed.end[clip] ?? 0) - (Computed.start[next] ?? 0));
}

/** How a clip can turn into the next one. */
export const TRANSITIONS: readonly { type: TransitionType; label: string }[] = [
  { type: TransitionType.DISSOLVE, label: "Dissolve" },
  { type: TransitionType.SLIDE_FROM_RIGHT, label: "Slide from right" },
  { type: TransitionType.SLIDE_FROM_LEFT, label: "Slide from left" },
  { type: TransitionType.FADE_TO_BLACK, label: "Fade to black" },
  { type: TransitionType.FADE_TO_WHITE, label: "Fade to white" },
];

/** Lets a clip turn into the one that follows it, within a second. The two go into a sequence for it. */
export function addTransition(world: EditorWorld, clip: number, type: TransitionType): void {
  world.history.transaction("Transition", () => {
    const next = clipAfterCut(world, clip);
    if (next !== null) {
      joinClips(world, clip, next);
      closeGap(world, clip, next);
    }
    setComponent(world, clip, world.components.Transition, { type, duration: world.frameRate });
  });
}

export const removeTransition = (world: EditorWorld, clip: number): void =>
  world.history.transaction("Remove transition", () =>
    detachComponent(world, clip, world.components.Transition),
  );

import { holdGroups } from "@document/transforms";
import { clipRate, deleteKeyframes } from "@document/world/animation";
import {
  activateScene,
  ChildOf,
  changeTogether,
  childrenInOrder,
  deleteEntity,
  type EditorWorld,
  entitySubtree,
  hasComponent,
  isLayer,
  isLive,
  leftContainers,
  noneOf,
  notifySelectionChanged,
  outermost,
  parentOf,
  perWorld,
  queryEntities,
  type StepUpkeep,
  selectInStep,
  setComponent,
  stackingOrderOf,
} from "@document/world/core";
import { templates } from "@document/world/templates";

/** Selected keyframes that are not meant themselves. */
let isMarked: (keyframe: number) => boolean = () => false;
export function registerMarkedKeyframes(test: (keyframe: number) => boolean): void {
  isMarked = test;
}

/**
 * Deletes the groups and sequences that the open step has left empty, and those around them that are empty by it. Scenes
 * within others stay, and as long as they were. What a program has made is its own matter.
 */
function settleEmptied(world: EditorWorld): void {
  const left = leftContainers(world);
  const { Computed, Group, MountPath, Scene, Trim } = world.components;
  const isEmptied = (eid: number) =>
    isLive(world, eid) &&
    !hasComponent(world, eid, MountPath) &&
    !childrenInOrder(world, eid, []).some((child) => isLayer(world, child));
  // Deleting one leaves the next.
  for (const [container, span] of left) {
    if (!isEmptied(container)) continue;
    if (hasComponent(world, container, Group)) deleteEntity(world, container);
    else if (hasComponent(world, container, Scene) && parentOf(world, container) !== null) {
      if (hasComponent(world, container, Trim)) continue;
      const ownFrame = (frame: number) => (frame - Computed.delay[container]) * clipRate(world, container);
      setComponent(world, container, Trim, { start: ownFrame(span.start), end: ownFrame(span.end) });
    }
  }
  left.clear();
}

/** Has groups go with the last layer that is taken out of them, but not before the end: whoever drags it may bring it back. */
export const emptiedUpkeep: StepUpkeep = {
  follow: settleEmptied,
  accept: (world) => leftContainers(world).clear(),
};

/** The groups of whose layers none but masks would be left, which have nothing to cover then. */
function groupsOfMasks(world: EditorWorld, doomed: ReadonlySet<number>): number[] {
  const { Cache, Group, MountPath } = world.components;
  const parents = new Set([...doomed].flatMap((eid) => parentOf(world, eid) ?? []));
  return [...parents].filter(
    (eid) =>
      hasComponent(world, eid, Group) &&
      !hasComponent(world, eid, MountPath) &&
      Cache.masks[eid]?.length &&
      stackingOrderOf(world, eid).length &&
      stackingOrderOf(world, eid).every((layer) => doomed.has(layer)),
  );
}

interface DeletedSpan {
  sequence: number;
  /** When the clip played, in frames of its scene. */
  start: number;
  end: number;
  isHeard: boolean;
}
/** The clips that the open step deletes out of sequences. */
export const deletedSpans = perWorld((): DeletedSpan[] => []);

function noteSpans(world: EditorWorld, doomed: readonly number[]): void {
  const { AssetId, Computed, Muted, Sequential } = world.components;
  const sounds = (eid: number) =>
    hasComponent(world, eid, AssetId) && Boolean(world.assets.get(AssetId[eid])?.channels);
  for (const eid of doomed) {
    const sequence = parentOf(world, eid);
    if (sequence === null || !hasComponent(world, sequence, Sequential)) continue;
    const isHeard = !hasComponent(world, eid, Muted) && entitySubtree(world, eid).some(sounds);
    const [start, end] = [Computed.start[eid] ?? 0, Computed.end[eid] ?? 0];
    deletedSpans(world).push({ sequence, start, end, isHeard });
  }
}

/**
 * Deletes layers with all that is in them, as one step or within the open one. The groups around them don't move, and
 * those that are left empty go with the end of the step.
 */
export function deleteLayers(world: EditorWorld, layers: Iterable<number>, label = "Delete"): void {
  const given = new Set([...layers].filter((eid) => isLive(world, eid)));
  if (!given.size) return;
  for (const { frame, isOwn } of templates.shownFrames(world, [...given])) if (isOwn) given.add(frame);
  const doomed = outermost(world, [...given, ...groupsOfMasks(world, given)]);
  const { Selected, Scene, Geometry, Hidden, Deleted } = world.components;
  const settleGroups = holdGroups(world, doomed);
  world.history.transaction(label, () => {
    const selected = queryEntities(world, [Selected]);
    noteSpans(world, doomed);
    changeTogether(world, () => {
      for (const eid of doomed) deleteEntity(world, eid);
    });
    const stays = selected.filter((eid) => isLive(world, eid));
    if (stays.length < selected.length) selectInStep(world, stays);
    settleGroups();
  });

  const { scene } = world.selection;
  if (scene !== null && !isLive(world, scene)) {
    const next = queryEntities(world, [Scene, Geometry, noneOf(Deleted, Hidden, ChildOf("*"))])[0];
    activateScene(world, next ?? null);
  }
  notifySelectionChanged(world);
}

/** Deletes the selected keyframes, or without any the selected layers. */
export function deleteSelection(world: EditorWorld): void {
  const { Selected, Deleted, Keyframe } = world.components;
  const selected = queryEntities(world, [Selected, noneOf(Deleted)]);
  const keyframes = selected.filter((eid) => hasComponent(world, eid, Keyframe));
  if (!keyframes.length) {
    deleteLayers(world, selected);
    return;
  }
  const meant = keyframes.filter((keyframe) => !isMarked(keyframe));
  if (!meant.length) return;
  world.history.transaction("Delete", () => deleteKeyframes(world, meant));
  notifySelectionChanged(world);
}

/** The selected layers, groups and adjustment layers. */
export const selectedForEdit = (world: EditorWorld): number[] =>
  queryEntities(world, [world.components.Selected, noneOf(world.components.Deleted)]).filter((eid) =>
    isLayer(world, eid),
  );

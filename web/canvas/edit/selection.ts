import { isPickedAsParent } from "@canvas/gestures";
import { selectEntitiesOnly } from "@document/clips";
import { clearFocusedSegment, clearSegmentSelection, setPickedAsKeyframe } from "@document/live";
import { findSiblingKeyframesAtTime, owningLayerOf } from "@document/world/animation";
import {
  attachComponent,
  detachComponent,
  type EditorWorld,
  entityExists,
  hasComponent,
  noneOf,
  notifySelectionChanged,
  parentOf,
  queryEntities,
  stackingOrderOf,
} from "@document/world/core";
import { timelineRows } from "./rows";

/** What clicks on rows, clips and keyframes select. None of it is recorded. */

/** The row clicked last, from which Shift extends. */
const anchors = new WeakMap<EditorWorld, number>();

/** What is selected for a layer: the surface that a template draws on stands for its parent. */
export function selectionTargetOf(world: EditorWorld, layer: number): number {
  const parent = parentOf(world, layer);
  return parent !== null && isPickedAsParent(world, layer, parent) ? parent : layer;
}

export interface ClickModifiers {
  shift: boolean;
  /** Command or Control. */
  toggle: boolean;
}

const forgetSegments = () => {
  clearSegmentSelection();
  clearFocusedSegment();
};

/** Nothing is selected but the open scene, whose settings the panels then show. */
export function clearSelection(world: EditorWorld): void {
  anchors.delete(world);
  forgetSegments();
  const { scene } = world.selection;
  selectEntitiesOnly(world, scene === null ? [] : [scene]);
}

/** The layers among which Shift selects a stretch: those listed, and on a closed sequence its clips in time. */
function layersInReach(world: EditorWorld, layer: number): readonly number[] {
  const listed = timelineRows(world)
    .list.filter(({ row }) => row.kind === "geometry")
    .map(({ row }) => row.eid);
  const parent = parentOf(world, layer);
  if (listed.includes(layer) || parent === null) return listed;
  const { start } = world.components.Computed;
  return stackingOrderOf(world, parent).toSorted((a, b) => start[a] - start[b]);
}

/**
 * The row from which Shift extends: the one clicked last or, where something else has been selected since, the nearest
 * that is.
 */
function stretchStart(world: EditorWorld, reach: readonly number[], to: number): number {
  const { Selected } = world.components;
  const isSelected = (eid: number) => hasComponent(world, selectionTargetOf(world, eid), Selected);
  const last = reach.indexOf(anchors.get(world) ?? -1);
  if (last >= 0 && isSelected(reach[last])) return last;
  const distance = (at: number) => Math.abs(at - to);
  const selected = reach.flatMap((eid, at) => (isSelected(eid) ? [at] : []));
  return selected.reduce((best, at) => (best < 0 || distance(at) < distance(best) ? at : best), -1);
}

/** A click on a layer's row or clip: alone, added to the others, or up to it from the row that is selected. */
export function selectLayerRow(
  world: EditorWorld,
  layer: number,
  target: number,
  { shift, toggle }: ClickModifiers,
): void {
  const { Selected } = world.components;
  const { scene } = world.selection;
  forgetSegments();
  if ((shift || toggle) && scene !== null && scene !== target) detachComponent(world, scene, Selected, false);
  if (shift) {
    const reach = layersInReach(world, layer);
    const to = reach.indexOf(layer);
    const from = stretchStart(world, reach, to);
    anchors.set(world, from < 0 || to < 0 ? layer : reach[from]);
    if (from < 0 || to < 0) {
      attachComponent(world, target, Selected, false);
    } else {
      for (const eid of reach.slice(Math.min(from, to), Math.max(from, to) + 1)) {
        attachComponent(world, selectionTargetOf(world, eid), Selected, false);
      }
    }
    notifySelectionChanged(world);
    return;
  }
  anchors.set(world, layer);
  if (!toggle) {
    selectEntitiesOnly(world, [target]);
    return;
  }
  if (hasComponent(world, target, Selected)) detachComponent(world, target, Selected, false);
  else attachComponent(world, target, Selected, false);
  notifySelectionChanged(world);
}

/** A clip that is dragged or trimmed is selected: the panels show its times as they change. */
export function selectHeldClip(world: EditorWorld, clip: number): void {
  const target = selectionTargetOf(world, clip);
  if (hasComponent(world, target, world.components.Selected)) return;
  selectLayerRow(world, clip, target, { shift: false, toggle: false });
}

export function selectedKeyframes(world: EditorWorld): readonly number[] {
  const { Keyframe, Selected, Deleted } = world.components;
  return queryEntities(world, [Keyframe, Selected, noneOf(Deleted)]);
}

const layerOfKeyframe = (world: EditorWorld, keyframe: number): number | null => {
  const layer = owningLayerOf(world, keyframe);
  return layer === null ? null : selectionTargetOf(world, layer);
};

/** A keyframe with those that belong to the same moment: X with Y, width with height. */
export const withSiblings = (world: EditorWorld, keyframe: number): number[] => [
  keyframe,
  ...findSiblingKeyframesAtTime(world, keyframe),
];

/** Selects a keyframe alone. Its layer is selected too, so that the panels show what it changes. */
export function selectKeyframe(world: EditorWorld, keyframe: number): void {
  const { Selected } = world.components;
  const layer = layerOfKeyframe(world, keyframe);
  forgetSegments();
  if (layer !== null && !hasComponent(world, layer, Selected)) {
    selectEntitiesOnly(world, [layer, ...withSiblings(world, keyframe)]);
    return;
  }
  for (const other of selectedKeyframes(world)) detachComponent(world, other, Selected, false);
  for (const member of withSiblings(world, keyframe)) attachComponent(world, member, Selected, false);
  notifySelectionChanged(world);
}

/** Adds keyframes to the selection, with the layer of the first when no layer is selected. */
export function addKeyframes(world: EditorWorld, keyframes: readonly number[]): void {
  const { Selected, Keyframe } = world.components;
  const { scene } = world.selection;
  if (scene !== null) detachComponent(world, scene, Selected, false);
  const layer = keyframes.length ? layerOfKeyframe(world, keyframes[0]) : null;
  const hasLayer = queryEntities(world, [Selected, noneOf(Keyframe)]).length > 0;
  if (layer !== null && !hasLayer) attachComponent(world, layer, Selected, false);
  for (const keyframe of keyframes) {
    setPickedAsKeyframe(keyframe, true);
    attachComponent(world, keyframe, Selected, false);
  }
  notifySelectionChanged(world);
}

/** Makes the selection exactly this, touching only what differs. */
export function setSelection(world: EditorWorld, wanted: ReadonlySet<number>): void {
  const { Selected } = world.components;
  let changed = false;
  for (const eid of queryEntities(world, [Selected])) {
    if (wanted.has(eid)) continue;
    detachComponent(world, eid, Selected, false);
    changed = true;
  }
  for (const eid of wanted) {
    if (!entityExists(world, eid) || hasComponent(world, eid, Selected)) continue;
    attachComponent(world, eid, Selected, false);
    changed = true;
  }
  if (changed) notifySelectionChanged(world);
}

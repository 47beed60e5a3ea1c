import { type GestureEvent, isBeyondSlop } from "@canvas/input";
import { layerChildren } from "@canvas/snap";
import {
  activateScene,
  ancestorsOf,
  anyOf,
  attachComponent,
  childrenInOrder,
  detachComponent,
  detachEverywhere,
  type EditorWorld,
  hasComponent,
  noneOf,
  notifySelectionChanged,
  parentOf,
  queryEntities,
  refreshInteractive,
  sceneOf,
  selectedLayers,
  selectOnly,
} from "@document/world/core";
import { hitTestEntity, isSeenAt } from "@picture/render/hit";
import { isPickedAsParent, isPickInside } from "./rules";

export const SECONDARY_BUTTON = 2;

export const holdsShift = (world: EditorWorld, event: GestureEvent) =>
  event.shiftKey ?? world.keys.has("shift");

/** The innermost group whose members are picked one by one. */
const enteredGroups = new WeakMap<EditorWorld, number>();

/** Members of an entered group are picked as the group again. */
export function leaveEnteredGroup(world: EditorWorld): void {
  enteredGroups.delete(world);
  refreshInteractive(world);
}

/** What is selected tells how far groups stay entered: as far as it lies in them. */
function leaveGroup(world: EditorWorld, selected: number): void {
  const group = enteredGroups.get(world);
  if (group === undefined || selected === group || ancestorsOf(world, selected).includes(group)) return;
  const parent = parentOf(world, selected);
  leaveEnteredGroup(world);
  if (parent === null || !hasComponent(world, parent, world.components.Group)) return;
  enteredGroups.set(world, parent);
  openGroup(world, parent);
}

/** The layer that the last press found selected. */
const foundSelected = new WeakMap<EditorWorld, number>();

/** What a press does to the selection: a selected layer keeps it, so that all of it can be dragged. */
export function pressLayer(world: EditorWorld, eid: number, event: GestureEvent): void {
  const { Selected, Keyframe } = world.components;
  // The menu of several frames is about them, not about what lies in one.
  const isAbout = (layer: number) => hasComponent(world, layer, Selected);
  const isMenu = event.button === SECONDARY_BUTTON && selectedLayers(world).length > 1;
  if (isMenu && ancestorsOf(world, eid).some(isAbout)) return;
  for (const keyframe of queryEntities(world, [Selected, Keyframe]))
    detachComponent(world, keyframe, Selected, false);
  if (hasComponent(world, eid, Selected)) foundSelected.set(world, eid);
  else {
    foundSelected.delete(world);
    if (!holdsShift(world, event)) detachEverywhere(world, Selected, false);
    attachComponent(world, eid, Selected, false);
  }
  leaveGroup(world, eid);
  const scene = sceneOf(world, eid);
  if (scene !== null) activateScene(world, scene);
  notifySelectionChanged(world);
}

/**
 * A click that was no drag leaves only the clicked layer of a larger selection. With Shift it takes out a layer
 * that was selected before.
 */
export function clickToSelectOne(world: EditorWorld, eid: number, event: GestureEvent): void {
  // A context menu is about the whole selection.
  if (event.button === SECONDARY_BUTTON || event.ctrlKey || isBeyondSlop(world, event)) return;
  const { Selected } = world.components;
  if (!hasComponent(world, eid, Selected)) return;
  if (holdsShift(world, event)) {
    if (event.type !== "click" || foundSelected.get(world) !== eid || isPickInside(world, eid, event)) return;
    detachComponent(world, eid, Selected, false);
    notifySelectionChanged(world);
  } else if (selectedLayers(world).length > 1) selectOnly(world, eid);
}

/** The layer that a press on this one selects. */
export function pickedLayer(world: EditorWorld, eid: number): number {
  const parent = parentOf(world, eid);
  return parent !== null && isPickedAsParent(world, eid, parent) ? parent : eid;
}

/** The frontmost layer directly inside another one at a device-pixel point. One that isn't seen counts only where no other lies. */
export function childAtPoint(world: EditorWorld, eid: number, x: number, y: number): number | null {
  const { Geometry, Group, IsMask, Culled } = world.components;
  const children = childrenInOrder(world, eid, [anyOf(Geometry, Group), noneOf(IsMask, Culled)]);
  const there = children.filter((child) => hitTestEntity(world, child, { x, y }));
  return there.findLast((child) => isSeenAt(world, child, { x, y })) ?? there.at(-1) ?? null;
}

/** Lets the members of a group be picked, and those of the groups that it lies in. */
function openGroup(world: EditorWorld, group: number): void {
  const { Group, Interactive } = world.components;
  const parent = parentOf(world, group);
  if (parent !== null && hasComponent(world, parent, Group)) openGroup(world, parent);
  detachComponent(world, group, Interactive, false);
  for (const member of layerChildren(world, group)) attachComponent(world, member, Interactive, false);
}

const knownLayers = new WeakMap<EditorWorld, { layers: readonly number[]; parentEpoch: number }>();

/** Layers come, go and change their groups in many features, and with undo: what can be picked follows. */
export function followLayers(world: EditorWorld): void {
  const { Geometry, Group, AdjustmentLayer, Deleted } = world.components;
  const layers = queryEntities(world, [anyOf(Geometry, Group, AdjustmentLayer), noneOf(Deleted)]);
  const { parentEpoch } = world.entities;
  const known = knownLayers.get(world);
  if (known?.layers === layers && known.parentEpoch === parentEpoch) return;
  knownLayers.set(world, { layers, parentEpoch });
  refreshInteractive(world);
  const group = enteredGroups.get(world);
  if (group !== undefined && layers.includes(group)) openGroup(world, group);
}

/** Makes the members of a group pickable one by one and selects one of them. */
export function enterGroup(world: EditorWorld, group: number, child: number): void {
  const { Hovering } = world.components;
  enteredGroups.set(world, group);
  openGroup(world, group);
  detachEverywhere(world, Hovering, false);
  attachComponent(world, child, Hovering, false);
  selectOnly(world, child);
}

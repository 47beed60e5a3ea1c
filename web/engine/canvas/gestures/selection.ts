import { selectedLayers } from "@engine/canvas/camera";
import { type GestureEvent, VELK_DRAG_SLOP_PX } from "@engine/canvas/input";
import { layerChildren } from "@engine/canvas/snap";
import { hitTestEntity } from "@engine/render/hit";
import {
  activateScene,
  attachComponent,
  detachComponent,
  detachEverywhere,
  type EditorWorld,
  entitySubtree,
  hasComponent,
  notifySelectionChanged,
  parentOf,
  queryEntities,
  refreshInteractive,
  sceneOf,
  selectOnly,
} from "@engine/world/core";
import { isPickedAsParent } from "./rules";

const SECONDARY_BUTTON = 2;

export const holdsShift = (world: EditorWorld, event: GestureEvent) =>
  event.shiftKey ?? world.keys.has("shift");

const enteredGroups = new WeakMap<EditorWorld, number>();

/** A group whose members were picked one by one is picked as a whole again once something else is selected. */
function leaveGroup(world: EditorWorld, selected: number): void {
  const group = enteredGroups.get(world);
  if (group === undefined || entitySubtree(world, group).includes(selected)) return;
  enteredGroups.delete(world);
  refreshInteractive(world);
}

/** What a press does to the selection: a selected layer keeps it, so that all of it can be dragged. */
export function pressLayer(world: EditorWorld, eid: number, event: GestureEvent): void {
  const { Selected, Keyframe } = world.components;
  for (const keyframe of queryEntities(world, [Selected, Keyframe]))
    detachComponent(world, keyframe, Selected, false);
  if (!hasComponent(world, eid, Selected)) {
    if (!holdsShift(world, event)) detachEverywhere(world, Selected, false);
    attachComponent(world, eid, Selected, false);
  }
  leaveGroup(world, eid);
  const scene = sceneOf(world, eid);
  if (scene !== null) activateScene(world, scene);
  notifySelectionChanged(world);
}

/** A click that was no drag leaves only the clicked layer of a larger selection. */
export function clickToSelectOne(world: EditorWorld, eid: number, event: GestureEvent): void {
  // A context menu is about the whole selection.
  if (event.button === SECONDARY_BUTTON || event.ctrlKey || holdsShift(world, event)) return;
  const { Selected } = world.components;
  if (!hasComponent(world, eid, Selected) || selectedLayers(world).length < 2) return;
  const { dragStartX, dragStartY } = world.pointer;
  const travel = Math.hypot(event.clientX - dragStartX, event.clientY - dragStartY);
  if (travel <= VELK_DRAG_SLOP_PX) selectOnly(world, eid);
}

/** The layer that a press on this one selects. */
export function pickedLayer(world: EditorWorld, eid: number): number {
  const parent = parentOf(world, eid);
  return parent !== null && isPickedAsParent(world, eid, parent) ? parent : eid;
}

/** The frontmost layer directly inside another one at a device-pixel point. */
export function childAtPoint(world: EditorWorld, eid: number, x: number, y: number): number | null {
  const { IsMask, Culled, ItemIndex } = world.components;
  const children = layerChildren(world, eid)
    .filter((child) => !hasComponent(world, child, IsMask) && !hasComponent(world, child, Culled))
    .sort((a, b) => (ItemIndex[b] ?? 0) - (ItemIndex[a] ?? 0) || b - a);
  return children.find((child) => hitTestEntity(world, child, { x, y })) ?? null;
}

/** Makes the members of a group pickable one by one and selects one of them. */
export function enterGroup(world: EditorWorld, group: number, child: number): void {
  const { Interactive, Hovering } = world.components;
  enteredGroups.set(world, group);
  detachComponent(world, group, Interactive, false);
  for (const member of layerChildren(world, group)) attachComponent(world, member, Interactive, false);
  detachEverywhere(world, Hovering, false);
  attachComponent(world, child, Hovering, false);
  selectOnly(world, child);
}

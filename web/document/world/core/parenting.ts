import {
  noteArrival,
  noteRetimed,
  refreshContainerTiming,
  refreshSubtreeTiming,
} from "../animation/clip-timing";
import { refreshParentCaches } from "./caches";
import { changeTogether } from "./change-together";
import { documentSlots } from "./document-slots";
import {
  attachComponent,
  childrenInOrder,
  detachComponent,
  detachEverywhere,
  hasComponent,
  isLayer,
  parentOf,
  queryEntities,
  saveWorldState,
  touchEntity,
} from "./entities";
import { noteContainerLeft } from "./left-containers";
import { perWorld } from "./per-world";
import { setComponent } from "./set-component";
import { addStoreComponent, anyOf, ChildOf, noneOf, removeStoreComponent, setStoreParent } from "./store";
import type { EditorWorld } from "./world";

/** Brings up to date what follows from an entity's new place in the tree. */
function moved(world: EditorWorld, eid: number, from: number | null, to: number | null): void {
  refreshParentCaches(world, eid, from);
  refreshParentCaches(world, eid, to);
  if (isLayer(world, eid)) {
    noteRetimed(world, eid);
    noteArrival(world, eid, from);
    refreshSubtreeTiming(world, eid);
    refreshContainerTiming(world, eid);
    if (from !== null) refreshContainerTiming(world, from);
  } else if (hasComponent(world, eid, world.components.AssetId)) {
    // A clip lasts as long as the film that fills it.
    for (const layer of [from, to]) if (layer !== null) refreshContainerTiming(world, layer);
  }
  // Everything but a single keyframe has a row of its own.
  if (!hasComponent(world, eid, world.components.Keyframe)) world.rebuildTimelineIndex();
  touchEntity(world, eid);
}

/** Answers where it was: somebody else may have put it elsewhere since a step was made that is undone now. */
function putUnder(world: EditorWorld, eid: number, parent: number | null): number | null {
  const from = parentOf(world, eid);
  setStoreParent(world.entities, eid, parent ?? undefined);
  return from;
}

/**
 * Puts a top-level entity under a parent, as one undoable change. One without a stacking index is placed in
 * front of the parent's children; one with an index keeps it.
 */
export function appendChild(world: EditorWorld, child: number, parent: number): void {
  if (parentOf(world, child) !== null) throw new Error("Entity already has a parent");
  if (child === parent) throw new Error("Cannot parent entity into itself");
  for (let at: number | null = parent; at !== null; at = parentOf(world, at)) {
    if (at === child) throw new Error("Cannot parent entity into its own subtree");
  }
  const { ItemIndex, Keyframe } = world.components;
  // Keyframes stand in the order of their times.
  const needsIndex =
    !world.suspended.rows && !hasComponent(world, child, ItemIndex) && !hasComponent(world, child, Keyframe);
  const index = needsIndex ? nextItemIndex(world, parent) : undefined;
  world.history.push({
    label: `appending child ${child} to parent ${parent}`,
    eid: child,
    execute() {
      const from = putUnder(world, child, parent);
      if (index !== undefined) {
        addStoreComponent(world.entities, child, ItemIndex);
        ItemIndex[child] = index;
      }
      moved(world, child, from, parent);
    },
    reverse() {
      const from = putUnder(world, child, null);
      if (index !== undefined) removeStoreComponent(world.entities, child, ItemIndex);
      moved(world, child, from, null);
    },
  });
}

function nextItemIndex(world: EditorWorld, parent: number): number {
  const { ItemIndex, Deleted } = world.components;
  let next = 0;
  for (const sibling of queryEntities(world, [ItemIndex, noneOf(Deleted), ChildOf(parent)])) {
    next = Math.max(next, (ItemIndex[sibling] ?? 0) + 1);
  }
  return next;
}

/** Takes an entity out of its parent, as one undoable change; it stands at the top level by its own index. */
export function removeChild(world: EditorWorld, child: number, parent: number): void {
  if (parentOf(world, child) !== parent) {
    throw new Error("Entity is not a child of the specified parent");
  }
  noteContainerLeft(world, parent);
  const { ItemIndex } = world.components;
  const index = hasComponent(world, child, ItemIndex) ? ItemIndex[child] : undefined;
  world.history.push({
    label: `removing child ${child} from parent ${parent}`,
    eid: child,
    execute() {
      moved(world, child, putUnder(world, child, null), null);
    },
    reverse() {
      if (index !== undefined) {
        addStoreComponent(world.entities, child, ItemIndex);
        ItemIndex[child] = index;
      }
      moved(world, child, putUnder(world, child, parent), parent);
    },
  });
}

/** Hands a layer over to another parent, or to the canvas. It plays when it did before. */
export function moveToParent(world: EditorWorld, eid: number, to: number | null): void {
  const from = parentOf(world, eid);
  if (from === to) return;
  const { Computed, Delay } = world.components;
  const before = Computed.delay[eid] ?? 0;
  if (from !== null) removeChild(world, eid, from);
  if (to !== null) appendChild(world, eid, to);
  const late = (Computed.delay[eid] ?? 0) - before;
  const delay = hasComponent(world, eid, Delay) ? (Delay[eid] ?? 0) : 0;
  if (late) setComponent(world, eid, Delay, delay - late);
}

/** The live layers of a parent, or with null those at the top level, the rearmost first. */
export function stackingOrderOf(world: EditorWorld, parent: number | null): number[] {
  const { Geometry, Group, AdjustmentLayer, IsMask } = world.components;
  const layers = anyOf(Geometry, Group, AdjustmentLayer);
  return childrenInOrder(world, parent, parent === null ? [layers] : [layers, noneOf(IsMask)]);
}

/** Works out which layers the pointer can pick on the canvas. Never recorded. */
export function refreshInteractive(world: EditorWorld): void {
  const { Interactive, Sequential, Scene } = world.components;
  const pickable = new Set<number>();
  const holdsLayers = (eid: number) => world.entities.children[eid]?.some((child) => isLayer(world, child));
  const visit = (eid: number, isRoot: boolean) => {
    const children = holdsLayers(eid) ? stackingOrderOf(world, eid) : [];
    const isFrame = isRoot && hasComponent(world, eid, Scene) && children.length > 0;
    if (!hasComponent(world, eid, Sequential) && !isFrame) {
      pickable.add(eid);
      if (!children.length || !documentSlots.passesPointerThrough(world, eid)) return;
    }
    for (const child of children) visit(child, false);
  };
  for (const root of stackingOrderOf(world, null)) visit(root, true);
  for (const eid of queryEntities(world, [Interactive])) {
    if (!pickable.has(eid)) detachComponent(world, eid, Interactive, false);
  }
  for (const eid of pickable) attachComponent(world, eid, Interactive, false);
}

/** Moves the selected layers among their siblings: to the front, to the back, or above `where` others. */
export function reorderSelection(world: EditorWorld, where: "front" | "back" | number): void {
  const { Selected, Geometry, Group, AdjustmentLayer, Scene, ItemIndex, Deleted } = world.components;
  const selected = new Set(
    queryEntities(world, [Selected, anyOf(Geometry, Group, AdjustmentLayer), noneOf(Deleted)]).filter(
      (eid) => parentOf(world, eid) !== null || !hasComponent(world, eid, Scene),
    ),
  );
  const parents = new Set([...selected].map((eid) => parentOf(world, eid)));
  if (!parents.size) return;
  world.history.transaction("Reorder", () => {
    for (const parent of parents) {
      const layers = stackingOrderOf(world, parent);
      const moving = layers.filter((eid) => selected.has(eid));
      const rest = layers.filter((eid) => !selected.has(eid));
      const below =
        where === "front"
          ? rest.length
          : where === "back"
            ? 0
            : Math.max(0, Math.min(rest.length, Math.trunc(where)));
      const ordered = [...rest.slice(0, below), ...moving, ...rest.slice(below)];
      if (ordered.every((eid, at) => eid === layers[at])) continue;
      changeTogether(world, () => {
        for (const [index, eid] of ordered.entries()) setComponent(world, eid, ItemIndex, index);
      });
    }
  });
}

// Selection and the active frame

const selectionListeners = perWorld(() => new Set<() => void>());

/** Hears of changes of the selection and of the active frame; returns the remover. */
export function onSelectionChanged(world: EditorWorld, listener: () => void): () => void {
  const listeners = selectionListeners(world);
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

/** Tells panels and canvas that the selection changed. */
export function notifySelectionChanged(world: EditorWorld): void {
  for (const listener of selectionListeners(world)) listener();
}

/** Makes a frame the active one: the timeline shows it, playback drives it, and the project opens with it again. */
export function activateScene(world: EditorWorld, scene: number | null): void {
  if (world.selection.scene === scene) return;
  world.selection.scene = scene;
  saveWorldState(world);
  world.rebuildTimelineIndex();
  notifySelectionChanged(world);
}

/** The frame that contains an entity; a frame at the top level contains itself. */
export function sceneOf(world: EditorWorld, eid: number): number | null {
  const { Scene } = world.components;
  let scene: number | null = null;
  for (let at: number | null = eid; at !== null; at = parentOf(world, at)) {
    if (hasComponent(world, at, Scene)) scene = at;
  }
  return scene;
}

/** The innermost scene at or above an entity; null on the canvas itself. */
export function sceneAround(world: EditorWorld, eid: number | null): number | null {
  let at = eid;
  while (at !== null && !hasComponent(world, at, world.components.Scene)) at = parentOf(world, at);
  return at;
}

/** Selects one entity alone. Never recorded. */
export function selectOnly(world: EditorWorld, eid: number): void {
  detachEverywhere(world, world.components.Selected, false);
  attachComponent(world, eid, world.components.Selected, false);
  notifySelectionChanged(world);
}

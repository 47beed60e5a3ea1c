import { refreshTrackCache, resetComputedFromAuthored } from "../animation/channels";
import type { Column, Component, ComponentStores } from "./components";
import { hasComponent, isLayer, parentOf, touchEntity } from "./entities";
import { notePictureChange } from "./picture-changes";
import { refreshComputedSize } from "./sizes";
import {
  addStoreComponent,
  anyOf,
  matchesTerms,
  noneOf,
  type QueryTerm,
  removeStoreComponent,
} from "./store";
import type { EditorWorld } from "./world";

type ListName = Exclude<keyof ComponentStores["Cache"], "keyframeTracks">;

/** One derived list of a parent: which children it holds, and what a child has that concerns it. */
interface DerivedList {
  readonly name: ListName;
  readonly concerns: readonly Component[];
  readonly terms: readonly QueryTerm[];
}
const derivedLists = new WeakMap<ComponentStores, DerivedList[]>();

function listsOf(components: ComponentStores): DerivedList[] {
  const known = derivedLists.get(components);
  if (known) return known;
  const c = components;
  const layer = [c.Geometry, c.Group, c.AdjustmentLayer];
  const lists: DerivedList[] = [
    { name: "children", concerns: layer, terms: [anyOf(...layer), noneOf(c.IsMask)] },
    { name: "masks", concerns: [c.IsMask], terms: [anyOf(c.Geometry, c.Group), c.IsMask] },
    { name: "keyframes", concerns: [c.Keyframe], terms: [c.Keyframe] },
    { name: "animations", concerns: [c.Animation], terms: [c.Animation] },
    { name: "fills", concerns: [c.Paint, c.Stroke], terms: [c.Paint, noneOf(c.Stroke)] },
    { name: "strokes", concerns: [c.Stroke], terms: [c.Stroke] },
    { name: "effects", concerns: [c.Effect], terms: [c.Effect, noneOf(c.Shadow)] },
    { name: "shadows", concerns: [c.Shadow], terms: [c.Shadow, noneOf(c.Effect)] },
    { name: "textRanges", concerns: [c.TextRange], terms: [c.TextRange] },
  ];
  derivedLists.set(components, lists);
  return lists;
}

/** The components that decide in which derived lists of its parent an entity stands. */
export const listedComponents = (components: ComponentStores): Component[] => [
  ...new Set([
    ...listsOf(components).flatMap((list) => list.concerns),
    components.KeyframeTrack,
    components.TextAnimator,
  ]),
];

/** How a list is sorted: keyframes by time, everything else from the rearmost to the front. */
function orderOf(world: EditorWorld, list: DerivedList): (a: number, b: number) => number {
  const { Keyframe, ItemIndex } = world.components;
  const key = list.name === "keyframes" ? Keyframe.time : ItemIndex;
  return (a, b) => (key[a] ?? 0) - (key[b] ?? 0) || a - b;
}

function rebuildList(world: EditorWorld, parent: number, list: DerivedList): void {
  const { Cache, Deleted } = world.components;
  // Most lists of most layers are empty: opening a project would make tens of thousands of those.
  let found: number[] | undefined;
  for (const eid of world.entities.children[parent]!) {
    if (!matchesTerms(world.entities, eid, list.terms) || hasComponent(world, eid, Deleted)) continue;
    if (found) found.push(eid);
    else found = [eid];
  }
  if (!found && Cache[list.name][parent]?.length === 0) return;
  Cache[list.name][parent] = found && found.length > 1 ? found.sort(orderOf(world, list)) : (found ?? []);
}

const holdsLayers = ({ name }: DerivedList): boolean => name === "children" || name === "masks";

/** Brings the lists of a container's layers up to date after many changes. */
export function refreshLayerLists(world: EditorWorld, parent: number, normalise: boolean): void {
  const { Cache } = world.components;
  const before = Cache.children[parent] ?? [];
  for (const list of listsOf(world.components).filter(holdsLayers)) {
    const known = Cache[list.name][parent] ?? [];
    rebuildList(world, parent, list);
    const now = Cache[list.name][parent];
    if (known.length === now.length && now.every((eid, at) => eid === known[at]))
      Cache[list.name][parent] = known;
  }
  if (normalise) normalizeChildOrder(world, parent, before);
}

/**
 * Puts one child where it belongs in a sorted list, or takes it out. A parent may have thousands of children
 * that change one after another, so the others are not looked at. An unchanged list stays the same object.
 */
function placeChild(
  list: readonly number[],
  child: number,
  belongs: boolean,
  order: (a: number, b: number) => number,
): readonly number[] {
  const at = list.indexOf(child);
  if (!belongs) return at < 0 ? list : list.toSpliced(at, 1);
  const isPlaced =
    at >= 0 &&
    (at === 0 || order(list[at - 1], child) < 0) &&
    (at === list.length - 1 || order(child, list[at + 1]) < 0);
  if (isPlaced) return list;
  const others = at < 0 ? list.slice() : list.toSpliced(at, 1);
  let low = 0;
  let high = others.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (order(others[middle], child) < 0) low = middle + 1;
    else high = middle;
  }
  others.splice(low, 0, child);
  return others;
}

/**
 * Brings the parent's lists up to date in which the child stands, or, with `lost`, stood because of that
 * component. With `normalise`, layers that share a stacking index get indices of their own.
 */
export function refreshParentCaches(
  world: EditorWorld,
  child: number,
  parent: number | null,
  normalise = true,
  lost?: Component,
): void {
  if (parent === null || world.suspended.rows) return;
  const { components } = world;
  const { Cache, Deleted, ItemIndex } = components;
  const has = (component: Component) => component === lost || hasComponent(world, child, component);
  const isHere = parentOf(world, child) === parent && !hasComponent(world, child, Deleted);
  for (const list of listsOf(components)) {
    if (!list.concerns.some(has)) continue;
    if (world.unsettled && holdsLayers(list)) {
      const { lists } = world.unsettled;
      lists.set(parent, normalise || lists.get(parent) === true);
      continue;
    }
    const before = Cache[list.name][parent] ?? [];
    const belongs = isHere && matchesTerms(world.entities, child, list.terms);
    const after = placeChild(before, child, belongs, orderOf(world, list));
    Cache[list.name][parent] = after;
    if (list.name === "children" && normalise && belongs) {
      const at = after.indexOf(child);
      const index = ItemIndex[child] ?? 0;
      const shares = (other: number | undefined) => other !== undefined && (ItemIndex[other] ?? 0) === index;
      if (shares(after[at - 1]) || shares(after[at + 1])) normalizeChildOrder(world, parent, before);
    }
    if (list.name === "animations") resetComputedFromAuthored(world, parent);
  }
  // An entrance that goes while it runs would leave the layer as it stood in it. Its tracks may have gone before.
  if (has(components.TextAnimator)) resetComputedFromAuthored(world, parent);
  if (has(components.KeyframeTrack)) {
    refreshTrackCache(world, parent);
    resetComputedFromAuthored(world, parent);
    resetUnplayedValue(world, parent, components.KeyframeTrack.property[child]);
  } else if (world.entities.children[child]?.length && !isLayer(world, child)) {
    // A fill or an effect comes and goes with its tracks.
    refreshTrackCache(world, parent);
  }
}

/** A reset leaves sizes and the strength of effects alone, which would stay where the lost track had them. */
function resetUnplayedValue(world: EditorWorld, eid: number, channel: string | undefined): void {
  const { Computed, Effect } = world.components;
  if (channel === "width" || channel === "height") refreshComputedSize(world, eid);
  else if (channel === "effect.value") Computed.value[eid] = Effect.value[eid] ?? 0;
}

/** Rebuilds all lists derived from an entity's children. */
export function rebuildCaches(world: EditorWorld, parent: number): void {
  notePictureChange();
  const { Cache } = world.components;
  const hasChildren = Boolean(world.entities.children[parent]?.length);
  for (const list of listsOf(world.components)) {
    if (hasChildren) rebuildList(world, parent, list);
    else if (Cache[list.name][parent]?.length) Cache[list.name][parent] = [];
  }
}

/**
 * Gives every layer of a parent a stacking index of its own when two share one. Newer ones land in front.
 * The renumbering belongs to the undo step that made it necessary.
 */
export function normalizeChildOrder(world: EditorWorld, parent: number, previous: readonly number[]): void {
  // What an undo or redo brings back was in order.
  if (world.history.restoring) return;
  const { Cache, ItemIndex } = world.components;
  const children = Cache.children[parent];
  if (!children.some((eid, at) => at > 0 && (ItemIndex[eid] ?? 0) === (ItemIndex[children[at - 1]] ?? 0))) {
    return;
  }
  const place = (eid: number) => (hasComponent(world, eid, ItemIndex) ? (ItemIndex[eid] ?? 0) : Infinity);
  const before = new Map(previous.map((eid, at) => [eid, at]));
  const now = new Map(children.map((eid, at) => [eid, at]));
  const rank = (a: number, b: number) => (a === b ? 0 : a - b);
  const ordered = [...children].sort(
    (a, b) =>
      rank(place(a), place(b)) ||
      rank(before.get(a) ?? Infinity, before.get(b) ?? Infinity) ||
      now.get(a)! - now.get(b)!,
  );
  const changes = ordered
    .map((eid, index) => ({ eid, index, had: hasComponent(world, eid, ItemIndex), old: ItemIndex[eid] }))
    .filter(({ index, had, old }) => !had || old !== index);

  world.history.push({
    label: "Renumber layers",
    eid: parent,
    execute() {
      for (const { eid, index } of changes) {
        addStoreComponent(world.entities, eid, ItemIndex);
        ItemIndex[eid] = index;
        touchEntity(world, eid);
      }
      rebuildCaches(world, parent);
    },
    reverse() {
      for (const { eid, had, old } of changes) {
        if (!had) removeStoreComponent(world.entities, eid, ItemIndex);
        (ItemIndex as Column<number | undefined>)[eid] = old;
        touchEntity(world, eid);
      }
      rebuildCaches(world, parent);
    },
  });
}

import { templates } from "../templates/services";
import type { Column, Component, ComponentName, RecordStore, Tag } from "./components";
import { noteContainerLeft } from "./left-containers";
import { clearSnapshot, readSnapshot, writeSnapshot } from "./snapshot";
import {
  addStoreComponent,
  ChildOf,
  hasStoreComponent,
  noneOf,
  type QueryTerm,
  queryStore,
  removeStoreComponent,
  storeEntityExists,
} from "./store";
import type { EditorWorld } from "./world";

// Queries

/**
 * The entities that satisfy every term, ascending by id. Terms are components, `noneOf` and `anyOf` groups and
 * `ChildOf` a parent. The list is a snapshot: it may be walked while the world changes, and it is the same object until
 * an entity joins or leaves it.
 */
export function queryEntities(world: EditorWorld, terms: readonly QueryTerm[]): readonly number[];
export function queryEntities(
  world: EditorWorld,
  terms: readonly QueryTerm[],
  modifier: "buffer",
): Uint32Array;
export function queryEntities(
  world: EditorWorld,
  terms: readonly QueryTerm[],
  modifier?: "buffer",
): readonly number[] | Uint32Array {
  const found = queryStore(world.entities, terms);
  return modifier ? Uint32Array.from(found) : found;
}

export const hasComponent = (world: EditorWorld, eid: number, component: Component): boolean =>
  hasStoreComponent(world.entities, eid, component);

/** Whether the id names an entity of the world. A deleted one still exists, as undo brings it back. */
export const entityExists = (world: EditorWorld, eid: number): boolean =>
  storeEntityExists(world.entities, eid);

/** Whether it exists and isn't deleted. */
export const isLive = (world: EditorWorld, eid: number): boolean =>
  entityExists(world, eid) && !hasComponent(world, eid, world.components.Deleted);

/** Finds living entities by the durable ids that there are now. */
export function findLiving(world: EditorWorld): (id: string | null | undefined) => number | null {
  const eids = new Map([...world.durableIds].map(([eid, id]) => [id, eid]));
  return (id) => {
    const eid = eids.get(id ?? "");
    return eid !== undefined && isLive(world, eid) ? eid : null;
  };
}

export const parentOf = (world: EditorWorld, eid: number): number | null =>
  world.entities.parents[eid] ?? null;

/** What an entity lies in, the nearest first. */
export function ancestorsOf(world: EditorWorld, eid: number): number[] {
  const ancestors: number[] = [];
  for (let at = parentOf(world, eid); at !== null; at = parentOf(world, at)) ancestors.push(at);
  return ancestors;
}

/** The layer on the canvas itself that an entity is, or lies in. */
export const rootOf = (world: EditorWorld, eid: number): number => ancestorsOf(world, eid).at(-1) ?? eid;

/** Leaves out what lies inside others among them. */
export function outermost(world: EditorWorld, eids: Iterable<number>): number[] {
  const members = new Set(eids);
  return [...members].filter((eid) => !ancestorsOf(world, eid).some((above) => members.has(above)));
}

/** Whether an entity is a layer, a group or an adjustment layer: what stands in the layer list. */
export function isLayer(world: EditorWorld, eid: number): boolean {
  const { Geometry, Group, AdjustmentLayer } = world.components;
  return (
    hasComponent(world, eid, Geometry) ||
    hasComponent(world, eid, Group) ||
    hasComponent(world, eid, AdjustmentLayer)
  );
}

/** The entity and everything below it, parents first, deleted ones included. */
export function entitySubtree(world: EditorWorld, eid: number): number[] {
  const found = [eid];
  for (let at = 0; at < found.length; at++) {
    const children = world.entities.children[found[at]];
    if (children) for (const child of children) found.push(child);
  }
  return found;
}

// Hooks

type Hook = (eid: number, data: never) => void;
type HookKind = "add" | "set" | "remove";
export type HookTable = Record<HookKind, Map<Component, Hook[]>>;

export const createHookTable = (): HookTable => ({ add: new Map(), set: new Map(), remove: new Map() });

/**
 * Runs `hook` whenever an entity gets ("add") or loses ("remove") the component, or its data is set. A
 * component's set hook is what writes its columns. Returns the remover.
 */
export function onComponent<Data>(
  world: EditorWorld,
  kind: HookKind,
  component: Component,
  hook: (eid: number, data: Data) => void,
): () => void {
  const table = world.hooks[kind];
  // A new list each time: a list that is being walked stays as it is.
  table.set(component, [...(table.get(component) ?? []), hook as Hook]);
  return () =>
    void table.set(
      component,
      (table.get(component) ?? []).filter((other) => other !== hook),
    );
}

export function fireComponentHooks(
  world: EditorWorld,
  kind: HookKind,
  component: Component,
  eid: number,
  data?: unknown,
): void {
  world.ownChanges.note(component, eid);
  const hooks = world.hooks[kind].get(component);
  if (hooks) for (const hook of hooks) hook(eid, data as never);
  if (world.watchedKeys.size) notifyWatchedKeyChange(world, eid, component);
}

/** Marks what is stored of an entity as changed. Every set hook ends with it. */
export function touchEntity(world: EditorWorld, eid: number): void {
  if (world.suspended.rows || world.suspended.storing || !eid) return;
  // A deleted entity has no stored row, and a layer that still waits for its content gets none yet: closing
  // the project meanwhile would leave it empty for ever.
  if (hasComponent(world, eid, world.components.Deleted) || isPlaceholder(world, eid)) return;
  world.store.queue.scheduleWrite(world, eid);
}

/** Whether a layer still waits for what will be seen or heard of it. */
export function isPlaceholder(world: EditorWorld, eid: number): boolean {
  const { AssetId, Cache, Generating } = world.components;
  return (
    hasComponent(world, eid, Generating) && !hasComponent(world, eid, AssetId) && !Cache.fills[eid]?.length
  );
}

/** The zooms of a screen recording are adjustment layers whose keys begin so. */
export const ZOOM_KEY_PREFIX = "zoom:";
export const isZoomClipKey = (key = ""): boolean => key.startsWith(ZOOM_KEY_PREFIX);

/** Marks the camera, the background or the open frame as changed. */
export const saveWorldState = (world: EditorWorld): void => world.store.worldState.schedule(world);

// Tags and removal

/** Whether the entity did not have the component before. Its hooks run, nothing is recorded. */
function attachNow(world: EditorWorld, eid: number, component: Component): boolean {
  const isNew = addStoreComponent(world.entities, eid, component);
  if (isNew) fireComponentHooks(world, "add", component, eid);
  return isNew;
}

function detachNow(world: EditorWorld, eid: number, component: Component): void {
  if (!hasComponent(world, eid, component)) return;
  removeStoreComponent(world.entities, eid, component);
  // Else whoever reads the columns would still find what was removed, and a new value would be added to it.
  clearSnapshot(component, eid);
  fireComponentHooks(world, "remove", component, eid);
}

/** Gives an entity a tag. Does nothing, and records nothing, when it has it. */
export function attachComponent(world: EditorWorld, eid: number, tag: Component, recorded = true): void {
  if (hasComponent(world, eid, tag)) return;
  if (!recorded) {
    world.history.untrack(() => void attachNow(world, eid, tag));
    return;
  }
  world.history.push({
    label: `adding component ${componentName(world, tag)} to entity ${eid}`,
    eid,
    component: tag,
    execute: () => void attachNow(world, eid, tag),
    reverse: () => detachNow(world, eid, tag),
  });
}

/** Takes a component off an entity; undo brings it back with its data. */
export function detachComponent(
  world: EditorWorld,
  eid: number,
  component: Component,
  recorded = true,
): void {
  if (!hasComponent(world, eid, component)) return;
  if (!recorded) {
    world.history.untrack(() => detachNow(world, eid, component));
    return;
  }
  const before = readSnapshot(component, eid);
  world.history.push({
    label: `removing component ${componentName(world, component)} from entity ${eid}`,
    eid,
    component,
    execute: () => detachNow(world, eid, component),
    reverse: () => restoreComponent(world, eid, component, before),
  });
}

/** Gives an entity a component back with the data that it had. Its hooks run, nothing is recorded. */
export function restoreComponent(
  world: EditorWorld,
  eid: number,
  component: Component,
  before: unknown,
): void {
  writeSnapshot(component, eid, before);
  attachNow(world, eid, component);
  restoreData(world, eid, component, before);
}

/** Takes the component off every entity that has it. */
export function detachEverywhere(world: EditorWorld, component: Component, recorded = true): void {
  const found = queryEntities(world, [component]);
  if (!found.length) return;
  if (!recorded) {
    for (const eid of found) detachComponent(world, eid, component, false);
    return;
  }
  world.history.transaction(`removing component ${componentName(world, component)}`, () => {
    for (const eid of found) detachComponent(world, eid, component);
  });
}

/** Writes membership alone: no hooks, no undo step. For marks that change with every pointer move. */
export const addTagRaw = (world: EditorWorld, eid: number, tag: Component): void =>
  void addStoreComponent(world.entities, eid, tag);
export const removeTagRaw = (world: EditorWorld, eid: number, tag: Component): void =>
  removeStoreComponent(world.entities, eid, tag);

/** Brings a component's data back to `before` through its set hooks, so that derived values follow. */
export function restoreData(world: EditorWorld, eid: number, component: Component, before: unknown): void {
  if (!world.hooks.set.has(component)) return;
  writeSnapshot(component, eid, before);
  fireComponentHooks(world, "set", component, eid, before);
  // A hook fills absent fields with their defaults; absent they were.
  if (writeSnapshot(component, eid, before)) touchEntity(world, eid);
}

/**
 * Deletes an entity with everything below it, as one undoable change. The entities stay in the world with
 * the tag `Deleted`; their stored rows go.
 */
export function deleteEntity(world: EditorWorld, eid: number): void {
  const { Deleted } = world.components;
  const living = entitySubtree(world, eid).filter((member) => !hasComponent(world, member, Deleted));
  if (!living.length) return;
  const container = parentOf(world, eid);
  if (container !== null) noteContainerLeft(world, container);
  world.history.push({
    label: `deleting entity ${eid}`,
    eid,
    component: Deleted,
    execute() {
      for (const member of living) attachNow(world, member, Deleted);
    },
    reverse() {
      for (const member of living.toReversed()) detachNow(world, member, Deleted);
    },
  });
}

/**
 * Makes one step of entities that came, and of others that went, without one: undone, those are gone and these are back;
 * redone, all are as they are now.
 */
export function recordExchange(
  world: EditorWorld,
  label: string,
  { made, gone = [] }: { made: readonly number[]; gone?: readonly number[] },
): void {
  const { Deleted } = world.components;
  const exchange = (shown: readonly number[], hidden: readonly number[]) => {
    for (const eid of hidden) attachNow(world, eid, Deleted);
    for (const eid of shown.toReversed()) detachNow(world, eid, Deleted);
  };
  world.history.push({
    label,
    execute: () => exchange(made, gone),
    reverse: () => exchange(gone, made),
  });
}

const allColumns = new WeakMap<object, Column<unknown>[]>();

/** Clears every column of every component at one id, so that a reused id shows nothing of its past. */
export function resetEntityColumns(world: EditorWorld, eid: number): void {
  let columns = allColumns.get(world.components);
  if (!columns) {
    columns = (Object.values(world.components) as Component[]).flatMap((component) => {
      if (Array.isArray(component)) return [component];
      return (component as Tag).tag === true ? [] : Object.values(component as RecordStore);
    });
    allColumns.set(world.components, columns);
  }
  for (const column of columns) if (eid < column.length) column[eid] = undefined;
}

const names = new WeakMap<object, Map<Component, ComponentName>>();

/** A component's key among the world's components. */
export function componentName(world: EditorWorld, component: Component): string {
  let known = names.get(world.components);
  if (!known) {
    known = new Map(
      (Object.entries(world.components) as [ComponentName, Component][]).map(([name, store]) => [
        store,
        name,
      ]),
    );
    names.set(world.components, known);
  }
  return known.get(component) ?? "unknown";
}

// Watched template keys

const MAX_WATCHED_LEVELS = 32;

/** Hears of changes to the entity with the key and to everything inside it; returns the remover. */
export function watchKey(world: EditorWorld, key: string): () => void {
  const { watchedKeys } = world;
  watchedKeys.set(key, (watchedKeys.get(key) ?? 0) + 1);
  return () => {
    const left = (watchedKeys.get(key) ?? 1) - 1;
    if (left) watchedKeys.set(key, left);
    else watchedKeys.delete(key);
  };
}

/** Tells the owners of watched keys that a component of an entity changed. */
export function notifyWatchedKeyChange(world: EditorWorld, eid: number, component: Component): void {
  if (!world.watchedKeys.size || world.mode !== "realtime") return;
  const { Culled, Hidden, Selected, Hovering, Key } = world.components;
  if (component === Culled || component === Hidden || component === Selected || component === Hovering)
    return;
  try {
    let at: number | null = eid;
    for (let level = 0; at !== null && level < MAX_WATCHED_LEVELS; level++) {
      if (hasComponent(world, at, Key) && world.watchedKeys.has(Key[at]))
        templates.keyChanged(world, Key[at]);
      at = parentOf(world, at);
    }
  } catch {
    // A listener's failure is no reason for the change to fail.
  }
}

/**
 * Live children with the given terms in stacking order, the rearmost first; with null those at the top level, where one
 * that was never given a place stands in front.
 */
export function childrenInOrder(
  world: EditorWorld,
  parent: number | null,
  terms: readonly QueryTerm[],
): number[] {
  const { Deleted, ItemIndex } = world.components;
  const isHere = parent === null ? noneOf(ChildOf("*")) : ChildOf(parent);
  const place = (eid: number) =>
    parent === null && !hasComponent(world, eid, ItemIndex) ? Number.MAX_VALUE : (ItemIndex[eid] ?? 0);
  return queryEntities(world, [...terms, noneOf(Deleted), isHere]).toSorted(
    (a, b) => place(a) - place(b) || a - b,
  );
}

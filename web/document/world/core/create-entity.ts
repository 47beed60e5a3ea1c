import { nanoid } from "nanoid";
import { storedNames } from "../rows/stored";
import type { Column, Component, ComponentStores } from "./components";
import { hasComponent, resetEntityColumns, restoreComponent } from "./entities";
import { perWorld } from "./per-world";
import { readSnapshot } from "./snapshot";
import {
  addStoreComponent,
  addStoreEntity,
  removeStoreEntity,
  setStoreParent,
  storeEntityExists,
} from "./store";
import type { EditorWorld } from "./world";

/** Frames of a clip whose length nothing else tells: one without media, or a container without children. */
export const DEFAULT_CLIP_LENGTH = 150;

const COMPUTED_DEFAULTS = {
  positionX: 0,
  positionY: 0,
  offsetX: 0,
  offsetY: 0,
  originX: 0,
  originY: 0,
  rotation: 0,
  scaleX: 1,
  scaleY: 1,
  skewX: 0,
  skewY: 0,
  opacity: 1,
  color: 0,
  blur: 0,
  volume: 0,
  value: 0,
  strokeWidth: 1,
  dash: 0,
  dashGap: 0,
  dashOffset: 0,
  cornerRadius: 0,
  cornerRadiusTopLeft: 0,
  cornerRadiusTopRight: 0,
  cornerRadiusBottomRight: 0,
  cornerRadiusBottomLeft: 0,
  stopOffset: 0,
  stopColor: 0,
  stopOpacity: 1,
  width: 300,
  height: 300,
  start: 0,
  localTime: 0,
  localTimeInSeconds: 0,
  visibility: 1,
  end: DEFAULT_CLIP_LENGTH,
  duration: DEFAULT_CLIP_LENGTH,
  delay: 0,
} as const;

const CACHE_LISTS = [
  "children",
  "fills",
  "shadows",
  "strokes",
  "effects",
  "textRanges",
  "masks",
  "animations",
  "keyframeTracks",
] as const;

const UNRECORDED = storedNames(({ unrecorded }) => unrecorded);

/** Entities whose creation was undone, by their durable ids: a redo would bring them back under the same numbers. */
const takenBackIds = perWorld(() => new Map<string, number>());

const ID_LENGTH = 21;
/** In Node, random numbers are fetched for 128 times as many letters, and no more than 65,536 at once. */
const IDS_AT_ONCE = 24;
let letters = "";
/** Asking for random numbers takes longer than all else about a new entity, so that one call serves many. */
function newDurableId(): string {
  if (letters.length < ID_LENGTH) letters = nanoid(IDS_AT_ONCE * ID_LENGTH);
  const id = letters.slice(0, ID_LENGTH);
  letters = letters.slice(ID_LENGTH);
  return id;
}

/** A new entity, as one undoable change. A redo brings it back under the same id. */
export function createEntity(world: EditorWorld): number {
  const { history, entities, durableIds } = world;
  let eid: number | undefined;
  let durableId: string | undefined;
  let kept: { component: Component; data: unknown }[] = [];

  const execute = () => {
    // Somebody else needed it, so that it came back before this step did.
    if (eid !== undefined && durableId && durableIds.get(eid) === durableId) return eid;
    if (eid !== undefined) {
      addStoreEntity(entities, eid);
      attachDerived(world, eid);
      for (const { component, data } of kept) restoreComponent(world, eid, component, data);
    } else {
      // Steps that can still be redone will want their ids back. A recorded creation ends that branch.
      const { maxId } = entities.ids;
      eid = addStoreEntity(entities, history.replaying && history.canRedo ? "fresh" : undefined);
      // A reused id must show nothing of its past.
      if (eid <= maxId) resetEntityColumns(world, eid);
      startColumns(world, eid);
      // Stored entities come with the id they are known by.
      if (!world.suspended.rows) durableId = newDurableId();
    }
    if (durableId) {
      durableIds.set(eid, durableId);
      takenBackIds(world).delete(durableId);
    }
    return eid;
  };

  return history.push({
    label: "creating new entity",
    get eid() {
      return eid;
    },
    execute,
    reverse() {
      durableId = durableIds.get(eid!);
      durableIds.delete(eid!);
      // What is rolled back can't be redone: its number is free for others.
      if (durableId && !history.isTransacting) takenBackIds(world).set(durableId, eid!);
      kept = UNRECORDED.map((name) => world.components[name])
        .filter((component) => hasComponent(world, eid!, component))
        .map((component) => ({ component, data: readSnapshot(component, eid!) }));
      removeStoreEntity(entities, eid!);
      world.store.queue.scheduleDelete(world, eid!);
    },
    dispose() {
      // Its number may be another one's from now on.
      if (durableId && takenBackIds(world).get(durableId) === eid) takenBackIds(world).delete(durableId);
    },
  });
}

/**
 * An entity that somebody else has made, as others know it. One whose making was undone here gets its number back: steps
 * that can be redone still know it by that.
 */
export function createKnownEntity(world: EditorWorld, durableId: string): number {
  const { entities, durableIds } = world;
  const known = takenBackIds(world).get(durableId);
  const isTaken = known !== undefined && storeEntityExists(entities, known);
  // The open step has its number, and ends what could be redone.
  if (isTaken) world.history.dropRedoBranch();
  if (known === undefined || isTaken) {
    const made = createEntity(world);
    durableIds.set(made, durableId);
    return made;
  }
  takenBackIds(world).delete(durableId);
  addStoreEntity(entities, known);
  resetEntityColumns(world, known);
  startColumns(world, known);
  durableIds.set(known, durableId);
  return known;
}

/** Brings back entities of a stored project under their ids. Not an edit: nothing is recorded or written. */
export function restoreEntities(world: EditorWorld, eids: readonly number[]): void {
  const { values, lists } = startValuesOf(world.components);
  for (const eid of eids) {
    addStoreEntity(world.entities, eid);
    attachDerived(world, eid);
  }
  // Column by column, as that is how they lie in memory.
  for (const { column, value } of values) for (const eid of eids) column[eid] = value;
  for (const list of lists) for (const eid of eids) list[eid] = NO_MEMBERS;
}

/** Puts a restored entity where it was. What follows from its place is left to whoever restores them all. */
export const restoreParent = ({ entities }: EditorWorld, eid: number, parent: number): void =>
  setStoreParent(entities, eid, parent);

/**
 * An id for values that hold for a moment only, such as the look of a word while it is spoken: no component makes it
 * known to others, and nothing records or stores it. Whoever takes one gives it back.
 */
export function takeMomentaryId(world: EditorWorld): number {
  const eid = addStoreEntity(world.entities, "fresh");
  startColumns(world, eid);
  return eid;
}

export const giveBackMomentaryId = (world: EditorWorld, eid: number): void =>
  removeStoreEntity(world.entities, eid);

/** Keeps an entity out of sight whose stored row could not be read. The row stays as it is. */
export const hideUnreadableEntity = ({ entities, components }: EditorWorld, eid: number): void =>
  void addStoreComponent(entities, eid, components.Deleted);

export const hasEntities = ({ entities }: EditorWorld): boolean => entities.ids.aliveCount > 0;

/** Lists of members are never changed, but replaced: those without any share one. */
const NO_MEMBERS: readonly number[] = [];

interface StartValues {
  values: { column: Column<number>; value: number }[];
  lists: Column<readonly number[]>[];
}
const startValues = new WeakMap<ComponentStores, StartValues>();

function startValuesOf(components: ComponentStores): StartValues {
  let start = startValues.get(components);
  if (!start) {
    const columns = components.Computed as unknown as Record<string, Column<number>>;
    start = {
      values: Object.entries(COMPUTED_DEFAULTS).map(([field, value]) => ({ column: columns[field], value })),
      lists: CACHE_LISTS.map((list) => components.Cache[list]),
    };
    startValues.set(components, start);
  }
  return start;
}

function startColumns(world: EditorWorld, eid: number): void {
  const { values, lists } = startValuesOf(world.components);
  attachDerived(world, eid);
  for (const { column, value } of values) column[eid] = value;
  for (const list of lists) list[eid] = NO_MEMBERS;
}

function attachDerived({ entities, components }: EditorWorld, eid: number): void {
  addStoreComponent(entities, eid, components.Computed);
  addStoreComponent(entities, eid, components.Cache);
}

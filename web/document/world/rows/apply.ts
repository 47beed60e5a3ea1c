import { owningLayerOf, refreshTrackCache, resetComputedFromAuthored } from "../animation/channels";
import { refreshContainerTiming, refreshSubtreeTiming } from "../animation/clip-timing";
import { rebuildCaches } from "../core/caches";
import type { Component, Tag } from "../core/components";
import { createEntity } from "../core/create-entity";
import { documentSlots } from "../core/document-slots";
import {
  attachComponent,
  deleteEntity,
  entityExists,
  hasComponent,
  isLive,
  parentOf,
  touchEntity,
} from "../core/entities";
import { appendChild, refreshInteractive } from "../core/parenting";
import { setComponent } from "../core/set-component";
import { refreshComputedSize, resetComputedSize } from "../core/sizes";
import { type EditorWorld, suspend } from "../core/world";
import { resizeEntity, snapshotConstraintSizes } from "../geometry/resize";
import { type EntityRow, STORED_COMPONENTS, type StoredComponent } from "./stored";

/** Read in the other order than written: a path's trim before a text's path, a range before its style. */
const SWAPPED: Record<string, string> = {
  TextPath: "PathTrim",
  PathTrim: "TextPath",
  TextStyle: "TextRange",
  TextRange: "TextStyle",
};
const byName = new Map<string, StoredComponent>(STORED_COMPONENTS.map((stored) => [stored.name, stored]));
/** The order in which a row's fields are read. The parent comes last, when the entity is complete. */
const READING_ORDER = STORED_COMPONENTS.map(({ name }) => byName.get(SWAPPED[name] ?? name)!);
const places = new Map<string, number>(READING_ORDER.map(({ name }, place) => [name, place]));

/** Rows have a few of the many fields. */
export function fieldsInOrder(record: Partial<EntityRow>): StoredComponent[] {
  const found: number[] = [];
  for (const name in record) {
    const place = places.get(name);
    if (place !== undefined) found.push(place);
  }
  return found.sort((a, b) => a - b).map((place) => READING_ORDER[place]);
}

/**
 * Sets every field of a stored row, or of any part of one, on an entity, as recorded changes. Absent fields
 * are left alone. It stops at the first field that fails.
 */
export function applyComponentRecord(world: EditorWorld, eid: number, record: Partial<EntityRow>): void {
  applyComponents(world, eid, record);
  if (record.ChildOf !== undefined && parentOf(world, eid) !== record.ChildOf) {
    appendChild(world, eid, record.ChildOf);
  }
}

/** All of `applyComponentRecord` but the parent. */
export function applyComponents(
  world: EditorWorld,
  eid: number,
  record: Partial<EntityRow>,
  fields = fieldsInOrder(record),
): void {
  const { components } = world;
  for (const { name, read } of fields) {
    const value = record[name];
    if (value === undefined) continue;
    const component = components[name] as Component;
    if ((component as Tag).tag === true) {
      attachComponent(world, eid, component);
    } else if (name === "Size" && !world.suspended.layout) {
      resizeEntity(world, eid, { ...(value as object) });
    } else if (name !== "Size" || !hasComponent(world, eid, components.Group)) {
      const data = read ? read(world, value as Record<string, unknown>, record) : value;
      setComponent(world, eid, component, data as never);
    }
  }
  if (record.PathPoints !== undefined) documentSlots.migratePathPoints(world, eid, record.PathPoints);
}

/** The rows with parents before their children; otherwise in their order. */
export function parentsFirst<Row extends Pick<EntityRow, "eid" | "ChildOf">>(rows: readonly Row[]): Row[] {
  const byEid = new Map(rows.map((row) => [row.eid, row]));
  const ordered = new Set<Row>();
  for (const row of rows) {
    const parent = row.ChildOf === undefined ? undefined : byEid.get(row.ChildOf);
    if (!parent || ordered.has(parent)) {
      ordered.add(row);
      continue;
    }
    const chain: Row[] = [];
    for (let at: Row | undefined = row; at && !ordered.has(at) && !chain.includes(at); ) {
      chain.push(at);
      at = at.ChildOf === undefined ? undefined : byEid.get(at.ChildOf);
    }
    for (const member of chain.reverse()) ordered.add(member);
  }
  return [...ordered];
}

/**
 * Runs `work`, which applies whole rows, without anything that reacts to edits: no keyframe is written, no
 * layout moves or stretches a child, no row is stored. Follow it with `settleAppliedRows`.
 */
export const whileApplyingRows = <T>(world: EditorWorld, work: () => T): T =>
  suspend(world, ["autoKeyframes", "layout", "rows"], work);

/** Works out everything that is derived from rows just applied: lists, tracks, sizes and timing. */
export function settleAppliedRows(world: EditorWorld, eids: Iterable<number>): void {
  const applied = new Set<number>();
  for (const eid of eids) {
    if (isLive(world, eid)) applied.add(eid);
  }
  const parents = new Set(applied);
  const roots: number[] = [];
  for (const eid of applied) {
    const parent = parentOf(world, eid);
    if (parent !== null) parents.add(parent);
    if (parent === null || !applied.has(parent)) roots.push(eid);
  }
  for (const parent of parents) rebuildCaches(world, parent);
  const layers = new Set([...parents].map((eid) => owningLayerOf(world, eid)));
  for (const layer of layers) if (layer !== null) refreshTrackCache(world, layer);
  for (const eid of applied) {
    resetComputedFromAuthored(world, eid);
    if (hasComponent(world, eid, world.components.Size)) resetComputedSize(world, eid);
    refreshComputedSize(world, eid);
  }
  for (const root of roots) {
    refreshSubtreeTiming(world, root);
    snapshotConstraintSizes(world, root);
  }
  // A container spans all its children: one of them stands for those that came with it.
  const containers = new Map(roots.map((root) => [parentOf(world, root), root]));
  containers.delete(null);
  for (const root of containers.values()) refreshContainerTiming(world, root);
  refreshInteractive(world);
  world.rebuildTimelineIndex();
}

/**
 * Makes a fresh entity for each row and answers which one stands for which row. Parents and adjustment
 * targets among the rows are the new ones; `parents` names those in the world, by row, whose ids may be the same
 * as those of rows from another project. `isTargetHere` tells which other targets an adjustment layer keeps. A row that
 * can't be read costs only itself.
 */
export function instantiateEntityRows(
  world: EditorWorld,
  rows: readonly EntityRow[],
  parents: ReadonlyMap<number, number> = new Map(),
  isTargetHere: (eid: number) => boolean = () => false,
): Map<number, number> {
  const created = new Map(rows.map((row) => [row.eid, createEntity(world)]));
  whileApplyingRows(world, () => {
    for (const row of parentsFirst(rows)) {
      const eid = created.get(row.eid)!;
      try {
        if (!entityExists(world, eid)) throw new Error(`Entity ${row.eid} not found`);
        const copy: EntityRow = { ...row };
        const parent = parents.get(row.eid);
        if (parent !== undefined) copy.ChildOf = parent;
        else if (copy.ChildOf !== undefined) copy.ChildOf = created.get(copy.ChildOf) ?? copy.ChildOf;
        if (copy.AdjustTargets) {
          const { eids = [] } = copy.AdjustTargets as { eids?: number[] };
          copy.AdjustTargets = {
            eids: eids.flatMap((target) => created.get(target) ?? (isTargetHere(target) ? target : [])),
          };
        }
        applyComponentRecord(world, eid, copy);
      } catch (error) {
        console.error(`[velk] entity ${row.eid} could not be read`, error);
        deleteEntity(world, eid);
      }
    }
  });
  settleAppliedRows(world, created.values());
  for (const eid of created.values()) touchEntity(world, eid);
  return created;
}

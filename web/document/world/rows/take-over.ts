import type { Component } from "../core/components";
import { createKnownEntity } from "../core/create-entity";
import {
  ancestorsOf,
  deleteEntity,
  detachComponent,
  entityExists,
  hasComponent,
  isLayer,
  isLive,
  parentOf,
  queryEntities,
  touchEntity,
} from "../core/entities";
import { appendChild, removeChild } from "../core/parenting";
import { perWorld } from "../core/per-world";
import { setComponent } from "../core/set-component";
import { samePlain } from "../core/snapshot";
import { noneOf } from "../core/store";
import type { EditorWorld } from "../core/world";
import { applyComponents, settleAppliedRows, whileApplyingRows } from "./apply";
import { type EntityRow, STORED_COMPONENTS } from "./stored";

const STORED = new Set<string>(STORED_COMPONENTS.map(({ name }) => name));

/** Entities that are deleted here and may come back: undo steps still know them by their ids. */
function findDeleted(world: EditorWorld): Map<string, number> {
  const deleted = new Map<string, number>();
  for (const eid of queryEntities(world, [world.components.Deleted])) {
    const id = world.durableIds.get(eid);
    if (id) deleted.set(id, eid);
  }
  return deleted;
}

/** Gives an entity the stored components of a row, and takes off those that the row lacks. */
function takeOverComponents(world: EditorWorld, eid: number, before: Partial<EntityRow>, after: EntityRow) {
  const changed: Partial<EntityRow> = {};
  for (const name of new Set([...Object.keys(before), ...Object.keys(after)])) {
    if (!STORED.has(name) || samePlain(before[name], after[name])) continue;
    const component = world.components[name as keyof typeof world.components] as Component;
    const [was, now] = [before[name], after[name]];
    // Setting leaves alone what isn't given: a field that is gone goes with its component.
    const losesFields =
      typeof was === "object" &&
      was !== null &&
      typeof now === "object" &&
      now !== null &&
      !Array.isArray(now)
        ? Object.keys(was).some((field) => !(field in now))
        : now === undefined;
    if (losesFields) detachComponent(world, eid, component, false);
    if (now !== undefined) changed[name] = now;
  }
  applyComponents(world, eid, { ...changed, ChildOf: after.ChildOf });
}

/**
 * Changes the open document into what `after` says, which somebody else made of `before`, rows of this world. It is no
 * step to undo: the person's own steps stay, and take back what they changed and nothing of this. Entities are the same
 * by their durable ids; new ones get ids of this world. Whatever stands in neither stays, and may be a parent by its id.
 * Answers what was deleted here and is back.
 */
export function takeOverRows(
  world: EditorWorld,
  before: readonly EntityRow[],
  after: readonly EntityRow[],
): number[] {
  const rowsBefore = new Map(before.map((row) => [row.velkEntityId!, row]));
  const foreign = foreignEntities(world);
  const changed = new Set<number>();
  const returned: number[] = [];
  world.history.untrack(() => {
    let deleted: Map<string, number> | undefined;
    const eids = new Map<number, number>();
    const here = (eid: number) => eids.get(eid) ?? (isLive(world, eid) ? eid : undefined);
    for (const { eid, velkEntityId: id } of after) {
      const known = rowsBefore.get(id!)?.eid ?? (deleted ??= findDeleted(world)).get(id!);
      if (known !== undefined && entityExists(world, known)) {
        eids.set(eid, known);
        if (!isLive(world, known)) returned.push(known);
      } else {
        const made = createKnownEntity(world, id!);
        eids.set(eid, made);
        changed.add(made);
      }
    }
    const hasCameBack = new Set(returned);
    const parents = new Set<number>();
    const moved: { eid: number; to: number }[] = [];
    whileApplyingRows(world, () => {
      // The place that it had may be another one's now.
      for (const eid of returned) {
        changed.add(eid);
        detachComponent(world, eid, world.components.Deleted, false);
        for (const { name } of STORED_COMPONENTS) {
          detachComponent(world, eid, world.components[name] as Component, false);
        }
      }
      for (const row of after) {
        const eid = eids.get(row.eid)!;
        const was = hasCameBack.has(eid) ? undefined : rowsBefore.get(row.velkEntityId!);
        const now: EntityRow = { ...row };
        if (row.ChildOf !== undefined) now.ChildOf = here(row.ChildOf);
        if (row.AdjustTargets) {
          const targets = (row.AdjustTargets as { eids?: number[] }).eids ?? [];
          now.AdjustTargets = { eids: targets.flatMap((target) => here(target) ?? []) };
        }
        const to = now.ChildOf ?? null;
        const from = parentOf(world, eid);
        if (from !== to) {
          changed.add(eid);
          foreign.delete(eid);
          if (from !== null) {
            parents.add(from);
            removeChild(world, eid, from);
          }
          if (to !== null) moved.push({ eid, to });
        }
        if (was && isSameRow(was, now)) continue;
        changed.add(eid);
        takeOverComponents(world, eid, was ?? {}, now);
      }
      for (const { eid, to } of moved) {
        appendChild(world, eid, to);
        foreign.set(eid, to);
      }
    });
    settleAppliedRows(world, [...changed, ...parents]);
    const stays = new Set(eids.values());
    for (const { eid } of before) {
      if (stays.has(eid) || !isLive(world, eid)) continue;
      detachComponent(world, eid, world.components.Selected, false);
      deleteEntity(world, eid);
    }
    for (const eid of changed) touchEntity(world, eid);
  });
  return returned;
}

/**
 * What others have put into something, with where they put it. An undo or redo may take that away. What they put there
 * then stands where its parent stood: the step knows nothing of it.
 */
const foreignEntities = perWorld((world) => {
  const foreign = new Map<number, number>();
  const { Position, Delay } = world.components;
  const placeOf = (eid: number) => {
    const isPlaced = hasComponent(world, eid, Position);
    const x = (isPlaced && Position.x[eid]) || 0;
    const y = (isPlaced && Position.y[eid]) || 0;
    return { eid, x, y, delay: (hasComponent(world, eid, Delay) && Delay[eid]) || 0 };
  };
  let lines = new Map<number, ReturnType<typeof placeOf>[]>();
  /** Where they were when the step began. */
  let places = new Map<number, ReturnType<typeof placeOf>>();
  world.history.velkOnReplaying(() => {
    lines = new Map();
    places = new Map();
    for (const [eid, parent] of foreign) {
      // What the person moved since goes back by their own steps.
      if (!isLive(world, eid) || parentOf(world, eid) !== parent) continue;
      lines.set(eid, ancestorsOf(world, eid).map(placeOf));
      places.set(eid, placeOf(eid));
    }
  });
  world.history.velkOnReplayed(() => {
    // What the step brought back may have lain in something that somebody else has deleted since.
    for (const eid of queryEntities(world, [noneOf(world.components.Deleted)])) {
      const parent = parentOf(world, eid);
      if (parent === null || isLive(world, parent) || lines.has(eid)) continue;
      lines.set(eid, ancestorsOf(world, eid).map(placeOf));
    }
    const orphans = [...lines].filter(
      ([eid, [parent]]) =>
        parent !== undefined &&
        isLive(world, eid) &&
        // The step has put it there itself.
        (!places.has(eid) || samePlain(places.get(eid), placeOf(eid))) &&
        !isLive(world, parentOf(world, eid) ?? parent.eid) &&
        (parentOf(world, eid) !== null || !entityExists(world, parent.eid)),
    );
    if (orphans.length === 0) return;
    world.history.untrack(() => {
      for (const [eid, line] of orphans) {
        if (!isLayer(world, eid)) {
          deleteEntity(world, eid);
          continue;
        }
        const standing = line.findIndex(
          (above) => isLive(world, above.eid) && !ancestorsOf(world, above.eid).includes(eid),
        );
        const gone = standing < 0 ? line : line.slice(0, standing);
        const from = parentOf(world, eid);
        if (from !== null) removeChild(world, eid, from);
        if (standing >= 0) appendChild(world, eid, line[standing]!.eid);
        const place = placeOf(eid);
        for (const { x, y, delay } of gone) {
          place.x += x;
          place.y += y;
          place.delay += delay;
        }
        setComponent(world, eid, Position, { x: place.x, y: place.y });
        if (place.delay) setComponent(world, eid, Delay, place.delay);
      }
    });
  });
  return foreign;
});

const isSameRow = (a: EntityRow, b: EntityRow) => {
  for (const name of new Set([...Object.keys(a), ...Object.keys(b)])) {
    if (STORED.has(name) && !samePlain(a[name], b[name])) return false;
  }
  return true;
};

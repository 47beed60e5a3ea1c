import { type CopiedEntities, isFrameKey, newFrameKey } from "@engine/world/commands";
import {
  deleteEntity,
  type EditorWorld,
  entityExists,
  entitySubtree,
  hasComponent,
  isLayer,
  layersInOrder,
  notifySelectionChanged,
  parentOf,
} from "@engine/world/core";
import { instantiateEntityRows, serializeEntityRow } from "@engine/world/rows";
import { type TemplateCopies, templates } from "@engine/world/templates";
import { keepStackingOrder } from "./stacking";

export const isLive = (world: EditorWorld, eid: number): boolean =>
  entityExists(world, eid) && !hasComponent(world, eid, world.components.Deleted);

/** The stored form of a layer and of everything below it. */
export function copyEntities(world: EditorWorld, root: number): CopiedEntities {
  const members = entitySubtree(world, root).filter((eid) => isLive(world, eid));
  const records = members.map((eid) => serializeEntityRow(world, eid));
  return { projectId: world.projectId, root, records };
}

/** Makes copies within one undo step, and completes them after it. */
export function createCopier(world: EditorWorld, shapeByPlacement = false) {
  const copied: TemplateCopies = {
    copies: [],
    keyedCopies: [],
    shapeByPlacement,
    onSettled: notifySelectionChanged,
  };
  return {
    /**
     * Copies layers, each under the parent that `parentFor` names, in front of what is there. Answers every
     * original with its copy.
     */
    insert(
      originals: readonly CopiedEntities[],
      parentFor: (original: CopiedEntities) => number | null,
    ): Map<number, number> {
      const fronts = new Map<number | null, number>();
      const nextIndex = (parent: number | null) => {
        let index = fronts.get(parent);
        if (index === undefined) {
          const front = layersInOrder(world, parent).at(-1);
          index = front === undefined ? -1 : (world.components.ItemIndex[front] ?? 0);
        }
        fronts.set(parent, index + 1);
        return index + 1;
      };
      const parents = new Map<number, number>();
      const rows = originals.flatMap((original) =>
        original.records.map((record) => {
          const row = { ...record };
          // Two frames with one key could not be told apart by those that refer to it.
          if (isFrameKey(row.Key)) row.Key = newFrameKey();
          if (row.eid === original.root) {
            const parent = parentFor(original);
            delete row.ChildOf;
            if (parent !== null) parents.set(original.root, parent);
            row.ItemIndex = nextIndex(parent);
          }
          return row;
        }),
      );
      const copies = instantiateEntityRows(world, rows, parents);
      for (const { projectId, root, records } of originals) {
        const copy = copies.get(root)!;
        if (!isLive(world, copy) || !isLayer(world, copy)) {
          for (const { eid } of records) {
            const member = copies.get(eid)!;
            if (isLive(world, member)) deleteEntity(world, member);
            copies.delete(eid);
          }
          continue;
        }
        for (const { eid, Key: sourceKey, MountScript } of records) {
          const copyEid = copies.get(eid)!;
          if (typeof sourceKey !== "string" || !sourceKey) continue;
          copied.keyedCopies.push({ sourceKey, copyEid });
          if (!MountScript || !sourceKey.startsWith("velk:")) continue;
          const isHere = projectId === world.projectId && isLive(world, eid);
          copied.copies.push({ sourceEid: isHere ? eid : null, copyEid });
        }
      }
      return copies;
    },
    /** After the step: starts the programs of copied templates and tells of the new selection. */
    settle(): void {
      if (copied.copies.length) templates.copied(world, copied);
      else notifySelectionChanged(world);
    },
  };
}

/** Stacks each copy directly above its original. */
export function stackAboveOriginals(world: EditorWorld, copies: ReadonlyMap<number, number>): void {
  const placed = new Set(copies.values());
  for (const parent of new Set([...copies.keys()].map((eid) => parentOf(world, eid)))) {
    const others = layersInOrder(world, parent).filter((eid) => !placed.has(eid));
    keepStackingOrder(
      world,
      others.flatMap((eid) => {
        const copy = copies.get(eid);
        return copy === undefined || parentOf(world, copy) !== parent ? eid : [eid, copy];
      }),
    );
  }
}

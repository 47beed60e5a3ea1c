import { type CopiedEntities, isFrameKey, newCopyKey, newFrameKey } from "@document/commands";
import { updateLocalTimes } from "@document/time";
import { refreshShown, settleSubtree } from "@document/transforms";
import {
  deleteEntity,
  type EditorWorld,
  entitySubtree,
  isLayer,
  isLive,
  isPlaceholder,
  noneOf,
  notifySelectionChanged,
  parentOf,
  queryEntities,
  rootOf,
  sceneAround,
  setComponent,
  stackingOrderOf,
} from "@document/world/core";
import { type EntityRow, instantiateEntityRows, serializeEntityRow } from "@document/world/rows";
import { templates } from "@document/world/templates";
import { nanoid } from "nanoid";
import { keepStackingOrder } from "./stacking";

/** The stored form of a layer and of everything below it. */
export function copyEntities(world: EditorWorld, root: number): CopiedEntities {
  // Nothing would ever come into the copy of a layer that still waits for its picture.
  const members = entitySubtree(world, root).filter(
    (eid) => isLive(world, eid) && (eid === root || !isPlaceholder(world, eid)),
  );
  const records = members.map((eid) => serializeEntityRow(world, eid));
  return { projectId: world.projectId, root, records };
}

/** Layers with the frames that templates among them brought, and those that these need in another project. */
export function copyWithShown(world: EditorWorld, roots: readonly number[]): CopiedEntities[] {
  const shown = templates.shownFrames(world, roots).filter(({ frame }) => !roots.includes(frame));
  return [
    ...roots.map((root) => copyEntities(world, root)),
    ...shown.map(
      ({ frame, isOwn }): CopiedEntities => ({
        ...copyEntities(world, frame),
        shown: isOwn ? "own" : "elsewhere",
      }),
    ),
  ];
}

const hasTemplateKey = ({ Key }: EntityRow) => typeof Key === "string" && Key.startsWith("velk:");
const isTemplate = (row: EntityRow) => row.MountScript !== undefined && hasTemplateKey(row);

/**
 * Gives copies keys of their own, in the rows that they are made from: two frames or templates with one key could not
 * be told apart by those that refer to it.
 */
function createRekeying() {
  const keys = new Map<string, string>();
  const mounts = new Map<string, string>();
  const remount = (mount: object) => {
    const { mountId } = mount as { mountId: string };
    if (!mounts.has(mountId)) mounts.set(mountId, nanoid());
    return { ...mount, mountId: mounts.get(mountId) };
  };
  return {
    /** The new key for each old one. */
    keys,
    apply(row: EntityRow): void {
      // A frame keeps the key of a template that it was.
      const isFrame = isFrameKey(row.Key) || (hasTemplateKey(row) && !isTemplate(row));
      const newKey = isFrame ? newFrameKey() : isTemplate(row) ? newCopyKey() : null;
      if (newKey) {
        keys.set(row.Key as string, newKey);
        row.Key = newKey;
      }
      for (const name of ["MountScript", "MountPath"] as const)
        if (row[name]) row[name] = remount(row[name] as object);
    },
  };
}

/** Brings a new layer, at which no frame has looked yet, to what it shows at the playhead. */
export function showNew(world: EditorWorld, layer: number): void {
  updateLocalTimes(world, rootOf(world, layer), layer);
  for (const member of entitySubtree(world, layer))
    if (isLive(world, member) && isLayer(world, member)) refreshShown(world, member);
  settleSubtree(world, layer);
}

/** Makes copies within one undo step, and completes them after it. */
export function createCopier(world: EditorWorld) {
  const rekeying = createRekeying();
  const templateCopies: number[] = [];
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
          const front = stackingOrderOf(world, parent).at(-1);
          index = front === undefined ? -1 : (world.components.ItemIndex[front] ?? 0);
        }
        fronts.set(parent, index + 1);
        return index + 1;
      };
      const parents = new Map<number, number>();
      const copied = new Set(originals.flatMap(({ records }) => records.map(({ eid }) => eid)));
      const rows = originals.flatMap((original) => {
        const around = parentFor(original);
        const scene = sceneAround(world, around);
        const isReached = (eid: number) =>
          copied.has(eid) || (isLive(world, eid) && sceneAround(world, parentOf(world, eid)) === scene);
        return original.records.map((record) => {
          const row = { ...record };
          rekeying.apply(row);
          // An adjustment layer keeps the targets that stand in the scene in which its copy comes to stand.
          const { eids: targets } = (row.AdjustTargets ?? {}) as { eids?: number[] };
          if (targets) row.AdjustTargets = { eids: targets.filter(isReached) };
          if (row.eid === original.root) {
            delete row.ChildOf;
            if (around !== null) parents.set(original.root, around);
            row.ItemIndex = nextIndex(around);
          }
          return row;
        });
      });
      const isFromHere = originals.every(({ projectId }) => projectId === world.projectId);
      const isTargetHere = (eid: number) => isFromHere && isLive(world, eid);
      const copies = instantiateEntityRows(world, rows, parents, isTargetHere);
      for (const { root, records } of originals) {
        const copy = copies.get(root)!;
        if (!isLive(world, copy) || !isLayer(world, copy)) {
          for (const { eid } of records) {
            const member = copies.get(eid)!;
            if (isLive(world, member)) deleteEntity(world, member);
            copies.delete(eid);
          }
          continue;
        }
        for (const row of records) if (isTemplate(row)) templateCopies.push(copies.get(row.eid)!);
        showNew(world, copy);
      }
      if (isFromHere) {
        const beside = [...copies].filter(
          ([eid, copy]) => isLayer(world, copy) && standAlike(world, eid, copy),
        );
        // One that was copied with its targets changes the copies by its own copy.
        keepAdjusted(world, new Map(beside), copied);
      }
      return copies;
    },
    /** After the step: brings copied templates to life and tells of the new selection. */
    settle(): void {
      if (templateCopies.length) templates.copied(world, templateCopies, rekeying.keys);
      notifySelectionChanged(world);
    },
  };
}

const standAlike = (world: EditorWorld, a: number, b: number): boolean =>
  sceneAround(world, parentOf(world, a)) === sceneAround(world, parentOf(world, b));

/** Lets the adjustment layers that change a layer change its copy, or the half that was cut off it, too. */
function keepAdjusted(
  world: EditorWorld,
  copies: ReadonlyMap<number, number>,
  except: ReadonlySet<number>,
): void {
  const { AdjustTargets, Deleted } = world.components;
  for (const adjustment of queryEntities(world, [AdjustTargets, noneOf(Deleted)])) {
    if (except.has(adjustment)) continue;
    const targets = AdjustTargets.eids[adjustment] ?? [];
    const added = targets.flatMap((target) => copies.get(target) ?? []);
    const eids = [...new Set([...targets, ...added])];
    if (eids.length > targets.length) setComponent(world, adjustment, AdjustTargets, { eids });
  }
}

/** Lets the adjustment layers that change a group change its members, which are to stand without it. */
export function adjustMembers(world: EditorWorld, group: number, members: readonly number[]): void {
  const { AdjustTargets, Deleted } = world.components;
  for (const adjustment of queryEntities(world, [AdjustTargets, noneOf(Deleted)])) {
    const targets = AdjustTargets.eids[adjustment] ?? [];
    if (!targets.includes(group)) continue;
    const eids = targets.flatMap((eid) =>
      eid === group ? members.filter((one) => one !== adjustment) : eid,
    );
    setComponent(world, adjustment, AdjustTargets, { eids: [...new Set(eids)] });
  }
}

/** Stacks each copy directly above its original. */
export function stackAboveOriginals(world: EditorWorld, copies: ReadonlyMap<number, number>): void {
  const placed = new Set(copies.values());
  for (const parent of new Set([...copies.keys()].map((eid) => parentOf(world, eid)))) {
    const others = stackingOrderOf(world, parent).filter((eid) => !placed.has(eid));
    keepStackingOrder(
      world,
      others.flatMap((eid) => {
        const copy = copies.get(eid);
        return copy === undefined || parentOf(world, copy) !== parent ? eid : [eid, copy];
      }),
    );
  }
}

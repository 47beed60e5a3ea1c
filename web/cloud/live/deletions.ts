import type { LiveEditOp } from "@contracts/live-room";
import {
  createJournalCheckpoint,
  isSameJson,
  type JournalCheckpoint,
  placeLike,
  type SharedEntity,
  setRecord,
} from "@engine/store";

// A deletion knows what it deleted. So it holds wherever that stands as it was then, whichever edits a copy has heard of,
// and it travels to copies that never had it: somebody may still come back with it.

/** What was deleted together, as it was then, by its ids. */
type Deletion = ReadonlyMap<string, SharedEntity>;

/** So many deleted entities are told to whoever may have them still, or puts something into them. */
const TOLD_MAX = 1000;
/** Characters of one as JSON: of a larger one others only hear where it was. */
const WHOLE_MAX = 2000;

/** All that is still deleted, what went first before what went later. */
export function* listDeletions({ tombstones, goneWith }: JournalCheckpoint): Iterable<Deletion> {
  const done = new Set<string>();
  for (const [id, entity] of tombstones) {
    if (done.has(id)) continue;
    const together = [...(goneWith.get(id) ?? [[id, entity] as const])];
    const deletion = new Map(together.filter(([one, was]) => tombstones.get(one) === was));
    if (!deletion.has(id)) deletion.set(id, entity);
    for (const one of deletion.keys()) done.add(one);
    yield deletion;
  }
}

/** What one copy knows to be deleted, and another one neither has nor knows of. */
export function findNewDeletions(
  own: JournalCheckpoint,
  { records, tombstones }: JournalCheckpoint,
): Deletion[] {
  const isNew = ([id]: readonly [string, SharedEntity]) => !records.has(id) && !tombstones.has(id);
  return Array.from(listDeletions(own), (deletion) => new Map([...deletion].filter(isNew)));
}

/** The newest deletions, with what is too large to be told each time cut down to its place. */
function chooseTold(deletions: Iterable<Deletion>): Deletion[] {
  let left = TOLD_MAX;
  const newest = [...deletions].reverse().filter(({ size }) => {
    const isTold = size > 0 && size <= left;
    if (isTold) left -= size;
    return isTold;
  });
  const shorten = ({ parentId, properties }: SharedEntity): SharedEntity => {
    if (JSON.stringify(properties).length <= WHOLE_MAX) return { parentId, properties };
    const { Position, Delay, Geometry, Group } = properties;
    const place = Object.entries({ Position, Delay, Geometry, Group });
    return { parentId, properties: Object.fromEntries(place.filter(([, value]) => value !== undefined)) };
  };
  return newest
    .reverse()
    .map((deletion) => new Map(Array.from(deletion, ([id, entity]) => [id, shorten(entity)])));
}

/** Tells those in the room of deletions. */
export const tellDeletions = (deletions: Iterable<Deletion>): LiveEditOp[][] =>
  chooseTold(deletions).map((deletion) =>
    Array.from(deletion, ([e, { parentId, properties }]) => ({ k: "put", e, g: parentId, b: properties })),
  );

/** The same as a part of a whole copy, which makes and deletes all of it again. */
export const describeDeletions = (deletions: Iterable<Deletion>): LiveEditOp[] =>
  chooseTold(deletions).flatMap((deletion) => [
    ...Array.from(
      deletion,
      ([e, { parentId: p, properties: s }]): LiveEditOp => ({ k: "put", e, p, n: 1, s }),
    ),
    ...Array.from(deletion.keys(), (e): LiveEditOp => ({ k: "del", e })),
  ]);

/** Whether nobody has worked on an entity since it was deleted: its neighbours, or what it aims at, may have gone or come. */
function isUntouched(was: SharedEntity, now: SharedEntity, isThere: (id: string) => boolean): boolean {
  const workOn = ({ parentId, properties }: SharedEntity) => {
    const { ItemIndex, AdjustTargets, ...work } = properties;
    const { ids = [] } = (AdjustTargets ?? {}) as { ids?: string[] };
    return [parentId, work, ids.filter(isThere)];
  };
  return isSameJson(workOn(was), workOn(now));
}

/** Two copies of a project, and what both had before they parted. */
export interface Copies {
  base: JournalCheckpoint;
  own: JournalCheckpoint;
  room: JournalCheckpoint;
}

/**
 * What the deletions of `from` leave nothing of in another copy: nobody there has worked on it, or on what was deleted with
 * it. `isNews` tells whether the other copy may not have heard of a deletion. Where something speaks against one, what both
 * had takes in the rest of it.
 */
function findSettled(
  from: JournalCheckpoint,
  { records, children }: JournalCheckpoint,
  base: JournalCheckpoint,
  isNews: (id: string) => boolean,
): ReadonlySet<string> {
  const settled = new Set<string>();
  /** These have nothing in them but what was put elsewhere before they were deleted. */
  const emptied = new Set<string>();
  const childrenOf = (id: string) => [...(children.get(id) ?? [])];
  // Somebody may have changed it, and deleted it then.
  const isAsBefore = (id: string, was: SharedEntity) =>
    [was, base.records.get(id)].some(
      (one) => one && isUntouched(one, records.get(id)!, (of) => records.has(of)),
    );
  const deletions = Array.from(listDeletions(from), (deletion) => {
    const here = [...deletion].filter(([id]) => records.has(id));
    const same = here.filter(([id, was]) => isNews(id) && isAsBefore(id, was)).map(([id]) => id);
    return { deletion, same, isWhole: same.length === here.length };
  });
  const settle = (deletion: Deletion, same: readonly string[]) => {
    const left = same.flatMap(childrenOf).filter((id) => !deletion.has(id) && !settled.has(id));
    if (!left.every((id) => from.records.has(id) || emptied.has(id))) return;
    const parentOf = (id: string) => records.get(id)?.parentId ?? null;
    for (const id of left) {
      for (let at = parentOf(id); at !== null && deletion.has(at); at = parentOf(at)) emptied.add(at);
    }
    for (const id of same) if (!emptied.has(id)) settled.add(id);
  };
  for (let known = -1; known !== settled.size + emptied.size; ) {
    known = settled.size + emptied.size;
    for (const { deletion, same, isWhole } of deletions) if (isWhole) settle(deletion, same);
  }
  for (const id of deletions.flatMap(({ same }) => same)) {
    if (settled.has(id)) continue;
    setRecord(base, id, records.get(id));
    // What lies in it here stood in there for both.
    for (const child of childrenOf(id).filter((one) => from.records.has(one))) {
      const here = records.get(child)!;
      setRecord(base, child, placeLike(here, (base.records.get(child) ?? here).properties));
    }
  }
  return settled;
}

/**
 * Takes out of two copies what one has deleted and the other one has as it was then. Answers with them what is still to be
 * deleted in the room. `heardOf` are deletions of which the own copy knew before, `isRestored` tells what was made again
 * since in a way of which the room hasn't heard.
 */
export function settleDeletions(
  { base, own, room }: Copies,
  heardOf: ReadonlySet<string>,
  isRestored: (id: string) => boolean,
): Copies & { gone: readonly string[] } {
  const here = findSettled(room, own, base, (id) => !heardOf.has(id) && !isRestored(id));
  const there = findSettled(own, room, base, (id) => !heardOf.has(id) || base.records.has(id));
  const rest = ({ records }: JournalCheckpoint) =>
    createJournalCheckpoint([...records].filter(([id]) => !here.has(id) && !there.has(id)));
  return { base: rest(base), own: rest(own), room: rest(room), gone: [...there] };
}

/**
 * Somebody may tell of a deletion just as somebody else brings the same back: neither has heard of the other. `mine` are on
 * their way while `theirs` come. Answers what deletes it again.
 */
export function findUnheard(mine: readonly LiveEditOp[], theirs: readonly LiveEditOp[]): LiveEditOp[] {
  const told = new Map<string, SharedEntity>();
  const made = new Map<string, SharedEntity>();
  const [ofMine, ofTheirs] = [mine, theirs].map((ops) => {
    const puts = ops.flatMap((op) => (op.k === "put" ? op : []));
    for (const { e, g, b = {} } of puts) if (g !== undefined) told.set(e, { parentId: g, properties: b });
    for (const { e, n, p = null, s = {} } of puts) if (n) made.set(e, { parentId: p, properties: s });
    return new Set(puts.map(({ e }) => e));
  });
  const isSame = (id: string) => {
    const [was, now] = [told.get(id), made.get(id)];
    return was !== undefined && now !== undefined && isUntouched(was, now, () => true);
  };
  const gone = new Set([...made.keys()].filter((id) => ofMine!.has(id) && ofTheirs!.has(id) && isSame(id)));
  // What lies in it may be another one now. Of a group that was dissolved it stands free again.
  const emptied = new Set(Array.from(told.values(), ({ parentId }) => parentId));
  const isDissolved = (id: string) => "Group" in (told.get(id)?.properties ?? {}) && !emptied.has(id);
  for (let size = -1; size !== gone.size; ) {
    size = gone.size;
    for (const [id, { parentId }] of made)
      if (parentId !== null && !gone.has(id) && !isDissolved(parentId)) gone.delete(parentId);
  }
  return Array.from(gone, (e) => ({ k: "del", e }));
}

import type { LiveEditOp } from "@contracts/live-room";
import {
  createJournalCheckpoint,
  isSameJson,
  type JournalCheckpoint,
  type SharedEntity,
} from "@document/store";

// A deletion knows what it deleted, and travels to copies that never had that: what others put into it meanwhile stands where
// it stood, and where somebody worked on it without knowing, it comes back as it was.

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
export const describeDeletions = (
  deletions: Iterable<Deletion>,
  editsOf: (id: string, properties: SharedEntity["properties"]) => { w?: string[] },
): LiveEditOp[] =>
  chooseTold(deletions).flatMap((deletion) => [
    ...Array.from(
      deletion,
      ([e, { parentId: p, properties: s }]): LiveEditOp => ({ k: "put", e, p, n: 1, s, ...editsOf(e, s) }),
    ),
    ...Array.from(deletion.keys(), (e): LiveEditOp => ({ k: "del", e })),
  ]);

/** Whether nobody has worked on an entity since it was like that: its neighbours, or what it aims at, may have gone or come. */
export function isUntouched(was: SharedEntity, now: SharedEntity, isThere = (_id: string) => true): boolean {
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
 * One side deleted what the other one has worked on: it comes back as it was when it went, with all that went with it. What
 * was deleted in it or taken out of it before that stays so. Answers the copies with it, or null when there is nothing more.
 */
export function withLastContents(copies: Copies, returned: readonly string[]): Copies | null {
  const restore = (side: JournalCheckpoint, other: JournalCheckpoint): JournalCheckpoint => {
    const isGoneForBoth = (id: string) => copies.base.records.has(id) && !other.records.has(id);
    const back = new Map<string, SharedEntity>();
    for (const top of returned) {
      const was = side.records.has(top) ? undefined : side.tombstones.get(top);
      if (!was) continue;
      // Where it stood may be gone, too: the other side tells where it belongs.
      let home = was.parentId;
      if (home !== null && !side.records.has(home)) home = other.records.get(top)?.parentId ?? null;
      while (home !== null && !side.records.has(home)) home = other.records.get(home)?.parentId ?? null;
      const together = side.goneWith.get(top) ?? new Map([[top, was]]);
      const isInIt = (id: string | null): boolean =>
        id === top ||
        (id !== null && together.has(id) && !isGoneForBoth(id) && isInIt(together.get(id)!.parentId));
      for (const [id, entity] of together) if (!side.records.has(id) && isInIt(id)) back.set(id, entity);
      back.set(top, { ...was, parentId: home });
    }
    if (back.size === 0) return side;
    const { tombstones, goneWith } = side;
    return { ...createJournalCheckpoint([...side.records, ...back]), tombstones, goneWith };
  };
  const [own, room] = [restore(copies.own, copies.room), restore(copies.room, copies.own)];
  return own === copies.own && room === copies.room ? null : { ...copies, own, room };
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
    return was !== undefined && now !== undefined && isUntouched(was, now);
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

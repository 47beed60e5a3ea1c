import type { LiveEditOp } from "@contracts/live-room";
import type { JournalCheckpoint, SharedEntity } from "@document/store";

const propertyOf = (entity: SharedEntity | undefined) =>
  (entity?.properties.KeyframeTrack as { property?: string } | undefined)?.property;
const timeOf = (entity: SharedEntity | undefined) =>
  (entity?.properties.Keyframe as { time?: number } | undefined)?.time;

/**
 * Two people may begin to animate the same value in the same moment. Answers what puts all their keyframes on one track.
 * Everybody in the room comes to the same, so that it does no harm when several say it.
 */
export function joinTracks(
  { records, children }: JournalCheckpoint,
  ops: readonly LiveEditOp[],
): LiveEditOp[] {
  const joined: LiveEditOp[] = [];
  const done = new Set<string>();
  for (const op of ops) {
    const track = op.k === "put" && op.n ? records.get(op.e) : undefined;
    const property = propertyOf(track);
    if (!track || property === undefined || done.has(`${track.parentId} ${property}`)) continue;
    done.add(`${track.parentId} ${property}`);
    const alike = [...(children.get(track.parentId) ?? [])].filter(
      (id) => propertyOf(records.get(id)) === property,
    );
    const [first, ...others] = alike.sort();
    const times = new Set([...(children.get(first!) ?? [])].map((id) => timeOf(records.get(id))));
    for (const other of others) {
      for (const keyframe of [...(children.get(other) ?? [])].sort()) {
        const time = timeOf(records.get(keyframe));
        joined.push(times.has(time) ? { k: "del", e: keyframe } : { k: "put", e: keyframe, p: first! });
        times.add(time);
      }
      joined.push({ k: "del", e: other });
    }
  }
  return joined;
}

/** Sequences into which the person and somebody else put clips in the same moment: these may lie on each other. */
export function findCrowded(
  { records }: JournalCheckpoint,
  own: readonly LiveEditOp[],
  theirs: readonly LiveEditOp[],
): string[] {
  const parentsOfNew = (ops: readonly LiveEditOp[]) =>
    new Set(ops.flatMap((op) => (op.k === "put" && op.n && op.p ? op.p : [])));
  const mine = parentsOfNew(own);
  return [...parentsOfNew(theirs)].filter(
    (id) => mine.has(id) && "Sequential" in (records.get(id)?.properties ?? {}),
  );
}

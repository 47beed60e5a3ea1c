import {
  applyEntityOperations,
  createJournalCheckpoint,
  describeChange,
  type JournalCheckpoint,
  replaceRecords,
  type SharedEntity,
} from "@document/store";
import { orderedChanges } from "./changes";
import { findFreedLooks } from "./freed-looks";
import { replay } from "./replay";
import { bringBack } from "./rescue";
import type { Media } from "./settle";
import { joinTracks } from "./tracks";

export { playInTurn } from "./settle";

export type Entities = ReadonlyMap<string, SharedEntity>;

export interface MergedLayers {
  entities: Entities;
  /** What one side had deleted and the other one has worked on. */
  returned: readonly string[];
  /** Entities of which a change was given up for the other side's. */
  overruled: readonly string[];
}

/** Stands for the edit of somebody who has no room to send it to. */
const EDIT = "000000-1";

/**
 * Puts what one device made of a project on top of what others have made of the same version since, as in the project's
 * room. `areTheirsNewer` tells whose change holds where both changed the same.
 */
export function mergeLayers(
  base: Entities,
  theirs: Entities,
  ours: Entities,
  areTheirsNewer: boolean,
  media: Media = [],
): MergedLayers {
  const [room, own] = [createJournalCheckpoint(base), createJournalCheckpoint(ours)];
  // Remembers what they have deleted.
  replaceRecords(room, { records: new Map(theirs), texts: new Map() });
  const ids = new Set([...base.keys(), ...ours.keys()]);
  const ops = orderedChanges(base, new Map(Array.from(ids, (id) => [id, ours.get(id) ?? null])));
  const was = new Map(Array.from(ids, (id) => [id, base.get(id)]));
  const change = describeChange(own.records, was);
  const late = ops.map((op) => (op.k === "put" ? { ...op, t: 1 } : op));
  const found = replay([{ ops: late, own: { change, isPlaced: false } }], {
    ...{ before: base, own, room },
    isNewerInRoom: () => areTheirsNewer,
  });
  const apply = (checkpoint: JournalCheckpoint, edit: typeof ops) => {
    const { missed, freed } = applyEntityOperations(checkpoint, edit, EDIT);
    for (const more of [findFreedLooks(media, checkpoint, freed), joinTracks(checkpoint, edit)])
      if (more.length > 0) applyEntityOperations(checkpoint, more, EDIT);
    return { missed, outside: [...freed].filter((id) => checkpoint.records.get(id)?.parentId === null) };
  };
  const { missed, outside } = apply(
    room,
    found.edits.flatMap((edit) => edit.ops),
  );
  // Also a group that had nothing in it: somebody may have put something there before it went.
  const back = bringBack(room, missed, outside).map((op) =>
    op.k === "put" && op.n ? { ...op, c: undefined, t: undefined } : op,
  );
  if (back.length > 0) apply(room, back);
  const isBack = (id: string) => room.records.has(id) && !(theirs.has(id) && ours.has(id));
  const returned = new Set([...base.keys()].filter(isBack));
  return {
    entities: room.records,
    returned: [...returned].filter((id) => !returned.has(room.records.get(id)?.parentId ?? "")),
    overruled: found.contested,
  };
}

import type { LiveEditOp } from "@contracts/live-room";
import {
  diffEntityRecord,
  type JournalCheckpoint,
  localEntityRows,
  type ProjectDocument,
  type SharedEntity,
  shareEntityRows,
} from "@engine/store";
import { type MergeNews, mergeEntityGraphs } from "../merge";
import { type Copies, withLastContents } from "./deletions";

interface CopiesToMerge extends Copies {
  /** Without a base nobody can tell what was deleted: then all that either has stays. */
  hasBase: boolean;
  /** Whether somebody has changed an entity later than the person here. */
  isNewerInRoom?(id: string): boolean;
}

/**
 * What makes of the room's copy one that also holds what was made, changed and deleted here without the others. Where
 * both changed the same, the later change holds.
 */
export async function mergeWithRoom(
  projectId: string,
  { hasBase, isNewerInRoom, ...copies }: CopiesToMerge,
): Promise<{ ops: LiveEditOp[]; news: MergeNews; overruled: readonly string[] }> {
  const documentOf = ({ records }: JournalCheckpoint) =>
    ({ entities: localEntityRows(records), assets: [] }) as unknown as ProjectDocument;
  const options = hasBase
    ? ({ prefer: "theirs", isOthersNewer: isNewerInRoom } as const)
    : ({ prefer: "ours" } as const);
  const merge = ({ base, own, room }: Copies, standing?: ProjectDocument[]) => {
    // The room's copy comes last: the layers keep the places that they have there.
    const versions = [documentOf(base), documentOf(own), documentOf(room)] as const;
    return mergeEntityGraphs(projectId, versions, { ...options, ...(standing && { standing }) });
  };
  let found = await merge(copies);
  const { news } = found;
  for (let whole: Copies | null = copies; (whole = withLastContents(whole, found.returned)); )
    found = await merge(whole, [copies.own, copies.room].map(documentOf));
  const { overruled } = found;
  const merged = shareEntityRows(found.entities);
  const { records } = copies.room;
  const all = [...records.keys(), ...merged.keys()];
  const ops = orderedChanges(records, new Map(all.map((id) => [id, merged.get(id) ?? null])));
  return { ops, news, overruled };
}

/** What makes of some entities others, in an order in which each step is possible. */
export function orderedChanges(
  before: Pick<ReadonlyMap<string, SharedEntity>, "get">,
  after: ReadonlyMap<string, SharedEntity | null>,
): LiveEditOp[] {
  const depthOf = (id: string) => {
    let depth = 0;
    const above = (of: string) => (after.get(of) ?? before.get(of))?.parentId ?? null;
    for (let at = above(id); at !== null && depth < 1000; at = above(at)) depth++;
    return depth;
  };
  const found = [...after].flatMap(([id, entity]) => {
    const op = diffEntityRecord(id, before.get(id) ?? null, entity);
    return op ? [{ op, isGone: op.k === "del", depth: depthOf(id) }] : [];
  });
  // What leaves a group is out of it before the group goes, and that goes from the inside out.
  found.sort((a, b) =>
    a.isGone === b.isGone ? (a.isGone ? b.depth - a.depth : a.depth - b.depth) : a.isGone ? 1 : -1,
  );
  return found.map(({ op }) => op);
}

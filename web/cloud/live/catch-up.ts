import type { LiveEditOp } from "@contracts/live-room";
import {
  applyEntityOperations,
  createJournalCheckpoint,
  findTextChange,
  type JournalCheckpoint,
  joinText,
  replaceRecords,
  TEXT,
  textIn,
  writeTextChange,
} from "@document/store";
import { type MergeNews, nameLayer } from "../merge";
import { replay } from "../merge/replay";
import type { InFlight, LateWork, PlacedEdit } from "./in-flight";

/** An edit that the room gives to those who come in, and how long ago somebody made it, in milliseconds. */
export interface ReceivedEdit extends PlacedEdit {
  seq: number;
  ago?: number | undefined;
}

/** What is left of the person's work without the others once these have theirs. */
interface Late {
  edits: LateWork;
  /** Texts in which others have written, too. */
  texts: LiveEditOp[];
  news: MergeNews;
}

const copyOf = ({ records, texts }: JournalCheckpoint): JournalCheckpoint => ({
  ...createJournalCheckpoint(records),
  texts: new Map(texts),
});

/** The same operation without what it does to the text; none where nothing is left. */
function leaveText(op: Extract<LiveEditOp, { k: "put" }>): LiveEditOp[] {
  const { [TEXT]: _, ...s } = op.s ?? {};
  const { [TEXT]: __, ...b } = op.b ?? {};
  return Object.keys(s).length > 0 || op.u || op.p !== undefined ? [{ ...op, s, b, l: undefined }] : [];
}

/**
 * Somebody comes back with work of their own. Value by value, what others have changed later holds, and the rest of the own
 * work goes on top of theirs. `whole` is what stands for edits that are gone, `awaySince` since when nobody knew of the
 * others, in milliseconds. Null where there is none.
 */
export function yieldToOthers(
  inFlight: InFlight,
  edits: readonly ReceivedEdit[],
  whole: JournalCheckpoint | undefined,
  awaySince: number,
): Late | null {
  const arrived = new Set(edits.map(({ id }) => id));
  const late = inFlight.edits.filter(({ id }) => !arrived.has(id));
  const isOwn = new Set(inFlight.edits.map(({ id }) => id));
  if (late.length === 0) return null;
  const own = inFlight.document;
  const now = Date.now();
  /** When others changed each entity last. */
  const changedAt = new Map<string, number>();
  const [before, room] = inFlight.beneath(() => [copyOf(own), copyOf(own)]) as [
    JournalCheckpoint,
    JournalCheckpoint,
  ];
  if (whole) for (const id of replaceRecords(room, whole).keys()) changedAt.set(id, now);
  for (const { id, ops, ago = 0 } of edits) {
    const { touched } = applyEntityOperations(room, ops, id);
    if (isOwn.has(id)) {
      applyEntityOperations(before, ops, id);
      continue;
    }
    // Whoever brought it may have done it long before.
    const ages = new Map(ops.flatMap((op) => (op.k === "put" && op.t ? [[op.e, op.t] as const] : [])));
    for (const one of touched) changedAt.set(one, now - ago - (ages.get(one) ?? 0));
  }
  const ages = new Map<string, number>();
  for (const { ops, at } of late)
    for (const op of ops) if (op.k === "put") ages.set(op.e, Math.max(1, now - at + (op.t ?? 0)));
  const isNewerInRoom = (id: string) => (changedAt.get(id) ?? 0) > now - (ages.get(id) ?? 0);

  const texts: LiveEditOp[] = [];
  const joined = new Set<string>();
  for (const id of ages.keys()) {
    const [known, there, mine] = [before, room, own].map((copy) => textIn(copy, id));
    if (!known || !there || !mine || there.text === known.text || mine.text === known.text) continue;
    if (mine.root !== there.root || known.root !== there.root) continue;
    joined.add(id);
    const next = joinText(there, findTextChange(known, mine), isNewerInRoom(id) ? "here" : "there");
    const l = writeTextChange(findTextChange(there, next));
    if (next.text !== there.text)
      texts.push({ k: "put", e: id, s: { [TEXT]: next.text }, b: { [TEXT]: there.text }, l });
  }

  const found = replay(late, { before: before.records, own, room, isNewerInRoom });
  const isOverruling = (id: string) => found.contested.includes(id) && !isNewerInRoom(id);
  const tell = (op: LiveEditOp): LiveEditOp[] => {
    if (op.k !== "put") return [op];
    const told = {
      ...op,
      t: ages.get(op.e)!,
      ...(isOverruling(op.e) && { o: Math.max(0, now - awaySince) }),
    };
    return joined.has(op.e) && !op.n ? leaveText(told) : [told];
  };
  const nameOf = (id: string) => nameLayer((room.records.get(id) ?? own.records.get(id))?.properties ?? {});
  const [returned, overruled] = [found.returned, found.contested].map((ids) => [...new Set(ids.map(nameOf))]);
  return {
    edits: new Map(found.edits.map(({ own, ops }) => [own, ops.flatMap(tell)])),
    texts,
    news: { returned: returned!, overruled: overruled! },
  };
}

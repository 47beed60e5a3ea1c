import type { LiveEditOp } from "@contracts/live-room";
import { type JournalCheckpoint, type SharedEntity, TEXT } from "@document/store";
import { orderedChanges } from "./changes";

/**
 * Somebody deleted what the person has worked on without knowing: it comes back as it went, with that work. Where its scene
 * went, too, that comes back whole. `missed` are own operations that found nothing, `outside` layers that had no scene left.
 */
export function bringBack(
  { records, tombstones, goneWith, freed }: JournalCheckpoint,
  missed: readonly LiveEditOp[],
  outside: Iterable<string>,
): LiveEditOp[] {
  const back = new Map<string, SharedEntity>();
  const restore = (id: string) => {
    const deletion = goneWith.get(id);
    if (records.has(id) || back.has(id) || !deletion) return;
    const isThere = (at: string | null): boolean =>
      at !== null && (records.has(at) || isThere(tombstones.get(at)?.parentId ?? null));
    const isHomeless = !isThere(deletion.get(id)?.parentId ?? null);
    const isIn = (at: string | null): boolean =>
      at !== null && (at === id || isIn(deletion.get(at)?.parentId ?? null));
    for (const [one, entity] of deletion)
      if (!records.has(one) && (isHomeless || isIn(one))) back.set(one, entity);
  };
  // Somebody gave it another part.
  for (const op of missed) if (op.k === "put") restore((op.n && op.p) || op.e);
  const home: LiveEditOp[] = [];
  const isOfScene = (at: string | null): boolean => {
    const entity = at === null ? undefined : tombstones.get(at);
    return entity !== undefined && ("Scene" in entity.properties || isOfScene(entity.parentId));
  };
  for (const id of outside) {
    const { inside } = freed.get(id) ?? {};
    if (!inside?.parentId || !records.has(id) || !isOfScene(inside.parentId)) continue;
    restore(inside.parentId);
    const { Position, Delay } = inside.properties;
    const s = { ...(Position !== undefined && { Position }), ...(Delay !== undefined && { Delay }) };
    home.push({ k: "put", e: id, p: inside.parentId, s });
  }
  if (back.size === 0) return [];
  const again = missed.map((op) => {
    const { [TEXT]: text, ...rest } = (op.k === "put" && op.b) || {};
    return op.k === "put"
      ? { ...op, l: undefined, b: text === undefined ? rest : { ...rest, [TEXT]: text } }
      : op;
  });
  return [...orderedChanges(new Map(), back, true), ...home, ...again];
}

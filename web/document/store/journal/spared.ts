import type { LiveEditOp } from "@contracts/live-room";
import { canonicalizeJson } from "./canonical";
import { isLayerRow, isPart } from "./kinds";
import { isInside } from "./places";
import type { SharedEntity } from "./shared-entity";

// A deletion names what it deletes as it was seen. What somebody has worked on since stays, with the layer that it belongs
// to; a scene then stays whole. Where something lies is no work on it: whoever drags what is deleted sees it go.

const NO_WORK =
  /^(ItemIndex|AdjustTargets|Position|Offset|Delay|Rotation|Scale|UniformScale|Skew|Flip|Pivot)$/;

/** Tells what somebody worked on from what it becomes. */
export function nameWork({ properties }: SharedEntity): string {
  const work = Object.entries(properties).filter(([name]) => !NO_WORK.test(name));
  const text = JSON.stringify(canonicalizeJson(Object.fromEntries(work), "work"));
  let [a, b] = [0x811c9dc5, 7];
  for (let at = 0; at < text.length; at++) {
    a = Math.imul(a ^ text.charCodeAt(at), 0x01000193);
    b = (Math.imul(b, 31) + text.charCodeAt(at)) | 0;
  }
  return (a >>> 0).toString(36) + (b >>> 0).toString(36);
}

/** Whether an operation does more than to put something elsewhere. Whoever did that without the others meant it. */
export const isWork = ({ s = {}, u = [], t }: Extract<LiveEditOp, { k: "put" }>): boolean =>
  [...Object.keys(s), ...u].some((name) => !NO_WORK.test(name) || (t && name !== "ItemIndex"));

interface Document {
  records: ReadonlyMap<string, SharedEntity>;
  children: ReadonlyMap<string | null, ReadonlySet<string>>;
}

/** What operations would delete although somebody has worked on it without their maker's knowing. */
export function findSpared(
  { records, children }: Document,
  operations: readonly LiveEditOp[],
): ReadonlySet<string> {
  const taken = new Map<string, string | undefined>();
  const movedOut = new Set<string>();
  for (const op of operations) {
    if (op.k === "del" && records.has(op.e)) taken.set(op.e, op.h);
    else if (op.k === "put" && op.p !== undefined) movedOut.add(op.e);
  }
  const spared = new Set<string>();
  if (taken.size === 0) return spared;
  const find = (id: string) => records.get(id);
  const childrenOf = (id: string) => [...(children.get(id) ?? [])];
  const spare = (id: string) => {
    if (!taken.has(id) || spared.has(id)) return;
    spared.add(id);
    const entity = records.get(id)!;
    for (const child of childrenOf(id))
      if ("Group" in entity.properties || isPart(find(child)!)) spare(child);
    if (isPart(entity) && entity.parentId !== null) spare(entity.parentId);
  };
  const isDissolved = (id: string) =>
    "Group" in records.get(id)!.properties && childrenOf(id).some((child) => movedOut.has(child));
  for (const [id, work] of taken) {
    const isNewPart = (child: string) => !taken.has(child) && !movedOut.has(child) && isPart(find(child)!);
    const isChanged = work !== undefined && nameWork(records.get(id)!) !== work;
    if (!isDissolved(id) && (isChanged || childrenOf(id).some(isNewPart))) spare(id);
  }
  for (const id of taken.keys()) {
    if (!("Scene" in records.get(id)!.properties)) continue;
    const stays = (child: string): boolean =>
      spared.has(child) ||
      (!taken.has(child) && !movedOut.has(child) && isLayerRow(find(child)!.properties)) ||
      childrenOf(child).some(stays);
    if (spared.has(id) || childrenOf(id).some(stays))
      for (const other of taken.keys()) if (isInside(find, other, id)) spared.add(other);
  }
  return spared;
}

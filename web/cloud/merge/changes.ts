import type { LiveEditOp } from "@contracts/live-room";
import {
  diffEntityRecord,
  type FindEntity,
  findCutClip,
  isLayerRow,
  isStill,
  type SharedEntity,
  TEXT,
  wayOf,
} from "@document/store";

/**
 * What makes of some entities others, in an order in which each step is possible. `isBack` tells that the person took
 * something back: that holds for what nobody changes in the same moment.
 */
export function orderedChanges(
  before: Pick<ReadonlyMap<string, SharedEntity>, "get">,
  after: ReadonlyMap<string, SharedEntity | null>,
  isBack = false,
): LiveEditOp[] {
  const depthOf = (id: string) => {
    let depth = 0;
    const above = (of: string) => (after.get(of) ?? before.get(of))?.parentId ?? null;
    for (let at = above(id); at !== null && depth < 1000; at = above(at)) depth++;
    return depth;
  };
  const find = (id: string) => (after.has(id) ? after.get(id) : before.get(id));
  const found = [...after].flatMap(([id, entity]) => {
    const was = before.get(id) ?? null;
    const change = diffEntityRecord(id, was, entity);
    const op =
      change?.k === "put"
        ? {
            ...change,
            ...describePlace(change, was, entity!, before, find),
            ...(!was && { r: findCutClip(entity!, after, before) }),
            // Letters are joined by their names.
            ...(isBack && !(TEXT in (change.s ?? {}) && was) && takesBack(change, was)),
          }
        : change;
    return op ? [{ op, isGone: op.k === "del", depth: depthOf(id) }] : [];
  });
  // What leaves a group is out of it before the group goes, and that goes from the inside out.
  found.sort((a, b) =>
    a.isGone === b.isGone ? (a.isGone ? b.depth - a.depth : a.depth - b.depth) : a.isGone ? 1 : -1,
  );
  return found.map(({ op }) => op);
}

type Put = Extract<LiveEditOp, { k: "put" }>;

/** The same operation for what the person took back. */
function takesBack({ s = {}, u = [] }: Put, was: SharedEntity | null): Pick<Put, "c" | "b"> {
  if (!was) return { c: 1 };
  const names = [...Object.keys(s), ...u];
  return { c: 1, b: Object.fromEntries(names.map((name) => [name, was.properties[name] ?? null])) };
}

/** What tells where a layer went, whatever others do meanwhile with the groups around it. */
function describePlace(
  { n, p, s = {}, u = [] }: Put,
  was: SharedEntity | null,
  now: SharedEntity,
  before: Pick<ReadonlyMap<string, SharedEntity>, "get">,
  find: FindEntity,
): Pick<Put, "i" | "from" | "still"> {
  const isPlaced =
    n || p !== undefined || ["Position", "Delay"].some((name) => name in s || u.includes(name));
  if (!isPlaced || !isLayerRow(now.properties) || "Scene" in now.properties) return {};
  const i = wayOf(find, now);
  if (!was || p === undefined) return { i };
  const isStanding = isStill(
    wayOf((id) => before.get(id), was),
    i,
  );
  return { i, from: was.parentId, ...(isStanding && { still: 1 }) };
}

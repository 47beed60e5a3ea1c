import { type EntityRow, withTodaysTemplate } from "@document/world/rows";
import { isSameJson } from "./canonical";
import { kindOf } from "./kinds";
import { compareOrderKeys, orderKeysBetween, spreadOrderKeys } from "./order-keys";
import { nameTargets, numberTargets } from "./shared-entity";

/** An entity of a version that is merged with others. `shared-entity.ts` tells how it differs from the other forms. */
export interface EntityRecord {
  id: string;
  placement: { parentId: string | null; orderKey: string };
  /** Whether the row says its place; keyframes stand in the order of their times. */
  hasIndex: boolean;
  /** The stored components. */
  properties: Readonly<Record<string, unknown>>;
}

export type EntityRecords = ReadonlyMap<string, EntityRecord>;

const requireId = ({ eid, velkEntityId }: EntityRow): string => {
  if (!velkEntityId) throw new Error(`Layer ${eid} has no durable id`);
  return velkEntityId;
};

/** The longest run of siblings that stand in the same order as before: they need no new keys. */
function selectKeptOrderKeys(ids: readonly string[], keyOf: (id: string) => string | undefined): Set<string> {
  const tops: string[] = [];
  const before = new Map<string, string | undefined>();
  for (const id of ids) {
    const key = keyOf(id);
    if (key === undefined) continue;
    let [low, high] = [0, tops.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if (compareOrderKeys(keyOf(tops[middle]!)!, key) < 0) low = middle + 1;
      else high = middle;
    }
    before.set(id, tops[low - 1]);
    tops[low] = id;
  }
  const unmoved = new Set<string>();
  for (let at = tops.at(-1); at !== undefined; at = before.get(at)) unmoved.add(at);
  return unmoved;
}

/** The order key that an entity had at the same place in an earlier version. */
function keyIn(base: EntityRecords | undefined, parentId: string | null, id: string): string | undefined {
  const placement = base?.get(id)?.placement;
  return placement?.parentId === parentId ? placement.orderKey : undefined;
}

function orderKeysOf(siblings: readonly string[], parentId: string | null, base?: EntityRecords): string[] {
  if (!base) return spreadOrderKeys(siblings.length);
  const keyBefore = (id: string) => keyIn(base, parentId, id);
  const known = siblings.map(keyBefore);
  // Most groups are as they were.
  if (known.every((key, at) => key !== undefined && (at === 0 || known[at - 1]! < key))) {
    return known as string[];
  }
  const unmoved = selectKeptOrderKeys(siblings, keyBefore);
  const keys: string[] = [];
  for (let start = 0; start < siblings.length; ) {
    let end = start;
    while (end < siblings.length && !unmoved.has(siblings[end]!)) end++;
    const next = end < siblings.length ? keyBefore(siblings[end]!)! : null;
    keys.push(...orderKeysBetween(keys.at(-1) ?? null, next, siblings.slice(start, end)));
    if (next !== null) keys.push(next);
    start = end + 1;
  }
  return keys;
}

/** Where a layer stands that was never given a place: on the canvas in front of all that were. */
const unplacedIn = (parentId: string | null) => (parentId === null ? Number.POSITIVE_INFINITY : 0);

/** What a row has beside its stored components. */
const OF_ROW = new Set(["id", "eid", "ChildOf", "ItemIndex", "velkEntityId"]);

/** Whether a row has just these components. */
function hasProperties(row: EntityRow, properties: EntityRecord["properties"]): boolean {
  for (const name in properties) if (!isSameJson(row[name], properties[name])) return false;
  for (const name in row) if (!OF_ROW.has(name) && !Object.hasOwn(properties, name)) return false;
  return true;
}

/**
 * Stored rows as records. With those of an earlier version, `base`, entities that haven't moved since keep their order
 * keys, and unchanged ones are the same records.
 */
export function projectEntityRows(stored: readonly EntityRow[], base?: EntityRecords): EntityRecords {
  const rows = stored.map(withTodaysTemplate);
  const ids = new Map(rows.map((row) => [row.eid, requireId(row)]));
  const groups = new Map<string | null, EntityRow[]>();
  for (const row of rows) {
    const parentId = ids.get(row.ChildOf ?? 0) ?? null;
    const group = groups.get(parentId);
    if (group) group.push(row);
    else groups.set(parentId, [row]);
  }
  const records = new Map<string, EntityRecord>();
  for (const [parentId, group] of groups) {
    const place = ({ ItemIndex }: EntityRow) => (ItemIndex as number | undefined) ?? unplacedIn(parentId);
    // Nobody has put those in order that share a place: they stay as they were.
    const compareAlike = (a: EntityRow, b: EntityRow) => {
      const [first, second] = [a, b].map(({ velkEntityId: id }) => keyIn(base, parentId, id!));
      return (first && second && compareOrderKeys(first, second)) || a.eid - b.eid;
    };
    group.sort((a, b) => (place(a) === place(b) ? compareAlike(a, b) : place(a) - place(b)));
    const keys = orderKeysOf(group.map(requireId), parentId, base);
    for (const [i, row] of group.entries()) {
      const before = base?.get(row.velkEntityId!);
      const isInPlace = before?.placement.parentId === parentId && before.placement.orderKey === keys[i];
      const hadIndex = before?.hasIndex === (row.ItemIndex !== undefined);
      if (isInPlace && hadIndex && hasProperties(row, before.properties)) {
        records.set(before.id, before);
        continue;
      }
      const { id: _id, eid: _eid, ChildOf: _parent, ItemIndex, velkEntityId, ...properties } = row;
      if (properties.AdjustTargets) {
        properties.AdjustTargets = nameTargets(properties.AdjustTargets, (eid) => ids.get(eid));
      }
      records.set(velkEntityId!, {
        id: velkEntityId!,
        placement: { parentId, orderKey: keys[i]! },
        hasIndex: ItemIndex !== undefined,
        properties,
      });
    }
  }
  return records;
}

/**
 * Numbers for siblings in their order. `known` ones stay where they fit: others would take another number for a change.
 */
function placesAmong(
  siblings: readonly EntityRecord[],
  known: readonly (number | undefined)[],
  unplaced: number,
): (number | undefined)[] {
  if (!siblings.some(({ hasIndex }) => hasIndex)) return [];
  const places = [...known];
  let last: number | undefined;
  for (let at = 0, gap = 0; at <= siblings.length; at++) {
    const place = siblings[at]?.hasIndex === false ? unplaced : known[at];
    if (place === undefined && at < siblings.length) {
      gap++;
      continue;
    }
    const isFree = last === undefined || place === undefined || last < place || (last === place && gap === 0);
    if (!isFree || (gap > 0 && last === Number.POSITIVE_INFINITY)) return siblings.map((_, index) => index);
    const next = place === Number.POSITIVE_INFINITY ? undefined : place;
    const from = last ?? (next === undefined ? -1 : next - gap - 1);
    const step = last === undefined || next === undefined ? 1 : (next - last) / (gap + 1);
    for (let i = 1; i <= gap; i++) places[at - gap + i - 1] = from + step * i;
    gap = 0;
    last = place;
  }
  return places;
}

/**
 * Records as stored rows. Entities that are among the `local` rows keep their entity ids, and those among the `numbered`
 * ones their numbers.
 */
export function materializeEntityRecords(
  records: EntityRecords,
  local: readonly EntityRow[],
  numbered = local,
): EntityRow[] {
  const localRows = new Map(local.map((row) => [row.velkEntityId!, row]));
  const ids = new Map(numbered.map(({ eid, velkEntityId }) => [eid, velkEntityId!]));
  const numbers = new Map(numbered.map((row) => [row.velkEntityId!, row]));
  const eids = new Map<string, number>();
  let next = 1;
  for (const { eid } of local) next = Math.max(next, eid + 1);
  const sorted = [...records.values()].sort(
    (a, b) => compareOrderKeys(a.placement.orderKey, b.placement.orderKey) || (a.id < b.id ? -1 : 1),
  );
  const groups = new Map<string | null, EntityRecord[]>();
  for (const record of sorted) {
    eids.set(record.id, localRows.get(record.id)?.eid ?? next++);
    const group = groups.get(record.placement.parentId);
    if (group) group.push(record);
    else groups.set(record.placement.parentId, [record]);
  }
  const rows: EntityRow[] = [];
  for (const [parentId, group] of groups) {
    const parent = parentId === null ? undefined : eids.get(parentId);
    if (parentId !== null && parent === undefined) throw new Error(`Missing materialized parent ${parentId}`);
    const kinds = new Map<string, EntityRecord[]>();
    for (const record of group) {
      const kind = kindOf(record.properties);
      const alike = kinds.get(kind);
      if (alike) alike.push(record);
      else kinds.set(kind, [record]);
    }
    const places = new Map<string, number | undefined>();
    for (const alike of kinds.values()) {
      const known = alike.map(({ id, hasIndex }) => {
        const row = numbers.get(id);
        const isHere = hasIndex && row && (ids.get(row.ChildOf ?? 0) ?? null) === parentId;
        return isHere ? (row.ItemIndex as number | undefined) : undefined;
      });
      const found = placesAmong(alike, known, unplacedIn(parentId));
      for (const [at, { id }] of alike.entries()) places.set(id, found[at]);
    }
    for (const { id, properties } of group) {
      const eid = eids.get(id)!;
      const row: EntityRow = { id: String(eid), eid, ...properties, velkEntityId: id };
      if (parent !== undefined) row.ChildOf = parent;
      const index = places.get(id);
      if (index !== undefined) row.ItemIndex = index;
      if (row.AdjustTargets) row.AdjustTargets = numberTargets(row.AdjustTargets, (of) => eids.get(of));
      rows.push(row);
    }
  }
  return rows.sort((a, b) => a.eid - b.eid);
}

import { type EntityRecord, type EntityRecords, isSameJson } from "@engine/store";

const isSamePlace = (a: EntityRecord | undefined, b: EntityRecord | undefined) =>
  a?.placement.parentId === b?.placement.parentId && a?.placement.orderKey === b?.placement.orderKey;

type Properties = EntityRecord["properties"];

/** These count from what a layer lies in, and mean something else in another group or scene. */
const WITHIN_PARENT = new Set(["Position", "Rotation", "Scale", "UniformScale", "Skew", "Delay"]);

/**
 * What only the other side changed is taken from there; all else is as the preferred side has it. `hasOtherParent` tells
 * that the layer lies where the other side put it.
 */
function mergeProperties(
  base: Properties | undefined,
  preferred: Properties,
  other: Properties,
  hasOtherParent: boolean,
): Properties {
  if (!base || isSameJson(base, other)) return preferred;
  if (isSameJson(base, preferred)) return other;
  const fieldOf = (properties: Properties, name: string) =>
    Object.hasOwn(properties, name) ? properties[name] : undefined;
  const names = new Set([...Object.keys(preferred), ...Object.keys(other)]);
  const merged: [string, unknown][] = [];
  for (const name of names) {
    const [before, here, there] = [fieldOf(base, name), fieldOf(preferred, name), fieldOf(other, name)];
    const isTheirs = hasOtherParent && WITHIN_PARENT.has(name) && !isSameJson(before, there);
    const value = isTheirs || isSameJson(before, here) ? there : here;
    if (value !== undefined) merged.push([name, value]);
  }
  return Object.fromEntries(merged);
}

function mergeRecord(
  base: EntityRecord | undefined,
  preferred: EntityRecord,
  other: EntityRecord,
): EntityRecord {
  const { placement, hasIndex } = base && isSamePlace(base, preferred) ? other : preferred;
  const hasOtherParent = placement.parentId !== preferred.placement.parentId;
  const properties = mergeProperties(
    base?.properties,
    preferred.properties,
    other.properties,
    hasOtherParent,
  );
  return { id: preferred.id, placement, hasIndex, properties };
}

const isUntouched = (before: EntityRecord | undefined, now: EntityRecord) =>
  before !== undefined && isSamePlace(before, now) && isSameJson(before.properties, now.properties);

/**
 * What the other side deleted although the preferred one went on working on it: the whole of what was deleted together,
 * as half a group is of no use.
 */
function findRescued(base: EntityRecords, preferred: EntityRecords, deleted: ReadonlySet<string>) {
  const rescued = new Set<string>();
  if (deleted.size === 0) return rescued;
  for (const record of preferred.values()) {
    if (isUntouched(base.get(record.id), record)) continue;
    let top: string | null = null;
    for (let at: EntityRecord | undefined = record; at; at = preferred.get(at.placement.parentId ?? "")) {
      if (deleted.has(at.id)) top = at.id;
    }
    if (top !== null) rescued.add(top);
  }
  const belongs = (id: string): boolean => {
    if (rescued.has(id)) return true;
    const parent = preferred.get(id)?.placement.parentId;
    return parent !== null && parent !== undefined && deleted.has(parent) && belongs(parent);
  };
  for (const id of deleted) if (belongs(id)) rescued.add(id);
  return rescued;
}

/** Lets no layer stand in one that is gone, nor in itself. The preferred side's places fit together. */
function repairTree(merged: Map<string, EntityRecord>, preferred: EntityRecords) {
  const place = (record: EntityRecord, from: EntityRecord | undefined) => {
    const parentId = from?.placement.parentId ?? null;
    const fits = from && !isSamePlace(from, record) && (parentId === null || merged.has(parentId));
    const placement = fits ? from.placement : { ...record.placement, parentId: null };
    merged.set(record.id, { ...record, placement });
  };
  for (let isSettled = false; !isSettled; ) {
    isSettled = true;
    for (const record of merged.values()) {
      const { parentId } = record.placement;
      if (parentId === null || merged.has(parentId)) continue;
      isSettled = false;
      // What the other side put into a deleted layer goes with it.
      if (preferred.has(record.id)) place(record, preferred.get(record.id));
      else merged.delete(record.id);
    }
    const cleared = new Set<string | null>([null]);
    for (const id of merged.keys()) {
      const path = new Set<string>();
      let at: string | null = id;
      while (at !== null && !cleared.has(at) && !path.has(at)) {
        path.add(at);
        at = merged.get(at)?.placement.parentId ?? null;
      }
      if (at !== null && path.has(at)) {
        isSettled = false;
        const members = [...path].slice([...path].indexOf(at)).map((member) => merged.get(member)!);
        const moved = members.filter((member) => !isSamePlace(member, preferred.get(member.id)));
        for (const member of moved.length > 0 ? moved : members.slice(0, 1)) {
          place(member, preferred.get(member.id));
        }
      }
      for (const member of path) cleared.add(member);
    }
  }
}

/**
 * Both sides may have begun to animate the same value, or set a keyframe at the same time. A value has one track, and a
 * moment one keyframe.
 */
function joinTracks(merged: Map<string, EntityRecord>, preferred: EntityRecords) {
  const first = new Map<string, EntityRecord>();
  const replaced = new Map<string, string>();
  /** Drops one of two that can't both be, and tells which one stays. */
  const keepOne = (key: string, record: EntityRecord) => {
    const known = first.get(key);
    if (!known) return void first.set(key, record);
    if (preferred.has(record.id) && preferred.has(known.id)) return;
    const isBetter =
      preferred.has(record.id) === preferred.has(known.id) ? record.id < known.id : preferred.has(record.id);
    const [stays, goes] = isBetter ? [record, known] : [known, record];
    first.set(key, stays);
    merged.delete(goes.id);
    replaced.set(goes.id, stays.id);
  };
  for (const record of [...merged.values()]) {
    const track = record.properties.KeyframeTrack as { property?: string } | undefined;
    if (track) keepOne(`${record.placement.parentId}/${track.property}`, record);
  }
  const heirOf = (id: string): string => (replaced.has(id) ? heirOf(replaced.get(id)!) : id);
  const moveChildren = () => {
    for (const record of [...merged.values()]) {
      const { parentId, orderKey } = record.placement;
      if (parentId === null || !replaced.has(parentId)) continue;
      merged.set(record.id, { ...record, placement: { parentId: heirOf(parentId), orderKey } });
    }
  };
  moveChildren();
  first.clear();
  for (const record of [...merged.values()]) {
    const keyframe = record.properties.Keyframe as { time?: number } | undefined;
    if (keyframe) keepOne(`${record.placement.parentId}/${keyframe.time}`, record);
  }
  moveChildren();
}

/**
 * Brings two versions of the same layers together. Where both sides changed the same property or place, or one deleted
 * what the other changed, the preferred side's holds.
 */
export function mergeEntityRecords(
  base: EntityRecords,
  preferred: EntityRecords,
  other: EntityRecords,
): EntityRecords {
  const merged = new Map<string, EntityRecord>();
  const deleted = new Set<string>();
  for (const [id, record] of preferred) {
    const there = other.get(id);
    if (there) merged.set(id, mergeRecord(base.get(id), record, there));
    else if (base.has(id)) deleted.add(id);
    else merged.set(id, record);
  }
  for (const [id, record] of other) if (!preferred.has(id) && !base.has(id)) merged.set(id, record);
  for (const id of findRescued(base, preferred, deleted)) merged.set(id, preferred.get(id)!);
  repairTree(merged, preferred);
  joinTracks(merged, preferred);
  return merged;
}

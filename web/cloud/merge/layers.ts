import {
  type EntityRecord,
  type EntityRecords,
  isLayerRow,
  isSameJson,
  orderKeysBetween,
  TEXT,
  WITHIN_PARENT,
} from "@document/store";
import { defaultsOf, type Fields, mergeFields, settleComponent } from "@document/store/shared";
import { storedNames } from "@document/world/rows";
import { joinTexts } from "@ground/basics";

// How two versions of the same layers become one:
//
// - A field that one side changed holds. Where both changed it, that of the side that edited last does.
// - What one side made or changed is never deleted by the other: it comes back, with all that was in it.
// - A group that one side dissolved stays so, unless the other changed the group itself. What was made or changed in it
//   meanwhile stands where the group stood, and looks as it did.
// - A layer stands where the side has it that put it into another group or scene. What the other side moved it
//   meanwhile is added to its new place.
// - Nothing lies in itself: of two moves that would make it so, the last one holds.
// - A value has one track, and a moment one keyframe. A sequence plays its clips one after another.
//
// The answer depends on the versions alone, so that it is the same on every device.

export interface MergedLayers {
  records: Map<string, EntityRecord>;
  /** What one side had deleted, but for what lies in others among it. */
  returned: string[];
  /** Entities of which a change was given up for the other side's. */
  overruled: string[];
  /** Layers that lost their group, with the version that still has it. */
  freed: { id: string; group: string; from: EntityRecords }[];
}

/** How the timeline shows a layer is no work on it. */
const VIEW = new Set<string>(storedNames(({ own }) => own === "view"));

/** Keyframed values that count from what a layer lies in. */
const WITHIN_PARENT_TRACK = new RegExp(`^(${WITHIN_PARENT.join("|")})`, "i");

/** What lies in nothing has nobody to go with. */
export const isLayer = ({ placement, properties }: EntityRecord): boolean =>
  placement.parentId === null || isLayerRow(properties);

const parentIn = (records: EntityRecords, id: string) => records.get(id)?.placement.parentId ?? null;

const targetsOf = ({ properties }: EntityRecord) =>
  (properties.AdjustTargets as { ids?: string[] } | undefined)?.ids ?? [];

/** Whether a side left an entity's own data as they were. */
function isSameWork(before: EntityRecord, now: EntityRecord, side: EntityRecords): boolean {
  if (isSameJson(before.properties, now.properties)) return true;
  for (const name of new Set([...Object.keys(before.properties), ...Object.keys(now.properties)])) {
    if (VIEW.has(name) || isSameJson(before.properties[name], now.properties[name])) continue;
    // A deleted layer is no target any more, which is no work on the adjustment.
    const targets = name === "AdjustTargets" && targetsOf(before).filter((id) => side.has(id));
    if (!targets || !isSameJson(targets, targetsOf(now))) return false;
  }
  return true;
}

interface Side {
  records: EntityRecords;
  /**
   * Made, changed or put elsewhere by this side, with the owners of changed parts. Who only changed places with their
   * neighbours isn't among them.
   */
  worked: Set<string>;
}

function describeSide(base: EntityRecords, records: EntityRecords): Side {
  const worked = new Set<string>();
  for (const record of records.values()) {
    const { id, placement } = record;
    const before = base.get(id);
    if (before === record) continue;
    const isMoved = before?.placement.parentId !== placement.parentId;
    if (!isMoved && before && isSameWork(before, record, records)) continue;
    worked.add(id);
    if (!isLayer(record)) worked.add(placement.parentId!);
  }
  // Who takes a part off a layer changes the layer.
  for (const record of base.values()) {
    const { parentId } = record.placement;
    if (parentId === null || records.has(record.id) || isLayer(record) || !records.has(parentId)) continue;
    worked.add(parentId);
  }
  return { records, worked };
}

/** Where a group that a side deleted stood: the nearest of what it lay in that still stands. */
function standingParent(base: EntityRecords, side: EntityRecords, group: string): string | null {
  let at = parentIn(base, group);
  while (at !== null && !side.has(at)) at = parentIn(base, at);
  return at;
}

/** Groups whose layers a side let stand where the group stood. */
function findDissolved(base: EntityRecords, side: EntityRecords): Set<string> {
  const dissolved = new Set<string>();
  for (const record of base.values()) {
    const group = base.get(record.placement.parentId ?? "");
    if (!group || side.has(group.id) || !side.has(record.id) || !isLayer(record)) continue;
    if (!("Group" in group.properties) || "Scene" in group.properties) continue;
    if (parentIn(side, record.id) === standingParent(base, side, group.id)) dissolved.add(group.id);
  }
  return dissolved;
}

/** What one side deleted although the other one, `keeper`, went on working on it. */
function findReturning(
  base: EntityRecords,
  keeper: Side,
  side: EntityRecords,
  dissolved: ReadonlySet<string>,
) {
  const returning = new Set<string>();
  const isDeleted = (id: string) => base.has(id) && !side.has(id);
  /** Whether the side has put it elsewhere, where it stands whatever became of the place that it had. */
  const isTakenOut = (id: string) => {
    const [before, now, then] = [base, keeper.records, side].map((records) => parentIn(records, id));
    return side.has(id) && before === now && now !== then;
  };
  for (const id of keeper.worked) {
    for (let at: string | null = id; at !== null; at = isTakenOut(at) ? null : parentIn(keeper.records, at)) {
      if (isDeleted(at) && (!dissolved.has(at) || keeper.worked.has(at))) returning.add(at);
    }
  }
  if (returning.size === 0) return returning;
  const known = new Map<string | null, boolean>([[null, false]]);
  const isInside = (id: string | null): boolean => {
    // What the side has taken out of it lives on there, without what was deleted in that.
    const answer =
      known.get(id) ?? (returning.has(id!) || (!side.has(id!) && isInside(parentIn(keeper.records, id!))));
    known.set(id, answer);
    return answer;
  };
  const isStillDissolved = (id: string) => dissolved.has(id) && !returning.has(id);
  const whole = [...keeper.records.keys()].filter(
    (id) => isDeleted(id) && isInside(id) && !isStillDissolved(id),
  );
  for (const id of whole) returning.add(id);
  return returning;
}

const sum = (value: unknown, to: unknown, from: unknown) =>
  Math.round((((value as number) ?? 0) + ((to as number) ?? 0) - ((from as number) ?? 0)) * 1e6) / 1e6;
const axis = (fields: Fields | undefined, name: "x" | "y") =>
  (fields?.Position as { x?: number; y?: number } | undefined)?.[name];

/** Adds to a layer's new place what the other side moved it at its old one. */
function addMove(fields: Record<string, unknown>, now: Fields, before: Fields, around?: Fields): void {
  const move = (name: "x" | "y") => sum(0, axis(now, name), sum(axis(before, name), axis(around, name), 0));
  const [x, y] = [move("x"), move("y")];
  if (x || y) {
    const place = { x: sum(axis(fields, "x"), x, 0), y: sum(axis(fields, "y"), y, 0) };
    fields.Position = { ...(fields.Position as object), ...place };
  }
  const late = sum(now.Delay, 0, sum(before.Delay, around?.Delay, 0));
  if (late) fields.Delay = sum(fields.Delay, late, 0);
}

/** Whether a list has what was added to it, and nothing that was taken out. */
function isListCarried(was: readonly unknown[], now: readonly unknown[], merged: readonly unknown[]) {
  const has = (list: readonly unknown[], item: unknown) =>
    typeof item === "object" ? list.some((one) => isSameJson(one, item)) : list.includes(item);
  return (
    now.every((item) => has(was, item) || has(merged, item)) &&
    !was.some((item) => !has(now, item) && has(merged, item))
  );
}

/** Whether all that a side changed is in the result. */
function isCarried(before: Fields | undefined, side: Fields, merged: Fields): boolean {
  const isKept = (was: unknown, now: unknown, result: unknown, depth: number): boolean => {
    if (now === undefined || isSameJson(was, now) || isSameJson(now, result)) return true;
    if ([was, now, result].every(Array.isArray)) {
      return isListCarried(was as unknown[], now as unknown[], result as unknown[]);
    }
    if (depth === 0 || typeof now !== "object" || now === null || Array.isArray(now)) return false;
    const of = (value: unknown, name: string) => (value as Fields | undefined)?.[name];
    return Object.entries(now).every(([name, value]) =>
      isKept(of(was, name), value, of(result, name), depth - 1),
    );
  };
  return Object.entries(side).every(([name, now]) => {
    const was = before?.[name];
    if (VIEW.has(name) || isSameJson(was, now)) return true;
    if (name === TEXT && typeof now === "string") {
      return typeof was !== "string" || !joinTexts(was, now, String(merged[name])).isOverruled;
    }
    return isKept(was ?? defaultsOf(name), now, merged[name], 2);
  });
}

interface Pair {
  base?: EntityRecord;
  preferred: EntityRecord;
  other: EntityRecord;
  /** The side whose group comes back, and with it its layers. */
  pinnedTo?: { record: EntityRecord; group: EntityRecord };
}

const isAlike = (a: EntityRecord, b: EntityRecord) =>
  a === b ||
  (a.hasIndex === b.hasIndex &&
    isSameJson(a.placement, b.placement) &&
    isSameJson(a.properties, b.properties));

function mergeRecord({ base, preferred, other, pinnedTo }: Pair): EntityRecord {
  if (!pinnedTo && isAlike(preferred, other)) return preferred;
  const [here, there] = [preferred.placement, other.placement];
  const isMovedThere = base !== undefined && here.parentId === base.placement.parentId;
  const isSortedThere = isMovedThere && here.orderKey === base.placement.orderKey;
  const isTheirs = here.parentId === there.parentId ? isSortedThere : isMovedThere;
  const mover = pinnedTo?.record ?? (isTheirs ? other : preferred);
  const { placement } = mover;
  const hasIndex = (preferred.hasIndex === base?.hasIndex ? other : preferred).hasIndex;
  const fields: Record<string, unknown> = {
    ...mergeFields(base?.properties, preferred.properties, other.properties, settleComponent),
  };
  if (base && here.parentId !== there.parentId) {
    const stayer = mover === preferred ? other : preferred;
    for (const name of WITHIN_PARENT) {
      if (!pinnedTo && isSameJson(base.properties[name], mover.properties[name])) continue;
      if (mover.properties[name] === undefined) delete fields[name];
      else fields[name] = mover.properties[name];
    }
    // Whoever has put it elsewhere, too, hasn't moved it at its old place.
    if (pinnedTo || stayer.placement.parentId === base.placement.parentId)
      addMove(fields, stayer.properties, base.properties, pinnedTo?.group.properties);
  }
  const [isSequence, wasSequence] = [preferred, other].map(({ properties }) => "Sequential" in properties);
  // One side made it a sequence, and put the clips where the group stood.
  if ("Sequential" in fields && isSequence !== wasSequence) {
    for (const name of WITHIN_PARENT) if (name !== "Delay") delete fields[name];
  }
  return { id: preferred.id, placement, hasIndex, properties: fields };
}

/** Takes parts of what is gone away, and lets layers stand where their lost group stood. */
function freeLayers(
  merged: Map<string, EntityRecord>,
  sides: readonly EntityRecords[],
): MergedLayers["freed"] {
  const freed: MergedLayers["freed"] = [];
  const rows = new Map<string, { parentId: string | null; after: string; ids: string[] }>();
  for (let isSettled = false; !isSettled; ) {
    isSettled = true;
    for (const record of [...merged.values()]) {
      const { parentId } = record.placement;
      if (parentId === null || merged.has(parentId)) continue;
      if (!isLayer(record)) {
        merged.delete(record.id);
        isSettled = false;
        continue;
      }
      const from = sides.find((side) => side.has(parentId)) ?? merged;
      let group = parentId;
      let home = parentIn(from, group);
      while (home !== null && !merged.has(home)) {
        group = home;
        home = parentIn(from, group);
      }
      freed.push({ id: record.id, group, from });
      const row = rows.get(group) ?? {
        parentId: home,
        after: from.get(group)?.placement.orderKey ?? "",
        ids: [],
      };
      row.ids.push(record.id);
      rows.set(group, row);
      merged.set(record.id, { ...record, placement: { ...record.placement, parentId: home } });
    }
  }
  for (const { parentId, after, ids } of rows.values()) {
    const moved = new Set(ids);
    const key = (id: string) => merged.get(id)!.placement.orderKey;
    ids.sort((a, b) => (key(a) < key(b) ? -1 : 1));
    let next: string | null = null;
    for (const { id, placement } of merged.values()) {
      if (placement.parentId !== parentId || moved.has(id) || placement.orderKey <= after) continue;
      if (next === null || placement.orderKey < next) next = placement.orderKey;
    }
    for (const [at, orderKey] of orderKeysBetween(after || null, next, ids).entries()) {
      const record = merged.get(ids[at]!)!;
      merged.set(record.id, { ...record, placement: { parentId, orderKey } });
    }
  }
  return freed;
}

/** Lets nothing lie in itself. Each side's own places fit together. */
function breakCircles(merged: Map<string, EntityRecord>, preferred: EntityRecords): void {
  const isAtHome = ({ id, placement }: EntityRecord) => isSameJson(placement, preferred.get(id)?.placement);
  for (let isSettled = false; !isSettled; ) {
    isSettled = true;
    const cleared = new Set<string | null>([null]);
    for (const id of merged.keys()) {
      const path = new Set<string>();
      let at: string | null = id;
      while (at !== null && !cleared.has(at) && !path.has(at)) {
        path.add(at);
        at = parentIn(merged, at);
      }
      if (at !== null && path.has(at)) {
        isSettled = false;
        const circle = [...path].slice([...path].indexOf(at)).sort();
        const moved = circle.find((member) => !isAtHome(merged.get(member)!)) ?? circle[0]!;
        const record = merged.get(moved)!;
        const home = preferred.get(moved);
        const parentId = home && !isAtHome(record) ? home.placement.parentId : null;
        const isThere = parentId === null || merged.has(parentId);
        const properties = { ...record.properties };
        for (const name of home ? WITHIN_PARENT : []) {
          if (home!.properties[name] === undefined) delete properties[name];
          else properties[name] = home!.properties[name];
        }
        const { orderKey } = (home ?? record).placement;
        merged.set(moved, {
          ...record,
          properties,
          placement: { parentId: isThere ? parentId : null, orderKey },
        });
      }
      for (const member of path) cleared.add(member);
    }
  }
}

/** Both sides may have begun to animate the same value, or set a keyframe at the same time. */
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

/** Brings two versions of the same layers together. `preferred` is the side that edited last. */
export function mergeLayers(
  base: EntityRecords,
  preferred: EntityRecords,
  other: EntityRecords,
): MergedLayers {
  const [here, there] = [describeSide(base, preferred), describeSide(base, other)];
  const dissolved = { here: findDissolved(base, preferred), there: findDissolved(base, other) };
  const back = [
    { keeper: here, side: other, dissolved: dissolved.there },
    { keeper: there, side: preferred, dissolved: dissolved.here },
  ].map((of) => ({ ...of, returning: findReturning(base, of.keeper, of.side, of.dissolved) }));

  /** The returning group to which a layer belongs that stood free on the side that had dissolved it. */
  const findPin = (id: string) => {
    const group = parentIn(base, id) ?? "";
    const from = back.find((of) => of.dissolved.has(group) && of.returning.has(group));
    const record = from?.keeper.records.get(id);
    if (!from || record?.placement.parentId !== group) return undefined;
    const isFree = parentIn(from.side, id) === standingParent(base, from.side, group);
    return isFree ? { record, group: base.get(group)! } : undefined;
  };
  /** Keyframes of a layer's place belong to the side that put the layer elsewhere. */
  const isPlacedByOther = (id: string) => {
    const track = preferred.get(parentIn(preferred, id) ?? "");
    const { property = "" } = (track?.properties.KeyframeTrack ?? {}) as { property?: string };
    if (!track || !WITHIN_PARENT_TRACK.test(property)) return false;
    const layer = parentIn(preferred, track.id) ?? "";
    const [before, now, then] = [base, preferred, other].map((records) => parentIn(records, layer));
    return before === now && now !== then && other.has(layer);
  };

  const merged = new Map<string, EntityRecord>();
  const overruled: string[] = [];
  for (const [id, record] of preferred) {
    const theirs = other.get(id);
    if (!theirs) {
      if (!base.has(id) || back[0]!.returning.has(id)) merged.set(id, record);
      continue;
    }
    const before = base.get(id);
    const isSwapped = "Keyframe" in record.properties && isPlacedByOther(id);
    const pair = isSwapped ? { preferred: theirs, other: record } : { preferred: record, other: theirs };
    const result = mergeRecord({ base: before, ...pair, pinnedTo: findPin(id) });
    merged.set(id, result);
    const isShared = here.worked.has(id) && there.worked.has(id) && before !== undefined;
    const isSame = record.placement.parentId === theirs.placement.parentId;
    if (isShared && isSame && !isCarried(before.properties, pair.other.properties, result.properties)) {
      overruled.push(id);
    }
  }
  for (const [id, record] of other) {
    if (!preferred.has(id) && (!base.has(id) || back[1]!.returning.has(id))) merged.set(id, record);
  }
  const freed = freeLayers(merged, [preferred, other]);
  breakCircles(merged, preferred);
  joinTracks(merged, preferred);

  const returned = back.flatMap(({ returning, keeper }) =>
    [...returning].filter((id) => merged.has(id) && !returning.has(parentIn(keeper.records, id) ?? "")),
  );
  return { records: merged, returned, overruled, freed };
}

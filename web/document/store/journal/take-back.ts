import type { LiveEditOp } from "@contracts/live-room";
import { withoutChange } from "@document/world/core";
import { defaultsOf } from "../shared/components";
import { isSameJson } from "./canonical";
import type { JournalCheckpoint } from "./checkpoint";
import { isPart } from "./kinds";
import {
  type FindEntity,
  findHome,
  isInside,
  isNear,
  isSamePlace,
  isStill,
  type Place,
  placeIn,
  placeOf,
  type Way,
  wayOf,
  withPlace,
} from "./places";
import type { SharedEntity } from "./shared-entity";

// Undo and redo take back what a step did, as far as all is still as it left it: what somebody else has done since stays.
// Each of the two takes back what the other one did, so that one after the other leaves all as it was.

/** All that people can change of an entity apart from the rest stands under its path: component, field, setting. */
type Path = string;
const PARENT: Path = "parent";
const PLACE: Readonly<Record<Path, keyof Place>> = { "Position/x": "x", "Position/y": "y", Delay: "delay" };
/** Of these each takes back their own part alone. */
const IN_PARTS = new Set<Path>(["Chars", "AdjustTargets/ids"]);
/** Whoever adds, moves or deletes something changes these of its neighbours: that is no work on them. */
const OF_NEIGHBOURS = new Set<Path>(["ItemIndex", "AdjustTargets/ids"]);

type Fields = Record<string, unknown>;
const hasFields = (value: unknown): value is Fields =>
  typeof value === "object" && value !== null && !Array.isArray(value) && Object.keys(value).length > 0;

function addParts(parts: Map<Path, unknown>, name: string, value: unknown): void {
  // A component without fields is there or not.
  if (!hasFields(value)) {
    if (value !== undefined) parts.set(name, value);
    return;
  }
  for (const [field, part] of Object.entries(value)) {
    if (!hasFields(part)) parts.set(`${name}/${field}`, part);
    else for (const [key, setting] of Object.entries(part)) parts.set(`${name}/${field}/${key}`, setting);
  }
}

function partsOf({ parentId, properties }: SharedEntity): Map<Path, unknown> {
  const parts = new Map<Path, unknown>([[PARENT, parentId]]);
  for (const [name, value] of Object.entries(properties)) addParts(parts, name, value);
  return parts;
}

function assemble(parts: ReadonlyMap<Path, unknown>): SharedEntity {
  const properties: Fields = {};
  for (const [path, value] of parts) {
    if (path === PARENT || value === undefined) continue;
    const [name, field, ...rest] = path.split("/") as [string, ...string[]];
    if (field === undefined) properties[name] = value;
    else {
      const fields = { ...(properties[name] as Fields) };
      fields[field] = rest.length > 0 ? { ...(fields[field] as Fields), [rest.join("/")]: value } : value;
      properties[name] = fields;
    }
  }
  return { parentId: (parts.get(PARENT) as string | null | undefined) ?? null, properties };
}

interface PartChange {
  before: unknown;
  after: unknown;
}
/** What a step did to one entity. */
interface EntityChange {
  wasThere: boolean;
  isThere: boolean;
  parts: ReadonlyMap<Path, PartChange>;
  /** Components that it got. */
  begun: readonly string[];
  wayBefore: Way;
  wayAfter: Way;
}
/** What a step did, by durable ids. */
export type Change = ReadonlyMap<string, EntityChange>;

function compare(before: SharedEntity | undefined, after: SharedEntity | undefined): Map<Path, PartChange> {
  const [was, now] = [new Map<Path, unknown>(), new Map<Path, unknown>()];
  for (const name of new Set([
    ...Object.keys(before?.properties ?? {}),
    ...Object.keys(after?.properties ?? {}),
  ])) {
    const [value, next] = [before?.properties[name], after?.properties[name]];
    if (value === next) continue;
    addParts(was, name, value);
    addParts(now, name, next);
  }
  if (before) was.set(PARENT, before.parentId);
  if (after) now.set(PARENT, after.parentId);
  const parts = new Map<Path, PartChange>();
  for (const path of new Set([...was.keys(), ...now.keys()])) {
    const [value, next] = [was.get(path), now.get(path)];
    if (!isSameJson(value, next)) parts.set(path, { before: value, after: next });
  }
  return parts;
}

const NO_WAY: Way = [];

/** What operations did that have just been applied. `before` is what they found. */
export function describeChange(
  records: ReadonlyMap<string, SharedEntity>,
  before: ReadonlyMap<string, SharedEntity | undefined>,
): Change {
  const findBefore: FindEntity = (id) => (before.has(id) ? before.get(id) : records.get(id));
  const findAfter: FindEntity = (id) => records.get(id);
  const change = new Map<string, EntityChange>();
  for (const [id, was] of before) {
    const now = records.get(id);
    const parts = compare(was, now);
    if (parts.size === 0) continue;
    const isPlaced = !was || !now || parts.has(PARENT) || Object.keys(PLACE).some((path) => parts.has(path));
    const begun = now ? Object.keys(now.properties).filter((name) => was && !(name in was.properties)) : [];
    change.set(id, {
      ...{ wasThere: was !== undefined, isThere: now !== undefined, parts, begun },
      wayBefore: was && isPlaced ? wayOf(findBefore, was) : NO_WAY,
      wayAfter: now && isPlaced ? wayOf(findAfter, now) : NO_WAY,
    });
  }
  return change;
}

/** Two changes, one after the other, as one. */
export function joinChanges(first: Change, next: Change): Change {
  const joined = new Map(first);
  for (const [id, later] of next) {
    const earlier = joined.get(id);
    if (!earlier) {
      joined.set(id, later);
      continue;
    }
    const parts = new Map(earlier.parts);
    for (const [path, { before, after }] of later.parts) {
      const known = parts.get(path);
      const from = known ? known.before : before;
      if (isSameJson(from, after)) parts.delete(path);
      else parts.set(path, { before: from, after });
    }
    const { wasThere, wayBefore } = earlier;
    const { isThere, wayAfter } = later;
    if (parts.size === 0 || (!wasThere && !isThere)) joined.delete(id);
    else {
      joined.set(id, {
        ...{ wasThere, isThere, parts },
        begun: [...new Set([...earlier.begun, ...later.begun])],
        wayBefore: wayBefore.length > 0 ? wayBefore : later.wayBefore,
        wayAfter: wayAfter.length > 0 || !isThere ? wayAfter : earlier.wayAfter,
      });
    }
  }
  return joined;
}

/** What belongs together in a change: a group with what went into it, the clips of a sequence, and the pieces of a cut. */
function unitsOf(change: Change, find: FindEntity): Map<string, EntityChange>[] {
  const leaders = new Map<string, string>();
  const leaderOf = (key: string) => {
    let at = key;
    while (leaders.has(at)) at = leaders.get(at)!;
    return at;
  };
  const join = (a: string, b: string) => {
    const [from, to] = [leaderOf(a), leaderOf(b)];
    if (from !== to) leaders.set(from, to);
  };
  for (const [id, { wasThere, isThere, parts, wayBefore, wayAfter }] of change) {
    for (const [up] of [...wayBefore, ...wayAfter]) {
      const around = up === null ? undefined : change.get(up);
      if (up !== null && around && around.wasThere !== around.isThere) join(id, up);
      if (up !== null && find(up) && "Sequential" in find(up)!.properties) join(id, `clips of ${up}`);
    }
    const isTimed = [...parts.keys()].some((path) => path.startsWith("Trim/"));
    const parent = (wayAfter[0] ?? wayBefore[0])?.[0];
    if (isTimed && (wasThere !== isThere || parts.size > 0))
      join(id, `pieces in ${parent ?? find(id)?.parentId}`);
  }
  const units = new Map<string, Map<string, EntityChange>>();
  for (const [id, entity] of change) {
    const leader = leaderOf(id);
    if (!units.has(leader)) units.set(leader, new Map());
    units.get(leader)!.set(id, entity);
  }
  return [...units.values()];
}

interface TakenBack {
  /** What entities become, null for nothing. */
  entities: Map<string, SharedEntity | null>;
  /** Tells others of values that they have replaced since: theirs lead to what was there before both. */
  replaced: LiveEditOp[];
}

/**
 * Takes a change back as far as all is still as it left it. `settle` may know of a value that it was none of anybody's.
 */
export function takeBack(
  change: Change,
  { records, children }: Pick<JournalCheckpoint, "records" | "children">,
  settle: (id: string, path: Path, value: unknown) => unknown = (_id, _path, value) => value,
): TakenBack {
  const next = new Map<string, SharedEntity | null>();
  const replaced: LiveEditOp[] = [];
  const find: FindEntity = (id) => (next.has(id) ? next.get(id) : records.get(id));
  const joined = new Map<string | null, Set<string>>();
  const put = (id: string, entity: SharedEntity | null) => {
    next.set(id, entity);
    if (!entity) return;
    const siblings = joined.get(entity.parentId);
    if (siblings) siblings.add(id);
    else joined.set(entity.parentId, new Set([id]));
  };
  const childrenOf = (id: string) =>
    [...new Set([...(children.get(id) ?? []), ...(joined.get(id) ?? [])])].filter(
      (child) => find(child)?.parentId === id,
    );

  const remake = (id: string, unit: ReadonlyMap<string, EntityChange>) => {
    const { parts, wayBefore } = unit.get(id)!;
    if (find(id)) return;
    const was = assemble(new Map(Array.from(parts, ([path, { before }]) => [path, before])));
    const { parentId } = was;
    if (parentId !== null && !find(parentId) && unit.get(parentId)?.isThere === false) remake(parentId, unit);
    if (parentId === null || find(parentId)) return void put(id, was);
    const home = isPart(was) ? undefined : findHome(find, wayBefore, id);
    if (home === undefined) return;
    put(id, { parentId: home, properties: withPlace(was.properties, placeIn(find, home, wayBefore)) });
  };

  const moveBack = (id: string, now: SharedEntity, { parts, wayBefore, wayAfter }: EntityChange) => {
    const moved = parts.get(PARENT);
    const set = new Map<Path, unknown>();
    const restorePlace = () => {
      for (const path of Object.keys(PLACE)) if (parts.has(path)) set.set(path, parts.get(path)!.before);
    };
    const here = placeOf(now);
    if (moved) {
      // Somebody else has put it elsewhere.
      if (now.parentId !== moved.after) return now;
      const home = isPart(now) ? (moved.before as string | null) : findHome(find, wayBefore, id);
      if (home === undefined || (home !== null && !find(home)) || isInside(find, home, id)) return now;
      if (isPart(now)) return { ...now, parentId: home };
      const isAsLeft = isSamePlace(here, wayAfter[0]![1]);
      const stays = !isAsLeft || isStill(wayBefore, wayAfter);
      const place = placeIn(find, home, stays ? wayOf(find, now) : wayBefore);
      if (home !== moved.before || !isAsLeft || !isNear(place, wayBefore[0]![1]))
        return { parentId: home, properties: withPlace(now.properties, place) };
      restorePlace();
      set.set(PARENT, home);
    } else if (now.parentId === (wayAfter[0]?.[0] ?? null) || wayAfter.length === 0) {
      for (const path of Object.keys(PLACE)) {
        const part = parts.get(path);
        if (part && isSameJson(partsOf(now).get(path), part.after))
          set.set(path, settle(id, path, part.before));
      }
    } else {
      // It lies in something else by now.
      const [from, to] = [wayAfter, wayBefore].map((way) => placeIn(find, now.parentId, way)) as [
        Place,
        Place,
      ];
      const place = { ...here };
      for (const [path, name] of Object.entries(PLACE))
        if (parts.has(path) && isNear({ ...here, [name]: from[name] }, here)) place[name] = to[name];
      return { ...now, properties: withPlace(now.properties, place) };
    }
    return set.size > 0 ? withParts(now, set, []) : now;
  };

  const changeBack = (id: string, entity: EntityChange) => {
    const now = find(id);
    if (!now) return;
    const here = partsOf(now);
    const set = new Map<Path, unknown>();
    const [from, to] = [new Map<Path, unknown>(), new Map<Path, unknown>()];
    for (const [path, { before, after }] of entity.parts) {
      const value = here.get(path);
      const isPlain = path !== PARENT && !OF_NEIGHBOURS.has(path) && !IN_PARTS.has(path);
      if (isPlain && before !== undefined && after !== undefined && !isSameJson(value, after)) {
        const settled = settle(id, path, before);
        if (isSameJson(settled, after)) continue;
        from.set(path, after);
        to.set(path, settled);
      }
      if (path === PARENT || path in PLACE) continue;
      if (isSameJson(value, after)) set.set(path, settle(id, path, before));
      else if (IN_PARTS.has(path) && value !== undefined && before !== undefined)
        set.set(path, withoutChange(value, before, after));
    }
    if (to.size > 0 && !entity.parts.has(PARENT))
      replaced.push({ k: "put", e: id, c: 1, s: assemble(to).properties, b: assemble(from).properties });
    const changed = set.size > 0 ? withParts(now, set, entity.begun) : now;
    put(id, moveBack(id, changed, entity));
  };

  for (const unit of unitsOf(change, find)) {
    const taken = findTaken(unit, find, childrenOf);
    if (!taken) continue;
    for (const [id, { wasThere, isThere }] of unit) if (wasThere && !isThere) remake(id, unit);
    for (const [id, entity] of unit) if (entity.wasThere && entity.isThere) changeBack(id, entity);
    for (const id of taken) {
      for (const child of childrenOf(id)) {
        const entity = find(child)!;
        if (taken.has(child)) continue;
        const way = isPart(entity) ? NO_WAY : wayOf(find, entity);
        const home = way.find(([up]) => up === null || !taken.has(up))?.[0];
        if (home === undefined) taken.add(child);
        else
          put(child, {
            parentId: home,
            properties: withPlace(entity.properties, placeIn(find, home, way)),
          });
      }
    }
    for (const id of taken) put(id, null);
  }
  return { entities: next, replaced };
}

/** An operation that takes a change back, once it is known what that had replaced: others' edits may have come before it. */
export function takeAllBack(op: LiveEditOp, change: Change): LiveEditOp {
  const entity = op.k === "put" && op.c && op.s && op.b ? change.get(op.e) : undefined;
  if (op.k !== "put" || !entity) return op;
  const [from, to] = [op.b, op.s].map((properties = {}) => partsOf({ parentId: null, properties }));
  for (const [path, { before, after }] of entity.parts) {
    const isMeant = path !== PARENT && before !== undefined && to!.has(path);
    if (isMeant && isSameJson(from!.get(path), after)) to!.set(path, before);
  }
  return { ...op, s: assemble(to!).properties };
}

/** A change that others have taken back in part: what it replaced was theirs. */
export function goFurtherBack(change: Change, ops: readonly LiveEditOp[]): Change {
  let next: Map<string, EntityChange> | undefined;
  for (const op of ops) {
    const entity = op.k === "put" ? (next ?? change).get(op.e) : undefined;
    if (op.k !== "put" || !entity) continue;
    const [from, to] = [op.b, op.s].map((properties = {}) => partsOf({ parentId: null, properties }));
    const parts = new Map(entity.parts);
    for (const [path, { before, after }] of entity.parts) {
      const isTheirs = path !== PARENT && from!.has(path) && to!.has(path);
      if (isTheirs && isSameJson(before, from!.get(path)) && !isSameJson(after, from!.get(path)))
        parts.set(path, { before: to!.get(path), after });
    }
    if ([...parts].every(([path, part]) => part === entity.parts.get(path))) continue;
    next ??= new Map(change);
    next.set(op.e, { ...entity, parts });
  }
  return next ?? change;
}

/** An entity with other parts. Of a component that a step began and others go on with, what the step set gets its default. */
function withParts(
  entity: SharedEntity,
  set: ReadonlyMap<Path, unknown>,
  begun: readonly string[],
): SharedEntity {
  const parts = partsOf(entity);
  for (const [path, value] of set) {
    if (value === undefined) parts.delete(path);
    else parts.set(path, value);
  }
  for (const name of begun) {
    const isThere = [...parts.keys()].some((path) => path.startsWith(`${name}/`));
    const defaults = isThere ? defaultsOf(name) : undefined;
    if (!hasFields(defaults)) continue;
    for (const [field, value] of Object.entries(defaults))
      if (set.has(`${name}/${field}`) && !parts.has(`${name}/${field}`)) parts.set(`${name}/${field}`, value);
  }
  return assemble(parts);
}

/**
 * What a unit made and goes with it: all but what somebody has changed since. Null where nothing of the unit may be taken
 * back: a scene stays whole, and what also changed something else, such as a grouping or a cut, holds whole or not at all.
 */
function findTaken(
  unit: ReadonlyMap<string, EntityChange>,
  find: FindEntity,
  childrenOf: (id: string) => string[],
): Set<string> | null {
  const made = new Map([...unit].filter(([id, { wasThere, isThere }]) => !wasThere && isThere && find(id)));
  const hasMade = (id: string) => [...made.values()].some(({ parts }) => parts.get(PARENT)?.after === id);
  const isChanged = (id: string, { parts }: EntityChange) => {
    const entity = find(id)!;
    const around = entity.parentId === null ? undefined : find(entity.parentId);
    const isOnlyAround = "Group" in entity.properties && !hasMade(id);
    const isOther = (path: Path, value: unknown) => {
      if (OF_NEIGHBOURS.has(path) || (isOnlyAround && path in PLACE)) return false;
      // A sequence gives its clips their times.
      if (path === "Delay" && around && "Sequential" in around.properties) return false;
      return !isSameJson(value, parts.get(path)?.after);
    };
    const here = partsOf(entity);
    return (
      [...here].some(([path, value]) => isOther(path, value)) ||
      [...parts.keys()].some((path) => !here.has(path) && isOther(path, undefined)) ||
      childrenOf(id).some((child) => !unit.has(child) && isPart(find(child)!))
    );
  };
  const changed = [...made].filter((entry) => isChanged(...entry)).map(([id]) => id);
  const isOrder = ({ parts }: EntityChange) => [...parts.keys()].every((path) => OF_NEIGHBOURS.has(path));
  const isPlain = [...unit].every(([id, entity]) => made.has(id) || isOrder(entity) || !entity.isThere);
  const hasScene = [...made.keys()].some((id) => "Scene" in find(id)!.properties);
  const isNew = (id: string) => !unit.has(id) && !isPart(find(id)!);
  if (changed.length > 0 && (hasScene || !isPlain)) return null;
  if (hasScene && [...made.keys()].some((id) => childrenOf(id).some(isNew))) return null;
  const taken = new Set(made.keys());
  const keep = (id: string) => {
    if (!taken.delete(id)) return;
    const entity = find(id)!;
    const isFolder = "Group" in entity.properties;
    for (const child of childrenOf(id)) if (isFolder || isPart(find(child)!)) keep(child);
    if (isPart(entity) && entity.parentId !== null) keep(entity.parentId);
  };
  for (const id of changed) keep(id);
  return taken;
}

import type { LayerPlace, LiveEditOp } from "@contracts/live-room";
import {
  type Change,
  describeChange,
  isCutClip,
  isLayerRow,
  isSameJson,
  isStill,
  type JournalCheckpoint,
  joinChanges,
  placeOf,
  type SharedEntity,
  TEXT,
  wayOf,
  withPlace,
} from "@document/store";
import { settleComponent } from "@document/store/shared";

type Put = Extract<LiveEditOp, { k: "put" }>;

/** An edit of the person's own. */
export interface OwnEdit {
  /** What it did. Until it has its place in the room that may change. */
  change: Change;
  isPlaced: boolean;
}

/** What somebody did without the others, edit by edit. */
interface LateEdit {
  readonly ops: readonly LiveEditOp[];
  readonly own: OwnEdit;
}

interface Copies {
  /** What both copies had before they parted. */
  before: ReadonlyMap<string, SharedEntity>;
  /** This one, with all that was done here. */
  own: JournalCheckpoint;
  room: JournalCheckpoint;
  /** Whether somebody has changed an entity later than the person here. */
  isNewerInRoom(id: string): boolean;
}

/** What only follows from what was done beside it. */
const FOLLOWS = new Set(["parent", "ItemIndex", "AdjustTargets/ids", TEXT]);
const PLACE = ["Position", "Delay"];

/** Whether nobody has worked on an entity since it was like that: its neighbours, or what it aims at, may have gone or come. */
function isUntouched(was: SharedEntity, now: SharedEntity, isThere = (_id: string) => true): boolean {
  const workOn = ({ parentId, properties }: SharedEntity) => {
    const { ItemIndex, AdjustTargets, ...work } = properties;
    const { ids = [] } = (AdjustTargets ?? {}) as { ids?: string[] };
    return [parentId, work, ids.filter(isThere)];
  };
  return isSameJson(workOn(was), workOn(now));
}

/**
 * Puts what somebody did without the others on top of what these have done since, as it was done. What others have changed
 * later holds, value by value, and nothing goes on which they have worked.
 */
export function replay(edits: readonly LateEdit[], { before, own, room, isNewerInRoom }: Copies) {
  const differing = new Map<string, SharedEntity | undefined>();
  for (const [id, entity] of before) if (room.records.get(id) !== entity) differing.set(id, entity);
  for (const id of room.records.keys()) if (!before.has(id)) differing.set(id, undefined);
  const theirs = describeChange(room.records, differing);
  const mine = edits.map(({ own }) => own.change).reduce(joinChanges, new Map() as Change);
  const find = (id: string) => own.records.get(id);

  const isMovedByThem = (id: string) => {
    const change = theirs.get(id);
    return (
      change !== undefined && !(change.parts.has("parent") && isStill(change.wayBefore, change.wayAfter))
    );
  };
  const isTheirs = (id: string, name: string) => {
    if (PLACE.includes(name) && !isMovedByThem(id)) return false;
    // Its end is another piece's now.
    if (name === "Trim" && isCutClip(room, id)) return false;
    return [...(theirs.get(id)?.parts.keys() ?? [])].some(
      (path) => path === name || path.startsWith(`${name}/`),
    );
  };

  function yieldPut(op: Put): LiveEditOp[] {
    if (!theirs.has(op.e) || !isNewerInRoom(op.e)) return [op];
    const [was, now] = [before.get(op.e)?.properties ?? {}, room.records.get(op.e)?.properties ?? {}];
    const { p, from, still, i, ...rest } = op;
    const isElsewhere = p !== undefined && theirs.get(op.e)!.parts.has("parent");
    const [s, b] = [{ ...op.s }, { ...op.b }];
    for (const name of Object.keys(s)) {
      if (isElsewhere && PLACE.includes(name)) delete s[name];
      else if (name !== TEXT && isTheirs(op.e, name)) {
        const joined = settleComponent(name, was[name], now[name], s[name]);
        delete b[name];
        if (isSameJson(joined, now[name])) delete s[name];
        else s[name] = joined;
      }
    }
    const u = (op.u ?? []).filter((name) => !isTheirs(op.e, name));
    const placed = isElsewhere ? {} : { ...(p !== undefined && { p, from, still }), i };
    if (Object.keys(s).length + u.length === 0 && (p === undefined || isElsewhere)) return [];
    return [{ ...rest, ...placed, s, b, ...(u.length > 0 && { u }) }];
  }

  /** What they have moved a layer since is added to a place that it gets. */
  function addTheirMove(id: string, place: LayerPlace): LayerPlace {
    const [was, now] = [theirs.get(id)?.wayBefore, theirs.get(id)?.wayAfter].map((way) => way?.at(-1)?.[1]);
    if (!was || !now || !isMovedByThem(id)) return place;
    return {
      x: place.x + now.x - was.x,
      y: place.y + now.y - was.y,
      delay: place.delay + now.delay - was.delay,
    };
  }

  /** Somebody has dissolved a group on which the person went on working: it comes back around its layers. */
  const groups = new Set<string>();
  function formAgain(id: string): LiveEditOp[] {
    const group = own.records.get(id);
    if (!group || groups.has(id) || !("Group" in group.properties)) return [];
    const layers = [...(own.children.get(id) ?? [])].flatMap((child) => {
      const [here, there] = [own.records.get(child)!, room.records.get(child)];
      return there && isLayerRow(here.properties) ? [{ child, here, there }] : [];
    });
    if (layers.length === 0) return [];
    groups.add(id);
    const { parentId: p, properties: s } = group;
    return [
      { k: "put", e: id, p, n: 1, s, i: wayOf(find, group) },
      ...layers.map(({ child, here, there }): LiveEditOp => {
        const layer = { ...here, properties: withPlace(here.properties, addTheirMove(child, placeOf(here))) };
        const place = Object.entries(layer.properties).filter(([name]) => PLACE.includes(name));
        const u = PLACE.filter((name) => name in there.properties && !(name in layer.properties));
        const moved = { p: id, from: there.parentId, s: Object.fromEntries(place), i: wayOf(find, layer) };
        return { k: "put", e: child, ...moved, ...(u.length > 0 && { u }) };
      }),
    ];
  }

  /** Whoever dissolved the group around a layer hasn't worked on it. */
  const isLeftAlone = (id: string, was: SharedEntity, now: SharedEntity) => {
    const isThere = (one: string) => room.records.has(one);
    if (isMovedByThem(id)) return isUntouched(was, now, isThere);
    const withoutPlace = ({ properties }: SharedEntity) => {
      const { Position, Delay, ...rest } = properties;
      return { parentId: null, properties: rest };
    };
    return isUntouched(withoutPlace(was), withoutPlace(now), isThere);
  };

  const returned = new Set<string>();
  const replayed = edits.map(({ ops, own }) => ({
    own,
    ops: ops.flatMap((op): LiveEditOp[] => {
      if (op.k === "put") {
        // It was taken back.
        if (!op.n && !mine.has(op.e)) return [];
        if (op.n || room.records.has(op.e) || !before.has(op.e)) return op.n ? [op] : yieldPut(op);
        const again = formAgain(op.e);
        return groups.has(op.e) ? again : [op];
      }
      if (op.k !== "del") return [op];
      const [was, now] = [before.get(op.e), room.records.get(op.e)];
      if (!was || !now || isLeftAlone(op.e, was, now)) return [op];
      returned.add(op.e);
      return [{ ...op, h: "" }];
    }),
  }));

  /** Whether it depends on who comes last what becomes of a component. */
  const isEither = (id: string, name: string) => {
    const [was, here, there] = [before, own.records, room.records].map(
      (records) => records.get(id)?.properties[name],
    );
    const joined = [settleComponent(name, was, here, there), settleComponent(name, was, there, here)];
    return !isSameJson(joined[0], joined[1]);
  };
  const contested = [...mine].flatMap(([id, { parts, wayBefore, wayAfter }]) => {
    const change = theirs.get(id);
    const isPlaced = !parts.has("parent") || !isStill(wayBefore, wayAfter);
    const isContested = ([path, { after }]: [string, { after: unknown }]) => {
      const name = path.split("/", 1)[0]!;
      if (FOLLOWS.has(path) || !change?.parts.has(path) || (PLACE.includes(name) && !isPlaced)) return false;
      const isOther = isTheirs(id, name) && !isSameJson(change.parts.get(path)!.after, after);
      return isOther && isEither(id, name);
    };
    return change?.isThere && [...parts].some(isContested) ? [id] : [];
  });
  return { edits: replayed, contested, returned: [...returned] };
}

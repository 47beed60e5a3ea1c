/*
 * Works out what an entity becomes when an operation takes something back, changing only what
 * still is as that operation expects. Each component goes through `backTo`, which compares the
 * present value with the one in `b` before setting the one in `s`. Then the parent and the place
 * are settled together, since a place only counts within its parent. Nothing is written: the
 * caller gets a new entity.
 */
import type { LiveEditOp } from "@contracts/live-room";
import { isRecord } from "@contracts/values";
import { storedNames } from "@document/world/rows";
import { defaultsOf } from "../shared/components";
import { isSameJson } from "./canonical";
import { isLayerRow } from "./kinds";
import {
  type FindEntity,
  findHome,
  isInside,
  isNear,
  type Place,
  placeIn,
  placeOf,
  wayOf,
  withPlace,
} from "./places";
import type { SharedEntity } from "./shared-entity";

const WITHIN_PARENT: readonly string[] = storedNames(({ within }) => within === "parent");

/** A value that `was` one thing and became `next`, as far as it still is the first. */
function backTo(now: unknown, was: unknown, next: unknown, readDefaults: () => unknown): unknown {
  if (isSameJson(now, was)) return next;
  if (!isRecord(now) || !isRecord(was)) return now;
  const fallback = readDefaults();
  const [target, defaults] = [isRecord(next) ? next : {}, isRecord(fallback) ? fallback : {}];
  const result: Record<string, unknown> = { ...now };
  for (const name of new Set([...Object.keys(was), ...Object.keys(target)])) {
    if (isSameJson(was[name], target[name])) continue;
    // With now {a: 1, b: 5}, was {a: 1, b: 2} and next {a: 0, b: 3}, `a` goes back to 0 and `b`
    // stays 5. A field that ends up without a value gets its default, or goes if there is none.
    const value = backTo(now[name], was[name], target[name], () => defaults[name]) ?? defaults[name];
    if (value === undefined) delete result[name];
    else result[name] = value;
  }
  return result;
}

/** What an entity becomes by an operation that takes something back: what others have made of it stays. */
export function putBack(
  find: FindEntity,
  id: string,
  known: SharedEntity,
  { p, from, i: way, still, s = {}, u = [], b = {} }: Extract<LiveEditOp, { k: "put" }>,
): SharedEntity {
  const { parentId } = known;
  // Somebody has put it elsewhere.
  const isElsewhere = p !== undefined && parentId !== from;
  const properties: Record<string, unknown> = { ...known.properties };
  for (const name of new Set([...Object.keys(s), ...u])) {
    if (isElsewhere && WITHIN_PARENT.includes(name)) continue;
    // A null in `b` counts as a component that was absent.
    const value = backTo(properties[name], b[name] ?? undefined, s[name], () => defaultsOf(name));
    if (value === undefined) delete properties[name];
    else properties[name] = value;
  }
  if (!way || !isLayerRow(properties)) {
    // A parent that lies inside the entity would close a circle.
    const isPossible = p !== undefined && !isElsewhere && (p === null || (find(p) && !isInside(find, p, id)));
    return { parentId: isPossible ? p : parentId, properties };
  }
  const [[parent, meant]] = way as [(typeof way)[number]];
  const { Position = meant, Delay = "Delay" in b ? 0 : meant.delay } = b as {
    Position?: Partial<Place> | null;
    Delay?: number | null;
  };
  const was: Place = { x: Position?.x ?? 0, y: Position?.y ?? 0, delay: Delay ?? 0 };
  const here = placeOf(known);
  if (p === undefined) {
    if (isElsewhere || parentId === parent) return { parentId, properties };
    // Somebody has grouped it, or dissolved its group.
    const there = placeIn(find, parentId, way);
    const place = { ...here };
    for (const name of ["x", "y", "delay"] as const) {
      // Carries the old value over to the present parent: was 10, meant 4 and there 104 give 110.
      // Only if the entity still is near 110 does it move to 104.
      const before = was[name] + there[name] - meant[name];
      if (isNear({ ...here, [name]: before }, here)) place[name] = there[name];
    }
    return { parentId, properties: withPlace(properties, place) };
  }
  const home = isElsewhere ? undefined : findHome(find, way, id);
  if (home === undefined) return { parentId, properties: withPlace(properties, here) };
  const there = placeIn(find, home, way);
  // If it was moved since, or `still` is set, it keeps its present place, converted to the new
  // parent.
  const place = still || !isNear(here, was) ? placeIn(find, home, wayOf(find, known)) : there;
  // Back where it was meant to be, it takes the exact values of the operation, not converted ones.
  if (home === parent && isNear(place, meant))
    return { parentId: home, properties: { ...properties, ...placed(s) } };
  return { parentId: home, properties: withPlace(properties, place) };
}

/** The place that an operation names. */
const placed = (set: Record<string, unknown>) =>
  Object.fromEntries(Object.entries(set).filter(([name]) => name === "Position" || name === "Delay"));

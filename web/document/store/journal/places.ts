import type { LayerPlace } from "@contracts/live-room";
import type { Properties } from "./canonical";
import type { SharedEntity } from "./shared-entity";

// Where a layer is, seen from each thing that it lies in. Somebody may group, dissolve or delete these meanwhile: whatever
// still stands then tells the same place. Groups that are turned or scaled count by where they are.

export type Place = LayerPlace;
/** From the nearest parent up to the scene, or to the canvas for what lies in none. */
export type Way = [parent: string | null, place: Place][];
export type FindEntity = (id: string) => SharedEntity | null | undefined;

interface Point {
  x?: number;
  y?: number;
}

const rounded = (value: number) => Math.round(value * 1e6) / 1e6;

export function placeOf({ properties }: SharedEntity): Place {
  const { Position, Delay } = properties as { Position?: Point; Delay?: number };
  return { x: Position?.x ?? 0, y: Position?.y ?? 0, delay: Delay ?? 0 };
}

/** What a place in something else adds to the places in it. */
function frameOf(entity: SharedEntity): Place {
  const { x, y, delay } = placeOf(entity);
  const { Offset } = entity.properties as { Offset?: Point };
  return { x: x + (Offset?.x ?? 0), y: y + (Offset?.y ?? 0), delay };
}

const join = (place: Place, frame: Place, sign: 1 | -1): Place => ({
  x: rounded(place.x + sign * frame.x),
  y: rounded(place.y + sign * frame.y),
  delay: rounded(place.delay + sign * frame.delay),
});

export const isSamePlace = (a: Place, b: Place): boolean =>
  rounded(a.x - b.x) === 0 && rounded(a.y - b.y) === 0 && rounded(a.delay - b.delay) === 0;

/** Somebody may measure a layer a little otherwise when they put it into a group. */
const ROUNDING = 0.02;
export const isNear = (a: Place, b: Place): boolean =>
  Math.abs(a.x - b.x) < ROUNDING && Math.abs(a.y - b.y) < ROUNDING && a.delay === b.delay;

/** Whether somebody who put it into something else moved nothing on the screen. */
export function isStill(before: Way, after: Way): boolean {
  const [was, now] = [before.at(-1), after.at(-1)];
  return was !== undefined && now !== undefined && was[0] === now[0] && isNear(was[1], now[1]);
}

export function wayOf(find: FindEntity, entity: SharedEntity): Way {
  const way: Way = [];
  let place = placeOf(entity);
  for (let up = entity.parentId; way.length < 1000; ) {
    way.push([up, place]);
    const around = up === null ? null : find(up);
    if (!around || "Scene" in around.properties) break;
    place = join(place, frameOf(around), 1);
    up = around.parentId;
  }
  return way;
}

export function isInside(find: FindEntity, id: string | null, of: string): boolean {
  for (let at = id, depth = 0; at !== null && depth < 1000; at = find(at)?.parentId ?? null, depth++)
    if (at === of) return true;
  return false;
}

/** The nearest parent of a way that still stands; undefined where all are gone. */
export const findHome = (find: FindEntity, way: Way, id: string): string | null | undefined =>
  way.find(([up]) => up === null || (find(up) && !isInside(find, up, id)))?.[0];

/** What a way comes to in `parent`, whatever became of the groups between. */
export function placeIn(find: FindEntity, parent: string | null, way: Way): Place {
  const known = new Map(way);
  const between: Place[] = [];
  let up = parent;
  while (!known.has(up) && up !== null) {
    const around = find(up);
    if (!around || "Scene" in around.properties) break;
    between.push(frameOf(around));
    up = around.parentId;
  }
  return between.reduceRight((place, frame) => join(place, frame, -1), known.get(up) ?? way.at(-1)![1]);
}

/** Components with another place. What was left out stays so where it says the same. */
export function withPlace(properties: Properties, { x, y, delay }: Place): Properties {
  const next: Record<string, unknown> = { ...properties };
  const { Position } = properties as { Position?: Point };
  if ((Position?.x ?? 0) !== x || (Position?.y ?? 0) !== y) next.Position = { ...Position, x, y };
  if (((properties.Delay as number | undefined) ?? 0) !== delay) next.Delay = delay;
  return next;
}

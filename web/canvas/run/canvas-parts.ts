import type { Bounds } from "@document/world/geometry";
import { clamp } from "@ground/basics";

/** Parts of a canvas in whole pixels. Slanted edges that are drawn in narrower ones get steps. */
const NARROWEST = 32;

/** The part of a length that has to be drawn when all on it moves by so much. */
function uncovered(length: number, by: number): [from: number, to: number] {
  const across = Math.min(length, Math.max(NARROWEST, Math.abs(by)));
  if (by === 0) return [0, 0];
  return by > 0 ? [0, across] : [length - across, length];
}

/** What has to be drawn of a canvas on which the picture was moved. */
export function stripsBeside(width: number, height: number, x: number, y: number): Bounds[] {
  const [left, right] = uncovered(width, x);
  const [top, bottom] = uncovered(height, y);
  const upright = { minX: left, minY: 0, maxX: right, maxY: height };
  const level = { minX: x > 0 ? right : 0, minY: top, maxX: x < 0 ? left : width, maxY: bottom };
  return [upright, level].filter(({ minX, minY, maxX, maxY }) => maxX > minX && maxY > minY);
}

/** Room around what is drawn anew, so that no part is too narrow. */
export const ROOM = NARROWEST / 2;

/** The part of a canvas that holds all of these; null when none is on it. */
export function partAround(
  width: number,
  height: number,
  boxes: readonly Bounds[],
  room: number,
): Bounds | null {
  const part = {
    minX: clamp(Math.floor(Math.min(...boxes.map((box) => box.minX))) - room, 0, width),
    minY: clamp(Math.floor(Math.min(...boxes.map((box) => box.minY))) - room, 0, height),
    maxX: clamp(Math.ceil(Math.max(...boxes.map((box) => box.maxX))) + room, 0, width),
    maxY: clamp(Math.ceil(Math.max(...boxes.map((box) => box.maxY))) + room, 0, height),
  };
  return part.maxX > part.minX && part.maxY > part.minY ? part : null;
}

/** The first part where it holds the other, else one around both. */
export function joinParts(one: Bounds, other: Bounds): Bounds {
  const both = {
    minX: Math.min(one.minX, other.minX),
    minY: Math.min(one.minY, other.minY),
    maxX: Math.max(one.maxX, other.maxX),
    maxY: Math.max(one.maxY, other.maxY),
  };
  const isSame = (["minX", "minY", "maxX", "maxY"] as const).every((side) => both[side] === one[side]);
  return isSame ? one : both;
}

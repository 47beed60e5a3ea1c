import type { Bounds, Point } from "@document/world/geometry";

/** A line from one box to another, in CSS pixels of the canvas. */
export interface Connector {
  path: string;
  start: Point;
  end: Point;
  /** Degrees in which its arrow points. */
  angle: number;
  middle: Point;
}

const middleOf = ({ minX, minY, maxX, maxY }: Bounds): Point => ({
  x: (minX + maxX) / 2,
  y: (minY + maxY) / 2,
});

const bend = (distance: number) => Math.min(280, Math.max(32, Math.abs(distance) * 0.45));

function curve(start: Point, end: Point, isAcross: boolean, sign: 1 | -1): Connector {
  const reach = sign * bend(isAcross ? end.x - start.x : end.y - start.y);
  const [dx, dy] = isAcross ? [reach, 0] : [0, reach];
  const first = { x: start.x + dx, y: start.y + dy };
  const second = { x: end.x - dx, y: end.y - dy };
  const halfway = (axis: "x" | "y") => (start[axis] + 3 * first[axis] + 3 * second[axis] + end[axis]) / 8;
  return {
    path: `M ${start.x} ${start.y} C ${first.x} ${first.y}, ${second.x} ${second.y}, ${end.x} ${end.y}`,
    start,
    end,
    angle: isAcross ? (sign > 0 ? 0 : 180) : 90 * sign,
    middle: { x: halfway("x"), y: halfway("y") },
  };
}

/** Leaves a box on the side that faces the other one. */
export function connectBoxes(from: Bounds, to: Bounds): Connector {
  const [a, b] = [middleOf(from), middleOf(to)];
  const isAcross = Math.abs(b.x - a.x) >= Math.abs(b.y - a.y);
  if (isAcross) {
    const isRight = b.x >= a.x;
    const start = { x: isRight ? from.maxX : from.minX, y: a.y };
    return curve(start, { x: isRight ? to.minX : to.maxX, y: b.y }, true, isRight ? 1 : -1);
  }
  const isBelow = b.y >= a.y;
  const start = { x: a.x, y: isBelow ? from.maxY : from.minY };
  return curve(start, { x: b.x, y: isBelow ? to.minY : to.maxY }, false, isBelow ? 1 : -1);
}

/** Follows a pointer that drags it out of one side of a box. */
export function connectPointer(from: Bounds, isRight: boolean, to: Point): Connector {
  return curve({ x: isRight ? from.maxX : from.minX, y: middleOf(from).y }, to, true, isRight ? 1 : -1);
}

/** In rows from top to bottom, each from left to right, as one reads them. */
export function inReadingOrder<T extends { box: Bounds }>(items: readonly T[]): T[] {
  const rows: T[][] = [];
  for (const item of items.toSorted((a, b) => a.box.minY - b.box.minY)) {
    const first = rows.at(-1)?.[0].box;
    if (first && item.box.minY - first.minY < (first.maxY - first.minY) / 2) rows.at(-1)!.push(item);
    else rows.push([item]);
  }
  return rows.flatMap((row) => row.toSorted((a, b) => a.box.minX - b.box.minX));
}

import { imageHasTransparency } from "@document/world/templates";
import { type Drawable, sourceNaturalSize } from "./picture";

export interface OutlinePoint {
  x: number;
  y: number;
}

/** The shape of what can be seen of a picture. Its unit is the picture's width, its origin the picture's middle. */
export interface CardOutline {
  /** Closed outlines of the parts that don't touch. */
  islands: OutlinePoint[][];
  /** The centre of mass of all of them. */
  centroid: OutlinePoint;
  /** The same for the same outlines. */
  hash: string;
}

const silhouettes = new WeakMap<Drawable, CardOutline | null>();

/** The outline of a still with transparent parts; null for what is as good as a rectangle, and for films. */
export function getCardOutline(picture: Drawable): CardOutline | null {
  if (!(picture instanceof ImageBitmap || picture instanceof HTMLImageElement)) return null;
  const known = silhouettes.get(picture);
  if (known !== undefined) return known;
  const silhouette = imageHasTransparency(picture) ? extract(picture) : null;
  silhouettes.set(picture, silhouette);
  return silhouette;
}

const LONG_SIDE = 128;
const OPAQUE_FROM = 128;
/** Smaller parts, as shares of the largest one, are specks. */
const LEAST_SHARE = 0.02;
const MOST_ISLANDS = 8;
const MOST_POINTS = 48;

function extract(picture: Drawable): CardOutline | null {
  const size = sourceNaturalSize(picture);
  if (!size) return null;
  const scale = LONG_SIDE / Math.max(size.width, size.height);
  const [width, height] = [size.width, size.height].map((side) => Math.max(1, Math.round(side * scale)));
  const context = new OffscreenCanvas(width, height).getContext("2d", { willReadFrequently: true });
  if (!context) return null;
  context.drawImage(picture, 0, 0, width, height);
  const { data } = context.getImageData(0, 0, width, height);
  return outlineOpacity(
    Array.from({ length: width * height }, (_, cell) => data[4 * cell + 3] >= OPAQUE_FROM),
    width,
  );
}

/** The outlines of the cells of a grid that are set. */
export function outlineOpacity(cells: readonly boolean[], width: number): CardOutline | null {
  const height = cells.length / width;
  const { labels, sizes } = labelRegions(cells, width);
  const largest = Math.max(0, ...sizes);
  const islands = sizes
    .map((size, label) => ({ size, label }))
    .filter(({ size }) => size > largest * LEAST_SHARE)
    .sort((a, b) => b.size - a.size)
    .slice(0, MOST_ISLANDS)
    .map(({ label }) => simplifyToBudget(traceLabelContour(labels, width, label)))
    .filter((outline) => outline.length >= 3)
    .map((outline) =>
      outline.map(({ x, y }) => ({ x: (x + 0.5 - width / 2) / width, y: (y + 0.5 - height / 2) / width })),
    );
  if (!islands.length) return null;
  return { islands, centroid: centroidOf(islands), hash: hashOutline(islands) };
}

/** Gives the cells of each region that holds together a number of its own; -1 for those that aren't set. */
function labelRegions(cells: readonly boolean[], width: number) {
  const labels = new Int32Array(cells.length).fill(-1);
  const sizes: number[] = [];
  for (let start = 0; start < cells.length; start++) {
    if (!cells[start] || labels[start] >= 0) continue;
    const label = sizes.length;
    const region = [start];
    labels[start] = label;
    // The list is walked while it grows.
    for (const cell of region) {
      const column = cell % width;
      const neighbours = [cell - width, cell + width];
      if (column > 0) neighbours.push(cell - 1);
      if (column < width - 1) neighbours.push(cell + 1);
      for (const next of neighbours) {
        if (!cells[next] || labels[next] >= 0) continue;
        labels[next] = label;
        region.push(next);
      }
    }
    sizes.push(region.length);
  }
  return { labels, sizes };
}

/** West, and on with the clock. */
const AROUND = [
  [-1, 0],
  [-1, -1],
  [0, -1],
  [1, -1],
  [1, 0],
  [1, 1],
  [0, 1],
  [-1, 1],
] as const;

/** Walks around the first region of a label, from cell to cell along its edge. */
export function traceLabelContour(labels: ArrayLike<number>, width: number, label: number): OutlinePoint[] {
  const height = labels.length / width;
  const isInside = (x: number, y: number) =>
    x >= 0 && x < width && y >= 0 && y < height && labels[y * width + x] === label;
  const start = Array.prototype.indexOf.call(labels, label);
  if (start < 0) return [];
  const first = { x: start % width, y: Math.floor(start / width) };
  const outline: OutlinePoint[] = [];
  let at = first;
  /** Where the walk came from, as a direction: a cell outside. */
  let back = 0;
  do {
    outline.push(at);
    const turn = AROUND.findIndex((_, step) => {
      const [dx, dy] = AROUND[(back + 1 + step) % 8];
      return isInside(at.x + dx, at.y + dy);
    });
    if (turn < 0) break;
    const direction = (back + 1 + turn) % 8;
    const [before, next] = [AROUND[(direction + 7) % 8], AROUND[direction]];
    const empty = { x: at.x + before[0], y: at.y + before[1] };
    at = { x: at.x + next[0], y: at.y + next[1] };
    const { x, y } = at;
    back = Math.max(
      0,
      AROUND.findIndex(([dx, dy]) => x + dx === empty.x && y + dy === empty.y),
    );
  } while ((at.x !== first.x || at.y !== first.y) && outline.length < labels.length * 4);
  return outline;
}

function simplifyToBudget(outline: OutlinePoint[]): OutlinePoint[] {
  let simple = outline;
  for (let tolerance = 0.75; tolerance === 0.75 || simple.length > MOST_POINTS; tolerance *= 1.5)
    simple = simplifyClosedOutline(outline, tolerance);
  return simple;
}

const MOST_PROBES = 64;

/** Leaves out the points of a closed outline that lie closer than the tolerance to the line without them. */
export function simplifyClosedOutline(points: readonly OutlinePoint[], tolerance: number): OutlinePoint[] {
  if (points.length <= 4) return [...points];
  const step = Math.max(1, Math.floor(points.length / MOST_PROBES));
  let [from, to, farthest] = [0, 0, -1];
  for (let i = 0; i < points.length; i += step) {
    for (let j = i + 1; j < points.length; j += step) {
      const distance = (points[i].x - points[j].x) ** 2 + (points[i].y - points[j].y) ** 2;
      if (distance > farthest) [from, to, farthest] = [i, j, distance];
    }
  }
  const there = simplifyPolyline(points.slice(from, to + 1), tolerance);
  const back = simplifyPolyline([...points.slice(to), ...points.slice(0, from + 1)], tolerance);
  return [...there.slice(0, -1), ...back.slice(0, -1)];
}

function simplifyPolyline(points: readonly OutlinePoint[], tolerance: number): OutlinePoint[] {
  if (points.length < 3) return [...points];
  const [first, last] = [points[0], points.at(-1)!];
  let [farthest, at] = [0, 0];
  for (let i = 1; i < points.length - 1; i++) {
    const distance = pointSegmentDistance(points[i], first, last);
    if (distance > farthest) [farthest, at] = [distance, i];
  }
  if (farthest <= tolerance) return [first, last];
  return [
    ...simplifyPolyline(points.slice(0, at + 1), tolerance).slice(0, -1),
    ...simplifyPolyline(points.slice(at), tolerance),
  ];
}

function pointSegmentDistance(point: OutlinePoint, a: OutlinePoint, b: OutlinePoint): number {
  const [dx, dy] = [b.x - a.x, b.y - a.y];
  const squared = dx * dx + dy * dy;
  const along = squared ? ((point.x - a.x) * dx + (point.y - a.y) * dy) / squared : 0;
  const share = Math.min(1, Math.max(0, along));
  return Math.hypot(point.x - a.x - share * dx, point.y - a.y - share * dy);
}

function centroidOf(islands: readonly (readonly OutlinePoint[])[]): OutlinePoint {
  let [area, x, y] = [0, 0, 0];
  for (const outline of islands) {
    for (const [at, a] of outline.entries()) {
      const b = outline[(at + 1) % outline.length];
      const cross = a.x * b.y - b.x * a.y;
      area += cross;
      x += (a.x + b.x) * cross;
      y += (a.y + b.y) * cross;
    }
  }
  return area ? { x: x / (3 * area), y: y / (3 * area) } : { x: 0, y: 0 };
}

export function hashOutline(islands: readonly (readonly OutlinePoint[])[]): string {
  let hash = 2166136261;
  const feed = (value: number) => {
    for (const byte of [value & 255, (value >>> 8) & 255]) hash = Math.imul(hash ^ byte, 16777619);
  };
  for (const outline of islands) {
    feed(outline.length);
    for (const { x, y } of outline) for (const part of [x, y]) feed(Math.round((part + 1) * 4096));
  }
  return (hash >>> 0).toString(16);
}

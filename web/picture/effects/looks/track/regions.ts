/*
 * Turns a binary mask into measured regions for the tracker. Connected cells get a common label,
 * position, extent and colour are summed per label, and the list is filtered, sorted and cut
 * before the hulls are worked out. Until that last step lengths are in cells of the mask; then
 * they are scaled to the layer. Mask and analysis grid must have the same size, since one cell
 * index addresses labels and colours alike.
 */
import type { Rgb } from "../kit/colour";
import type { AnalysisGrid, LayerBox } from "../kit/field";
import type { Mask } from "./mask";

export type Point = readonly [x: number, y: number];

/** A connected part of the mask. Lengths are in pixels of the layer. */
export interface TrackBlob {
  /** The middle of all its pixels. */
  x: number;
  y: number;
  width: number;
  height: number;
  /** From there to the middle of its box. */
  boxX: number;
  boxY: number;
  /** In pixels of the mask. */
  area: number;
  /** The same as a share of the layer. */
  share: number;
  color: Rgb;
  /** Its convex outline, counted from the middle, if asked for. */
  hull: readonly Point[];
}

/** Numbers the connected regions of a mask, neighbours across corners included, from 1; 0 is no region. */
function labelRegions({ width, cells }: Mask): Uint32Array {
  const labels = new Uint32Array(cells.length);
  const parents = [0];
  const rootOf = (label: number): number => {
    let root = label;
    // Climbing hangs a label under its grandparent, which shortens later climbs. A root is its own
    // parent, and that ends the loop.
    while (parents[root] !== root) root = parents[root] = parents[parents[root]];
    return root;
  };
  const join = (cell: number, neighbour: number) => {
    const label = labels[neighbour];
    if (!label) return;
    if (!labels[cell]) {
      labels[cell] = label;
      return;
    }
    const [one, other] = [rootOf(labels[cell]), rootOf(label)];
    // The smaller root wins, so no parent is larger than its child and no cycle can arise: joining
    // roots 2 and 5 sets parents[5] to 2.
    parents[Math.max(one, other)] = Math.min(one, other);
  };
  for (let cell = 0; cell < cells.length; cell++) {
    if (!cells[cell]) continue;
    const column = cell % width;
    if (column > 0) join(cell, cell - 1);
    // The scan runs row by row, so only the left cell and the three above can have labels yet. The
    // column checks keep a neighbour from wrapping round to the far end of another row.
    if (cell >= width) {
      if (column > 0) join(cell, cell - width - 1);
      join(cell, cell - width);
      if (column < width - 1) join(cell, cell - width + 1);
    }
    // The new label is its own parent. The list starts with one entry for 0, so the first push
    // returns 2 and gives label 1.
    if (!labels[cell]) labels[cell] = parents.push(parents.length) - 1;
  }
  // The arms of a U get different labels until they meet at the bottom, so a second pass writes
  // the root into all cells.
  for (let cell = 0; cell < cells.length; cell++) if (labels[cell]) labels[cell] = rootOf(labels[cell]);
  return labels;
}

interface Sums {
  label: number;
  area: number;
  x: number;
  y: number;
  left: number;
  top: number;
  right: number;
  bottom: number;
  color: [number, number, number];
}

function measureRegions({ width }: Mask, labels: Uint32Array, rgba: Uint8ClampedArray): Sums[] {
  const regions = new Map<number, Sums>();
  for (let cell = 0; cell < labels.length; cell++) {
    const label = labels[cell];
    if (!label) continue;
    const [column, row] = [cell % width, Math.floor(cell / width)];
    let sums = regions.get(label);
    if (!sums) {
      sums = { label, area: 0, x: 0, y: 0, left: column, top: row, right: 0, bottom: 0, color: [0, 0, 0] };
      regions.set(label, sums);
    }
    sums.area++;
    sums.x += column;
    sums.y += row;
    sums.left = Math.min(sums.left, column);
    sums.right = Math.max(sums.right, column);
    sums.bottom = row;
    for (let part = 0; part < 3; part++) sums.color[part] += rgba[4 * cell + part];
  }
  return [...regions.values()];
}

/** The corners of the convex outline around some points, clockwise on the screen. */
function convexHull(points: readonly Point[]): Point[] {
  const sorted = points.toSorted(([x, y], [otherX, otherY]) => x - otherX || y - otherY);
  const halfOf = (along: readonly Point[]): Point[] => {
    const chain: Point[] = [];
    for (const point of along) {
      while (chain.length > 1) {
        const [[ax, ay], [bx, by]] = chain.slice(-2);
        // Keeps a corner only where the outline truly turns. For (0,0), (1,0), (2,0) the product
        // is 0, so the middle point goes, as do the repeated corners that adjoining rows bring.
        if ((bx - ax) * (point[1] - ay) - (by - ay) * (point[0] - ax) > 0) break;
        chain.pop();
      }
      chain.push(point);
    }
    // The last point is dropped because the other half starts with it.
    return chain.slice(0, -1);
  };
  return [...halfOf(sorted), ...halfOf(sorted.toReversed())];
}

/** The ends of a region's rows suffice for its outline. */
function rowEnds({ label, left, right, top, bottom }: Sums, labels: Uint32Array, width: number): Point[] {
  const corners: Point[] = [];
  for (let row = top; row <= bottom; row++) {
    let [first, last] = [left, right];
    while (first <= right && labels[row * width + first] !== label) first++;
    if (first > right) continue;
    while (labels[row * width + last] !== label) last--;
    // Corners of the pixels, not their middles: columns 3 to 5 of row 2 give x 3 and 6, y 2 and 3.
    corners.push([first, row], [last + 1, row], [first, row + 1], [last + 1, row + 1]);
  }
  return corners;
}

/** The largest regions, the largest first. */
export function findRegions(
  mask: Mask,
  { rgba }: AnalysisGrid,
  box: Pick<LayerBox, "width" | "height">,
  { leastArea, most, hasHull }: { leastArea: number; most: number; hasHull: boolean },
): TrackBlob[] {
  const labels = labelRegions(mask);
  const [byX, byY] = [box.width / mask.width, box.height / mask.height];
  return measureRegions(mask, labels, rgba)
    .filter(({ area }) => area >= leastArea)
    .sort((a, b) => b.area - a.area)
    .slice(0, most)
    .map((region) => {
      const { area, left, right, top, bottom, color } = region;
      // Half a pixel leads from the index to the middle of the cell: columns 4 to 6 average 5, so
      // the middle lies at 5.5 before scaling.
      const x = (region.x / area + 0.5) * byX;
      const y = (region.y / area + 0.5) * byY;
      const corners = hasHull ? rowEnds(region, labels, mask.width) : [];
      return {
        x,
        y,
        width: (right - left + 1) * byX,
        height: (bottom - top + 1) * byY,
        boxX: ((left + right + 1) / 2) * byX - x,
        boxY: ((top + bottom + 1) / 2) * byY - y,
        area,
        share: area / labels.length,
        color: [color[0] / area, color[1] / area, color[2] / area],
        hull: convexHull(corners.map(([column, row]): Point => [column * byX - x, row * byY - y])),
      };
    });
}

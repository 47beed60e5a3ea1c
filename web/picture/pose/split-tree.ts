/** Puts flat pictures in space into an order in which each may be painted over the ones before it. */

export interface SpacePoint {
  X: number;
  Y: number;
  Z: number;
  /** Where it lies on the picture. */
  u: number;
  v: number;
}

export interface SpacePolygon {
  item: number;
  pts: readonly SpacePoint[];
}

export interface Plane {
  nx: number;
  ny: number;
  nz: number;
  d: number;
}

export interface SplitTree {
  plane: Plane;
  /** In the plane; also what could not be sorted. */
  on: readonly SpacePolygon[];
  front: SplitTree | null;
  back: SplitTree | null;
}

/** Pixels by which a point may miss a plane that it lies in. */
const TOLERANCE = 0.01;

export function planeOfPolygon(pts: readonly SpacePoint[]): Plane | null {
  let [nx, ny, nz] = [0, 0, 0];
  const middle = { X: 0, Y: 0, Z: 0 };
  for (const [at, p] of pts.entries()) {
    const q = pts[(at + 1) % pts.length];
    nx += (p.Y - q.Y) * (p.Z + q.Z);
    ny += (p.Z - q.Z) * (p.X + q.X);
    nz += (p.X - q.X) * (p.Y + q.Y);
    middle.X += p.X;
    middle.Y += p.Y;
    middle.Z += p.Z;
  }
  const length = Math.hypot(nx, ny, nz);
  if (!(length > 1e-9)) return null;
  [nx, ny, nz] = [nx / length, ny / length, nz / length];
  return { nx, ny, nz, d: -(nx * middle.X + ny * middle.Y + nz * middle.Z) / pts.length };
}

const heightOver = ({ nx, ny, nz, d }: Plane, { X, Y, Z }: Pick<SpacePoint, "X" | "Y" | "Z">) =>
  nx * X + ny * Y + nz * Z + d;

function pointBetween(p: SpacePoint, q: SpacePoint, share: number): SpacePoint {
  const along = (key: keyof SpacePoint) => p[key] + (q[key] - p[key]) * share;
  return { X: along("X"), Y: along("Y"), Z: along("Z"), u: along("u"), v: along("v") };
}

export function splitPolygonByPlane(polygon: SpacePolygon, plane: Plane) {
  const { item, pts } = polygon;
  const heights = pts.map((point) => heightOver(plane, point));
  const isAbove = heights.some((height) => height > TOLERANCE);
  const isBelow = heights.some((height) => height < -TOLERANCE);
  if (!isAbove && !isBelow) return { front: null, back: null, on: polygon };
  if (!isBelow) return { front: polygon, back: null, on: null };
  if (!isAbove) return { front: null, back: polygon, on: null };
  const front: SpacePoint[] = [];
  const back: SpacePoint[] = [];
  for (const [at, point] of pts.entries()) {
    const next = (at + 1) % pts.length;
    const [here, there] = [heights[at], heights[next]];
    if (here >= -TOLERANCE) front.push(point);
    if (here <= TOLERANCE) back.push(point);
    if (Math.min(here, there) < -TOLERANCE && Math.max(here, there) > TOLERANCE) {
      const cut = pointBetween(point, pts[next], here / (here - there));
      front.push(cut);
      back.push(cut);
    }
  }
  const part = (points: SpacePoint[]) => (points.length < 3 ? null : { item, pts: points });
  return { front: part(front), back: part(back), on: null };
}

/** `budget.left` is how many more polygons may be cut in two. */
export function buildSplitTree(
  polygons: readonly SpacePolygon[],
  budget: { left: number },
): SplitTree | null {
  if (polygons.length === 0) return null;
  const first = polygons.find(({ pts }) => planeOfPolygon(pts));
  const plane = first && planeOfPolygon(first.pts);
  if (!plane) return { plane: { nx: 0, ny: 0, nz: 1, d: 0 }, on: polygons, front: null, back: null };
  const on = [first];
  const front: SpacePolygon[] = [];
  const back: SpacePolygon[] = [];
  for (const polygon of polygons) {
    if (polygon === first) continue;
    const parts = budget.left > 0 ? splitPolygonByPlane(polygon, plane) : null;
    if (parts?.front && parts.back) budget.left -= 1;
    if (parts?.front) front.push(parts.front);
    if (parts?.back) back.push(parts.back);
    if (!parts?.front && !parts?.back) on.push(polygon);
  }
  on.sort((a, b) => a.item - b.item);
  return { plane, on, front: buildSplitTree(front, budget), back: buildSplitTree(back, budget) };
}

/** All that the tree holds, what is farthest from the eye first. An eye at infinity looks along the z axis. */
export function backToFront(
  tree: SplitTree | null,
  eye: { x: number; y: number; z: number },
): readonly SpacePolygon[] {
  if (!tree) return [];
  const { plane, front, on, back } = tree;
  const side = Number.isFinite(eye.z) ? heightOver(plane, { X: eye.x, Y: eye.y, Z: eye.z }) : plane.nz;
  const [far, near] = side >= 0 ? [back, front] : [front, back];
  return [...backToFront(far, eye), ...on, ...backToFront(near, eye)];
}

/** Cuts off what lies nearer to the viewer than `limit`; null when nothing is left. */
export function cutNear(polygon: SpacePolygon, limit: number): SpacePolygon | null {
  if (!Number.isFinite(limit)) return polygon;
  const { back, on } = splitPolygonByPlane(polygon, { nx: 0, ny: 0, nz: 1, d: -limit });
  return back ?? on;
}

import { type EditorWorld, type HitRegion, isLive } from "@document/world/core";
import { type Point, pointInQuad } from "@document/world/geometry";
import { flatPlane, hitTestEntity, type PassThroughTest } from "@picture/render/hit";

const passThroughTests = new Set<PassThroughTest>();

export function registerPassThrough(test: PassThroughTest): () => void {
  passThroughTests.add(test);
  return () => passThroughTests.delete(test);
}

function contains(world: EditorWorld, { target }: HitRegion, point: Point): boolean {
  if (target.kind === "hud") return pointInQuad(point.x, point.y, target.quad);
  // The picture is a frame old, so the layer may be gone.
  return hitTestEntity(world, target.id, point) && isLive(world, target.id);
}

const bounds = new WeakMap<readonly HitRegion[], Float64Array>();

/** The middle, and how far it is from there to the ends. Halving isn't exact: rather a little too far. */
const spanOf = (min: number, max: number) => [(min + max) / 2, (max - min) / 2 + 1e-3];

/**
 * The spans of all regions in a row, across and down: each move of the pointer asks for every layer in view. Nearly all
 * are ruled out by one comparison, always with the same outcome, which processors foresee. A drawn frame begins a new
 * list of regions.
 */
function listBounds(world: EditorWorld): Float64Array {
  const regions = world.hitRegions;
  const known = bounds.get(regions);
  if (known?.length === 4 * regions.length) return known;
  const { minX, minY, maxX, maxY } = world.components.WorldBounds;
  const list = new Float64Array(4 * regions.length);
  regions.forEach(({ target, reachesOut }, index) => {
    const id = target.kind === "entity" && !reachesOut ? target.id : null;
    list.set(
      id === null
        ? [0, Infinity, 0, Infinity]
        : [...spanOf(minX[id], maxX[id]), ...spanOf(minY[id], maxY[id])],
      4 * index,
    );
  });
  bounds.set(regions, list);
  return list;
}

/** The region drawn last among those that contain the point (device pixels). */
export function findTopHitRegion(
  world: EditorWorld,
  event: { clientX: number; clientY: number },
): HitRegion | null {
  const point = { x: event.clientX, y: event.clientY };
  const { x, y } = point;
  // A tilted layer is seen outside its bounds.
  const list = flatPlane.isNeeded(world) ? null : listBounds(world);
  for (let index = world.hitRegions.length - 1; index >= 0; index -= 1) {
    if (list) {
      const at = 4 * index;
      if (Math.abs(x - list[at]) > list[at + 1] || Math.abs(y - list[at + 2]) > list[at + 3]) continue;
    }
    const region = world.hitRegions[index];
    if (!contains(world, region, point)) continue;
    let passes = false;
    for (const test of passThroughTests) passes ||= test(world, region, index, point);
    if (!passes) return region;
  }
  return null;
}

/** The entity in a region id such as "label:12", or null when the id has another form. */
export function parseHudRegionId(id: string, prefix: string): number | null {
  if (!id.startsWith(`${prefix}:`)) return null;
  const rest = id.slice(prefix.length + 1);
  const eid = rest.trim() === "" ? Number.NaN : Number(rest);
  return Number.isFinite(eid) ? eid : null;
}

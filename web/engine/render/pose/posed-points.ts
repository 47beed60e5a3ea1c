import { maxWarpTextureSize } from "@engine/render/warp";
import { readMatrix } from "@engine/transforms";
import { type EditorWorld, hasComponent, parentOf } from "@engine/world/core";
import {
  type Affine,
  type Bounds,
  multiplyAffine,
  type Point,
  transformedRectQuad,
  translationAffine,
} from "@engine/world/geometry";
import {
  computeEntityPose,
  type EntityPose,
  findPerspectiveEye,
  hasLayerPose,
  isPreserve3dContainer,
} from "./entity-pose";
import {
  IDENTITY_PROJECTION,
  invert3x3,
  type PerspectiveEye,
  type Projection,
  projectPointHomogeneous,
} from "./homography";
import { boundsOf } from "./seen-part";

/**
 * Where a point of the canvas lies on a layer that stands in space, and the other way round. Drawing notes which
 * layers do, so that documents without any pay nothing. Points are in canvas pixels.
 */

const MAX_ANCESTORS = 256;
/** Behind the horizon of a tilted plane, where nothing is. */
const NOWHERE: Point = { x: Number.MAX_SAFE_INTEGER, y: Number.MAX_SAFE_INTEGER };
const BEHIND = 1e-9;
const TOO_NEAR = 1e-3;
const ROOM = 64;

const posedEntities = new WeakMap<EditorWorld, Set<number>>();
const preserve3dContainers = new WeakMap<EditorWorld, Set<number>>();

function note(sets: WeakMap<EditorWorld, Set<number>>, world: EditorWorld, eid: number): void {
  const known = sets.get(world);
  if (known) known.add(eid);
  else sets.set(world, new Set([eid]));
}

export const registerPosedEntity = (world: EditorWorld, eid: number): void => note(posedEntities, world, eid);
export const registerPreserve3dContainer = (world: EditorWorld, eid: number): void =>
  note(preserve3dContainers, world, eid);

export const hasPosedEntities = (world: EditorWorld): boolean => Boolean(posedEntities.get(world)?.size);

const poseNow = (world: EditorWorld, eid: number): EntityPose | null =>
  computeEntityPose(world, eid, readMatrix(world.components.WorldTransform, eid));

const NONE: readonly EntityPose[] = [];

/** The poses of a layer and of all around it, the innermost first. */
function posesAround(world: EditorWorld, eid: number): readonly EntityPose[] {
  const posed = posedEntities.get(world);
  if (!posed?.size || maxWarpTextureSize() === 0) return NONE;
  const found: EntityPose[] = [];
  let at: number | null = eid;
  for (let level = 0; at !== null && level < MAX_ANCESTORS; level++) {
    if (posed.has(at)) {
      const pose = poseNow(world, at);
      if (pose) found.push(pose);
      else posed.delete(at);
    }
    at = parentOf(world, at);
  }
  return found;
}

/** Applied in this order they take a point from where it lies to where it is seen. */
export const collectPoseChain = (world: EditorWorld, eid: number): readonly Projection[] =>
  posesAround(world, eid).map(({ m }) => m);

/** Where a point that lies on the layer is seen; null behind the viewer. */
export function mapPointThroughPoseChain(world: EditorWorld, eid: number, point: Point): Point | null {
  let at = point;
  for (const m of collectPoseChain(world, eid)) {
    const { x, y, w } = projectPointHomogeneous(m, at);
    if (!(w > BEHIND)) return null;
    at = { x: x / w, y: y / w };
  }
  return at;
}

/** The point of a layer that is seen at a point of the canvas; one far from everything where none is. */
export function unprojectPointToEntity(world: EditorWorld, eid: number, point: Point): Point {
  const poses = posesAround(world, eid);
  let at = point;
  for (let index = poses.length - 1; index >= 0; index--) {
    const { m, front, backface } = poses[index];
    const back = front || backface ? invert3x3(m) : null;
    const { x, y, w } = back ? projectPointHomogeneous(back, at) : { ...at, w: 0 };
    if (!(w > BEHIND)) return NOWHERE;
    at = { x: x / w, y: y / w };
  }
  return at;
}

/** How far from the viewer a layer is at a point of its parent's plane; null where it isn't seen. */
function depthAtPoint(
  world: EditorWorld,
  eid: number,
  point: Point,
  eye: PerspectiveEye | null,
): number | null {
  const { m, space } = poseNow(world, eid) ?? IDENTITY_PROJECTION;
  const back = invert3x3(m);
  const flat = back && projectPointHomogeneous(back, point);
  if (!flat || !(flat.w > BEHIND)) return null;
  const at = projectPointHomogeneous(space, { x: flat.x / flat.w, y: flat.y / flat.w });
  // The third number is the depth here, no divisor.
  const depth = at.w;
  if (!eye || !Number.isFinite(eye.distance)) return -depth;
  return depth >= eye.distance ? null : Math.hypot(eye.x - at.x, eye.y - at.y, eye.distance - depth);
}

/** Whether a layer that `accept` finds at the point stands before this one, among layers sorted by their depth. */
export function hasNearerSiblingAtPoint(
  world: EditorWorld,
  eid: number,
  point: Point,
  accept: (eid: number) => boolean,
): boolean {
  const containers = preserve3dContainers.get(world);
  if (!containers?.size) return false;
  const { Cache, Computed, Hidden, WorldTransform } = world.components;
  let child = eid;
  for (let level = 0; level < MAX_ANCESTORS; level++) {
    const container = parentOf(world, child);
    if (container === null) return false;
    if (containers.has(container) && !isPreserve3dContainer(world, container)) containers.delete(container);
    if (containers.has(container)) {
      const at = unprojectPointToEntity(world, container, point);
      const eye = findPerspectiveEye(world, child, readMatrix(WorldTransform, child));
      const depth = depthAtPoint(world, child, at, eye);
      for (const sibling of depth === null ? [] : (Cache.children[container] ?? [])) {
        if (sibling === child || Computed.visibility[sibling] === 0) continue;
        if (hasComponent(world, sibling, Hidden)) continue;
        const other = depthAtPoint(world, sibling, at, eye);
        if (other !== null && other < depth! - 1e-6 && accept(sibling)) return true;
      }
    }
    child = container;
  }
  return false;
}

/** The corners of a layer's box as its own pose shows them, if `place` puts it there; null for one that lies flat. */
function posedCorners(
  world: EditorWorld,
  eid: number,
  place: Affine,
): ReturnType<typeof projectPointHomogeneous>[] | null {
  const { height, originX, originY, width } = world.components.Computed;
  const [across, down] = [width[eid] ?? 0, height[eid] ?? 0];
  if (!(across > 0 && down > 0) || !hasLayerPose(world, eid)) return null;
  const pose = computeEntityPose(world, eid, place);
  if (!pose) return null;
  const corner = multiplyAffine(place, translationAffine(originX[eid] ?? 0, originY[eid] ?? 0));
  return transformedRectQuad(corner, across, down).map((point) => projectPointHomogeneous(pose.m, point));
}

/** Where a layer's box is seen in its own pose; null without one, and when it reaches behind the viewer. */
export function projectedEntityBounds(world: EditorWorld, eid: number): Bounds | null {
  const corners = posedCorners(world, eid, readMatrix(world.components.WorldTransform, eid));
  if (!corners?.every(({ w }) => w > TOO_NEAR)) return null;
  return boundsOf(corners.map(({ x, y, w }) => ({ x: x / w, y: y / w })));
}

/**
 * Where the tilted layers in a container are seen, as far as they lie before the viewer. Their places are reckoned from
 * the container's: they may not have been brought up to date yet.
 */
function projectedDescendantBounds(world: EditorWorld, container: number): Bounds | null {
  const { Cache, ClipsContent, LocalTransform, WorldTransform } = world.components;
  const seen: Point[] = [];
  const collect = (parent: number, place: Affine, around: readonly Projection[]) => {
    if (hasComponent(world, parent, ClipsContent)) return;
    const own = hasLayerPose(world, parent) ? computeEntityPose(world, parent, place) : null;
    const poses = own ? [own.m, ...around] : around;
    for (const child of Cache.children[parent] ?? []) {
      const childPlace = multiplyAffine(place, readMatrix(LocalTransform, child));
      for (const corner of posedCorners(world, child, childPlace) ?? []) {
        let { x, y, w } = corner;
        for (const m of poses)
          if (w > TOO_NEAR) ({ x, y, w } = projectPointHomogeneous(m, { x: x / w, y: y / w }));
        if (w > TOO_NEAR) seen.push({ x: x / w, y: y / w });
      }
      collect(child, childPlace, poses);
    }
  };
  collect(container, readMatrix(WorldTransform, container), []);
  return seen.length > 0 ? boundsOf(seen) : null;
}

/** Whether a tilted layer, or one in it, reaches into a canvas, or nearly so. */
export function isProjectedOnScreen(world: EditorWorld, eid: number, width: number, height: number): boolean {
  const reaches = (bounds: Bounds | null) =>
    bounds !== null &&
    bounds.maxX >= -ROOM &&
    bounds.minX <= width + ROOM &&
    bounds.maxY >= -ROOM &&
    bounds.minY <= height + ROOM;
  return reaches(projectedEntityBounds(world, eid)) || reaches(projectedDescendantBounds(world, eid));
}

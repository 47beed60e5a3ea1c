import { readMatrix } from "@document/transforms";
import { type EditorWorld, hasComponent, parentOf, perWorld } from "@document/world/core";
import type { Point } from "@document/world/geometry";
import { maxWarpTextureSize } from "@picture/render/warp";
import { computeEntityPose, type EntityPose, findPerspectiveEye, isPreserve3dContainer } from "./entity-pose";
import {
  IDENTITY_PROJECTION,
  invert3x3,
  type PerspectiveEye,
  type Projection,
  projectPointHomogeneous,
} from "./homography";

/**
 * Where a point of the canvas lies on a layer that stands in space, and the other way round. Drawing notes which
 * layers do, so that documents without any pay nothing. Points are in canvas pixels.
 */

const MAX_ANCESTORS = 256;
/** Behind the horizon of a tilted plane, where nothing is. */
const NOWHERE: Point = { x: Number.MAX_SAFE_INTEGER, y: Number.MAX_SAFE_INTEGER };
const BEHIND = 1e-9;

const posedEntities = perWorld(() => new Set<number>());
const preserve3dContainers = perWorld(() => new Set<number>());

export const registerPosedEntity = (world: EditorWorld, eid: number): void =>
  void posedEntities(world).add(eid);
export const registerPreserve3dContainer = (world: EditorWorld, eid: number): void =>
  void preserve3dContainers(world).add(eid);

export const hasPosedEntities = (world: EditorWorld): boolean => Boolean(posedEntities(world).size);

const poseNow = (world: EditorWorld, eid: number): EntityPose | null =>
  computeEntityPose(world, eid, readMatrix(world.components.WorldTransform, eid));

const NONE: readonly EntityPose[] = [];

/** The poses of a layer and of all around it, the innermost first. */
function posesAround(world: EditorWorld, eid: number): readonly EntityPose[] {
  const posed = posedEntities(world);
  if (!posed.size || maxWarpTextureSize() === 0) return NONE;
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

/**
 * Tells where points that lie on a layer are seen, null for those behind the viewer; null for a layer that lies flat. Whoever
 * has several points asks for it once.
 */
export function makePoseChainMapper(
  world: EditorWorld,
  eid: number,
): ((point: Point) => Point | null) | null {
  const chain = collectPoseChain(world, eid);
  if (!chain.length) return null;
  return (point) => {
    let at = point;
    for (const m of chain) {
      const { x, y, w } = projectPointHomogeneous(m, at);
      if (!(w > BEHIND)) return null;
      at = { x: x / w, y: y / w };
    }
    return at;
  };
}

/** Where a single point is seen. */
export function mapPointThroughPoseChain(world: EditorWorld, eid: number, point: Point): Point | null {
  const toSeen = makePoseChainMapper(world, eid);
  return toSeen ? toSeen(point) : point;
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
  const containers = preserve3dContainers(world);
  if (!containers.size) return false;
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

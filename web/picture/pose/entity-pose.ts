import { readMatrix, transformOrigin } from "@document/transforms";
import { type EditorWorld, hasComponent, parentOf } from "@document/world/core";
import {
  type Affine,
  applyAffine,
  identityAffine,
  invertAffine,
  multiplyAffine,
  type Point,
} from "@document/world/geometry";
import {
  type EffectParams,
  evaluateShaderUniforms,
  findVisibleEffect,
  readStoredParams,
  shaderEffectDefinition,
} from "@picture/effects";
import { layerBox } from "@picture/render/extent";
import { getLayerTilt } from "@picture/render/motion";
import {
  computeLayerPoseHomography,
  type LayerPose,
  type PerspectiveEye,
  type PoseProjection,
} from "./homography";

/** What stands a layer into space: its own effect, an animation of this frame, and the eye of what it lies in. */

const MAX_ANCESTORS = 256;
/** At 100 % the eye is this many times the layer's size away. */
const NEAREST = 0.8;

const sine = (degrees: number) => Math.abs(Math.sin((degrees * Math.PI) / 180));

export const findTransform3dEffect = (world: EditorWorld, eid: number): number | null =>
  world.components.Cache.effects[eid]?.length
    ? findVisibleEffect(world, eid, ({ transform3d }) => transform3d === true)
    : null;

const findPerspectiveEffect = (world: EditorWorld, eid: number): number | null =>
  world.components.Cache.effects[eid]?.length
    ? findVisibleEffect(world, eid, ({ perspective3d }) => perspective3d === true)
    : null;

/** Whether anything may tilt the layer now. */
export const hasLayerPose = (world: EditorWorld, eid: number): boolean =>
  getLayerTilt(world, eid) !== null || findTransform3dEffect(world, eid) !== null;

function paramsNow(world: EditorWorld, layer: number, effect: number): EffectParams | null {
  const definition = shaderEffectDefinition(world, effect);
  return definition && readStoredParams(definition, evaluateShaderUniforms(world, layer, effect)).params;
}

const finiteOr = (value: unknown, fallback: number): number =>
  typeof value === "number" && Number.isFinite(value) ? value : fallback;

/** Whether effects of a layer stand it, or what it holds, into space. */
export const standsInSpace = (world: EditorWorld, eid: number): boolean =>
  (world.components.Cache.effects[eid] ?? []).some((effect) => {
    const definition = shaderEffectDefinition(world, effect);
    return definition?.transform3d === true || definition?.perspective3d === true;
  });

const keepsMiddle = (world: EditorWorld, eid: number): boolean =>
  hasComponent(world, eid, world.components.Group) && hasComponent(world, eid, world.components.Pivot);

/**
 * The middle of a layer's box. That of a group wanders with whatever moves in it, and all the others would slide: a group
 * has a point that stays.
 */
function middleOf(
  world: EditorWorld,
  eid: number,
  { x, y, width, height }: ReturnType<typeof layerBox>,
): Point {
  if (keepsMiddle(world, eid)) return transformOrigin(world, eid);
  return { x: x + width / 2, y: y + height / 2 };
}

/** From where the effect's parameters look at a layer's box; `distance` is 0 without perspective. */
function viewpoint(world: EditorWorld, eid: number, params: EffectParams, box: ReturnType<typeof layerBox>) {
  const { width, height } = box;
  const middle = middleOf(world, eid, box);
  const share = Math.min(100, Math.max(0, finiteOr(params.perspective, 0)));
  const reference = finiteOr(params.refSize, 0);
  const size = reference > 0 ? reference : Math.max(width, height);
  return {
    x: middle.x + (width * (finiteOr(params.originX, 50) - 50)) / 100,
    y: middle.y + (height * (finiteOr(params.originY, 50) - 50)) / 100,
    distance: share > 0 && size > 0 ? (NEAREST * size * 100) / share : 0,
  };
}

/** The pose that a "3D transform" gives its layer, and whether the layer's back is shown. */
export function computeShaderPose(
  world: EditorWorld,
  eid: number,
  effect: number,
): { pose: LayerPose; backface: boolean } | null {
  const params = paramsNow(world, eid, effect);
  if (!params) return null;
  const box = layerBox(world, eid);
  const { x: pivotX, y: pivotY, distance } = viewpoint(world, eid, params, box);
  const [rotateX, rotateY, rotateZ, depth] = ["rotateX", "rotateY", "rotateZ", "depth"].map((key) =>
    finiteOr(params[key], 0),
  );
  const pose = { rotateX, rotateY, rotateZ, depth, distance, pivotX, pivotY };
  if (distance > 0) {
    // No corner may come as near as the eye.
    const across = Math.max(Math.abs(box.x - pivotX), Math.abs(box.x + box.width - pivotX)) * sine(rotateY);
    const down = Math.max(Math.abs(box.y - pivotY), Math.abs(box.y + box.height - pivotY)) * sine(rotateX);
    // What flies out of a group must not push all of it away, as long as it can be helped.
    const room = keepsMiddle(world, eid) ? 1.05 : 1.3;
    pose.distance = Math.max(distance, (across + down) * room + Math.max(0, depth) + 1);
  }
  return { pose, backface: params.backface !== false };
}

/**
 * The eye that the nearest container with a "Perspective" gives all layers in it, in the space into which `affine`
 * takes the layer's own: a pass may draw the layer elsewhere than on the canvas.
 */
export function findPerspectiveEye(world: EditorWorld, eid: number, affine: Affine): PerspectiveEye | null {
  const { LocalTransform } = world.components;
  let space = affine;
  const seenFrom = ({ x, y, distance }: PerspectiveEye): PerspectiveEye => {
    const scale = Math.sqrt(Math.abs(space.a * space.d - space.b * space.c)) || 1;
    return { ...applyAffine(space, x, y), distance: distance * scale };
  };
  let child = eid;
  for (let level = 0; level < MAX_ANCESTORS; level++) {
    const container = parentOf(world, child);
    if (container === null) return world.velkEye ? seenFrom(world.velkEye) : null;
    const local = readMatrix(LocalTransform, child);
    if (!(Math.abs(local.a * local.d - local.b * local.c) > 0)) return null;
    space = multiplyAffine(space, invertAffine(local));
    const effect = findPerspectiveEffect(world, container);
    const params = effect === null ? null : paramsNow(world, container, effect);
    if (params) {
      const { x, y, distance } = viewpoint(world, container, params, layerBox(world, container));
      return seenFrom({ x, y, distance: distance > 0 ? distance : Number.POSITIVE_INFINITY });
    }
    child = container;
  }
  return null;
}

/** The shared eye in the layer's own units. */
export const perspectiveEyeInLocalSpace = (world: EditorWorld, eid: number): PerspectiveEye | null =>
  findPerspectiveEye(world, eid, identityAffine());

/** Whether the layers in a container hide each other by their depth, not by their order. */
export function isPreserve3dContainer(world: EditorWorld, container: number): boolean {
  const effect = findPerspectiveEffect(world, container);
  if (effect === null || paramsNow(world, container, effect)?.preserve3d !== true) return false;
  const { Appearance, Cache } = world.components;
  return (Cache.children[container] ?? []).every((child) => !Appearance.blendMode[child]);
}

export interface EntityPose extends PoseProjection {
  backface: boolean;
}

/** How a layer that `affine` places is seen in its pose; null when it is seen flat. */
export function computeEntityPose(world: EditorWorld, eid: number, affine: Affine): EntityPose | null {
  const effect = findTransform3dEffect(world, eid);
  const shader = effect === null ? null : computeShaderPose(world, eid, effect);
  const tilt = getLayerTilt(world, eid);
  if (!shader && !tilt) return null;
  const box = layerBox(world, eid);
  const { width, height } = box;
  const middle = middleOf(world, eid, box);
  const pose: LayerPose = shader?.pose ?? {
    rotateX: 0,
    rotateY: 0,
    rotateZ: 0,
    depth: 0,
    distance: 0,
    pivotX: middle.x,
    pivotY: middle.y,
  };
  if (tilt) {
    pose.rotateX += tilt.rotateX;
    pose.rotateY += tilt.rotateY;
    if (!(pose.distance > 0) && tilt.perspective > 0) {
      const reach = Math.max((width / 2) * sine(pose.rotateY), (height / 2) * sine(pose.rotateX));
      const wanted = (Math.max(1, Math.min(width, height)) * 400) / Math.min(100, tilt.perspective);
      pose.distance = Math.max(wanted, reach * 1.6 + 1);
    }
  }
  const projection = computeLayerPoseHomography(affine, pose, findPerspectiveEye(world, eid, affine));
  return projection && { ...projection, backface: shader?.backface ?? true };
}

import { valueAtRest } from "@document/world/animation";
import { type EditorWorld, hasComponent, parentOf } from "@document/world/core";
import {
  type Affine,
  type AffineParts,
  type Bounds,
  decomposeAffine,
  identityAffine,
  multiplyAffine,
  type Point,
  rotationAffine,
  scaleAffine,
  skewAffine,
  transformedRectBounds,
  translationAffine,
} from "@document/world/geometry";
import { adjustmentHere, adjustmentOf } from "./adjustment";
import { fillsParent, sizesGroup } from "./container";
import { originFromPosition, transformOrigin } from "./local";

/**
 * Where layers rest at the playhead. An entrance or exit adds something to that for a while, and `LocalTransform` holds
 * what comes of it: that is for drawing and pressing. Whatever stores a place takes it from here, or the layer would keep
 * for the whole film what it went through in a moment.
 */

function scaleNow(world: EditorWorld, eid: number, frame?: number): Point {
  const { Flip } = world.components;
  const flips = hasComponent(world, eid, Flip);
  const along = (axis: "x" | "y") =>
    valueAtRest(world, eid, `scale.${axis}`, frame) * (flips ? (Flip[axis][eid] ?? 1) : 1);
  return { x: along("x"), y: along("y") };
}

function turnedAndScaled(world: EditorWorld, eid: number, { x, y }: Point, frame?: number): Affine {
  return [
    rotationAffine(valueAtRest(world, eid, "rotation", frame)),
    skewAffine(valueAtRest(world, eid, "skew.x", frame), valueAtRest(world, eid, "skew.y", frame)),
    scaleAffine(x, y),
  ].reduce(multiplyAffine);
}

/** How a layer is turned, skewed and scaled at the playhead. One scaled to nothing counts as it is before or after. */
export function linearNow(world: EditorWorld, eid: number): Affine {
  const { x, y } = scaleNow(world, eid);
  return turnedAndScaled(world, eid, { x: x || 1, y: y || 1 });
}

/**
 * What a layer's rotation, skew and scale must be for a matrix. By itself a mirrored layer would look turned: the
 * layer keeps its own mirroring, by its flip or a negative scale, and the parts are those of the rest.
 */
export function layerParts(world: EditorWorld, eid: number, matrix: Affine): AffineParts {
  const { x, y } = scaleNow(world, eid);
  return decomposeAffine(multiplyAffine(matrix, scaleAffine(x < 0 ? -1 : 1, y < 0 ? -1 : 1)));
}

/**
 * Where a layer rests in the space of its parent, at the playhead or at another frame of the layer's own. That is by itself:
 * adjustment layers add to it.
 */
export function matrixAtRest(world: EditorWorld, eid: number, frame?: number): Affine {
  const linear = turnedAndScaled(world, eid, scaleNow(world, eid, frame), frame);
  const { a, b, c, d } = linear;
  const origin = transformOrigin(world, eid);
  const placed = originFromPosition(world, eid, origin);
  const along = (axis: "x" | "y") =>
    valueAtRest(world, eid, `position.${axis}`, frame) +
    valueAtRest(world, eid, `offset.${axis}`, frame) +
    placed[axis];
  return {
    ...linear,
    e: along("x") - a * origin.x - c * origin.y,
    f: along("y") - b * origin.x - d * origin.y,
  };
}

/** The `Position` with which a layer's anchor rests at a point of its parent's space. */
export function positionForAnchor(
  world: EditorWorld,
  eid: number,
  at: Point,
  anchor: Point = transformOrigin(world, eid),
): Point {
  const inside = originFromPosition(world, eid, anchor);
  return {
    x: at.x - inside.x - valueAtRest(world, eid, "offset.x"),
    y: at.y - inside.y - valueAtRest(world, eid, "offset.y"),
  };
}

/** From the space of a layer at rest, or of the canvas, to the canvas without the camera. */
export function placeAtRest(world: EditorWorld, eid: number | null): Affine {
  let placement = identityAffine();
  for (let at = eid; at !== null; at = parentOf(world, at)) {
    placement = multiplyAffine(matrixAtRest(world, at), placement);
    const adjustment = adjustmentOf(world, at);
    if (adjustment) placement = multiplyAffine(adjustment, placement);
  }
  return placement;
}

const boundsThrough = (matrix: Affine, { minX, minY, maxX, maxY }: Bounds): Bounds =>
  transformedRectBounds(multiplyAffine(matrix, translationAffine(minX, minY)), maxX - minX, maxY - minY);

const boundsAround = (boxes: readonly Bounds[]): Bounds =>
  boxes.reduce((a, b) => ({
    minX: Math.min(a.minX, b.minX),
    minY: Math.min(a.minY, b.minY),
    maxX: Math.max(a.maxX, b.maxX),
    maxY: Math.max(a.maxY, b.maxY),
  }));

/** The layers around which a group lies; none for other layers. */
function membersAround(world: EditorWorld, eid: number): number[] {
  const { Cache, Group } = world.components;
  const isAround = hasComponent(world, eid, Group) && !fillsParent(world, eid);
  const held = isAround ? [...(Cache.children[eid] ?? []), ...(Cache.masks[eid] ?? [])] : [];
  return held.filter((child) => sizesGroup(world, child));
}

/**
 * The box of a layer in its own space while nothing comes or goes. That of a group lies around what it holds, and so grows
 * and moves on the canvas with what comes into it.
 */
export function boxAtRest(world: EditorWorld, eid: number): Bounds {
  const { Computed } = world.components;
  const members = membersAround(world, eid);
  if (!members.length) {
    const [minX = 0, minY = 0] = [Computed.originX[eid], Computed.originY[eid]];
    return {
      minX,
      minY,
      maxX: minX + (Computed.width[eid] ?? 0),
      maxY: minY + (Computed.height[eid] ?? 0),
    };
  }
  return boundsAround(
    members.map((member) => boundsThrough(matrixAtRest(world, member), boxAtRest(world, member))),
  );
}

/** The same around all places to which keyframes take what a group holds. It stays as large while time passes. */
export function boxAtAllTimes(world: EditorWorld, eid: number): Bounds {
  const { Cache, Keyframe } = world.components;
  const members = membersAround(world, eid);
  if (!members.length) return boxAtRest(world, eid);
  const boxes = members.flatMap((member) => {
    const own = boxAtAllTimes(world, member);
    const keyframes = (Cache.keyframeTracks[member] ?? []).flatMap((track) => Cache.keyframes[track] ?? []);
    const moments = new Set(keyframes.map((keyframe) => Keyframe.time[keyframe]));
    return (moments.size ? [...moments] : [undefined]).map((moment) =>
      boundsThrough(matrixAtRest(world, member, moment), own),
    );
  });
  return boundsAround(boxes);
}

/** The box of a layer with the words that reach beyond it at this moment. */
export function withReach(world: EditorWorld, eid: number, box: Bounds): Bounds {
  const reach = world.components.TextCache.reach[eid];
  return reach ? { ...box, minX: box.minX + reach.left, maxX: box.minX + reach.right } : box;
}

/** The box around a layer on the canvas, without the camera, while nothing comes or goes. */
export const boundsAtRest = (world: EditorWorld, eid: number): Bounds =>
  boundsThrough(placeAtRest(world, eid), withReach(world, eid, boxAtRest(world, eid)));

/**
 * From the space in which a layer's own place counts to the canvas, all at rest: with what adjustment layers do to it
 * where it lies now.
 */
export function surroundingsAtRest(world: EditorWorld, eid: number): Affine {
  const around = placeAtRest(world, parentOf(world, eid));
  return multiplyAffine(
    around,
    adjustmentHere(world, eid, { inParent: matrixAtRest, onCanvas: placeAtRest }),
  );
}

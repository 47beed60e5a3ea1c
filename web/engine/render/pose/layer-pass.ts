/*
 * Paints a tilted layer flat into a separate canvas and passes that picture on, with its
 * projection matrix, to be shown in perspective. The pass measures what is drawn with the layer,
 * keeps the part that is seen on the target, chooses a picture size and draws into it. The result
 * goes to the open depth group, to the batch or straight onto the target. The set of layers in
 * progress ties this together: it keeps a layer from entering its own pass twice, and its size is
 * the nesting level by which canvases and depth groups are told apart.
 */
import { isSpecialEffect, shaderEffectDefinition } from "@engine/effects";
import { drawElsewhere } from "@engine/effects/pass/draw-elsewhere";
import { layerBoxBounds } from "@engine/effects/pass/layer-box";
import { createScratches } from "@engine/effects/pass/scratch";
import type { DrawEntity } from "@engine/render/draw";
import { adjustments, BLEND_OPERATIONS, blendModeOf, paintedReach } from "@engine/render/paint";
import { maxWarpTextureSize } from "@engine/render/warp";
import { textInkBox, textLinesOf } from "@engine/text";
import { readMatrix } from "@engine/transforms";
import { type EditorWorld, GeometryKind, hasComponent, parentOf } from "@engine/world/core";
import {
  type Affine,
  type Bounds,
  invertAffine,
  multiplyAffine,
  transformedRectBounds,
  transformedRectQuad,
  translationAffine,
} from "@engine/world/geometry";
import {
  addToBatch,
  projectPicture,
  showPictures,
  type TargetContext,
  takeBatchCanvas,
  wholePicture,
} from "./batch";
import { addToDepthGroup, nextGroupItem, openDepthGroup } from "./depth-group";
import { computeEntityPose, hasLayerPose } from "./entity-pose";
import { IDENTITY_PROJECTION, projectPoint, projectPointHomogeneous } from "./homography";
import { registerPosedEntity } from "./posed-points";
import { boundsOf, type SeenPart, seenPartOf } from "./seen-part";

/** Room around a layer for its soft edge, in its own units. */
const PADDING = 2;
const MAX_PIXELS = 8_294_400;
const MAX_ENLARGED = 2;
/** A picture may be seen this much larger than it is drawn before it looks soft. */
const UNSEEN = 1.25;
/** Pictures take canvases of whole steps, so that a turning layer doesn't need a new one in every frame. */
const SIZE_STEP = 128;

const inPass = new Set<number>();
/**
 * Separate pools, since the slots are counted differently: layers by nesting level, members by
 * their number in the depth group. In one pool, a nested layer could paint over a member's picture
 * that still waits to be shown.
 */
const scratchOf = { layer: createScratches(), member: createScratches() };

/** How many tilted layers are being drawn, one within the other. */
export const passLevel = (): number => inPass.size;

/** A layer of a container that sorts by depth is drawn with the others, also when it lies flat itself. */
function isGroupMember(world: EditorWorld, eid: number): boolean {
  // Context, nesting level and direct parent must all match. While a member's own picture is
  // painted the level is one higher, so what it holds doesn't join the group outside.
  const group = openDepthGroup();
  return (
    group !== undefined &&
    group.ctx === world.ctx &&
    group.level === inPass.size &&
    group.container === parentOf(world, eid)
  );
}

/**
 * The first test makes a layer count as flat while its own picture is painted; without it the
 * drawing would come back here without end.
 */
export const isDrawnInSpace = (world: EditorWorld, eid: number): boolean =>
  !inPass.has(eid) && (hasLayerPose(world, eid) || isGroupMember(world, eid));

const isTopLevelFrame = (world: EditorWorld, eid: number) =>
  parentOf(world, eid) === null && hasComponent(world, eid, world.components.Scene);

/**
 * Widens the first bounds in place. The second are read into locals beforehand, so the same object
 * may be passed for both, as is done to grow a box on all sides.
 */
function extend(bounds: Bounds, { minX, minY, maxX, maxY }: Bounds, by = 0): void {
  bounds.minX = Math.min(bounds.minX, minX - by);
  bounds.minY = Math.min(bounds.minY, minY - by);
  bounds.maxX = Math.max(bounds.maxX, maxX + by);
  bounds.maxY = Math.max(bounds.maxY, maxY + by);
}

/** All that is drawn with a layer that `place` puts on the flat canvas; null for one without extent. */
function drawnBounds(world: EditorWorld, layer: number, place: Affine): Bounds | null {
  const { Cache, Caption, ClipsContent, Computed, Geometry, Hidden, WorldTransform } = world.components;
  if (!(Computed.width[layer] > 0 && Computed.height[layer] > 0)) return null;
  const spreads = (effect: number) => !isSpecialEffect(shaderEffectDefinition(world, effect));
  const reachOf = (eid: number) => paintedReach(world, eid, spreads);
  const bounds = layerBoxBounds(world, layer, place);
  // Tilted children may widen the bounds only up to this limit, twice the longer side beyond the
  // box. A box of 300 by 100 gives 600 on each side, so 1500 by 1300 at most.
  const side = 2 * Math.max(bounds.maxX - bounds.minX, bounds.maxY - bounds.minY);
  const limit = { ...bounds };
  extend(limit, bounds, side);
  extend(bounds, bounds, reachOf(layer) + PADDING * (Math.hypot(place.a, place.b) || 1));
  const lines =
    Geometry[layer] === GeometryKind.TEXT && !hasComponent(world, layer, Caption)
      ? textLinesOf(world, layer)
      : null;
  if (lines?.some((line) => line.length > 0)) {
    const { x, y, w, h } = textInkBox(world, layer, lines);
    extend(bounds, transformedRectBounds(multiplyAffine(place, translationAffine(x, y)), w, h));
  }

  const own = readMatrix(WorldTransform, layer);
  // A layer squashed to no area has no inverse, so its children can't be placed and its own bounds
  // must do. The negated test catches NaN too.
  if (!(Math.abs(own.a * own.d - own.b * own.c) > 0)) return bounds;
  // Children are measured by their world matrices; this undoes the layer's own and applies `place`
  // instead.
  const fromCanvas = multiplyAffine(place, invertAffine(own));
  const addChildren = (eid: number) => {
    // What is clipped can't reach past the box, which is already counted. This holds for the layer
    // itself as well, as the walk starts with it.
    if (hasComponent(world, eid, ClipsContent)) return;
    for (const child of Cache.children[eid] ?? []) {
      if (Computed.visibility[child] === 0 || hasComponent(world, child, Hidden)) continue;
      const matrix = readMatrix(WorldTransform, child);
      const pose = hasLayerPose(world, child) ? computeEntityPose(world, child, matrix) : null;
      if (pose) {
        const corner = translationAffine(Computed.originX[child] ?? 0, Computed.originY[child] ?? 0);
        // Corners at or behind the eye are dropped before the division by w, which would throw
        // them far off or mirror them. If none is left, the child adds nothing, but its children
        // are still visited.
        const seen = transformedRectQuad(
          multiplyAffine(matrix, corner),
          Computed.width[child] ?? 0,
          Computed.height[child] ?? 0,
        )
          .filter((point) => projectPointHomogeneous(pose.m, point).w > 1e-3)
          .map((point) => projectPoint(pose.m, point));
        if (seen.length > 0) {
          const { minX, minY, maxX, maxY } = boundsOf(seen);
          const moved = multiplyAffine(fromCanvas, translationAffine(minX, minY));
          const found = transformedRectBounds(moved, maxX - minX, maxY - minY);
          // A corner close to the eye is seen at the end of the world.
          extend(bounds, {
            minX: Math.max(limit.minX, found.minX),
            minY: Math.max(limit.minY, found.minY),
            maxX: Math.min(limit.maxX, found.maxX),
            maxY: Math.min(limit.maxY, found.maxY),
          });
        }
      } else extend(bounds, layerBoxBounds(world, child, multiplyAffine(fromCanvas, matrix)), reachOf(child));
      addChildren(child);
    }
  };
  addChildren(layer);
  return bounds;
}

/** The flat picture's size, and how the canvas is laid onto it. */
function pictureOf({ flat, enlarged }: SeenPart) {
  const [minX, minY] = [Math.floor(flat.minX), Math.floor(flat.minY)];
  const [across, down] = [Math.ceil(flat.maxX) - minX, Math.ceil(flat.maxY) - minY];
  const limit = maxWarpTextureSize();
  // Seen 2 times enlarged, a layer is drawn at 2 / 1.25 = 1.6; at 1.2 it stays at 1, at 3 it stops
  // at 2. The other limits may go below 1: 7680 by 4320 has four times the allowed pixels, so each
  // side is halved.
  const scale = Math.min(
    Math.max(1, Math.min(MAX_ENLARGED, enlarged / UNSEEN)),
    limit / across,
    limit / down,
    Math.sqrt(MAX_PIXELS / (across * down)),
  );
  const w = Math.max(1, Math.round(across * scale));
  const h = Math.max(1, Math.round(down * scale));
  // Taken from the rounded sizes, not from `scale`, so that the region fills the picture to its
  // edges: 101 across at 1.6 becomes 162 pixels, a factor of about 1.604.
  const [byX, byY] = [w / across, h / down];
  return {
    w,
    h,
    flat: { minX, minY, maxX: minX + across, maxY: minY + down },
    place: { a: byX, b: 0, c: 0, d: byY, e: -minX * byX, f: -minY * byY },
  };
}

const inSteps = (size: number) => Math.ceil(size / SIZE_STEP) * SIZE_STEP;

const isPlain = (ctx: TargetContext) =>
  (!ctx.filter || ctx.filter === "none") && ctx.globalCompositeOperation === "source-over";

/** Draws a layer as it is seen in space. False when it is to be drawn as usual. */
export function renderLayer3dPass(world: EditorWorld, eid: number, draw: DrawEntity): boolean {
  const target: TargetContext | null = world.ctx;
  if (!target || inPass.has(eid)) return false;
  const { width, height } = target.canvas;
  const isOnScreen = world.mode === "realtime" && target.canvas === world.canvas;
  if (width < 1 || height < 1 || (isTopLevelFrame(world, eid) && !isOnScreen)) return false;
  const isMember = isGroupMember(world, eid);
  const space = target.getTransform();
  const place = multiplyAffine(space, readMatrix(world.components.LocalTransform, eid));
  const pose = computeEntityPose(world, eid, place);
  if (!pose && !isMember) return false;
  // Turned away with no back to show: nothing is painted, and true keeps the usual drawing from
  // showing it flat. It is still noted, so that points are not matched to it as if it lay flat.
  if (pose && !pose.front && !pose.backface) {
    registerPosedEntity(world, eid);
    return true;
  }
  if (maxWarpTextureSize() === 0) return false;
  if (pose) registerPosedEntity(world, eid);
  const { m, space: toSpace, eye3d } = pose ?? IDENTITY_PROJECTION;
  const bounds = drawnBounds(world, eid, place);
  if (!bounds) return false;
  const part = seenPartOf(m, bounds, width, height);
  if (!part) return true;
  const { seen } = part;
  if (seen.maxX - seen.minX < 1 || seen.maxY - seen.minY < 1) return true;

  const { w, h, flat, place: onPicture } = pictureOf(part);
  const opacity = (world.components.Computed.opacity[eid] ?? 1) * adjustments.opacityOf(world, eid);
  const alpha = opacity * target.globalAlpha;
  const blendMode = blendModeOf(world, eid);
  // A batched picture carries its alpha but no filter or blend mode, so a layer that needs either
  // is shown at once. Nested layers belong in the picture around them, not on the screen.
  const isBatched = !isMember && inPass.size === 0 && isOnScreen && !blendMode && isPlain(target);
  const [across, down] = [inSteps(w), inSteps(h)];
  const picture = isBatched
    ? takeBatchCanvas(target, across, down)
    : isMember
      ? scratchOf.member(nextGroupItem(), across, down)
      : scratchOf.layer(inPass.size, across, down);
  if (!picture) return false;

  inPass.add(eid);
  try {
    drawElsewhere(world, eid, draw, picture, onPicture, space);
  } catch (error) {
    // A film must not lose a layer in silence.
    if (world.mode !== "realtime") throw error;
    // In realtime the layer is missing from this frame, but the rest is still drawn.
    console.error("[velk-3d] pass failed", error);
    return true;
  } finally {
    // Must also run after a failure, or the layer would count as in progress for good and never be
    // tilted again.
    inPass.delete(eid);
  }

  // The canvas is rounded up to whole steps, so `w` and `h` tell which part of it is used. The
  // matrix expects canvas pixels and is adapted to the picture's own corner and scale.
  const drawn = { canvas: picture.canvas, w, h, m: projectPicture(m, onPicture), alpha, flat, seen };
  if (isMember) {
    addToDepthGroup({ ...drawn, space: projectPicture(toSpace, onPicture), eye: pose && eye3d });
    return true;
  }
  if (isBatched) {
    addToBatch(drawn);
    return true;
  }
  showPictures(
    target,
    [drawn],
    [wholePicture(drawn, 0)],
    blendMode ? BLEND_OPERATIONS[blendMode] : undefined,
  );
  return true;
}

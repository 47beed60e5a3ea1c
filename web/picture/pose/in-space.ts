/*
 * Hooks the posing of layers into the renderer, the text painter, the camera and the hit test. The
 * draw hooks share passLevel, the number of tilted layers being drawn one within the other, to
 * tell which depth group and which batch are meant. The projections given to text and camera come
 * from the same pose code as the drawing.
 */
import type { SpaceProjection } from "@document/camera";
import { identityAffine } from "@document/world/geometry";
import { type DrawHooks, type DrawPass, hasUnseenBox } from "@picture/render/draw";
import { hitTestEntity, isSeen, type PassThroughTest } from "@picture/render/hit";
import { drawWarpedLayer, maxWarpTextureSize } from "@picture/render/warp";
import type { TextWarpRenderer } from "@picture/text";
import { flushCompositeBatch } from "./batch";
import { beginDepthSortedGroup } from "./depth-group";
import { computeLayerPoseHomography } from "./homography";
import { isDrawnInSpace, passLevel, renderLayer3dPass } from "./layer-pass";
import { hasNearerSiblingAtPoint, makePoseChainMapper, mapPointThroughPoseChain } from "./posed-points";

/** Layers that stand in space are drawn, picked and dragged as they are seen. */

export const layer3dPass: DrawPass = {
  appliesTo: isDrawnInSpace,
  draw: renderLayer3dPass,
  // Asked anew each time, since the size can be 0 for a while after the graphics card is reset.
  isAble: () => maxWarpTextureSize() > 0,
};

/**
 * A layer joins the group only at the level given here, so what is drawn inside a tilted member
 * isn't taken for a member.
 */
export const beginDepthGroup: DrawHooks["beginDepthSortedGroup"] = (world, eid) =>
  beginDepthSortedGroup(world, eid, passLevel());

export const flushTiltedLayers: DrawHooks["flushCompositeBatch"] = (ctx) => {
  // What a tilted layer holds is drawn into the batch's own picture.
  if (ctx || passLevel() === 0) flushCompositeBatch(ctx);
};

export const textWarpRenderer: TextWarpRenderer = {
  drawWarpedLayer,
  // Starts from the identity, so the matrix holds in the coordinates of the pivot and not on the
  // canvas. Null means that there is no projection.
  tiltProjection({ x, y, distance, eye, z, depth }, pivotX, pivotY) {
    const pose = { rotateX: x, rotateY: y, rotateZ: 0, depth, distance, pivotX, pivotY, pivotZ: z };
    return computeLayerPoseHomography(identityAffine(), pose, eye ?? null)?.m ?? null;
  },
};

export const poseProjection: SpaceProjection = {
  makePoseChainMapper,
  project: mapPointThroughPoseChain,
};

/** A press goes to the layer that stands nearest, whatever their order. */
export const passesToNearer: PassThroughTest = (world, { target }, _index, point) =>
  target.kind === "entity" &&
  hasNearerSiblingAtPoint(
    world,
    target.id,
    point,
    (sibling) =>
      !hasUnseenBox(world, sibling) && isSeen(world, sibling) && hitTestEntity(world, sibling, point),
  );

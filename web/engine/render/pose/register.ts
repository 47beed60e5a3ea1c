// Layers that stand in space: loading this lets them be drawn, picked and dragged as they are seen.
import { provide } from "@engine/basics";
import { spaceProjection } from "@engine/canvas/camera";
import { gestureServices } from "@engine/canvas/gestures";
import { registerPassThrough } from "@engine/canvas/input";
import { drawHooks, drawPasses } from "@engine/render/draw";
import { displacements } from "@engine/render/extent";
import { flatPlane, hitTestEntity } from "@engine/render/hit";
import { drawWarpedLayer, maxWarpTextureSize } from "@engine/render/warp";
import { textSurroundings, textWarp } from "@engine/text";
import { identityAffine } from "@engine/world/geometry";
import { flushCompositeBatch } from "./batch";
import { beginDepthSortedGroup, endDepthSortedGroup } from "./depth-group";
import { mapPointThroughTargetPose, setDragTargetPose } from "./drag-pose";
import { perspectiveEyeInLocalSpace } from "./entity-pose";
import { computeLayerPoseHomography } from "./homography";
import { isDrawnInSpace, passLevel, renderLayer3dPass, seenBounds } from "./layer-pass";
import {
  collectPoseChain,
  hasNearerSiblingAtPoint,
  hasPosedEntities,
  mapPointThroughPoseChain,
  unprojectPointToEntity,
} from "./posed-points";

provide(drawPasses, {
  layer3d: {
    appliesTo: isDrawnInSpace,
    draw: renderLayer3dPass,
    // Asked on each call, not once at loading. At zero `renderLayer3dPass` also declines tilted
    // layers that have something to show.
    isAble: () => maxWarpTextureSize() > 0,
  },
});
provide(drawHooks, {
  // The level noted here is what `isGroupMember` later compares with the current one.
  beginDepthSortedGroup: (world, eid) => beginDepthSortedGroup(world, eid, passLevel()),
  endDepthSortedGroup,
  // Without a context, a flush is ignored while any tilted layer is being drawn; one that names
  // its context goes through at every level.
  flushCompositeBatch(ctx) {
    // What a tilted layer holds is drawn into the batch's own picture.
    if (ctx || passLevel() === 0) flushCompositeBatch(ctx);
  },
});
provide(textWarp, {
  renderer: {
    drawWarpedLayer,
    // The identity stands in for a layer's place, so the matrix works in the text's own units.
    // Note that `z` moves the pivot, while `depth` is passed on under its own name.
    tiltProjection({ x, y, distance, eye, z, depth }, pivotX, pivotY) {
      const pose = { rotateX: x, rotateY: y, rotateZ: 0, depth, distance, pivotX, pivotY, pivotZ: z };
      return computeLayerPoseHomography(identityAffine(), pose, eye ?? null)?.m ?? null;
    },
  },
});
provide(textSurroundings, { eyeOf: perspectiveEyeInLocalSpace });

provide(displacements, { tilted: seenBounds });
provide(flatPlane, { unproject: unprojectPointToEntity, isNeeded: hasPosedEntities });
provide(spaceProjection, {
  projection: {
    // Asks about this layer and those around it, where `hasPosedEntities` asks about the whole
    // world.
    isTilted: (world, eid) => collectPoseChain(world, eid).length > 0,
    project: mapPointThroughPoseChain,
  },
});
provide(gestureServices, { setDragTargetPose, mapPointThroughTargetPose });
// Among layers sorted by depth, the one found first need not be the nearest. If a sibling stands
// before it at this point, the input passes through. The sibling is tested with the original
// canvas point, not with the one on the container's plane that serves to compare depths.
registerPassThrough(
  (world, { target }, _index, point) =>
    target.kind === "entity" &&
    hasNearerSiblingAtPoint(world, target.id, point, (sibling) => hitTestEntity(world, sibling, point)),
);

import { readMatrix } from "@document/transforms";
import { type EditorWorld, hasComponent, parentOf } from "@document/world/core";
import { type Affine, type Bounds, multiplyAffine } from "@document/world/geometry";
import { createScratches } from "@ground/page/scratch";
import { drawElsewhere } from "@picture/effects/pass/draw-elsewhere";
import { mostPixelsOf } from "@picture/effects/webgl/sizes";
import {
  adjustments,
  BLEND_OPERATIONS,
  backdropBlurOf,
  blendModeOf,
  type DrawBehind,
  drawWithBehind,
} from "@picture/paint";
import type { DrawEntity } from "@picture/render/draw";
import { drawnBounds } from "@picture/render/extent";
import { isWarpLost, maxWarpTextureSize, warpCanvasToTarget } from "@picture/render/warp";
import {
  addToBatch,
  flushCompositeBatch,
  projectPicture,
  showPictures,
  type TargetContext,
  takeBatchCanvas,
  wholePicture,
} from "./batch";
import { addToDepthGroup, openDepthGroup, takeGroupItem } from "./depth-group";
import { computeEntityPose, hasLayerPose } from "./entity-pose";
import { IDENTITY_PROJECTION, invert3x3, type Projection, projectPointHomogeneous } from "./homography";
import { registerPosedEntity } from "./posed-points";
import { type SeenPart, seenPartOf, shownBounds } from "./seen-part";

const MAX_ENLARGED = 2;
/** A picture may be seen this much larger than it is drawn before it looks soft. */
const UNSEEN = 1.25;
/** Pictures take canvases of whole steps, so that a turning layer doesn't need a new one in every frame. */
const SIZE_STEP = 128;

const inPass = new Set<number>();
const scratchOf = { layer: createScratches(), member: createScratches(), behind: createScratches() };

/** How many tilted layers are being drawn, one within the other. */
export const passLevel = (): number => inPass.size;

/** A layer of a container that sorts by depth is drawn with the others, also when it lies flat itself. */
function isGroupMember(world: EditorWorld, eid: number): boolean {
  const group = openDepthGroup();
  return (
    group !== undefined &&
    group.ctx === world.ctx &&
    group.level === inPass.size &&
    group.container === parentOf(world, eid)
  );
}

export const isDrawnInSpace = (world: EditorWorld, eid: number): boolean =>
  !inPass.has(eid) && (hasLayerPose(world, eid) || isGroupMember(world, eid));

const isTopLevelFrame = (world: EditorWorld, eid: number) =>
  parentOf(world, eid) === null && hasComponent(world, eid, world.components.Scene);

/** Where a part of the flat canvas is seen when it belongs to a tilted layer. */
export function projectedEntityBounds(
  world: EditorWorld,
  eid: number,
  place: Affine,
  part: Bounds,
): Bounds | null {
  const pose = hasLayerPose(world, eid) ? computeEntityPose(world, eid, place) : null;
  return pose && shownBounds(pose.m, part);
}

/** The flat picture's size, and how the canvas is laid onto it. */
function pictureOf({ flat, enlarged }: SeenPart, maxPixels: number) {
  const [minX, minY] = [Math.floor(flat.minX), Math.floor(flat.minY)];
  const [across, down] = [Math.ceil(flat.maxX) - minX, Math.ceil(flat.maxY) - minY];
  const limit = maxWarpTextureSize();
  const scale = Math.min(
    Math.max(1, Math.min(MAX_ENLARGED, enlarged / UNSEEN)),
    limit / across,
    limit / down,
    Math.sqrt(maxPixels / (across * down)),
  );
  const w = Math.max(1, Math.round(across * scale));
  const h = Math.max(1, Math.round(down * scale));
  const [byX, byY] = [w / across, h / down];
  return {
    w,
    h,
    flat: { minX, minY, maxX: minX + across, maxY: minY + down },
    place: { a: byX, b: 0, c: 0, d: byY, e: -minX * byX, f: -minY * byY },
  };
}

const inSteps = (size: number) => Math.ceil(size / SIZE_STEP) * SIZE_STEP;

/** Whether anything in a layer blurs what lies behind it. */
function isFrosted(world: EditorWorld, layer: number): boolean {
  const { Cache } = world.components;
  if (Cache.effects[layer]?.length && backdropBlurOf(world, layer) > 0) return true;
  return Cache.children[layer]?.some((child) => isFrosted(world, child)) ?? false;
}

const isPlain = (ctx: TargetContext) =>
  (!ctx.filter || ctx.filter === "none") && ctx.globalCompositeOperation === "source-over";

/** What is seen behind a tilted layer, as its flat picture of this size would have it. */
function behindTilted(
  { canvas }: TargetContext,
  toCanvas: Projection,
  { minX, minY, maxX, maxY }: Bounds,
  w: number,
  h: number,
): DrawBehind {
  return (into) => {
    const { width, height } = canvas;
    const all = scratchOf.behind(inPass.size, width, height);
    const back = invert3x3(toCanvas);
    if (!all || !back) return;
    drawWithBehind(all, canvas);
    // Either sign means the same place, but only what is in front is drawn.
    const sign = Math.sign(projectPointHomogeneous(back, { x: (minX + maxX) / 2, y: (minY + maxY) / 2 }).w);
    const toFlat = back.map((value) => value * sign);
    const seen = warpCanvasToTarget(all.canvas, toFlat, w, h);
    if (seen) into.drawImage(seen, 0, 0, w, h, 0, 0, w, h);
  };
}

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
  if (pose && !pose.front && !pose.backface) {
    registerPosedEntity(world, eid);
    return true;
  }
  if (maxWarpTextureSize() === 0) {
    if (pose && world.mode !== "realtime" && isWarpLost())
      throw new Error("The graphics card was reset while tilted layers were drawn. Export again.");
    return false;
  }
  if (pose) registerPosedEntity(world, eid);
  const { m, space: toSpace, eye3d } = pose ?? IDENTITY_PROJECTION;
  const bounds = drawnBounds(world, eid, place, "flat");
  if (!bounds) return false;
  const part = seenPartOf(m, bounds, width, height);
  if (!part) return true;
  const { seen } = part;
  if (seen.maxX - seen.minX < 1 || seen.maxY - seen.minY < 1) return true;

  const { w, h, flat, place: onPicture } = pictureOf(part, mostPixelsOf(world));
  const opacity = (world.components.Computed.opacity[eid] ?? 1) * adjustments.opacityOf(world, eid);
  const alpha = opacity * target.globalAlpha;
  const blendMode = blendModeOf(world, eid);
  const isBatched =
    !isMember && inPass.size === 0 && isOnScreen && !blendMode && isPlain(target) && !isFrosted(world, eid);
  // What waits lies behind this layer.
  if (!isBatched && !isMember) flushCompositeBatch(target);
  const [across, down] = [inSteps(w), inSteps(h)];
  const picture = isBatched
    ? takeBatchCanvas(target, across, down)
    : isMember
      ? scratchOf.member(takeGroupItem(), across, down)
      : scratchOf.layer(inPass.size, across, down);
  if (!picture) return false;

  const toCanvas = projectPicture(m, onPicture);
  inPass.add(eid);
  try {
    drawElsewhere(world, eid, draw, picture, onPicture, space, behindTilted(target, toCanvas, seen, w, h));
  } catch (error) {
    // A film must not lose a layer in silence.
    if (world.mode !== "realtime") throw error;
    console.error("[velk-3d] pass failed", error);
    return true;
  } finally {
    inPass.delete(eid);
  }

  const drawn = { canvas: picture.canvas, w, h, m: toCanvas, alpha, flat, seen };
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

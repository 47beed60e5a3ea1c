/*
 * Places the cards of the stack in 3D for one moment and aims the camera at them. Resting poses
 * are worked out first, one for each place; time then gives a step, which picks the pictures, and
 * a share, by which each card moves from its pose to the one before it. The front card goes to a
 * leaving pose instead, and one extra card enters at the back. Poses are kept in the stack's own
 * space, and the tilt is applied last. The camera has to be aimed before the cards are posed,
 * because the near limit and the exit distance read its position.
 */
import { clamp, positiveModulo } from "@ground/basics";
import { MathUtils, type PerspectiveCamera, type Quaternion, Vector3 } from "three";
import type { PictureSize, TemplateFrame } from "../../draw/cards";
import { evaluateEasing } from "../../draw/easing";
import { getAspectRatioParam } from "../../draw/params";
import { AXES, axisAngleQuaternion, tiltOf } from "../../scenes/cards/camera";
import type { ArrangeCards, SpaceCard } from "../../scenes/cards/space";
import { readStack3d } from "./family";

/** Lengths are shares of a scene in which a card of full size has a longer side of 0.5. */

/** The camera's square view is so many frames high; the frame is its middle. */
const STACK_VIEW_SCALE = 2.2;
/** A card grows while it falls. */
const STACK_FALL_GROWTH = 1.14;
/** A leaving card goes on for this share of half the view. */
const STACK_EXIT_MARGIN = 0.25;
/**
 * Cards at or below this opacity are left out of the result.
 */
const MIN_OPACITY = 0.01;
/**
 * Used when neither a fixed ratio nor a picture gives the shape.
 */
const DEFAULT_ASPECT = 4 / 3;

type Stack = ReturnType<typeof readStack3d>;

/** How a card stands at a place of the stack. */
interface StackPose {
  /**
   * In the stack's own space, before the tilt of the whole stack.
   */
  position: Vector3;
  scale: number;
  /** Radians: tipped forward, turned about the axis of the spread, and rolled. */
  tip: number;
  twist: number;
  roll: number;
  /** The place itself: 0 is the front. */
  place: number;
  opacity: number;
}

const tangentOf = (degrees: number) => Math.tan(MathUtils.degToRad(degrees));

/**
 * Blends every part of two poses linearly. The position is cloned first because lerp changes the
 * vector it is called on, and the resting poses are shared by several cards.
 */
function lerpStackPose(from: StackPose, to: StackPose, share: number): StackPose {
  const along = (key: Exclude<keyof StackPose, "position">) => MathUtils.lerp(from[key], to[key], share);
  return {
    position: from.position.clone().lerp(to.position, share),
    scale: along("scale"),
    tip: along("tip"),
    twist: along("twist"),
    roll: along("roll"),
    place: along("place"),
    opacity: along("opacity"),
  };
}

/**
 * The longer side is half of planeSize percent, so 20 gives 0.1. A 4:3 picture becomes 0.1 by
 * 0.075 and a 4:5 picture 0.08 by 0.1. With sizeBy "height" the 4:3 picture is 0.1 high and 0.133
 * wide.
 */
function cardPlaneSize(stack: Stack, ratio: number | null, picture: PictureSize | null): PictureSize {
  const aspect = ratio ?? (picture ? picture.width / picture.height : DEFAULT_ASPECT);
  const side = (0.5 * Math.max(1, stack.planeSize)) / 100;
  const isByHeight = stack.sizeBy === "height" || aspect < 1;
  return isByHeight ? { width: side * aspect, height: side } : { width: side, height: side / aspect };
}

/** Each place behind the front has a roll of its own. */
function stackRollNoise(place: number, most: number): number {
  if (place <= 0) return 0;
  const noise = 43758.5453 * Math.sin(127.1 * place + 311.7);
  // The fraction of the noise, stretched to -1 up to 1, is a share of the greatest roll. It
  // depends on the place alone, so a place keeps its roll from frame to frame instead of
  // trembling.
  return MathUtils.degToRad((2 * (noise - Math.floor(noise)) - 1) * most);
}

/** The poses at rest, from the place before the front on. */
function restingPoses(stack: Stack, { width, height }: PictureSize, spreadAxis: Vector3) {
  // Shrink per place, limited so that the last visible card keeps at least 0.2 of its size. A
  // contrast of 49 with three visible gives 0.098, hence scales of 1, 0.902 and 0.804.
  const shrink = Math.min(
    (clamp(stack.contrast, 0, 100) / 100) * 0.2,
    stack.visible > 1 ? 0.8 / (stack.visible - 1) : 1,
  );
  const isRadial = stack.spreadMode === "radial";
  const spread = MathUtils.degToRad(stack.spread) * (isRadial ? 1 : -1);
  const direction = MathUtils.degToRad(stack.spreadDir);
  const [sin, cos] = [Math.sin(direction), Math.cos(direction)];
  // The point about which the cards fan out, spreadAmp percent of a card height away from the
  // front card.
  const pivot = new Vector3(isRadial ? cos : sin, isRadial ? sin : -cos, 0).multiplyScalar(
    (stack.spreadAmp / 100) * height,
  );
  // Index 0 is place -1, where a leaving card heads, so place p is found at index p + 1.
  const poses = Array.from({ length: stack.visible + 4 }, (_, index): StackPose => {
    const place = index - 1;
    // The spread is reached at the last visible place: 90 degrees over three cards turns them by
    // 0, 45 and 90, with the sign reversed in flat mode.
    const twist = (spread * place) / Math.max(stack.visible - 1, 1);
    const position = new Vector3(
      (stack.stepX / 100) * width,
      (stack.stepY / 100) * height,
      (-Math.max(0, stack.gap) / 100) * height,
    ).multiplyScalar(place);
    // Moving the pivot to the origin and back makes the turn go around the pivot rather than
    // around the front card.
    position.sub(pivot).applyAxisAngle(spreadAxis, twist).add(pivot);
    return {
      position,
      scale: 1 - place * shrink,
      tip: 0,
      twist,
      roll: stackRollNoise(place, stack.roll),
      place,
      opacity: 1,
    };
  });
  // Cloned, because the loop below shifts every position, including these two; sharing the vectors
  // would change the origin halfway through.
  const [front, last] = [poses[1].position.clone(), poses[stack.visible].position.clone()];
  // "free" centres the stack between its first and last visible card, otherwise the front card
  // stands at the origin.
  const origin = stack.anchor === "free" ? front.add(last).multiplyScalar(0.5) : front;
  for (const { position } of poses) position.sub(origin);
  return poses;
}

/** The axis about which a spread stack fans out. */
const stackSpreadAxis = (stack: Stack): Vector3 => {
  const direction = MathUtils.degToRad(stack.spreadDir);
  return stack.spreadMode === "radial" ? new Vector3(-Math.sin(direction), Math.cos(direction), 0) : AXES.Z;
};

/** How a card is turned in a pose, before the whole stack is. */
const stackPoseQuaternion = ({ tip, twist, roll }: StackPose, spreadAxis: Vector3): Quaternion =>
  axisAngleQuaternion(AXES.Z, roll)
    .multiply(axisAngleQuaternion(spreadAxis, twist))
    .multiply(axisAngleQuaternion(AXES.X, tip));

/** Half of what is seen at a distance of 1: from 10 to 120 degrees. */
const halfViewOf = (perspective: number) => {
  // Values up to 2000 are let through, so the strength can reach 2: 1000 gives the tangent of 60
  // degrees, and 2000 gives about 3.38, a view of some 147 degrees.
  const strength = clamp(perspective, 0, 2000) / 1000;
  return tangentOf(5) + strength * (tangentOf(60) - tangentOf(5));
};

/** How far the camera stands from the front of the stack. */
const stackCameraDistance = (distance: number, halfView: number) =>
  Math.max(0.01 * tangentOf(15), Math.max(1, distance) / 400) / halfView;

/** Looks straight at the stack, whose front keeps its size whatever the perspective. */
function aimAtStack(camera: PerspectiveCamera, { width, height }: TemplateFrame, stack: Stack): number {
  const halfView = halfViewOf(stack.perspective);
  // The distance is divided by the half view, so their product stays the same: at a setting of
  // 130, half the square view at the front measures 0.325 whatever the perspective.
  const distance = stackCameraDistance(stack.distance, halfView);
  camera.fov = MathUtils.radToDeg(2 * Math.atan(halfView));
  camera.aspect = 1;
  camera.position
    .set((stack.offsetX / 100) * halfView, (stack.offsetY / 100) * halfView, 1)
    .multiplyScalar(distance);
  camera.quaternion.identity();
  const view = STACK_VIEW_SCALE * height;
  // Cuts the frame out of the middle of the square view. This call also rebuilds the projection,
  // so fov and aspect must be set before it.
  camera.setViewOffset(view, view, (view - width) / 2, (view - height) / 2, width, height);
  camera.updateMatrixWorld();
  return halfView;
}

/**
 * Returns at most visible + 1 cards, from the leaving one at index 0 to the entering one at index
 * visible. Without slots it returns nothing and leaves the camera as it was.
 */
export const poseStack3dCards: ArrangeCards = (frame, camera) => {
  const stack = readStack3d(frame.params);
  const { count, visible } = stack;
  const { slots } = frame;
  if (!slots.length) return [];
  const halfView = aimAtStack(camera, frame, stack);
  const near = Math.max(0.001, 0.005 * camera.position.z);
  const tilt = tiltOf(stack);
  const ratio = getAspectRatioParam(frame.params);

  const spreadAxis = stackSpreadAxis(stack);
  // Spacing follows the size of the first picture, so pictures of other shapes do not shift the
  // places.
  const first = cardPlaneSize(stack, ratio, slots[0]);
  const resting = restingPoses(stack, first, spreadAxis);
  const stackPoseAt = (place: number) => resting[place + 1];
  // The four corners of a card after pose and tilt, in the space of the camera position.
  const cornersOf = (pose: StackPose, { width, height }: PictureSize) => {
    const turn = tilt.clone().multiply(stackPoseQuaternion(pose, spreadAxis));
    const middle = pose.position.clone().applyQuaternion(tilt);
    return [-0.5, 0.5].flatMap((x) =>
      [-0.5, 0.5].map((y) =>
        new Vector3(x * width, y * height, 0).multiplyScalar(pose.scale).applyQuaternion(turn).add(middle),
      ),
    );
  };

  // Counted in steps of one place: 13.5 seconds for 9 cards makes 1.5 seconds a step.
  const pace = (frame.time / Math.max(0.01, stack.duration)) * count;
  // In reverse the count falls, so the share within a step runs from 1 to 0 and the same motion
  // plays backwards.
  const along = stack.direction === "reverse" ? -pace : pace;
  const step = Math.floor(along);
  const stepSeconds = Math.max(0.01, stack.duration) / count;
  // The rest takes up to 0.8 of a step, which keeps the divisors below above zero. A pause of 0.3
  // in a step of 1.5 seconds is 0.2, and 0.6 of the way through the step the cards have moved (0.6
  // - 0.2) / 0.8 = 0.5.
  const pause = clamp(Math.max(0, stack.pause) / stepSeconds, 0, 0.8);
  const moved = clamp((along - step - pause) / (1 - pause), 0, 1);
  const stagger = Math.max(0, stack.stagger) / (stepSeconds * (1 - pause));

  const isUp = stack.exitSide === "up";
  // Undoes the tilt: a direction turned by this points straight up or down on screen once the
  // stack's tilt is applied.
  const outward = tilt.clone().invert();
  /** Where the front card goes. */
  const leavingPose = (size: PictureSize): StackPose => {
    const style = stack.style;
    // The position is copied as well, since it is moved below while the resting pose must stay as
    // it is.
    const pose = { ...stackPoseAt(-1), position: stackPoseAt(-1).position.clone() };
    if (style === "fall") pose.scale *= STACK_FALL_GROWTH;
    else if (style === "front") pose.tip = MathUtils.degToRad(stack.frontTilt) * (isUp ? -1 : 1);
    else return { ...pose, opacity: 0 };
    const away = new Vector3(0, isUp ? 1 : -1, 0).applyQuaternion(outward);
    // The distance is measured from the corners of the pose as already grown or tipped, so those
    // changes have to come first.
    pose.position.addScaledVector(
      away,
      stackExitDistance(cornersOf(pose, size), camera, halfView, frame, isUp),
    );
    return pose;
  };

  return Array.from({ length: visible + 1 }, (_, index): SpaceCard | [] => {
    // Wraps at count before the pictures, so pictures repeat when there are fewer than count. The
    // step may be negative in reverse, hence the positive modulo.
    const slot = positiveModulo(step + index, count) % slots.length;
    const picture = slots[slot];
    if (!picture) return [];
    // Each card further back starts one stagger later, and the clamp holds it still until then.
    const share = evaluateEasing(clamp(moved - index * stagger, 0, 1), stack.bezier);
    const size = cardPlaneSize(stack, ratio, picture);
    let pose = lerpStackPose(stackPoseAt(index), index ? stackPoseAt(index - 1) : leavingPose(size), share);
    if (index === visible) {
      // The entering card starts off its resting place by entryOffset percent of a card height:
      // -35 puts it 0.35 of a height lower on screen.
      const start = { ...stackPoseAt(index), position: stackPoseAt(index).position.clone() };
      const up = new Vector3(0, 1, 0).applyQuaternion(outward);
      start.position.addScaledVector(up, (stack.entryOffset / 100) * first.height);
      pose = lerpStackPose(start, stackPoseAt(index - 1), share);
      const entry = stack.entry;
      if (stack.gap <= 0) pose.opacity = 0;
      else if (entry === "movefade") pose.opacity = MathUtils.smoothstep(share, 0.05, 0.85);
      else if (entry === "pop") pose.opacity = share >= 0.5 ? 1 : 0;
    } else if (!index && stack.style === "cut") pose.opacity = share < stack.cutAt / 100 ? 1 : 0;

    const { position, scale } = pose;
    // A scale of 0 does occur: at a contrast of 100 with five visible, the entering card starts at
    // 1 - 5 * 0.2.
    if (pose.opacity <= MIN_OPACITY || scale <= 0) return [];
    // One corner too close to the camera, or behind it, is enough to drop the whole card.
    if (cornersOf(pose, size).some(({ z }) => camera.position.z - z < near)) return [];
    const depthStep = Math.max((Math.max(0, stack.gap) / 100) * first.height, 0.0001);
    // A radial spread turns cards out of their depth, so there the place itself counts. Otherwise
    // depth is measured in gaps; with three visible and a fade of 60 percent, depth 1 fades by
    // 0.3.
    const depth = stack.spreadMode === "radial" && stack.spread ? pose.place : -position.z / depthStep;
    const middle = position.clone().applyQuaternion(tilt);
    // For the other cards the order is below zero, as they lie in front of the camera, which keeps
    // them under the 1 of the leaving card. The small amount per index settles ties between cards
    // at equal depth.
    return {
      slot,
      position: middle,
      turn: tilt.clone().multiply(stackPoseQuaternion(pose, spreadAxis)),
      width: size.width * scale,
      height: size.height * scale,
      cornerRadius: (clamp(stack.cornerRadius / 100, 0, 1) * Math.min(1, size.height / size.width)) / 2,
      fade: visible > 1 ? (clamp(stack.fade / 100, 0, 1) * clamp(depth, 0, visible - 1)) / (visible - 1) : 0,
      opacity: clamp(pose.opacity, 0, 1),
      isFilled: ratio !== null,
      // The leaving card lies on top of all others.
      order: index ? middle.z - camera.position.z - index * 1e-4 : 1,
    };
  }).flat();
};

/** How far a card has to go until it has left the view above or below. */
function stackExitDistance(
  corners: readonly Vector3[],
  { position }: PerspectiveCamera,
  halfView: number,
  { width, height }: PictureSize,
  isUp: boolean,
): number {
  const aspect = width / height;
  const halfSeen = (z: number) => Math.max(position.z - z, 0.001) * halfView;
  const reach = (z: number) => ({
    x: halfSeen(z) * Math.min(1, aspect),
    y: halfSeen(z) * Math.min(1, 1 / aspect),
  });
  // True when all corners are past the same side edge, each measured at its own depth. The card is
  // then out of sight already and needs no more than the margin.
  const isBeside = [-1, 1].some((side) => corners.every(({ x, z }) => side * (x - position.x) > reach(z).x));
  const depth = corners.reduce((sum, { z }) => sum + z, 0) / corners.length;
  const margin = STACK_EXIT_MARGIN * reach(depth).y;
  if (isBeside) return margin;
  // What each corner still has to cover to pass the edge. The largest counts, because a tipped
  // card has corners at different depths, where the edge lies at different heights.
  const travels = corners.map(({ y, z }) => reach(z).y + (isUp ? position.y - y : y - position.y));
  return Math.max(0, ...travels) + margin;
}

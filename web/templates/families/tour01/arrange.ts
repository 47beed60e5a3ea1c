/*
 * Places the camera and the pictures of the tour for one moment. The time becomes a share of the
 * path, travel finds the point looked at and the yaw there, and the camera is set back from that
 * point. The screens of the path then become cards, which are faded by their distance from the
 * camera last, once it stands in its place.
 */
import { clamp, positiveModulo } from "@ground/basics";
import { MathUtils, Vector3 } from "three";
import { type BezierEasing, evaluateEasing } from "../../draw/easing";
import { AXES, axisAngleQuaternion } from "../../scenes/cards/camera";
import { distanceAround, fadeByDistance } from "../../scenes/cards/motion";
import type { ArrangeCards, SpaceCard } from "../../scenes/cards/space";
import { readTour } from "./family";
import { type Stop, tourPath } from "./paths";

/** The camera stands so far before what it looks at, and sees as much there as the frame is high. */
const DISTANCE = 600;
const SEEN_HEIGHT = 1350;
const SCREEN_WIDTH = 1440;
const FRAMES_PER_SECOND = 30;

/** Where on its way a camera is that rests for some frames at each stop between the first and the last. */
function travel(stops: readonly Stop[], progress: number, rest: number, easing: Readonly<BezierEasing>) {
  const legs = stops.slice(0, -1);
  // A rest follows each leg but the last, and the last stop's own frames are not counted.
  const total = legs.reduce((sum, { frames }) => sum + frames, 0) + rest * (legs.length - 1);
  let frame = progress * total;
  for (const [index, from] of legs.entries()) {
    const to = stops[index + 1];
    if (frame < from.frames + rest || index === legs.length - 1) {
      // During a rest the clamp holds the share at 1. With a leg of 88 frames and a rest of 15,
      // frames 88 to 103 stay at the next stop. The last leg also takes a frame that rounding puts
      // past the end.
      const share = evaluateEasing(clamp(frame / from.frames, 0, 1), easing);
      const at = new Vector3(...from.at).lerp(new Vector3(...to.at), share);
      return { at, yaw: MathUtils.lerp(from.yaw, to.yaw, share) };
    }
    frame -= from.frames + rest;
  }
  return { at: new Vector3(...stops[0].at), yaw: stops[0].yaw };
}

/** The same way from its end to its start. */
const backwards = (stops: readonly Stop[]): Stop[] =>
  stops.map((_, index) => {
    const at = stops.length - 1 - index;
    // The way back from a stop takes as long as the way to it did: frames of 76, 74, 72 and 0
    // become 72, 74, 76 and 0.
    return { ...stops[at], frames: stops[at - 1]?.frames ?? 0 };
  });

const curveBackwards = ({ h1x, h1y, h2x, h2y, ...rest }: Readonly<BezierEasing>): BezierEasing => ({
  ...rest,
  h1x: 1 - h2x,
  h1y: 1 - h2y,
  h2x: 1 - h1x,
  h2y: 1 - h1y,
});

export const arrangeTour: ArrangeCards = (frame, camera) => {
  const tour = readTour(frame.params);
  const { screens, stops } = tourPath(tour.variant);
  const isBackwards = tour.direction === "reverse";
  // Rests do not lengthen the round, they squeeze the legs: all frames together are fitted into
  // the duration.
  const { at, yaw } = travel(
    isBackwards ? backwards(stops) : stops,
    positiveModulo(frame.time / Math.max(0.5, tour.duration), 1),
    Math.max(0, tour.delay) * FRAMES_PER_SECOND,
    isBackwards ? curveBackwards(tour.bezier) : tour.bezier,
  );
  const ahead = new Vector3(0, 0, 1).applyQuaternion(axisAngleQuaternion(AXES.Y, MathUtils.degToRad(yaw)));
  camera.fov = MathUtils.radToDeg(2 * Math.atan(SEEN_HEIGHT / 2 / DISTANCE));
  camera.aspect = frame.width / frame.height;
  // With y growing downwards, up is negative. Both this and the position must be set before
  // lookAt, which reads them.
  camera.up.set(0, -1, 0);
  camera.position.copy(at).addScaledVector(ahead, -DISTANCE);
  camera.lookAt(at);
  camera.updateMatrixWorld();

  const cards = screens.flatMap((screen, index): SpaceCard | [] => {
    // Pictures repeat when there are more screens than slots. Without slots the index is NaN, no
    // picture is found and no card is made.
    const slot = index % frame.slots.length;
    const picture = frame.slots[slot];
    if (!picture) return [];
    // A size of 0.5 at a plane size of 55 gives 1440 * 0.5 * 0.55 = 396.
    const width = Math.max(1, (SCREEN_WIDTH * screen.size * tour.planeSize) / 100);
    return {
      slot,
      position: new Vector3(...screen.at),
      // Downwards is where y grows.
      turn: axisAngleQuaternion(AXES.Y, MathUtils.degToRad(screen.yaw)).multiply(
        axisAngleQuaternion(AXES.X, Math.PI),
      ),
      width,
      height: (width * picture.height) / picture.width,
      cornerRadius: clamp(tour.cornerRadius / width, 0, 0.5),
    };
  });
  fadeByDistance(cards, camera, tour, distanceAround);
  return cards;
};

/*
 * Places picture cards on a sphere in a three-dimensional scene for one moment. `arrangeGlobe`
 * aims the camera first, since later steps read its position, then takes a spin from `spinToStops`
 * or `spinOn`, leans it by the tilt and turns each point of the sphere with it. Both spin
 * functions also name the card in front, which solo mode needs. A card gets its size from its
 * nearness, and fading comes last, on the finished list.
 */
import { clamp, positiveModulo } from "@ground/basics";
import { MathUtils, Matrix4, Quaternion, Vector3 } from "three";
import { evaluateEasing } from "../../draw/easing";
import { AXES, aimCamera, axisAngleQuaternion, focalDistance, tiltOf } from "../../scenes/cards/camera";
import { fadeByDistance, signOf, turnedDegrees } from "../../scenes/cards/motion";
import type { ArrangeCards, SpaceCard } from "../../scenes/cards/space";
import { readGlobe } from "./family";
import { globeStopCard, spherePoints, spreadPictures } from "./spread";

/** Card sizes are shares of this, on screen, however far away the camera stands. */
const SPHERE_CARD_SIZE = 1000;

/** How a card stands that looks away from the middle and keeps its head up. */
function turnOutward(direction: Vector3): Quaternion {
  // The direction must have length one, or the basis is no pure rotation. Straight up or down the
  // first cross product vanishes, so the X axis stands in for Y there.
  const across = AXES.Y.clone().cross(direction);
  if (across.lengthSq() < 1e-8) across.copy(AXES.X).cross(direction);
  across.normalize();
  return new Quaternion().setFromRotationMatrix(
    new Matrix4().makeBasis(across, direction.clone().cross(across), direction),
  );
}

export const arrangeGlobe: ArrangeCards = (frame, camera) => {
  const globe = readGlobe(frame.params);
  const { count } = globe;
  const radius = globe.radius;
  const focal = focalDistance(globe);
  aimCamera(camera, frame, globe, focal, { position: new Vector3(0, 0, globe.distance) });

  const points = spherePoints(count);
  const { spin, front } = globe.isStepped
    ? spinToStops(globe, frame.time, points, camera.position.z < radius)
    : spinOn(globe, frame.time);
  // The spin is applied first and the tilt after it, so the axis of the spin leans along.
  const turn = tiltOf(globe).multiply(spin);
  const isFacing = globe.autoFaceCamera !== "off";
  // Minus infinity lets the cards on the far side through as well when none is to be hidden.
  const horizon = !isFacing && globe.backface === "hide" ? radius / (focal + camera.position.z) : -Infinity;

  const order = spreadPictures(count, frame.slots.length);
  const cards = points.flatMap((point, index): SpaceCard | [] => {
    const picture = frame.slots[order[index]];
    if (!picture || (globe.solo === "on" && index !== front)) return [];
    const position = point.clone().applyQuaternion(turn).multiplyScalar(radius);
    const nearness = clamp(position.z / Math.max(1, radius), -1, 1);
    if (nearness <= horizon) return [];
    const size = MathUtils.lerp(globe.minScale, globe.maxScale, (nearness + 1) / 2) / 100;
    const distance = Math.max(1, camera.position.z - position.z);
    // Growing with the distance cancels the perspective: at size 0.15 a card spans 150 on screen,
    // near or far.
    const width = SPHERE_CARD_SIZE * Math.max(0.001, size) * (distance / focal);
    return {
      slot: order[index],
      position,
      turn: isFacing ? camera.quaternion : turn.clone().multiply(turnOutward(point)),
      width,
      height: (width * picture.height) / picture.width,
      cornerRadius: clamp(globe.cornerRadius / SPHERE_CARD_SIZE, 0, 0.5),
      isMirrored: globe.flipImage === "on",
    };
  });
  fadeByDistance(cards, camera, globe);
  return cards;
};

type Globe = ReturnType<typeof readGlobe>;

/** Turns on and on. The card that has come to the front is another one all the time. */
function spinOn(globe: Globe, time: number) {
  const turned = MathUtils.degToRad(turnedDegrees(globe, time)) * signOf(globe);
  const axis = globe.axis;
  const angle = axis === "y" ? turned : -turned;
  const spin = axisAngleQuaternion(axis === "y" ? AXES.Y : axis === "z" ? AXES.Z : AXES.X, angle);
  // Takes the turn as a share of the count: a quarter turn about Y with 40 cards gives -10, thus
  // card 30.
  return { spin, front: positiveModulo(Math.round((-angle * globe.count) / (2 * Math.PI)), globe.count) };
}

/** Rests with a card in front, then brings the next one there. */
function spinToStops(globe: Globe, time: number, points: readonly Vector3[], isCameraInside: boolean) {
  const { stops, steps, count } = globe;
  const move = Math.max(0.5, globe.duration) / steps;
  const rest = Math.max(0, globe.delay);
  const step = Math.floor(time / (move + rest));
  // Each step rests first, then moves. With a move of 0.875 and a rest of 1, second 2.5 lies 0.625
  // into step 1, so the share is clamped to 0.
  const share = clamp((time - step * (move + rest) - rest) / move, 0, 1);
  const eased = evaluateEasing(share, globe.bezier);
  const cardAt = (at: number) => globeStopCard(positiveModulo(signOf(globe) * at, stops), count);
  const toFront = (card: number) => {
    const turn = turnOutward(points[card]).invert();
    // From within, the front is on the other side.
    return isCameraInside ? axisAngleQuaternion(AXES.Y, Math.PI).multiply(turn) : turn;
  };
  const [from, to] = [cardAt(step), cardAt(step + 1)];
  // The blend takes the shorter way between the two stops, and the front card changes at half of
  // the eased way.
  return { spin: toFront(from).slerp(toFront(to), eased), front: eased < 0.5 ? from : to };
}

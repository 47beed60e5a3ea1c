/*
 * Stands the cards around an upright axis and turns them as one body. The camera is aimed first,
 * then the turn at the current time is combined with the tilt from the settings into one rotation,
 * which is applied to each card's position and to its own turn. Mirroring and fading come last, as
 * both need the camera and finished cards.
 */
import { clamp, positiveModulo } from "@ground/basics";
import { MathUtils, Vector3 } from "three";
import { AXES, aimCamera, axisAngleQuaternion, tiltOf } from "../../scenes/cards/camera";
import { cardCount } from "../../scenes/cards/loops";
import { facesCamera, fadeByDistance, signOf, turnedDegrees } from "../../scenes/cards/motion";
import type { ArrangeCards, SpaceCard } from "../../scenes/cards/space";
import { readCarousel3d } from "./family";

export const arrangeCarousel3d: ArrangeCards = (frame, camera) => {
  const carousel = readCarousel3d(frame.params);
  // At a height of 1350 and a perspective of 100 this is 600, and it grows with the frame.
  const focal = (600 * frame.height * Math.max(0.001, carousel.perspective / 100)) / 1350;
  // The camera stands behind the carousel and on its head.
  const from = { position: new Vector3(0, 0, -carousel.distance), up: new Vector3(0, -1, 0) };
  aimCamera(camera, frame, carousel, focal, from);

  const turned = MathUtils.degToRad(turnedDegrees(carousel, frame.time)) * signOf(carousel);
  const whole = tiltOf(carousel, "ZYX").multiply(axisAngleQuaternion(AXES.Y, turned));
  const count = cardCount(carousel.count);
  const width = Math.max(1, carousel.planeSize);
  const cards = Array.from({ length: count }, (_, index): SpaceCard | [] => {
    const isReversed = carousel.direction === "reverse";
    // Reversing changes the order of the pictures too: of eight cards, index 1 then shows slot 7.
    const slot = (isReversed ? (count - index) % count : index) % frame.slots.length;
    const picture = frame.slots[slot];
    // Slots without a picture leave a gap on the circle; flat() removes the empty entries.
    if (!picture) return [];
    const around = (index / count) * 2 * Math.PI;
    const position = new Vector3(Math.cos(around), 0, Math.sin(around)).multiplyScalar(carousel.orbitRadius);
    // The card's own turn is kept within half a circle, so opposite cards share an orientation and
    // facesCamera decides which are mirrored.
    const card: SpaceCard = {
      slot,
      position: position.applyQuaternion(whole),
      turn: whole.clone().multiply(axisAngleQuaternion(AXES.Y, positiveModulo(Math.PI - around, Math.PI))),
      width,
      height: (width * picture.height) / picture.width,
      cornerRadius: clamp(carousel.cornerRadius / width, 0, 0.5),
      isUpsideDown: true,
    };
    // Pictures read the right way round from both sides.
    return { ...card, isMirrored: facesCamera(camera, card) };
  }).flat();
  fadeByDistance(cards, camera, carousel);
  return cards;
};

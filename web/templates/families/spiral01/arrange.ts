/*
 * Places cards along a helix around the Y axis, turns and leans it as a whole for the frame's
 * time, and aims the camera at it. The camera comes first, since cards that face it take over its
 * rotation and the fading by distance measures from it.
 */
import { clamp } from "@ground/basics";
import { MathUtils, Vector3 } from "three";
import { AXES, aimCamera, axisAngleQuaternion, focalDistance } from "../../scenes/cards/camera";
import { cardCount } from "../../scenes/cards/loops";
import { fadeByDistance, signOf, turnedDegrees } from "../../scenes/cards/motion";
import type { ArrangeCards, SpaceCard } from "../../scenes/cards/space";
import { readSpiral } from "./family";

/** Radians by which a fully wobbling spiral leans. */
const MAX_LEAN = 0.6;

export const arrangeSpiral: ArrangeCards = (frame, camera) => {
  const spiral = readSpiral(frame.params);
  const distance = spiral.distance;
  const from =
    spiral.cameraView === "down"
      ? // In its very middle, the camera wouldn't know which way is down.
        { position: new Vector3(0, Math.max(0.01, distance), 0), up: new Vector3(0, 0, -1) }
      : { position: new Vector3(0, 0, distance) };
  aimCamera(camera, frame, spiral, focalDistance(spiral), from);

  const turned = MathUtils.degToRad(turnedDegrees(spiral, frame.time)) * signOf(spiral);
  const lean = MAX_LEAN * Math.max(0, spiral.wobble / 100);
  // The rightmost rotation acts first: the helix spins about its own axis, then leans. Cosine and
  // sine of the same angle make the lean travel around with the spin.
  const whole = axisAngleQuaternion(AXES.X, lean * Math.cos(turned))
    .multiply(axisAngleQuaternion(AXES.Z, lean * Math.sin(turned)))
    .multiply(axisAngleQuaternion(AXES.Y, turned));

  const count = cardCount(spiral.count);
  const radius = Math.max(1, spiral.radius);
  const height = Math.max(0, spiral.height);
  const width = Math.max(1, spiral.planeSize);
  const cards = Array.from({ length: count }, (_, index): SpaceCard | [] => {
    const slot = index % frame.slots.length;
    const picture = frame.slots[slot];
    // Without slots the index is NaN and no picture is found, so the frame simply gets no cards.
    if (!picture) return [];
    // Half a step in from both ends keeps the cards centred: four of them at a height of 400 lie
    // at -150, -50, 50 and 150.
    const way = (index + 0.5) / count;
    const around = way * Math.max(0.0001, spiral.turns) * 2 * Math.PI;
    const position = new Vector3(radius * Math.cos(around), (way - 0.5) * height, radius * Math.sin(around));
    const isFacing = spiral.autoFaceCamera !== "off";
    // Facing cards all share the camera's own quaternion, so it mustn't be changed through a card.
    // The others look outward from the axis; whole is cloned because multiply changes it in place.
    return {
      slot,
      position: position.applyQuaternion(whole),
      turn: isFacing
        ? camera.quaternion
        : whole.clone().multiply(axisAngleQuaternion(AXES.Y, Math.PI / 2 - around)),
      width,
      height: (width * picture.height) / picture.width,
      cornerRadius: clamp(spiral.cornerRadius / width, 0, 0.5),
      isMirrored: spiral.flipImage === "on",
    };
  }).flat();
  fadeByDistance(cards, camera, spiral);
  return cards;
};

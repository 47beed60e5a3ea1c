/*
 * Sets up one frame of the ring: the camera is aimed first, from straight ahead at the ring's
 * distance, and only then handed to `arrangeRing`.
 */
import { Vector3 } from "three";
import { aimCamera, focalDistance, tiltOf } from "../../scenes/cards/camera";
import { arrangeRing } from "../../scenes/cards/ring";
import type { ArrangeCards } from "../../scenes/cards/space";
import { readRing } from "./family";

export const arrangeRing3d: ArrangeCards = (frame, camera) => {
  const ring = readRing(frame.params);
  const position = new Vector3(0, 0, ring.distance);
  aimCamera(camera, frame, ring, focalDistance(ring), { position });
  return arrangeRing(frame, camera, ring, { tilt: tiltOf(ring) });
};

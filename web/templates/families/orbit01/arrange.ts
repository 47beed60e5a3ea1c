/*
 * Places the cards of the orbit for one frame: it reads the settings, aims the camera from
 * straight ahead, and then lets the shared ring code arrange the cards with the tilt.
 */
import { Vector3 } from "three";
import { aimCamera, tiltOf } from "../../scenes/cards/camera";
import { arrangeRing } from "../../scenes/cards/ring";
import type { ArrangeCards } from "../../scenes/cards/space";
import { orbitDistance, readOrbit } from "./family";

export const arrangeOrbit: ArrangeCards = (frame, camera) => {
  const orbit = readOrbit(frame.params);
  const focal = orbitDistance(frame.params);
  // A distance stored as a number moves the camera; the focal length stays with the perspective.
  const distance = typeof frame.params.distance === "number" ? orbit.distance : focal;
  aimCamera(camera, frame, orbit, focal, { position: new Vector3(0, 0, distance) });
  // Its tilt counts the other way about these two axes.
  const tilt = tiltOf({ ...orbit, rotationX: -orbit.rotationX, rotationZ: -orbit.rotationZ });
  const isFacing = orbit.autoFaceCamera !== "off";
  return arrangeRing(frame, camera, orbit, { tilt, isFacing });
};

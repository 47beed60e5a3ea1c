import { Vector3 } from "three";
import { aimCamera, tiltOf } from "../../scenes/cards/camera";
import { arrangeRing } from "../../scenes/cards/ring";
import type { ArrangeCards } from "../../scenes/cards/space";
import { orbitDistance, readOrbit } from "./family";

export const arrangeOrbit: ArrangeCards = (frame, camera) => {
  const orbit = readOrbit(frame.params);
  const focal = orbitDistance(frame.params);
  const distance = typeof frame.params.distance === "number" ? orbit.number("distance") : focal;
  aimCamera(camera, frame, orbit, focal, { position: new Vector3(0, 0, distance) });
  // Its tilt counts the other way about these two axes.
  const number = (key: Parameters<typeof orbit.number>[0]) =>
    key === "rotationX" || key === "rotationZ" ? -orbit.number(key) : orbit.number(key);
  const isFacing = orbit.text("autoFaceCamera") !== "off";
  return arrangeRing(frame, camera, orbit, { tilt: tiltOf({ ...orbit, number }), isFacing });
};

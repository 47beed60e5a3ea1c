import { clamp } from "@ground/basics";
import type { Stored } from "../../registry/settings";
import { DEFAULT_STAND_HEIGHT_MM, type DeviceRig, mockupRigOf } from "./rigs";

/** How a device stands before the camera at one moment; angles are degrees, lengths units of the scene. */
export interface Pose {
  tiltX: number;
  tiltY: number;
  tiltZ: number;
  /** Along the camera's right, up and viewing axes. */
  posX: number;
  posY: number;
  posZ: number;
  camDistance: number;
  camOrbit: number;
  camRoll: number;
  camElevation: number;
  fov: number;
  screenBright: number;
  /** Of the screen on the back of a phone that folds. */
  coverBright: number;
  /** Millimetres. */
  standHeight: number;
  lidAngle: number;
}

/** What a field is while a template says nothing of it. Lids rest as their device was built. */
export const DEVICE_POSE_DEFAULTS: Omit<Pose, "coverBright" | "lidAngle"> = {
  tiltX: -8,
  tiltY: -18,
  tiltZ: 0,
  posX: 0,
  posY: 0,
  posZ: 0,
  camDistance: 5,
  camOrbit: 0,
  camRoll: 0,
  camElevation: 0,
  fov: 30,
  screenBright: 1,
  standHeight: DEFAULT_STAND_HEIGHT_MM,
};

/** The pose that parameters describe; those with keyframes have the values of their moment by then. */
export function resolvePose(params: Stored<"device" | keyof Pose>): Pose {
  const read = (field: keyof Pose, fallback: number) => {
    const value = params[field];
    return typeof value === "number" && Number.isFinite(value) ? value : fallback;
  };
  const pose = { ...DEVICE_POSE_DEFAULTS, lidAngle: mockupRigOf(params).lid?.openDeg ?? 110, coverBright: 1 };
  for (const field of Object.keys(pose) as (keyof Pose)[]) pose[field] = read(field, pose[field]);
  pose.coverBright = read("coverBright", pose.screenBright);
  return pose;
}

const DEGREES = 180 / Math.PI;

/** How far the camera stands from the middle of the scene, and from the device. */
export function cameraDistances({ camDistance, camOrbit, posZ }: Pose): { distance: number; away: number } {
  const orbit = clamp(camOrbit / DEGREES, -1.48, 1.48);
  const distance = camDistance * (1 + 0.6 * (1 - Math.cos(orbit)));
  return { distance, away: distance - Math.min(posZ, distance - 0.5) };
}

const CLOSEST = 4;

/** How many times as high as its frame a device is, where only a part of it is seen: so much finer its pictures must be. */
export function closenessOf({ fitHeight }: DeviceRig, pose: Pose): number {
  const seen = 2 * cameraDistances(pose).away * Math.tan(pose.fov / 2 / DEGREES);
  return clamp(fitHeight / seen, 1, CLOSEST);
}

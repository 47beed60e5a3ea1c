import { clamp } from "@ground/basics";
import { cameraDistances, type Pose } from "../../scenes/rigs/pose";

const DEGREES = 180 / Math.PI;
/** Of a picture 24 mm high. */
const HALF_HEIGHT_MM = 12;

export const fovToFocalLength = (fov: number): number =>
  HALF_HEIGHT_MM / Math.tan(Math.max(0.1, fov) / 2 / DEGREES);
export const focalLengthToFov = (millimetres: number): number =>
  2 * Math.atan(HALF_HEIGHT_MM / Math.max(1, millimetres)) * DEGREES;

/** Where a device stands that is to look as large through another lens. */
export function compensateFovDepth(pose: Pose, nextFov: number): number {
  const { posZ, fov } = pose;
  if (!(nextFov > 0)) return posZ;
  const { distance, away } = cameraDistances(pose);
  const half = (angle: number) => Math.tan(angle / 2 / DEGREES);
  const next = distance - (away * half(fov)) / half(nextFov);
  return clamp(Math.round(next * 1000) / 1000, -150, 10);
}

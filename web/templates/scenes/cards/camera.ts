import { MathUtils, type PerspectiveCamera, Quaternion, Vector3 } from "three";
import type { PictureSize } from "../../draw/cards";
import type { SpaceCard } from "./space";

/** The distance at which one unit of the scene covers one pixel of the frame. */
export const focalDistance = ({ perspective }: { perspective: number }, usual = 1000): number =>
  usual / Math.max(0.001, perspective / 100);

/** Shows the scene's middle from a place, with the picture moved by the offsets of the parameters. */
export function aimCamera(
  camera: PerspectiveCamera,
  { width, height }: PictureSize,
  { offsetX, offsetY }: { offsetX: number; offsetY: number },
  focal: number,
  from: { position: Vector3; up?: Vector3 },
): void {
  camera.fov = MathUtils.radToDeg(2 * Math.atan(height / 2 / focal));
  camera.aspect = width / height;
  camera.up.copy(from.up ?? UP);
  camera.position.copy(from.position);
  camera.lookAt(0, 0, 0);
  const [x, y] = [(offsetX * width) / 100, (offsetY * height) / 100];
  if (x || y) camera.setViewOffset(width, height, -x, -y, width, height);
  else camera.clearViewOffset();
  camera.updateMatrixWorld();
}

const UP = new Vector3(0, 1, 0);

/** The turn of a whole scene. */
export function tiltOf(
  rotations: Readonly<Record<`rotation${"X" | "Y" | "Z"}`, number>>,
  order: "XYZ" | "ZYX" = "XYZ",
): Quaternion {
  const about = (axis: "X" | "Y" | "Z") =>
    axisAngleQuaternion(AXES[axis], MathUtils.degToRad(rotations[`rotation${axis}`]));
  const [first, second, third] = [...order].map((axis) => about(axis as "X"));
  return first.multiply(second).multiply(third);
}

export const AXES = { X: new Vector3(1, 0, 0), Y: UP, Z: new Vector3(0, 0, 1) } as const;

export const axisAngleQuaternion = (axis: Vector3, radians: number): Quaternion =>
  new Quaternion().setFromAxisAngle(axis, radians);

/** How far a point lies before the camera; negative behind it. */
export function depthOf(camera: PerspectiveCamera, point: Vector3): number {
  const { elements: m } = camera.matrixWorldInverse;
  return -(m[2] * point.x + m[6] * point.y + m[10] * point.z + m[14]);
}

/** Depths are told apart the better the closer these two lie together. */
export function fitDepths(camera: PerspectiveCamera, cards: readonly SpaceCard[]): void {
  let [near, far] = [Infinity, 0];
  for (const { position, width, height } of cards) {
    const depth = depthOf(camera, position);
    const reach = Math.hypot(width, height) / 2;
    if (depth + reach <= 0) continue;
    near = Math.min(near, depth - reach);
    far = Math.max(far, depth + reach);
  }
  camera.far = Math.max(2, far * 1.01);
  camera.near = Math.min(Math.max(camera.far / 10_000, near * 0.99), camera.far / 2);
  camera.updateProjectionMatrix();
}

import { type Affine, applyAffine, type Point } from "@document/world/geometry";

/** Row by row; takes (x, y, 1) to a point that is divided by its third number. */
export type Projection = readonly number[];

/** How a flat layer stands in space. x points right, y down and z towards the viewer; angles are in degrees. */
export interface LayerPose {
  rotateX: number;
  rotateY: number;
  rotateZ: number;
  /** In the layer's own units, like all that follows. */
  depth: number;
  /** From the eye; 0 for a picture without perspective. */
  distance: number;
  pivotX: number;
  pivotY: number;
  pivotZ?: number;
}

/** The point of view that several layers share, in canvas pixels. Infinitely far away it gives no perspective. */
export interface PerspectiveEye extends Point {
  distance: number;
}

export interface PoseProjection {
  /** From where a point lies on the flat canvas to where it is seen. */
  m: Projection;
  /** Whether the layer's front faces the viewer. */
  front: boolean;
  /** From the flat canvas to the point in space. */
  space: Projection;
  eye3d: { x: number; y: number; z: number };
}

export const IDENTITY_PROJECTION: PoseProjection = {
  m: [1, 0, 0, 0, 1, 0, 0, 0, 1],
  front: true,
  space: [1, 0, 0, 0, 1, 0, 0, 0, 0],
  eye3d: { x: 0, y: 0, z: Number.POSITIVE_INFINITY },
};

export function multiply3x3(p: Projection, q: Projection): Projection {
  const product = new Array<number>(9);
  for (let row = 0; row < 9; row += 3) {
    for (let column = 0; column < 3; column++) {
      product[row + column] = p[row] * q[column] + p[row + 1] * q[column + 3] + p[row + 2] * q[column + 6];
    }
  }
  return product;
}

/** Null for a projection that presses the plane into a line. */
export function invert3x3([a, b, c, d, e, f, g, h, i]: Projection): Projection | null {
  const determinant = a * (e * i - f * h) - b * (d * i - f * g) + c * (d * h - e * g);
  if (!Number.isFinite(determinant) || Math.abs(determinant) < 1e-12) return null;
  return [
    e * i - f * h,
    c * h - b * i,
    b * f - c * e,
    f * g - d * i,
    a * i - c * g,
    c * d - a * f,
    d * h - e * g,
    b * g - a * h,
    a * e - b * d,
  ].map((cofactor) => cofactor / determinant);
}

/** Before the division by `w`, which is positive in front of the eye. */
export const projectPointHomogeneous = (m: Projection, { x, y }: Point) => ({
  x: m[0] * x + m[1] * y + m[2],
  y: m[3] * x + m[4] * y + m[5],
  w: m[6] * x + m[7] * y + m[8],
});

export function projectPoint(m: Projection, point: Point): Point {
  const { x, y, w } = projectPointHomogeneous(m, point);
  return { x: x / w, y: y / w };
}

const FLAT = 1e-6;
const isNear = (distance: number) => Number.isFinite(distance) && distance > 0;

/** Whether a layer looks the same with the pose as without it. */
export function isFlatPose(pose: LayerPose, eye: PerspectiveEye | null): boolean {
  const { rotateX, rotateY, rotateZ, depth, distance } = pose;
  if ([rotateX, rotateY, rotateZ].some((angle) => Math.abs(angle) >= FLAT)) return false;
  return Math.abs(depth) < FLAT || !isNear(eye ? eye.distance : distance);
}

/**
 * How a layer that `affine` places on the flat canvas is seen in its pose; null when it is seen flat. With an `eye` it
 * is seen from there, else from in front of its pivot.
 */
export function computeLayerPoseHomography(
  affine: Affine,
  pose: LayerPose,
  eye: PerspectiveEye | null,
): PoseProjection | null {
  if (isFlatPose(pose, eye)) return null;
  const { a, b, c, d } = affine;
  const determinant = a * d - b * c;
  if (!Number.isFinite(determinant) || Math.abs(determinant) < 1e-9) return null;
  const scale = Math.sqrt(Math.abs(determinant));
  const [sinX, sinY, sinZ] = [pose.rotateX, pose.rotateY, pose.rotateZ].map((angle) =>
    Math.sin((angle * Math.PI) / 180),
  );
  const [cosX, cosY, cosZ] = [pose.rotateX, pose.rotateY, pose.rotateZ].map((angle) =>
    Math.cos((angle * Math.PI) / 180),
  );
  const axis = (x: number, y: number) => {
    const [x1, y1] = [x * cosZ - y * sinZ, x * sinZ + y * cosZ];
    const [x2, z2] = [x1 * cosY, -x1 * sinY];
    const [y3, z3] = [y1 * cosX - z2 * sinX, y1 * sinX + z2 * cosX];
    return { x: a * x2 + c * y3, y: b * x2 + d * y3, z: scale * z3 };
  };
  const across = axis(1, 0);
  const down = axis(0, 1);

  const pivot = applyAffine(affine, pose.pivotX, pose.pivotY);
  const pivotZ = pose.pivotZ ?? 0;
  const [shiftX, shiftY] = [-pivotZ * sinY, pivotZ * cosY * sinX];
  const origin = {
    x: pivot.x + a * shiftX + c * shiftY,
    y: pivot.y + b * shiftX + d * shiftY,
    z: (pose.depth + pivotZ * (1 - cosY * cosX)) * scale,
  };
  const distance = eye ? eye.distance : pose.distance * scale;
  const nearness = isNear(distance) ? 1 / distance : 0;
  const foot = eye ?? pivot;

  const { x: ex, y: ey } = foot;
  const columns = [across, down, origin];
  const seen = [
    ...columns.map(({ x, z }) => x - ex * z * nearness),
    ...columns.map(({ y, z }) => y - ey * z * nearness),
    -across.z * nearness,
    -down.z * nearness,
    1 - origin.z * nearness,
  ];
  const toOffset = [
    d / determinant,
    -c / determinant,
    (c * pivot.y - d * pivot.x) / determinant,
    -b / determinant,
    a / determinant,
    (b * pivot.x - a * pivot.y) / determinant,
    0,
    0,
    1,
  ];

  const side = Math.sign(determinant);
  const normal = {
    x: side * (across.y * down.z - across.z * down.y),
    y: side * (across.z * down.x - across.x * down.z),
    z: side * (across.x * down.y - across.y * down.x),
  };
  const towardsEye = nearness
    ? normal.x * (ex - origin.x) + normal.y * (ey - origin.y) + normal.z * (1 / nearness - origin.z)
    : normal.z;
  const space = [...columns.map(({ x }) => x), ...columns.map(({ y }) => y), ...columns.map(({ z }) => z)];
  return {
    m: multiply3x3(seen, toOffset),
    front: towardsEye > 0,
    space: multiply3x3(space, toOffset),
    eye3d: { x: ex, y: ey, z: nearness ? 1 / nearness : Number.POSITIVE_INFINITY },
  };
}

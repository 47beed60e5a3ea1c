/** Turns of a layer in space. Angles are in degrees about x, y and z; the turn about z comes first. */
export type Angles = readonly [x: number, y: number, z: number];
export type Vector = readonly [x: number, y: number, z: number];
/** Row by row. */
type Rotation = readonly number[];

const radians = (degrees: number) => (degrees * Math.PI) / 180;
const degrees = (radians: number) => (radians * 180) / Math.PI;

export function rotationOf(angles: Angles): Rotation {
  const [sx, sy, sz] = angles.map((angle) => Math.sin(radians(angle)));
  const [cx, cy, cz] = angles.map((angle) => Math.cos(radians(angle)));
  return [
    cy * cz,
    -cy * sz,
    sy,
    cx * sz + sx * sy * cz,
    cx * cz - sx * sy * sz,
    -sx * cy,
    sx * sz - cx * sy * cz,
    sx * cz + cx * sy * sz,
    cx * cy,
  ];
}

export const rotate = (m: Rotation, [x, y, z]: Vector): Vector => [
  m[0] * x + m[1] * y + m[2] * z,
  m[3] * x + m[4] * y + m[5] * z,
  m[6] * x + m[7] * y + m[8] * z,
];

/** The angle nearest to another one that points the same way. */
const near = (angle: number, to: number) => angle - 360 * Math.round((angle - to) / 360);

/** The angles after a turn about one of the layer's own axes; of all that look alike, those nearest to the old ones. */
export function turnAboutAxis(from: Angles, axis: 0 | 1 | 2, by: number): Angles {
  const turn: [number, number, number] = [0, 0, 0];
  turn[axis] = by;
  const [start, own] = [rotationOf(from), rotationOf(turn)];
  const columns = [0, 1, 2].map((at) => rotate(start, [own[at], own[at + 3], own[at + 6]]));
  const [[m00, m10], [m01, m11], [m02, m12, m22]] = columns;
  const y = degrees(Math.asin(Math.min(1, Math.max(-1, m02))));
  // Turned by a right angle about y, the other two axes are one.
  if (Math.abs(m02) > 1 - 1e-9) {
    const z = from[2];
    const sum = degrees(Math.atan2(m10, m11));
    const x = m02 > 0 ? sum - z : z - sum;
    return [near(x, from[0]), near(y, from[1]), z];
  }
  const x = degrees(Math.atan2(-m12, m22));
  const z = degrees(Math.atan2(-m01, m00));
  const ways = [
    [x, y, z],
    [x + 180, 180 - y, z + 180],
  ].map((angles) => angles.map((angle, at) => near(angle, from[at])) as unknown as Angles);
  const distance = (angles: Angles) => Math.hypot(...angles.map((angle, at) => angle - from[at]));
  return distance(ways[0]) <= distance(ways[1]) ? ways[0] : ways[1];
}

import { type BezierEasing, evaluateEasing } from "../../draw/easing";

/** The motion as it was drawn once: 96 frames, 1920 by 1080. */
export const REFERENCE = { width: 1920, height: 1080 };
const DYNAMIC_LOOP_FRAMES = 96;

/** Values at frames; between two of them they change by the template's own curve. */
type Track = readonly (readonly [frame: number, values: readonly number[]])[];

/** Degrees by which the cards have run around the curve. */
const DYNAMIC_ANGLE_TRACK: Track = [
  [0, [45]],
  [24, [175.414]],
  [48, [350.253]],
  [72, [546.176]],
  [95.677, [765]],
  [96, [765]],
];

/** Degrees by which every card is turned. */
const DYNAMIC_LAYER_ROTATION_TRACK: Track = [
  [0, [137]],
  [24, [165]],
  [48, [244]],
  [72, [216]],
  [96, [137]],
];

/** The point near which cards grow. */
const DYNAMIC_FOCAL_TRACK: Track = [
  [0, [840.842, 514.158]],
  [24, [958.842, 654.158]],
  [48, [1157.789, 519.158]],
  [72, [1091.789, 515.158]],
  [96, [840.842, 514.158]],
];

const DYNAMIC_PATH_KEYS: Track = [
  [
    0,
    [
      977.119, 331.732, -159.345, 163.886, 159.345, -163.886, 1497.414, 242.627, -46.782, -97.199, 92.991,
      193.207, 1494.296, 729.903, -190.31, -412.973, 95.668, 207.599, 870.908, 855.366, 204.15, 175.229,
      -186.507, -160.085,
    ],
  ],
  [
    24,
    [
      977.679, 208.302, -243.561, 130.125, 243.561, -130.125, 1551.217, 220.756, -73.195, -137.003, 73.195,
      137.003, 1242.743, 704.435, 243.561, -130.126, -243.561, 130.125, 669.204, 691.981, 73.195, 137.003,
      -73.195, -137.003,
    ],
  ],
  [
    48,
    [
      578.161, 368.554, -287.539, 196.284, 252.075, -172.075, 1144.124, 463.344, -58.099, -204.96, 43.343,
      152.904, 787.732, 872.646, 263.64, -82.153, -171.033, 53.295, 261.885, 893.42, 48.083, 147.7, -30.297,
      -93.064,
    ],
  ],
  [
    72,
    [
      958.879, 767.316, 111.677, -252.553, -111.677, 252.552, 527.534, 1122.132, 142.06, 62.819, -142.06,
      -62.818, 576.66, 538.677, -31.007, 360.209, 35.575, -413.279, 948.265, 85.901, -142.061, -62.819,
      142.061, 62.819,
    ],
  ],
  [
    96,
    [
      977.119, 331.732, -159.345, 163.886, 159.345, -163.886, 1497.414, 242.627, -46.782, -97.199, 92.991,
      193.207, 1494.296, 729.903, -190.31, -412.973, 95.668, 207.599, 870.908, 855.366, 204.15, 175.229,
      -186.507, -160.085,
    ],
  ],
];

function sampleDynamicTrack(
  track: Track,
  progress: number,
  easing: Readonly<BezierEasing>,
): readonly number[] {
  const frame = progress * DYNAMIC_LOOP_FRAMES;
  const next = track.findIndex(([at]) => at >= frame);
  if (next <= 0) return (next ? track[track.length - 1] : track[0])[1];
  const [[from, start], [to, end]] = [track[next - 1], track[next]];
  const share = evaluateEasing((frame - from) / (to - from), easing);
  return start.map((value, at) => value + (end[at] - value) * share);
}

/** By how many turns the cards have run around the curve at a share of the loop. */
export const dynamicAngleAt = (progress: number, easing: Readonly<BezierEasing>): number =>
  sampleDynamicTrack(DYNAMIC_ANGLE_TRACK, progress, easing)[0] / 360;

export interface CurvePoint {
  x: number;
  y: number;
  /** Where the curve leads from here. */
  dx: number;
  dy: number;
}

interface MeasuredPoint extends CurvePoint {
  length: number;
}

const PATH_SAMPLES_PER_SEGMENT = 64;

/** Points along a closed curve, each with the length of the curve up to it. */
function dynamicPathArcTable(curve: readonly number[]): readonly MeasuredPoint[] {
  const points: MeasuredPoint[] = [];
  const vertices = curve.length / 6;
  const add = (point: CurvePoint) => {
    const last = points.at(-1);
    points.push({
      ...point,
      length: last ? last.length + Math.hypot(point.x - last.x, point.y - last.y) : 0,
    });
  };
  for (let vertex = 0; vertex < vertices; vertex++) {
    const [x0, y0, , , outX, outY] = curve.slice(6 * vertex);
    const [x3, y3, inX, inY] = curve.slice(6 * ((vertex + 1) % vertices));
    const [x1, y1, x2, y2] = [x0 + outX, y0 + outY, x3 + inX, y3 + inY];
    for (let step = 0; step < PATH_SAMPLES_PER_SEGMENT; step++) {
      const t = step / PATH_SAMPLES_PER_SEGMENT;
      const r = 1 - t;
      const point = (a: number, b: number, c: number, d: number) =>
        r * r * r * a + 3 * r * r * t * b + 3 * r * t * t * c + t * t * t * d;
      const slope = (a: number, b: number, c: number, d: number) =>
        3 * r * r * (b - a) + 6 * r * t * (c - b) + 3 * t * t * (d - c);
      add({
        x: point(x0, x1, x2, x3),
        y: point(y0, y1, y2, y3),
        dx: slope(x0, x1, x2, x3),
        dy: slope(y0, y1, y2, y3),
      });
    }
  }
  // Closed: the last stretch leads back to where the curve began.
  add(points[0]);
  return points;
}

/** The point at a share of a curve's whole length. */
function sampleArcLength(points: readonly MeasuredPoint[], share: number): CurvePoint {
  const length = (share - Math.floor(share)) * points.at(-1)!.length;
  const next = Math.max(
    1,
    points.findIndex((point) => point.length >= length),
  );
  const [a, b] = [points[next - 1], points[next]];
  const between = b.length > a.length ? (length - a.length) / (b.length - a.length) : 0;
  const mix = (from: number, to: number) => from + (to - from) * between;
  return { x: mix(a.x, b.x), y: mix(a.y, b.y), dx: mix(a.dx, b.dx), dy: mix(a.dy, b.dy) };
}

/** The curve, the focus and the turn of all cards at a share of the loop. */
export function dynamicRigAt(progress: number, easing: Readonly<BezierEasing>) {
  const [x, y] = sampleDynamicTrack(DYNAMIC_FOCAL_TRACK, progress, easing);
  const curve = dynamicPathArcTable(sampleDynamicTrack(DYNAMIC_PATH_KEYS, progress, easing));
  return {
    pointAt: (share: number) => sampleArcLength(curve, share),
    focus: { x, y },
    degrees: sampleDynamicTrack(DYNAMIC_LAYER_ROTATION_TRACK, progress, easing)[0],
  };
}

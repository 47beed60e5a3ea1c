import { isRecord } from "@contracts/values";
import type { TemplateParams } from "@document/world/templates";
import { type BezierEasing, easeThrough } from "../../draw/easing";
import { isParamKey, type ParamKey, readParamTracks } from "../../draw/tracks";
import { DEVICE_POSE_DEFAULTS, resolvePose } from "./pose";

/**
 * Poses are stored as keyframes, even where nothing moves: a field that rests has a single one, unless it is among
 * `keyedFields`. While a template is open they are parameters like all others, with keyframes like all others.
 */

/** Every field that is stored so; the studio draws without those of its light. Turns of the surroundings, which older templates store, are left out. */
const FIELDS: readonly string[] = [
  ...Object.keys(DEVICE_POSE_DEFAULTS),
  "coverBright",
  "lidAngle",
  "lightRot",
  "lightHeight",
  "lightBright",
  "lightFill",
  "lightWarm",
  "lightEdge",
];

type StoredTracks = Record<string, readonly (Omit<ParamKey, "value"> & { value: number | null })[]>;

export function readStoredPose(params: TemplateParams): TemplateParams {
  const { tracks, dots, keyedFields, poseHold, paramTracks, ...plain } = params;
  const stored = isRecord(tracks)
    ? (tracks as StoredTracks)
    : Array.isArray(dots)
      ? poseKeyframesToTracks(dots, params)
      : {};
  const listed = Array.isArray(keyedFields) ? keyedFields : [];
  const open: Record<string, unknown> = { ...plain, ...(isRecord(poseHold) ? poseHold : {}) };
  const keyed = readParamTracks(params);
  // A key without a value stands for the resting one.
  const resting = resolvePose({ device: params.device }) as unknown as Record<string, number>;
  for (const field of FIELDS) {
    const track = (Array.isArray(stored[field]) ? stored[field] : [])
      .map((key) => (key?.value === null ? { ...key, value: resting[field] ?? 0 } : key))
      .filter(isParamKey);
    if (!track.length) continue;
    open[field] = track[0].value;
    if (track.length > 1 || listed.includes(field)) keyed[field] = track;
  }
  return Object.keys(keyed).length ? { ...open, paramTracks: keyed } : open;
}

export function writeStoredPose(params: TemplateParams): TemplateParams {
  const { paramTracks: _keyed, ...open } = params;
  const keyed = readParamTracks(params);
  const stored: Record<string, unknown> = { ...open };
  const tracks: Record<string, readonly ParamKey[]> = {};
  const keyedFields: string[] = [];
  for (const field of FIELDS) {
    const value = stored[field];
    delete stored[field];
    const track = keyed[field];
    delete keyed[field];
    if (track?.length) tracks[field] = track;
    else if (typeof value === "number") tracks[field] = [{ time: 0, value, easing: "" }];
    if (track?.length === 1) keyedFields.push(field);
  }
  return { ...stored, ...(Object.keys(keyed).length ? { paramTracks: keyed } : {}), tracks, keyedFields };
}

export interface PoseKeyframe {
  time: number;
  pose: Record<string, number | undefined>;
  easeIn?: Partial<BezierEasing>;
}

/** Curves are read without exponents. */
const formatEasingNumber = (value: number) => {
  if (!Number.isFinite(value)) return "0";
  return String(value).includes("e") ? value.toFixed(9) : String(value);
};

const formatBezierHandles = ({ h1x, h1y, h2x, h2y }: Readonly<BezierEasing>): string =>
  `cubicBezier(${[h1x, h1y, h2x, h2y].map(formatEasingNumber).join()})`;

const DOT_EASING = easeThrough(0.86, 0.14, 0.14, 0.86);

/** The first templates stored whole poses, each with the curve that leads to it. */
function poseKeyframesToTracks(stored: readonly PoseKeyframe[], params: TemplateParams): StoredTracks {
  const dots = stored.filter((dot) => isRecord(dot?.pose)).sort((a, b) => a.time - b.time);
  const curve = (dot: PoseKeyframe | undefined) => {
    if (!dot) return "";
    return formatBezierHandles({ ...DOT_EASING, ...(params.easing as object), ...dot.easeIn });
  };
  const resting = resolvePose(params) as unknown as Record<string, number>;
  return Object.fromEntries(
    FIELDS.filter((field) => dots.some(({ pose }) => pose[field] !== undefined)).map((field) => {
      const keys = dots.map(({ time, pose }, index) => ({
        time,
        value:
          pose[field] ?? (field === "coverBright" ? pose.screenBright : undefined) ?? resting[field] ?? 0,
        easing: curve(dots[index + 1]),
      }));
      const isMoving = keys.some(({ value }) => value !== keys[0].value);
      return [field, isMoving ? keys : [{ ...keys[0], easing: "" }]];
    }),
  );
}

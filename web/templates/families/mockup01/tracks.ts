import type { ParamKey } from "../../draw/tracks";

/** The keyframes of a device's fields. A key without a value stands for the resting one. */
export type Tracks = Record<string, readonly (Omit<ParamKey, "value"> & { value: number | null })[]>;

/** What a field does in a preset: a value that stays, or keyframes for its length. */
export type Motion = number | ((seconds: number) => Tracks[string]);

export const EASE_STANDARD = "cubicBezier(0.333,0,0.571,1)";
export const EASE_STRONG = "cubicBezier(0.87,0,0.13,1)";
export const EASE_ARRIVE = "cubicBezier(0.33,0,0,1)";
export const EASE_LEAVE = "cubicBezier(1,0,0.67,1)";
export const EASE_EVEN = "cubicBezier(0.25,0.25,0.75,0.75)";
export const EASE_FOLD = "cubicBezier(0.5,0,0.15,1)";
export const EASE_SWAY = "cubicBezier(0.45,0,0.25,1)";

const key = (time: number, value: number | null, easing = "") => ({ time, value, easing });

/** A field that rests has a single keyframe. */
const constantTrack = (value: number | null): Tracks[string] => [key(0, value)];

/** From one value to another, by the end of the preset or a moment before. */
export const move =
  (from: number, to: number | null, end?: number, easing = EASE_STANDARD): Motion =>
  (seconds) => [key(0, from, easing), key(end ?? seconds, to)];

/** Makes motions with keyframes at the same times. The last easing leads nowhere and may be left out. */
export const keysAt =
  (times: readonly number[], ...easings: readonly string[]) =>
  (...values: readonly number[]): Motion =>
  () =>
    values.map((value, index) => key(times[index], value, easings[index]));

const RESTING = {
  tiltX: 0,
  tiltY: 0,
  tiltZ: 0,
  posX: 0,
  posY: 0,
  posZ: 0,
  camDistance: 5,
  camOrbit: 0,
  camRoll: 0,
  fov: 30,
  lightRot: 31,
  lightHeight: 34,
  lightBright: 1.1,
  lightFill: 0.45,
  lightWarm: 0,
  lightEdge: 0.6,
};

/** All fields of a preset, those included that rest. */
export const tracksOf = (seconds: number, motions: Record<string, Motion>): Tracks =>
  Object.fromEntries(
    Object.entries<Motion>({ ...RESTING, ...motions }).map(([field, motion]) => [
      field,
      typeof motion === "number" ? constantTrack(motion) : motion(seconds),
    ]),
  );

/** The same, with every field held where it is at a moment. */
export const mapValues = (
  tracks: Tracks,
  change: (track: Tracks[string], field: string) => Tracks[string],
): Tracks =>
  Object.fromEntries(Object.entries(tracks).map(([field, track]) => [field, change(track, field)]));

/** What stays as it is needs no keyframes: with them a change of it would hold for a moment only. */
export const collapseConstantTracks = (tracks: Tracks): Tracks =>
  mapValues(tracks, (track) =>
    track.length > 1 && track.every(({ value }) => value === track[0].value)
      ? constantTrack(track[0].value)
      : track,
  );

import { applyNamedEasing } from "@document/world/animation";
import type { TemplateParams } from "@document/world/templates";
import { clamp } from "@ground/basics";
import type { SliderControl, TemplateManifest } from "../registry/controls";
import type { FamilyContents } from "../registry/family";

/** A keyframe of a parameter. `easing` leads to the next one. */
export interface ParamKey {
  /** Seconds since the template began. */
  time: number;
  value: number;
  easing: string;
}

/** By time. */
export type ParamTrack = readonly ParamKey[];
/** By the parameter that they move. */
export type ParamTracks = Record<string, ParamKey[]>;

export const isParamKey = (value: unknown): value is ParamKey => {
  const { time, value: amount } = (value ?? {}) as ParamKey;
  return Number.isFinite(time) && Number.isFinite(amount);
};

/** The keyframes among stored parameters, which may come from anybody. */
export function readParamTracks({ paramTracks }: TemplateParams): ParamTracks {
  if (typeof paramTracks !== "object" || !paramTracks) return {};
  const tracks = Object.entries(paramTracks).map(([key, stored]) => {
    const track: ParamKey[] = Array.isArray(stored) ? stored.filter(isParamKey) : [];
    return [key, track] as const;
  });
  return Object.fromEntries(tracks.filter(([, track]) => track.length));
}

/** The value at a time; before the first keyframe and after the last one theirs. */
export function sampleParamTrack(track: ParamTrack, time: number): number {
  const next = track.findIndex((key) => key.time >= time);
  if (next <= 0) return (next ? track[track.length - 1] : track[0]).value;
  const [from, to] = [track[next - 1], track[next]];
  const share = (time - from.time) / (to.time - from.time);
  return from.value + (to.value - from.value) * applyNamedEasing(from.easing, share);
}

/** Between keyframes as close as this, which is a frame of most projects, a value doesn't move but jumps. */
const JUMP_SECONDS = 0.045;

/** Until when a value moves on from what it is at a time, without a jump. */
function movesUntil(track: ParamTrack, time: number): number {
  const leap = track.findIndex(
    (from, at) =>
      track[at + 1]?.time > time &&
      (from.easing.startsWith("steps(") || track[at + 1].time - from.time < JUMP_SECONDS),
  );
  return leap < 0 ? Number.POSITIVE_INFINITY : Math.max(time, track[leap].time);
}

/**
 * The parameters that an open shutter sees some seconds after it was opened. It never sees beyond a cut: both views would
 * be in the picture, each half clear.
 */
export function paramsInShutter(params: TemplateParams, opened: number, after: number): TemplateParams {
  const seen = Object.entries(readParamTracks(params)).map(([key, track]) => {
    const value = sampleParamTrack(track, Math.min(opened + after, movesUntil(track, opened)));
    return [key, value] as const;
  });
  return seen.length ? { ...params, ...Object.fromEntries(seen) } : params;
}

/** These decide how long a loop takes, or which picture stands where: in the middle of a loop they can't change. */
const NEVER_KEYED = new Set(
  (
    "count duration stagger delay cycles motion stops speed flipDuration coverPause hold sweep seed " +
    "ratioW ratioH lanes cols rows rowsSkipped"
  ).split(" "),
);

/** Whether a slider of a family can have keyframes. */
export const isKeyframableParam = (
  { lockedSliders = [] }: Pick<FamilyContents, "lockedSliders">,
  { key, keyframe }: SliderControl,
): boolean => keyframe !== false && !NEVER_KEYED.has(key) && !lockedSliders.includes(key);

/** Keeps a value where the slider could have put it. */
export function clampToControl(value: number, { min, max, step, format, ui }: SliderControl): number {
  // Close-ups are taken through wider lenses than a slider offers.
  if (ui) return value;
  const within = clamp(value, min, max);
  const isWhole = !format && Number.isInteger(step) && step >= 1;
  return isWhole ? clamp(min + Math.round((within - min) / step) * step, min, max) : within;
}

const sliders = new WeakMap<TemplateManifest, ReadonlyMap<string, readonly SliderControl[]>>();

/**
 * The slider that a parameter has with these settings: the lid of a laptop opens otherwise than that of a phone. It is
 * asked for in every frame.
 */
export function sliderOf(
  controls: TemplateManifest,
  key: string,
  params: TemplateParams,
): SliderControl | undefined {
  let known = sliders.get(controls);
  if (!known) {
    const all = controls
      .flatMap((section) => section.controls)
      .filter((control) => control.kind === "slider");
    known = new Map(all.map(({ key: own }) => [own, all.filter((slider) => slider.key === own)]));
    sliders.set(controls, known);
  }
  const found = known.get(key);
  return found?.find(({ when }) => when?.(params) ?? true) ?? found?.[0];
}

/** The parameters with the values that their keyframes give them at a time. */
export function applyFamilyParamTracks(
  params: TemplateParams,
  time: number,
  controls: TemplateManifest,
): TemplateParams {
  const tracks = Object.entries(readParamTracks(params));
  if (!tracks.length) return params;
  const now: Record<string, unknown> = { ...params };
  for (const [key, track] of tracks) {
    const value = sampleParamTrack(track, time);
    const slider = sliderOf(controls, key, params);
    now[key] = slider ? clampToControl(value, slider) : value;
  }
  return now;
}

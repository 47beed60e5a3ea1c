import { clamp } from "@engine/basics";
import { parseKeyframeEasing } from "@engine/world/animation";
import type { TemplateParams } from "@engine/world/templates";
import type { ControlSection, SliderControl } from "../registry/controls";

/** A keyframe of a parameter. `easing` leads to the next one. */
export interface ParamKey {
  /** Seconds since the template began. */
  time: number;
  value: number;
  easing: string;
}

const isParamKey = (value: unknown): value is ParamKey => {
  const { time, value: amount } = (value ?? {}) as ParamKey;
  return Number.isFinite(time) && Number.isFinite(amount);
};

/** The value at a time; before the first keyframe and after the last one theirs. */
export function sampleParamTrack(track: readonly ParamKey[], time: number): number {
  const next = track.findIndex((key) => key.time >= time);
  if (next <= 0) return (next ? track[track.length - 1] : track[0]).value;
  const [from, to] = [track[next - 1], track[next]];
  const share = (time - from.time) / (to.time - from.time);
  const ease = parseKeyframeEasing(from.easing);
  return from.value + (to.value - from.value) * (ease ? ease(share) : share);
}

/** Keeps a value where the slider could have put it. */
export function clampToControl(value: number, { min, max, step, format }: SliderControl): number {
  const within = clamp(value, min, max);
  const isWhole = !format && Number.isInteger(step) && step >= 1;
  return isWhole ? clamp(min + Math.round((within - min) / step) * step, min, max) : within;
}

const slidersOf = (controls: readonly ControlSection[]) =>
  controls.flatMap((section) => section.controls).filter((control) => control.kind === "slider");

/** The parameters with the values that their keyframes give them at a time. */
export function paramsAt(
  params: TemplateParams,
  time: number,
  controls: readonly ControlSection[],
): TemplateParams {
  const { paramTracks } = params;
  if (typeof paramTracks !== "object" || !paramTracks) return params;
  const now: Record<string, unknown> = { ...params };
  for (const [key, stored] of Object.entries(paramTracks)) {
    const track = Array.isArray(stored) ? stored.filter(isParamKey) : [];
    if (!track.length) continue;
    const value = sampleParamTrack(track, time);
    const slider = slidersOf(controls).find((control) => control.key === key);
    now[key] = slider ? clampToControl(value, slider) : value;
  }
  return now;
}

import type { TemplateParams } from "@document/world/templates";
import { type ParamKey, readParamTracks } from "../draw/tracks";

/** Keyframes by which the animation of a drawn screen runs, so that it can be moved and stretched on the timeline. */

const EASE = "cubicBezier(0.333,0,0.571,1)";
const key = (time: number, value: number, easing = ""): ParamKey => ({ time, value, easing });

function homeAnimationKeys(animation: string, duration: number): ParamKey[] {
  const length = Math.max(1, duration);
  if (animation === "install") return [key(Math.min(0.4, length / 4), 0), key(Math.min(length, 3.4), 100)];
  if (animation !== "open") return [];
  const opened = Math.min(1.1, length / 3);
  const closes = Math.max(opened + 0.5, length - 1.1);
  return [key(0, 0, EASE), key(opened, 100), key(closes, 100, EASE), key(Math.min(length, closes + 0.9), 0)];
}

/** An icon joins the dock or jumps at its own pace, soon after the start; a wave takes its time. */
function dockKeys(animation: string, duration: number): ParamKey[] {
  const length = Math.max(0.5, duration);
  const pace = { add: 0.41, jump: 1.05, magnify: length }[animation];
  if (pace === undefined) return [];
  if (animation === "magnify") return [key(0, 0, EASE), key(length, 100)];
  const start = Math.min(0.35, length / 4);
  return [key(start, 0), key(Math.min(length, start + pace), 100)];
}

const KINDS = {
  homeProgress: { keysOf: homeAnimationKeys, seconds: 10 },
  dockProgress: { keysOf: dockKeys, seconds: 6 },
};

/** The keyframes of a mockup once a screen of it is animated in another way. */
export function withProgressKeys(
  params: TemplateParams,
  kind: keyof typeof KINDS,
  animation: string,
): TemplateParams {
  const { keysOf, seconds } = KINDS[kind];
  const { [kind]: _former, ...others } = readParamTracks(params);
  const keys = keysOf(animation, Number(params.duration) || seconds);
  const tracks = keys.length ? { ...others, [kind]: keys } : others;
  return { paramTracks: Object.keys(tracks).length ? tracks : undefined };
}

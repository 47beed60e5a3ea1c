import { keyframesOf, replaceTrackKeyframes } from "@document/world/animation";
import { deleteEntity, type EditorWorld } from "@document/world/core";
import type { TemplateParams } from "@document/world/templates";
import { type ParamTracks, readParamTracks } from "../draw/tracks";
import type { TemplateSettings } from "./text";

/**
 * Keyframes of a template's settings are tracks of the layer that it draws into, like those of any layer: the
 * timeline, copies and the history need to know nothing of templates. What is stored of the template names them too,
 * in seconds.
 */
export const CHANNEL_PREFIX = "velk:param.";

export const paramChannel = (family: string, key: string): string => `${CHANNEL_PREFIX}${family}.${key}`;

const frameOfTime = (seconds: number, frameRate: number) => Math.round(seconds * frameRate);

/** The keyframes that stand on the timeline, as the drawing reads them. */
export function tracksOf(world: EditorWorld, layer: number, family: string): ParamTracks {
  const { Cache, Keyframe, KeyframeTrack } = world.components;
  const prefix = paramChannel(family, "");
  const tracks: ParamTracks = {};
  for (const track of Cache.keyframeTracks[layer] ?? []) {
    const channel = KeyframeTrack.property[track];
    if (!channel?.startsWith(prefix) || KeyframeTrack.target[track] !== layer) continue;
    const keys = (Cache.keyframes[track] ?? keyframesOf(world, track)).map((key) => ({
      time: Keyframe.time[key] / world.frameRate,
      value: Keyframe.value[key],
      easing: Keyframe.easing[key] ?? "",
    }));
    if (keys.length) tracks[channel.slice(prefix.length)] = keys;
  }
  return tracks;
}

/** The parameters of a template with the keyframes that its layer has now. */
export function withKeyframes(
  world: EditorWorld,
  layer: number,
  { template, params }: TemplateSettings,
): TemplateParams {
  const tracks = tracksOf(world, layer, template);
  const isKeyed = Object.keys(tracks).length > 0;
  if (!isKeyed && params.paramTracks === undefined) return params;
  const { paramTracks: _stored, ...plain } = params;
  return isKeyed ? { ...plain, paramTracks: tracks } : plain;
}

/** The parameters of a template with its keyframes where the timeline will have them: on whole frames. */
export function withWholeFrames(world: EditorWorld, params: TemplateParams): TemplateParams {
  const tracks = Object.entries(readParamTracks(params));
  if (!tracks.length) return params;
  const inFrames = (time: number) => frameOfTime(time, world.frameRate) / world.frameRate;
  const paramTracks = Object.fromEntries(
    tracks.map(([key, track]) => [
      key,
      track.map(({ time, value, easing }) => ({ time: inFrames(time), value, easing })),
    ]),
  );
  return { ...params, paramTracks };
}

/** Puts the keyframes that are stored with a template onto the timeline, where it has none yet. */
export function placeKeyframes(
  world: EditorWorld,
  layer: number,
  { template, params }: Pick<TemplateSettings, "template" | "params">,
): void {
  const stored = Object.entries(readParamTracks(params));
  if (!stored.length || Object.keys(tracksOf(world, layer, template)).length) return;
  for (const [key, track] of stored) {
    const keys = track.map((entry) => ({ ...entry, time: frameOfTime(entry.time, world.frameRate) }));
    replaceTrackKeyframes(world, layer, paramChannel(template, key), keys);
  }
}

/** Puts the keyframes of changed parameters in place of those that stand on the timeline. */
export function writeParamTracksToEntities(
  world: EditorWorld,
  layer: number,
  { template, params }: Pick<TemplateSettings, "template" | "params">,
): void {
  const next = readParamTracks(params);
  for (const key of new Set([...Object.keys(tracksOf(world, layer, template)), ...Object.keys(next)])) {
    const keys = (next[key] ?? []).map((entry) => ({
      ...entry,
      time: frameOfTime(entry.time, world.frameRate),
    }));
    replaceTrackKeyframes(world, layer, paramChannel(template, key), keys);
  }
}

/** For when another template takes the place of the one that they belong to. */
export function removeKeyframes(world: EditorWorld, layer: number): void {
  const { Cache, KeyframeTrack } = world.components;
  const tracks = [...(Cache.keyframeTracks[layer] ?? [])];
  for (const track of tracks)
    if (KeyframeTrack.property[track]?.startsWith(CHANNEL_PREFIX)) deleteEntity(world, track);
}

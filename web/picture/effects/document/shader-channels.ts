import { keyAtPlayhead, toggleTrackKeyframe } from "@document/keyframes";
import {
  ensureRowExpanded,
  evaluateChannelKeyframes,
  findKeyframeTrack,
  keyframesOf,
  layerLocalFrame,
  owningLayerOf,
} from "@document/world/animation";
import type { EditorWorld } from "@document/world/core";
import type { StoredParams } from "../registry/codec";
import type { EffectDefinition, EffectParam } from "../registry/definition";
import { effectKeyFromPaintId, getEffectByKey } from "../registry/registry";
import { readEffectParams, storedParamsOf, writeEffectParams } from "./shader-params";

/** Number parameters have keyframe tracks below their effect, named after the effect and the parameter. */
export const SHADER_CHANNEL_PREFIX = "velk:shader.";

export const formatShaderChannel = (effectKey: string, paramKey: string): string =>
  `${SHADER_CHANNEL_PREFIX}${effectKey}.${paramKey}`;

export function parseShaderChannel(channel: string): { effectKey: string; paramKey: string } | null {
  if (!channel.startsWith(SHADER_CHANNEL_PREFIX)) return null;
  const names = channel.slice(SHADER_CHANNEL_PREFIX.length);
  const dot = names.indexOf(".");
  if (dot <= 0 || dot === names.length - 1) return null;
  return { effectKey: names.slice(0, dot), paramKey: names.slice(dot + 1) };
}

export function resolveShaderChannel(
  channel: string,
): { definition: EffectDefinition; param: EffectParam } | null {
  const names = parseShaderChannel(channel);
  const definition = names && getEffectByKey(names.effectKey);
  const param = definition?.params.find(({ key }) => key === names!.paramKey);
  return definition && param ? { definition, param } : null;
}

/** A keyed rate would make the clock jump wherever the rate changes. */
export const isKeyframableShaderParam = ({ kind, hidden, key }: EffectParam): boolean =>
  kind === "number" && !hidden && key !== "speed";

/** The value of a track at a time of its layer; null without keyframes. */
export function evaluateTrackAt(world: EditorWorld, track: number, time: number): number | null {
  const { Cache, KeyframeTrack } = world.components;
  const keyframes = Cache.keyframes[track] ?? keyframesOf(world, track);
  return evaluateChannelKeyframes(world, keyframes, time, KeyframeTrack.property[track]);
}

/**
 * What an effect or shader paint is drawn with now: the stored parameters, with the keyed ones as they stand at the
 * layer's time. Without keyframes it is the stored record itself.
 */
export function evaluateShaderUniforms(world: EditorWorld, layer: number, eid: number): StoredParams | null {
  const stored = storedParamsOf(world, eid);
  const { Cache, Computed, KeyframeTrack, Shader } = world.components;
  const tracks = Cache.keyframeTracks[layer];
  if (!tracks?.length) return stored;
  let keyed: StoredParams | null = null;
  for (const track of tracks) {
    if (KeyframeTrack.target[track] !== eid) continue;
    // Tracks of a paint that was here before stay, and mean nothing to this one.
    const names = parseShaderChannel(KeyframeTrack.property[track]);
    if (names === null || names.effectKey !== effectKeyFromPaintId(Shader.code[eid])) continue;
    const value = evaluateTrackAt(world, track, Computed.localTime[layer] ?? 0);
    if (value !== null) (keyed ??= { ...stored })[names.paramKey] = value;
  }
  return keyed ?? stored;
}

export function hasKeyframedShaderChannels(world: EditorWorld, eid: number): boolean {
  const layer = owningLayerOf(world, eid);
  if (layer === null) return false;
  const { Cache, KeyframeTrack, Shader } = world.components;
  const key = effectKeyFromPaintId(Shader.code[eid]);
  return (Cache.keyframeTracks[layer] ?? []).some(
    (track) =>
      KeyframeTrack.target[track] === eid &&
      parseShaderChannel(KeyframeTrack.property[track])?.effectKey === key,
  );
}

export const findShaderParamTrack = (
  world: EditorWorld,
  eid: number,
  definition: EffectDefinition,
  paramKey: string,
): number | null => findKeyframeTrack(world, eid, formatShaderChannel(definition.key, paramKey));

/** Sets one parameter; the others keep their values, and the preset's name goes. */
export function setShaderUniformValue(
  world: EditorWorld,
  eid: number,
  definition: EffectDefinition,
  paramKey: string,
  value: number,
): void {
  const params = readEffectParams(world, eid, definition);
  writeEffectParams(world, eid, definition, { ...params, [paramKey]: value });
}

/** The keyframe button of a parameter: removes the keyframe at the playhead, or adds one. */
export function toggleShaderParamKeyframe(
  world: EditorWorld,
  eid: number,
  definition: EffectDefinition,
  paramKey: string,
): void {
  const layer = owningLayerOf(world, eid);
  if (layer === null) return;
  const track = findShaderParamTrack(world, eid, definition, paramKey);
  const current = readEffectParams(world, eid, definition)[paramKey];
  const keyed = track === null ? null : evaluateTrackAt(world, track, layerLocalFrame(world, layer));
  const value = keyed ?? (typeof current === "number" ? current : 0);
  toggleTrackKeyframe(world, eid, formatShaderChannel(definition.key, paramKey), value);
  if (track === null) ensureRowExpanded(world, eid);
}

/** Sets a keyed parameter at the playhead. It joins the caller's transaction. */
export function setShaderParamKeyAtPlayhead(
  world: EditorWorld,
  eid: number,
  definition: EffectDefinition,
  paramKey: string,
  value: number,
): void {
  keyAtPlayhead(world, eid, formatShaderChannel(definition.key, paramKey), value);
  setShaderUniformValue(world, eid, definition, paramKey, value);
}

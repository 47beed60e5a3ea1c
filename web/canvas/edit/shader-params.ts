/*
 * Gives a shader parameter the label, display range and read and write functions of an animated
 * value. The name is resolved once to a definition and a parameter, and the returned functions
 * share these. A name that resolves to nothing gives null.
 */
import { owningLayerOf } from "@document/world/animation";
import {
  evaluateShaderUniforms,
  findShaderParamTrack,
  resolveShaderChannel,
  setShaderParamKeyAtPlayhead,
  setShaderUniformValue,
  toggleShaderParamKeyframe,
} from "@picture/effects/document/shader-channels";
import { decodeEffectParams, defaultParamStep } from "@picture/effects/registry/codec";
import type { PropertyFamily } from "./animated-value";

/** Fields, keyframe buttons and the timeline work with parameters as with any other animated value. */
export const shaderParams: PropertyFamily = (world, eid, name) => {
  const resolved = resolveShaderChannel(name);
  if (!resolved) return null;
  const { definition, param } = resolved;
  // The step also decides the decimals shown: 1 or more gives none, 0.1 up to 1 gives one, and a
  // smaller step such as 0.05 gives two.
  const step = defaultParamStep(param);
  return {
    label: param.label,
    display: {
      unit: param.unit,
      step,
      decimals: step >= 1 ? 0 : step >= 0.1 ? 1 : 2,
      min: param.min,
      max: param.max,
    },
    read() {
      const layer = owningLayerOf(world, eid);
      const stored = layer === null ? null : evaluateShaderUniforms(world, layer, eid);
      const value = decodeEffectParams(definition, stored)[param.key];
      // Parameters that decode to something other than a number can't be shown in a number field
      // and read as null.
      return typeof value === "number" ? value : null;
    },
    write(value) {
      // Looked up on each write, since a track may have come or gone since this object was made.
      const isKeyed = findShaderParamTrack(world, eid, definition, param.key) !== null;
      const set = isKeyed ? setShaderParamKeyAtPlayhead : setShaderUniformValue;
      world.history.transaction(isKeyed ? "Edit shader keyframe" : "Edit shader", () =>
        set(world, eid, definition, param.key, value),
      );
    },
    // Sets the plain value even where a track exists, and opens no transaction of its own, unlike
    // `write`.
    keep: (value) => setShaderUniformValue(world, eid, definition, param.key, value),
    toggleKey: () => toggleShaderParamKeyframe(world, eid, definition, param.key),
  };
};

import {
  buildGpuUniforms,
  decodeEffectParams,
  isSizingParam,
  type StoredParams,
  withSizingDefaults,
} from "../registry/codec";
import type { EffectDefinition, EffectParams, GpuUniforms } from "../registry/definition";

export interface ReadParams {
  params: EffectParams;
  uniforms: GpuUniforms;
  /** For a paint that runs as an effect: it fills the box, wherever it would stand in a shape. */
  boxUniforms: GpuUniforms;
}

interface Memo extends ReadParams {
  definition: EffectDefinition;
}

const memos = new WeakMap<StoredParams, Memo>();

/** The values of a stored record, read once: a change stores a new record. */
export function readStoredParams(definition: EffectDefinition, stored: StoredParams | null): ReadParams {
  const known = stored && memos.get(stored);
  if (known?.definition === definition) return known;
  const params = decodeEffectParams(definition, stored);
  const uniforms = buildGpuUniforms(definition, params);
  const boxUniforms = definition.params.some(isSizingParam) ? withSizingDefaults(uniforms) : uniforms;
  const memo = { definition, params, uniforms, boxUniforms };
  if (stored) memos.set(stored, memo);
  return memo;
}

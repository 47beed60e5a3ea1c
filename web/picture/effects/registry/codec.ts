import { colorVector, hexColor } from "./colour";
import type {
  EffectDefinition,
  EffectParam,
  EffectParams,
  EffectPreset,
  EffectValue,
  GpuUniforms,
} from "./definition";

/** How parameters are stored: in a component's `uniforms`, as numbers and texts. */
export type StoredParams = Record<string, unknown>;

/** Where the name of the preset stands from which the values come. */
const PRESET_NAME = "__preset";

/** How the shader library numbers the ways a picture fits its box. */
export const FITS = { none: 0, contain: 1, cover: 2 } as const;

export const defaultEffectParams = (definition: EffectDefinition): EffectParams => ({
  ...definition.presets[0]?.params,
});

export const presetEffectParams = (definition: EffectDefinition, preset: EffectPreset): EffectParams => ({
  ...defaultEffectParams(definition),
  ...preset.params,
});

/** The preset that stored values come from; null when a person has set them. */
export function presetNameOf(stored: StoredParams | null | undefined): string | null {
  const name = stored?.[PRESET_NAME];
  return typeof name === "string" && name ? name : null;
}

function storedValue({ kind }: EffectParam, value: EffectValue): number | string | undefined {
  switch (kind) {
    case "colors":
      // Commas separate the colours, and other notations contain some.
      return Array.isArray(value) ? value.map(hexColor).join(",") : String(value);
    case "bool":
      return value ? 1 : 0;
    case "number":
      return Number.isFinite(value) ? (value as number) : undefined;
    default:
      return String(value);
  }
}

export function encodeEffectUniforms(
  definition: EffectDefinition,
  params: EffectParams,
  presetName: string | null,
): StoredParams {
  const stored: StoredParams = {};
  for (const param of definition.params) {
    const value = params[param.key];
    const kept = value === undefined || value === null ? undefined : storedValue(param, value);
    if (kept !== undefined) stored[param.key] = kept;
  }
  if (presetName) stored[PRESET_NAME] = presetName;
  return stored;
}

/** The value that a stored one stands for; undefined when it is of no use. */
function readValue({ kind, max, options }: EffectParam, stored: unknown): EffectValue | undefined {
  switch (kind) {
    case "colors": {
      const items = typeof stored === "string" ? stored.split(",") : Array.isArray(stored) ? stored : [];
      const colors = items.map((item) => String(item).trim()).filter(Boolean);
      return colors.length ? colors.slice(0, max) : undefined;
    }
    case "bool":
      return stored !== 0 && stored !== "0" && stored !== false && stored !== "false" && stored !== "";
    case "number": {
      const number = typeof stored === "string" && !stored.trim() ? Number.NaN : Number(stored);
      return Number.isFinite(number) ? number : undefined;
    }
    case "enum":
      return !options || options.includes(String(stored)) ? String(stored) : undefined;
    default:
      return String(stored);
  }
}

/** The parameters with their defaults wherever nothing usable is stored. */
export function decodeEffectParams(
  definition: EffectDefinition,
  stored: StoredParams | null | undefined,
): EffectParams {
  const params: Record<string, EffectValue> = { ...defaultEffectParams(definition) };
  if (!stored) return params;
  for (const param of definition.params) {
    const value = stored[param.key];
    const read = value === undefined || value === null ? undefined : readValue(param, value);
    if (read !== undefined) params[param.key] = read;
  }
  return params;
}

export function buildGpuUniforms(definition: EffectDefinition, params: EffectParams): GpuUniforms {
  const uniforms: GpuUniforms = {};
  for (const { key, kind, uniform, map = FITS as Readonly<Record<string, number>> } of definition.params) {
    if (uniform === null) continue;
    const value = params[key];
    if (kind === "colors") {
      const colors = Array.isArray(value) ? value.map(colorVector) : [];
      uniforms[uniform] = colors;
      uniforms[`${uniform}Count`] = colors.length;
    } else if (kind === "color") uniforms[uniform] = colorVector(value);
    else if (kind === "enum") uniforms[uniform] = map[String(value)] ?? 0;
    else if (kind === "bool") uniforms[uniform] = value === true;
    else uniforms[uniform] = Number.isFinite(Number(value)) ? Number(value) : 0;
  }
  return definition.derive ? { ...uniforms, ...definition.derive(params) } : uniforms;
}

/** A paint that runs as a layer's effect always fills the box. */
const FULL_BOX: GpuUniforms = {
  u_fit: FITS.cover,
  u_scale: 1,
  u_rotation: 0,
  u_offsetX: 0,
  u_offsetY: 0,
  u_originX: 0.5,
  u_originY: 0.5,
  u_worldWidth: 0,
  u_worldHeight: 0,
};

export const withSizingDefaults = (uniforms: GpuUniforms): GpuUniforms => ({ ...uniforms, ...FULL_BOX });

export const isSizingParam = ({ sizing, uniform }: EffectParam): boolean =>
  sizing === true && uniform !== null;

export const defaultParamStep = ({ step, min = 0, max = 1 }: EffectParam): number =>
  step ?? (max - min <= 20 ? 0.01 : 1);

/** An effect's own clock: `speed` is its rate, `frame` where it begins in milliseconds. */
export function effectTimeSeconds({ frame, speed }: EffectParams, sceneSeconds: number): number {
  const begin = typeof frame === "number" ? frame : 0;
  return begin / 1000 + sceneSeconds * (typeof speed === "number" ? speed : 1);
}

export function chooseEffectEngine(definition: EffectDefinition, params: EffectParams): "cpu" | "gpu" {
  if (!definition.cpu) return "gpu";
  return (definition.fragment && definition.engine?.(params)) || "cpu";
}

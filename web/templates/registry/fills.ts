import { colorIntToHex, parseColorValue } from "@document/world/colour";
import type { TemplateParams } from "@document/world/templates";

export interface TemplateGradientStop {
  /** From 0 to 1; some lie beyond. */
  offset: number;
  /** "#RRGGBB" */
  color: string;
  opacity: number;
}

export interface TemplateGradient {
  kind: "linear" | "radial";
  /** Whole degrees. */
  rotation: number;
  /** In the order in which they were made. */
  stops: readonly TemplateGradientStop[];
}

/** What a part of a template is filled with. What the other modes show stays for when they come back. */
export interface TemplateFill {
  mode: "none" | "color" | "gradient" | "image";
  color: string;
  color2: string;
  gradient: TemplateGradient | null;
  /** A picture of the project, or another frame. */
  assetId: string | null;
}

/** The parameters in which a fill is kept. */
export interface FillKeys {
  modeKey: string;
  colorKey: string;
  color2Key: string;
  gradientKey: string;
  assetKey: string;
}

const MODES: readonly unknown[] = ["none", "color", "gradient", "image"];
const FIRST = { color: "#8E8E93", gradient: "#F58529" };
const SECOND = "#DD2A7B";

const numberOr = (value: unknown, fallback: number) =>
  typeof value === "number" && Number.isFinite(value) ? value : fallback;

/** A colour as every canvas knows it; null for a text that is none. */
function readColour(value: unknown): string | null {
  const colour = typeof value === "string" ? parseColorValue(value) : null;
  return colour === null ? null : colorIntToHex(colour);
}

function velkAvatarGradientOf(value: unknown): TemplateGradient | null {
  const { kind, rotation, stops } = (value ?? {}) as Partial<Record<keyof TemplateGradient, unknown>>;
  const read = (Array.isArray(stops) ? stops : []).flatMap((stop) => {
    const { offset, color, opacity } = (stop ?? {}) as Partial<Record<keyof TemplateGradientStop, unknown>>;
    const read = readColour(color);
    return read === null ? [] : [{ offset: numberOr(offset, 0), color: read, opacity: numberOr(opacity, 1) }];
  });
  if (!read.length) return null;
  return { kind: kind === "radial" ? "radial" : "linear", rotation: numberOr(rotation, 0), stops: read };
}

export function readFill(keys: FillKeys, params: TemplateParams): TemplateFill {
  const text = (key: string) => (typeof params[key] === "string" && params[key] ? params[key] : null);
  const assetId = text(keys.assetKey);
  const stored = params[keys.modeKey];
  const mode = MODES.includes(stored) ? (stored as TemplateFill["mode"]) : assetId ? "image" : "none";
  return {
    mode,
    color: readColour(params[keys.colorKey]) ?? (mode === "gradient" ? FIRST.gradient : FIRST.color),
    color2: readColour(params[keys.color2Key]) ?? SECOND,
    gradient: velkAvatarGradientOf(params[keys.gradientKey]),
    assetId,
  };
}

/** The parameters that make a fill; those that it doesn't need are left out, or undefined. */
export function writeFill(keys: FillKeys, params: TemplateParams, fill: TemplateFill): TemplateParams {
  const { mode, color, color2, gradient, assetId } = fill;
  const isKept = (key: string, isUsed: boolean) => isUsed || typeof params[key] === "string";
  return {
    [keys.modeKey]: mode,
    ...(isKept(keys.colorKey, mode === "color" || mode === "gradient") ? { [keys.colorKey]: color } : {}),
    ...(isKept(keys.color2Key, mode === "gradient") ? { [keys.color2Key]: color2 } : {}),
    ...(gradient ? { [keys.gradientKey]: gradient } : {}),
    [keys.assetKey]: assetId ?? undefined,
  };
}

import type { PAINT_GROUPS } from "../library/paint";
import type { CpuRenderer } from "./cpu-renderer";
import type { EffectGroup } from "./groups";

/** What one parameter holds: a number, a switch, one of some texts, a colour, or a list of colours. */
export type EffectValue = number | boolean | string | readonly string[];
export type EffectParams = Readonly<Record<string, EffectValue>>;

/** What a program on the graphics card is given, by the names of its uniforms. */
export type GpuUniforms = Record<
  string,
  number | boolean | readonly number[] | readonly (readonly number[])[]
>;

export interface EffectParam {
  key: string;
  label: string;
  kind: "number" | "enum" | "bool" | "color" | "colors";
  /** The uniform that receives the value; null when only code reads it. */
  uniform: string | null;
  /** The ends of the slider; for "colors", `max` is the most colours kept. */
  min?: number;
  max?: number;
  step?: number;
  /** Shown after the value. */
  unit?: string;
  /** Shown in place of 0. */
  zero?: string;
  options?: readonly string[];
  /** What the program is given for each option. */
  map?: Readonly<Record<string, number>>;
  /** The control is shown only while this holds. */
  when?: (params: EffectParams) => boolean;
  /** Set by code, never shown. */
  hidden?: boolean;
  /** Places a paint in the box that it fills. */
  sizing?: boolean;
  /** Measured in units of the layer, as its sides are. */
  isLength?: boolean;
}

export interface EffectPreset {
  name: string;
  params: EffectParams;
}

export interface EffectLayoutRow {
  label: string;
  keys: readonly string[];
  when?: (params: EffectParams) => boolean;
}

/** A group of parameters in the panel; its toggle is bound to a "bool" parameter. */
export interface EffectLayoutSection {
  title?: string;
  toggle?: { key: string; kind: "switch" | "eye" };
  rows: readonly EffectLayoutRow[];
}

/** What an effect may adapt itself to when it is added to a layer. */
export interface LayerMeasures {
  /** Where it stands in its parent. */
  x: number;
  y: number;
  /** In its own units. */
  width: number;
  height: number;
  /** How much larger than these the document shows it. */
  scale: number;
  /** Of a text, in its own units. */
  fontSize?: number;
}

/** The stages of a program that comes with a package, loaded when an effect is first drawn. */
export interface ShaderProgram {
  vertex: string;
  fragment: string;
}

/**
 * All there is to know about one effect or shader paint. It stands in a file of its own; pickers, panels, the
 * timeline, the clipboard and films read it from the registry. Documents store only its key and the parameters.
 */
export interface EffectDefinition {
  key: string;
  label: string;
  /** The heading in the picker under which it stands. */
  group: EffectGroup | (typeof PAINT_GROUPS)[number];
  /** One sentence. */
  description: string;
  /** GLSL ES 3.00; empty when the effect has no program for the graphics card. */
  fragment: string | (() => Promise<ShaderProgram>);
  /** The picture that the program samples: none, the source itself, or what a preparation makes of it. */
  image: null | "raw" | "heatmap" | "liquidMetal" | "gemSmoke";
  /** The program samples `u_image` although it needs no picture. */
  isImageUniform?: boolean;
  /** The program samples `u_noiseTexture`. */
  noise?: boolean;
  /** The program reads `u_image` also at lower resolutions. */
  mipmaps?: boolean;
  /** The picture is handed over with its colours multiplied by alpha. */
  premultiplied?: boolean;
  /** Each pixel stays as opaque as it was. */
  keepsAlpha?: boolean;
  /** Moves or softens the edges of texts and groups too. Other effects keep to what the layer covered before. */
  reshapes?: boolean;
  cpu?: CpuRenderer;
  /** Which way is taken when there are both. */
  engine?: (params: EffectParams) => "cpu" | "gpu";
  /** Whether the result depends on the time. A program that reads none never does, and needs no answer. */
  readsTime?: (params: EffectParams) => boolean;
  /** Further uniforms, computed from the parameters. */
  derive?: (params: EffectParams) => GpuUniforms;
  /** Effects that change how a layer is drawn, not its pixels: over it, tilted, sharing a vanishing point, repeated. */
  overlay?: boolean;
  transform3d?: boolean;
  perspective3d?: boolean;
  repeat?: boolean;
  /** Hidden parameters that keep what the layer was like when it got the effect. */
  measure?: (layer: LayerMeasures) => EffectParams;
  /** What of that changes when the layer is measured from another point of its picture, so far from the old one. */
  followOrigin?: (params: EffectParams, by: { x: number; y: number }) => EffectParams;
  /** Adapts a preset's sizes to these. */
  fit?: (params: EffectParams) => EffectParams;
  /** Parameters that stay as they are when a preset is applied. */
  presetKeeps?: readonly string[];
  /** How the panel groups the parameters; without it they stand in their order. */
  layout?: readonly EffectLayoutSection[];
  params: readonly EffectParam[];
  /** The first one gives the defaults. */
  presets: readonly EffectPreset[];
}

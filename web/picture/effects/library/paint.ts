import type * as Shaders from "@paper-design/shaders";
import { FITS } from "../registry/codec";
import type { EffectDefinition, EffectParam, EffectParams, EffectValue } from "../registry/definition";
import { choice, number, presetsOver } from "../registry/params";
import { loadShaderLibrary } from "./load-programs";

export const PAINT_GROUPS = ["Gradients", "Patterns", "Image effects", "Logo effects"] as const;

interface Paint
  extends Pick<EffectDefinition, "key" | "label" | "description" | "noise" | "mipmaps" | "isImageUniform"> {
  group: (typeof PAINT_GROUPS)[number];
  program: (shaders: typeof Shaders) => string;
  image?: EffectDefinition["image"];
  params: readonly EffectParam[];
  /** The first one gives the defaults; the others name what they change of it. */
  presets: Readonly<Record<string, EffectParams>>;
  /** Where the paint stands in its box unless a preset says so. */
  placement?: EffectParams;
  /** Paints that move have a clock. */
  moves?: boolean;
}

const sized = { sizing: true };

const PLACEMENT = [
  choice("fit", "Fit", ["none", "contain", "cover"], { uniform: "u_fit", map: FITS, ...sized }),
  number("scale", "Scale", [0.01, 4], "u_scale", sized),
  number("rotation", "Rotation", [0, 360], "u_rotation", { step: 1, unit: "°", ...sized }),
  number("offsetX", "Offset X", [-1, 1], "u_offsetX", sized),
  number("offsetY", "Offset Y", [-1, 1], "u_offsetY", sized),
  number("originX", "Origin X", [0, 1], "u_originX", sized),
  number("originY", "Origin Y", [0, 1], "u_originY", sized),
  number("worldWidth", "World width", [0, 8192], "u_worldWidth", { hidden: true, ...sized }),
  number("worldHeight", "World height", [0, 8192], "u_worldHeight", { hidden: true, ...sized }),
];

const IN_THE_MIDDLE = {
  fit: "contain",
  scale: 1,
  rotation: 0,
  offsetX: 0,
  offsetY: 0,
  originX: 0.5,
  originY: 0.5,
  worldWidth: 0,
  worldHeight: 0,
};

const CLOCK = [
  number("speed", "Speed", [0, 4]),
  number("frame", "Start", [0, 60000], null, { step: 100, unit: " ms" }),
];

export const colors = (max: number): EffectParam => ({
  key: "colors",
  label: "Color",
  kind: "colors",
  uniform: "u_colors",
  max,
});

/**
 * On a layer's own picture there is a margin of nothing, which would show as a frame wherever a program looks beyond
 * the edge: the picture goes on there as it ends.
 */
const goOnBeyondEdge = (program: string): string =>
  program.replace(/\btexture\((?!\s*u_noiseTexture)/g, "pictureAt(").replace(
    "uniform sampler2D u_image;",
    `$&
uniform highp vec4 u_velkInset;
uniform bool u_velkFills;
vec4 pictureAt(sampler2D picture, highp vec2 uv) {
  highp vec2 size = vec2(textureSize(picture, 0));
  // Pictures begin at the top, the places of pixels at the bottom.
  highp vec2 place = vec2(gl_FragCoord.x, size.y - gl_FragCoord.y) / size;
  // Shadows and lines around the picture stay as they are.
  if (!u_velkFills || any(lessThan(vec4(place, 1.0 - place), u_velkInset))) return texture(picture, uv);
  highp vec2 first = u_velkInset.xy + 1.5 / size;
  return texture(picture, clamp(uv, first, max(first, 1.0 - u_velkInset.zw - 1.5 / size)));
}`,
  );

/** A paint of the shader library. Its program loads when the paint is first drawn. */
export function paint({ program, params, presets, placement, moves, image = null, ...rest }: Paint) {
  const [first] = Object.values(presets);
  const base: Record<string, EffectValue> = {
    ...IN_THE_MIDDLE,
    ...placement,
    ...(moves && { speed: 1, frame: 0 }),
    ...first,
  };
  const definition: EffectDefinition = {
    ...rest,
    image,
    fragment: async () => {
      const { shaders, vertexShaderSource } = await loadShaderLibrary();
      const fragment = program(shaders);
      return { vertex: vertexShaderSource, fragment: image ? goOnBeyondEdge(fragment) : fragment };
    },
    params: [...params, ...(moves ? CLOCK : []), ...PLACEMENT],
    presets: presetsOver<EffectParams>(base, presets),
  };
  return definition;
}

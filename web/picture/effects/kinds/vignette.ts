/*
 * Mixes a colour into a layer toward its edges and leaves alpha alone. The shader measures the
 * distance from the middle in a shape between ellipse and near rectangle, then turns it into a
 * soft ramp.
 */
import type { EffectDefinition } from "../registry/definition";
import { color, number, presetTable } from "../registry/params";
import { LAYER_EFFECT, LAYER_PROGRAM } from "./layer-program";

const params = [
  number("amount", "Amount", [0, 1], "u_amount"),
  number("size", "Size", [0, 1], "u_size"),
  number("roundness", "Roundness", [0, 1], "u_roundness"),
  number("softness", "Softness", [0, 1], "u_softness"),
  color("color", "Color", "u_color"),
];

/**
 * A larger size starts the ramp further in. Classic starts at 0.725 and is 0.74 wide, so it tints
 * by about 0.19 at the middle of a side and 0.59 in a corner. The tint is multiplied by alpha to
 * match premultiplied colours.
 */
export const vignette: EffectDefinition = {
  ...LAYER_EFFECT,
  group: "Light",
  key: "vignette",
  keepsAlpha: true,
  label: "Vignette",
  description: "Darkens or tints toward the edges, pulling the eye to the center",
  params,
  presets: presetTable(params, {
    Classic: [0.6, 0.5, 1, 0.6, "#000000"],
    Tight: [0.8, 0.7, 0.7, 0.35, "#000000"],
    Faded: [0.5, 0.4, 1, 0.9, "#ffffff"],
  }),
  fragment: `${LAYER_PROGRAM}
uniform float u_amount;
uniform float u_size;
uniform float u_roundness;
uniform float u_softness;
uniform vec4 u_color;

void main() {
  vec2 q = abs(2.0 * (toLayerUV(v_imageUV) - 0.5));
  // From an ellipse to nearly a rectangle.
  float n = mix(8.0, 2.0, clamp(u_roundness, 0.0, 1.0));
  float d = pow(pow(q.x, n) + pow(q.y, n), 1.0 / n);
  float inner = mix(1.3, 0.15, u_size);
  float soft = mix(0.05, 1.2, u_softness);
  vec4 c = sharp(v_imageUV);
  fragColor = vec4(mix(c.rgb, u_color.rgb * c.a, smoothstep(inner, inner + soft, d) * u_amount), c.a);
}
`,
};

/*
 * Adds a blurred, tinted copy of a layer's bright areas to its sharp picture. The blur is read
 * first and its brightness judged afterwards, so the threshold applies to the blurred colours.
 */
import type { EffectDefinition } from "../registry/definition";
import { color, number, presetTable } from "../registry/params";
import { BLUR_SAMPLER, LAYER_EFFECT, LAYER_PROGRAM } from "./layer-program";

/**
 * Radius feeds u_pyrMax, so it is both the blur that is asked for and its upper limit.
 */
const params = [
  number("threshold", "Threshold", [0, 1], "u_threshold"),
  number("amount", "Amount", [0, 2], "u_amount"),
  number("radius", "Radius", [0, 8], "u_pyrMax"),
  color("color", "Tint", "u_color"),
];

/**
 * Colour is divided by alpha before its brightness is measured, or translucent areas would count
 * as dark. Threshold 0.6 lets nothing through up to 0.45 and everything from 0.75. Light is
 * weighted with the sharp pixel's alpha and capped there, which keeps the layer's outline.
 */
export const glow: EffectDefinition = {
  ...LAYER_EFFECT,
  group: "Light",
  key: "glow",
  keepsAlpha: true,
  label: "Glow",
  description: "Bright areas bleed light into their surroundings",
  mipmaps: true,
  params,
  presets: presetTable(params, {
    "Soft glow": [0.6, 0.8, 3, "#ffffff"],
    Halation: [0.8, 0.6, 1.5, "#ff7a3c"],
    Dreamy: [0.3, 1, 5, "#ffffff"],
  }),
  fragment: `${LAYER_PROGRAM}${BLUR_SAMPLER}
uniform float u_threshold;
uniform float u_amount;
uniform vec4 u_color;

void main() {
  vec4 c = sharp(v_imageUV);
  vec4 g = pyrSample(v_imageUV, u_pyrMax, u_pyrMax);
  vec3 straight = g.a > 0.0001 ? g.rgb / g.a : vec3(0.0);
  float lum = dot(straight, vec3(0.2126, 0.7152, 0.0722));
  float bright = smoothstep(u_threshold - 0.15, u_threshold + 0.15, lum);
  vec3 light = straight * u_color.rgb * bright * u_amount * g.a;
  fragColor = vec4(min(c.rgb + light * c.a, c.a), c.a);
}
`,
};

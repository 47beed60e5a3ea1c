/*
 * Shifts red and blue in opposite directions along the line from a movable centre, while green and
 * alpha come from the pixel itself. One parameter list feeds both the definition and its presets,
 * and the last argument of each entry names the uniform that the shader reads.
 */
import type { EffectDefinition } from "../registry/definition";
import { number, presetTable } from "../registry/params";
import { LAYER_EFFECT, LAYER_PROGRAM } from "./layer-program";

/**
 * Preset rows follow this order by position: Lens means amount 0.3, falloff 0.6 and centre 0, 0.
 */
const params = [
  number("amount", "Amount", [0, 1], "u_amount"),
  number("falloff", "Falloff", [0, 1], "u_falloff"),
  number("centerX", "Center X", [-1, 1], "u_centerX"),
  number("centerY", "Center Y", [-1, 1], "u_centerY"),
];

/**
 * At amount 1, the shift is 0.04 of the layer's height with falloff 0; with falloff 1 it grows
 * with the cube of the distance, up to 0.04 * 1.5³ = 0.135. Colours are premultiplied, hence the
 * cap at green's alpha.
 */
export const chromaticAberration: EffectDefinition = {
  ...LAYER_EFFECT,
  group: "Lens",
  key: "chromatic-aberration",
  keepsAlpha: true,
  label: "Chromatic aberration",
  description: "Pulls red and blue apart from the center, the look of a cheap lens",
  params,
  presets: presetTable(params, {
    Lens: [0.3, 0.6, 0, 0],
    Even: [0.2, 0, 0, 0],
    Strong: [0.8, 0.4, 0, 0],
  }),
  fragment: `${LAYER_PROGRAM}
uniform float u_amount;
uniform float u_falloff;
uniform float u_centerX;
uniform float u_centerY;

void main() {
  vec2 luv = toLayerUV(v_imageUV);
  float aspect = layerAspect();
  vec2 p = luv - 0.5 - 0.5 * vec2(u_centerX, u_centerY);
  p.x *= aspect;
  float rr = 2.0 * length(p);
  vec2 dir = rr > 0.00001 ? normalize(p) : vec2(0.0);
  float k = u_amount * 0.04 * pow(min(rr, 1.5), mix(0.0, 3.0, u_falloff));
  vec2 offset = vec2(dir.x / aspect, dir.y) * k;
  vec4 green = sharp(v_imageUV);
  float red = beside(toPassUV(luv + offset), green).r;
  float blue = beside(toPassUV(luv - offset), green).b;
  fragColor = vec4(min(vec3(red, green.g, blue), green.a), green.a);
}
`,
};

/*
 * Blends a grey for each pixel into the picture with an overlay, on colour freed of its alpha, and
 * multiplies the alpha back. A grey of 0.5 changes nothing; darker and lighter greys push the
 * colour down or up.
 */
import type { EffectDefinition } from "../../registry/definition";
import { number, toggle } from "../../registry/params";
import { look } from "../kit/look";
import { GRAIN_GLSL, LOOK_SHADER_PRELUDE } from "../kit/program";

/**
 * Crawling grain takes a new step thirty times a second: a time held as 0.09999 still gives step
 * 3, thanks to the small addition. Still grain stays at step 0.
 */
export const grain: EffectDefinition = {
  ...look("Film"),
  key: "grain",
  keepsAlpha: true,
  label: "Grain",
  description: "Film grain laid over the picture, still or crawling",
  params: [number("amount", "Grain", [0, 0.8], "u_amount"), toggle("animate", "Crawl", "u_animate")],
  presets: [
    { name: "Film", params: { amount: 0.35, animate: true } },
    { name: "Still", params: { amount: 0.25, animate: false } },
    { name: "Heavy", params: { amount: 0.6, animate: true } },
  ],
  fragment: `${LOOK_SHADER_PRELUDE}${GRAIN_GLSL}
uniform float u_time;
uniform float u_amount;
uniform bool u_animate;

vec3 overlay(vec3 below, float above) {
  return mix(2.0 * below * above, 1.0 - 2.0 * (1.0 - below) * (1.0 - above), step(0.5, below));
}

void main() {
  vec4 c = sharp(v_imageUV);
  vec3 below = plain(c);
  // Frames begin at times that a float may hold a little short.
  float grey = grain(ivec2(pixel()), u_animate ? int(floor(u_time * 30.0 + 0.01)) : 0);
  fragColor = vec4(mix(below, overlay(below, grey), u_amount) * c.a, c.a);
}
`,
};

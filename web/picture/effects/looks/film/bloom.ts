/*
 * Lays two reduced copies of the picture over it, a wide one and then a narrow one, with a screen
 * blend that can only brighten. Colour is divided by its alpha for the blend and multiplied back
 * at the end, so the alpha stays as it was.
 */
import type { EffectDefinition } from "../../registry/definition";
import { number } from "../../registry/params";
import { look } from "../kit/look";
import { LOOK_SHADER_PRELUDE } from "../kit/program";

/**
 * The wide pass stops growing at an amount of 1 while the narrow one goes on: at 1.5 they weigh 1
 * and 0.825, each times the alpha of the light.
 */
export const bloom: EffectDefinition = {
  ...look("Film"),
  key: "bloom",
  keepsAlpha: true,
  label: "Bloom",
  description: "Bright parts spill a soft light over their neighbors — phosphor, neon, film",
  mipmaps: true,
  params: [number("amount", "Bloom", [0, 1.5], "u_amount")],
  presets: [
    { name: "Soft", params: { amount: 0.4 } },
    { name: "CRT", params: { amount: 0.7 } },
    { name: "Neon", params: { amount: 0.9 } },
  ],
  fragment: `${LOOK_SHADER_PRELUDE}
uniform float u_amount;

vec3 spill(vec3 c, float level, float amount) {
  vec4 light = spread(v_imageUV, level);
  return mix(c, 1.0 - (1.0 - c) * (1.0 - plain(light)), min(1.0, amount) * light.a);
}

void main() {
  vec4 c = sharp(v_imageUV);
  // A fourteenth of the size, then a quarter.
  vec3 lit = spill(spill(plain(c), 3.8073549, u_amount), 2.0, 0.55 * u_amount);
  fragColor = vec4(lit * c.a, c.a);
}
`,
};

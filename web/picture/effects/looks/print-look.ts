/*
 * Gives a picture the look of faded print through one fragment shader, and declares the controls
 * and the preset that feed it. Controls reach the shader as uniforms in their own scales, such as
 * percent or 0 to 255, and the shader brings them down to 0 to 1 itself.
 */
import type { EffectDefinition } from "../registry/definition";
import { choice, number, shownWhile, whileIs } from "../registry/params";
import { look } from "./kit/look";
import { GRAIN_GLSL, LOOK_SHADER_PRELUDE } from "./kit/program";

/**
 * The modes are told apart at 0.5 and 1.5, between the 0, 1 and 2 that the "Grain moves" control
 * maps to. In steps, rate 6 at 0.5 seconds gives floor(3.01), step 3; the added 0.01 keeps a time
 * a hair short of a boundary from showing the step before. The black floor and the ceiling come
 * last, since warmth could otherwise push a channel past them.
 */
const PRINT_LOOK_FRAGMENT = `${LOOK_SHADER_PRELUDE}${GRAIN_GLSL}
uniform float u_time;
uniform float u_grain;
uniform float u_moves;
uniform float u_rate;
uniform float u_blackLift;
uniform float u_whiteCeiling;
uniform float u_saturation;
uniform float u_warmth;

int grainStep() {
  if (u_moves > 1.5) return 0;
  return int(floor(u_time * (u_moves > 0.5 ? 30.0 : max(0.1, u_rate)) + 0.01));
}

vec3 saturated(vec3 c, float amount) {
  float grey = dot(c, vec3(0.213, 0.715, 0.072));
  return clamp(mix(vec3(grey), c, amount), 0.0, 1.0);
}

void main() {
  vec4 source = sharp(v_imageUV);
  vec3 c = plain(source);
  float cell = max(0.001, min(layerPixels().x, layerPixels().y) / 1080.0);
  float grey = floor(grain(ivec2(floor(pixel() / cell)), grainStep()) * 255.0) / 255.0;
  c = mix(c, vec3(grey), clamp(u_grain / 100.0, 0.0, 1.0));
  c = saturated(c, clamp(u_saturation / 100.0, 0.0, 1.0));
  float warmth = u_warmth / 255.0;
  // What the cast takes below nothing comes back up.
  c.r = min(1.0, abs(c.r + warmth));
  c.b = min(1.0, abs(c.b - warmth));
  c = min(max(c, u_blackLift / 255.0), u_whiteCeiling / 255.0);
  fragColor = vec4(c * source.a, source.a);
}
`;

/**
 * The spread comes first, so the fields written below win over those of `look`.
 */
export const printLook: EffectDefinition = {
  ...look("Redraw"),
  key: "print-look",
  label: "Print look",
  description:
    "Scrapbook's paper — grey grain, muted colour, a warm cast, blacks and whites that never quite reach",
  params: [
    number("grain", "Grain", [0, 20], "u_grain", { step: 0.1, unit: "%" }),
    ...shownWhile(
      ({ grain }) => Number(grain) > 0,
      [
        choice("moves", "Grain moves", ["Steps", "Every frame", "Still"], {
          uniform: "u_moves",
          map: { Steps: 0, "Every frame": 1, Still: 2 },
        }),
        number("rate", "Rate", [1, 30], "u_rate", whileIs("moves", "Steps")),
      ],
    ),
    number("blackLift", "Black floor", [0, 60], "u_blackLift"),
    number("whiteCeiling", "Ceiling", [200, 255], "u_whiteCeiling"),
    number("saturation", "Saturation", [0, 100], "u_saturation", { unit: "%" }),
    number("warmth", "Warmth", [-10, 10], "u_warmth", { step: 0.1 }),
  ],
  presets: [
    {
      name: "Scrapbook",
      params: {
        grain: 5,
        moves: "Steps",
        rate: 6,
        blackLift: 15,
        whiteCeiling: 245,
        saturation: 80,
        warmth: 1.5,
      },
    },
  ],
  fragment: PRINT_LOOK_FRAGMENT,
};

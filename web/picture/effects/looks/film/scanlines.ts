/*
 * Splits the height into equal periods and darkens the second half of each, leaving the alpha
 * alone. Premultiplied colour can be scaled directly, so no division by alpha is needed.
 */
import type { EffectDefinition } from "../../registry/definition";
import { number } from "../../registry/params";
import { look } from "../kit/look";
import { LOOK_SHADER_PRELUDE } from "../kit/program";

/**
 * A pitch of 8 on a layer of 1080 pixels keeps four rows and darkens the next four. The period
 * stays at two pixels or more, so small pictures keep both kinds of row.
 */
export const scanlines: EffectDefinition = {
  ...look("Film"),
  key: "scanlines",
  keepsAlpha: true,
  label: "Scanlines",
  description: "Dark rows every few pixels — the raster of a tube screen",
  params: [
    number("amount", "Darkness", [0, 0.9], "u_amount"),
    number("pitch", "Pitch", [2, 12], "u_pitch", { step: 0.5 }),
  ],
  presets: [
    { name: "Fine", params: { amount: 0.25, pitch: 3 } },
    { name: "Tube", params: { amount: 0.35, pitch: 3 } },
    { name: "Coarse", params: { amount: 0.5, pitch: 8 } },
  ],
  fragment: `${LOOK_SHADER_PRELUDE}
uniform float u_amount;
uniform float u_pitch;

void main() {
  float period = max(2.0, u_pitch * pagePx());
  bool isDark = mod(pixel().y, period) >= 0.5 * period;
  vec4 c = sharp(v_imageUV);
  fragColor = vec4(isDark ? c.rgb * (1.0 - u_amount) : c.rgb, c.a);
}
`,
};

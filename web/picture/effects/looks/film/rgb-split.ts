/*
 * Reads the picture at two places, the same distance to the left and right, and joins the red of
 * one with the green and blue of the other.
 */
import type { EffectDefinition } from "../../registry/definition";
import { number } from "../../registry/params";
import { look } from "../kit/look";
import { LOOK_SHADER_PRELUDE } from "../kit/program";

/**
 * An amount of 0.6 on a layer of 1080 pixels shifts by 4.8 pixels each way, and never by less than
 * one. The larger alpha wins, and no colour may exceed it, as premultiplied colour requires.
 */
export const rgbSplit: EffectDefinition = {
  ...look("Film"),
  key: "rgb-split",
  label: "RGB split",
  description: "Red pulled one way, cyan the other — a misregistered print, a tired monitor",
  reshapes: true,
  params: [number("amount", "Split", [0, 2], "u_amount")],
  presets: [
    { name: "Slight", params: { amount: 0.3 } },
    { name: "Chromatic", params: { amount: 0.6 } },
    { name: "Torn", params: { amount: 1.4 } },
  ],
  fragment: `${LOOK_SHADER_PRELUDE}
uniform float u_amount;

void main() {
  vec2 shift = vec2(max(1.0, u_amount * 8.0 * pagePx()) / u_resolution.x, 0.0);
  vec4 own = u_velkSolid ? sharp(v_imageUV) : vec4(0.0);
  vec4 left = beside(v_imageUV - shift, own);
  vec4 right = beside(v_imageUV + shift, own);
  float alpha = max(left.a, right.a);
  fragColor = vec4(min(vec3(right.r, left.gb), alpha), alpha);
}
`,
};

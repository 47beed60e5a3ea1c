/*
 * Blurs a layer more and more from its middle toward its frame. The shader works out a blur level
 * from the distance to the centre and hands it to the shared sampler, once for the pixel and once
 * for the place it shares with its neighbours.
 */
import type { EffectDefinition } from "../registry/definition";
import { number, presetTable } from "../registry/params";
import { BLUR_SAMPLER, LAYER_EFFECT, LAYER_PROGRAM } from "./layer-program";

/**
 * Softness feeds u_pyrMax, which BLUR_SAMPLER declares; declaring it again below would clash.
 */
const params = [
  number("intensity", "Intensity", [0, 1], "u_intensity"),
  number("reach", "Reach", [0, 1], "u_reach"),
  number("ease", "Ease", [1, 4], "u_ease"),
  number("softness", "Softness", [0, 8], "u_pyrMax"),
];

/**
 * With "Vignette focus", blur starts at distance 0.92 - 0.86 * 0.4 = 0.576 and reaches level 0.5 *
 * 4 = 2 at the middle of a side, where the distance is 1. The clamp holds corners, at 1.41, to
 * that same level.
 */
export const edgeBlur: EffectDefinition = {
  ...LAYER_EFFECT,
  group: "Blur",
  key: "edge-blur",
  label: "Edge blur",
  description: "Sharp in the middle, soft toward the frame — a depth-of-field feel fitted to the layer",
  mipmaps: true,
  reshapes: true,
  params,
  presets: presetTable(params, {
    "Vignette focus": [0.5, 0.4, 2, 4],
    Tunnel: [0.85, 0.75, 2, 4],
    "Soft edges": [0.3, 0.2, 2.6, 4],
  }),
  fragment: `${LAYER_PROGRAM}${BLUR_SAMPLER}
uniform float u_intensity;
uniform float u_reach;
uniform float u_ease;

float amountAt(vec2 uv) {
  float d = length(2.0 * (toLayerUV(uv) - 0.5));
  float inner = mix(0.92, 0.06, u_reach);
  float ramp = pow(clamp((d - inner) / max(0.0001, 1.0 - inner), 0.0, 1.0), u_ease);
  return u_intensity * ramp * u_pyrMax;
}

void main() { fragColor = pyrSample(v_imageUV, amountAt(v_imageUV), amountAt(sharedPlace())); }
`,
};

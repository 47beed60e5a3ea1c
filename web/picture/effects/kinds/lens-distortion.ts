/*
 * Bends a layer's picture around a movable centre, outward for positive amounts and inward for
 * negative ones. For each pixel the shader works out which place of the layer to read, and leaves
 * it transparent where that place lies outside. Pixels in the margin are passed through unchanged.
 */
import type { EffectDefinition } from "../registry/definition";
import { number, presetTable } from "../registry/params";
import { LAYER_EFFECT, LAYER_PROGRAM } from "./layer-program";

const params = [
  number("amount", "Amount", [-1, 1], "u_amount"),
  number("zoom", "Zoom", [0.5, 2], "u_zoom"),
  number("centerX", "Center X", [-1, 1], "u_centerX"),
  number("centerY", "Center Y", [-1, 1], "u_centerY"),
];

/**
 * On a square layer, Barrel has strength 0.21, so a corner has bend 0.42 and reads at 1 / 1.42 =
 * 0.70 of its distance from the centre. Pinch reads the middle of a side at 1.21 / 1.25 = 0.97,
 * still inside, but a corner at 1.42 / 1.25 = 1.14, which comes out transparent.
 */
export const lensDistortion: EffectDefinition = {
  ...LAYER_EFFECT,
  group: "Lens",
  key: "lens-distortion",
  label: "Lens distortion",
  description: "Barrel bulge to pincushion pinch, fisheye at the extreme",
  reshapes: true,
  params,
  presets: presetTable(params, {
    Barrel: [0.35, 1, 0, 0],
    Fisheye: [0.9, 1, 0, 0],
    Pinch: [-0.35, 1.25, 0, 0],
  }),
  fragment: `${LAYER_PROGRAM}
uniform float u_amount;
uniform float u_zoom;
uniform float u_centerX;
uniform float u_centerY;

void main() {
  if (isBeside(toLayerUV(v_imageUV))) {
    fragColor = sharp(v_imageUV);
    return;
  }
  vec2 centre = 0.5 + 0.5 * vec2(u_centerX, u_centerY);
  // Circles stay circles.
  vec2 shape = vec2(layerAspect(), 1.0);
  vec2 p = (toLayerUV(v_imageUV) - centre) * shape * 2.0;
  // Wide layers reach as far from the centre as square ones, and a bulge never folds the picture over.
  float strength = 0.6 * u_amount * 2.0 / dot(shape, shape);
  float bend = strength * dot(p, p);
  vec2 q = p * (bend > 0.0 ? 1.0 / (1.0 + bend) : 1.0 - bend) / max(u_zoom, 0.05);
  // A bulge pushes the rim of a picture out of its frame. Letters have none, and the outer ones must stay.
  if (bend > 0.0 && !u_velkFills && !u_velkSolid) {
    vec2 rim = shape * (1.0 + abs(vec2(u_centerX, u_centerY)));
    q *= 1.0 + strength * max(rim.x * rim.x, rim.y * rim.y);
  }
  vec2 source = q / shape * 0.5 + centre;
  bool inside = all(greaterThanEqual(source, vec2(0.0))) && all(lessThanEqual(source, vec2(1.0)));
  fragColor = inside ? sharp(toPassUV(source)) : vec4(0.0);
}
`,
};

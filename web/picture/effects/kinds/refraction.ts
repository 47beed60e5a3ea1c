/*
 * Bends a layer's picture near its border as a bevelled pane would, with optional colour split and
 * frost. The distance to the frame gives a slope across and one down; these decide how far the
 * reading place moves, how wide the colours part and how strong the blur is. Margin pixels are
 * passed through, and without split or frost a single sharp read is enough.
 */
import type { EffectDefinition } from "../registry/definition";
import { number, presetTable } from "../registry/params";
import { BLUR_SAMPLER, LAYER_EFFECT, LAYER_PROGRAM } from "./layer-program";

/**
 * Softness is the ceiling that frost is multiplied by, so it changes nothing while frost is 0.
 */
const params = [
  number("intensity", "Intensity", [0, 1], "u_intensity"),
  number("reach", "Reach", [0, 1], "u_reach"),
  number("dispersion", "Dispersion", [0, 1], "u_dispersion"),
  number("frost", "Frost", [0, 1], "u_frost"),
  number("curl", "Curl", [0, 1.5], "u_curl"),
  number("shoulder", "Shoulder", [0.1, 1], "u_shoulder"),
  number("softness", "Softness", [0, 8], "u_pyrMax"),
];

/**
 * For "Glass edge", the bevel is 0.24 + 0.58 * 0.42 = 0.48 wide and shoulder 0.5 starts the bend
 * halfway through it. At the middle of a side on the frame, the slope is 0.6 * 0.25 + 0.7 * 0.0625
 * = 0.19, which moves the read inward by 0.19 * 0.55 * 0.46 = 0.05 of the height. Frost is
 * measured against that same slope and is full there. A shoulder of 1 leaves no slope, hence the
 * lower bound of 0.001 before dividing.
 */
export const refraction: EffectDefinition = {
  ...LAYER_EFFECT,
  group: "Lens",
  key: "refraction",
  label: "Refraction",
  description: "Bends, color-splits and frosts the image at the border, like a thick glass pane at its bevel",
  mipmaps: true,
  params,
  presets: presetTable(params, {
    "Glass edge": [0.55, 0.42, 0, 0, 0.6, 0.5, 4],
    Prism: [0.7, 0.55, 0.35, 0.1, 0.6, 0.5, 4],
    "Frosted bezel": [0.45, 0.8, 0.08, 0.55, 0.45, 0.5, 4],
  }),
  fragment: `${LAYER_PROGRAM}${BLUR_SAMPLER}
uniform float u_intensity;
uniform float u_reach;
uniform float u_dispersion;
uniform float u_frost;
uniform float u_curl;
uniform float u_shoulder;

// How steeply the glass falls away, from the start of the bevel to the frame.
vec2 slope(vec2 e) { return 0.6 * e * e + 0.7 * e * e * e * e; }

// The same at a place of the layer, across and down.
vec2 slopeAt(vec2 luv) {
  float band = mix(0.24, 0.82, u_reach);
  vec2 an = min(abs(2.0 * luv - 1.0), 1.0);
  return slope(clamp((an - (1.0 - band) - band * u_shoulder) / band, 0.0, 1.0));
}

float edgeOf(vec2 g) { return clamp(g.x + g.y + g.x * g.y, 0.0, 1.0); }

float frostOf(vec2 g) {
  float steepest = slope(vec2(max(1.0 - u_shoulder, 0.001))).x;
  return u_frost * clamp(edgeOf(g) / steepest, 0.0, 1.0) * u_pyrMax;
}

void main() {
  vec2 luv = toLayerUV(v_imageUV);
  if (isBeside(luv)) {
    fragColor = sharp(v_imageUV);
    return;
  }
  float aspect = layerAspect();
  vec2 halfSize = vec2(0.5 * aspect, 0.5);
  vec2 c = vec2((luv.x - 0.5) * aspect, luv.y - 0.5);
  vec2 g = slopeAt(luv);

  float k = u_intensity * 0.46;
  vec2 w = c - sign(c) * (g + 0.5 * g.x * g.y) * k;
  w -= (c / halfSize) * g.yx * u_curl * k * 1.5;

  vec2 warped = vec2(w.x / aspect + 0.5, w.y + 0.5);
  vec2 way = warped - luv;
  vec2 dir = length(way) > 0.000001 ? normalize(way) : vec2(0.0);

  if (u_dispersion <= 0.0 && u_frost <= 0.0) {
    fragColor = sharp(toPassUV(warped));
    return;
  }
  float frost = frostOf(g);
  float sharedFrost = frostOf(slopeAt(toLayerUV(sharedPlace())));
  float split = u_dispersion * 0.06 * edgeOf(g);
  // Red and blue lie to either side of green. In a loop, as each part takes its time even where it isn't drawn.
  bool isSplit = split > 0.0;
  vec3 parts;
  vec4 green;
  for (int part = isSplit ? 0 : 1; part < (isSplit ? 3 : 2); part++) {
    vec4 c = pyrSample(toPassUV(warped + dir * split * float(1 - part)), frost, sharedFrost);
    parts[part] = c[part];
    if (part == 1) green = c;
  }
  fragColor = isSplit ? vec4(min(parts, green.a), green.a) : green;
}
`,
};

/**
 * Shader text that the effects on a layer's own picture share. The picture has a margin around the layer, so that
 * effects can reach beyond its edge: "pass" coordinates span both, "layer" coordinates only the layer.
 */
export const LAYER_PROGRAM = `#version 300 es
precision highp float;

uniform sampler2D u_image;
uniform mediump vec2 u_resolution;
uniform mediump float u_pixelRatio;
uniform vec4 u_velkInset;
uniform bool u_velkFills;
uniform bool u_velkSolid;

in vec2 v_imageUV;
out vec4 fragColor;

vec2 layerSpan() { return max(vec2(0.0001), 1.0 - u_velkInset.xy - u_velkInset.zw); }
vec2 toLayerUV(vec2 uv) { return (uv - u_velkInset.xy) / layerSpan(); }
vec2 toPassUV(vec2 layerUV) { return layerUV * layerSpan() + u_velkInset.xy; }
float layerAspect() {
  vec2 size = u_resolution * layerSpan();
  return size.x / max(size.y, 1.0);
}

// Shadows, lines and layers that reach out of the layer's box: there is nothing to bend.
bool isBeside(vec2 layerUV) { return any(lessThan(min(layerUV, 1.0 - layerUV), vec2(0.0))); }

// Warped coordinates differ from pixel to pixel, which would make an automatic level flicker.
vec4 sharp(vec2 uv) { return textureLod(u_image, uv, 0.0); }

// A place kept so many pixels away from the edge of a layer that fills its box: beyond is nothing that could stand
// in its picture. Shadows and lines around it see what is there.
vec2 held(vec2 uv, float pixels) {
  if (!u_velkFills || any(lessThan(vec4(v_imageUV, 1.0 - v_imageUV), u_velkInset))) return uv;
  vec2 edge = pixels / u_resolution;
  vec2 first = u_velkInset.xy + edge;
  return clamp(uv, first, max(first, 1.0 - u_velkInset.zw - edge));
}

// What stands beside a pixel. A shape has no colours beyond its edge: there its own go on, while letters get fringes.
vec4 beside(vec2 uv) {
  vec4 c = sharp(held(uv, 0.5));
  return u_velkSolid ? c + sharp(v_imageUV) * (1.0 - c.a) : c;
}

// From a smaller copy of the picture, whose pixels at the edge are mixed with the nothing around it.
vec4 spread(vec2 uv, float level) {
  return textureLod(u_image, held(uv, 1.5 * exp2(ceil(level))), level);
}
`;

/** Blurs by reading smaller copies of the picture; `u_pyrMax` is the strongest blur, as a level of these copies. */
export const BLUR_SAMPLER = `
uniform float u_pyrMax;

vec4 pyrSample(vec2 uv, float amount) {
  float level = clamp(amount, 0.0, u_pyrMax);
  float radius = (exp2(level) - 1.0) * 2.2 * max(u_pixelRatio, 0.001);
  if (radius < 0.25) return sharp(uv);
  float mip = max(log2(radius) - 1.5, 0.0);
  vec2 reach = radius / u_resolution;
  vec4 sum = spread(uv, mip);
  float weights = 1.0;
  for (int i = 0; i < 12; i++) {
    float at = (float(i) + 0.5) / 12.0;
    float angle = (float(i) + 0.5) * 2.39996323;
    float weight = exp(-2.0 * at);
    sum += weight * spread(uv + vec2(cos(angle), sin(angle)) * sqrt(at) * reach, mip);
    weights += weight;
  }
  return sum / weights;
}
`;

/** What the effects on a layer's own picture have in common. */
export const LAYER_EFFECT = { image: "raw", premultiplied: true } as const;

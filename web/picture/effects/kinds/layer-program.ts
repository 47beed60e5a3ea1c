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

// Within these bounds, a place stays so many pixels away from the edge of a layer that fills its box: beyond is nothing
// that could stand in its picture. Shadows and lines around it see what is there.
vec4 boundsAt(float pixels) {
  if (!u_velkFills || any(lessThan(vec4(v_imageUV, 1.0 - v_imageUV), u_velkInset))) return vec4(-9.0, -9.0, 9.0, 9.0);
  vec2 edge = pixels / u_resolution;
  vec2 first = u_velkInset.xy + edge;
  return vec4(first, max(first, 1.0 - u_velkInset.zw - edge));
}
vec2 held(vec2 uv, vec4 bounds) { return clamp(uv, bounds.xy, bounds.zw); }

// What stands beside a pixel. A shape has no colours beyond its edge: there its own go on, while letters get fringes.
vec4 beside(vec2 uv, vec4 own) {
  vec4 c = sharp(held(uv, boundsAt(0.5)));
  return u_velkSolid ? c + own * (1.0 - c.a) : c;
}

// A smaller copy's pixels at the edge are mixed with what is around it. Further in, a narrow layer would show its middle only.
vec4 boundsFor(float level) { return boundsAt(0.75 * exp2(level)); }

// What was read up to so many pixels around a place, without the nothing that is beside the layer.
vec4 filled(vec4 c, vec2 uv, float reach) {
  if (!u_velkFills || c.a < 0.004) return c;
  vec4 ends = vec4(uv - u_velkInset.xy, 1.0 - u_velkInset.zw - uv) * u_resolution.xyxy;
  float room = min(min(ends.x, ends.y), min(ends.z, ends.w));
  if (room < 0.0 || room > reach) return c;
  float own = sharp(uv).a;
  return c * mix(1.0, max(1.0, own / c.a), clamp(2.0 - 2.0 * room / reach, 0.0, 1.0));
}

vec4 spread(vec2 uv, float level) {
  return filled(textureLod(u_image, held(uv, boundsFor(level)), level), uv, 2.0 * exp2(level));
}
`;

/** Where a blur looks around a pixel, as parts of its reach, and how much each place counts beside the pixel. */
const TAPS = Array.from({ length: 12 }, (_, tap) => {
  const at = (tap + 0.5) / 12;
  const angle = (tap + 0.5) * 2.39996323;
  return {
    x: Math.cos(angle) * Math.sqrt(at),
    y: Math.sin(angle) * Math.sqrt(at),
    weight: Math.exp(-2 * at),
  };
});
const WEIGHTS = TAPS.reduce((sum, { weight }) => sum + weight, 1);

/**
 * Blurs by reading smaller copies of the picture; `u_pyrMax` is the strongest blur, as a level of these copies. Written
 * out, as a processor that imitates a graphics card takes half as long again for a loop.
 */
export const BLUR_SAMPLER = `
uniform float u_pyrMax;

// The middle of two by two pixels, which read the same copies: a processor that imitates a graphics card takes three
// times as long when each has its own.
vec2 sharedPlace() { return (floor(0.5 * v_imageUV * u_resolution) + 0.5) * 2.0 / u_resolution; }

float blurRadius(float amount) {
  return (exp2(clamp(amount, 0.0, u_pyrMax)) - 1.0) * 2.2 * max(u_pixelRatio, 0.001);
}
float copyFor(float radius) { return max(log2(max(radius, 0.25)) - 1.5, 0.0); }

// How much a place is blurred, and how much the shared one.
vec4 pyrSample(vec2 uv, float amount, float sharedAmount) {
  float radius = blurRadius(amount);
  if (radius < 0.25) return sharp(uv);
  float mip = copyFor(blurRadius(sharedAmount));
  vec2 reach = radius / u_resolution;
  vec4 bounds = boundsFor(copyFor(radius));
  vec4 sum = textureLod(u_image, held(uv, bounds), mip);
${TAPS.map(
  ({ x, y, weight }) =>
    `  sum += ${weight.toFixed(8)} * textureLod(u_image, held(uv + vec2(${x.toFixed(8)}, ${y.toFixed(8)}) * reach, bounds), mip);`,
).join("\n")}
  return filled(sum / ${WEIGHTS.toFixed(8)}, uv, radius + 2.0 * exp2(mip));
}
`;

/** What the effects on a layer's own picture have in common. */
export const LAYER_EFFECT = { image: "raw", premultiplied: true } as const;

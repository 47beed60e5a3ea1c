/*
 * Holds the fragment shader for the methods that judge each dot by itself, and builds the
 * clustered matrix written into it. In the shader, `main` finds the dot's cell from the layer's
 * corner, reads the picture at the dot's middle from a mipmap level that suits its size, and asks
 * `thresholdFn` for a limit. The limit then either shifts the colour before the nearest ink is
 * sought, or decides whether the tone rounds up to the next ink. Paper that is turned off lets the
 * underlay through instead of ink 0.
 */
import { LOOK_SHADER_PRELUDE } from "../kit/program";
import { HASH_GLSL } from "../kit/random";
import { SIGNAL_GLSL } from "../kit/signal";
import { DITHER_METHODS } from "./methods";
import { MOST_INKS } from "./palettes";

/**
 * The shader finds its place in the tile with `cell & 7`, so another side would need another mask
 * there, and a power of two.
 */
const CLUSTER_SIDE = 8;

/** Thresholds that let dots grow from their centres, as in newsprint. */
export function clusterMatrix(): number[] {
  // One period of a cosine across the tile, highest in the middle: places 3 and 4 give about 0.92,
  // places 0 and 7 about -0.92. Because the ends match, the pattern continues smoothly into the
  // next tile.
  const wave = (at: number) => Math.cos(Math.PI * (((at + 0.5) / CLUSTER_SIDE) * 2 - 1));
  const cells = Array.from({ length: CLUSTER_SIDE ** 2 }, (_, cell) => {
    // Cells are numbered row by row, as the shader looks them up with `tile.y * 8 + tile.x`.
    const [column, row] = [cell % CLUSTER_SIDE, Math.floor(cell / CLUSTER_SIDE)];
    // The small terms decide between cells that are equally far from the centre.
    return { cell, height: wave(column) + wave(row) + 0.001 * column + 0.0007 * row };
  });
  const thresholds = new Array<number>(cells.length);
  // The highest cell gets the lowest threshold and is inked first. The four middle cells have
  // equal waves, so the small terms order them: cell 36 (column 4, row 4), then 28, 35 and 27.
  // Further ranks settle around these, and the dot grows outwards.
  for (const [rank, { cell }] of cells.toSorted((a, b) => b.height - a.height).entries()) {
    // The half keeps thresholds strictly between 0 and 1, so with no noise or bias a tone of 0
    // gets the first ink and a tone of 1 the last. With two inks, a tone of 0.25 reaches the
    // thresholds of ranks 0 to 15, which is 16 of 64 cells. Each value is an odd number over 128,
    // so the seven decimals written into the shader hold it exactly.
    thresholds[cell] = (rank + 0.5) / cells.length;
  }
  return thresholds;
}

/**
 * Writes a comparison with the method's place in the list, so "Bayer 2", which follows eight
 * diffusion methods, becomes `u_algo == 8.0`. The ".0" is there because the uniform is a float. A
 * name that is not in the list gives -1, which no method has, so its branch would silently never
 * run and the limit would fall through to a later return.
 */
const methodIs = (method: string) => `u_algo == ${DITHER_METHODS.indexOf(method)}.0`;

/** One ink for each dot by its own threshold, which needs no other dot. */
export const DITHER_FRAGMENT = `${LOOK_SHADER_PRELUDE}${HASH_GLSL}${SIGNAL_GLSL}
uniform float u_time;
uniform float u_algo;
uniform float u_pixel;
uniform float u_scale2;
uniform float u_angle;
uniform float u_bias;
uniform float u_noise;
uniform bool u_animNoise;
uniform float u_spread;
uniform bool u_paper;
uniform float u_underlay;
uniform float u_blur;
uniform vec3 u_colors[${MOST_INKS}];
uniform float u_colorCount;
uniform bool u_byColor;
uniform bool u_hasPaper;

const float TURN = 6.2831853;
const float CLUSTER[${CLUSTER_SIDE ** 2}] = float[](${clusterMatrix().map((value) => value.toFixed(7))});

float bayerMatrix(ivec2 cell, int side) {
  int rank = 0;
  for (int size = side / 2, weight = 1; size > 0; size /= 2, weight *= 4) {
    ivec2 bit = (cell / size) & 1;
    rank += weight * (2 * bit.x + 3 * bit.y - 4 * bit.x * bit.y);
  }
  return (float(rank) + 0.5) / float(side * side);
}

float triangle(float z) { return 1.0 - abs(2.0 * fract(z) - 1.0); }

float worley(vec2 at) {
  ivec2 cell = ivec2(floor(at));
  float nearest = 9.0;
  for (int dy = -1; dy <= 1; dy++) {
    for (int dx = -1; dx <= 1; dx++) {
      ivec2 c = cell + ivec2(dx, dy);
      vec2 point = vec2(c) + 0.15 + 0.7 * vec2(hash2(c.x, c.y), hash2(c.y + 31, c.x + 17));
      nearest = min(nearest, distance(at, point));
    }
  }
  return min(0.999, 1.15 * nearest);
}

float thresholdFn(ivec2 cell, vec2 dots, int frame) {
  ivec2 tile = cell & 7;
  if (${methodIs("Bayer 2")}) return bayerMatrix(tile & 1, 2);
  if (${methodIs("Bayer 4")}) return bayerMatrix(tile & 3, 4);
  if (${methodIs("Bayer 8")}) return bayerMatrix(tile, 8);
  if (${methodIs("Clustered dot")}) return CLUSTER[tile.y * ${CLUSTER_SIDE} + tile.x];
  if (${methodIs("White noise")}) return hash2(cell.x + (u_animNoise ? 7 * frame : 0), cell.y + 5);
  if (${methodIs("Gradient noise")}) {
    return fract(52.9829189 * fract(0.06711056 * float(cell.x) + 0.00583715 * float(cell.y)));
  }
  vec2 from = vec2(cell) - 0.5 * dots;
  float angle = radians(u_angle);
  vec2 along = vec2(cos(angle), sin(angle));
  vec2 at = vec2(from.x * along.x + from.y * along.y, from.y * along.x - from.x * along.y) / max(1.5, u_scale2);
  float ring = length(from) / max(1.5, u_scale2);
  if (${methodIs("Dots")}) return 0.5 - 0.25 * (cos(TURN * at.x) + cos(TURN * at.y));
  if (${methodIs("Hex dots")}) {
    float left = 0.5 * at.x;
    float down = 0.8660254 * at.y;
    float sum = cos(TURN * at.x) + cos(TURN * (left + down)) + cos(TURN * (left - down));
    return min(0.999, 1.0 - (sum + 1.5) / 4.5);
  }
  if (${methodIs("Lines")}) return triangle(at.y);
  if (${methodIs("Hatch")}) {
    float second = 0.3 + 0.7 * triangle(at.x);
    float third = 0.62 + 0.37 * triangle((at.x + at.y) * 0.7071);
    return min(0.9 * triangle(at.y), min(second, third));
  }
  if (${methodIs("Wave")}) return triangle(at.y + 0.55 * sin(at.x / 1.7));
  if (${methodIs("Rings")}) return triangle(ring);
  if (${methodIs("Spiral")}) return triangle(ring + atan(from.y, from.x) / TURN);
  if (${methodIs("Diamond")}) return 0.5 * (triangle(at.x) + triangle(at.y));
  if (${methodIs("Cells")}) return worley(at);
  return 0.5;
}

int nearestInk(vec3 c) {
  int nearest = 0;
  float least = 1e9;
  for (int ink = 0; ink < int(u_colorCount); ink++) {
    vec3 away = c - u_colors[ink];
    float far = dot(away * away, vec3(0.3, 0.59, 0.11));
    if (far >= least) continue;
    nearest = ink;
    least = far;
  }
  return nearest;
}

void main() {
  float size = max(1.0, u_pixel * pagePx());
  vec2 corner = u_velkInset.xy * u_resolution;
  // A corner that a rounding error puts before its pixel would shift the whole grid.
  ivec2 cell = ivec2(floor((pixel() - corner) / size + 0.0001));
  vec2 dots = ceil(layerPixels() / size - 0.0001);
  vec2 middle = (corner + (vec2(cell) + 0.5) * size) / u_resolution;
  float level = log2(size) + log2(1.0 + 2.0 * max(0.0, u_blur) * dots.x / 400.0);
  vec4 source = textureLod(u_image, middle, max(0.0, level));
  vec3 c = plain(source);
  int frame = int(floor(u_time * 30.0 + 0.5));
  float limit = thresholdFn(cell, dots, frame);
  float noise = 0.0;
  if (u_noise > 0.0) {
    noise = (hash2(3 * cell.x + (u_animNoise ? 7919 * frame : 11), 7 * cell.y) - 0.5) * u_noise;
  }
  int ink;
  if (u_byColor) ink = nearestInk(c + noise + (limit - 0.5) * u_spread);
  else {
    float last = u_colorCount - 1.0;
    float value = sieveTone(sieveSignal(c, source.a)) + noise - u_bias;
    ink = int(clamp(floor(value * last + 1.0 - limit), 0.0, last));
  }
  bool isPainted = !u_hasPaper || u_paper || ink > 0;
  fragColor = isPainted ? vec4(u_colors[ink], 1.0) : sharp(v_imageUV) * u_underlay;
}
`;

/*
 * Reduces each pixel to one number from 0 to 1 that the looks are driven by. `computeSignal` reads
 * the chosen channel, then blurs, then applies the tone curve, so contrast and gamma act on values
 * already smoothed. All of it works in arrays the caller owns: the result lands in `out`, and
 * `scratch` is overwritten by the blur. The shader text repeats the same sums without the blur, so
 * a change to a channel or to the curve has to be made in both.
 */
import type { EffectParam } from "../../registry/definition";
import { choice, number, toggle } from "../../registry/params";

/**
 * The position of a name is the number that `sieveSignal` compares with, so a new order here needs
 * the same new order there.
 */
const CHANNELS = [
  "Luma",
  "Red",
  "Green",
  "Blue",
  "Average",
  "Max",
  "Saturation",
  "Hue",
  "Hue match",
  "Alpha",
] as const;

const matchesHue = { when: ({ channel }: Record<string, unknown>) => channel === "Hue match" };

/** What a look reads from the picture, and how. These stand at the end of its parameters. */
export const SIGNAL_PARAMS: readonly EffectParam[] = [
  choice("channel", "Read", CHANNELS, {
    uniform: "u_channel",
    map: Object.fromEntries(CHANNELS.map((channel, index) => [channel, index])),
  }),
  number("hueTarget", "Hue", [0, 360], "u_hueTarget", matchesHue),
  number("hueWidth", "Hue width", [4, 180], "u_hueWidth", matchesHue),
  number("lo", "Low", [0, 0.99], "u_lo"),
  number("hi", "High", [0.01, 1], "u_hi"),
  number("contrast", "Contrast", [-1, 2], "u_contrast"),
  number("bright", "Brightness", [-0.5, 0.5], "u_bright"),
  number("gamma", "Gamma", [0.2, 3], "u_gamma"),
  number("blur", "Pre-blur", [0, 12], "u_blur", { step: 0.5 }),
  toggle("invert", "Invert", "u_invert"),
];

/**
 * These values make `isPlainTone` true, so an untouched look skips the tone curve.
 */
export const SIGNAL_DEFAULTS = {
  channel: "Luma",
  hueTarget: 200,
  hueWidth: 45,
  lo: 0,
  hi: 1,
  contrast: 0,
  bright: 0,
  gamma: 1,
  blur: 0,
  invert: false,
};

export type SignalParams = typeof SIGNAL_DEFAULTS;

/** How much of each byte the plain channels take. */
const SHARES: Readonly<Record<string, readonly [number, number, number, number]>> = {
  Luma: [0.2126, 0.7152, 0.0722, 0],
  Red: [1, 0, 0, 0],
  Green: [0, 1, 0, 0],
  Blue: [0, 0, 1, 0],
  Average: [1 / 3, 1 / 3, 1 / 3, 0],
  Alpha: [0, 0, 0, 1],
};

/** The hue of a colour as a share of the colour wheel. */
export function hueOf(red: number, green: number, blue: number): number {
  const most = Math.max(red, green, blue);
  const range = most - Math.min(red, green, blue);
  // Greys have no hue, and the divisions below would be by zero.
  if (range === 0) return 0;
  // Assumes that blue is greatest; the next lines replace it if red or green is. When two are
  // equal red goes first, then green: yellow gives 1, a sixth of the wheel.
  let sixth = (red - green) / range + 4;
  if (most === red) sixth = (green - blue) / range;
  else if (most === green) sixth = (blue - red) / range + 2;
  // Hues between magenta and red come out negative and are moved up by a turn: red 1, green 0,
  // blue 0.5 gives -0.5, then 5.5, then about 0.92.
  return (sixth < 0 ? sixth + 6 : sixth) / 6;
}

function hueMatch(hue: number, saturation: number, most: number, { hueTarget, hueWidth }: SignalParams) {
  // The shorter way round the wheel, in degrees. For a hue of 350 and a target of 10: 340 + 540 is
  // 880, the rest is 160, less 180 is -20, so 20 away. The 540 also keeps the rest positive, as
  // `%` takes the sign of its left side.
  const away = Math.abs(((((hue * 360 - hueTarget) % 360) + 540) % 360) - 180);
  // Falls from 1 at the target to 0 at the full width: 22.5 degrees away at a width of 45 gives
  // 0.5. The curve below then softens both ends.
  const near = Math.max(0, 1 - away / Math.max(1, hueWidth));
  // Greys and dark pixels have no hue to speak of.
  return near * near * (3 - 2 * near) * Math.min(1, 1.6 * saturation) * Math.min(1, 1.6 * most);
}

function colorSignal(red: number, green: number, blue: number, signal: SignalParams): number {
  const most = Math.max(red, green, blue);
  if (signal.channel === "Max") return most;
  // Black would divide zero by zero, so it counts as unsaturated.
  const saturation = most > 0 ? 1 - Math.min(red, green, blue) / most : 0;
  if (signal.channel === "Saturation") return saturation;
  const hue = hueOf(red, green, blue);
  return signal.channel === "Hue" ? hue : hueMatch(hue, saturation, most, signal);
}

/** What contrast, gamma and the like make of a value. */
export function toneCurve({ lo, hi, contrast, bright, gamma, invert }: SignalParams) {
  // At least 0.001, even if high lies below low; the curve then becomes almost a hard threshold at
  // `lo`.
  const range = Math.max(lo + 0.001, hi) - lo;
  return (value: number): number => {
    // Contrast turns around the middle: at 1, a value of 0.75 becomes 1, and at -1 all values
    // become 0.5 plus the brightness.
    const shaped = ((value - lo) / range - 0.5) * (1 + contrast) + 0.5 + bright;
    // Has to come before the power, since a negative number to a broken power is NaN.
    const kept = Math.min(1, Math.max(0, shaped));
    const bent = gamma === 1 ? kept : kept ** gamma;
    return invert ? 1 - bent : bent;
  };
}

const isPlainTone = ({ lo, hi, contrast, bright, gamma, invert }: SignalParams) =>
  lo === 0 && hi === 1 && contrast === 0 && bright === 0 && gamma === 1 && !invert;

/** Pixels below this have no colour to speak of, only what is left of it after rounding. */
export const LEAST_ALPHA = 8;

/** How much of the picture there is at each pixel, from 0 to 1. */
export function computeSignal(
  rgba: Uint8ClampedArray,
  width: number,
  signal: SignalParams,
  out: Float32Array,
  scratch: Float32Array,
): Float32Array {
  // Undefined for Max, Saturation, Hue and Hue match, which compare the colours and cannot be a
  // weighted sum.
  const shares = SHARES[signal.channel];
  // Dividing here once saves it for each pixel. Without shares the four stay undefined, and the
  // loop does not use them.
  const [red, green, blue, alpha] = (shares ?? []).map((share) => share / 255);
  for (let i = 0, at = 0; i < out.length; i++, at += 4) {
    if (rgba[at + 3] < LEAST_ALPHA) out[i] = 0;
    else if (!shares) out[i] = colorSignal(rgba[at] / 255, rgba[at + 1] / 255, rgba[at + 2] / 255, signal);
    else out[i] = red * rgba[at] + green * rgba[at + 1] + blue * rgba[at + 2] + alpha * rgba[at + 3];
  }
  // The blur is given for a copy 400 pixels wide: 2 at a width of 640 is 3.2, so a radius of 3.
  // Any blur above 0 reaches at least one pixel.
  if (signal.blur > 0) blurSignal(out, scratch, width, Math.max(1, Math.round((signal.blur * width) / 400)));
  if (!isPlainTone(signal)) {
    const tone = toneCurve(signal);
    for (let i = 0; i < out.length; i++) out[i] = tone(out[i]);
  }
  return out;
}

/** Smooths over `2 * radius + 1` values each way; two passes leave no edges of their own. */
export function blurSignal(values: Float32Array, scratch: Float32Array, width: number, radius: number): void {
  const height = values.length / width;
  // The two reaches add up to the radius: 5 becomes 3 and 2, while 1 becomes 1 and 0, and the
  // second pass is skipped.
  for (const reach of [Math.ceil(radius / 2), Math.floor(radius / 2)]) {
    if (reach === 0) continue;
    // Rows go into `scratch` and columns come back, so each pass ends with its result in `values`.
    averageAlong(values, scratch, reach, width, 1, height, width);
    averageAlong(scratch, values, reach, height, width, width, 1);
  }
}

/** The mean of each value and its neighbours along `lines` lines of `length` values. */
function averageAlong(
  from: Float32Array,
  to: Float32Array,
  reach: number,
  length: number,
  step: number,
  lines: number,
  lineStep: number,
): void {
  // Keeps a running sum, so the time taken hardly depends on the reach. `from` and `to` must be
  // different arrays, because values already passed are read again when they leave the sum.
  for (let line = 0; line < lines; line++) {
    const start = line * lineStep;
    // Beyond either end the outermost value repeats, so the edges do not fade towards 0.
    const valueAt = (index: number) => from[start + Math.min(length - 1, Math.max(0, index)) * step];
    let sum = 0;
    for (let index = -reach; index <= reach; index++) sum += valueAt(index);
    for (let index = 0; index < length; index++) {
      to[start + index * step] = sum / (2 * reach + 1);
      // Moves the window on by one: with a reach of 2 at index 5, value 8 enters and value 3
      // leaves.
      sum += valueAt(index + reach + 1) - valueAt(index - reach);
    }
  }
}

/** The same signal for a shader, but for the blur: `sieveTone(sieveSignal(colour, alpha))`. */
export const SIGNAL_GLSL = `
uniform float u_channel;
uniform float u_hueTarget;
uniform float u_hueWidth;
uniform float u_lo;
uniform float u_hi;
uniform float u_contrast;
uniform float u_bright;
uniform float u_gamma;
uniform bool u_invert;

float sieveSignal(vec3 c, float alpha) {
  int channel = int(u_channel + 0.5);
  if (channel == 0) return dot(c, vec3(0.2126, 0.7152, 0.0722));
  if (channel == 1) return c.r;
  if (channel == 2) return c.g;
  if (channel == 3) return c.b;
  if (channel == 4) return (c.r + c.g + c.b) / 3.0;
  if (channel == 9) return alpha;
  float most = max(c.r, max(c.g, c.b));
  if (channel == 5) return most;
  float range = most - min(c.r, min(c.g, c.b));
  float saturation = most > 0.0 ? range / most : 0.0;
  if (channel == 6) return saturation;
  float hue = 0.0;
  if (range > 0.0) {
    if (most == c.r) hue = (c.g - c.b) / range;
    else if (most == c.g) hue = (c.b - c.r) / range + 2.0;
    else hue = (c.r - c.g) / range + 4.0;
    if (hue < 0.0) hue += 6.0;
  }
  if (channel == 7) return hue / 6.0;
  float away = abs(mod(hue * 60.0 - u_hueTarget + 540.0, 360.0) - 180.0);
  float near = smoothstep(0.0, 1.0, 1.0 - away / max(1.0, u_hueWidth));
  return near * min(1.0, 1.6 * saturation) * min(1.0, 1.6 * most);
}

float sieveTone(float value) {
  float x = (value - u_lo) / (max(u_lo + 0.001, u_hi) - u_lo);
  x = clamp((x - 0.5) * (1.0 + u_contrast) + 0.5 + u_bright, 0.0, 1.0);
  if (u_gamma != 1.0) x = pow(x, u_gamma);
  return u_invert ? 1.0 - x : x;
}
`;

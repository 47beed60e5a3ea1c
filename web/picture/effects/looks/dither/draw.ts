/*
 * Draws the dither effect on the processor. The picture is shrunk to one pixel per dot, each dot
 * is given the number of an ink, and the small canvas is painted with those inks and enlarged with
 * hard edges onto the target. Inks are picked either by a single signal or by colour, both through
 * `ditherDots`, which calls back into `choose` for each dot. The state map carries the small
 * canvas, the work buffers and the last choice of inks from one render to the next.
 */
import type { CpuEffectContext, CpuRenderer } from "../../registry/cpu-renderer";
import type { Rgb } from "../kit/colour";
import { keptFloats, layerGeometry } from "../kit/field";
import { computeSignal, type SignalParams, toneCurve } from "../kit/signal";
import { buildDitherPalette, type DitherPalette } from "./palettes";
import type { DitherParams } from "./params";
import { type DitherOptions, ditherDots, type Inks } from "./quantise";

type Params = DitherParams & SignalParams;

/** What the dots were in the frame before. Some keep their ink a little longer, so that a film flickers less. */
interface Held {
  palette: string;
  chosen: Uint8Array;
}

interface Dots {
  width: number;
  height: number;
  held: Uint8Array | null;
  options: Omit<DitherOptions, "spread">;
}

/** Gives each dot one of so many levels by its signal. */
function ditherScalar(
  signal: Float32Array,
  levels: number,
  { bias, dStable }: Params,
  { width, height, held, options }: Dots,
): Uint8Array {
  const last = levels - 1;
  // A held level gives way only when the signal is dStable past the usual border, however many
  // levels there are. With two levels and dStable 0.08, a dot held at 0 stays there until 0.58
  // instead of 0.5.
  const reach = 0.5 + dStable * last;
  const inks: Inks = {
    channels: 1,
    values: Float32Array.from({ length: levels }, (_, level) => level / last),
    choose(dot, wanted) {
      // The bias moves only this choice. `wanted` stays as it is, so the error passed on is
      // measured against the unshifted value.
      const level = (wanted[0] - bias) * last;
      if (held && Math.abs(level - held[dot]) < reach) return held[dot];
      return Math.min(last, Math.max(0, Math.floor(level + 0.5)));
    },
  };
  // Thresholds shift a value by up to half a step between levels, and the minus sign makes a low
  // threshold favour the higher level. This comes to floor(value * last + 1 - threshold), the same
  // rule as in the shader.
  return ditherDots(signal, width, height, inks, { ...options, spread: -1 / last });
}

/** Gives each dot the ink nearest to its colour. */
function ditherVector(
  colors: Float32Array,
  palette: readonly Rgb[],
  { dStable, dSpread }: Params,
  { width, height, held, options }: Dots,
): Uint8Array {
  const values = Float32Array.from(palette.flat(), (part) => part / 255);
  // Squared because `distance` gives squared lengths: a hold of 0.08 lets the old ink be 0.0096
  // worse than the nearest.
  const tolerance = 1.5 * dStable ** 2;
  const distance = (ink: number, wanted: Float32Array) => {
    const red = wanted[0] - values[3 * ink];
    const green = wanted[1] - values[3 * ink + 1];
    const blue = wanted[2] - values[3 * ink + 2];
    return 0.3 * red * red + 0.59 * green * green + 0.11 * blue * blue;
  };
  const inks: Inks = {
    channels: 3,
    values,
    choose(dot, wanted) {
      // What no ink can make up for would pile up from dot to dot and smear the picture.
      for (let part = 0; part < 3; part++) wanted[part] = Math.min(1, Math.max(0, wanted[part]));
      let nearest = 0;
      let least = distance(0, wanted);
      for (let ink = 1; ink < palette.length; ink++) {
        const away = distance(ink, wanted);
        // On a tie the earlier ink stays, as in the shader's `nearestInk`.
        if (away >= least) continue;
        nearest = ink;
        least = away;
      }
      return held && distance(held[dot], wanted) <= least + tolerance ? held[dot] : nearest;
    },
  };
  return ditherDots(colors, width, height, inks, { ...options, spread: dSpread });
}

/** The colours of all dots, shaped as the signal would be. */
function colorsOf(rgba: Uint8ClampedArray, signal: SignalParams, colors: Float32Array): Float32Array {
  const tone = toneCurve(signal);
  // A channel can take only 256 values, so the curve is worked out once for each and then looked
  // up.
  const shaped = Float32Array.from({ length: 256 }, (_, byte) => tone(byte / 255));
  for (let from = 0, to = 0; from < rgba.length; from += 4) {
    colors[to++] = shaped[rgba[from]];
    colors[to++] = shaped[rgba[from + 1]];
    colors[to++] = shaped[rgba[from + 2]];
  }
  return colors;
}

/** Dots of a few inks, laid out from the corner of the layer, with one pixel of a small canvas for each. */
export const renderDitherCpu: CpuRenderer = (context, target) => {
  const { state, source } = context;
  const params = context.params as unknown as Params;
  const { left, top, unit } = layerGeometry(context, target);
  const dot = Math.max(1, params.pixel * unit);
  // Steps back from the layer's corner by whole dots to land at or just before the target's edge,
  // so the grid stays fixed to the layer. With left 10 and dots of 4, x is 10 - 3 * 4 = -2.
  const x = left - Math.ceil(left / dot) * dot;
  const y = top - Math.ceil(top / dot) * dot;
  // Counted from x, so that the last dot reaches the far edge: a target 100 wide with x at -2 and
  // dots of 4 needs 26 dots, which end at 102.
  const across = Math.max(1, Math.ceil((target.width - x) / dot));
  const down = Math.max(1, Math.ceil((target.height - y) / dot));
  const small = smallCanvas(state, across, down);
  // Set on every render, because a new context and one that was reset both start from the default
  // quality.
  small.imageSmoothingQuality = "high";
  small.drawImage(source, -x / dot, -y / dot, context.sw / dot, context.sh / dot);
  const picture = small.getImageData(0, 0, across, down);

  const palette = buildDitherPalette(params);
  const chosen = chooseInks(context, params, picture, palette);
  // Painting overwrites the pixels that the inks were chosen from, so it has to come after the
  // choice.
  paintDots(picture, chosen, palette.inks, palette.hasPaper && !params.paper);
  small.putImageData(picture, 0, 0);

  const ctx = target.getContext("2d") as OffscreenCanvasRenderingContext2D;
  // Drawn before the dots, so it shows only where the paper is left clear. The alpha goes back to
  // 1 so that the dots themselves are opaque.
  if (params.underlay > 0) {
    ctx.globalAlpha = params.underlay;
    ctx.drawImage(source, 0, 0, target.width, target.height);
    ctx.globalAlpha = 1;
  }
  ctx.imageSmoothingEnabled = false;
  ctx.drawImage(small.canvas, x, y, across * dot, down * dot);
  return { canvas: target, sx: 0, sy: 0, sw: target.width, sh: target.height };
};

function smallCanvas(state: Map<string, unknown>, width: number, height: number) {
  let small = state.get("small") as OffscreenCanvasRenderingContext2D | undefined;
  // A reset clears the old picture, which would otherwise shine through where the source is
  // transparent or ends early.
  if (small?.canvas.width === width && small.canvas.height === height) small.reset();
  else {
    small = new OffscreenCanvas(width, height).getContext("2d", { willReadFrequently: true })!;
    state.set("small", small);
  }
  return small;
}

function chooseInks(
  { animated, frame, state }: CpuEffectContext,
  params: Params,
  { data, width, height }: ImageData,
  { inks, isByColor }: DitherPalette,
): Uint8Array {
  // Held numbers mean something only within the same list of inks. The count is part of the name
  // because the number of grey levels can change while the palette's name does not.
  const name = `${params.dPal} ${inks.length} ${isByColor}`;
  const before = state.get("held") as Held | undefined;
  const isHeld = animated && before?.palette === name && before.chosen.length === width * height;
  const count = width * height;
  const dots: Dots = {
    width,
    height,
    held: isHeld ? before.chosen : null,
    options: {
      method: params.algo,
      strength: params.strength,
      serpentine: params.serp,
      noise: params.noise,
      frame: params.animNoise ? frame : 0,
      state,
    },
  };
  const chosen = isByColor
    ? ditherVector(colorsOf(data, params, keptFloats(state, "colors", 3 * count)), inks, params, dots)
    : ditherScalar(
        computeSignal(
          data,
          width,
          params,
          keptFloats(state, "signal", count),
          keptFloats(state, "blurred", params.blur > 0 ? count : 0),
        ),
        inks.length,
        params,
        dots,
      );
  // Kept even when nothing is animated, so that the first animated frame has something to hold to.
  // `ditherDots` returns a new array each time, so the held one is not overwritten while it is
  // read.
  state.set("held", { palette: name, chosen } satisfies Held);
  return chosen;
}

function paintDots(
  { data }: ImageData,
  chosen: Uint8Array,
  inks: readonly Rgb[],
  isPaperClear: boolean,
): void {
  // Whole pixels are copied as single numbers. Both views lie over bytes in the order red, green,
  // blue, alpha, so the byte order of the machine does not matter.
  const pixels = new Uint32Array(data.buffer);
  const bytes = new Uint8ClampedArray(inks.flatMap((ink) => [...ink, 255]));
  const colors = new Uint32Array(bytes.buffer);
  if (isPaperClear) colors[0] = 0;
  for (let dot = 0; dot < chosen.length; dot++) pixels[dot] = colors[chosen[dot]];
}

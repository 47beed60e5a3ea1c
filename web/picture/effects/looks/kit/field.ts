import type { CpuEffectContext, EffectCanvas } from "../../registry/cpu-renderer";
import { blurSignal, computeSignal, hueOf, LEAST_ALPHA, type SignalParams } from "./signal";

/** Where the layer lies in the picture that is drawn, in pixels. */
export interface LayerBox {
  left: number;
  top: number;
  width: number;
  height: number;
  /** Sizes of a look are given for a layer of 1080 pixels; this scales them to the picture. */
  unit: number;
}

export function layerGeometry(
  { inset: [left, top, right, bottom] }: Pick<CpuEffectContext, "inset">,
  target: Pick<EffectCanvas, "width" | "height">,
): LayerBox {
  const width = Math.max(1, target.width * Math.max(0.0001, 1 - left - right));
  const height = Math.max(1, target.height * Math.max(0.0001, 1 - top - bottom));
  return {
    left: left * target.width,
    top: top * target.height,
    width,
    height,
    unit: Math.max(width, height) / 1080,
  };
}

/** A list that a look fills anew in each frame: making a large one takes as long as filling it. */
export function keptFloats(state: Map<string, unknown>, name: string, length: number): Float32Array {
  let floats = state.get(name) as Float32Array | undefined;
  if (floats?.length !== length) state.set(name, (floats = new Float32Array(length)));
  return floats;
}

/** A small copy of the layer, with the signal of each of its pixels. */
export interface AnalysisGrid {
  width: number;
  height: number;
  ctx: OffscreenCanvasRenderingContext2D;
  rgba: Uint8ClampedArray;
  signal: Float32Array;
  scratch: Float32Array;
  /** The smoothed signal of the frame before. */
  previous: Float32Array | null;
}

function createGrid(width: number, height: number): AnalysisGrid {
  const cells = width * height;
  return {
    width,
    height,
    ctx: new OffscreenCanvas(width, height).getContext("2d", { willReadFrequently: true })!,
    rgba: new Uint8ClampedArray(),
    signal: new Float32Array(cells),
    scratch: new Float32Array(cells),
    previous: null,
  };
}

/** Reads the layer at `longSide` pixels. `smoothing` is how much of the frame before stays in the signal. */
export function analyseLayer(
  context: CpuEffectContext,
  { left, top, width, height }: LayerBox,
  longSide: number,
  signal: SignalParams,
  smoothing: number,
): AnalysisGrid {
  const across = width >= height ? longSide : Math.max(1, Math.round((longSide * width) / height));
  const down = width >= height ? Math.max(1, Math.round((longSide * height) / width)) : longSide;
  let grid = context.state.get("analysis") as AnalysisGrid | undefined;
  if (grid?.width !== across || grid.height !== down) {
    grid = createGrid(across, down);
    context.state.set("analysis", grid);
  }
  const { ctx } = grid;
  ctx.reset();
  ctx.imageSmoothingQuality = "high";
  ctx.drawImage(context.source, left, top, width, height, 0, 0, across, down);
  grid.rgba = ctx.getImageData(0, 0, across, down).data;
  computeSignal(grid.rgba, across, signal, grid.signal, grid.scratch);
  smooth(grid, context.animated ? smoothing : 0);
  return grid;
}

function smooth(grid: AnalysisGrid, smoothing: number): void {
  const { signal, previous } = grid;
  if (smoothing <= 0) grid.previous = null;
  else if (!previous) grid.previous = signal.slice();
  else {
    for (let i = 0; i < signal.length; i++) {
      signal[i] = previous[i] = previous[i] * smoothing + signal[i] * (1 - smoothing);
    }
  }
}

/** Reads the small copy at places of the layer, in pixels from its corner. */
export interface FieldSampler {
  /** The signal of the nearest pixel. */
  value(x: number, y: number): number;
  /** The signal between the pixels. */
  between(x: number, y: number): number;
  /** Null where the layer is transparent. */
  color(x: number, y: number): string | null;
  /** As a share of the colour wheel. */
  hue(x: number, y: number): number;
  /** Where the signal rises, and how much from one pixel of the small copy to the next. */
  slope(x: number, y: number): readonly [across: number, down: number];
  /** The direction in which the signal stays the same, in degrees. */
  flow(x: number, y: number): number;
}

/** The steps of eight bits would turn directions this way and that wherever a picture is smooth. */
const SLOPE_BLUR = 4;

export function sampleField(
  { width, height, signal, scratch, rgba }: AnalysisGrid,
  box: Pick<LayerBox, "width" | "height">,
): FieldSampler {
  const [byX, byY] = [width / box.width, height / box.height];
  const nearest = (x: number, y: number): number => {
    const column = Math.min(width - 1, Math.max(0, Math.floor(x * byX)));
    return Math.min(height - 1, Math.max(0, Math.floor(y * byY))) * width + column;
  };
  /** Between the pixels, at a place in the small copy. */
  const mixed = (values: Float32Array, x: number, y: number): number => {
    const u = Math.min(width - 1, Math.max(0, x));
    const v = Math.min(height - 1, Math.max(0, y));
    const [column, row] = [Math.floor(u), Math.floor(v)];
    const right = column < width - 1 ? 1 : 0;
    const below = row < height - 1 ? width : 0;
    const at = row * width + column;
    const upper = values[at] + (values[at + right] - values[at]) * (u - column);
    const lower = values[at + below] + (values[at + below + right] - values[at + below]) * (u - column);
    return upper + (lower - upper) * (v - row);
  };
  let smooth: Float32Array | null = null;
  const slope = (x: number, y: number): readonly [number, number] => {
    if (!smooth) {
      smooth = signal.slice();
      blurSignal(smooth, scratch, width, SLOPE_BLUR);
    }
    const [u, v] = [x * byX - 0.5, y * byY - 0.5];
    return [
      (mixed(smooth, u + 1, v) - mixed(smooth, u - 1, v)) / 2,
      (mixed(smooth, u, v + 1) - mixed(smooth, u, v - 1)) / 2,
    ];
  };
  return {
    value: (x, y) => signal[nearest(x, y)],
    between: (x, y) => mixed(signal, x * byX - 0.5, y * byY - 0.5),
    color(x, y) {
      const at = 4 * nearest(x, y);
      return rgba[at + 3] < LEAST_ALPHA ? null : `rgb(${rgba[at]},${rgba[at + 1]},${rgba[at + 2]})`;
    },
    hue(x, y) {
      const at = 4 * nearest(x, y);
      return hueOf(rgba[at], rgba[at + 1], rgba[at + 2]);
    },
    slope,
    flow(x, y) {
      const [across, down] = slope(x, y);
      return (Math.atan2(down, across) * 180) / Math.PI + 90;
    },
  };
}

import type { EffectParams } from "./definition";

export type EffectCanvas = HTMLCanvasElement | OffscreenCanvas;

/** The room around a layer in its picture: on the left, above, on the right and below, as shares of the sides. */
export type Inset = readonly [left: number, top: number, right: number, bottom: number];

/** A picture within a canvas, in pixels. */
export interface EffectImage {
  canvas: EffectCanvas;
  sx: number;
  sy: number;
  sw: number;
  sh: number;
  /** Lies over the layer, also where that is transparent; otherwise it takes the layer's place and shape. */
  over?: boolean;
  /** Holds only what lies in the layer's box; beside it, all stays as it is. */
  isBoxed?: boolean;
}

/** What a renderer on the processor draws from. */
export interface CpuEffectContext {
  /** The layer, with colours multiplied by alpha and a margin around it. */
  source: CanvasImageSource;
  /** The source's size in pixels. */
  sw: number;
  sh: number;
  /** The size of the layer with its margin, in units of the layer. */
  width: number;
  height: number;
  /** Pixels to a unit. */
  scale: number;
  inset: Inset;
  params: EffectParams;
  seconds: number;
  /** At 30 a second, whatever the project's rate is. */
  frame: number;
  /**
   * Whether this frame follows the last one, as in a film, so that what was remembered counts. A picture that stands
   * alone must be complete at once.
   */
  animated: boolean;
  /** Kept between frames; each renderer uses keys of its own. */
  state: Map<string, unknown>;
}

/**
 * Draws into `target`, which is empty and has the size of the result, or into a canvas of its own. Null leaves the
 * layer as it is for this frame.
 */
export type CpuRenderer = (context: CpuEffectContext, target: EffectCanvas) => EffectImage | null;

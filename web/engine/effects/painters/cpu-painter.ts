import type { EffectImage } from "../registry/cpu-renderer";
import type { EffectDefinition, EffectParams } from "../registry/definition";
import type { RenderSize } from "../webgl/sizes";

export interface CpuEffectInput extends RenderSize {
  source: OffscreenCanvasRenderingContext2D;
  /** The layer with its margin, in units of the layer. */
  width: number;
  height: number;
  inset: readonly [number, number];
  params: EffectParams;
  seconds: number;
  /** Whether more frames follow in which a picture may complete itself. */
  animated: boolean;
}

const FRAMES_PER_SECOND = 30;

/** Tells pictures apart. Much quicker than any effect, and the same picture is often drawn again. */
function fingerprint(source: OffscreenCanvasRenderingContext2D): number {
  const { data } = source.getImageData(0, 0, source.canvas.width, source.canvas.height);
  let hash = source.canvas.width;
  for (const pixel of new Uint32Array(data.buffer))
    hash = Math.imul(hash ^ pixel, 0x01000193) ^ (hash >>> 15);
  return hash;
}

/** Runs an effect's renderer on the processor, and keeps what that remembers of one layer. */
export class SieveEffectPainter {
  private readonly state = new Map<string, unknown>();
  private readonly target = new OffscreenCanvas(1, 1).getContext("2d")!;
  private last: { look: readonly unknown[]; image: EffectImage | null } | null = null;

  constructor(readonly definition: EffectDefinition) {}

  /** The result holds until the next drawing of this painter. */
  renderEffect(input: CpuEffectInput): EffectImage | null {
    const { source, w, h, width, height, inset, renderScale, params, seconds, animated } = input;
    const { canvas } = source;
    const look = [fingerprint(source), params, seconds, w, h, width, height];
    if (this.last?.look.every((part, at) => part === look[at])) return this.last.image;
    this.last = null;
    const { target } = this;
    if (target.canvas.width !== w || target.canvas.height !== h) {
      target.canvas.width = w;
      target.canvas.height = h;
    } else target.reset();
    const context = {
      source: canvas,
      sw: canvas.width,
      sh: canvas.height,
      width,
      height,
      scale: renderScale,
      inset,
      params,
      seconds,
      frame: Math.round(seconds * FRAMES_PER_SECOND),
      // What comes little by little in the editor would be missing in a film's first picture.
      animated: animated || this.state.size > 0,
      state: this.state,
    };
    const image = this.definition.cpu!(context, target.canvas);
    this.last = { look, image };
    return image;
  }
}

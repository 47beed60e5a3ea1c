import type { EffectImage, Inset } from "../registry/cpu-renderer";
import type { EffectDefinition, EffectParams } from "../registry/definition";
import type { RenderSize } from "../webgl/sizes";

export interface CpuEffectInput extends RenderSize {
  source: OffscreenCanvasRenderingContext2D;
  /** The layer with its margin, in units of the layer. */
  width: number;
  height: number;
  inset: Inset;
  params: EffectParams;
  seconds: number;
}

const FRAMES_PER_SECOND = 30;
/** Frames further apart than in the slowest of films don't follow one another: someone has moved the playhead. */
const LONGEST_STEP_SECONDS = 0.25;
/** After so many frames of one picture nothing of those before it is left, however strong the smoothing. */
const SETTLING_FRAMES = 90;

/** Tells pictures apart. Much quicker than any effect, and the same picture is often drawn again. */
function fingerprint(source: OffscreenCanvasRenderingContext2D): number {
  const { data } = source.getImageData(0, 0, source.canvas.width, source.canvas.height);
  let hash = source.canvas.width;
  for (const pixel of new Uint32Array(data.buffer)) {
    hash = Math.imul(hash ^ pixel, 0x01000193);
    // Each step can be undone: what was told apart once stays so, however much follows that is the same.
    hash ^= hash >>> 15;
  }
  return hash;
}

/** Runs an effect's renderer on the processor, and keeps what that remembers of one layer. */
export class SieveEffectPainter {
  private readonly state = new Map<string, unknown>();
  private readonly target = new OffscreenCanvas(1, 1).getContext("2d")!;
  /** All that the last picture depends on, but for the time. */
  private look: readonly unknown[] | null = null;
  private image: EffectImage | null = null;
  private seconds = Number.NaN;
  /** For how many more frames earlier pictures show in the next ones. */
  private unsettledFrames = 0;

  constructor(readonly definition: EffectDefinition) {}

  /** The result holds until the next drawing of this painter. */
  renderEffect(input: CpuEffectInput): EffectImage | null {
    const { source, w, h, width, height, inset, renderScale, params, seconds } = input;
    const { canvas } = source;
    const step = seconds - this.seconds;
    const follows = step > 0 && step <= LONGEST_STEP_SECONDS;
    const look = [fingerprint(source), params, w, h, width, height];
    const isSame = this.look?.every((part, at) => part === look[at]) ?? false;
    const isStill = !this.unsettledFrames && !this.definition.readsTime?.(params);
    this.seconds = seconds;
    if (isSame && (step === 0 || isStill)) return this.image;
    if (!follows) this.unsettledFrames = 0;
    else this.unsettledFrames = isSame ? this.unsettledFrames - 1 : SETTLING_FRAMES;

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
      animated: follows,
      state: this.state,
    };
    this.look = null;
    this.image = this.definition.cpu!(context, target.canvas);
    this.look = look;
    return this.image;
  }
}

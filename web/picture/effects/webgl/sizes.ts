const FRAME_4K = 3840 * 2160;
const LONGEST_SIDE = 8192;

/**
 * No effect and no tilted layer takes more pixels than a 4K frame while somebody edits. In a film, one that
 * reaches beyond such a frame must not become softer for it, nor its edges fade.
 */
export const mostPixelsOf = (world: { mode: string }): number =>
  world.mode === "realtime" ? FRAME_4K : 4 * FRAME_4K;

export interface RenderSize {
  w: number;
  h: number;
  /** Pixels to a unit. */
  renderScale: number;
}

/** How large an effect on a box is drawn at so many pixels to a unit. */
export function renderSizeFor(
  width: number,
  height: number,
  scale: number,
  mostPixels = FRAME_4K,
): RenderSize {
  const [across, down] = [Math.max(1, width), Math.max(1, height)];
  let by = Math.max(1, scale || 1);
  by *= Math.min(1, Math.sqrt(mostPixels / (across * by * down * by)));
  by = Math.min(by, LONGEST_SIDE / across, LONGEST_SIDE / down);
  const w = Math.max(1, Math.round(across * by));
  return { w, h: Math.max(1, Math.round(down * by)), renderScale: w / across };
}

/** Rounded up to quarters, so that a zoom doesn't ask for another size with every step. */
export const quantizeDeviceScale = (scale: number): number =>
  scale > 0 && Number.isFinite(scale) ? Math.max(1, Math.ceil(scale * 4 - 1e-6) / 4) : 1;

export type PictureSource = Exclude<CanvasImageSource, SVGImageElement> | ImageData;

const is = <T>(source: unknown, kind: (new (...args: never[]) => T) | undefined): source is T =>
  kind !== undefined && source instanceof kind;

/** Whether a picture can change while its object stays the same. */
export const isLiveSource = (source: unknown): boolean =>
  is(source, globalThis.HTMLCanvasElement) ||
  is(source, globalThis.OffscreenCanvas) ||
  is(source, globalThis.HTMLVideoElement) ||
  is(source, globalThis.VideoFrame);

export function mediaSourceSize(source: PictureSource): [width: number, height: number] {
  if (is(source, globalThis.HTMLImageElement)) {
    return [source.naturalWidth || source.width, source.naturalHeight || source.height];
  }
  if (is(source, globalThis.HTMLVideoElement)) return [source.videoWidth, source.videoHeight];
  if (is(source, globalThis.VideoFrame)) return [source.displayWidth, source.displayHeight];
  return [source.width, source.height];
}

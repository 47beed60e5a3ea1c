import { onCleanup, onMount } from "solid-js";

const MAX_PIXEL_RATIO = 2;
/** What previews may take of a frame; those that come off badly are the first in the next one. */
const BUDGET_MS = 8;

export interface Preview {
  canvas: HTMLCanvasElement;
  isVisible: boolean;
  /** What it was last drawn from. */
  shows?: string;
}

/** Whether a preview already shows a picture at its present size. It is about to, otherwise. */
export function showsAlready(preview: Preview, takenAt: number | undefined): boolean {
  const shows = `${takenAt} ${preview.canvas.width} ${preview.canvas.height}`;
  const isSame = preview.shows === shows;
  preview.shows = shows;
  return isSame;
}

/**
 * Draws all previews of one kind in one loop, which runs while there are any. Those that are scrolled out of sight
 * are passed over. Answers what a preview calls to take part.
 */
export function createPreviewLoop<P extends Preview>(draw: (preview: P, now: number) => void, everyMs = 0) {
  const previews = new Set<P>();
  let isRunning = false;
  let last = Number.NEGATIVE_INFINITY;

  function run(now: number): void {
    isRunning = previews.size > 0;
    if (!isRunning) return;
    requestAnimationFrame(run);
    if (now - last < everyMs) return;
    const from = performance.now();
    for (const preview of [...previews]) {
      if (!preview.isVisible) continue;
      draw(preview, now);
      previews.delete(preview);
      previews.add(preview);
      if (performance.now() - from > BUDGET_MS) return;
    }
    last = now;
  }

  return (describe: () => P): void => {
    onMount(() => {
      const preview = describe();
      const sight = new IntersectionObserver((entries) => {
        preview.isVisible = entries.at(-1)!.isIntersecting;
      });
      sight.observe(preview.canvas);
      previews.add(preview);
      if (!isRunning) requestAnimationFrame(run);
      isRunning = true;
      onCleanup(() => {
        previews.delete(preview);
        sight.disconnect();
      });
    });
  };
}

/** Gives a canvas as many pixels as it covers on the screen; null while it covers none. */
export function fitToScreen(
  canvas: HTMLCanvasElement,
): { ctx: CanvasRenderingContext2D; ratio: number } | null {
  const { clientWidth, clientHeight } = canvas;
  const ctx = clientWidth && clientHeight ? canvas.getContext("2d") : null;
  if (!ctx) return null;
  const ratio = Math.min(MAX_PIXEL_RATIO, window.devicePixelRatio || 1);
  const [width, height] = [Math.round(clientWidth * ratio), Math.round(clientHeight * ratio)];
  if (canvas.width !== width) canvas.width = width;
  if (canvas.height !== height) canvas.height = height;
  return { ctx, ratio };
}

export type Picture = HTMLCanvasElement | HTMLImageElement | ImageBitmap | OffscreenCanvas;

/** Draws a picture in the middle of a canvas, large enough to cover it. */
export function drawCovering(
  ctx: CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D,
  picture: Picture,
): void {
  const { width, height } = ctx.canvas;
  if (!(picture.width > 0 && picture.height > 0)) return;
  const scale = Math.max(width / picture.width, height / picture.height);
  const [w, h] = [picture.width * scale, picture.height * scale];
  ctx.drawImage(picture, (width - w) / 2, (height - h) / 2, w, h);
}

/*
 * Makes a function that can be called on every frame but works only when a new drawing is due. A
 * drawing puts the captured picture on a source canvas, runs `cpu` on it and copies the result to
 * the visible canvas. The canvases, the timing and the effect's state live in the closure, so a
 * preview must keep the function it was given and not make a new one for each frame.
 */
import type { EffectDefinition, EffectParams } from "@picture/effects";
import type { EffectSubject } from "../catalogue";
import { drawCovering } from "./loop";
import { captureSubjectOnce } from "./subject";

const INTERVAL_MS = 80;
/** One that takes long is drawn less often: this many times as long as it takes. */
const REST = 15;
const FRAMES_PER_SECOND = 30;

/** Draws an effect that is worked out on the processor, a few times a second. */
export function createCpuPreview(
  { cpu, key, readsTime }: EffectDefinition,
  params: EffectParams,
  subject: EffectSubject,
) {
  // The same map goes to each run, so what `cpu` puts there lasts between frames.
  const state = new Map<string, unknown>();
  let canvases: { source: HTMLCanvasElement; target: HTMLCanvasElement } | null = null;
  let due = Number.NEGATIVE_INFINITY;
  let takenAt: number | undefined;

  return (ctx: CanvasRenderingContext2D, scale: number, now: number, seconds: number): void => {
    const { clientWidth, clientHeight, height: sh, width: sw } = ctx.canvas;
    const isSized = canvases?.source.width === sw && canvases.source.height === sh;
    // A new size doesn't wait, because resizing a canvas empties it.
    if (isSized && now < due) return;
    const picture = captureSubjectOnce(subject);
    // The same picture gives the same result unless the effect reads the time.
    if (isSized && picture?.takenAt === takenAt && !readsTime?.(params)) return;
    takenAt = picture?.takenAt;
    ctx.clearRect(0, 0, sw, sh);
    if (!cpu || !picture) return;
    const from = performance.now();
    canvases ??= { source: document.createElement("canvas"), target: document.createElement("canvas") };
    const { source, target } = canvases;
    for (const canvas of [source, target]) {
      if (canvas.width !== sw) canvas.width = sw;
      if (canvas.height !== sh) canvas.height = sh;
      canvas.getContext("2d")?.reset();
    }
    drawCovering(source.getContext("2d")!, picture.canvas);
    try {
      const result = cpu(
        {
          source,
          sw,
          sh,
          width: clientWidth,
          height: clientHeight,
          scale,
          inset: [0, 0, 0, 0],
          params,
          seconds,
          frame: Math.round(seconds * FRAMES_PER_SECOND),
          animated: true,
          state,
        },
        target,
      );
      if (!result) return;
      if (result.over) ctx.drawImage(source, 0, 0);
      ctx.drawImage(result.canvas, result.sx, result.sy, result.sw, result.sh, 0, 0, sw, sh);
      if (result.over) return;
      // Nothing of it stands beside the layer.
      ctx.globalCompositeOperation = "destination-in";
      ctx.drawImage(source, 0, 0);
    } catch (error) {
      console.error(`[velk-sieve] ${key} preview:`, error);
    } finally {
      ctx.globalCompositeOperation = "source-over";
      // Set after failures and early returns too, so an effect that throws isn't run again on the
      // next frame. A run of 4 ms waits 80 ms, one of 20 ms waits 300.
      due = now + Math.max(INTERVAL_MS, REST * (performance.now() - from));
    }
  };
}

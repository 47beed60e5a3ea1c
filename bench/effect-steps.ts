/*
 * Prepares the dither effect once and returns a function that redraws one picture with it. The
 * stored settings decide whether the graphics card or the painter on the processor does the work,
 * and that choice holds for every later call. Each call leaves its picture on the same `result`
 * canvas, over the one before.
 */
import { chooseEffectEngine, findLayerEffect, getEffectRenderer } from "@picture/effects";
import { SieveEffectPainter } from "@picture/effects/painters/cpu-painter";
import { readStoredParams } from "@picture/effects/painters/params-memo";
import { Cut } from "@picture/effects/webgl/renderer";

/** Readies the dither effect to redraw pictures as the editor's frame loop has it redraw layers. */
export async function ditherPicture(stored: Record<string, number | string>) {
  const definition = findLayerEffect("dither")!;
  const { params, boxUniforms } = readStoredParams(definition, stored);
  const onCard = chooseEffectEngine(definition, params) === "gpu";
  const renderer = getEffectRenderer()!;
  // Awaited here, so that the returned function can stay synchronous and its timing holds no
  // preparation.
  if (onCard) await renderer.prepare(definition);
  const painter = new SieveEffectPainter(definition);
  const result = new OffscreenCanvas(1, 1).getContext("2d", { willReadFrequently: true })!;
  return (source: OffscreenCanvasRenderingContext2D, seconds: number): void => {
    const { canvas } = source;
    const size = { w: canvas.width, h: canvas.height, renderScale: 1 };
    const inset = [0, 0, 0, 0] as const;
    const image = onCard
      ? renderer.renderSteps(canvas, size, [
          { definition, uniforms: boxUniforms, inset, fills: true, solid: true, cut: Cut.COVERED, seconds },
        ])
      : painter.renderEffect({ source, width: size.w, height: size.h, ...size, inset, params, seconds });
    // Setting a canvas's size clears and reallocates it even when nothing changes, so it is done
    // only for a new size.
    if (result.canvas.width !== size.w) Object.assign(result.canvas, { width: size.w, height: size.h });
    // The picture may start at `sx`, `sy` within a larger canvas, so only its own part is copied.
    result.drawImage(image!.canvas, image!.sx, image!.sy, size.w, size.h, 0, 0, size.w, size.h);
  };
}

import { createLayerCanvas } from ".";

export type ScratchContext = OffscreenCanvasRenderingContext2D;

/**
 * Canvases that are used again in every frame. Whoever draws layers within layers takes one for each level; one that
 * is read on the processor is kept apart from those that the graphics card draws.
 */
export function createScratches(settings?: CanvasRenderingContext2DSettings) {
  const contexts: (ScratchContext | null)[] = [];
  /** An empty canvas of this size in its first state. */
  return (level: number, width: number, height: number): ScratchContext | null => {
    const context = (contexts[level] ??= createLayerCanvas(1, 1).getContext("2d", settings));
    if (!context) return null;
    const { canvas } = context;
    if (canvas.width !== width || canvas.height !== height) {
      canvas.width = width;
      canvas.height = height;
    } else context.reset();
    return context;
  };
}

import type { EditorWorld, HitRegion } from "@engine/world/core";

/**
 * The picture as it was before the heads-up display was drawn over it. While only that changes, as it does under
 * a moving pointer, the layers need not be drawn again.
 */
export function createKeptPicture(world: EditorWorld) {
  let copy: OffscreenCanvas | null = null;
  let regions: readonly HitRegion[] | null = null;
  return {
    /** For when the canvas is about to show something else. */
    forget(): void {
      regions = null;
    },
    /** Copies what was drawn, with the regions that it left. */
    keep(): void {
      const { canvas } = world;
      if (!canvas?.width || !canvas.height) return;
      const { width, height } = canvas;
      if (copy?.width !== width || copy.height !== height) copy = new OffscreenCanvas(width, height);
      const context = copy.getContext("2d", { alpha: false });
      context?.drawImage(canvas, 0, 0);
      regions = context ? [...world.hitRegions] : null;
    },
    /** Puts the picture back on the canvas; false when none was kept. */
    show(): boolean {
      const { ctx } = world;
      if (!copy || !regions || !ctx) return false;
      ctx.save();
      ctx.resetTransform();
      ctx.drawImage(copy, 0, 0);
      ctx.restore();
      world.hitRegions.push(...regions);
      return true;
    },
  };
}

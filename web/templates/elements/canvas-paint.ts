/*
 * Lets a program's canvas be painted as a layer's picture; it is registered from construction
 * until `dispose`.
 */
import { registerFramePicture, unregisterFramePicture } from "@document/live";
import type { PaintHost } from "@picture/paint";

/** A canvas on which a program has drawn what a layer shows. */
export class CanvasPaintSource implements PaintHost {
  readonly isOnlyOne = true;
  readonly canvas = document.createElement("canvas");

  constructor() {
    registerFramePicture(this.canvas);
  }

  setSize(width: number, height: number): void {
    // At least one pixel a side, since `drawImage` throws for a canvas without any.
    this.canvas.width = Math.max(1, Math.round(width));
    this.canvas.height = Math.max(1, Math.round(height));
  }

  draw(target: CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D, width: number, height: number) {
    if (this.canvas.width && this.canvas.height) target.drawImage(this.canvas, 0, 0, width, height);
  }

  dispose(): void {
    unregisterFramePicture(this.canvas);
    // Zero size gives up the pixels, and `draw` then paints nothing.
    this.canvas.width = this.canvas.height = 0;
  }
}

import { hasComponent } from "@document/world/core";
import type { OfflineScene } from "./scene";

/** Until the context is restored, pixels of the canvas are painted as they are given. */
function paintPlainly({ context }: OfflineScene, operation: GlobalCompositeOperation): void {
  context.save();
  context.resetTransform();
  context.globalAlpha = 1;
  context.filter = "none";
  context.globalCompositeOperation = operation;
}

/**
 * A canvas has whole pixels, and that of a film an even number of them. Where the scene ends within the last ones, they
 * show its edge again instead of what is behind it.
 */
export function fillEdges(scene: OfflineScene): void {
  const { canvas, context, root, world } = scene;
  const { Computed, Scene } = world.components;
  if (!hasComponent(world, root, Scene)) return;
  const { width, height } = canvas;
  // Scales are rounded.
  const wholePixels = (length: number) => Math.floor(length * world.resolution + 0.01);
  const across = wholePixels(Computed.width[root]);
  const down = wholePixels(Computed.height[root]);
  // A scene that grows while it plays is smaller than its film now and then: there one sees what is behind it.
  const isLastPixel = (from: number, length: number) => from > 0 && from < length && length - from <= 2;
  paintPlainly(scene, "source-over");
  context.imageSmoothingEnabled = false;
  if (isLastPixel(across, width)) {
    context.clearRect(across, 0, width - across, height);
    context.drawImage(canvas, across - 1, 0, 1, height, across, 0, width - across, height);
  }
  if (isLastPixel(down, height)) {
    context.clearRect(0, down, width, height - down);
    context.drawImage(canvas, 0, down - 1, width, 1, 0, down, width, height - down);
  }
  context.restore();
}

/** Paints a colour behind all that was drawn. */
export function paintGround(scene: OfflineScene, colour: string): void {
  const { canvas, context } = scene;
  paintPlainly(scene, "destination-over");
  context.fillStyle = colour;
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.restore();
}

import type { EditorWorld } from "@document/world/core";
import { devicePixelsOf } from "@ground/page";

/**
 * Makes the canvas's pixels equal to the device pixels of the box it fills. Answers whether the size changed, which also
 * cleared the canvas.
 */
export function matchBackingStore(world: EditorWorld): boolean {
  const { canvas } = world;
  if (!(canvas instanceof HTMLCanvasElement) || !canvas.parentElement) return false;
  const box = canvas.parentElement.getBoundingClientRect();
  const ratio = devicePixelRatio;
  const { width, height } = devicePixelsOf(box);
  canvas.style.width = `${box.width}px`;
  canvas.style.height = `${box.height}px`;
  world.resolution = ratio;
  if (canvas.width === width && canvas.height === height) return false;
  canvas.width = width;
  canvas.height = height;
  return true;
}

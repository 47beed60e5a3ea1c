import { parentToLocalPoint, screenToCanvasPoint } from "@engine/canvas/camera";
import { selectEntities } from "@engine/clips";
import { placeAssetsAsLayers } from "@engine/media/import";
import { findRootShapeAt } from "@engine/render/hit";
import type { EditorWorld } from "@engine/world/core";
import type { Point } from "@engine/world/geometry";
import { readDroppedMedia } from "./dropped-media";

/** Where something is let go: in CSS pixels of the canvas, in world units, and the frame that lies there. */
export interface DropPlace {
  onCanvas: Point;
  point: Point;
  scene: number | null;
}

/** A kind of drag that the canvas knows how to take beside files and media. */
export interface DropTaker {
  /** Answers true when it has taken the drop. What it needs of `data` must be read before it waits. */
  drop(world: EditorWorld, data: DataTransfer, place: DropPlace): boolean;
  /** Called while something is dragged over the canvas, to show where it would go; null when it has left. */
  over?(world: EditorWorld, data: DataTransfer | null, place: DropPlace | null): void;
}
const takers = new Set<DropTaker>();

export function registerDropTaker(taker: DropTaker): () => void {
  takers.add(taker);
  return () => takers.delete(taker);
}

export function placeOf(world: EditorWorld, event: DragEvent): DropPlace | null {
  const box = world.canvas?.getBoundingClientRect();
  if (!box) return null;
  const onCanvas = { x: event.clientX - box.left, y: event.clientY - box.top };
  const point = screenToCanvasPoint(world, onCanvas.x, onCanvas.y);
  return { onCanvas, point, scene: findRootShapeAt(world, point.x, point.y) };
}

export function handleCanvasDragOver(world: EditorWorld, event: DragEvent): void {
  event.preventDefault();
  event.stopPropagation();
  const place = placeOf(world, event);
  for (const taker of takers) taker.over?.(world, event.dataTransfer, place);
}

export function handleCanvasDragLeave(world: EditorWorld): void {
  for (const taker of takers) taker.over?.(world, null, null);
}

/** Puts dropped files and media onto the canvas, in the frame under the pointer where there is one. */
export async function handleCanvasDrop(
  world: EditorWorld,
  event: DragEvent,
  place = placeOf(world, event),
): Promise<void> {
  event.preventDefault();
  event.stopPropagation();
  handleCanvasDragLeave(world);
  const data = event.dataTransfer;
  if (!data || !place) return;
  if ([...takers].some((taker) => taker.drop(world, data, place))) return;
  const assets = await readDroppedMedia(world, data);
  if (!assets.length) return;
  const { scene, point } = place;
  const inFrame = scene === null ? point : parentToLocalPoint(world, scene, point.x, point.y);
  selectEntities(world, await placeAssetsAsLayers(world, assets, inFrame, scene));
}

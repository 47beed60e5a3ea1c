import { screenToCanvasPoint } from "@document/camera";
import { selectEntitiesOnly } from "@document/clips";
import { activateScene, type EditorWorld, sceneOf } from "@document/world/core";
import type { Point, Quad } from "@document/world/geometry";
import { placeAssetsAsLayers } from "@picture/media/import";
import { findRootShapeAt, findSceneAt } from "@picture/render/hit";
import { createSignal } from "solid-js";
import { carriesMedia, readDroppedMedia } from "../dropped-media";

/** Where something is let go: in CSS pixels of the canvas, in world units, and the frame that lies there. */
export interface DropPlace {
  onCanvas: Point;
  point: Point;
  scene: number | null;
  /** The frame of the scene at which it is to begin, where the place says so. */
  startFrame?: number;
}

/** The layer that would take what is dragged, and what that would do. */
export interface DropTarget {
  layer: number;
  label: string;
  /** What of the layer takes it, in device pixels; else the whole layer. */
  part?: Quad;
}

/** Takes other drags than files and media, or takes those in a way of its own. */
export interface DropTaker {
  /** The kind of drag data that it knows beside files and media. */
  type?: string;
  /** Answers true when it has taken the drop. What it needs of `data` must be read before it waits. */
  drop(world: EditorWorld, data: DataTransfer, place: DropPlace): boolean;
  targetAt?(world: EditorWorld, data: DataTransfer, place: DropPlace): DropTarget | null;
}
const takers = new Set<DropTaker>();

export function registerDropTaker(taker: DropTaker): () => void {
  takers.add(taker);
  return () => takers.delete(taker);
}

export function placeOf(world: EditorWorld, event: MouseEvent): DropPlace | null {
  const box = world.canvas?.getBoundingClientRect();
  if (!box) return null;
  const onCanvas = { x: event.clientX - box.left, y: event.clientY - box.top };
  const point = screenToCanvasPoint(world, onCanvas.x, onCanvas.y);
  return { onCanvas, point, scene: findRootShapeAt(world, point.x, point.y) };
}

/** Media go into the scene that is seen there, which may lie in another one. */
const innermost = (world: EditorWorld, { point, scene }: DropPlace): number | null =>
  scene === null ? null : (findSceneAt(world, point.x, point.y) ?? scene);

const [dropTarget, setDropTarget] = createSignal<DropTarget | null>(null, {
  equals: (a, b) => a?.layer === b?.layer && a?.label === b?.label,
});

/** What takes the drag that is over the canvas. Reactive. */
export { dropTarget };

function targetAt(world: EditorWorld, data: DataTransfer, place: DropPlace): DropTarget | null {
  for (const taker of takers) {
    const target = taker.targetAt?.(world, data, place);
    if (target) return target;
  }
  const scene = innermost(world, place);
  return scene === null ? null : { layer: scene, label: `Add to ${world.components.Name[scene] || "Scene"}` };
}

const carriesOwnKind = (data: DataTransfer | null, { type }: DropTaker): boolean =>
  type !== undefined && (data?.types.includes(type) ?? false);

/** Whether a drag brings something that can be placed: files, media, or what a taker knows beside them. */
export const carriesPlaceable = (event: DragEvent): boolean =>
  carriesMedia(event) || [...takers].some((taker) => carriesOwnKind(event.dataTransfer, taker));

/** Gives a drop that is neither files nor media to the taker that knows its kind. */
export const dropOwnKind = (world: EditorWorld, data: DataTransfer, place: DropPlace): boolean =>
  [...takers].some((taker) => carriesOwnKind(data, taker) && taker.drop(world, data, place));

export function handleCanvasDragOver(world: EditorWorld, event: DragEvent): void {
  event.stopPropagation();
  const data = event.dataTransfer;
  const place = placeOf(world, event);
  const isTaken = carriesPlaceable(event);
  // Nothing is promised to other drags: their pointer says so.
  if (isTaken) event.preventDefault();
  setDropTarget(isTaken && data && place ? targetAt(world, data, place) : null);
}

export const handleCanvasDragLeave = (): void => void setDropTarget(null);

/** Puts dropped files and media onto the canvas, in the frame under the pointer where there is one. */
export async function handleCanvasDrop(
  world: EditorWorld,
  event: DragEvent,
  place = placeOf(world, event),
): Promise<void> {
  event.preventDefault();
  event.stopPropagation();
  handleCanvasDragLeave();
  const data = event.dataTransfer;
  if (!data || !place) return;
  // The timeline shows where it lands.
  const scene = place.scene === null ? null : sceneOf(world, place.scene);
  if (scene !== null) activateScene(world, scene);
  if ([...takers].some((taker) => taker.drop(world, data, place))) return;
  const frame = innermost(world, place);
  const assets = await readDroppedMedia(world, data, frame);
  if (!assets.length) return;
  selectEntitiesOnly(world, await placeAssetsAsLayers(world, assets, place.point, frame));
}

import type { Rect } from "@engine/canvas/camera";
import { boxAround } from "@engine/clips";
import { getEntityPixelSize } from "@engine/world/commands";
import {
  type EditorWorld,
  GeometryKind,
  hasComponent,
  setComponent,
  stackingOrderOf,
} from "@engine/world/core";
import { backingFill } from "./backdrop";
import { getTemplateDrawingSurface } from "./surfaces";

/** The part of a layer that its parent shows, in the parent's space. */
function shownBox(world: EditorWorld, parent: number, eid: number): Rect {
  const { Position } = world.components;
  const [frame, layer] = [getEntityPixelSize(world, parent), getEntityPixelSize(world, eid)];
  const [left, top] = [Position.x[eid] ?? 0, Position.y[eid] ?? 0];
  const [x, y] = [Math.max(0, left), Math.max(0, top)];
  const right = Math.min(frame.width, left + layer.width);
  return { x, y, width: right - x, height: Math.min(frame.height, top + layer.height) - y };
}

/** Whether a picture, film or shape leaves nothing to see of what lies behind it there. */
function covers(world: EditorWorld, layer: number, shown: Rect): boolean {
  const { Geometry, Hidden } = world.components;
  if (Geometry[layer] !== GeometryKind.RECT || hasComponent(world, layer, Hidden)) return false;
  if (backingFill(world, layer) === undefined) return false;
  const { x, y, width, height } = boxAround(world, [layer]);
  const [right, bottom] = [shown.x + shown.width, shown.y + shown.height];
  return x <= shown.x && y <= shown.y && x + width >= right && y + height >= bottom;
}

/**
 * Stacks a template just above the others of its frame and what the frame draws itself, and above what would hide
 * it, such as a photo that fills the scene. What else was laid over them stays in front.
 */
export function placeAboveHostLayer(world: EditorWorld, frame: number, eid: number): void {
  const { MountScript, ItemIndex } = world.components;
  const shown = shownBox(world, frame, eid);
  const others = stackingOrderOf(world, frame).filter((layer) => layer !== eid);
  const surface = getTemplateDrawingSurface(world, frame);
  const below = others.findLastIndex(
    (layer) => layer === surface || hasComponent(world, layer, MountScript) || covers(world, layer, shown),
  );
  for (const [index, layer] of others.toSpliced(below + 1, 0, eid).entries()) {
    if (ItemIndex[layer] !== index) setComponent(world, layer, ItemIndex, index);
  }
}

import type { Rect } from "@engine/canvas/camera";
import { boxAround } from "@engine/clips";
import { getEntityPixelSize } from "@engine/world/commands";
import {
  type EditorWorld,
  GeometryKind,
  hasComponent,
  PaintKind,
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

/** Whether a picture or film lies over something, or a shape leaves nothing to see of it. */
function hides(world: EditorWorld, layer: number, shown: Rect): boolean {
  const { Geometry, Hidden, Paint } = world.components;
  if (Geometry[layer] !== GeometryKind.RECT || hasComponent(world, layer, Hidden)) return false;
  const fill = backingFill(world, layer);
  if (fill === undefined) return false;
  const { x, y, width, height } = boxAround(world, [layer]);
  const [right, bottom] = [shown.x + shown.width, shown.y + shown.height];
  if (Paint[fill] === PaintKind.IMAGE || Paint[fill] === PaintKind.VIDEO)
    return x < right && y < bottom && x + width > shown.x && y + height > shown.y;
  return x <= shown.x && y <= shown.y && x + width >= right && y + height >= bottom;
}

/**
 * Stacks a template just above the others of its frame and what the frame draws itself, and above photos and films that
 * would hide a part of it. What else was laid over them, such as a title, stays in front.
 */
export function placeAboveHostLayer(world: EditorWorld, frame: number, eid: number): void {
  const { MountScript, ItemIndex } = world.components;
  const shown = shownBox(world, frame, eid);
  const others = stackingOrderOf(world, frame).filter((layer) => layer !== eid);
  const surface = getTemplateDrawingSurface(world, frame);
  const below = others.findLastIndex(
    (layer) => layer === surface || hasComponent(world, layer, MountScript) || hides(world, layer, shown),
  );
  for (const [index, layer] of others.toSpliced(below + 1, 0, eid).entries()) {
    if (ItemIndex[layer] !== index) setComponent(world, layer, ItemIndex, index);
  }
}

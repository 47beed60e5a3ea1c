import { findFreeSlotRight } from "@document/clips";
import { getEntityPixelSize } from "@document/commands";
import { ChildOf, type EditorWorld, noneOf, queryEntities } from "@document/world/core";
import type { Box } from "@ground/basics";

/** The corner for a new frame: as wanted, or to the right of the frames that stand there. */
export function freeCorner(world: EditorWorld, { x, y, width, height }: Box): { x: number; y: number } {
  const { Deleted, Position, Scene } = world.components;
  const isTaken = queryEntities(world, [Scene, noneOf(Deleted, ChildOf("*"))]).some((frame) => {
    const size = getEntityPixelSize(world, frame);
    const [left, top] = [Position.x[frame] ?? 0, Position.y[frame] ?? 0];
    return left < x + width && left + size.width > x && top < y + height && top + size.height > y;
  });
  return { x: isTaken ? findFreeSlotRight(world, { x, y, width, height }, new Set()) : x, y };
}

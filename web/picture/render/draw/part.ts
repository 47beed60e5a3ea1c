import type { EditorWorld } from "@document/world/core";
import type { Bounds } from "@document/world/geometry";
import type { DrawContext } from "@picture/paint";
import { createOutOfViewTest } from "./out-of-view";

const parts = new WeakMap<DrawContext, Bounds>();

/** Until the returned function is called, only this part of the canvas is drawn, in whole pixels. */
export function drawOnlyPart(ctx: DrawContext, part: Bounds): () => void {
  const { minX, minY, maxX, maxY } = part;
  ctx.save();
  ctx.resetTransform();
  ctx.beginPath();
  ctx.rect(minX, minY, maxX - minX, maxY - minY);
  ctx.clip();
  parts.set(ctx, part);
  return () => {
    parts.delete(ctx);
    ctx.restore();
  };
}

/** Which of these layers leave no trace in the part that is drawn; null while all of the canvas is. */
export function besidePart(
  world: EditorWorld,
  siblings: readonly number[],
): ((eid: number) => boolean) | null {
  const part = parts.get(world.ctx!);
  return part ? createOutOfViewTest(world, siblings, part) : null;
}

import { canvasToScreen } from "@document/camera";
import type { EditorWorld } from "@document/world/core";
import { type Affine, applyAffine, invertAffine, multiplyAffine, type Point } from "@document/world/geometry";

/**
 * The view as a drag began. What was measured then counts in its pixels, also when the canvas is scrolled or zoomed
 * before the drag is over.
 */
export function holdView(world: EditorWorld) {
  const held = canvasToScreen(world);
  const isSame = (view: Affine) =>
    (Object.keys(held) as (keyof Affine)[]).every((key) => view[key] === held[key]);
  const through = (from: Affine, to: Affine, { x, y }: Point): Point =>
    applyAffine(multiplyAffine(to, invertAffine(from)), x, y);
  return {
    /** Where a point of the present view lay in the held one. */
    held(point: Point): Point {
      const now = canvasToScreen(world);
      return isSame(now) ? point : through(now, held, point);
    },
    /** Where a point of the held view lies now. */
    now(point: Point): Point {
      const now = canvasToScreen(world);
      return isSame(now) ? point : through(held, now, point);
    },
  };
}
export type HeldView = ReturnType<typeof holdView>;

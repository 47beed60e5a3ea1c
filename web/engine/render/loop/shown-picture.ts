import { type EditorWorld, pictureChanges } from "@engine/world/core";

/** A picture is drawn again after this time anyway: something may have changed without telling. */
const LASTS_MS = 1000;

const drawnAt = new WeakMap<EditorWorld, number>();

/** The time of the last frame that drew the canvas; what is drawn beside it follows. Without a canvas, the frame's own. */
export const pictureDrawnAt = (world: EditorWorld): number => drawnAt.get(world) ?? world.timestamp.now;

/** Knows whether the picture on the canvas still holds, so that a resting editor need not draw it again. */
export function createShownPicture(world: EditorWorld) {
  let shown = "";
  return {
    /** Asked when everything that moves layers has run; the caller draws when this answers false. */
    holds(now: number, resting: boolean): boolean {
      const { camera, canvas, resolution } = world;
      const { a, b, c, d, e, f } = camera;
      const view = [a, b, c, d, e, f, resolution, canvas?.width, canvas?.height];
      const next = `${pictureChanges()} ${view.join(" ")}`;
      if (resting && next === shown && now - pictureDrawnAt(world) < LASTS_MS) return true;
      shown = next;
      drawnAt.set(world, now);
      return false;
    },
  };
}

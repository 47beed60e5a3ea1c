import { entityScreenQuad, entityScreenTransform } from "@document/camera";
import { type EditorWorld, notePictureChange, parentOf } from "@document/world/core";
import type { LiftedLayer } from "@picture/render/draw";

/**
 * A layer that keeps its parent while it is dragged over other scenes would vanish behind them. The renderer
 * draws it once more on top, clipped to the scene it is over.
 */
const lifts = new WeakMap<EditorWorld, { eid: number; clip: number | null }>();

export function setLift(world: EditorWorld, lift: { eid: number; clip: number | null } | null): void {
  const shown = lifts.get(world);
  if (shown?.eid !== lift?.eid || shown?.clip !== lift?.clip) notePictureChange();
  if (lift) lifts.set(world, lift);
  else lifts.delete(world);
}

export function liftedLayer(world: EditorWorld): LiftedLayer | null {
  const lift = lifts.get(world);
  if (!lift) return null;
  const { eid, clip } = lift;
  return {
    eid,
    parentMatrix: entityScreenTransform(world, parentOf(world, eid)),
    clip: clip === null ? null : { eid: clip, quad: entityScreenQuad(world, clip) },
  };
}

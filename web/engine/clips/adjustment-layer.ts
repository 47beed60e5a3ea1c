import { TRIM_TO_END } from "@engine/world/animation";
import { selectedForEdit, uniqueLayerName } from "@engine/world/commands";
import {
  appendChild,
  attachComponent,
  createEntity,
  type EditorWorld,
  hasComponent,
  parentOf,
  sceneAround,
  sceneOf,
  selectEntities,
  setComponent,
} from "@engine/world/core";
import { resizeEntity } from "@engine/world/geometry";

const sceneHolding = (world: EditorWorld, layer: number): number | null =>
  sceneAround(world, parentOf(world, layer));

/** The selected layers of the open scene that one adjustment layer can change: those in the scene of the first. */
function adjustmentCandidatesFromSelection(world: EditorWorld): number[] {
  const { AdjustmentLayer, IsMask } = world.components;
  const { scene } = world.selection;
  const candidates = selectedForEdit(world).filter(
    (eid) =>
      eid !== scene &&
      sceneOf(world, eid) === scene &&
      !hasComponent(world, eid, AdjustmentLayer) &&
      !hasComponent(world, eid, IsMask),
  );
  // A scene in the open one is one piece, which can be adjusted from outside as a whole only.
  return candidates.filter((eid) => sceneHolding(world, eid) === sceneHolding(world, candidates[0]));
}

export const canAddAdjustmentLayer = (world: EditorWorld): boolean =>
  world.selection.scene !== null && adjustmentCandidatesFromSelection(world).length > 0;

/** Adds a layer over the scene of the selected layers, whose effects change these. */
export function addAdjustmentLayer(world: EditorWorld): number | null {
  const { AdjustmentLayer, AdjustTargets, Computed, Name, Position, Trim } = world.components;
  const targets = adjustmentCandidatesFromSelection(world);
  const scene = targets.length ? sceneHolding(world, targets[0]) : world.selection.scene;
  if (scene === null) return null;
  const side = (length: number | undefined) => Math.max(1, Math.round(length ?? 1));
  const layer = world.history.transaction("Add adjustment layer", () => {
    const added = createEntity(world);
    attachComponent(world, added, AdjustmentLayer);
    setComponent(world, added, Name, uniqueLayerName(world, "Adjustment Layer"));
    setComponent(world, added, Position, { x: 0, y: 0 });
    setComponent(world, added, Trim, { start: 0, end: TRIM_TO_END });
    setComponent(world, added, AdjustTargets, { eids: targets });
    // Without a place of its own it comes to stand in front.
    appendChild(world, added, scene);
    resizeEntity(world, added, { width: side(Computed.width[scene]), height: side(Computed.height[scene]) });
    return added;
  });
  selectEntities(world, [layer]);
  return layer;
}

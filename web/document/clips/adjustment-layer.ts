import { selectedForEdit, uniqueLayerName } from "@document/commands";
import { TRIM_TO_END } from "@document/world/animation";
import {
  attachComponent,
  createEntity,
  type EditorWorld,
  hasComponent,
  outermost,
  parentOf,
  sceneAround,
  sceneOf,
  selectEntitiesOnly,
  setComponent,
  stackingOrderOf,
} from "@document/world/core";
import { resizeEntity } from "@document/world/geometry";
import { addNewLayer } from "./new-layer";

const sceneHolding = (world: EditorWorld, layer: number): number | null =>
  sceneAround(world, parentOf(world, layer));

/** The selected layers of the open scene that can be adjusted. */
function selectedLayersInScene(world: EditorWorld): number[] {
  const { AdjustmentLayer, IsMask } = world.components;
  const { scene } = world.selection;
  const selected = selectedForEdit(world).filter(
    (eid) =>
      eid !== scene &&
      sceneOf(world, eid) === scene &&
      !hasComponent(world, eid, AdjustmentLayer) &&
      !hasComponent(world, eid, IsMask),
  );
  // What lies in a group is changed with it.
  return outermost(world, selected);
}

/** Those that one adjustment layer can change together: the ones in the scene of the first. */
function adjustmentCandidatesFromSelection(world: EditorWorld): number[] {
  const candidates = selectedLayersInScene(world);
  // A scene in the open one is one piece, which can be adjusted from outside as a whole only.
  return candidates.filter((eid) => sceneHolding(world, eid) === sceneHolding(world, candidates[0]));
}

/** All that plays in a scene, the clips of its sequences one by one. */
function listAdjustableLayers(world: EditorWorld, parent: number): number[] {
  const { AdjustmentLayer, Sequential } = world.components;
  return stackingOrderOf(world, parent).flatMap((eid) => {
    if (hasComponent(world, eid, Sequential)) return listAdjustableLayers(world, eid);
    return hasComponent(world, eid, AdjustmentLayer) ? [] : [eid];
  });
}

export const canAddAdjustmentLayer = (world: EditorWorld): boolean => {
  const { scene } = world.selection;
  return scene !== null && listAdjustableLayers(world, scene).length > 0;
};

/**
 * Adds a layer over the scene of the selected layers, whose effects change these. With none selected it changes all
 * layers of the open scene from the playhead on.
 */
export function addAdjustmentLayer(world: EditorWorld): number | null {
  const { AdjustmentLayer, AdjustTargets, Computed, Name, Trim } = world.components;
  const selected = adjustmentCandidatesFromSelection(world);
  const scene = selected.length ? sceneHolding(world, selected[0]) : world.selection.scene;
  if (scene === null) return null;
  const targets = selected.length ? selected : listAdjustableLayers(world, scene);
  const side = (length: number | undefined) => Math.max(1, Math.round(length ?? 1));
  const layer = world.history.transaction("Add adjustment layer", () => {
    const added = createEntity(world);
    attachComponent(world, added, AdjustmentLayer);
    setComponent(world, added, Name, uniqueLayerName(world, "Adjustment Layer"));
    setComponent(world, added, Trim, { start: 0, end: TRIM_TO_END });
    setComponent(world, added, AdjustTargets, { eids: targets });
    addNewLayer(world, added, scene, { position: { x: 0, y: 0 }, begin: selected.length ? 0 : undefined });
    resizeEntity(world, added, { width: side(Computed.width[scene]), height: side(Computed.height[scene]) });
    return added;
  });
  selectEntitiesOnly(world, [layer]);
  return layer;
}

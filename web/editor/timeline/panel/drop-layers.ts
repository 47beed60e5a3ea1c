/*
 * Turns a pointer height in the layer list into a drop target, and carries out the drop of the
 * selected layers there. Finding the target only reads, and gives null where nothing can be
 * dropped. The drop works out the new parent, refuses some moves with a notice, and otherwise
 * changes parents and stacking order in one history transaction. Rows run from the top down but
 * the stacking order from the bottom up, so it is reversed on the way in and out.
 */
import { isAdjustmentLayer, isSequence } from "@canvas/edit/kinds";
import { type PlacedRow, type TimelineRows, timelineRows } from "@canvas/edit/rows";
import { selectionTargetOf } from "@canvas/edit/selection";
import { keepStackingOrder, reparentInPlace } from "@document/clips";
import { selectedForEdit } from "@document/commands";
import { holdGroups } from "@document/transforms";
import { lastsToEnd } from "@document/world/animation";
import {
  attachComponent,
  type EditorWorld,
  entitySubtree,
  hasComponent,
  outermost,
  parentOf,
  stackingOrderOf,
} from "@document/world/core";
import { isTemplateLayer, templates } from "@document/world/templates";
import { notices } from "@ground/page";
import { planMoveIntoShot, warnLayersOutsideShotClip } from "@templates/programs";

export interface LayerDropTarget {
  /** The row at which the mark shows. */
  row: number;
  /**
   * The layer to place by, which can differ from the entity of the row it was found at.
   */
  layer: number;
  position: "above" | "below" | "inside";
}

/** The layer row at a height of the list; what belongs to a layer counts as the layer. */
function layerRowAt({ list }: TimelineRows, y: number): PlacedRow | null {
  let placed = list.find(({ top, height }) => y >= top && y < top + height) ?? null;
  while (placed && placed.row.kind !== "geometry") placed = placed.parent;
  return placed;
}

/** Where selected layers go that are let go at a height of the layer list. */
export function findLayerDropTarget(world: EditorWorld, y: number): LayerDropTarget | null {
  const { Selected, Group } = world.components;
  const rows = timelineRows(world);
  const placed = layerRowAt(rows, y);
  if (!placed || placed.row.velkZoomClips) return null;
  const layer = selectionTargetOf(world, placed.row.eid);
  if (hasComponent(world, layer, Selected)) return null;
  // In a group row with top 100 and height 40, a y of 105 gives 0.125 and means above, 120 gives
  // 0.5 and means inside, 135 gives 0.875 and means below. Rows that take nothing inside have just
  // two halves.
  const share = (y - placed.top) / placed.height;
  const target = (position: LayerDropTarget["position"]) => ({ row: placed.row.eid, layer, position });
  if (hasComponent(world, layer, Group) || isTemplateLayer(world, layer)) {
    if (share < 0.25) return target("above");
    if (share <= 0.75) return target("inside");
  } else if (share < 0.5) {
    return target("above");
  }
  // Below an open group stands its first layer.
  const first = placed.row.expanded && placed.row.children.find(({ kind }) => kind === "geometry");
  if (!first) return target("below");
  // A selected first layer is itself being moved, so it cannot mark the place.
  return hasComponent(world, first.eid, Selected)
    ? null
    : { row: first.eid, layer: first.eid, position: "above" };
}

/** Among clips that play one after another, an adjustment layer without an end would lie over all that follow. */
function endlessInSequence(world: EditorWorld, moved: readonly number[], parent: number): string | null {
  const isEndless = (eid: number) => isAdjustmentLayer(world, eid) && lastsToEnd(world, eid);
  return isSequence(world, parent) && moved.some(isEndless)
    ? "An adjustment layer lies over other clips. Drop it above the sequence, or give it a length first."
    : null;
}

/** Drops the selected layers above, below or inside another one. */
export function reparentSelectedLayers(
  world: EditorWorld,
  { layer: target, position }: LayerDropTarget,
): void {
  const { Expanded } = world.components;
  const parent = position === "inside" ? target : parentOf(world, target);
  if (parent === null) return;
  const listed = timelineRows(world).list.map(({ row }) => row.eid);
  // The layers go in the order of their rows, whatever order they were selected in; one without a
  // row gets -1 and comes first.
  const moved = outermost(world, selectedForEdit(world))
    .filter((eid) => eid !== world.selection.scene)
    .sort((a, b) => listed.indexOf(a) - listed.indexOf(b));
  // A layer cannot go into its own subtree.
  if (!moved.length || moved.some((eid) => entitySubtree(world, eid).includes(parent))) return;
  const isCircle = moved.some(
    (eid) => parentOf(world, eid) !== parent && templates.wouldShowItself(world, eid, parent),
  );
  // The first reason found counts, and no layer has been moved yet when it is told.
  const refusal =
    endlessInSequence(world, moved, parent) ??
    (isCircle ? "A template in it shows this scene, which would then show itself." : null) ??
    planMoveIntoShot(world, moved, parent);
  if (refusal) {
    console.warn(`[velk] ${refusal}`);
    notices.info("Nothing was moved", refusal);
    return;
  }

  // Must be taken before the move: afterwards the moved layers have the new parent and this list
  // would be empty.
  const arriving = moved.filter((eid) => parentOf(world, eid) !== parent);
  const settleGroups = holdGroups(world, [...moved, ...stackingOrderOf(world, parent)]);
  world.history.transaction("Reparent layers", () => {
    if (position === "inside") attachComponent(world, parent, Expanded);
    for (const eid of moved) reparentInPlace(world, eid, parent);
    // From the topmost row down.
    const order = stackingOrderOf(world, parent)
      .toReversed()
      .filter((eid) => !moved.includes(eid));
    // The index counts in the list without the moved layers. With A, B, C from the top, dropping M
    // below B gives 1 + 1 = 2 and so A, B, M, C; inside gives 0, the top.
    const at = position === "inside" ? 0 : order.indexOf(target) + (position === "below" ? 1 : 0);
    order.splice(at, 0, ...moved);
    keepStackingOrder(world, order.toReversed());
    settleGroups();
  });
  warnLayersOutsideShotClip(world, parent, arriving);
}

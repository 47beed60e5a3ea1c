import { createSlots } from "@engine/basics";
import { type EditorWorld, hasComponent, parentOf } from "@engine/world/core";
import { type Affine, identityAffine, invertAffine, multiplyAffine } from "@engine/world/geometry";
import { readMatrix, updateLocalTransform, writeMatrix } from "./local";

/** What the transform pass lends to the adjustment step. */
export interface TransformPass {
  computeLocalMatrix(world: EditorWorld, eid: number): void;
  /** Places the entity and everything below it anew. */
  reworld(world: EditorWorld, eid: number, parent: number | null): void;
}

/** Offered by whoever keeps adjustment layers and their targets; without it nothing is adjusted. */
export interface AdjustmentLayers {
  /** Renews the look-up from layers to what adjusts them; called once a frame. */
  refresh(world: EditorWorld): void;
  /** The live adjustment layers in stacking order. */
  list(world: EditorWorld): readonly number[];
  targets(world: EditorWorld, layer: number): readonly number[];
}

export const adjustmentLayers = createSlots<{ layers: AdjustmentLayers | null }>("adjustment layers", {
  layers: null,
});

const determinant = (m: Affine) => m.a * m.d - m.b * m.c;

/** The layers that were moved from their own places in this frame. */
const adjusted = new WeakMap<EditorWorld, Set<number>>();

/** Where a layer stands by itself in the space of its parent, whatever adjustment layers add to that. */
export function ownMatrix(world: EditorWorld, eid: number): Affine {
  const { LocalTransform } = world.components;
  const seen = readMatrix(LocalTransform, eid);
  if (!adjusted.get(world)?.has(eid)) return seen;
  updateLocalTransform(world, eid);
  const own = readMatrix(LocalTransform, eid);
  writeMatrix(LocalTransform, eid, seen);
  return own;
}

/** What adjustment layers add to a layer's own place, in the space of its parent; null when nothing does. */
export function adjustmentOf(world: EditorWorld, eid: number): Affine | null {
  if (!adjusted.get(world)?.has(eid)) return null;
  const own = ownMatrix(world, eid);
  const seen = readMatrix(world.components.LocalTransform, eid);
  return determinant(own) === 0 ? null : multiplyAffine(seen, invertAffine(own));
}

/** The parent that places the entity: sequences stand for the frame they fill. */
function containerOf(world: EditorWorld, eid: number): number | null {
  let parent = parentOf(world, eid);
  while (parent !== null && hasComponent(world, parent, world.components.Sequential))
    parent = parentOf(world, parent);
  return parent;
}

/** From the container's space to the canvas, without the camera. */
function placementOf(world: EditorWorld, container: number): Affine {
  let placement = identityAffine();
  for (let at: number | null = container; at !== null; at = parentOf(world, at))
    placement = multiplyAffine(readMatrix(world.components.LocalTransform, at), placement);
  return placement;
}

/** Moves the targets of each adjustment layer as if they were drawn inside the layer's own container. */
export function applyAdjustmentTransforms(world: EditorWorld, pass: TransformPass): void {
  if (!adjustmentLayers.layers) return;
  adjustmentLayers.layers.refresh(world);
  const moved = new Set<number>();
  adjusted.set(world, moved);
  const { Computed, Hidden, LocalTransform } = world.components;
  for (const layer of adjustmentLayers.layers.list(world)) {
    if (Computed.visibility[layer] === 0 || hasComponent(world, layer, Hidden)) continue;
    const targets = adjustmentLayers.layers.targets(world, layer);
    const container = containerOf(world, layer);
    if (targets.length === 0 || container === null) continue;
    pass.computeLocalMatrix(world, layer);
    const change = readMatrix(LocalTransform, layer);
    const placement = placementOf(world, container);
    for (const target of targets) {
      const targetContainer = containerOf(world, target);
      if (targetContainer === null) continue;
      let local = change;
      if (targetContainer !== container) {
        const targetPlacement = placementOf(world, targetContainer);
        // A container flattened to a line has no way back into its space.
        if (determinant(placement) === 0 || determinant(targetPlacement) === 0) continue;
        const between = multiplyAffine(invertAffine(placement), targetPlacement);
        local = multiplyAffine(multiplyAffine(invertAffine(between), change), between);
      }
      writeMatrix(LocalTransform, target, multiplyAffine(local, readMatrix(LocalTransform, target)));
      pass.reworld(world, target, parentOf(world, target));
      moved.add(target);
    }
  }
}

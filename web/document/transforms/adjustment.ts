import { ancestorsOf, type EditorWorld, hasComponent, parentOf } from "@document/world/core";
import { type Affine, identityAffine, invertAffine, multiplyAffine } from "@document/world/geometry";
import { createSlots } from "@ground/basics";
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
  rebuildAdjustmentMap(world: EditorWorld): void;
  /** The live adjustment layers in stacking order. */
  listAdjustmentLayers(world: EditorWorld): readonly number[];
  targetsOf(world: EditorWorld, layer: number): readonly number[];
}

export const adjustmentLayers = createSlots<AdjustmentLayers>("adjustment layers", {
  rebuildAdjustmentMap: () => {},
  listAdjustmentLayers: () => [],
  targetsOf: () => [],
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

/** How layers are placed: as they are seen, or as they rest. */
export interface Placing {
  /** A layer in the space of its parent. */
  inParent(world: EditorWorld, eid: number): Affine;
  /** From the space of a layer to the canvas. */
  onCanvas(world: EditorWorld, eid: number): Affine;
}

/** The parent that places the entity: sequences stand for the frame they fill. */
function containerOf(world: EditorWorld, eid: number): number | null {
  let parent = parentOf(world, eid);
  while (parent !== null && hasComponent(world, parent, world.components.Sequential))
    parent = parentOf(world, parent);
  return parent;
}

/** From the space of an entity, or of the canvas, to the canvas without the camera. */
export function placeOnCanvas(world: EditorWorld, eid: number | null): Affine {
  let placement = identityAffine();
  for (let at = eid; at !== null; at = parentOf(world, at))
    placement = multiplyAffine(readMatrix(world.components.LocalTransform, at), placement);
  return placement;
}

const asSeen: Placing = {
  inParent: (world, eid) => readMatrix(world.components.LocalTransform, eid),
  onCanvas: placeOnCanvas,
};

/**
 * What an adjustment layer does to a target, in the space of the target's container: as if that were drawn inside the
 * layer's own one. Null where one of them is flattened to a line and has no way back into its space.
 */
function changeOf(world: EditorWorld, layer: number, target: number, placing = asSeen): Affine | null {
  const [container, targetContainer] = [containerOf(world, layer), containerOf(world, target)];
  if (container === null || targetContainer === null) return null;
  const change = placing.inParent(world, layer);
  if (targetContainer === container) return change;
  const placement = placing.onCanvas(world, container);
  const targetPlacement = placing.onCanvas(world, targetContainer);
  if (determinant(placement) === 0 || determinant(targetPlacement) === 0) return null;
  const between = multiplyAffine(invertAffine(placement), targetPlacement);
  return multiplyAffine(multiplyAffine(invertAffine(between), change), between);
}

const isAdjusting = (world: EditorWorld, layer: number): boolean =>
  world.components.Computed.visibility[layer] !== 0 && !hasComponent(world, layer, world.components.Hidden);

/** The adjustment layers that a layer is a target of, whether they can be seen or not. */
function adjustmentLayersTargeting(world: EditorWorld, eid: number): readonly number[] {
  return adjustmentLayers
    .listAdjustmentLayers(world)
    .filter((layer) => adjustmentLayers.targetsOf(world, layer).includes(eid));
}

/** Leaves out what adjusts others among them: moved together with its targets, it would move those a second time. */
export function withoutTheirAdjustments(world: EditorWorld, layers: readonly number[]): number[] {
  const moved = new Set(layers);
  const isMoved = (eid: number) =>
    moved.has(eid) || ancestorsOf(world, eid).some((above) => moved.has(above));
  return layers.filter((eid) => !adjustmentLayers.targetsOf(world, eid).some(isMoved));
}

/** What adjustment layers do to a layer where it lies now, in the space of its parent, before the next frame does it. */
export function adjustmentHere(world: EditorWorld, eid: number, placing = asSeen): Affine {
  const adjusting = adjustmentLayersTargeting(world, eid).filter((layer) => isAdjusting(world, layer));
  return adjusting.reduce((all, layer) => {
    const change = changeOf(world, layer, eid, placing);
    return change ? multiplyAffine(change, all) : all;
  }, identityAffine());
}

/** Moves the targets of each adjustment layer as if they were drawn inside the layer's own container. */
export function applyAdjustmentTransforms(world: EditorWorld, pass: TransformPass): void {
  adjustmentLayers.rebuildAdjustmentMap(world);
  const moved = new Set<number>();
  adjusted.set(world, moved);
  const { LocalTransform } = world.components;
  for (const layer of adjustmentLayers.listAdjustmentLayers(world)) {
    if (!isAdjusting(world, layer)) continue;
    const targets = adjustmentLayers.targetsOf(world, layer);
    if (targets.length === 0) continue;
    pass.computeLocalMatrix(world, layer);
    for (const target of targets) {
      const change = changeOf(world, layer, target);
      if (!change) continue;
      writeMatrix(LocalTransform, target, multiplyAffine(change, readMatrix(LocalTransform, target)));
      pass.reworld(world, target, parentOf(world, target));
      moved.add(target);
    }
  }
}

import type { AdjustmentLayers } from "@document/transforms";
import {
  ancestorsOf,
  type EditorWorld,
  hasComponent,
  isLive,
  isZoomClipKey,
  noneOf,
  parentOf,
  queryEntities,
  sceneAround,
  setComponent,
} from "@document/world/core";
import { templates } from "@document/world/templates";

/** An adjustment layer lends its effects, its opacity and its place to the layers that it names. */

const NONE: readonly number[] = [];
/** By target, the adjustment layers that change it now; worked out once a frame. */
const indices = new WeakMap<EditorWorld, Map<number, number[]>>();
/** Layers whose effects are being applied, which puts the opacity on the finished picture. */
const inPass = new Set<number>();

const isLayer = (world: EditorWorld, eid: number) =>
  hasComponent(world, eid, world.components.Geometry) || hasComponent(world, eid, world.components.Group);

/**
 * The layers that an adjustment layer changes. What was taken to another scene is out of its reach; what lies in another target
 * is changed with that.
 */
export function adjustmentTargets(world: EditorWorld, adjustment: number): number[] {
  const { AdjustTargets } = world.components;
  if (!hasComponent(world, adjustment, AdjustTargets)) return [];
  const scene = sceneAround(world, parentOf(world, adjustment));
  const targets = new Set(
    AdjustTargets.eids[adjustment].filter(
      (eid) =>
        eid !== adjustment &&
        isLive(world, eid) &&
        isLayer(world, eid) &&
        sceneAround(world, parentOf(world, eid)) === scene,
    ),
  );
  return [...targets].filter((eid) => !ancestorsOf(world, eid).some((around) => targets.has(around)));
}

export function setAdjustmentTargets(world: EditorWorld, adjustment: number, eids: readonly number[]): void {
  const targets = [...new Set(eids)].filter((eid) => eid !== adjustment);
  world.history.transaction("Adjustment targets", () =>
    setComponent(world, adjustment, world.components.AdjustTargets, { eids: targets }),
  );
}

export function toggleAdjustmentTarget(world: EditorWorld, adjustment: number, eid: number): void {
  const targets = adjustmentTargets(world, adjustment);
  const others = targets.filter((target) => target !== eid);
  setAdjustmentTargets(world, adjustment, others.length < targets.length ? others : [...targets, eid]);
}

/** The frame or group that an adjustment layer stands in; sequences only order what their frame holds. */
export function adjustmentParent(world: EditorWorld, eid: number): number | null {
  let parent = parentOf(world, eid);
  while (parent !== null && hasComponent(world, parent, world.components.Sequential)) {
    parent = parentOf(world, parent);
  }
  return parent;
}

/** What an adjustment layer may change: the layers around it, and those in groups that aren't one piece. */
export function adjustmentTargetCandidates(world: EditorWorld, adjustment: number): number[] {
  const { AdjustmentLayer, Cache, Group, Scene } = world.components;
  const found: number[] = [];
  const collect = (container: number) => {
    for (const eid of (Cache.children[container] ?? []).toReversed()) {
      if (eid === adjustment || hasComponent(world, eid, AdjustmentLayer) || !isLayer(world, eid)) continue;
      found.push(eid);
      const isOnePiece = hasComponent(world, eid, Scene) || templates.isDrawnByTemplate(world, eid);
      if (hasComponent(world, eid, Group) && !isOnePiece) collect(eid);
    }
  };
  const parent = adjustmentParent(world, adjustment);
  if (parent !== null) collect(parent);
  return found;
}

export function allAdjustmentLayers(world: EditorWorld): readonly number[] {
  const { AdjustmentLayer, Deleted, ItemIndex, Key } = world.components;
  const all = queryEntities(world, [AdjustmentLayer, noneOf(Deleted)]);
  // Those that stand for the zooms of a recording adjust nothing.
  const found = all.filter((eid) => !isZoomClipKey(Key[eid]));
  return found.length < 2
    ? found
    : found.toSorted((a, b) => (ItemIndex[a] ?? 0) - (ItemIndex[b] ?? 0) || a - b);
}

/** The layer whose picture stands for an adjustment layer in previews: its first target. */
export const representativeLayer = (world: EditorWorld, eid: number): number =>
  hasComponent(world, eid, world.components.AdjustmentLayer)
    ? (adjustmentTargets(world, eid)[0] ?? eid)
    : eid;

const isAdjustmentActive = (world: EditorWorld, adjustment: number): boolean =>
  world.components.Computed.visibility[adjustment] !== 0 &&
  !hasComponent(world, adjustment, world.components.Hidden);

function rebuildAdjustmentIndex(world: EditorWorld): Map<number, number[]> {
  const index = indices.get(world) ?? new Map<number, number[]>();
  indices.set(world, index);
  index.clear();
  for (const adjustment of allAdjustmentLayers(world)) {
    if (!isAdjustmentActive(world, adjustment)) continue;
    for (const target of adjustmentTargets(world, adjustment)) {
      const others = index.get(target);
      if (others) others.push(adjustment);
      else index.set(target, [adjustment]);
    }
  }
  return index;
}

/** The adjustment layers that change a layer in this frame, the lowest first. */
export const adjustmentsFor = (world: EditorWorld, eid: number): readonly number[] =>
  (indices.get(world) ?? rebuildAdjustmentIndex(world)).get(eid) ?? NONE;

/** The layer's own effects, then those of each adjustment layer. */
export function effectsOf(world: EditorWorld, eid: number): readonly number[] {
  const { effects } = world.components.Cache;
  const own = effects[eid] ?? NONE;
  const lent = adjustmentsFor(world, eid);
  return lent.length ? own.concat(...lent.map((adjustment) => effects[adjustment] ?? [])) : own;
}

export function adjustmentOpacity(world: EditorWorld, eid: number): number {
  if (inPass.has(eid)) return 1;
  let opacity = 1;
  for (const adjustment of adjustmentsFor(world, eid))
    opacity *= world.components.Computed.opacity[adjustment] ?? 1;
  return opacity;
}

export const isInEffectPass = (eid: number): boolean => inPass.has(eid);
export const markInEffectPass = (eid: number): void => void inPass.add(eid);
export const unmarkInEffectPass = (eid: number): void => void inPass.delete(eid);

/** How places ask for the adjustment layers that change them. */
export const adjustingLayers: AdjustmentLayers = {
  rebuildAdjustmentMap: rebuildAdjustmentIndex,
  listAdjustmentLayers: allAdjustmentLayers,
  targetsOf: adjustmentTargets,
};

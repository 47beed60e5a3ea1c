import { uniqueLayerName } from "@document/commands";
import { boxAtRest, matrixAtRest, settleSubtree, takeOverTransform } from "@document/transforms";
import { lastsToEnd, TRIM_TO_END } from "@document/world/animation";
import {
  anyOf,
  attachComponent,
  type Component,
  createEntity,
  deleteEntity,
  detachComponent,
  type EditorWorld,
  hasComponent,
  isLayer,
  isLive,
  MaskModeCode,
  noneOf,
  parentOf,
  queryEntities,
  selectInStep,
  setComponent,
  stackingOrderOf,
} from "@document/world/core";
import { applyAffine, type Point, translationAffine } from "@document/world/geometry";
import { AMONG_CARDS_KEY } from "@document/world/templates";
import type { Box } from "@ground/basics";
import { coverMaskedTime, shareTime } from "./clip-edges";
import { adjustMembers } from "./copies";
import { trimToSpan } from "./end-anchors";
import { endMasking, liftOverlapping, reparentInPlace } from "./reparent";
import { arrangeLayers } from "./stacking";

/** The box around layers in whole pixels, as their parent sees it. */
export function boxAround(world: EditorWorld, layers: readonly number[]): Box {
  const corners = layers.flatMap((eid) => {
    const matrix = matrixAtRest(world, eid);
    const { minX, minY, maxX, maxY } = boxAtRest(world, eid);
    return [minX, maxX].flatMap((x) => [minY, maxY].map((y) => applyAffine(matrix, x, y)));
  });
  const extent = (axis: "x" | "y") => {
    const values = corners.map((corner) => corner[axis]);
    // Not by spreading the list: a call takes only so many arguments.
    return values.reduce(
      ([low, high], value) => [Math.min(low, value), Math.max(high, value)],
      [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY],
    );
  };
  const [[left, right], [top, bottom]] = [extent("x"), extent("y")];
  return {
    x: Math.round(left),
    y: Math.round(top),
    width: Math.max(1, Math.round(right - left)),
    height: Math.max(1, Math.round(bottom - top)),
  };
}

/** An empty group that stands nowhere yet. */
export function createGroup(world: EditorWorld, asSequence: boolean, position: Point): number {
  const { Group, Sequential, Position, Name } = world.components;
  const group = createEntity(world);
  attachComponent(world, group, Group);
  if (asSequence) attachComponent(world, group, Sequential);
  else setComponent(world, group, Position, position);
  setComponent(world, group, Name, uniqueLayerName(world, asSequence ? "Sequence" : "Group"));
  return group;
}

/** The one that ends last. */
export const lastOf = (
  { components: { Computed } }: EditorWorld,
  clips: readonly number[],
): number | undefined => clips.toSorted((a, b) => (Computed.end[a] ?? 0) - (Computed.end[b] ?? 0)).at(-1);

/**
 * Call it before something is put around layers, and the answer with that afterwards: where some of them last to the end of
 * their frame, it does so, too, unless it plays then by itself.
 */
export function holdEnds(world: EditorWorld, layers: readonly number[]): (holder: number) => void {
  const { Computed, Trim } = world.components;
  const ends = layers.filter((eid) => lastsToEnd(world, eid)).map((eid) => [eid, Computed.end[eid]] as const);
  return (holder) => {
    const isCut = ([eid, end]: readonly [number, number]) =>
      Computed.end[eid] !== end || Computed.start[holder] > Computed.start[eid];
    if (ends.some(isCut)) setComponent(world, holder, Trim, { start: 0, end: TRIM_TO_END });
  };
}

/** Lets what comes into the place of a clip turn into the next one as that did. */
export function passTransition(world: EditorWorld, from: number | undefined, to: number | undefined): void {
  const { Transition } = world.components;
  if (from === undefined || to === undefined || !hasComponent(world, from, Transition)) return;
  setComponent(world, to, Transition, { type: Transition.type[from], duration: Transition.duration[from] });
  detachComponent(world, from, Transition);
}

/** The selected layers that can be grouped: those that share the first one's parent, the rearmost first. */
function groupableSelection(world: EditorWorld): number[] {
  const { Selected, Geometry, Group, IsMask, Deleted, AdjustmentLayer, Scene } = world.components;
  const terms = [Selected, anyOf(Geometry, Group), noneOf(Deleted, IsMask, AdjustmentLayer)];
  // A frame on the canvas runs on a clock of its own, which a group would take from it.
  const selected = queryEntities(world, terms).filter(
    (eid) => parentOf(world, eid) !== null || !hasComponent(world, eid, Scene),
  );
  if (!selected.length) return [];
  const chosen = new Set(selected);
  return stackingOrderOf(world, parentOf(world, selected[0])).filter((eid) => chosen.has(eid));
}

export const canGroupSelection = (world: EditorWorld): boolean => groupableSelection(world).length > 0;

/**
 * Puts the selected layers into a new group, or into a sequence that plays them one after another. They stay
 * where they are on the canvas; the group takes the place of the frontmost.
 */
export function groupSelection(world: EditorWorld, asSequence = false): number | null {
  const members = groupableSelection(world);
  const front = members.at(-1);
  if (front === undefined) return null;
  return world.history.transaction("Grouping selection", () => {
    const parent = parentOf(world, front);
    const order = stackingOrderOf(world, parent);
    const { x, y } = asSequence ? { x: 0, y: 0 } : boxAround(world, members);
    const group = createGroup(world, asSequence, { x, y });
    if (asSequence) shareTime(world, members);
    const keepEnds = holdEnds(world, members);
    passTransition(world, lastOf(world, members), group);
    arrangeLayers(world, group, members);
    for (const eid of members) takeOverTransform(world, eid, translationAffine(-x, -y));
    const inside = new Set(members);
    arrangeLayers(
      world,
      parent,
      order.flatMap((eid) => (eid === front ? group : inside.has(eid) ? [] : eid)),
    );
    keepEnds(group);
    // What stood among the cards of a template stays there.
    const { Key } = world.components;
    const isAmongCards = (eid: number) => hasComponent(world, eid, Key) && Key[eid] === AMONG_CARDS_KEY;
    if (members.every(isAmongCards)) setComponent(world, group, Key, AMONG_CARDS_KEY);
    settleSubtree(world, group);
    // Around clips that others lie between, it would push those out of their places.
    liftOverlapping(world, [group]);
    selectInStep(world, [group]);
    return group;
  });
}

/** Puts the layers of groups in their groups' places, as one step. Layers that masked a group become ordinary ones. */
export function ungroupEntities(world: EditorWorld, groups: readonly number[], label: string): void {
  if (!groups.length) return;
  const { Computed, Delay, Deleted, Hidden, IsMask, ItemIndex, Muted, Trim } = world.components;
  world.history.transaction(label, () => {
    const freed = new Set<number>();
    for (const group of groups) {
      const parent = parentOf(world, group);
      const around = stackingOrderOf(world, parent);
      const inside = stackingOrderOf(world, group);
      const masks = queryEntities(world, [IsMask, noneOf(Deleted)]).filter(
        (eid) => parentOf(world, eid) === group && isLayer(world, eid),
      );
      settleSubtree(world, group);
      const matrix = matrixAtRest(world, group);
      const delay = hasComponent(world, group, Delay) ? (Delay[group] ?? 0) : 0;
      const start = Computed.start[group] ?? 0;
      const end = lastsToEnd(world, group) ? Infinity : (Computed.end[group] ?? 0);
      const isTrimmed = hasComponent(world, group, Trim);
      // What nobody sees or hears stays so.
      const silences = [Hidden, Muted].filter((tag) => hasComponent(world, group, tag));
      for (const eid of masks) endMasking(world, eid);
      const members = [...masks, ...inside];
      // Out of the way of the numbers that its layers get.
      setComponent(world, group, ItemIndex, around.length + members.length);
      arrangeLayers(
        world,
        parent,
        around.flatMap((eid) => (eid === group ? members : eid)),
      );
      for (const eid of members) {
        takeOverTransform(world, eid, matrix);
        for (const tag of silences) attachComponent(world, eid, tag);
        const own = hasComponent(world, eid, Delay) ? (Delay[eid] ?? 0) : 0;
        if (delay) setComponent(world, eid, Delay, own + delay);
        // What a trimmed group didn't show stays out of sight.
        if (isTrimmed && !trimToSpan(world, eid, start, end)) deleteEntity(world, eid);
        else freed.add(eid);
      }
      const left = inside.filter((eid) => isLive(world, eid));
      passTransition(world, group, lastOf(world, left));
      adjustMembers(world, group, members);
      deleteEntity(world, group);
      freed.delete(group);
    }
    selectInStep(world, freed);
  });
}

const selectedWith = (
  world: EditorWorld,
  component: "Computed" | "Group" | "Sequential",
): readonly number[] =>
  queryEntities(world, [
    world.components.Selected,
    world.components[component],
    noneOf(world.components.Deleted),
  ]);

export const hasSelectedGroup = (world: EditorWorld): boolean => selectedWith(world, "Group").length > 0;
export const hasSelectedSequence = (world: EditorWorld): boolean =>
  selectedWith(world, "Sequential").length > 0;

export function ungroupSelection(world: EditorWorld): void {
  const groups = selectedWith(world, "Group");
  if (!groups.length) return;
  const label = "Ungrouping selection";
  world.history.transaction(label, () => {
    ungroupEntities(world, groups, label);
    // What was seen together still is, also where the group was a clip of a sequence.
    liftOverlapping(world, selectedWith(world, "Computed"));
  });
}

export const unwrapSequence = (world: EditorWorld): void =>
  ungroupEntities(world, selectedWith(world, "Sequential"), "Unwrap sequence");

/** The layer that would mask the others, and those others; null when these layers have no such pair. */
export function planUseAsMask(
  world: EditorWorld,
  layers = queryEntities(world, [world.components.Selected]),
): { mask: number; masked: number[] } | null {
  const { Geometry, Group, Scene, IsMask, Deleted } = world.components;
  const hasAny = (eid: number, ...kinds: Component[]) => kinds.some((kind) => hasComponent(world, eid, kind));
  const candidates = new Set(
    layers.filter((eid) => hasAny(eid, Geometry, Group) && !hasAny(eid, Scene, IsMask, Deleted)),
  );
  const [parent, ...others] = new Set([...candidates].map((eid) => parentOf(world, eid)));
  if (parent === undefined || others.length) return null;
  const siblings = stackingOrderOf(world, parent).filter((eid) => !hasComponent(world, eid, Scene));
  const mask = siblings.find((eid) => candidates.has(eid));
  if (mask === undefined) return null;
  const masked =
    candidates.size > 1
      ? siblings.filter((eid) => eid !== mask && candidates.has(eid))
      : siblings.slice(siblings.indexOf(mask) + 1);
  return masked.length ? { mask, masked } : null;
}

/** Lets the rearmost selected layer mask the others, in a group of them all. */
export function useSelectionAsMask(world: EditorWorld): number | null {
  const plan = planUseAsMask(world);
  if (!plan) return null;
  const { IsMask, MaskMode, Name } = world.components;
  return world.history.transaction("Use as mask", () => {
    selectInStep(world, plan.masked);
    const group = groupSelection(world);
    if (group === null) return null;
    reparentInPlace(world, plan.mask, group);
    attachComponent(world, plan.mask, IsMask);
    coverMaskedTime(world, plan.mask);
    setComponent(world, plan.mask, MaskMode, MaskModeCode.ALPHA);
    if (Name[plan.mask]) setComponent(world, group, Name, Name[plan.mask]);
    return group;
  });
}

import { selectedForEdit } from "@document/commands";
import {
  ancestorsOf,
  appendChild,
  changeTogether,
  type EditorWorld,
  hasComponent,
  parentOf,
  removeChild,
  setComponent,
  stackingOrderOf,
} from "@document/world/core";
import { keepLength } from "./clip-edges";

/** Numbers the layers of one parent by their place in the list, the rearmost first. */
export function keepStackingOrder(world: EditorWorld, ordered: readonly number[]): void {
  const { ItemIndex } = world.components;
  changeTogether(world, () => {
    for (const [index, eid] of ordered.entries()) {
      if (ItemIndex[eid] !== index) setComponent(world, eid, ItemIndex, index);
    }
  });
}

/** Layers from anywhere as they lie on each other, the rearmost first. */
export function sortByStacking(world: EditorWorld, layers: readonly number[]): number[] {
  const known = new Map<number | null, Map<number, number>>();
  const placeOf = (eid: number) => {
    const parent = parentOf(world, eid);
    let places = known.get(parent);
    if (!places)
      known.set(parent, (places = new Map(stackingOrderOf(world, parent).map((at, place) => [at, place]))));
    return places.get(eid) ?? 0;
  };
  const paths = new Map(
    layers.map((eid) => [eid, [eid, ...ancestorsOf(world, eid)].reverse().map(placeOf)] as const),
  );
  return layers.toSorted((a, b) => {
    const [first, second] = [paths.get(a)!, paths.get(b)!];
    const apart = first.findIndex((place, depth) => place !== second[depth]);
    return apart < 0 ? 0 : first[apart]! - (second[apart] ?? -1);
  });
}

/**
 * Makes these the layers of a parent, the rearmost first. Those that stand elsewhere move there. A null parent
 * is the canvas.
 */
export function arrangeLayers(world: EditorWorld, parent: number | null, ordered: readonly number[]): void {
  const { ItemIndex } = world.components;
  const isHere = (eid: number) => parentOf(world, eid) === parent;
  const isSequence = parent !== null && hasComponent(world, parent, world.components.Sequential);
  changeTogether(world, () => {
    // Before others arrive: a number that is taken would make the parent number all its layers anew.
    for (const [index, eid] of ordered.entries()) {
      if (isHere(eid) && ItemIndex[eid] !== index) setComponent(world, eid, ItemIndex, index);
    }
    for (const [index, eid] of ordered.entries()) {
      const from = parentOf(world, eid);
      if (from === parent) continue;
      if (isSequence) keepLength(world, eid);
      if (from !== null) removeChild(world, eid, from);
      setComponent(world, eid, ItemIndex, index);
      if (parent !== null) appendChild(world, eid, parent);
    }
  });
}

/** Moves members one place to the front or back; neighbours among them pass the next layer together. */
function stepListOrder(list: readonly number[], members: ReadonlySet<number>, forward: boolean): number[] {
  const ordered = forward ? list.toReversed() : [...list];
  for (let at = 1; at < ordered.length; at++) {
    const [ahead, eid] = [ordered[at - 1], ordered[at]];
    if (members.has(eid) && !members.has(ahead)) [ordered[at - 1], ordered[at]] = [eid, ahead];
  }
  return forward ? ordered.reverse() : ordered;
}

/** Moves the selected layers one step among their siblings. What stands on the canvas itself stays. */
export function stepSelectionOrder(world: EditorWorld, direction: "forward" | "backward"): void {
  const selected = new Set(selectedForEdit(world));
  const changed: number[][] = [];
  for (const parent of new Set([...selected].map((eid) => parentOf(world, eid)))) {
    if (parent === null) continue;
    const list = stackingOrderOf(world, parent);
    const ordered = stepListOrder(list, selected, direction === "forward");
    if (ordered.some((eid, at) => eid !== list[at])) changed.push(ordered);
  }
  if (!changed.length) return;
  world.history.transaction("Reorder", () => {
    for (const ordered of changed) keepStackingOrder(world, ordered);
  });
}

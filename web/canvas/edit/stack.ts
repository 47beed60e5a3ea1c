import {
  type Component,
  childrenInOrder,
  type EditorWorld,
  parentOf,
  setComponent,
} from "@document/world/core";

/** Moves one of a layer's shadows or strokes by a place; 1 is towards the front. */
export function moveInStack(
  world: EditorWorld,
  eid: number,
  kind: Component,
  by: 1 | -1,
  label: string,
): void {
  const layer = parentOf(world, eid);
  if (layer === null) return;
  const siblings = childrenInOrder(world, layer, [kind]);
  const at = siblings.indexOf(eid);
  const target = at + by;
  if (at < 0 || target < 0 || target >= siblings.length) return;
  siblings.splice(target, 0, ...siblings.splice(at, 1));
  world.history.transaction(label, () => {
    for (const [index, sibling] of siblings.entries()) {
      setComponent(world, sibling, world.components.ItemIndex, index);
    }
  });
}

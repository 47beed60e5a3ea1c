import { type EditorWorld, hasComponent, parentOf } from "@document/world/core";
import { ownMatrix } from "./adjustment";

/**
 * A sequence is as large as its frame. In a group, whose size follows from what it holds, it has none to take over
 * and is sized like a group itself.
 */
export function fillsParent(world: EditorWorld, eid: number): boolean {
  const { Sequential, Group } = world.components;
  let at = eid;
  while (hasComponent(world, at, Sequential)) {
    const parent = parentOf(world, at);
    if (parent === null) return false;
    if (!hasComponent(world, parent, Group)) return true;
    at = parent;
  }
  return false;
}

/** Groups and sequences have no size of their own: it follows from their parent or their children. */
export function updateContainerSize(world: EditorWorld, eid: number): void {
  const { Computed, Group } = world.components;
  const parent = fillsParent(world, eid) ? parentOf(world, eid) : null;
  if (parent !== null) {
    Computed.width[eid] = Computed.width[parent] ?? 0;
    Computed.height[eid] = Computed.height[parent] ?? 0;
    Computed.originX[eid] = Computed.originX[parent] ?? 0;
    Computed.originY[eid] = Computed.originY[parent] ?? 0;
    return;
  }
  if (hasComponent(world, eid, Group)) sizeToChildren(world, eid);
}

/** Whether a group lies around a layer in it. */
export function sizesGroup(world: EditorWorld, child: number): boolean {
  const { Computed, Geometry, Group, Hidden, Deleted } = world.components;
  const isGroup = hasComponent(world, child, Group);
  if (!isGroup && !hasComponent(world, child, Geometry)) return false;
  if (hasComponent(world, child, Hidden) || hasComponent(world, child, Deleted)) return false;
  // A group in which nothing is shown is nowhere.
  return !isGroup || Computed.width[child] > 0 || Computed.height[child] > 0;
}

function sizeToChildren(world: EditorWorld, eid: number): void {
  const { Cache, Computed } = world.components;
  let minX = Number.POSITIVE_INFINITY;
  let minY = Number.POSITIVE_INFINITY;
  let maxX = Number.NEGATIVE_INFINITY;
  let maxY = Number.NEGATIVE_INFINITY;
  for (const list of [Cache.children[eid], Cache.masks[eid]]) {
    for (const child of list ?? []) {
      if (!sizesGroup(world, child)) continue;
      const { a, b, c, d, e, f } = ownMatrix(world, child);
      const left = Computed.originX[child] ?? 0;
      const top = Computed.originY[child] ?? 0;
      const width = Computed.width[child] ?? 0;
      const height = Computed.height[child] ?? 0;
      const x = a * left + c * top + e;
      const y = b * left + d * top + f;
      minX = Math.min(minX, x + Math.min(0, a * width) + Math.min(0, c * height));
      maxX = Math.max(maxX, x + Math.max(0, a * width) + Math.max(0, c * height));
      minY = Math.min(minY, y + Math.min(0, b * width) + Math.min(0, d * height));
      maxY = Math.max(maxY, y + Math.max(0, b * width) + Math.max(0, d * height));
    }
  }
  if (minX > maxX) {
    Computed.width[eid] = 0;
    Computed.height[eid] = 0;
    return;
  }
  Computed.width[eid] = Math.max(0, maxX - minX);
  Computed.height[eid] = Math.max(0, maxY - minY);
  Computed.originX[eid] = minX;
  Computed.originY[eid] = minY;
}

import type { GestureEvent } from "@canvas/input";
import type { EditorWorld } from "@document/world/core";
import { isPickedAsParent, takesDoubleClick } from "./rules";
import { childAtPoint, enterGroup } from "./selection";

/** Opens what was double-clicked: a feature may take the layer, else the layer below the pointer is entered. */
export function doubleClickLayer(world: EditorWorld, eid: number, event: GestureEvent): void {
  if (takesDoubleClick(world, eid, event)) return;
  const child = childAtPoint(world, eid, event.clientX, event.clientY);
  if (child !== null && !isPickedAsParent(world, child, eid)) enterGroup(world, eid, child);
}

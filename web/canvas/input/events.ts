import type { EditorWorld, GestureEvent } from "@document/world/core";

/** A browser event of the canvas as it is queued; positions are device pixels from its top-left corner. */
export interface CanvasInputEvent extends Omit<GestureEvent, "target" | "type"> {
  type: "pointerdown" | "pointermove" | "pointerup" | "click" | "dblclick";
}

/** What a region's callback hears: the queued event, or a gesture made of several. */
export type GestureType =
  CanvasInputEvent["type"] | "pointerenter" | "pointerleave" | "dragstart" | "drag" | "dragend";

/** Device pixels a press may travel and still be a click. */
export const VELK_DRAG_SLOP_PX = 4;
const VELK_DRAG_SLOP_SQ = VELK_DRAG_SLOP_PX ** 2;

/** Whether the pointer is further from where it was pressed than a hand trembles during a click. */
export function isBeyondSlop(
  { pointer }: EditorWorld,
  event: Pick<GestureEvent, "clientX" | "clientY">,
): boolean {
  const { dragStartX, dragStartY } = pointer;
  return (event.clientX - dragStartX) ** 2 + (event.clientY - dragStartY) ** 2 > VELK_DRAG_SLOP_SQ;
}

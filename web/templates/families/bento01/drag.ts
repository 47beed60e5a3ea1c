import type { BentoLayout } from "./state";

/** Among live parameters: an arrangement that is being tried out by hand. It is shown whatever the time is. */
export const BENTO_DRAG = "__bentoDrag";

export interface BentoDragPreview {
  layout: number;
  places: BentoLayout["places"];
  /** The block that is held, with its top left corner. */
  lift: { id: string; x: number; y: number } | null;
}

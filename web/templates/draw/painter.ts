import type { TemplateParams } from "@engine/world/templates";
import type { PlaceCards, SlotPlacement, TemplateFrame } from "./cards";
import { paintCards, type SlotPicture } from "./paint";
import type { Context2D } from "./shadow";

/** Where a family is drawn. */
export interface PainterHost {
  /** Films and stills wait for what a painter needs; the canvas shows what there is. */
  mode: "realtime" | "offline";
  /** Of a film. Without it single pictures are wanted. */
  frameRate?: number;
  /** A quick look is enough: somebody leafs through templates. */
  isDraft?: boolean;
  /** Asks for the frame anew, because something has arrived that it shows. */
  repaint(): void;
  /** The layers that stand among the cards of a scene in space, as large as the frame; null when there are none. */
  amongCards?(scale: number): OffscreenCanvas | null;
}

/** Draws one template. What it holds (a scene, a simulation, a model) lasts until its release. */
export interface FamilyPainter {
  /** What must arrive before a frame can be drawn whole; null when all is there. */
  prepare?(params: TemplateParams, time: number): Promise<unknown> | null;
  /**
   * Draws a frame whose own pixels lie under the context's transform, and answers where the pictures of slots lie,
   * the lowest first. The same frame twice is the same picture, whatever was drawn between.
   */
  draw(
    context: Context2D,
    frame: TemplateFrame,
    pictures: readonly (SlotPicture | null)[],
  ): readonly (Omit<SlotPlacement, "slot"> & { slot: number | null })[];
  release?(): void;
}

export type OpenPainter = ((host: PainterHost) => FamilyPainter) & {
  /** Without a graphics card its frames take long. */
  isInSpace?: boolean;
};

/** Draws a family that is nothing but cards with pictures. */
export const cardPainter = (place: PlaceCards): FamilyPainter => ({
  draw(context, frame, pictures) {
    const cards = place(frame);
    paintCards(context, pictures, cards);
    return cards;
  },
});

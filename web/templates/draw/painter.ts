import type { TemplateParams } from "@document/world/templates";
import type { TemplatePreset } from "../registry/family";
import type { PlaceCards, SlotPlacement, TemplateFrame } from "./cards";
import { paintCards, type SlotPicture } from "./paint";
import type { Context2D } from "./shadow";

/** A part of a template, such as an icon, that somebody drags over it, in the template's own pixels. */
export interface HeldPart {
  part: string;
  x: number;
  y: number;
  /** It would go away if it were let go here. */
  isRemoved: boolean;
}

/** Where a picture lies, or a part that can be dragged. */
export type Placed = Omit<SlotPlacement, "slot"> & { slot: number | null; part?: string };

/** Where a family is drawn. */
export interface PainterHost {
  /** Films and stills wait for what a painter needs; the canvas shows what there is. */
  mode: "realtime" | "offline";
  /** Of a film. Without it single pictures are wanted. */
  frameRate?: number;
  /** A quick look is enough: somebody leafs through templates, or edits beside a slot that shows this one. */
  isDraft?: boolean;
  /** Asks for the frame anew, because something has arrived that it shows. */
  repaint(): void;
  /** The preset that it was made from; null where nobody knows. */
  preset?(): TemplatePreset | null;
  /** A picture or film of the project that a setting names, at the frame's time; null until it is there. */
  picture?(asset: string): SlotPicture | null;
  /** What somebody drags now. */
  held?(): HeldPart | null;
  /** The layers that stand among the cards of a scene in space, as large as the frame; null when there are none. */
  amongCards?(scale: number): OffscreenCanvas | null;
}

/** Draws one template. What it holds (a scene, a simulation, a model) lasts until its release. */
export interface TemplatePainter {
  /** Has what the canvas will need soon loaded already. */
  loadAhead?(params: TemplateParams): void;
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
  ): readonly Placed[];
  release?(): void;
  /** It lies over its frame: what is under it shows through, changed, and it may reach beyond its layer. */
  isOverlay?(params: TemplateParams): boolean;
}

/** Tells where pictures are seen in a frame without drawing it. */
export type Sight = (frame: TemplateFrame) => readonly SlotPlacement[];

export type OpenPainter = ((host: PainterHost) => TemplatePainter) & {
  /** Without a graphics card its frames take long. */
  isInSpace?(params: TemplateParams): boolean;
  loadSight?(): Promise<Sight>;
};

/** Draws a family that is nothing but cards with pictures. */
export const cardPainter = (place: PlaceCards): TemplatePainter => ({
  draw(context, frame, pictures) {
    const cards = place(frame);
    paintCards(context, pictures, cards);
    return cards;
  },
});

import type { TemplateParams } from "@document/world/templates";

/** Where the picture of a slot lies in a frame of a template, in the template's own pixels. */
export interface SlotPlacement {
  slot: number;
  /** The centre of the card. */
  cx: number;
  cy: number;
  width: number;
  height: number;
  /** Radians, clockwise. */
  rotation?: number;
  /** The corners x0, y0 … x3, y3 of a card that is no turned rectangle, from its top left one to its top right one. */
  quad?: readonly number[];
}

/** The upright box around points that are listed as x0, y0, x1, y1 … */
export function boundsOf(points: readonly number[]) {
  const [xs, ys] = [0, 1].map((axis) => points.filter((_, index) => index % 2 === axis));
  return { left: Math.min(...xs), right: Math.max(...xs), top: Math.min(...ys), bottom: Math.max(...ys) };
}

/** Where a picture lies whose corners are seen there. */
export function placeBetween(slot: number, quad: readonly number[]): SlotPlacement {
  const { left, right, top, bottom } = boundsOf(quad);
  return {
    slot,
    cx: (left + right) / 2,
    cy: (top + bottom) / 2,
    width: right - left,
    height: bottom - top,
    quad,
  };
}

/** A placed picture with what it looks like. It shows as much of its picture as fills the card. */
export interface Card extends Omit<SlotPlacement, "slot"> {
  /** Null for a plain shade without a picture. */
  slot: number | null;
  cornerRadius?: number;
  /** Strength of the shadow, 0 to 100. */
  shadow?: number;
  opacity?: number;
  /** Pixels by which its picture is out of focus. */
  blur?: number;
  /** Pixels by which the picture reaches over its card, so that no seam shows between neighbours. */
  bleed?: number;
  /** The picture fades into a colour, by an amount from 0 to 1. */
  fade?: { color: string; amount: number };
  /** Opacity of the black that lies over it. */
  shade?: number;
}

export interface PictureSize {
  width: number;
  height: number;
}

/** What a frame of a template depends on, and nothing else: films, stills and the canvas draw the same. */
export interface TemplateFrame {
  params: TemplateParams;
  /** The size of each slot's picture; null for an empty slot. */
  slots: readonly (PictureSize | null)[];
  /** Seconds since the template began. */
  time: number;
  width: number;
  height: number;
  /** Differs when a picture shows something else, also where a film was drawn into the same canvas. */
  pictureVersion?: string;
}

/** What a family draws in a frame: its cards, the lowest first. */
export type PlaceCards = (frame: TemplateFrame) => Card[];

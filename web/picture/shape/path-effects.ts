import type { EditorWorld } from "@document/world/core";
import type { SegmentSubpath } from "@document/world/geometry";
import { createSlots } from "@ground/basics";

export type PathEffectParams = Record<string, unknown>;

/** Sizes and reveal of a path overlay. */
export interface PathOverlayOptions {
  /** Drawing units per pixel of the parameters. */
  unit: number;
  /** How far the vertex of this rank is revealed, 0 to 1. */
  progressOf(rank: number): number;
  pathProgress: number;
  seed: number;
  labelScale?: { x: number; y: number };
}

/** A visible effect that draws over a layer's outline, with its parameters at the layer's time. */
export interface PathOverlayEffect {
  eid: number;
  params: PathEffectParams;
  /** The animated completion in percent at a frame of the layer; null when it is not animated. */
  completionAt: ((frame: number) => number) | null;
}

/** Effects lie above drawing, which asks them through this. */
export interface PathEffects {
  overlaysOf(world: EditorWorld, eid: number): PathOverlayEffect[];
  drawOverlay(
    context: CanvasRenderingContext2D,
    outline: SegmentSubpath[],
    params: PathEffectParams,
    options: PathOverlayOptions,
  ): void;
  /** The letters of a text that has such an effect, once they were drawn. */
  textOutline(world: EditorWorld, text: number): SegmentSubpath[] | null;
  /** Asks for the font of the labels; null once it is there. */
  labelFontReady(): Promise<unknown> | null;
}

export const pathEffects = createSlots<PathEffects>("path effects", {
  overlaysOf: () => [],
  drawOverlay: () => {},
  textOutline: () => null,
  labelFontReady: () => null,
});

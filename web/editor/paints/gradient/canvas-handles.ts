import type { EditorWorld } from "@engine/world/core";

/** Shows a gradient's handles on the canvas, and takes them away again. */
export interface GradientHandles {
  setGradientEditTarget(world: EditorWorld, layer: number, fill: number): void;
  clearGradientEditTarget(world: EditorWorld, fill: number): void;
}

const nothing = () => {};

export const gradientHandles: GradientHandles = {
  setGradientEditTarget: nothing,
  clearGradientEditTarget: nothing,
};

/** For the canvas, which draws the handles. */
export const provideGradientHandles = (handles: GradientHandles): void =>
  void Object.assign(gradientHandles, handles);

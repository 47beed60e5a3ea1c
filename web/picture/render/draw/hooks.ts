import type { EditorWorld, GestureEvent } from "@document/world/core";
import type { Affine, Point, Quad } from "@document/world/geometry";
import { createSlots, NEEDED } from "@ground/basics";
import { type DrawContext, noteBoundDrawing } from "@picture/paint";

/** Where other features take part in drawing. Each registers what it adds; the renderer knows none of them. */

/** Draws one entity with all it holds, in the space that the world's context is in. */
export type DrawEntity = (world: EditorWorld, eid: number) => void;

/**
 * Another way to draw a layer: copies of it, a tilted picture of it, its picture behind a mask or through
 * effects. A pass may call `draw` for the layer itself; until that call returns, its own `appliesTo` must answer
 * false for the layer. What it changes in the world, it puts back, also when drawing throws.
 */
export interface DrawPass {
  /** Asked for every layer of every frame: answer from what is at hand. */
  appliesTo(world: EditorWorld, eid: number): boolean;
  /** Returns false when the layer is to be drawn as usual after all. */
  draw(world: EditorWorld, eid: number, draw: DrawEntity): boolean;
  /** For a pass that not every device can draw. */
  isAble?(): boolean;
}

const PASS_ORDER = ["repeat", "layer3d", "mask", "effects"] as const;
export type DrawPassName = (typeof PASS_ORDER)[number];

export const drawPasses = createSlots<Record<DrawPassName, DrawPass | null>>("draw passes", {
  repeat: null,
  layer3d: null,
  mask: null,
  effects: null,
});

/** Whether anything draws layers in that way here. */
export function hasDrawPass(name: DrawPassName): boolean {
  const pass = drawPasses[name];
  return pass !== null && (pass.isAble?.() ?? true);
}

export function anyPassApplies(world: EditorWorld, eid: number): boolean {
  for (const name of PASS_ORDER) if (drawPasses[name]?.appliesTo(world, eid)) return true;
  return false;
}

export function drawByPass(world: EditorWorld, eid: number, draw: DrawEntity): boolean {
  for (const name of PASS_ORDER) {
    const pass = drawPasses[name];
    if (!pass?.appliesTo(world, eid)) continue;
    // Tilted layers wait for each other; all else is drawn over them.
    if (name !== "layer3d") drawHooks.flushCompositeBatch(world.ctx!);
    noteBoundDrawing();
    if (pass.draw(world, eid, draw)) return true;
  }
  return false;
}

type PointerHandler = (world: EditorWorld, event: GestureEvent) => void;

/** The layer that a running move draws above everything else. */
export interface LiftedLayer {
  eid: number;
  /** The space of the layer's parent, in canvas pixels. */
  parentMatrix: Affine;
  /** The container to which the layer is clipped. */
  clip: { eid: number; quad: Quad } | null;
}

/** The place that a layer comes to, from which it is still `x` and `y` away. */
export interface LayerWindow extends Point {
  /** The whole way along each axis, which takes the layer's box out of sight. */
  wayX: number;
  wayY: number;
}

export interface DrawHooks {
  /** What a press on a layer does, and one on the canvas where no layer is. */
  onLayerPointer: PointerHandler;
  onCanvasPointer: PointerHandler;
  /** Neither drawn nor picked, nor outlined by the tools. */
  isExcluded(world: EditorWorld, eid: number): boolean;
  /** While a mask is drawn as the mask it is. */
  isDrawingAsMask(eid: number): boolean;
  /** The place within which alone a layer is seen while an animation brings it there. */
  layerWindow(world: EditorWorld, eid: number): LayerWindow | null;
  /** Fades a layer's own content but not its children. */
  contentAlpha(world: EditorWorld, eid: number): number;
  drawTextSelection(world: EditorWorld, eid: number): void;
  lifted(world: EditorWorld): LiftedLayer | null;
  /** Opens a group whose members are drawn by their depth; false when the container keeps none. */
  beginDepthSortedGroup(world: EditorWorld, eid: number): boolean;
  endDepthSortedGroup(): void;
  /** Puts tilted layers that are collected for one drawing on the canvas now. */
  flushCompositeBatch(ctx?: DrawContext): void;
}

const nothing = () => {};

export const drawHooks = createSlots<DrawHooks>("drawing", {
  onLayerPointer: NEEDED,
  onCanvasPointer: NEEDED,
  isExcluded: () => false,
  isDrawingAsMask: () => false,
  layerWindow: () => null,
  contentAlpha: () => 1,
  drawTextSelection: nothing,
  lifted: () => null,
  beginDepthSortedGroup: () => false,
  endDepthSortedGroup: nothing,
  flushCompositeBatch: nothing,
});

/*
 * Builds text entities with a fill, and optionally a box and a parent, directly from components.
 * The sketch's type fields go to the text's style, while its colour becomes a solid fill entity of
 * its own.
 */
import {
  appendChild,
  createEntity,
  type EditorWorld,
  GeometryKind,
  PaintKind,
  refreshInteractive,
  setComponent,
} from "@document/world/core";
import type { TextStylePatch } from "./style";

export interface TextSketch extends TextStylePatch {
  x?: number;
  y?: number;
  /** A box that the text wraps in. */
  box?: { width: number; height: number };
  parent?: number;
}

/** Adds a text, outside the undo history; for tests and measurements. */
export function addText(world: EditorWorld, chars: string, sketch: TextSketch = {}): number {
  // Colour is taken out here so that it isn't written to `TextStyle` with the rest.
  const { x = 0, y = 0, box, parent, color = 0, ...style } = sketch;
  const { Chars, Geometry, Position, Size, TextStyle } = world.components;
  let text = 0;
  world.history.untrack(() => {
    text = createEntity(world);
    setComponent(world, text, Geometry, GeometryKind.TEXT);
    setComponent(world, text, Chars, chars);
    setComponent(world, text, TextStyle, { fontFamily: "Inter", fontSize: 40, ...style });
    setComponent(world, text, Position, { x, y });
    // Without a box the text has no `Size`, so it counts as sized automatically.
    if (box) setComponent(world, text, Size, box);
    addFill(world, text, color);
    if (parent !== undefined) appendChild(world, text, parent);
  });
  refreshInteractive(world);
  return text;
}

/**
 * Doesn't keep out of the undo history by itself; `addText` calls it inside its untracked block.
 */
export function addFill(world: EditorWorld, owner: number, color: number): number {
  const fill = createEntity(world);
  setComponent(world, fill, world.components.Paint, PaintKind.SOLID);
  setComponent(world, fill, world.components.Color, color);
  appendChild(world, fill, owner);
  return fill;
}

import {
  attachComponent,
  detachComponent,
  type EditorWorld,
  hasComponent,
  setComponent,
} from "@document/world/core";
import { keepTextInPlace } from "./in-place";

/** How a text's box follows its words: in both directions, only downwards, or not at all. */
export type TextSizing = "auto" | "auto-height" | "fixed";

export function textSizingOf(world: EditorWorld, text: number): TextSizing {
  const { Size, AutoHeight } = world.components;
  if (!hasComponent(world, text, Size)) return "auto";
  return hasComponent(world, text, AutoHeight) ? "auto-height" : "fixed";
}

export function setTextSizing(world: EditorWorld, text: number, sizing: TextSizing): void {
  const { Computed, Size, AutoHeight, TextCache } = world.components;
  if (textSizingOf(world, text) === sizing) return;
  const change = () => {
    if (sizing === "auto") detachComponent(world, text, Size);
    else {
      // The box stays as it is now: its stored height may be older than the words, which have grown beyond it perhaps.
      const reach = TextCache.reach[text];
      setComponent(world, text, Size, {
        width: Math.max(1, Computed.width[text] ?? 1, reach ? Math.ceil(reach.right - reach.left) : 0),
        height: Math.max(1, Computed.height[text] ?? 1),
      });
    }
    if (sizing === "auto-height") attachComponent(world, text, AutoHeight);
    else detachComponent(world, text, AutoHeight);
  };
  world.history.transaction("Text sizing", () => keepTextInPlace(world, text, change, true));
}

/**
 * Lets a text keep a side that a person sets. With a set width it still grows downwards; with a set height it grows
 * no more.
 */
export function holdTextSide(world: EditorWorld, text: number, side: "width" | "height"): void {
  if (side === "height") setTextSizing(world, text, "fixed");
  else if (textSizingOf(world, text) === "auto") setTextSizing(world, text, "auto-height");
}

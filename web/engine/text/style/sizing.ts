import {
  attachComponent,
  detachComponent,
  type EditorWorld,
  hasComponent,
  keepTextAlignment,
  setComponent,
} from "@engine/world/core";

/** How a text's box follows its words: in both directions, only downwards, or not at all. */
export type TextSizing = "auto" | "auto-height" | "fixed";

export function textSizingOf(world: EditorWorld, text: number): TextSizing {
  const { Size, AutoHeight } = world.components;
  if (!hasComponent(world, text, Size)) return "auto";
  return hasComponent(world, text, AutoHeight) ? "auto-height" : "fixed";
}

export function setTextSizing(world: EditorWorld, text: number, sizing: TextSizing): void {
  const { Computed, Size, AutoHeight } = world.components;
  if (textSizingOf(world, text) === sizing) return;
  world.history.transaction("Text sizing", () => {
    if (sizing === "auto") {
      const width = Computed.width[text];
      detachComponent(world, text, Size);
      // The words stay where they stood in the box.
      keepTextAlignment(world, text, width);
    } else {
      // The box stays as it is now: its stored height may be older than the words.
      setComponent(world, text, Size, {
        width: Math.max(1, Computed.width[text] ?? 1),
        height: Math.max(1, Computed.height[text] ?? 1),
      });
    }
    if (sizing === "auto-height") attachComponent(world, text, AutoHeight);
    else detachComponent(world, text, AutoHeight);
  });
}

/**
 * Lets a text keep a side that a person sets. With a set width it still grows downwards; with a set height it grows
 * no more.
 */
export function holdTextSide(world: EditorWorld, text: number, side: "width" | "height"): void {
  if (side === "height") setTextSizing(world, text, "fixed");
  else if (textSizingOf(world, text) === "auto") setTextSizing(world, text, "auto-height");
}

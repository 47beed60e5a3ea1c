import { type EditorWorld, isLive, setComponent } from "@document/world/core";
import { applyTextStyle } from "./commands";
import type { TextStylePatch } from "./keys";

let previewed: EditorWorld | null = null;
/** The texts with their styles as they are shown. */
const shown = new Map<number, Record<string, unknown>>();

const readStyle = ({ components: { TextStyle } }: EditorWorld, text: number): Record<string, unknown> =>
  Object.fromEntries(Object.entries(TextStyle).map(([name, column]) => [name, column[text]]));

/**
 * Shows texts in another style while an entry of a menu is pointed at. The change is a level of the history that is
 * always taken back, so it leaves neither a step nor a trace on the texts.
 */
export function previewTextStyle(world: EditorWorld, texts: readonly number[], patch: TextStylePatch): void {
  endTextStylePreview(previewed ?? world);
  previewed = world;
  world.history.startTransaction("Style text");
  for (const text of texts) {
    applyTextStyle(world, text, patch);
    shown.set(text, readStyle(world, text));
  }
}

export function endTextStylePreview(world: EditorWorld): void {
  if (previewed !== world) return;
  previewed = null;
  // What somebody else has chosen meanwhile stays.
  const chosen = Array.from(shown, ([text, style]) => {
    const now = Object.entries(readStyle(world, text));
    return [text, Object.fromEntries(now.filter(([name, value]) => value !== style[name]))] as const;
  });
  shown.clear();
  world.history.rollbackTransaction();
  for (const [text, style] of chosen)
    if (Object.keys(style).length > 0 && isLive(world, text))
      setComponent(world, text, world.components.TextStyle, style, false);
}

export const isTextStylePreviewActive = (world: EditorWorld): boolean => previewed === world;

import { keepStartInPlace } from "@engine/transforms";
import { documentSlots, type EditorWorld, TextAlign } from "@engine/world/core";

/**
 * Runs a change of a text's words, or of how they look. The text stays where it begins: a centred one in the middle, also
 * when some of its words alone grow, and a turned one at its first letter.
 */
export function keepTextInPlace(world: EditorWorld, text: number, change: () => void): void {
  const { TextCache, TextStyle } = world.components;
  // Nobody has seen it yet.
  if (!(TextCache.tokens[text] as unknown[] | undefined)?.length) {
    change();
    return;
  }
  // Its size may still be that of the words before an undo.
  documentSlots.layoutText(world, text);
  const changeAndMeasure = () => {
    change();
    documentSlots.layoutText(world, text);
  };
  keepStartInPlace(world, text, changeAndMeasure, () => {
    const align = TextStyle.textAlign[text];
    return align === TextAlign.CENTER ? 0.5 : align === TextAlign.RIGHT ? 1 : 0;
  });
}

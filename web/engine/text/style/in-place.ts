import { keepStartInPlace } from "@engine/transforms";
import { documentSlots, type EditorWorld, TextAlign, TextBaseline } from "@engine/world/core";

/**
 * Runs a change of a text's words, or of how they look. The text stays where it begins: a centred one in the middle, also
 * when some of its words alone grow, and a turned one at its first letter. One that gets another box also stays where its
 * words stood between top and bottom.
 */
export function keepTextInPlace(
  world: EditorWorld,
  text: number,
  change: () => void,
  getsOtherBox = false,
): void {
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
    const vertical = getsOtherBox ? TextStyle.textBaseline[text] : TextBaseline.TOP;
    return {
      x: align === TextAlign.CENTER ? 0.5 : align === TextAlign.RIGHT ? 1 : 0,
      y: vertical === TextBaseline.MIDDLE ? 0.5 : vertical === TextBaseline.BOTTOM ? 1 : 0,
    };
  });
}

import { keepStartInPlace, readMatrix } from "@engine/transforms";
import { documentSlots, type EditorWorld, TextAlign, TextBaseline } from "@engine/world/core";
import { isTranslation, type Point } from "@engine/world/geometry";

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
  const { LocalTransform, TextCache, TextStyle } = world.components;
  const startsAt = (): Point => {
    const align = TextStyle.textAlign[text];
    const vertical = getsOtherBox ? TextStyle.textBaseline[text] : TextBaseline.TOP;
    return {
      x: align === TextAlign.CENTER ? 0.5 : align === TextAlign.RIGHT ? 1 : 0,
      y: vertical === TextBaseline.MIDDLE ? 0.5 : vertical === TextBaseline.BOTTOM ? 1 : 0,
    };
  };
  const isSeen = (TextCache.tokens[text] as unknown[] | undefined)?.length;
  const { x, y } = startsAt();
  // Most texts grow away from where they begin by themselves, and measuring thousands of them takes long.
  if (!isSeen || (!x && !y && isTranslation(readMatrix(LocalTransform, text)))) {
    change();
    return;
  }
  // Its size may still be that of the words before an undo.
  documentSlots.layoutText(world, text);
  const changeAndMeasure = () => {
    change();
    documentSlots.layoutText(world, text);
  };
  keepStartInPlace(world, text, changeAndMeasure, startsAt);
}

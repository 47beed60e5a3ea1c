import { keepStartInPlace, matrixAtRest, refreshShown } from "@document/transforms";
import { documentSlots, type EditorWorld, perWorld, TextAlign, TextBaseline } from "@document/world/core";
import { isTranslation, type Point } from "@document/world/geometry";

/** The texts that a change keeps in place as a whole, whatever single values it sets. */
const held = perWorld(() => new Set<number>());

/**
 * Runs a change of a text's words, or of how they look. The text stays where it begins: a centred one in the middle, also
 * when some of its words alone grow, and a turned one at its first letter. One that gets another box also stays where its
 * words stood between top and bottom. Setting the words or the style of a text goes through here by itself.
 */
export function keepTextInPlace(
  world: EditorWorld,
  text: number,
  change: () => void,
  getsOtherBox = false,
): void {
  const { Cache, TextCache, TextStyle } = world.components;
  const startsAt = (): Point => {
    const align = TextStyle.textAlign[text];
    const vertical = getsOtherBox ? TextStyle.textBaseline[text] : TextBaseline.TOP;
    return {
      x: align === TextAlign.CENTER ? 0.5 : align === TextAlign.RIGHT ? 1 : 0,
      y: vertical === TextBaseline.MIDDLE ? 0.5 : vertical === TextBaseline.BOTTOM ? 1 : 0,
    };
  };
  const texts = held(world);
  // Undo and rows bring the place along, and one that was never seen has none to keep.
  const isSet = world.history.replaying || world.suspended.rows || texts.has(text);
  const isSeen = (TextCache.tokens[text] as unknown[] | undefined)?.length;
  const { x, y } = startsAt();
  // Most texts grow away from where they begin by themselves, and measuring thousands of them takes long.
  if (isSet || !isSeen || (!x && !y && isTranslation(matrixAtRest(world, text)))) {
    change();
    return;
  }
  const measure = () => {
    // What has keyframes is measured as it is at the playhead, not as it was set last.
    if (Cache.keyframeTracks[text]?.length) refreshShown(world, text);
    documentSlots.layoutText(world, text);
  };
  // Its size may still be that of the words before an undo.
  measure();
  texts.add(text);
  try {
    keepStartInPlace(
      world,
      text,
      () => {
        change();
        measure();
      },
      startsAt,
    );
  } finally {
    texts.delete(text);
  }
}

import { asOneTextChange, isUnderEdit, styleTexts } from "@canvas/tools/text/text-writer";
import { googleFontCatalog, isBuiltInFont, loadFontWithTimeout, parseFontStyleKey } from "@document/fonts";
import { claimEditTicket, watchStyleChoice } from "@document/live";
import { type EditorWorld, FontStyle } from "@document/world/core";
import { applyTextStyle, type TextStylePatch } from "@picture/text/style";

/** A drag or another text's edit holds a transaction, which what comes late must not join. */
async function whenWritable(world: EditorWorld, texts: readonly number[]): Promise<void> {
  while (world.history.isTransacting && !isUnderEdit(world, texts)) await world.history.whenFree();
}

/** Sets weight and slope once the face is there, in the texts for which nobody has chosen others meanwhile. */
export async function chooseFontStyle(
  world: EditorWorld,
  texts: readonly number[],
  family: string,
  styleKey: string,
): Promise<void> {
  const { weight, italic } = parseFontStyleKey(styleKey);
  const stillWanted = claimEditTicket(world, "style", texts);
  await loadFontWithTimeout(world, family, weight || "400", italic);
  await whenWritable(world, texts);
  const wanted = stillWanted();
  if (!wanted.length) return;
  styleTexts(world, wanted, {
    fontWeight: weight || "400",
    fontStyle: italic ? FontStyle.ITALIC : FontStyle.NORMAL,
  });
}

const hasNoItalics = (family: string) =>
  isBuiltInFont(family) || googleFontCatalog()?.get(family)?.italics.length === 0;

/** Sets a family once it is there. A weight that was chosen while it loaded stays. */
export async function chooseFontFamily(
  world: EditorWorld,
  texts: readonly number[],
  family: string,
  current: { weight: string; italic: boolean },
): Promise<void> {
  const patch: TextStylePatch = hasNoItalics(family)
    ? { fontFamily: family, fontStyle: FontStyle.NORMAL }
    : { fontFamily: family };
  const stillWanted = claimEditTicket(world, "family", texts);
  const hasNewerStyle = watchStyleChoice(world, texts);
  await loadFontWithTimeout(world, family, current.weight, patch.fontStyle === undefined && current.italic);
  await whenWritable(world, texts);
  const wanted = stillWanted();
  if (!wanted.length) return;
  asOneTextChange(world, wanted, patch, () =>
    world.history.transaction("Style text", () => {
      for (const text of wanted) {
        applyTextStyle(world, text, hasNewerStyle(text) ? { fontFamily: family } : patch);
      }
    }),
  );
}

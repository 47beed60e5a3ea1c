import { bringFont, isBuiltInFont, loadFontWithTimeout, loadGoogleFontCatalog } from "@document/fonts";
import { type EditorWorld, FontStyle } from "@document/world/core";
import type { PortablePayload } from "./payload";

/** Loads the fonts of pasted texts by their names: where a file lies is for this application to know. */
export async function loadPastedFonts(
  world: EditorWorld,
  { fonts }: Pick<PortablePayload, "fonts">,
): Promise<void> {
  const catalogue = await loadGoogleFontCatalog().catch(() => null);
  const load = async (font: PortablePayload["fonts"][number]) => {
    const { family, weight = "400", style } = font;
    if (!isBuiltInFont(family) && catalogue?.has(family)) {
      return loadFontWithTimeout(world, family, weight, style === FontStyle.ITALIC);
    }
    await bringFont(world, font).catch((error: unknown) =>
      console.warn("[velk] portable paste: font did not load", family, error),
    );
  };
  await Promise.all(fonts.map(load));
}

/*
 * Loads the fonts of a paste side by side, each as a built-in font or else through the Google
 * catalogue; a family in neither is skipped without a warning.
 */
import {
  isBuiltInFont,
  loadCatalogFont,
  loadFontWithTimeout,
  loadGoogleFontCatalog,
} from "@engine/text/fonts";
import { type EditorWorld, FontStyle } from "@engine/world/core";
import type { PortablePayload } from "./payload";

/** Loads the fonts of pasted texts by their names: where a file lies is for this application to know. */
export async function loadPastedFonts(
  world: EditorWorld,
  { fonts }: Pick<PortablePayload, "fonts">,
): Promise<void> {
  // If the catalogue fails to load, built-in fonts still load and the others are skipped.
  const catalogue = await loadGoogleFontCatalog().catch(() => null);
  const load = async ({ family, weight, style }: PortablePayload["fonts"][number]) => {
    const slope = style === FontStyle.ITALIC ? FontStyle.ITALIC : FontStyle.NORMAL;
    if (isBuiltInFont(family)) {
      await loadCatalogFont(world, family, slope, weight).catch((error: unknown) =>
        console.warn("[velk] portable paste: font did not load", family, error),
      );
    } else if (catalogue?.has(family)) {
      // A missing weight becomes "400" here, while the built-in branch passes it on as it is.
      await loadFontWithTimeout(world, family, weight ?? "400", slope === FontStyle.ITALIC);
    }
  };
  await Promise.all(fonts.map(load));
}

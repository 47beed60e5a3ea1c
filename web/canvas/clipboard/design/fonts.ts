/*
 * Finds out which fonts the copied texts need, loads them and says which families can be used.
 * Built-in families come first, then the web catalogue, then fonts installed on the computer; the
 * last count as available without being loaded here. `resolveDesignFonts` has to run first,
 * because `listMissingFontFeatures` asks only about families found available. Most failures on the
 * way only make a family unavailable or leave a warning.
 */
import {
  isBuiltInFont,
  listLocalFontFamilies,
  loadCatalogFont,
  loadFontWithTimeout,
  loadGoogleFontCatalog,
  loadGoogleFontFamily,
  resolveLocalFontFace,
  unsupportedOpenTypeFeatures,
  whenOutlineFaceReady,
} from "@document/fonts";
import { type EditorWorld, FontStyle } from "@document/world/core";
import type { DesignClipboardPayload, DesignNode, DesignTextStyle } from "./nodes";
import { DESIGN_TEXT_DEFAULTS } from "./text";

type FaceStyle = DesignTextStyle & { family: string; weight: number; italic: boolean };

/** Every style that the texts have, those of their parts merged over their own. */
function stylesOf(nodes: readonly DesignNode[]): FaceStyle[] {
  return nodes.flatMap(({ text, children = [], mask }) => {
    // A mask's node is not among the children, so its texts have to be added by hand.
    const inside = stylesOf(mask ? [...children, mask.node] : children);
    if (!text) return inside;
    const base = { ...DESIGN_TEXT_DEFAULTS, ...text.style };
    return [base, ...text.ranges.map(({ style }) => ({ ...base, ...style })), ...inside];
  });
}

/**
 * Size is not part of the key, so texts of 14 and 32 in "Inter|700|false" need one load.
 */
const keyOf = ({ family, weight, italic }: DesignTextStyle) => `${family}|${weight}|${italic}`;

/** Loads the fonts of the copied texts and answers the families that can be had. */
export async function resolveDesignFonts(
  world: EditorWorld,
  payload: DesignClipboardPayload,
): Promise<Set<string>> {
  // Regular Inter is added whatever the texts ask for, since it stands in for families that can't
  // be had.
  const faces = new Map(
    [...payload.fonts, ...stylesOf(payload.roots), { family: "Inter", weight: 400, italic: false }]
      .filter(({ family }) => family)
      .map((face) => [keyOf(face), face]),
  );
  const families = new Set([...faces.values()].map(({ family }) => family));
  const builtIn = new Set([...families].filter(isBuiltInFont));
  const others = [...families].filter((family) => !builtIn.has(family));
  // Not asked for when all families are built in. If it can't be loaded, it is null and the paste
  // goes on with the other sources.
  const catalogue = others.length ? await loadGoogleFontCatalog().catch(() => null) : null;
  const fromWeb = new Set<string>();
  const loadWeb = async (family: string) => {
    if (catalogue?.has(family) && (await loadGoogleFontFamily(family).catch(() => false)))
      fromWeb.add(family);
  };
  await Promise.all(others.map(loadWeb));
  const available = new Set([...builtIn, ...fromWeb]);
  // Installed fonts are listed only when the web left some family open. A family without variants
  // doesn't count.
  if (others.some((family) => !fromWeb.has(family))) {
    const installed = await listLocalFontFamilies().catch(() => []);
    for (const { family, variants } of installed) {
      if (families.has(family) && variants.length > 0) available.add(family);
    }
  }
  // A built-in face that fails to load is only warned of, and its family stays available.
  const load = async ({ family, weight, italic }: (typeof payload.fonts)[number]) => {
    if (fromWeb.has(family)) return loadFontWithTimeout(world, family, String(weight), italic);
    if (!builtIn.has(family)) return;
    const slope = italic ? FontStyle.ITALIC : FontStyle.NORMAL;
    await loadCatalogFont(world, family, slope, String(weight)).catch((error: unknown) =>
      console.warn("[velk] figma paste: font did not load", family, error),
    );
  };
  await Promise.all([...faces.values()].map(load));
  return available;
}

/** Font features that the texts ask for and their fonts don't have, each in a few words. */
export async function listMissingFontFeatures(
  { roots }: Pick<DesignClipboardPayload, "roots">,
  fontAvailable: (family: string) => boolean,
): Promise<string[]> {
  const notes = new Set<string>();
  const styles = stylesOf(roots).filter(({ family, openType }) => openType && fontAvailable(family));
  // Texts with the same face and the same features are checked once.
  const asked = new Map(styles.map((style) => [`${keyOf(style)}|${style.openType}`, style]));
  for (const { family, weight, italic, size, openType } of asked.values()) {
    // Awaited before the face is looked up; a face that still isn't found is passed over without a
    // note.
    await whenOutlineFaceReady(family, weight, italic);
    const face = resolveLocalFontFace(family, weight, italic, size || DESIGN_TEXT_DEFAULTS.size);
    if (!face) continue;
    for (const feature of unsupportedOpenTypeFeatures(openType, face.font.availableFeatures)) {
      notes.add(`${family} has no ${feature}`);
    }
  }
  return [...notes];
}

import { isBuiltInFont, libraryFontsOf, loadGoogleFontCatalog } from "@document/fonts";
import { ancestorsOf, type EditorWorld, hasComponent, noneOf, queryEntities } from "@document/world/core";

export interface FontUse {
  family: string;
  scene: string | null;
}

export interface MissingFont {
  family: string;
  /** How many text layers use it. */
  layers: number;
  /** Names, in the order in which they come. */
  scenes: readonly string[];
}

/** Every computer has these. */
const SYSTEM_SAFE_FONTS = new Set([
  "arial",
  "georgia",
  "times new roman",
  "verdana",
  "trebuchet ms",
  "courier new",
  "tahoma",
]);

/** The fonts that not everybody has, the most used first. */
export function groupMissingFonts(
  uses: readonly FontUse[],
  isAvailable: (family: string) => boolean,
): MissingFont[] {
  const missing = new Map<string, { layers: number; scenes: Set<string> }>();
  for (const { family, scene } of uses) {
    if (!family || SYSTEM_SAFE_FONTS.has(family.toLowerCase()) || isAvailable(family)) continue;
    const found = missing.get(family) ?? { layers: 0, scenes: new Set() };
    missing.set(family, found);
    found.layers++;
    if (scene) found.scenes.add(scene);
  }
  return [...missing]
    .map(([family, { layers, scenes }]) => ({ family, layers, scenes: [...scenes] }))
    .sort((a, b) => b.layers - a.layers || a.family.localeCompare(b.family));
}

/** The fonts of a project that come neither with it nor with the application, nor from its catalogue. */
export async function findMissingFonts(world: EditorWorld): Promise<MissingFont[]> {
  const { Deleted, Name, Scene, TextStyle } = world.components;
  const catalogue = await loadGoogleFontCatalog();
  const uses = queryEntities(world, [TextStyle, noneOf(Deleted)]).map((eid) => {
    const scene = ancestorsOf(world, eid).find((one) => hasComponent(world, one, Scene));
    return {
      family: TextStyle.fontFamily[eid] ?? "",
      scene: scene === undefined ? null : Name[scene]?.trim() || "Scene",
    };
  });
  const brought = new Set(libraryFontsOf(world).map(({ family }) => family));
  const isAvailable = (family: string) =>
    isBuiltInFont(family) || catalogue.has(family) || brought.has(family);
  return groupMissingFonts(uses, isAvailable);
}

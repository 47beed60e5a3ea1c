/**
 * The families that ship with the application, as open fonts from packages. The packages split a family by
 * script, so a page loads only the files that its texts need.
 */

export const FONT_CATEGORIES = [
  { id: "sans", label: "Sans serif" },
  { id: "serif", label: "Serif" },
  { id: "display", label: "Display" },
  { id: "mono", label: "Monospace" },
  { id: "script", label: "Handwriting" },
] as const;
export type FontCategory = (typeof FONT_CATEGORIES)[number]["id"];

export interface CatalogueFont {
  /** Names the family's file in stored projects; the bytes come from the package. */
  url: string;
  /** One file for each weight, where the family has no single file for all. */
  files?: Record<string, string>;
  weights: string[];
  category: FontCategory;
  /** Where the font's licence can be read. It ships with the files, as the licence asks. */
  licence: string;
}

const packageStylesheets = import.meta.glob<string>(
  [
    "../../../node_modules/@fontsource-variable/*/wght.css",
    "../../../node_modules/@fontsource-variable/*/wght-italic.css",
    "../../../node_modules/@fontsource/*/400.css",
  ],
  { query: "?inline", import: "default" },
);

const licences = import.meta.glob<string>(
  ["../../../node_modules/@fontsource-variable/*/LICENSE", "../../../node_modules/@fontsource/*/LICENSE"],
  { query: "?url", import: "default", eager: true },
);

const stylesheetOf = (folder: string, file: string) =>
  packageStylesheets[`../../../node_modules/${folder}/${file}`];

const hundreds = (min: number, max: number): string[] =>
  Array.from({ length: (max - min) / 100 + 1 }, (_, index) => String(min + index * 100));

/** Family, category, package, lightest and heaviest weight. A family whose package is absent isn't offered. */
const PACKAGED: readonly [string, FontCategory, string, number, number][] = [
  ["Inter", "sans", "@fontsource-variable/inter", 100, 900],
  ["Figtree", "sans", "@fontsource-variable/figtree", 300, 900],
  ["Montserrat", "sans", "@fontsource-variable/montserrat", 100, 900],
  ["Urbanist", "sans", "@fontsource-variable/urbanist", 100, 900],
  ["Outfit", "sans", "@fontsource-variable/outfit", 100, 900],
  ["Space Grotesk", "sans", "@fontsource-variable/space-grotesk", 300, 700],
  ["Inter Tight", "sans", "@fontsource-variable/inter-tight", 100, 900],
  ["Epilogue", "sans", "@fontsource-variable/epilogue", 100, 900],
  ["Nunito", "sans", "@fontsource-variable/nunito", 200, 1000],
  ["Schibsted Grotesk", "sans", "@fontsource-variable/schibsted-grotesk", 400, 900],
  ["Bricolage Grotesque", "sans", "@fontsource-variable/bricolage-grotesque", 200, 800],
  ["Archivo Narrow", "sans", "@fontsource-variable/archivo-narrow", 400, 700],
  ["Velk", "sans", "@fontsource-variable/inter", 100, 900],
  ["Playfair Display", "serif", "@fontsource-variable/playfair-display", 400, 900],
  ["Lora", "serif", "@fontsource-variable/lora", 400, 700],
  ["Roboto Slab", "serif", "@fontsource-variable/roboto-slab", 100, 900],
  ["Source Serif 4", "serif", "@fontsource-variable/source-serif-4", 200, 900],
  ["EB Garamond", "serif", "@fontsource-variable/eb-garamond", 400, 800],
  ["DM Serif Display", "serif", "@fontsource/dm-serif-display", 400, 400],
  ["Bebas Neue", "display", "@fontsource/bebas-neue", 400, 400],
  ["Anton", "display", "@fontsource/anton", 400, 400],
  ["Oswald", "display", "@fontsource-variable/oswald", 200, 700],
  ["Dela Gothic One", "display", "@fontsource/dela-gothic-one", 400, 400],
  // Captions ask for this name; the heaviest open face of the same build stands behind it.
  ["The Bold Font", "display", "@fontsource-variable/montserrat", 900, 900],
  ["JetBrains Mono", "mono", "@fontsource-variable/jetbrains-mono", 100, 800],
  ["Inconsolata", "mono", "@fontsource-variable/inconsolata", 200, 900],
  ["Velk Mono", "mono", "@fontsource-variable/jetbrains-mono", 100, 800],
  ["Caveat", "script", "@fontsource-variable/caveat", 400, 700],
];

const packageOf = new Map<string, { folder: string; weights: [number, number] }>();

export const BUILT_IN_FONTS: Readonly<Record<string, CatalogueFont>> = Object.fromEntries(
  PACKAGED.flatMap(([family, category, folder, lightest, heaviest]) => {
    if (!stylesheetOf(folder, "wght.css") && !stylesheetOf(folder, "400.css")) return [];
    packageOf.set(family, { folder, weights: [lightest, heaviest] });
    const url = `/fonts/${family.replaceAll(" ", "")}.woff2`;
    const licence = licences[`../../../node_modules/${folder}/LICENSE`];
    return [[family, { url, weights: hundreds(lightest, heaviest), category, licence }]];
  }),
);

export const isBuiltInFont = (family: string): boolean => Object.hasOwn(BUILT_IN_FONTS, family);

/** Every family of the catalogue with the weights it offers. */
export const listCatalogFonts = (): { family: string; variants: { weight: string }[] }[] =>
  Object.entries(BUILT_IN_FONTS).map(([family, font]) => ({
    family,
    variants: font.weights.map((weight) => ({ weight })),
  }));

export const catalogFontFileUrl = (font: CatalogueFont, weight?: string): string =>
  (weight !== undefined ? font.files?.[weight] : undefined) ?? font.url;

export interface WebFontFace {
  /** The declaration's text, as a font face takes it. */
  src: string;
  url: string | null;
  style: string;
  weight: string;
  stretch: string;
  unicodeRange: string;
}

export function parseWebFontFaces(css: string): WebFontFace[] {
  const faces: WebFontFace[] = [];
  for (const [, body] of css.matchAll(/@font-face\s*\{([^}]*)\}/g)) {
    const declared = (name: string) =>
      new RegExp(`(?:^|;)\\s*${name}\\s*:\\s*((?:"[^"]*"|'[^']*'|\\([^)]*\\)|[^;])*)`)
        .exec(body!)?.[1]
        ?.trim();
    const src = declared("src");
    if (!src) continue;
    faces.push({
      src,
      url: /url\(\s*["']?([^"')]+)["']?\s*\)/.exec(src)?.[1] ?? null,
      style: declared("font-style") ?? "normal",
      weight: declared("font-weight") ?? "400",
      stretch: declared("font-stretch") ?? "normal",
      unicodeRange: declared("unicode-range") ?? "U+0-10FFFF",
    });
  }
  return faces;
}

/** Whether a unicode range holds all letters A to Z and a to z. */
export function coversBasicLatin(unicodeRange: string): boolean {
  const ranges = unicodeRange.split(",").map((part) => {
    const [first, last] = part.trim().replace(/^U\+/i, "").split("-");
    const bound = (text: string, wildcard: string) => Number.parseInt(text.replaceAll("?", wildcard), 16);
    return [bound(first!, "0"), bound(last ?? first!, "f")] as const;
  });
  const covers = (from: number, to: number) => ranges.some(([first, last]) => first <= from && last >= to);
  return covers(0x41, 0x5a) && covers(0x61, 0x7a);
}

const catalogueFaces = new Map<string, Promise<WebFontFace[]>>();

/** The faces of a built-in family, upright and italic, one for each script. */
export function loadCatalogueFaces(family: string): Promise<WebFontFace[]> {
  const known = catalogueFaces.get(family);
  if (known) return known;
  const load = async () => {
    const source = packageOf.get(family);
    if (!source) throw new Error(`No font package for ${family}`);
    const sheets = ["wght.css", "wght-italic.css", "400.css"].flatMap((file) => {
      const sheet = stylesheetOf(source.folder, file);
      return sheet ? [sheet()] : [];
    });
    const [lightest, heaviest] = source.weights;
    const weight = lightest === heaviest ? String(lightest) : `${lightest} ${heaviest}`;
    return (await Promise.all(sheets)).flatMap(parseWebFontFaces).map((face) => ({ ...face, weight }));
  };
  const faces = load();
  catalogueFaces.set(family, faces);
  faces.catch(() => catalogueFaces.delete(family));
  return faces;
}

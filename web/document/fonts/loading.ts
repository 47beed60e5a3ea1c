import { type EditorWorld, type FontRecord, FontStyle, parentOf, queryEntities } from "@document/world/core";
import {
  BUILT_IN_FONTS,
  catalogFontFileUrl,
  coversBasicLatin,
  isBuiltInFont,
  loadCatalogueFaces,
} from "./catalogue";
import {
  askForFontsAgain,
  cssFontText,
  documentFonts,
  drawsFontFamily,
  noteLoadedFace,
} from "./document-fonts";
import { addWebFontFaces, googleFontCatalog, loadGoogleFontFamily } from "./google";
import { armLocalFontPrompt, loadInstalledFamilyFaces, onLocalFontPermission } from "./installed";
import { registerOutlineFace, whenOutlineFaceReady } from "./outlines";

const FONT_TIMEOUT_MS = 8000;
/** How long a font isn't asked for again whose files couldn't be had. */
const RETRY_DELAY_MS = 30_000;
/** Begins the source of fonts whose files lie in the media library. */
const LIBRARY = "library:";

/** A font file in the media library of the person or their team. */
export interface LibraryFont {
  key: string;
  family: string;
  weight: number;
  italic: boolean;
}

/** Where library fonts come from. The cloud client registers itself here; without it there are none. */
export interface FontLibrary {
  fontsOf(world: EditorWorld): readonly LibraryFont[];
  signUrl(key: string): Promise<string | null | undefined>;
}

/** Writes a font record into the project's database. The store registers itself here. */
export type FontRecordWriter = (world: EditorWorld, record: FontRecord) => void;

let library: FontLibrary | null = null;
let writeFontRecord: FontRecordWriter = () => {};

export function setFontLibrary(source: FontLibrary | null): void {
  library = source;
  families.clear();
}

export function setFontRecordWriter(writer: FontRecordWriter): void {
  writeFontRecord = writer;
}

const families = new Map<string, Promise<void>>();
const catalogueLoads = new Map<string, Promise<void>>();
const libraryFiles = new Map<string, Promise<void>>();

/** Families that nobody had when a text asked for them, or that didn't come. */
const missingFamilies = new Set<string>();

onLocalFontPermission(() => families.clear());

if (typeof window !== "undefined") {
  window.addEventListener("online", () => askAnewFor([...missingFamilies]));
}

/** Has texts ask once more for families that they miss. */
function askAnewFor(missed: readonly string[]): void {
  if (!missed.some((family) => missingFamilies.has(family))) return;
  for (const family of missed) {
    families.delete(family);
    missingFamilies.delete(family);
  }
  requestedFaces.clear();
  askForFontsAgain();
}

/** Adds a built-in family's faces to the page and waits for its Latin letters. */
function loadBuiltInFamily(family: string): Promise<void> {
  const known = catalogueLoads.get(family);
  if (known) return known;
  const load = async () => {
    const described = await loadCatalogueFaces(family);
    if (typeof FontFace === "undefined") return;
    const faces = addWebFontFaces(family, described, "web");
    const latin = faces.find((face) => face.style === "normal" && coversBasicLatin(face.unicodeRange));
    await latin?.load().catch((error) => {
      for (const face of faces) documentFonts()?.delete(face);
      throw error;
    });
  };
  const result = load();
  catalogueLoads.set(family, result);
  result.catch(() => catalogueLoads.delete(family));
  return result;
}

/** Has a built-in family at hand before a text asks for it. No project hears of it. */
export async function prepareBuiltInFont(family: string, weight = "400"): Promise<void> {
  if (!isBuiltInFont(family)) return;
  await loadBuiltInFamily(family);
  await documentFonts()?.load(cssFontText(family, weight, false), "Aa");
  await whenOutlineFaceReady(family, Number(weight), false);
}

/** Registers a built-in font with the project and loads its faces. */
export async function loadCatalogFont(
  world: EditorWorld,
  family: string,
  style: FontStyle = FontStyle.NORMAL,
  weight?: string,
): Promise<FontRecord> {
  const font = BUILT_IN_FONTS[family] ?? BUILT_IN_FONTS.Inter!;
  const name = isBuiltInFont(family) ? family : "Inter";
  const source = `url(${catalogFontFileUrl(font, weight)})`;
  const record: FontRecord = { source, family: name, weight, style };
  const registered = world.fonts;
  if (registered.some((known) => known.source === source && known.weight === weight)) {
    await loadBuiltInFamily(name);
    return record;
  }
  registered.push(record);
  try {
    await loadBuiltInFamily(name);
  } catch (error) {
    const index = registered.indexOf(record);
    if (index >= 0) registered.splice(index, 1);
    throw error;
  }
  writeFontRecord(world, record);
  return record;
}

/** Takes the font records of a stored project. Their families load when a text asks for them. */
export function restoreProjectFonts(world: EditorWorld, records: readonly FontRecord[]): void {
  const registered = world.fonts;
  for (const record of records) {
    const known = (font: FontRecord) => font.source === record.source && font.weight === record.weight;
    if (!registered.some(known)) registered.push(record);
  }
}

/** Loads one font file of the media library. */
export function loadAuthorisedFontFile(font: LibraryFont): Promise<void> {
  const id = `library:${font.key}:${font.family}:${font.weight}:${font.italic}`;
  const known = libraryFiles.get(id);
  if (known) return known;
  const load = async () => {
    const url = await library?.signUrl(font.key);
    if (!url) throw new Error(`not authorised for the font file ${font.key}`);
    const { family, weight, italic } = font;
    const face = new FontFace(family, `url(${JSON.stringify(url)})`, {
      weight: String(weight),
      style: italic ? "italic" : "normal",
    });
    // Only of faces that it holds does the page tell when they have come: texts are laid out anew then.
    documentFonts()?.add(face);
    await face.load().catch((error) => {
      documentFonts()?.delete(face);
      throw error;
    });
    registerOutlineFace({ id, family, weight, italic, url });
  };
  const result = load();
  libraryFiles.set(id, result);
  result.catch(() => libraryFiles.delete(id));
  return result;
}

const recordOf = (font: LibraryFont): FontRecord => ({
  source: `${LIBRARY}${font.key}`,
  family: font.family,
  weight: String(font.weight),
  style: font.italic ? FontStyle.ITALIC : FontStyle.NORMAL,
});

/** The fonts of a project that lie in the media library. */
export const libraryFontsOf = ({ fonts }: Pick<EditorWorld, "fonts">): LibraryFont[] =>
  fonts.flatMap(({ source, family, weight, style }) =>
    source.startsWith(LIBRARY)
      ? [
          {
            key: source.slice(LIBRARY.length),
            family,
            weight: Number(weight),
            italic: style === FontStyle.ITALIC,
          },
        ]
      : [],
  );

/** Loads a font file of the media library and has the project bring it along. Rejects when it can't be had. */
export async function registerLibraryFont(world: EditorWorld, font: LibraryFont): Promise<void> {
  await loadAuthorisedFontFile(font);
  const record = recordOf(font);
  restoreProjectFonts(world, [record]);
  writeFontRecord(world, record);
}

/**
 * Loads a font that something from elsewhere names, such as a paste or a teammate's project. Where its file lies is for
 * this application to know, or for the account. Does nothing about fonts that are neither built in nor in a library.
 */
export async function bringFont(world: EditorWorld, font: FontRecord): Promise<void> {
  const [ofLibrary] = libraryFontsOf({ fonts: [font] });
  if (ofLibrary) await registerLibraryFont(world, ofLibrary);
  else if (isBuiltInFont(font.family)) {
    await loadCatalogFont(world, font.family, font.style as FontStyle | undefined, font.weight);
  }
}

/** Registers and loads every library font of a world. A font that fails is told of and skipped. */
export async function loadLibraryFonts(world: EditorWorld): Promise<void> {
  const fonts = library?.fontsOf(world) ?? [];
  restoreProjectFonts(world, fonts.map(recordOf));
  const results = await Promise.allSettled(fonts.map(loadAuthorisedFontFile));
  results.forEach((result, index) => {
    if (result.status === "fulfilled") return;
    const { family, weight } = fonts[index];
    console.warn(`[velk] library font "${family}" ${weight} failed to load — skipped`, result.reason);
  });
}

async function loadLibraryFamily(world: EditorWorld, family: string): Promise<boolean> {
  const fonts = library?.fontsOf(world).filter((font) => font.family === family) ?? [];
  if (fonts.length === 0) return false;
  const loaded = await Promise.allSettled(fonts.map(loadAuthorisedFontFile));
  return loaded.some(({ status }) => status === "fulfilled");
}

/** Makes a family's faces known to the page, from wherever it can be had. Never fails. */
export function loadFontFamily(world: EditorWorld, family: string): Promise<void> {
  const known = families.get(family);
  if (known) return known;
  const load = async () => {
    missingFamilies.delete(family);
    if (isBuiltInFont(family)) {
      await loadCatalogFont(world, family);
      return;
    }
    if (await loadLibraryFamily(world, family).catch(() => false)) return;
    if (await loadGoogleFontFamily(family).catch(() => false)) return;
    if (await loadInstalledFamilyFaces(family, true)) return;
    missingFamilies.add(family);
    // A web font that doesn't come now is no reason to ask for the computer's.
    if (!googleFontCatalog()?.has(family)) armLocalFontPrompt();
  };
  const result = load().catch((error: unknown) => {
    missingFamilies.add(family);
    setTimeout(() => askAnewFor([family]), RETRY_DELAY_MS);
    console.warn(`[velk] font "${family}" could not be loaded`, error);
  });
  families.set(family, result);
  return result;
}

const requestedFaces = new Set<string>();
const comingFaces = new Set<string>();

/** Starts loading a face that a text is to be drawn in; the page tells when it has come. */
export function requestFontFace(world: EditorWorld, family: string, weight: string, italic: boolean): void {
  const font = cssFontText(family, weight, italic);
  if (requestedFaces.has(font)) return;
  requestedFaces.add(font);
  comingFaces.add(font);
  void loadFontFamily(world, family)
    .then(() => documentFonts()?.load(font, "Aa"))
    .catch(() => requestedFaces.delete(font))
    .finally(() => comingFaces.delete(font));
}

/** Whether a text in this font is shown in another one: its own is on its way, or can't be had here. */
export const isFontMissed = (family: string, weight: string, italic: boolean): boolean =>
  comingFaces.has(cssFontText(family, weight, italic)) ||
  // It may have come since, with a teammate's library or by the person's leave.
  (missingFamilies.has(family) && !drawsFontFamily(family));

/**
 * Waits until a text in this font can be measured and drawn, or for a fixed time at most. Never fails: the
 * caller then goes on with a fallback face. `text` adds the scripts whose font files are needed too.
 */
export async function loadFontWithTimeout(
  world: EditorWorld,
  family: string,
  weight: string,
  italic: boolean,
  text = "",
): Promise<void> {
  const work = async () => {
    await loadFontFamily(world, family);
    await documentFonts()?.load(cssFontText(family, weight, italic), `Aa${text}`);
    noteLoadedFace(family, weight, italic);
    await whenOutlineFaceReady(family, Number(weight) || 400, italic);
  };
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeout = new Promise<void>((resolve) => {
    timer = setTimeout(resolve, FONT_TIMEOUT_MS);
  });
  await Promise.race([work().catch(() => {}), timeout]);
  clearTimeout(timer);
}

/**
 * Loads every font that the texts of a world use, with the scripts that they are written in, and those of `words` that will
 * stand in them.
 */
export async function loadWorldTextFonts(world: EditorWorld, words = ""): Promise<void> {
  const { TextStyle, Chars } = world.components;
  // A film is worth another try.
  for (const family of missingFamilies) families.delete(family);
  const letters = new Set(words);
  for (const chars of Chars) {
    for (const letter of chars ?? "") letters.add(letter);
  }
  const fonts = new Map<string, [family: string, weight: string, italic: boolean]>();
  for (const eid of queryEntities(world, [TextStyle])) {
    // What some words of a text don't set themselves, they have from the text around them.
    const styled = <Value>(column: readonly (Value | undefined)[]): Value | undefined => {
      let owner: number | null = eid;
      while (owner !== null && column[owner] === undefined) owner = parentOf(world, owner);
      return owner === null ? undefined : column[owner];
    };
    const family = styled(TextStyle.fontFamily);
    if (!family) continue;
    const weight = String(styled(TextStyle.fontWeight) ?? "400");
    const italic = (styled(TextStyle.fontStyle) ?? FontStyle.NORMAL) !== FontStyle.NORMAL;
    fonts.set(`${family}|${weight}|${italic}`, [family, weight, italic]);
  }
  const text = [...letters].join("");
  await Promise.all([...fonts.values()].map((font) => loadFontWithTimeout(world, ...font, text)));
}

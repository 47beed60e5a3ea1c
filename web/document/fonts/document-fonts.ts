/** The page's own set of font faces, which also tells when texts have to be measured again. */

import { notePictureChange } from "@document/world/core";

let generation = 0;
const listeners = new Set<() => void>();
const familyListeners = new Set<(family: string) => void>();

/** A page's or a worker's font set; absent where no text can be drawn. */
export const documentFonts = (): FontFaceSet | undefined =>
  typeof document === "undefined" ? (globalThis as { fonts?: FontFaceSet }).fonts : document.fonts;

/** Has every text laid out again, which asks anew for the fonts that it misses. */
export function askForFontsAgain(): void {
  generation++;
  notePictureChange();
  loadedFaces.clear();
  drawnFamilies.clear();
  for (const listener of listeners) listener();
}

documentFonts()?.addEventListener("loadingdone", askForFontsAgain);

/** Goes up each time the page finished loading fonts. */
export const fontLoadGeneration = (): number => generation;

export function onFontsLoaded(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** Tells which family's faces have been registered, for menus that list its weights. */
export function onFontFacesLoaded(listener: (family: string) => void): () => void {
  familyListeners.add(listener);
  return () => familyListeners.delete(listener);
}

export function announceFontFaces(family: string): void {
  for (const listener of familyListeners) listener(family);
}

const GENERIC_FAMILIES = /^(serif|sans-serif|monospace|cursive|fantasy|system-ui|ui-[a-z-]+|math|emoji)$/;

/** A family name as it stands in a CSS font text. */
export const cssFamilyName = (family: string): string =>
  GENERIC_FAMILIES.test(family) ? family : `"${family.replace(/["\\]/g, "\\$&")}"`;

export const cssFontText = (family: string, weight: string, italic: boolean, size = 16): string =>
  `${italic ? "italic " : ""}${weight || "400"} ${size}px ${cssFamilyName(family)}`;

const loadedFaces = new Map<string, boolean>();

function weightCovers(range: string, weight: number): boolean {
  const [min, max] = range.replace("normal", "400").replace("bold", "700").split(" ").map(Number);
  return max === undefined ? min === weight : weight >= min! && weight <= max;
}

/** Whether the page holds a loaded face of exactly this family, weight and slope. */
export function isFontFaceLoaded(family: string, weight: string, italic: boolean): boolean {
  const key = `${family}|${weight}|${italic}`;
  const known = loadedFaces.get(key);
  if (known !== undefined) return known;
  let loaded = false;
  for (const face of documentFonts() ?? []) {
    loaded ||=
      face.status === "loaded" &&
      face.family.replace(/^["']|["']$/g, "") === family &&
      (face.style !== "normal") === italic &&
      weightCovers(face.weight, Number(weight) || 400);
  }
  loadedFaces.set(key, loaded);
  return loaded;
}

const drawnFamilies = new Map<string, boolean>();

/**
 * Whether the page draws texts in a family, wherever it has it from: without being asked it also knows the fonts of the
 * computer by their names.
 */
export function drawsFontFamily(family: string): boolean {
  const known = drawnFamilies.get(family);
  if (known !== undefined) return known;
  const context = typeof OffscreenCanvas === "undefined" ? null : new OffscreenCanvas(1, 1).getContext("2d");
  if (!context) return false;
  const widthIn = (font: string) => {
    context.font = `72px ${font}`;
    return context.measureText("Hamburgefonstiv wm 0123").width;
  };
  const draws = ["monospace", "serif"].some(
    (other) => widthIn(`${cssFamilyName(family)}, ${other}`) !== widthIn(other),
  );
  drawnFamilies.set(family, draws);
  return draws;
}

/**
 * For whoever has waited for a face. The page tells of it only once no other is loading either, and until then texts
 * would stand where they stood without it.
 */
export function noteLoadedFace(family: string, weight: string, italic: boolean): void {
  const key = `${family}|${weight}|${italic}`;
  if (loadedFaces.get(key) !== false) return;
  loadedFaces.delete(key);
  if (isFontFaceLoaded(family, weight, italic)) askForFontsAgain();
}

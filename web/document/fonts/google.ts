/*
 * Lists Google's font families from a bundled table and loads their faces from the stylesheet
 * service on demand. A family name is looked up in the catalogue, turned into a request spec,
 * fetched as CSS, parsed into faces and added to the page's font set. Full families and menu
 * previews take separate paths with separate caches, both of which hold promises so that
 * simultaneous callers share one request. Failures leave the caches again, so a later call can
 * retry.
 */
import { createSignal } from "solid-js";
import {
  coversBasicLatin,
  type FontCategory,
  isBuiltInFont,
  parseWebFontFaces,
  type WebFontFace,
} from "./catalogue";
import { announceFontFaces, documentFonts } from "./document-fonts";
import { registerOutlineFace } from "./outlines";

const STYLESHEET_SERVICE = "https://fonts.googleapis.com/css2";
const RETRY_DELAY_MS = 30_000;
const PREVIEW_SLOTS = 4;
const CATEGORIES: readonly FontCategory[] = ["sans", "serif", "display", "mono", "script"];

export interface GoogleFont {
  family: string;
  category: FontCategory;
  weights: number[];
  italics: number[];
  /** Range of the weight axis. */
  axis?: [number, number];
  /** Range of the optical size axis. */
  opsz?: [number, number];
  rank: number;
}

let catalogue: Map<string, GoogleFont> | null = null;
/**
 * Kept apart from `catalogue` so that callers can await the load while others read the finished
 * map synchronously.
 */
let catalogueLoad: Promise<Map<string, GoogleFont>> | null = null;
const [reachable, setReachable] = createSignal<boolean | null>(null);
const catalogueListeners = new Set<() => void>();
const families = new Map<string, Promise<boolean>>();
const previews = new Map<string, Promise<string | null>>();

/** The loaded catalogue of web fonts, or null before `loadGoogleFontCatalog` has fetched it. */
export const googleFontCatalog = (): ReadonlyMap<string, GoogleFont> | null => catalogue;

/** Whether the web-font service answered the last request; null before the first. Reactive. */
export const isFontServiceReachable = reachable;

export function onGoogleCatalogLoaded(listener: () => void): () => void {
  catalogueListeners.add(listener);
  return () => catalogueListeners.delete(listener);
}

const numbers = (text = ""): number[] => (text === "" ? [] : text.split(" ").map(Number));
/**
 * "300..800" becomes [300, 800]; an empty column means the family lacks that axis.
 */
const range = (text = ""): [number, number] | undefined =>
  text === "" ? undefined : (text.split("..").map(Number) as [number, number]);

function parseCatalogue(table: string): Map<string, GoogleFont> {
  const fonts = new Map<string, GoogleFont>();
  table
    .trimEnd()
    .split("\n")
    .forEach((row, rank) => {
      const [family, category, weights, italics, axis, opsz] = row.split("\t");
      // Built-in families take precedence over web ones of the same name. Skipped rows still use
      // up a rank, so ranks can have gaps.
      if (!family || isBuiltInFont(family)) return;
      fonts.set(family, {
        family,
        category: CATEGORIES[Number(category)] ?? "sans",
        weights: numbers(weights),
        italics: numbers(italics),
        axis: range(axis),
        opsz: range(opsz),
        rank,
      });
    });
  return fonts;
}

/**
 * Callers share one import. A failed one is forgotten, so the next call tries again, while those
 * already waiting see the error.
 */
export function loadGoogleFontCatalog(): Promise<Map<string, GoogleFont>> {
  catalogueLoad ??= import("./google-families.txt?raw").then(
    ({ default: table }) => {
      const loaded = parseCatalogue(table);
      // Has to be set before the listeners run, as they may read it through `googleFontCatalog`.
      catalogue = loaded;
      for (const listener of catalogueListeners) listener();
      return loaded;
    },
    (error: unknown) => {
      catalogueLoad = null;
      throw error;
    },
  );
  return catalogueLoad;
}

/** The family text of a stylesheet request: every weight, or one face for a preview. */
export function googleFamilySpec(
  font: Pick<GoogleFont, "family" | "weights" | "italics" | "axis" | "opsz">,
  preview = false,
): string {
  const name = encodeURIComponent(font.family).replaceAll("%20", "+");
  if (preview) {
    // Regular is preferred, then the first upright weight, then the first italic one. A family
    // with only italic 500 gives "ital,wght@1,500".
    const weight = font.weights.includes(400) ? 400 : (font.weights[0] ?? font.italics[0] ?? 400);
    if (font.weights.length === 0) return `${name}:ital,wght@1,${weight}`;
    return weight === 400 ? name : `${name}:wght@${weight}`;
  }
  // With a weight axis, a single range such as "300..800" replaces the separate weights, but only
  // for a slope that the family has.
  const offered = (weights: number[]) =>
    font.axis && weights.length > 0 ? [font.axis.join("..")] : weights.map(String);
  const upright = offered(font.weights);
  const italic = offered(font.italics);
  const size = font.opsz ? `${font.opsz.join("..")},` : "";
  const sizeAxis = font.opsz ? "opsz," : "";
  if (italic.length > 0) {
    // The service expects axis tags in alphabetical order and their values in the same order, so
    // slope comes first, then optical size, then weight. Upright entries (0) precede italic ones
    // (1).
    const settings = [
      ...upright.map((weight) => `0,${size}${weight}`),
      ...italic.map((weight) => `1,${size}${weight}`),
    ];
    return `${name}:ital,${sizeAxis}wght@${settings.join(";")}`;
  }
  // A bare family name already means upright 400.
  if (!font.opsz && upright.length === 1 && upright[0] === "400") return name;
  return `${name}:${sizeAxis}wght@${upright.map((weight) => size + weight).join(";")}`;
}

const stylesheetUrl = (spec: string) => `${STYLESHEET_SERVICE}?family=${spec}&display=swap`;

export async function fetchWebFontFaces(url: string): Promise<WebFontFace[]> {
  let response: Response;
  try {
    response = await fetch(url, { referrerPolicy: "no-referrer" });
    // Any answer counts as reachable, even an error status; only a fetch that fails outright sets
    // false.
    setReachable(true);
  } catch (error) {
    setReachable(false);
    throw error;
  }
  if (!response.ok) throw new Error(`${response.status} from the Google Fonts API`);
  return parseWebFontFaces(await response.text());
}

const canLoadFaces = () => typeof FontFace !== "undefined" && documentFonts() !== undefined;

/** Registers a family's faces from a stylesheet; each file loads when a text first needs it. */
export function addWebFontFaces(family: string, faces: readonly WebFontFace[], source: string): FontFace[] {
  const added = faces.map((face) => {
    const { src, url, style, weight, stretch, unicodeRange } = face;
    // Creating and adding a face downloads nothing yet; the unicode range lets the browser fetch
    // just the files whose characters appear.
    const fontFace = new FontFace(family, src, { style, weight, stretch, unicodeRange });
    documentFonts()!.add(fontFace);
    // Only files that hold the basic Latin letters are registered for outlines, out of the several
    // that a family may be split into.
    if (url && coversBasicLatin(unicodeRange)) {
      // "100 900" yields both bounds and a range; "400" leaves `heaviest` undefined, so no range
      // is given.
      const [lightest = 400, heaviest] = weight.split(" ").map(Number);
      registerOutlineFace({
        id: `${source}:${family}:${weight}:${style}`,
        family,
        weight: lightest || 400,
        weightRange: heaviest ? [lightest, heaviest] : undefined,
        italic: style !== "normal",
        url,
      });
    }
    return fontFace;
  });
  // Comes after the loop so that listeners find all the faces already in the set.
  announceFontFaces(family);
  return added;
}

/** Adds a web font's faces to the page; false when the service doesn't offer the family. */
export function loadGoogleFontFamily(family: string): Promise<boolean> {
  const known = families.get(family);
  if (known) return known;
  const load = async () => {
    try {
      const font = (await loadGoogleFontCatalog()).get(family);
      if (!font || !canLoadFaces()) return false;
      const faces = await fetchWebFontFaces(stylesheetUrl(googleFamilySpec(font)));
      addWebFontFaces(family, faces, "google");
      return faces.length > 0;
    } catch (error) {
      const message = error instanceof Error ? error.message : String(error);
      console.warn(`[velk] Google font "${family}" could not be loaded: ${message}`);
      // Until the delay passes or the browser comes back online, callers get the same false
      // without a new request.
      const forget = () => void families.delete(family);
      setTimeout(forget, RETRY_DELAY_MS);
      if (typeof window !== "undefined") window.addEventListener("online", forget, { once: true });
      return false;
    }
  };
  const result = load();
  families.set(family, result);
  return result;
}

let previewsRunning = 0;
const previewQueue: (() => void)[] = [];

/**
 * Waits in line when the slots are taken. The caller must call the returned function exactly once,
 * since it lowers the count and wakes whoever has waited longest.
 */
async function takePreviewSlot(): Promise<() => void> {
  if (previewsRunning >= PREVIEW_SLOTS) {
    await new Promise<void>((resolve) => previewQueue.push(resolve));
  }
  previewsRunning++;
  return () => {
    previewsRunning--;
    previewQueue.shift()?.();
  };
}

/** Loads one face for a menu entry under a name of its own; null when there is none to load. */
export function loadGoogleFontPreview(family: string): Promise<string | null> {
  const known = previews.get(family);
  if (known) return known;
  const load = async () => {
    const font = (await loadGoogleFontCatalog()).get(family);
    if (!font || !canLoadFaces()) return null;
    // The preview holds only the letters of the family's name, so under the real name it could be
    // mistaken for the full font.
    const name = `${family} Preview`;
    const release = await takePreviewSlot();
    try {
      // Each letter is requested once: "Roboto" asks for "Robt".
      const text = encodeURIComponent([...new Set(family)].join(""));
      const url = `${stylesheetUrl(googleFamilySpec(font, true))}&text=${text}`;
      const faces = await fetchWebFontFaces(url);
      await Promise.all(
        faces.map(async ({ src, style, weight, unicodeRange }) => {
          const face = new FontFace(name, src, { style, weight, unicodeRange });
          // Unlike a full family, the face is loaded before it is added, so the returned name is
          // ready to draw with.
          documentFonts()!.add(await face.load());
        }),
      );
    } finally {
      // Runs after failures too; otherwise the slot would stay taken and waiting previews could
      // stall.
      release();
    }
    return name;
  };
  const result = load();
  previews.set(family, result);
  // Callers still receive the rejection; only the cache entry goes, so the next request starts
  // afresh.
  result.catch(() => previews.delete(family));
  return result;
}

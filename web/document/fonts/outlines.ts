import { notePictureChange } from "@document/world/core";
import { clamp } from "@ground/basics";
import type { Font } from "fontkit";

/** A font file from which glyph outlines can be read. */
export interface OutlineFace {
  id: string;
  family: string;
  weight: number;
  /** The weights that one variable file covers. */
  weightRange?: readonly [number, number];
  italic: boolean;
  url?: string;
  bytes?: ArrayBuffer;
  /** Picks the font in a collection file. */
  postscriptName?: string;
}

export interface ResolvedFace {
  /** Tells instances and faked styles apart in caches. */
  key: string;
  font: Font;
  fakeItalic: boolean;
  fakeBold: boolean;
}

type OutlineState = "loading" | "failed" | Font;

const faces = new Map<string, OutlineFace[]>();
const states = new Map<string, OutlineState>();
const loads = new Map<string, Promise<void>>();
const instances = new Map<string, Font | null>();
let generation = 0;

/** Goes up whenever the outlines of one more font can be read: what was measured before may change. */
export const outlineGeneration = (): number => generation;

function announce() {
  generation++;
  notePictureChange();
}

export function registerOutlineFace(face: OutlineFace): void {
  const family = faces.get(face.family) ?? [];
  if (!family.some((known) => known.id === face.id)) faces.set(face.family, [...family, face]);
}

export const outlineFacesOfFamily = (family: string): readonly OutlineFace[] | null =>
  faces.get(family) ?? null;

/** Forgets a family's font files, so that they can be registered anew. */
export function forgetOutlineFaces(family: string): void {
  for (const face of faces.get(family) ?? []) {
    states.delete(face.id);
    loads.delete(face.id);
  }
  faces.delete(family);
}

const fetchFontFile = async (url: string): Promise<ArrayBuffer> => {
  const response = await fetch(url, { referrerPolicy: "no-referrer" });
  if (!response.ok) throw new Error(`${response.status} for ${url}`);
  return response.arrayBuffer();
};

async function parseOutlineFont(face: OutlineFace): Promise<Font> {
  const [{ create }, bytes] = await Promise.all([import("fontkit"), face.bytes ?? fetchFontFile(face.url!)]);
  // Asked for by name, a single font would look for an instance of itself.
  const parsed = create(new Uint8Array(bytes) as never) as unknown as Font & { fonts?: Font[] };
  const named = parsed.fonts && face.postscriptName ? parsed.getFont(face.postscriptName) : null;
  const font = named ?? parsed.fonts?.[0] ?? parsed;
  if (typeof font?.layout !== "function") throw new Error("not a font");
  return font;
}

/** Loads and parses a face once. Never fails: a face that can't be read is skipped from then on. */
export function loadOutlineFont(face: OutlineFace): Promise<void> {
  const running = loads.get(face.id);
  if (running) return running;
  states.set(face.id, "loading");
  const load = parseOutlineFont(face).then(
    (font) => {
      states.set(face.id, font);
      announce();
    },
    (error: unknown) => {
      states.set(face.id, "failed");
      if (face.url) retryWhenOnline(face.id);
      const message = error instanceof Error ? error.message : String(error);
      console.warn(`[velk/outline] no outlines for ${face.family} (${face.id}): ${message}`);
    },
  );
  loads.set(face.id, load);
  return load;
}

function retryWhenOnline(id: string) {
  if (typeof window === "undefined") return;
  const retry = () => {
    states.delete(id);
    loads.delete(id);
    announce();
  };
  window.addEventListener("online", retry, { once: true });
}

/** The face's font set to a weight and an optical size, as far as it has those axes. */
export function getVariationInstance(
  id: string,
  font: Font,
  weight: number,
  size: number,
): { key: string; font: Font } | null {
  const wanted: Record<string, number> = { wght: weight, opsz: Math.round(size) };
  const coordinates: Record<string, number> = {};
  for (const tag of ["wght", "opsz"]) {
    const axis = font.variationAxes?.[tag];
    if (axis) coordinates[tag] = clamp(wanted[tag], axis.min, axis.max);
  }
  const settings = Object.entries(coordinates).map(([tag, value]) => `${tag}=${value}`);
  if (settings.length === 0) return { key: id, font };
  const key = `${id}|${settings.join(",")}`;
  let instance = instances.get(key);
  if (instance === undefined) {
    try {
      instance = font.getVariation(coordinates);
      if (typeof instance?.layout !== "function") instance = null;
    } catch {
      instance = font;
    }
    instances.set(key, instance);
  }
  return instance && { key, font: instance };
}

/** The weight of a face nearest to the wanted one. */
const nearestWeight = (face: OutlineFace, weight: number): number =>
  face.weightRange ? clamp(weight, face.weightRange[0], face.weightRange[1]) : face.weight;

/**
 * Orders faces as a page picks them: the right slope first, then the nearest weight, where light texts look
 * for lighter faces first and bold texts for bolder ones.
 */
function chooseFace(candidates: readonly OutlineFace[], weight: number, italic: boolean): OutlineFace | null {
  const cost = (face: OutlineFace) => {
    const distance = nearestWeight(face, weight) - weight;
    const wrongSide = weight > 500 ? distance < 0 : distance > 0;
    return (face.italic === italic ? 0 : 10_000) + Math.abs(distance) + (wrongSide ? 1000 : 0);
  };
  return candidates.reduce<OutlineFace | null>(
    (best, face) => (best && cost(best) <= cost(face) ? best : face),
    null,
  );
}

function bestFace(family: string, weight: number, italic: boolean): OutlineFace | null {
  const usable = outlineFacesOfFamily(family)?.filter((face) => states.get(face.id) !== "failed");
  return usable ? chooseFace(usable, weight, italic) : null;
}

/**
 * The loaded face that stands nearest to a weight and slope. Null while that face loads (asking starts the
 * load): the page's own text drawing shows the right font meanwhile, where another face would not.
 */
export function resolveLocalFontFace(
  family: string,
  weight: number,
  italic: boolean,
  size: number,
): ResolvedFace | null {
  const face = bestFace(family, weight, italic);
  if (!face) return null;
  const font = states.get(face.id);
  if (font === undefined) void loadOutlineFont(face);
  if (font === undefined || typeof font === "string") return null;
  const faceWeight = nearestWeight(face, weight);
  const instance = getVariationInstance(face.id, font, faceWeight, size);
  if (!instance) return null;
  const fakeItalic = italic && !face.italic;
  const fakeBold = weight >= 600 && faceWeight < 600;
  return {
    key: `${instance.key}${fakeItalic ? "|i" : ""}${fakeBold ? "|b" : ""}`,
    font: instance.font,
    fakeItalic,
    fakeBold,
  };
}

/** Settles when the outlines that a text of this style is drawn from are there, or can't be had. */
export async function whenOutlineFaceReady(family: string, weight: number, italic: boolean): Promise<void> {
  for (let face = bestFace(family, weight, italic); face; face = bestFace(family, weight, italic)) {
    await loadOutlineFont(face);
    if (typeof states.get(face.id) === "object") return;
  }
}

/*
 * Finds fonts installed on the computer and registers them with the page and as outlines. A lookup
 * first checks the permission; a family that has to wait is noted, and the next click or key asks
 * for it. Once access is given, the cached answers are replaced and the waiting families load.
 * Their files are read for weight and slope, then registered either as one variable face or as
 * separate static ones. The module's variables hold this state for the whole page.
 */
import { FontStyle } from "@document/world/core";
import { announceFontFaces, documentFonts } from "./document-fonts";
import {
  isItalicStyleName,
  putFontFirst,
  readOs2WeightAndSlope,
  readVariableWeightAxis,
  readWidthDistance,
  weightFromStyleName,
  weightNumberFromStyleName,
} from "./font-file";
import { forgetOutlineFaces, registerOutlineFace } from "./outlines";

/** What the browser tells of a font installed on the computer. */
interface LocalFontData {
  family: string;
  fullName: string;
  postscriptName: string;
  style: string;
  blob(): Promise<Blob>;
}

export interface LocalFontFamily {
  family: string;
  /**
   * Weight and slope come from the style name here, since listing the families reads no font file.
   */
  variants: { family: string; source: string; weight: string; style: FontStyle }[];
}

export interface InstalledFace {
  family: string;
  postscriptName: string;
  fullName: string;
  styleName: string;
  /**
   * The weight that the face is registered under, which can be higher than the file's own when
   * several faces share one.
   */
  weight: number;
  italic: boolean;
}

type LocalFontQuery = () => Promise<LocalFontData[]>;

const localFontQuery = (): LocalFontQuery | undefined => {
  const query = (globalThis as { queryLocalFonts?: LocalFontQuery }).queryLocalFonts;
  return query && (() => query.call(globalThis));
};

/**
 * Stays undefined until the browser has answered, and also when it can't be asked about this
 * permission.
 */
let permission: PermissionState | undefined;
let permissionQuery: Promise<boolean> | null = null;
/**
 * Keeps a person who left the prompt undecided from being asked at every further gesture. A change
 * of the permission resets it.
 */
let promptShown = false;
let promptArmed = false;
const waitingFamilies = new Set<string>();
/**
 * Outlives resetLocalFontCaches, so that a family which is read again doesn't add the same faces
 * to the page twice.
 */
const registeredFaces = new Set<string>();
const families = new Map<string, Promise<InstalledFace[] | null>>();
const permissionListeners = new Set<() => void>();

/** Calls back when the person allows or takes back access to installed fonts. */
export function onLocalFontPermission(listener: () => void): () => void {
  permissionListeners.add(listener);
  return () => permissionListeners.delete(listener);
}

/** All families installed on the computer. Rejects when the page refuses. */
export async function listLocalFontFamilies(): Promise<LocalFontFamily[]> {
  // A browser without the font query gives an empty list, while a refusal passes through to the
  // caller.
  const fonts = (await localFontQuery()?.()) ?? [];
  const byFamily = new Map<string, LocalFontData[]>();
  for (const font of fonts) {
    byFamily.set(font.family, [...(byFamily.get(font.family) ?? []), font]);
  }
  return [...byFamily].map(([family, faces]) => ({
    family,
    variants: faces.map((face) => ({
      family,
      source: `local('${face.fullName}'), local('${face.postscriptName}')`,
      weight: weightFromStyleName(face.style),
      style: isItalicStyleName(face.style) ? FontStyle.ITALIC : FontStyle.NORMAL,
    })),
  }));
}

export function queryLocalFontPermission(): Promise<boolean> {
  permissionQuery ??= (async () => {
    if (!localFontQuery() || !navigator.permissions) return false;
    try {
      // A browser that doesn't know this permission name rejects, which counts as not granted.
      const status = await navigator.permissions.query({ name: "local-fonts" as PermissionName });
      permission = status.state;
      status.addEventListener("change", () => {
        permission = status.state;
        promptShown = false;
        // The cached answer and the families must be renewed before the waiting ones load, because
        // their lookup awaits this very promise and would otherwise still see the old state.
        permissionQuery = Promise.resolve(status.state === "granted");
        resetLocalFontCaches();
        if (status.state === "granted") void loadWaitingFamilies();
        for (const listener of permissionListeners) listener();
      });
      return status.state === "granted";
    } catch {
      return false;
    }
  })();
  return permissionQuery;
}

/**
 * Asks for the installed fonts that families wait for. It does so at the person's next click or key, since a page
 * may only ask inside a gesture.
 */
export function armLocalFontPrompt(): void {
  if (!waitingFamilies.size) return;
  if (promptArmed || permission === "denied" || typeof document === "undefined") return;
  if (permission === "prompt" && promptShown) return;
  const query = localFontQuery();
  if (!query) return;
  promptArmed = true;
  const ask = async () => {
    // Both listeners go at the first gesture, whichever it was, so that one prompt doesn't lead to
    // a second. Removal needs the same capture flag as adding.
    document.removeEventListener("click", ask, true);
    document.removeEventListener("keyup", ask, true);
    promptArmed = false;
    if (permission === "prompt") promptShown = true;
    const fonts = await query().catch(() => []);
    // A refusal and an empty answer look alike here. The waiting families stay noted, so a later
    // change of the permission can still load them.
    if (fonts.length === 0) return;
    // Fonts that came prove the permission, so it is set without waiting for the browser's change
    // event.
    permission = "granted";
    permissionQuery = Promise.resolve(true);
    resetLocalFontCaches();
    await loadWaitingFamilies();
  };
  document.addEventListener("click", ask, true);
  document.addEventListener("keyup", ask, true);
}

async function loadWaitingFamilies(): Promise<void> {
  // Copied and cleared before anything loads: the change event and the prompt may both get here,
  // and the second then finds nothing left to do.
  const waiting = [...waitingFamilies];
  waitingFamilies.clear();
  await Promise.all(waiting.map((family) => loadInstalledFamilyFaces(family)));
}

/** Forgets which installed families were looked up, so that they are read again. */
export function resetLocalFontCaches(): void {
  families.clear();
}

/**
 * Registers a family that is installed on the computer; null when it isn't, or without permission. A family that
 * waits is registered as soon as the person gives it. Texts never ask for it: the page draws an installed font by
 * its name all the same, only not from its outlines.
 */
export function loadInstalledFamilyFaces(
  family: string,
  waitForPermission = false,
): Promise<InstalledFace[] | null> {
  const known = families.get(family);
  if (known) return known;
  const load = async () => {
    // The font query runs only once permission is granted, so a mere lookup doesn't bring up the
    // browser's prompt.
    const fonts = (await queryLocalFontPermission())
      ? ((await localFontQuery()?.()) ?? []).filter((font) => font.family === family)
      : [];
    if (fonts.length > 0) return registerInstalledFamily(family, fonts);
    // With permission granted the family simply isn't installed, and waiting would not help.
    if (waitForPermission && permission !== "granted") waitingFamilies.add(family);
    // Takes out the entry that was set below, which is there by now because the lookup has awaited
    // at least once. A later call then looks again.
    families.delete(family);
    return null;
  };
  const result = load();
  families.set(family, result);
  result.catch(() => families.delete(family));
  return result;
}

async function registerInstalledFamily(
  family: string,
  fonts: readonly LocalFontData[],
): Promise<InstalledFace[] | null> {
  const files = await Promise.all(
    fonts.map(async (font) => {
      const bytes = await (await font.blob()).arrayBuffer();
      // Has to come before the tables are read: of a collection, the readers look at the font that
      // stands first.
      putFontFirst(bytes, font.postscriptName);
      // Without a style, "House Type Bold" of the family "House Type" gives "Bold", and a full
      // name equal to the family gives "Regular".
      const styleName = font.style || font.fullName.replace(family, "").trim() || "Regular";
      const read = readOs2WeightAndSlope(bytes) ?? {
        weight: weightNumberFromStyleName(styleName),
        italic: isItalicStyleName(styleName),
      };
      const { postscriptName, fullName } = font;
      return { family, postscriptName, fullName, styleName, ...read, bytes };
    }),
  );
  forgetOutlineFaces(family);
  const upright = files.find((file) => !file.italic);
  const axis = upright && readVariableWeightAxis(upright.bytes);
  // A weight axis without named weights isn't enough, since the variable path builds its list of
  // faces from those names.
  const faces =
    upright && axis && axis.instances.length > 0
      ? await registerVariableFamily(upright, axis, files)
      : await registerStaticFamily(files);
  announceFontFaces(family);
  return faces;
}

type InstalledFile = InstalledFace & { bytes: ArrayBuffer };

/**
 * The key is noted only after the face has loaded, so a failed one can be tried again. `face` is a
 * function so that a known key builds no FontFace.
 */
async function addOnce(key: string, face: () => FontFace): Promise<void> {
  if (registeredFaces.has(key)) return;
  documentFonts()?.add(await face().load());
  registeredFaces.add(key);
}

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error));

async function registerVariableFamily(
  upright: InstalledFile,
  axis: NonNullable<ReturnType<typeof readVariableWeightAxis>>,
  files: readonly InstalledFile[],
): Promise<InstalledFace[] | null> {
  const { family, bytes, postscriptName } = upright;
  try {
    // A range such as "100 900" lets one face serve the weights between its ends.
    const weight = `${axis.min} ${axis.max}`;
    await addOnce(`${family}|var|normal`, () => new FontFace(family, bytes, { weight, style: "normal" }));
  } catch (error) {
    console.warn(`[velk/local-fonts] could not register variable ${family}: ${messageOf(error)}`);
    return null;
  }
  registerOutlineFace({
    id: `local:${family}:var`,
    family,
    weight: 400,
    weightRange: [axis.min, axis.max],
    italic: false,
    bytes,
    postscriptName,
  });
  // Keyed by weight, so of two instances with the same weight the later name is kept.
  const byWeight = new Map(axis.instances.map((instance) => [instance.weight, instance.name]));
  return [...byWeight]
    .sort(([a], [b]) => a - b)
    .map(([weight, name]) => {
      // An installed file of the same style name lends its PostScript name; otherwise the upright
      // file's own is used.
      const named = files.find((file) => !file.italic && file.styleName.toLowerCase() === name.toLowerCase());
      return {
        family,
        postscriptName: (named ?? upright).postscriptName,
        fullName: `${family} ${name}`,
        styleName: name,
        weight,
        italic: false,
      };
    });
}

async function registerStaticFamily(files: readonly InstalledFile[]): Promise<InstalledFace[] | null> {
  const taken = new Set<string>();
  const widths = new Map(files.map((file) => [file, readWidthDistance(file.bytes)]));
  // A text that asks for a weight gets the face of normal width.
  const sorted = files.toSorted(
    (a, b) => a.weight - b.weight || widths.get(a)! - widths.get(b)! || (a.styleName < b.styleName ? -1 : 1),
  );
  const faces: InstalledFace[] = [];
  // `face` is a copy without the bytes, so raising its weight below leaves the file's entry as it
  // was read.
  for (const { bytes, ...face } of sorted) {
    // Two faces of one weight and slope would hide each other.
    while (taken.has(`${face.italic}|${face.weight}`)) face.weight++;
    // With two upright faces of 400, the first keeps 400 and the second becomes 401. A face whose
    // own weight is 401 then moves on to 402.
    taken.add(`${face.italic}|${face.weight}`);
    const { family, weight, italic, postscriptName } = face;
    const style = italic ? "italic" : "normal";
    const id = `local:${family}:${weight}:${style}`;
    registerOutlineFace({ id, family, weight, italic, bytes, postscriptName });
    try {
      await addOnce(
        `${family}|${weight}|${style}`,
        () => new FontFace(family, bytes, { weight: String(weight), style }),
      );
      faces.push(face);
    } catch (error) {
      // One face that the page refuses doesn't stop the others; the family counts as failed only
      // when none is left.
      const message = messageOf(error);
      console.warn(`[velk/local-fonts] could not register ${postscriptName}: ${message}`);
    }
  }
  return faces.length > 0 ? faces : null;
}

import * as z from "zod/mini";
import {
  clampStillQuality,
  STILL_EXPORT_DEFAULTS,
  STILL_FORMATS,
  STILL_SCALES,
  type StillImageSettings,
} from "./still-settings";

const MODE = z.enum(["video", "image"]);
export type ExportMode = z.infer<typeof MODE>;

const IMAGE = z.object({
  format: z.catch(z.enum(STILL_FORMATS), STILL_EXPORT_DEFAULTS.format),
  scale: z.catch(z.literal(STILL_SCALES), STILL_EXPORT_DEFAULTS.scale),
  transparent: z.catch(z.boolean(), STILL_EXPORT_DEFAULTS.transparent),
  quality: z.pipe(z.unknown(), z.transform(clampStillQuality)),
});

/** What a project remembers of its exports on this device. */
const PREFS = z.object({
  image: z.catch(IMAGE, STILL_EXPORT_DEFAULTS),
  /** Scenes, by key, that were last exported in the less obvious way. */
  modes: z.catch(z.record(z.string(), z.catch(z.nullable(MODE), null)), {}),
});
export interface ExportPrefs {
  image: StillImageSettings;
  modes: Record<string, ExportMode>;
}

export function parseExportPrefs(text: string | null | undefined): ExportPrefs {
  let stored: unknown;
  try {
    stored = JSON.parse(text || "{}");
  } catch {
    // Nothing that could be kept.
  }
  const { image, modes } = PREFS.safeParse(stored).data ?? PREFS.parse({});
  const known = Object.entries(modes).flatMap(([scene, mode]) => (mode ? [[scene, mode] as const] : []));
  return { image: { ...image }, modes: Object.fromEntries(known) };
}

const storageKey = (projectId: string) => `velk:export-image:${projectId}`;

export function readExportPrefs(projectId: string): ExportPrefs {
  try {
    return parseExportPrefs(localStorage.getItem(storageKey(projectId)));
  } catch {
    return parseExportPrefs(null);
  }
}

/** Where storage is full or forbidden, the choice lasts as long as the page. */
export function writeExportPrefs(projectId: string, prefs: ExportPrefs): void {
  try {
    localStorage.setItem(storageKey(projectId), JSON.stringify(prefs));
  } catch {
    // See above.
  }
}

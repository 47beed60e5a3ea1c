import {
  clampStillQuality,
  STILL_EXPORT_DEFAULTS,
  STILL_FORMATS,
  STILL_SCALES,
  type StillImageSettings,
} from "./still-settings";

export type ExportMode = "video" | "image";

/** What a project remembers of its exports on this device. */
export interface ExportPrefs {
  image: StillImageSettings;
  /** Scenes, by key, that were last exported in the less obvious way. */
  modes: Record<string, ExportMode>;
}

const recordOf = (value: unknown): Record<string, unknown> =>
  value && typeof value === "object" ? (value as Record<string, unknown>) : {};

const oneOf = <Value>(list: readonly Value[], value: unknown, otherwise: Value): Value =>
  list.includes(value as Value) ? (value as Value) : otherwise;

export function parseExportPrefs(text: string | null | undefined): ExportPrefs {
  let stored: unknown;
  try {
    stored = JSON.parse(text || "{}");
  } catch {
    // Nothing that could be kept.
  }
  const { image, modes } = recordOf(stored);
  const { format, scale, transparent, quality } = recordOf(image);
  return {
    image: {
      format: oneOf(STILL_FORMATS, format, STILL_EXPORT_DEFAULTS.format),
      scale: oneOf(STILL_SCALES, scale, STILL_EXPORT_DEFAULTS.scale),
      transparent: typeof transparent === "boolean" ? transparent : STILL_EXPORT_DEFAULTS.transparent,
      quality: clampStillQuality(quality),
    },
    modes: Object.fromEntries(
      Object.entries(recordOf(modes)).filter(([, mode]) => mode === "image" || mode === "video"),
    ) as ExportPrefs["modes"],
  };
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

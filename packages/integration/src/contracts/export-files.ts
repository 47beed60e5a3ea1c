export type ExportFormat = "mp4" | "webm" | "ogg" | "mov" | "gif";
export type StillFormat = "png" | "jpg" | "webp";

export interface ExportFile {
  /** As save dialogs call it. */
  name: string;
  mime: string;
  /** How names of such files end, the usual way first. */
  endings: readonly [string, ...string[]];
}

/** What everybody has to know of the files that exports write. */
export const EXPORT_FILES: Record<ExportFormat | StillFormat, ExportFile> = {
  mp4: { name: "MPEG-4 Video", mime: "video/mp4", endings: ["mp4"] },
  webm: { name: "WebM Video", mime: "video/webm", endings: ["webm"] },
  ogg: { name: "Ogg Audio", mime: "audio/ogg", endings: ["ogg"] },
  mov: { name: "QuickTime Movie", mime: "video/quicktime", endings: ["mov"] },
  gif: { name: "GIF Image", mime: "image/gif", endings: ["gif"] },
  png: { name: "PNG Image", mime: "image/png", endings: ["png"] },
  jpg: { name: "JPEG Image", mime: "image/jpeg", endings: ["jpg", "jpeg"] },
  webp: { name: "WebP Image", mime: "image/webp", endings: ["webp"] },
};

export const isExportFile = (format: unknown): format is keyof typeof EXPORT_FILES =>
  typeof format === "string" && Object.hasOwn(EXPORT_FILES, format);

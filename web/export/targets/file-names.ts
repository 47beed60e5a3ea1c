/** A name that every file system takes, without an extension. */
export function sanitizeFileStem(name: string, fallback = "Export"): string {
  const stem = name
    .normalize("NFKC")
    .replace(/[\\/:*?"<>|]+/g, "-")
    // Line breaks and tabs count as control characters, not as white space.
    .replace(/\p{Cc}+/gu, "-")
    .replace(/\s+/g, " ")
    .replace(/-{2,}/g, "-")
    .replace(/^[\s.-]+|[\s.-]+$/g, "");
  return stem || fallback;
}

export const imageFileName = (stem: string, scale: number, extension: string): string =>
  scale > 1 ? `${stem}@${scale}x.${extension}` : `${stem}.${extension}`;

export function splitFileName(name: string): { stem: string; ext: string } {
  const dot = name.lastIndexOf(".");
  return dot > 0 ? { stem: name.slice(0, dot), ext: name.slice(dot + 1) } : { stem: name, ext: "" };
}

/** The name itself, or with " (2)" and so on where that is taken. */
export function freeFileName(name: string, isTaken: (name: string) => boolean): string {
  if (!isTaken(name)) return name;
  const { stem, ext } = splitFileName(name);
  const numbered = (count: number) => `${stem} (${count})${ext && `.${ext}`}`;
  for (let count = 2; count <= 9999; count++) if (!isTaken(numbered(count))) return numbered(count);
  return numbered(Date.now());
}

/** Names as file systems that ignore case compare them. */
export function caseInsensitiveNameSet(names: Iterable<string> = []) {
  const held = new Set([...names].map((name) => name.toLowerCase()));
  return {
    has: (name: string) => held.has(name.toLowerCase()),
    add: (name: string) => void held.add(name.toLowerCase()),
  };
}

export const lastPathComponent = (path: string): string => path.split("/").findLast(Boolean) ?? path;

const FILM_TYPES: Record<string, string> = { mp4: "video/mp4", webm: "video/webm", mov: "video/quicktime" };
export const mimeForFileName = (name: string): string =>
  FILM_TYPES[splitFileName(name).ext.toLowerCase()] ?? "application/octet-stream";

const STILL_TYPES = { png: "image/png", jpg: "image/jpeg", webp: "image/webp" } as const;
export const stillFormatMime = (format: keyof typeof STILL_TYPES): string => STILL_TYPES[format];

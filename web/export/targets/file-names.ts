import { EXPORT_FILES, type StillFormat } from "@contracts/export-files";
import { splitGraphemes } from "@ground/basics";

/** Most file systems take 255 bytes; so much of that stays for a number, and for a picture's scale. */
const LONGEST_NAME = 255 - 17;
const LONGEST_EXTENSION = 16;

/** They would show "exe.png" where the name ends in "gnp.exe". */
const DIRECTION_MARKS = /\p{Bidi_Control}/gu;
/** Names of devices on some systems, whatever follows after a dot. */
const DEVICE_NAME = /^(con|prn|aux|nul|conin\$|conout\$|(com|lpt)[\d¹²³])(?=\.|$)/i;

const bytesOf = (text: string) => new TextEncoder().encode(text).length;

function fitStem(stem: string, longest: number): string {
  let fitting = stem.replace(DEVICE_NAME, "_$&");
  if (bytesOf(fitting) <= longest) return fitting;
  const letters = splitGraphemes(fitting);
  let bytes = 0;
  const end = letters.findIndex((letter) => (bytes += bytesOf(letter)) > longest);
  fitting = letters.slice(0, end).join("");
  return fitting.replace(/[\s.-]+$/, "");
}

/** A name that every file system takes, without an extension. */
export function sanitizeFileStem(name: string, fallback = "Export"): string {
  const stem = name
    .replace(DIRECTION_MARKS, "")
    .normalize("NFKC")
    .replace(/[\\/:*?"<>|]+/g, "-")
    // Line breaks and tabs count as control characters, not as white space.
    .replace(/\p{Cc}+/gu, "-")
    .replace(/\s+/g, " ")
    .replace(/-{2,}/g, "-")
    .replace(/^[\s.-]+|[\s.-]+$/g, "");
  return fitStem(stem, LONGEST_NAME - LONGEST_EXTENSION) || fallback;
}

/**
 * The name of a file as every file system takes it, otherwise as it was. Empty where nothing of it is left. It is
 * no path, and never a hidden file.
 */
export function safeFileName(name: string): string {
  const plain = name
    .replace(DIRECTION_MARKS, "")
    .replace(/[\\/:*?"<>|\p{Cc}]/gu, "-")
    .replace(/^[\s.]+|[\s.]+$/g, "");
  const { stem, ext } = splitFileName(plain);
  if (bytesOf(ext) > LONGEST_EXTENSION) return fitStem(plain, LONGEST_NAME);
  return fitStem(stem, LONGEST_NAME - ext.length - 1) + (ext && `.${ext}`);
}

export const imageFileName = (stem: string, scale: number, extension: string): string =>
  scale > 1 ? `${stem}@${scale}x.${extension}` : `${stem}.${extension}`;

export function splitFileName(name: string): { stem: string; ext: string } {
  const dot = name.lastIndexOf(".");
  return dot > 0 ? { stem: name.slice(0, dot), ext: name.slice(dot + 1) } : { stem: name, ext: "" };
}

/** The name itself, or with " (2)" and so on where that is taken. */
export function freeFileName(name: string, isTaken: (name: string) => boolean, first = 2): string {
  if (!isTaken(name)) return name;
  const { stem, ext } = splitFileName(name);
  const numbered = (count: number) => `${stem} (${count})${ext && `.${ext}`}`;
  for (let count = first; count <= 9999; count++) if (!isTaken(numbered(count))) return numbered(count);
  return numbered(Date.now());
}

export interface NameSet {
  has(name: string): boolean;
  add(name: string): void;
}

/** Names as file systems compare them that ignore case and how a letter is put together. */
export function caseInsensitiveNameSet(names: Iterable<string> = []): NameSet {
  const keyOf = (name: string) => name.normalize("NFC").toLowerCase();
  const held = new Set([...names].map(keyOf));
  return { has: (name) => held.has(keyOf(name)), add: (name) => void held.add(keyOf(name)) };
}

export const lastPathComponent = (path: string): string => path.split("/").findLast(Boolean) ?? path;

const FILM_TYPES: Record<string, string> = { mp4: "video/mp4", webm: "video/webm", mov: "video/quicktime" };
export const mimeForFileName = (name: string): string =>
  FILM_TYPES[splitFileName(name).ext.toLowerCase()] ?? "application/octet-stream";

export const stillFormatMime = (format: StillFormat): string => EXPORT_FILES[format].mime;

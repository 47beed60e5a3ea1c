import { extensionOfMediaType } from "@ground/desktop";

/** Types that only projects hold as files. */
const MORE_EXTENSIONS: Record<string, string> = {
  "application/x-subrip": ".srt",
  "image/bmp": ".bmp",
  "image/heif": ".heif",
  "image/jpg": ".jpg",
  "image/tiff": ".tiff",
  "text/javascript": ".js",
  "text/vtt": ".vtt",
  "video/mp2t": ".ts",
  "video/ogg": ".ogv",
};

/** The extension, with its dot, that a file of a type gets; empty when there is no usual one. */
export const extensionForMimeType = (mimeType: string): string =>
  extensionOfMediaType(mimeType) || (MORE_EXTENSIONS[mimeType.split(";", 1)[0]!.trim().toLowerCase()] ?? "");

/** The rate at which a folder of numbered pictures plays until the person changes it. */
export const SEQUENCE_FRAME_RATE = 30;

const FRAME_PICTURE = /^[^.].*\.(png|jpe?g|webp|avif|gif|bmp)$/i;
const numericOrder = new Intl.Collator("en", { numeric: true });

/** The pictures of a sequence's folder in play order: import and playback must agree on them. */
export async function listFramePictures(
  directory: FileSystemDirectoryHandle,
): Promise<FileSystemFileHandle[]> {
  const frames: FileSystemFileHandle[] = [];
  for await (const entry of directory.values()) {
    if (entry.kind === "file" && FRAME_PICTURE.test(entry.name)) frames.push(entry as FileSystemFileHandle);
  }
  return frames.sort((a, b) => numericOrder.compare(a.name, b.name));
}

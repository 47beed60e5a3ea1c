/** The file-name extension, with its dot, that a stored or downloaded file of a type gets. */
const EXTENSIONS: Record<string, string> = {
  "image/png": ".png",
  "image/jpeg": ".jpg",
  "image/jpg": ".jpg",
  "image/webp": ".webp",
  "image/gif": ".gif",
  "image/avif": ".avif",
  "image/bmp": ".bmp",
  "image/tiff": ".tiff",
  "image/heic": ".heic",
  "image/heif": ".heif",
  "image/svg+xml": ".svg",
  "image/x-icon": ".ico",
  "video/mp4": ".mp4",
  "video/quicktime": ".mov",
  "video/webm": ".webm",
  "video/x-matroska": ".mkv",
  "video/mp2t": ".ts",
  "video/ogg": ".ogv",
  "audio/mp4": ".m4a",
  "audio/mpeg": ".mp3",
  "audio/wav": ".wav",
  "audio/x-wav": ".wav",
  "audio/ogg": ".ogg",
  "audio/webm": ".weba",
  "audio/aac": ".aac",
  "audio/flac": ".flac",
  "application/json": ".json",
  "application/x-subrip": ".srt",
  "application/zip": ".zip",
  "application/pdf": ".pdf",
  "text/vtt": ".vtt",
  "text/javascript": ".js",
  "text/plain": ".txt",
  "text/html": ".html",
};

/** Empty for a type without a known extension; parameters such as codecs are ignored. */
export function extensionForMimeType(mimeType: string): string {
  return EXTENSIONS[mimeType.split(";")[0]!.trim().toLowerCase()] ?? "";
}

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

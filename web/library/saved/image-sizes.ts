import { getAssetAspectRatio, getThumbnailSize, type LibraryFileRow } from "@document/store";
import type { LibraryEntry } from "../assets/entries";

/** Width by height of pictures that this page has seen, by the files' keys. */
const seen = new Map<string, number>();
const USUAL = 16 / 9;

export function rememberAspectRatio(path: string, width: number, height: number): number | null {
  if (!(width > 0 && height > 0)) return null;
  seen.set(path, width / height);
  return width / height;
}

/** The shape in which a file is shown before its picture is there. */
export function resolveAspectRatio(row: LibraryFileRow, kind: LibraryEntry["kind"]): number {
  const size = getThumbnailSize(row);
  if (kind !== "IMAGE" && kind !== "VIDEO") return USUAL;
  return seen.get(row.path) ?? (size ? size.width / size.height : (getAssetAspectRatio(row) ?? USUAL));
}

/** Loads the small pictures of images whose shape nobody knows yet, all at once. What can't be loaded is left out. */
export async function probeImageSizes(
  entries: readonly Pick<LibraryEntry, "kind" | "row">[],
  signal: AbortSignal,
): Promise<void> {
  const probe = async (row: LibraryFileRow) => {
    const image = new Image();
    const stop = () => {
      image.src = "";
    };
    signal.addEventListener("abort", stop, { once: true });
    try {
      image.src = row.thumb_url!;
      await image.decode();
      rememberAspectRatio(row.path, image.naturalWidth, image.naturalHeight);
    } catch {
      signal.throwIfAborted();
    } finally {
      signal.removeEventListener("abort", stop);
    }
  };
  const isUnknown = (row: LibraryFileRow) => !seen.has(row.path) && !getThumbnailSize(row);
  const images = entries.flatMap(({ kind, row }) => (kind === "IMAGE" && row?.thumb_url ? [row] : []));
  await Promise.all(images.filter(isUnknown).map(probe));
}

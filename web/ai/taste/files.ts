/*
 * Gets references out of the library: as downloaded files, as a picture on the clipboard, or into
 * the browser's cache ahead of time. Downloads and copies both read the media through one fetch
 * that turns a bad HTTP status into an error, and their callers turn errors into toasts.
 * Preloading goes its own way and fails silently, since nobody has asked for it.
 */
import type { TasteItem } from "@contracts/taste";
import { downloadFile } from "@ground/desktop";
import { tellFailure, toast, userFacingErrorMessage } from "@ui/kit";

/** The name under which a reference is saved. */
export function referenceFileName({ id, url, measures }: TasteItem): string {
  const name = measures.file?.trim();
  if (name) return name;
  // Takes the last ending of the last part of the path: “media/clip.v2.mp4?size=1” gives “mp4”. A
  // name without a dot gives undefined, and then the file ends in “bin”, as it does for endings of
  // more than five characters.
  const ending = url.split(/[?#]/)[0]!.split("/").at(-1)!.split(".").slice(1).at(-1);
  return `${id}.${ending && ending.length <= 5 ? ending : "bin"}`;
}

async function readMedia(address: string): Promise<Blob> {
  const answer = await fetch(address);
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
  return answer.blob();
}

export const downloadReference = async (item: TasteItem): Promise<void> =>
  downloadFile(await readMedia(item.url), referenceFileName(item));

/**
 * Goes one by one, and a failure is told for its own file without stopping the rest.
 */
export async function downloadReferences(items: readonly TasteItem[]): Promise<void> {
  let done = 0;
  for (const item of items) {
    try {
      await downloadReference(item);
      done++;
    } catch (error) {
      const description = userFacingErrorMessage(error);
      toast.error(`${referenceFileName(item)} didn’t download`, { description });
    }
  }
  // A single download gets no message of success; its failure is still told above.
  if (items.length > 1 && done > 0) toast.success(`Downloaded ${done} ${done === 1 ? "file" : "files"}`);
}

/**
 * Draws the picture anew at its full size, so that whatever format it came in, the clipboard gets
 * PNG.
 */
async function readAsPng(address: string): Promise<Blob> {
  const picture = await createImageBitmap(await readMedia(address));
  const canvas = new OffscreenCanvas(picture.width, picture.height);
  canvas.getContext("2d")!.drawImage(picture, 0, 0);
  picture.close();
  return canvas.convertToBlob({ type: "image/png" });
}

/** Puts a reference on the clipboard; of a video the picture that stands for it. */
async function copyReferencePicture({ kind, url, thumb_url }: TasteItem): Promise<void> {
  if (typeof ClipboardItem === "undefined" || !navigator.clipboard?.write) {
    throw new Error("This browser cannot copy pictures");
  }
  const isVideo = kind === "video";
  if (isVideo && !thumb_url) throw new Error("This video has no cover frame yet");
  // Browsers take a picture that is still to come, but only in the moment of the click.
  await navigator.clipboard.write([new ClipboardItem({ "image/png": readAsPng(isVideo ? thumb_url : url) })]);
  toast.success(
    isVideo ? "Copied the cover frame" : "Copied",
    isVideo ? { description: "A video can’t go on the clipboard. Use Download to get the file." } : undefined,
  );
}

export const copyWithToast = (item: TasteItem): Promise<void> =>
  copyReferencePicture(item).catch(tellFailure("Couldn’t copy"));

const preloaded = new Set<string>();

/** Lets a reference load before somebody looks at it. */
export function preloadReference({ kind, url }: TasteItem): void {
  if (preloaded.has(url)) return;
  // Noted before the load ends, so that a second call meanwhile doesn't start another. A load that
  // fails is forgotten and can be tried again.
  preloaded.add(url);
  const forget = () => void preloaded.delete(url);
  if (kind === "video") {
    void fetch(url, { priority: "low" })
      .then((answer) => answer.blob())
      .catch(forget);
    return;
  }
  const picture = new Image();
  picture.src = url;
  picture.decode().catch(forget);
}

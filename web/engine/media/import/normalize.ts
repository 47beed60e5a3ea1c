import { inspectMp4Timeline, repairMp4Timeline } from "./mp4-timeline";
import { isHeic, normalizeImageFile } from "./normalize-image";
import { notices } from "./notices";

const isMp4 = (file: File) =>
  /^video\/(mp4|quicktime|x-m4v)/i.test(file.type) || (!file.type && /\.(mp4|mov|m4v)$/i.test(file.name));

/**
 * The file that import should take in place of a given one: photos that the page can show at a size it can
 * handle, videos that play everywhere alike. The very same file when there is nothing to do.
 */
export async function normalizeImportedFile(file: File): Promise<File> {
  if (isMp4(file)) {
    if (!(await inspectMp4Timeline(file)).suspect) return file;
    const repaired = await repairMp4Timeline(file);
    if (repaired) {
      notices.success("Fixed a timing issue in a video", "It now plays the same everywhere.");
      return repaired;
    }
    notices.warning(
      "This video has an unusual timeline",
      "It may play inconsistently. Re-exporting it as a standard MP4 is safer.",
    );
    return file;
  }
  if (!isHeic(file) && !file.type.startsWith("image/")) return file;
  const image = await normalizeImageFile(file);
  if (image !== file && isHeic(file)) {
    notices.success(
      "Converted an iPhone photo",
      `${file.name} is HEIC, which browsers can’t show, so it was imported as JPEG.`,
    );
  }
  return image;
}

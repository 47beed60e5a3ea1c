import { type Notices, notices } from "@ground/page";
import { filmOfAnimatedPicture } from "./animated-picture";
import { subtitleTypeOf } from "./mime";
import { inspectMp4Timeline, repairMp4Timeline } from "./mp4-timeline";
import { imageTypeOf, normalizeImageFile } from "./normalize-image";
import { playableFile } from "./playable";
import { normalizeSubtitleFile } from "./subtitle-text";
import { normalizeSvgFile } from "./svg";
import { hasUnreadSound, isTransportStream, unwrapTransportStream } from "./transport-stream";

const isMp4 = (file: File) =>
  /^video\/(mp4|quicktime|x-m4v)/i.test(file.type) || (!file.type && /\.(mp4|mov|m4v)$/i.test(file.name));

const isFilm = ({ name, type }: File) =>
  type.startsWith("video/") || /\.(mp4|mov|m4v|mkv|avi|wmv|asf|mpe?g|vob|m?ts|m2ts|mxf|3gp|ogv)$/i.test(name);

type Tell = Pick<Notices, "success" | "warning">;

/** Nobody should wonder about an empty or silent layer. */
export const tellUnplayable = (tell: Tell, parts: readonly ("picture" | "sound")[], name: string) =>
  tell.warning(
    `The ${parts.join(" and ")} of a file can’t be played here`,
    `This device can’t decode all of ${name}. Convert it to MP4 with H.264 and AAC.`,
  );

/**
 * The file that import should take in place of a given one: photos that the page can show at a size it can
 * handle, films that play everywhere alike, also of pictures that move, unless `isStill` asks for a picture. The very same
 * file when there is nothing to do.
 */
export async function normalizeImportedFile(
  file: File,
  tell: Tell = notices,
  isStill = false,
): Promise<File> {
  if (subtitleTypeOf(file.name, file.type)) return normalizeSubtitleFile(file);
  const playable = isFilm(file) ? await playableFile(file) : file;
  if (playable !== file) {
    tell.success("Converted a film", `${file.name} can’t be played here as it is, so it was converted.`);
    return playable;
  }
  if (isFilm(file) && (await isTransportStream(file))) {
    if (await hasUnreadSound(file)) tellUnplayable(tell, ["sound"], file.name);
    return unwrapTransportStream(file);
  }
  if (isMp4(file)) {
    if (!(await inspectMp4Timeline(file)).suspect) return file;
    const repaired = await repairMp4Timeline(file);
    if (repaired) {
      tell.success("Fixed a timing issue in a video", "It now plays the same everywhere.");
      return repaired;
    }
    tell.warning(
      "This video has an unusual timeline",
      "It may play inconsistently. Re-exporting it as a standard MP4 is safer.",
    );
    return file;
  }
  const type = await imageTypeOf(file);
  if (!type) return file;
  const film = await filmOfAnimatedPicture(file, type, isStill);
  if (film && film !== file) return film;
  if (!film)
    tell.warning("Only the first picture of a file is shown", `${file.name} moves, but stands still here.`);
  const image =
    type === "image/svg+xml" ? await normalizeSvgFile(file, tell) : await normalizeImageFile(file, type);
  if (type === "image/heic") {
    tell.success(
      "Converted an iPhone photo",
      `${file.name} is HEIC, which browsers can’t show, so it was imported as JPEG.`,
    );
  }
  const { name, lastModified } = file;
  // Files whose name tells nothing, or something wrong, have no type to go by.
  const isLabelled = image !== file || /^image\/(?!hei[cf])/i.test(file.type);
  return isLabelled ? image : new File([file], name, { type, lastModified });
}

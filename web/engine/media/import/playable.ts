import { MAIN_CHANNELS } from "@contracts/channels";
import { DesktopFileHandle, desktopBridge, mainBridgeClient } from "@engine/desktop";
import { listUnplayable, probeMediaFile } from "./probe";

/** Films of DVDs and old cameras can't be opened here at all, or seem to hold a sound alone. */
async function isPictureShown(film: File): Promise<boolean> {
  try {
    const hasPicture = (await probeMediaFile(film, "video/mp4")).type === "VIDEO";
    return hasPicture && !(await listUnplayable(film)).includes("picture");
  } catch {
    return false;
  }
}

/**
 * A film whose picture can't be played here, such as ProRes, as one that can, where the desktop application has an encoder;
 * else the very same file.
 */
export async function playableFile(file: File): Promise<File> {
  const path = desktopBridge()?.getPathForFile(file);
  if (!path || (await isPictureShown(file))) return file;
  const copy = await mainBridgeClient.call(MAIN_CHANNELS.MEDIA_MAKE_PLAYABLE, { path }).catch((error) => {
    // It stays as it is, for other devices may play it.
    console.warn("[velk] A film could not be converted.", error);
    return null;
  });
  if (!copy) return file;
  const { name, lastModified } = file;
  const ending = copy.slice(copy.lastIndexOf("."));
  const made = await new DesktopFileHandle(copy).getFile();
  // Under the name and time of the original, by which it is known when it comes again.
  return new File([made], name.replace(/\.[^.]+$/, "") + ending, { type: made.type, lastModified });
}

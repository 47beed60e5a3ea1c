import { MAIN_CHANNELS } from "@contracts/channels";
import { DesktopFileHandle, desktopBridge, mainBridgeClient } from "@ground/desktop";
import { listUnplayable, probeMediaFile } from "./probe";
import { hasUnreadSound } from "./transport-stream";

/** What of a film can't be played here, if only its sound. */
async function findUnplayed(film: File): Promise<"picture" | "sound" | null> {
  try {
    if ((await probeMediaFile(film, "video/mp4")).type !== "VIDEO") return "picture";
    const [unplayed = null] = await listUnplayable(film);
    return unplayed ?? ((await hasUnreadSound(film)) ? "sound" : null);
  } catch {
    // Films of DVDs and old cameras can't be opened here at all, or seem to hold a sound alone.
    return "picture";
  }
}

/**
 * A film that can't be played here, such as ProRes, as one that can, where the desktop application has an encoder;
 * else the very same file.
 */
export async function playableFile(file: File): Promise<File> {
  const path = desktopBridge()?.getPathForFile(file);
  const unplayed = path && (await findUnplayed(file));
  if (!unplayed) return file;
  const keepsPicture = unplayed === "sound";
  const copy = await mainBridgeClient
    .call(MAIN_CHANNELS.MEDIA_MAKE_PLAYABLE, { path, keepsPicture })
    .catch((error) => {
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

import { MAIN_CHANNELS } from "@contracts/channels";
import { DesktopFileHandle, desktopBridge, mainBridgeClient } from "@engine/desktop";
import { listUnplayable } from "./probe";

/**
 * A film whose picture can't be played here, such as ProRes, as one that can, where the desktop application has an encoder;
 * else the very same file.
 */
export async function playableFile(file: File): Promise<File> {
  const path = desktopBridge()?.getPathForFile(file);
  const unplayable = path ? await listUnplayable(file).catch(() => null) : null;
  if (!path || !unplayable?.includes("picture")) return file;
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

/** What a person is told, word for word, when a folder cannot fill a template. */
class FolderRefusal extends Error {
  override readonly name = "FolderRefusal";
}

/** Images of a template that show another frame are written as this and the frame's key. */
const FRAME_REFERENCE = "frame:";

export const referencedFrameKey = (image: unknown): string | null =>
  typeof image === "string" && image.startsWith(FRAME_REFERENCE) ? image.slice(FRAME_REFERENCE.length) : null;
export const frameReference = (key: string): string => `${FRAME_REFERENCE}${key}`;

/** Imports the media of a folder one after another, in their order. */
export async function importFolderMedia<Medium>(
  media: readonly Medium[],
  importMedium: (medium: Medium) => Promise<string>,
): Promise<string[]> {
  if (!media.length) throw new FolderRefusal("This folder has no images or videos to use.");
  const ids: string[] = [];
  for (const medium of media) ids.push(await importMedium(medium));
  return ids;
}

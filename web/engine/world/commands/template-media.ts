/** What a person is told, word for word, when a folder cannot fill a template. */
class FolderRefusal extends Error {
  override readonly name = "FolderRefusal";
}

/** Parameters that hold one entry for each image of a template. */
const PER_IMAGE_PARAMS = [
  "__velkHiddenImageSlots",
  "__velkSlotCrops",
  "__velkSlotTrims",
  "__velkSlotTints",
  "__velkSlotLooks",
];

export interface TemplateContent {
  images: readonly string[];
  params: Record<string, unknown>;
}

/** Takes images out of a template together with what was set for each; null when none of them is in it. */
export function removeTemplateImages(
  { images, params }: TemplateContent,
  removed: readonly unknown[],
): TemplateContent | null {
  const gone = images.flatMap((image, at) => (removed.includes(image) ? [at] : []));
  if (!gone.length) return null;
  const keep = (_entry: unknown, at: number) => !gone.includes(at);
  const left = { ...params };
  for (const name of PER_IMAGE_PARAMS) {
    const list = params[name];
    if (Array.isArray(list)) left[name] = list.filter(keep);
  }
  return { images: images.filter(keep), params: left };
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

import { settleEdits } from "@canvas/gestures";
import type { EditorWorld } from "@document/world/core";
import { createSlots } from "@ground/basics";
import { notices } from "@ground/page";
import { ASSET_DRAG_TYPE } from "@library/tiles";
import {
  type AssetRecord,
  endOfFilm,
  fileFromDataTransferItem,
  importMediaFiles,
} from "@picture/media/import";

/** Brings an asset of a library into the project when it is used there for the first time. */
export const libraryAssets = createSlots<{
  pull: (world: EditorWorld, id: string) => Promise<AssetRecord | null>;
}>("library assets", { pull: async () => null });
/** Whether a drag brings files or media, which is all that can be told before it is dropped. */
export const carriesMedia = ({ dataTransfer }: DragEvent): boolean =>
  ["Files", ASSET_DRAG_TYPE].some((type) => dataTransfer?.types.includes(type));

export const reportImportFailure = (error: unknown): void =>
  notices.error("Couldn’t import media", notices.explain(error));

/**
 * The media of a drop that become layers of a frame, the undermost first, as `importDroppedMedia` gives them. Null where
 * there is no frame yet.
 */
export async function readDroppedMedia(
  world: EditorWorld,
  data: DataTransfer,
  frame: number | null,
): Promise<AssetRecord[]> {
  // As a press does: what is dropped waits for a text or name under edit, and would not be seen.
  settleEdits(world);
  // The next key is for what was dropped, not for the panel that it was dragged out of.
  world.canvas?.focus({ preventScroll: true });
  const assets = await importDroppedMedia(world, data);
  // Under a film nobody could read its subtitles. Music ends with the film that is there, and not with a photo that comes
  // along; where there is none, with what makes one now.
  const musicRank = frame !== null && endOfFilm(world, frame) > 0 ? 0 : 2;
  const rankOf = ({ type }: AssetRecord) => (type === "AUDIO" ? musicRank : type === "TRANSCRIPT" ? 3 : 1);
  return assets.sort((one, other) => rankOf(one) - rankOf(other));
}

/**
 * The media of a drop, imported into the project. What can't be imported is told to the person. Call it while the
 * drop event is handled, and wait afterwards: the browser empties the transfer once the event is over.
 */
export async function importDroppedMedia(world: EditorWorld, data: DataTransfer): Promise<AssetRecord[]> {
  const ids = data.getData(ASSET_DRAG_TYPE).split(",").filter(Boolean);
  // A dragged tile also carries its picture as a file.
  const items = ids.length ? [] : [...data.items].filter(({ kind }) => kind === "file");
  const imported = importMediaFiles(world, items.map(fileFromDataTransferItem));
  const assets: AssetRecord[] = [];
  for (const id of ids) {
    // One file that can't be had keeps none of the others back.
    const pull = async () =>
      id.startsWith("lib:") ? await libraryAssets.pull(world, id).catch(reportImportFailure) : null;
    const asset = world.assets.get(id) ?? (await pull());
    if (asset) assets.push(asset);
  }
  return [...assets, ...(await imported)];
}

import { downloadFile } from "@engine/desktop";
import { updateAssetRecords } from "@engine/media/import";
import { type AssetRecord, readAssetFile } from "@engine/media/source";
import type { EditorWorld } from "@engine/world/core";
import { toast, userFacingErrorMessage } from "@ui/kit";

/** Gives a file of the project another name; an empty or unchanged one does nothing. */
export async function renameProjectAsset(
  world: EditorWorld,
  asset: AssetRecord,
  newName: string,
): Promise<void> {
  const name = newName.trim();
  if (!name || name === asset.name) return;
  await updateAssetRecords(world, [{ ...asset, name }]);
}

/** Saves a file of the project through the page's downloads. */
export async function downloadAssetFile(asset: AssetRecord): Promise<void> {
  try {
    await downloadFile(await readAssetFile(asset), asset.name);
  } catch (error) {
    toast.error("Couldn’t download", { description: userFacingErrorMessage(error) });
  }
}

import { downloadFile } from "@engine/desktop";
import { updateAssetRecords } from "@engine/media/import";
import { type AssetRecord, readAssetFile } from "@engine/media/source";
import type { EditorWorld } from "@engine/world/core";
import { toast } from "@ui/kit";

/** What a notice says of a failure. */
export const failureText = (error: unknown): string =>
  error instanceof Error && error.message ? error.message : "Something went wrong. Please try again.";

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
    toast.error("Couldn’t download", { description: failureText(error) });
  }
}

import { type AssetRecord, readWholeFile } from "@document/sources";
import type { EditorWorld } from "@document/world/core";
import { downloadFile } from "@ground/desktop";
import { updateAssetRecords } from "@picture/media/import";
import { currentUser } from "@service/session";
import { tellFailure } from "@ui/kit";
import { listUploads } from "./uploads";

/** Names the same file alike in the account's library, if the person has it there. */
async function renameInLibrary(world: EditorWorld, assetId: string): Promise<void> {
  const key = currentUser() && (await listUploads(world)).find((upload) => upload.assetId === assetId)?.key;
  if (!key) return;
  const { libraryListingStore, renameLibraryRow } = await import("../account");
  const leave = libraryListingStore.mount();
  try {
    await libraryListingStore.refresh();
    const row = libraryListingStore.listing()?.rows.find(({ path }) => path === key);
    // It may have got yet another name meanwhile.
    const name = world.assets.get(assetId)?.name;
    if (row && name && row.name !== name) await renameLibraryRow(row.id, name);
  } finally {
    leave();
  }
}

/** Gives a file of the project another name; an empty or unchanged one does nothing. */
export async function renameProjectAsset(
  world: EditorWorld,
  asset: AssetRecord,
  newName: string,
): Promise<void> {
  const name = newName.trim();
  if (!name || name === asset.name) return;
  await updateAssetRecords(world, [{ id: asset.id, name }]);
  // The project has its name, whatever becomes of this.
  renameInLibrary(world, asset.id).catch((error) =>
    console.warn("[velk/media] library rename skipped:", error),
  );
}

/** Saves a file of the project through the page's downloads. */
export async function downloadAssetFile(asset: AssetRecord): Promise<void> {
  try {
    await downloadFile(await readWholeFile(asset), asset.name);
  } catch (error) {
    tellFailure("Couldn’t download")(error);
  }
}

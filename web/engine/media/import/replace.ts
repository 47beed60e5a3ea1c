import { DesktopFileHandle, openFilePicker } from "@engine/desktop";
import type { AssetRecord } from "@engine/media/source";
import { notices } from "@engine/page";
import { refreshAssetMedia } from "@engine/render/media";
import { getRemoteMapping, putRemoteMapping } from "@engine/store";
import type { EditorWorld } from "@engine/world/core";
import { templates } from "@engine/world/templates";
import { isOwnFile, storeAssetFile, writeFile } from "./files";
import { detectMimeType } from "./mime";
import { probeMediaFile } from "./probe";
import { saveAssetRecord } from "./records";

type SaveAsset = (world: EditorWorld, record: AssetRecord) => Promise<AssetRecord>;

/** What replacing needs; tests and other pages put their own in place. */
export interface ReplaceServices {
  pick(mimeType: string): Promise<(File | { getFile(): Promise<File> })[]>;
  detectMimeType(source: File): Promise<string | null>;
  saveAsset: SaveAsset;
}

const pageServices: ReplaceServices = {
  pick: async (mimeType) => (await openFilePicker(mimeType, false)) as (File | DesktopFileHandle)[],
  detectMimeType,
  saveAsset: saveAssetRecord,
};

/** What was read from the file: none of it may outlast the file. */
const FILE_FACTS = [
  "width",
  "height",
  "frameRate",
  "bitRate",
  "duration",
  "sampleRate",
  "channels",
  "velkGap",
] as const;

/** Lets the person choose another file of the same type for an asset. False when nothing was replaced. */
export async function replaceMediaFile(
  world: EditorWorld,
  asset: AssetRecord,
  services: Partial<ReplaceServices> = {},
): Promise<boolean> {
  const { pick, detectMimeType, saveAsset } = { ...pageServices, ...services };
  if (asset.type === "SEQUENCE") {
    // Its layers play a folder; a single picture would leave them empty.
    notices.info("An image sequence can’t be replaced", "Import the other folder and use it instead.");
    return false;
  }
  try {
    const [chosen] = await pick(asset.mimeType);
    if (!chosen) return false;
    const file = chosen instanceof File ? chosen : await chosen.getFile();
    if ((await detectMimeType(file)) !== asset.mimeType) {
      notices.error("This file is a different type", `Choose a ${asset.mimeType} file to replace it.`);
      return false;
    }
    const followTemplates = templates.followFile(world, asset.id);
    // Always a copy: nothing that is written to the asset later may reach the person's own file.
    const stored = await storeAssetFile(world.projectId, asset.id, asset.mimeType, file);
    try {
      const kept = await stored.handle.getFile();
      const record = { ...(world.assets.get(asset.id) ?? asset) };
      for (const fact of FILE_FACTS) delete record[fact];
      await saveAsset(world, {
        ...record,
        ...(await probeMediaFile(kept, asset.mimeType)),
        handle: stored.handle,
        hash: `${file.name}-${file.size}-${file.lastModified}`,
        size: kept.size,
        lastModified: kept.lastModified,
      });
    } catch (error) {
      await stored.discard();
      throw error;
    }
    refreshAssetMedia(world, asset.id);
    followTemplates();
    return true;
  } catch (error) {
    notices.error("Couldn’t replace the media", notices.explain(error));
    return false;
  }
}

/** Puts a file that was fetched again in the place of one that had gone missing. */
export async function writeRestoredMediaFile(
  world: EditorWorld,
  asset: AssetRecord,
  blob: Blob,
  saveAsset: SaveAsset = saveAssetRecord,
  onWritten: (handle: AssetRecord["handle"]) => void = () => {},
): Promise<void> {
  const incomplete = "The recovered media could not be written completely. Please retry.";
  if (blob.size === 0) throw new Error(incomplete);
  let { handle } = asset;
  const isThere = await handle?.getFile().then(
    () => true,
    () => false,
  );
  if (isThere && (await isOwnFile(handle))) await writeFile(handle as FileSystemFileHandle, blob);
  else if (handle?.createWritable || handle instanceof DesktopFileHandle) {
    // The record points at a file of the person's own, which recovery must leave alone.
    handle = (await storeAssetFile(world.projectId, asset.id, asset.mimeType, blob)).handle;
  } else throw new Error("This media record has no writable recovery file.");
  const file = await handle.getFile();
  if (file.size !== blob.size) throw new Error(incomplete);

  const mapping = await getRemoteMapping(world.projectId, asset.id);
  if (mapping && mapping.sourceHash === asset.hash) {
    await putRemoteMapping({
      ...mapping,
      cloudBytes: mapping.cloudBytes ?? asset.size ?? mapping.bytes,
      bytes: file.size,
      sourceModified: file.lastModified,
    });
  }
  onWritten(handle);
  const { velkGap: _gap, ...record } = asset;
  await saveAsset(world, { ...record, handle, size: file.size, lastModified: file.lastModified });
  refreshAssetMedia(world, asset.id);
}

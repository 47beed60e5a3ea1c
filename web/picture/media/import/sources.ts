import { type AssetRecord, readAssetFile } from "@document/sources";
import { type EditorWorld, hasComponent } from "@document/world/core";
import { DesktopFileHandle } from "@ground/desktop";
import { importMediaAsset } from "./import";

/** The media that a clip shows or plays; null for a layer without any. */
export function mediaSourceOf(world: EditorWorld, eid: number): AssetRecord | null {
  const { AssetId, Cache } = world.components;
  for (const holder of [eid, ...(Cache.fills[eid] ?? []).toReversed()]) {
    const asset = hasComponent(world, holder, AssetId) ? world.assets.get(AssetId[holder]!) : undefined;
    if (asset) return asset;
  }
  return null;
}

/** The asset for an id, an address or a path on disk; the latter two are imported. */
export async function resolveSource(world: EditorWorld, source: string): Promise<AssetRecord> {
  const known = world.assets.get(source);
  if (known) return known;
  const isPath = source.startsWith("/") || /^[a-z]:[\\/]/i.test(source);
  if (!isPath && !URL.canParse(source))
    throw new Error("This is no file of the project, no address and no full path.");
  return importMediaAsset(world, isPath ? new DesktopFileHandle(source) : source);
}

/** The file of an asset or of the asset with an id. Rejects when it isn't on this device. */
async function openAssetFile(world: EditorWorld, asset: AssetRecord | string): Promise<File> {
  const record = typeof asset === "string" ? world.assets.get(asset) : asset;
  if (!record) throw new Error("This file is no longer in the project.");
  return readAssetFile(record);
}

/** The same without a failure: null for a file that isn't here. */
export const localAssetFile = (world: EditorWorld, assetId: string): Promise<File | null> =>
  openAssetFile(world, assetId).catch(() => null);

import { type AssetRecord, markAssetsChanged, selectedAssets, setMediaSelection } from "@engine/media/source";
import { type ProjectDatabase, storedAsset } from "@engine/store";
import type { EditorWorld } from "@engine/world/core";
import { nanoid } from "nanoid";

/** Null in worlds that store nothing. */
export const databaseOf = async (world: EditorWorld): Promise<ProjectDatabase | null> =>
  (await world.store.db) as ProjectDatabase | null;

export function newAssetId(world: EditorWorld): string {
  let id = nanoid();
  while (world.assets.has(id)) id = nanoid();
  return id;
}

/** Puts the record into the project, on disk and for all who show its media. */
export async function saveAssetRecord(world: EditorWorld, record: AssetRecord): Promise<AssetRecord> {
  // On disk first: a record that can't be kept must not look imported.
  await (await databaseOf(world))?.put("assets", storedAsset(record));
  world.assets.set(record.id, record);
  markAssetsChanged(world);
  return record;
}

/** Exchanges records for changed ones with the same ids. */
export async function updateAssetRecords(world: EditorWorld, records: readonly AssetRecord[]): Promise<void> {
  if (records.length === 0) return;
  for (const record of records) world.assets.set(record.id, record);
  const selected = selectedAssets(world);
  if (records.some(({ id }) => selected.has(id))) {
    const entries = [...selected].map(([id, old]) => [id, world.assets.get(id) ?? old] as const);
    setMediaSelection(world, new Map(entries));
  }
  markAssetsChanged(world);
  const { queue } = world.store;
  for (const { id } of records) queue.scheduleMedia(world, "assets", id);
  await queue.flush();
}

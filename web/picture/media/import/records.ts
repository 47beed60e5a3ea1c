import { type AssetRecord, markAssetsChanged, selectedAssets, setMediaSelection } from "@document/sources";
import { type ProjectDatabase, storedAsset } from "@document/store";
import type { EditorWorld } from "@document/world/core";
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
  const database = await databaseOf(world);
  let saved = record;
  for (let before = world.assets.get(record.id); ; ) {
    // On disk first: a record that can't be kept must not look imported.
    await database?.put("assets", storedAsset(saved));
    const now = world.assets.get(record.id);
    if (now === before) break;
    // Renamed, moved or removed meanwhile: that holds.
    if (!now) {
      world.store.queue.scheduleMedia(world, "assets", record.id);
      return saved;
    }
    const old: object = before ?? {};
    const news = Object.entries(now).filter(([key, value]) => old[key as never] !== value);
    saved = { ...saved, ...Object.fromEntries(news) };
    before = now;
  }
  world.assets.set(record.id, saved);
  markAssetsChanged(world);
  return saved;
}

/** What is to change of a record. A field that is undefined goes. */
export type AssetChange = Pick<AssetRecord, "id"> & Partial<AssetRecord>;

/**
 * Changes records as they are now: whoever asks may have looked at them before a file came, or got its name. Those that
 * are gone stay so.
 */
export async function updateAssetRecords(world: EditorWorld, changes: readonly AssetChange[]): Promise<void> {
  const records = changes.flatMap((change) => {
    const now = world.assets.get(change.id);
    if (!now) return [];
    const fields = Object.entries({ ...now, ...change }).filter(([, value]) => value !== undefined);
    return [Object.fromEntries(fields) as unknown as AssetRecord];
  });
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

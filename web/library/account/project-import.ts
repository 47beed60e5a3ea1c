import type { AssetRecord } from "@document/sources";
import type { LibraryFileRow } from "@document/store";
import { type EditorWorld, perWorld } from "@document/world/core";
import { perProject } from "@ground/basics";
import { importMediaAsset, whileImporting } from "@picture/media/import";
import { downloadMediaFile, linkAssetToLibrary, StudioApiError, signMediaUrls } from "@service/studio";
import { importKeyOf } from "../assets/entries";
import { listUploads } from "../assets/uploads";
import { libraryListingStore } from "./listing";

async function importLibraryAsset(
  world: EditorWorld,
  row: LibraryFileRow,
  signal?: AbortSignal,
): Promise<AssetRecord> {
  const hash = importKeyOf(row);
  const upload = (await listUploads(world)).find(({ key }) => key === row.path);
  const linked = upload && world.assets.get(upload.assetId);
  if (linked) return linked;
  const same = [...world.assets.values()].find((asset) => asset.hash === hash);
  if (same) return same;
  const address = (await signMediaUrls([row.path], { signal })).get(row.path);
  if (!address) {
    throw new StudioApiError("failed", "This file is no longer in your account.", { status: 403 });
  }
  const content = await downloadMediaFile(address, signal);
  const lastModified = Date.parse(row.created_at) || Date.now();
  const file = new File([content], row.name, { type: row.mime, lastModified });
  const asset = await importMediaAsset(world, file, { hash, name: row.name });
  await linkAssetToLibrary(world.projectId, asset, { key: row.path, url: row.url, bytes: row.size_bytes });
  return asset;
}

const pullsOf = perWorld(() => new Map<string, Promise<AssetRecord>>());

/**
 * The project's asset for a file of the account, which is loaded when the project doesn't have it yet. Who asks for a file
 * that is on its way gets the same asset; `signal` counts for the first one.
 */
export function pullLibraryAsset(
  world: EditorWorld,
  row: LibraryFileRow,
  signal?: AbortSignal,
): Promise<AssetRecord> {
  const pulls = pullsOf(world);
  const known = pulls.get(row.path);
  if (known) return known;
  const bring = () => importLibraryAsset(world, row, signal);
  // Nobody waits for the files of a project that no page shows.
  const pulling = (world.mode === "realtime" ? whileImporting(bring) : bring()).finally(() =>
    pulls.delete(row.path),
  );
  pulls.set(row.path, pulling);
  return pulling;
}

const offered = perProject(() => new Map<string, LibraryFileRow>());

/** Tells which files a drag carries that the project may not have yet, by the ids that it names. */
export function offerLibraryFiles(files: Iterable<readonly [id: string, row: LibraryFileRow]>): void {
  offered().clear();
  for (const [id, row] of files) offered().set(id, row);
}

/** The project's asset by its id, or for a file of the library by its id there; null when neither is known. */
export async function resolveProjectAsset(world: EditorWorld, id: string): Promise<AssetRecord | null> {
  if (!id.startsWith("lib:")) return world.assets.get(id) ?? null;
  const isMeant = (row: LibraryFileRow) => `lib:${row.id}` === id;
  const row = offered().get(id) ?? libraryListingStore.listing()?.rows.find(isMeant);
  return row ? pullLibraryAsset(world, row) : null;
}

import type { AssetRecord } from "@document/sources";
import { type LibraryFileRow, listMediaOfProject } from "@document/store";
import type { EditorWorld } from "@document/world/core";
import { createSlots } from "@ground/basics";
import { importMediaAsset, saveAssetRecord } from "@picture/media/import";
import { linkAssetToLibrary } from "@service/studio/media-upload";
import type { ClipboardAsset, PortablePayload } from "./payload";

/** The media library of the account, from which a project takes files that lie on other devices. */
export const accountMedia = createSlots<{
  /** Brings a file into the project and answers its asset. Rejects when it can't. */
  importLibraryAsset: (world: EditorWorld, row: LibraryFileRow) => Promise<AssetRecord>;
}>("account media", {
  importLibraryAsset: () => Promise.reject(new Error("There is no media library.")),
});

export interface PasteContext {
  /** The files that this device holds of the project they were copied in. */
  stored(): Promise<Map<string, AssetRecord>>;
}

export function createPasteContext({
  sourceProjectId,
}: Pick<PortablePayload, "sourceProjectId">): PasteContext {
  let stored: Promise<Map<string, AssetRecord>> | null = null;
  return { stored: () => (stored ??= listMediaOfProject(sourceProjectId)) };
}

const libraryRow = ({ name, mimeType, size, createdAt, remote }: ClipboardAsset): LibraryFileRow => ({
  id: remote!.key,
  path: remote!.key,
  name,
  mime: mimeType,
  url: remote!.url,
  thumb_url: null,
  size_bytes: remote!.bytes || size,
  folder_id: null,
  created_at: new Date(createdAt).toISOString(),
});

/** Takes over a file of another project on this device, with what is known of it. */
async function importStoredAsset(world: EditorWorld, known: AssetRecord, name: string): Promise<AssetRecord> {
  const { directoryHandle, handle, hash, transcript } = known;
  const asset = await importMediaAsset(world, directoryHandle ?? (await handle.getFile()), { hash, name });
  return transcript && !asset.transcript ? saveAssetRecord(world, { ...asset, transcript }) : asset;
}

/** This project's asset for one that was copied; null when its file can't be had. */
export async function resolvePastedAsset(
  world: EditorWorld,
  payload: Pick<PortablePayload, "sourceProjectId">,
  entry: ClipboardAsset,
  context: PasteContext,
): Promise<string | null> {
  const own = world.assets.get(entry.id);
  if (payload.sourceProjectId === world.projectId && own?.hash === entry.hash) return own.id;
  const same = [...world.assets.values()].find(({ hash }) => hash === entry.hash);
  if (same) return same.id;
  const { name, mimeType, lastModified, inline, remote } = entry;
  if (inline) {
    const file = new File([inline.text], name, { type: mimeType, lastModified });
    return (await importMediaAsset(world, file)).id;
  }
  // What lies on this device needs no download.
  try {
    const known = (await context.stored()).get(entry.id);
    if (known?.hash === entry.hash) {
      const asset = await importStoredAsset(world, known, name);
      if (remote) await linkAssetToLibrary(world.projectId, asset, remote);
      return asset.id;
    }
  } catch (error) {
    console.warn("[velk] portable paste: no local copy of", name, error);
  }
  if (!remote) return null;
  try {
    return (await accountMedia.importLibraryAsset(world, libraryRow(entry))).id;
  } catch (error) {
    console.warn("[velk] portable paste: the account doesn't give out", name, error);
    return null;
  }
}

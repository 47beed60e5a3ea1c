import { uploadFiles } from "@cloud/sync";
import { type AssetRecord, extensionForMimeType } from "@document/sources";
import {
  type DocumentSnapshot,
  type LibraryFileRow,
  listRemoteMappings,
  type RemoteMapping,
} from "@document/store";
import type { EditorWorld } from "@document/world/core";
import { pullLibraryAsset } from "@library/account";
import { linkAssetToLibrary, uploadAssetFile } from "@service/studio";
import { libraryKeyOf } from "../read/background";
import type { ImportFontFile, ImportLogo } from "../read/record";

/** The files of the person's library, as templates name them. */
export interface ImportLibrary {
  byId: Map<string, LibraryFileRow>;
  byPath: Map<string, LibraryFileRow>;
  /** Smaller copies of large pictures that projects of this import brought into the account, by import key. */
  copies: Map<string, RemoteMapping>;
}

export function indexLibrary(rows: readonly LibraryFileRow[]): ImportLibrary {
  return {
    byId: new Map(rows.map((row) => [row.id, row])),
    byPath: new Map(rows.map((row) => [row.path, row])),
    copies: new Map(),
  };
}

const findByAddress = ({ byPath }: ImportLibrary, url: string) => byPath.get(libraryKeyOf(url) ?? url);

export const findFontFile = (library: ImportLibrary, { url }: ImportFontFile): LibraryFileRow | undefined =>
  findByAddress(library, url);

/** The file of a logo in the library; one that lies in the template itself has none. */
export const findLogoFile = (
  library: ImportLibrary,
  { storageKey, src }: ImportLogo,
): LibraryFileRow | undefined =>
  (storageKey ? library.byPath.get(storageKey) : undefined) ?? findByAddress(library, src);

export const isInline = ({ src }: Pick<ImportLogo, "src">): boolean => /^data:/i.test(src);

/** The file of a logo. One that lies in the template itself goes into the library, which has it from then on. */
export async function resolveLogoFile(
  library: ImportLibrary,
  logo: ImportLogo,
  signal?: AbortSignal,
): Promise<LibraryFileRow | null> {
  const known = findLogoFile(library, logo);
  if (known || !isInline(logo)) return known ?? null;
  const file = await (await fetch(logo.src)).blob();
  const name = `${logo.name}${extensionForMimeType(file.type)}`;
  const isSame = (row: LibraryFileRow) => row.name === name && row.size_bytes === file.size;
  // An import that was broken off has brought it already.
  let row = [...library.byPath.values()].find(isSame);
  if (!row) {
    const { key, url } = await uploadAssetFile({ file, name, mimeType: file.type, signal });
    const stored = { name, mime: file.type, path: key, url, size_bytes: file.size };
    row = { ...stored, id: key, thumb_url: null, folder_id: null, created_at: new Date().toISOString() };
    library.byPath.set(key, row);
  }
  // Other templates have the same logo.
  library.byPath.set(logo.src, row);
  return row;
}

/** Brings files of the library into a project, and knows which. */
export function createPuller(world: EditorWorld, signal?: AbortSignal) {
  const pulled = new Set<string>();
  return {
    /** Ids of the assets that they became. */
    pulled: pulled as ReadonlySet<string>,
    async pull(row: LibraryFileRow): Promise<AssetRecord> {
      signal?.throwIfAborted();
      const asset = await pullLibraryAsset(world, row, signal);
      pulled.add(asset.id);
      return asset;
    },
  };
}
export type Puller = ReturnType<typeof createPuller>;

/**
 * Some pictures are made smaller on their way into a project, and the account has the original only. Brings it those of
 * a project that it lacks, and answers whether there were any.
 */
export async function uploadCopies(
  { projectId, assets }: EditorWorld,
  snapshot: DocumentSnapshot,
  { copies }: ImportLibrary,
  signal: AbortSignal = new AbortController().signal,
): Promise<boolean> {
  const waiting = snapshot.document.assets.filter(({ remote, inline }) => !remote && !inline);
  if (!waiting.length) return false;
  for (const { record } of waiting) {
    const asset = assets.get(record.id);
    const copy = copies.get(record.hash);
    if (asset && copy) await linkAssetToLibrary(projectId, asset, copy);
  }
  await uploadFiles(assets, snapshot, new Map(), () => {}, signal);
  const places = await listRemoteMappings(projectId);
  for (const { record } of waiting) {
    const place = places.get(record.id);
    if (place) copies.set(record.hash, place);
  }
  return true;
}

/*
 * Answers the command line's questions and orders about media and the folders they lie in. A
 * handler opens the project's world, turns the ids it was given into records or folders, and
 * throws on an unknown one before it changes anything. The change itself is left to the media
 * import functions, and the answer is made of small plain objects that can go out as JSON. A
 * folder id that is left out means the top level, which is null from there on.
 */
import { MAIN_CHANNELS } from "@contracts/channels";
import type { EditorWorld, MediaFolder } from "@document/world/core";
import { splitFileName, writeFileNative } from "@export/targets";
import { DesktopFileHandle, extensionOfMediaType, hasFileExtension, mainBridgeClient } from "@ground/desktop";
import {
  type AssetRecord,
  buildPathAssetRecord,
  createFolderTree,
  createMediaFolder,
  deleteFolderTree,
  folderWithDescendants,
  importMediaAsset,
  moveAssetsToFolder,
  moveMediaFolder,
  readAssetFile,
  removeMediaAssets,
  renameMediaFolder,
} from "@picture/media/import";
import * as z from "zod";
import { givenName, listOf, openWorld, type Procedure, procedure, text } from "./procedure";

/** A file of the project, or one on disk. */
export interface CliAssetRef {
  id?: string;
  path?: string;
}
export const ASSET_REF = { id: text.optional(), path: text.optional() };

/** An asset of the project, or a file on disk that the project doesn't take in. */
export async function resolveAssetRef(world: EditorWorld, { id, path }: CliAssetRef): Promise<AssetRecord> {
  // The path wins when both are given. The world isn't asked about it, so a file that is already
  // an asset still gets a separate record here.
  if (path) return buildPathAssetRecord(new DesktopFileHandle(path));
  if (!id) throw new Error("Name an asset with --id, or a file with --path.");
  const asset = world.assets.get(id);
  if (!asset) throw new Error(`Asset ${id} not found.`);
  return asset;
}

/** What of a record means something outside this page. */
function stripAssetRecord(asset: AssetRecord): object {
  // Handles, the hash and the transcript are picked out by name, so a field added to the record
  // later is told unless it is named here too.
  const { handle: _, directoryHandle: _folder, hash: _hash, transcript: _words, ...told } = asset;
  return told;
}

/**
 * The order of the ids is kept, and an id given twice gives its record twice. One unknown id fails
 * the whole list, so callers run this before they change anything.
 */
const requireAssets = (world: EditorWorld, ids: readonly string[]): AssetRecord[] =>
  ids.map((id) => {
    const asset = world.assets.get(id);
    if (!asset) throw new Error(`No such asset: ${id}`);
    return asset;
  });

function requireFolder(world: EditorWorld, id: string | undefined): MediaFolder | null {
  if (id === undefined) return null;
  const folder = world.folders.get(id);
  if (!folder) throw new Error(`Folder ${id} not found.`);
  return folder;
}

function requireFolders(world: EditorWorld, ids: readonly string[]): void {
  for (const id of ids) if (!world.folders.has(id)) throw new Error(`No such folder: ${id}`);
}

const folderSummary = ({ id, name }: MediaFolder) => ({ id, name, type: "folder" });

interface TreeEntry {
  id: string;
  name: string;
  type: string;
  /**
   * Left out for an empty folder and also where the depth ends, so its absence doesn't prove a
   * folder empty.
   */
  children?: TreeEntry[];
}

/** What lies in a folder, so many levels deep. */
function listTree(world: EditorWorld, folderId: string | null, levels: number): TreeEntry[] {
  const folders = createFolderTree(world)
    .childrenOf(folderId)
    .map((folder): TreeEntry => {
      // With 2 levels, the folders here are listed with 1, and that call gives its own folders no
      // children. Infinity minus one stays Infinity, so a tree without a depth goes all the way
      // down.
      const children = levels > 1 ? listTree(world, folder.id, levels - 1) : [];
      return { ...folderSummary(folder), ...(children.length && { children }) };
    });
  // An asset whose folder is no longer in the world counts as lying at the top, so that it still
  // shows up in the tree.
  const isHere = (asset: AssetRecord) =>
    (asset.folderId && world.folders.has(asset.folderId) ? asset.folderId : null) === folderId;
  const assets = [...world.assets.values()]
    .filter(isHere)
    .map(({ id, name, type }): TreeEntry => ({ id, name, type }));
  return [...folders, ...assets];
}

/** A name that every disk takes, with an extension. */
function safeExportName({ id, name, mimeType }: Pick<AssetRecord, "id" | "name" | "mimeType">): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: names from elsewhere may hold them.
  const safe = name.replace(/[\\/:*?"<>|\u0000-\u001f]/g, "_").trim() || id;
  // A name such as "intro: 1/2" has become "intro_ 1_2" by now, and one of nothing but spaces has
  // become the id. Without an extension it gets one from the media type.
  return hasFileExtension(safe) ? safe : safe + extensionOfMediaType(mimeType);
}

/** Writes a file into a folder under the first free name. */
async function writeFreeFileIn(file: File, folder: string, name: string): Promise<string> {
  const { stem, ext } = splitFileName(name);
  const request = { folder, stem, ext, style: "copy" } as const;
  const { path } = await mainBridgeClient.call(MAIN_CHANNELS.EXPORT_FREE_NAME, request);
  await writeFileNative(path, file, { exclusive: true });
  return path;
}

export const assetProcedures: Record<string, Procedure> = {
  "asset.add": procedure({ paths: listOf(text), folderId: text.optional() }, async (input) => {
    const world = await openWorld();
    const folderId = requireFolder(world, input.folderId)?.id ?? null;
    const createdAt = new Date().toISOString();
    // The imports run side by side. The first to fail ends the command, with its path in front, as
    // the bare message might not tell which file it was.
    const added = input.paths.map((path) =>
      importMediaAsset(world, new DesktopFileHandle(path), { folderId, createdAt }).catch((error: Error) => {
        throw new Error(`${path}: ${error.message}`);
      }),
    );
    return (await Promise.all(added)).map(stripAssetRecord);
  }),
  "asset.list": procedure({ ids: listOf(text).optional() }, async ({ ids = [] }) => {
    const world = await openWorld();
    return (ids.length ? requireAssets(world, ids) : [...world.assets.values()]).map(stripAssetRecord);
  }),
  "asset.tree": procedure({ folderId: text.optional(), depth: z.number().optional() }, async (input) => {
    const world = await openWorld();
    const folder = requireFolder(world, input.folderId);
    return listTree(world, folder?.id ?? null, input.depth ?? Number.POSITIVE_INFINITY);
  }),
  "asset.delete": procedure({ ids: listOf(text) }, async ({ ids }) => {
    const world = await openWorld();
    // Noted before the removal, since the records can't be looked up in the world afterwards.
    const noted = requireAssets(world, ids).map(({ id, name }) => ({ id, name }));
    // What the person is dragging may be taken back, and would take this along.
    await world.history.whenFree();
    await removeMediaAssets(world, ...ids);
    return noted;
  }),
  "asset.move": procedure({ ids: listOf(text), to: text.optional() }, async ({ ids, to }) => {
    const world = await openWorld();
    requireAssets(world, ids);
    const folderId = requireFolder(world, to)?.id ?? null;
    await moveAssetsToFolder(world, ids, folderId);
    return ids.map((id) => ({ id, folderId }));
  }),
  "asset.export": procedure(
    { ids: listOf(text), output: text, isDir: z.boolean().optional() },
    async ({ ids, output, isDir }) => {
      const assets = requireAssets(await openWorld(), ids);
      // Refused before the first file is written, so a mixed list leaves nothing half exported.
      const sequence = assets.find(({ type }) => type === "SEQUENCE");
      if (sequence) throw new Error(`Asset ${sequence.id} is an image sequence; export is not supported.`);
      if (assets.length > 1 && !isDir)
        throw new Error("Several files need a folder: name it with --output, and add --isDir.");
      const written: { id: string; path: string }[] = [];
      // One after another, so that the search for a free name can see the files written before:
      // two assets of the same name need two files.
      for (const asset of assets) {
        const file = await readAssetFile(asset);
        // With isDir the output is a folder; without it, it is the path of the file itself, used
        // as given with no extension added.
        const path = isDir ? await writeFreeFileIn(file, output, safeExportName(asset)) : output;
        if (!isDir) await writeFileNative(output, file, { exclusive: true });
        written.push({ id: asset.id, path });
      }
      return written;
    },
  ),
};

export const folderProcedures: Record<string, Procedure> = {
  "folder.list": procedure({ parentId: text.optional() }, async ({ parentId }) => {
    const world = await openWorld();
    const parent = requireFolder(world, parentId);
    return createFolderTree(world)
      .childrenOf(parent?.id ?? null)
      .map(folderSummary);
  }),
  "folder.create": procedure({ name: givenName, parentId: text.optional() }, async ({ name, parentId }) => {
    const world = await openWorld();
    return folderSummary(await createMediaFolder(world, name, requireFolder(world, parentId)?.id ?? null));
  }),
  "folder.rename": procedure({ id: text, name: givenName }, async ({ id, name }) => {
    const world = await openWorld();
    requireFolder(world, id);
    await renameMediaFolder(world, id, name);
    return folderSummary(world.folders.get(id)!);
  }),
  "folder.move": procedure({ ids: listOf(text), to: text.optional() }, async ({ ids, to }) => {
    const world = await openWorld();
    requireFolders(world, ids);
    const parentId = requireFolder(world, to)?.id ?? null;
    // Moving A into B is refused when B lies within A, as that would cut both off from the top.
    // All ids are checked before the first move, and a move to the top needs no check.
    const around = ids.find((id) => parentId !== null && folderWithDescendants(world, id).has(parentId));
    if (around) throw new Error(`Cannot move folder ${around} into itself or one of its descendants`);
    for (const id of ids) await moveMediaFolder(world, id, parentId);
    return ids.map((id) => ({ id, parentId }));
  }),
  "folder.delete": procedure({ ids: listOf(text) }, async ({ ids }) => {
    const world = await openWorld();
    requireFolders(world, ids);
    const deleted: object[] = [];
    await world.history.whenFree();
    for (const id of ids) deleted.push({ id, ...(await deleteFolderTree(world, id)) });
    return deleted;
  }),
};

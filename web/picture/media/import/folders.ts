import { type AssetRecord, markAssetsChanged, recordingCompanions } from "@document/sources";
import { compareMediaFolders } from "@document/store";
import { type EditorWorld, type MediaFolder, perWorld } from "@document/world/core";
import { reachableSet } from "@ground/basics";
import { nanoid } from "nanoid";
import { createSignal, type Signal } from "solid-js";
import { databaseOf, updateAssetRecords } from "./records";
import { removeMediaAssets } from "./remove";

/** Media folders of a project. Null stands for the top level, as parent and as the open folder. */
type FolderId = string | null;

interface FolderState {
  list: Signal<number>;
  open: Signal<FolderId>;
}
const stateOf = perWorld((): FolderState => ({ list: createSignal(0), open: createSignal<FolderId>(null) }));

/** Tells panels that `world.folders` changed. */
export const markFoldersChanged = (world: EditorWorld): void => void stateOf(world).list[1]((n) => n + 1);

/** The folder whose content the media views show, and into which the person imports. */
export const openMediaFolder = (world: EditorWorld, id: FolderId): void => void stateOf(world).open[1](id);

/** Reads the folders; every answer is reactive. */
export function createFolderTree(world: EditorWorld) {
  const folders = () => {
    stateOf(world).list[0]();
    return world.folders;
  };
  const tree = {
    all: (): MediaFolder[] => [...folders().values()],
    get: (id: string): MediaFolder | undefined => folders().get(id),
    /** In the order in which lists show them. A folder whose parent is gone stands at the top level. */
    childrenOf: (parent: FolderId): MediaFolder[] =>
      tree
        .all()
        .filter(
          ({ parentId }) => (parentId !== null && world.folders.has(parentId) ? parentId : null) === parent,
        )
        .sort(compareMediaFolders),
    currentId(): FolderId {
      const id = stateOf(world).open[0]();
      return id !== null && folders().has(id) ? id : null;
    },
    /** From the top level down to the open folder. */
    path(): MediaFolder[] {
      const path: MediaFolder[] = [];
      let at = folders().get(tree.currentId() ?? "");
      while (at && !path.includes(at)) {
        path.unshift(at);
        at = world.folders.get(at.parentId ?? "");
      }
      return path;
    },
  };
  return tree;
}

/** Null also when the asset's folder is gone, so that the asset stays in sight. Reactive. */
export function assetFolderOf(world: EditorWorld, asset: Pick<AssetRecord, "folderId">): FolderId {
  stateOf(world).list[0]();
  return asset.folderId && world.folders.has(asset.folderId) ? asset.folderId : null;
}

/** On disk first: a folder that can't be kept must not look as if it were there. */
/** Teammates' pages refuse longer ones. */
const LONGEST_NAME = 512;

async function saveFolder(world: EditorWorld, given: MediaFolder): Promise<MediaFolder> {
  const folder = { ...given, name: given.name.slice(0, LONGEST_NAME) };
  await (await databaseOf(world))?.put("folders", folder);
  world.folders.set(folder.id, folder);
  markFoldersChanged(world);
  return folder;
}

export const createMediaFolder = (
  world: EditorWorld,
  name: string,
  parentId: FolderId,
): Promise<MediaFolder> =>
  saveFolder(world, { id: nanoid(), name, parentId, createdAt: new Date().toISOString() });

function requireFolder(world: EditorWorld, id: string): MediaFolder {
  const folder = world.folders.get(id);
  if (!folder) throw new Error("This folder is no longer in the project.");
  return folder;
}

export async function renameMediaFolder(world: EditorWorld, id: string, name: string): Promise<void> {
  await saveFolder(world, { ...requireFolder(world, id), name });
}

/** Puts folders that lie side by side into this order. */
export async function saveMediaFolderOrder(world: EditorWorld, ids: readonly string[]): Promise<void> {
  for (const [velkOrder, id] of ids.entries()) {
    const folder = requireFolder(world, id);
    if (folder.velkOrder !== velkOrder) await saveFolder(world, { ...folder, velkOrder });
  }
}

/** "New folder", with a number when the parent has one of that name. */
export function nextMediaFolderName(world: EditorWorld, parent: FolderId): string {
  const taken = new Set(
    createFolderTree(world)
      .childrenOf(parent)
      .map(({ name }) => name),
  );
  let name = "New folder";
  for (let count = 2; taken.has(name); count++) name = `New folder ${count}`;
  return name;
}

/** The folder and all that lie in it, at any depth. */
export const folderWithDescendants = (world: EditorWorld, id: string): Set<string> =>
  reachableSet(id, (parent) =>
    [...world.folders.values()].flatMap((folder) => (folder.parentId === parent ? folder.id : [])),
  );

/** False when the folder would lie in itself. */
export async function moveMediaFolder(world: EditorWorld, id: string, parentId: FolderId): Promise<boolean> {
  const folder = requireFolder(world, id);
  if (parentId !== null && folderWithDescendants(world, id).has(parentId)) return false;
  if (folder.parentId !== parentId) await saveFolder(world, { ...folder, parentId });
  return true;
}

export async function moveAssetsToFolder(
  world: EditorWorld,
  assetIds: readonly string[],
  folderId: FolderId,
): Promise<void> {
  const companions = recordingCompanions(world.assets.values());
  const moved = assetIds.flatMap((id) => [world.assets.get(id) ?? [], companions.get(id) ?? []].flat());
  await updateAssetRecords(
    world,
    moved.filter((asset) => asset.folderId !== folderId).map(({ id }) => ({ id, folderId })),
  );
}

/** Deletes a folder with everything in it. When media goes with it, undo brings back both. */
export async function deleteFolderTree(
  world: EditorWorld,
  id: string,
): Promise<{ deletedFolders: number; deletedAssets: number }> {
  const top = world.folders.get(id);
  if (!top) return { deletedFolders: 0, deletedAssets: 0 };
  const ids = folderWithDescendants(world, id);
  const folders = [...ids].map((folder) => world.folders.get(folder)!);
  const assets = [...world.assets.values()].filter(({ folderId }) => folderId !== null && ids.has(folderId));

  const { queue } = world.store;
  const changed = () => {
    markFoldersChanged(world);
    for (const folder of ids) queue.scheduleMedia(world, "folders", folder);
  };
  const remove = () => {
    const { open } = stateOf(world);
    if (ids.has(open[0]() ?? "")) open[1](top.parentId);
    for (const folder of ids) world.folders.delete(folder);
    changed();
  };
  const restore = () => {
    for (const folder of folders) world.folders.set(folder.id, folder);
    changed();
    // The media's records are the same as before; what shows them asks again where they lie.
    markAssetsChanged(world);
  };

  if (assets.length === 0) remove();
  else {
    const label = "Remove media";
    world.history.transaction(label, () => {
      world.history.push({ label, execute: remove, reverse: restore });
      void removeMediaAssets(world, ...assets.map((asset) => asset.id));
    });
  }
  await queue.flush();
  return { deletedFolders: folders.length, deletedAssets: assets.length };
}

/*
 * Creates, renames, deletes and locates media folders for the panel. The world holds the folders
 * and files, the list tells which folder is open and what it shows, and the selection tells which
 * folders are marked and which name is being edited. Creating ends by showing the parent's content
 * and starting a rename of the new folder. Deleting one folder and deleting the selected ones take
 * the same path, with its question about the files inside.
 */
import { selectedAssets } from "@document/sources";
import type { EditorWorld } from "@document/world/core";
import { askRemoveFromProject, summarizeRemoval } from "@library/assets/removal";
import {
  assetFolderOf,
  createMediaFolder,
  deleteFolderTree,
  folderWithDescendants,
  moveAssetsToFolder,
  moveMediaFolder,
  nextMediaFolderName,
  renameMediaFolder,
} from "@picture/media/import";
import { tellFailure } from "@ui/kit";
import { batch } from "solid-js";
import type { MediaList } from "./list";
import type { MediaSelection } from "./selection";
import { folderIdFromSelectionKey, folderSelectionKey } from "./selection-keys";
import { ancestorChainOf, planNewFolderWithSelection } from "./tree-rows";

/** What a person does to the folders of the project. */
export function createFolderActions(world: EditorWorld, list: MediaList, selection: MediaSelection) {
  const { tree, folderParents } = list;
  const { selectedFolders } = selection;

  async function createFolder() {
    // Read before the wait, so the folder is made and shown in the place that was open at the
    // start, even if another one is opened meanwhile.
    const parent = tree.currentId();
    const folder = await createMediaFolder(world, nextMediaFolderName(world, parent), parent);
    batch(() => {
      // A new folder holds nothing that a filter could look for.
      list.setFilter("ALL");
      list.showContentOf(parent);
      selection.startRenaming(folderSelectionKey(folder.id));
    });
  }

  async function createFolderFromSelection() {
    const plan = planNewFolderWithSelection({
      folderParents: folderParents(),
      selectedFolderIds: selectedFolders(),
      selectedAssets: [...selectedAssets(world).values()].map((asset) => ({
        id: asset.id,
        folderId: assetFolderOf(world, asset),
      })),
    });
    // Without a plan nothing is created.
    if (!plan) return;
    const name = nextMediaFolderName(world, plan.parentId);
    const folder = await createMediaFolder(world, name, plan.parentId);
    // The new folder has to exist before anything can move into it, and its id is the target of
    // each move. Folders then move one after another, each waiting for the last.
    await moveAssetsToFolder(world, plan.assetIds, folder.id);
    for (const moved of plan.folderIds) await moveMediaFolder(world, moved, folder.id);
    batch(() => {
      list.showContentOf(plan.parentId);
      selection.startRenaming(folderSelectionKey(folder.id));
    });
  }

  async function deleteFolderWithCheck(id: string) {
    const folder = tree.get(id);
    if (!folder) return;
    const within = folderWithDescendants(world, id);
    const inside = list.items().filter(({ folderId }) => folderId !== null && within.has(folderId));
    // A folder tree without files is deleted with no question. Otherwise a missing summary or a
    // refusal ends it here, before anything is removed.
    if (inside.length > 0) {
      const summary = await summarizeRemoval(world, inside);
      if (!summary || !(await askRemoveFromProject({ ...summary, folder: folder.name }))) return;
    }
    await deleteFolderTree(world, id).catch(tellFailure("Couldn’t delete"));
  }

  return {
    createFolder: () => createFolder().catch(tellFailure("Couldn’t create the folder")),
    createFolderFromSelection: () =>
      createFolderFromSelection().catch(tellFailure("Couldn’t create the folder")),
    renameFolder: (id: string, name: string) =>
      renameMediaFolder(world, id, name).catch(tellFailure("Couldn’t rename")),
    deleteFolder: deleteFolderWithCheck,
    async deleteSelectedFolders() {
      const parents = folderParents();
      // The folder itself is passed over in its chain, or a selected folder could count as lying
      // within itself and be left out.
      const isWithinSelected = (id: string) =>
        ancestorChainOf(parents, id).some((at) => at !== id && selectedFolders().has(at));
      // If A holds B and both are selected, only A is deleted, as its tree takes B along and B
      // would otherwise be asked about twice. The list is settled before the first deletion
      // changes the tree. Refusing one folder doesn't stop the next.
      for (const id of [...selectedFolders()].filter((folder) => !isWithinSelected(folder)))
        await deleteFolderWithCheck(id);
    },
    /** The folder in which a file or folder shows. */
    placeOf(key: string): string | null {
      // A key is either a folder's selection key or the plain id of a file; null here means it is
      // a file's.
      const folder = folderIdFromSelectionKey(key);
      if (folder === null) return assetFolderOf(world, world.assets.get(key) ?? { folderId: null });
      const parent = world.folders.get(folder)?.parentId ?? null;
      // A parent that no longer exists counts as the top level, so the folder still has a place to
      // show.
      return parent !== null && world.folders.has(parent) ? parent : null;
    },
  };
}

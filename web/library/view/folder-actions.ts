/*
 * Changes the folders and file names of the library, for the open project, the account and another
 * project. Work that changes something goes through `files.runBusy`, so one change ends before the
 * next begins. After an account change the listing is fetched again, since the view reads from it.
 * The `renaming` signal tells which name is being edited and where its field stands; creating a
 * folder sets it, and moving to another place clears it.
 */
import type { EditorWorld } from "@document/world/core";
import { deleteFolderTree, renameMediaFolder } from "@picture/media/import";
import { tellFailure, toast } from "@ui/kit";
import { createEffect, createSignal, on } from "solid-js";
import {
  createLibraryFolder,
  deleteAccountFolder,
  isNameTaken,
  libraryListingStore,
  renameAccountFolder,
  renameLibraryRow,
} from "../account";
import { renameProjectAsset } from "../assets/asset-actions";
import type { LibraryEntry } from "../assets/entries";
import { accountIdOf, type FileActions } from "./file-actions";
import { createFolderOrder } from "./folder-order";
import type { OtherProjectActions } from "./other-project";
import type { FolderHome, LibraryPlaces } from "./places";
import { askFolderDelete } from "./questions";

/** What is being renamed. A folder shows its field only where that began. */
export type RenameTarget =
  { kind: "file"; id: string } | { kind: "folder"; id: string; home: FolderHome; where: "rail" | "view" };

/** Renames files and folders, deletes folders and puts them in order. */
export function createFolderActions(options: {
  world: EditorWorld | undefined;
  places: LibraryPlaces;
  files: FileActions;
  otherProject: OtherProjectActions;
  /** Leads to another folder of the same place. */
  openFolder: (id: string | null) => void;
}) {
  const { world, places, files, otherProject } = options;
  const [renaming, setRenaming] = createSignal<RenameTarget | null>(null);
  // With `defer` the first run is skipped, so the effect acts when the place changes and not at
  // creation.
  createEffect(on(places.place, () => setRenaming(null), { defer: true }));

  // Folders of another project can change only while such a project is shown.
  const canChange = (home: FolderHome) =>
    files.isManaging() && (home !== "other" || places.projects.shown() !== null);
  const folderOf = (home: FolderHome, id: string) => places.folders[home].get(id);
  /** Files directly in the folder or in any below it. */
  function filesBelow(id: string): number {
    // A Set visits what is added while it is being looped over, so the search goes down level by
    // level. With b in a and c in b, a adds b and b then adds c. Each id stands once, so the loop
    // ends.
    const below = new Set([id]);
    const folders = places.folders.account.flat();
    for (const parent of below) {
      for (const { folder } of folders) if (folder.parent_id === parent) below.add(folder.id);
    }
    // Without a listing the count is 0, and from a truncated one it may be too low.
    const rows = libraryListingStore.listing()?.rows ?? [];
    return rows.filter(({ folder_id }) => folder_id !== null && below.has(folder_id)).length;
  }
  const isEmpty = (home: FolderHome, id: string) => {
    if (home === "account") return places.folders.account.countIn(id) === 0 && filesBelow(id) === 0;
    const { assets, folders } = world!;
    const isInside = ({ folderId }: { folderId: string | null }) => folderId === id;
    return (
      ![...assets.values()].some(isInside) && ![...folders.values()].some(({ parentId }) => parentId === id)
    );
  };

  // Asks first where files may be lost, then deletes, leaves the folder if it is open and
  // refreshes the listing.
  async function deleteLibraryFolder(id: string, home: FolderHome): Promise<void> {
    const folder = folderOf(home, id);
    if (!folder || !world) return;
    // False also while no listing is there, so that an unknown content is asked about like a
    // truncated one.
    const isWhole = libraryListingStore.listing()?.truncated === false;
    // An account folder known to be empty goes without a question. With 3 files below it the
    // question gets 3, with an incomplete listing null.
    if (home === "account" && !(isWhole && isEmpty(home, id))) {
      if (!(await askFolderDelete(folder.name, isWhole ? filesBelow(id) : null))) return;
    }
    await files.runBusy(async () => {
      // Looked at again because changes that ran before this one may have put something into the
      // folder.
      if (home === "project" && !isEmpty(home, id)) return;
      try {
        await (home === "project" ? deleteFolderTree(world, id) : deleteAccountFolder(id));
      } catch (error) {
        return tellFailure("Couldn’t delete the folder")(error);
      }
      // Read after the deletion, as the person may have gone elsewhere meanwhile. The parent comes
      // from `folder`, taken before it was deleted.
      const at = places.place();
      if (at?.home === home && at.folderId === id) options.openFolder(folder.parent_id);
      if (home === "account") await libraryListingStore.refresh();
    });
  }

  // A file can lie in the project and in the account at once; then both names change, the
  // project's first.
  const renameLibraryFile = (entry: LibraryEntry, name: string) =>
    files.runBusy(async () => {
      const asset = entry.assetId !== null && world?.assets.get(entry.assetId);
      try {
        // `await` keeps a failure inside this `try`, so that it is told here.
        if (places.home() === "other") return await otherProject.renameFile(entry, name);
        if (asset) await renameProjectAsset(world!, asset, name);
        if (!entry.row) return;
        await renameLibraryRow(accountIdOf(entry.row), name);
        await libraryListingStore.refresh();
      } catch (error) {
        tellFailure("Couldn’t rename the file")(error);
      }
    });

  // Leaves out the folder itself, so "pets" can become "Pets", and ignores case among its
  // siblings.
  function isTaken(home: FolderHome, id: string, name: string): boolean {
    const parent = folderOf(home, id)?.parent_id;
    return places.folders[home]
      .flat()
      .some(
        ({ folder }) =>
          folder.id !== id &&
          folder.parent_id === parent &&
          folder.name.toLocaleLowerCase() === name.toLocaleLowerCase(),
      );
  }

  const renameLibraryFolder = (id: string, home: FolderHome, name: string) =>
    files.runBusy(async () => {
      try {
        if (home === "project") {
          if (isTaken(home, id, name)) return void toast.error("A folder with that name is already here");
          await renameMediaFolder(world!, id, name);
        } else {
          await renameAccountFolder(id, name);
          await libraryListingStore.refresh();
        }
      } catch (error) {
        // Account names are not compared beforehand; a clash shows as an error from the rename
        // call.
        if (isNameTaken(error)) toast.error("A folder with that name is already here");
        else tellFailure("Couldn’t rename the folder")(error);
      }
    });

  /** Makes a folder and lets the person name it. */
  const createFolder = (parentId: string | null) =>
    files.runBusy(async () => {
      const taken = new Set(
        places.folders.account
          .flat()
          .flatMap(({ folder }) => (folder.parent_id === parentId ? folder.name : [])),
      );
      let name = "New folder";
      // Counts from 2: with "New folder" and "New folder 2" taken, the name becomes "New folder
      // 3".
      for (let count = 2; taken.has(name); count++) name = `New folder ${count}`;
      try {
        const { id } = await createLibraryFolder(name, parentId);
        // The listing comes first, so that the new folder is known before its name field is asked
        // for.
        await libraryListingStore.refresh();
        setRenaming({ kind: "folder", id, home: "account", where: "rail" });
      } catch (error) {
        tellFailure("Couldn’t create the folder")(error);
      }
    });

  return {
    renaming,
    setRenaming,
    isRenamingFile: (id: string) => {
      const target = renaming();
      return target?.kind === "file" && target.id === id;
    },
    isRenamingFolder: (id: string, where: "rail" | "view") => {
      const target = renaming();
      return target?.kind === "folder" && target.id === id && target.where === where;
    },
    canChange,
    /** Folders of other projects are only put in order from here. */
    hasMenu: (home: FolderHome) => home !== "other" && canChange(home),
    canRenameFile(entry: LibraryEntry): boolean {
      const home = places.place()?.home;
      if (!home || !canChange(home)) return false;
      // A project file is renamed through its asset, any other through its account row, so that
      // one has to exist.
      return home === "project" ? entry.assetId !== null : entry.row !== null;
    },
    // Account folders may go with their content, after the question; others have to be empty.
    isDeletable: (id: string, home: FolderHome) => home === "account" || isEmpty(home, id),
    createFolder,
    deleteLibraryFolder,
    renameLibraryFile,
    renameLibraryFolder,
    reorderLibraryFolder: createFolderOrder(options),
  };
}

export type FolderActions = ReturnType<typeof createFolderActions>;

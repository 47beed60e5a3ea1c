import { flattenFolderTree, type LibraryFolderRow } from "@document/store";
import { type Accessor, createMemo } from "solid-js";
import type { LibraryEntry } from "../assets/entries";

/** The folders of one place as a tree, with what lies in each. `folderOf` tells where a file was put. */
export function createFolderView(
  folders: Accessor<readonly LibraryFolderRow[]>,
  entries: Accessor<readonly LibraryEntry[]>,
  folderOf: (entry: LibraryEntry) => string | null,
) {
  const flat = createMemo(() => flattenFolderTree(folders()));
  const byId = createMemo(() => new Map(folders().map((folder) => [folder.id, folder])));
  /** The folder of a file; null also when that folder is gone, so that the file stays in sight. */
  const placeOf = (entry: LibraryEntry) => {
    const id = folderOf(entry);
    return id !== null && byId().has(id) ? id : null;
  };
  /** Files and folders directly in each folder. */
  const counts = createMemo(() => {
    const found = new Map<string | null, number>();
    const add = (id: string | null) => found.set(id, (found.get(id) ?? 0) + 1);
    for (const entry of entries()) add(placeOf(entry));
    for (const { parent_id } of folders()) add(parent_id);
    return found;
  });
  return {
    flat,
    get: (id: string) => byId().get(id),
    placeOf,
    countIn: (id: string) => counts().get(id) ?? 0,
  };
}

/*
 * Turns a drop in the folder rail into a new order of siblings and saves it. Project folders are
 * saved at once through the world. For the account and other projects the saves form a chain,
 * while `setFolderOrder` shows the wanted order until the last one is through.
 */
import { moveInList } from "@document/store";
import type { EditorWorld } from "@document/world/core";
import { saveMediaFolderOrder } from "@picture/media/import";
import { tellFailure } from "@ui/kit";
import { libraryListingStore, saveAccountFolderOrder } from "../account";
import type { OtherProjectActions } from "./other-project";
import type { FolderHome, LibraryPlaces } from "./places";

export interface FolderDrop {
  id: string;
  where: "before" | "after";
}

const failed = tellFailure("Couldn’t save the folder order");

/** Puts a folder before or after one of its siblings. */
export function createFolderOrder(options: {
  world: EditorWorld | undefined;
  places: LibraryPlaces;
  otherProject: OtherProjectActions;
}) {
  const { world, places, otherProject } = options;
  let saving: Promise<unknown> = Promise.resolve();
  return (dragged: { id: string; home: FolderHome }, drop: FolderDrop): void => {
    const parent = places.folders[dragged.home].get(dragged.id)?.parent_id;
    const siblings = places.folders[dragged.home]
      .flat()
      .filter(({ folder }) => folder.parent_id === parent)
      .map(({ folder }) => folder.id);
    const next = moveInList(siblings, dragged.id, drop.id, drop.where);
    // The same array back means that nothing moved, so nothing is saved.
    if (next === siblings) return;
    if (dragged.home === "project") {
      saveMediaFolderOrder(world!, next).catch(failed);
      return;
    }
    // Kept now, because another project may be shown by the time this save has its turn.
    const otherId = dragged.home === "other" ? places.projects.shown()!.id : null;
    // The rail shows the new order at once, and the stored one again when all is saved.
    places.setFolderOrder(
      (before) => new Map([...(before ?? []), ...next.map((id, at) => [id, at] as const)]),
    );
    const saved: Promise<void> = saving.then(async () => {
      const save = otherId ? otherProject.reorderFolders(otherId, next) : saveAccountFolderOrder(next);
      // A failed save is told and swallowed, so the next one in the chain still runs.
      await save.catch(failed);
      // A later drop has replaced `saving`; the refresh and the return to the stored order are
      // left to it.
      if (saving !== saved) return;
      if (!otherId) await libraryListingStore.refresh();
      if (saving === saved) places.setFolderOrder(null);
    });
    saving = saved;
  };
}

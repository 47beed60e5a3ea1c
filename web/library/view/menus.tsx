/*
 * Draws the context menus for the library's files and folders, and works out which folders files
 * can be moved to. Both menus take their actions from useLibrary and show the items that fit the
 * mode, the place and the files meant. The file menu acts on what contents.actedOn returns for its
 * entry, and narrows that to entries with a row for work on the account's library. Actions that
 * open a field, a preview or a question go through `later`; the others run at once.
 */
import {
  ContextMenuItem,
  ContextMenuSeparator,
  ContextMenuShortcut,
  ContextMenuSub,
  ContextMenuSubContent,
  ContextMenuSubTrigger,
} from "@ui/kit";
import { For, Show } from "solid-js";
import { libraryListingStore } from "../account";
import type { LibraryEntry } from "../assets/entries";
import { useLibrary } from "./context";
import type { FolderHome } from "./places";

export interface MoveTarget {
  /** Null takes files out of their folder. */
  id: string | null;
  /**
   * The path from the top folder down, such as "Trips / Rome", or the text of the item that takes
   * files out.
   */
  label: string;
  /** All the files are there. */
  ticked: boolean;
}

/** Where files of the account can go. */
export function useMoveTargets() {
  // The context is read here, so this has to be called while a component is being set up. The
  // function it returns can be called later.
  const { folders } = useLibrary().places;
  return (entries: readonly LibraryEntry[]): MoveTarget[] => {
    const rows = entries.flatMap(({ row }) => row ?? []);
    // Without a listing, or with no entry that has a row, there are no targets and the submenu
    // shows its fallback line.
    if (!libraryListingStore.listing() || rows.length === 0) return [];
    const path: string[] = [];
    const targets: MoveTarget[] = folders.account.flat().map(({ folder, depth }) => {
      // The path is shared by all steps of the map and relies on parents coming before their
      // children. With A, B, C in it and a folder D at depth 1, the splice drops B and C and puts
      // in D, so the label is "A / D".
      path.splice(depth, path.length, folder.name);
      // Files that lie in two different folders tick neither, so both folders can still be chosen.
      const ticked = rows.every(({ folder_id }) => folder_id === folder.id);
      return { id: folder.id, label: path.join(" / "), ticked };
    });
    // One file in a folder is enough to offer the way out. That item comes last, and it needs no
    // tick because it is absent when no file is filed.
    const isFiled = rows.some(({ folder_id }) => folder_id !== null);
    return isFiled ? [...targets, { id: null, label: "Remove from folder", ticked: false }] : targets;
  };
}

/**
 * The number appears only above one: "Delete" with the rest " from library…" stays "Delete from
 * library…" for 1 and becomes "Delete 3 from library…" for 3.
 */
const counted = (verb: string, count: number, rest = "") => `${verb}${count > 1 ? ` ${count}` : ""}${rest}`;

/**
 * The menu of a file, or of all that are selected with it. `later` runs an action once the menu has closed: a field or a
 * dialog that opens before would lose the focus again.
 */
export function LibraryFileMenu(props: { entry: LibraryEntry; later: (action: () => void) => void }) {
  const { contents, files, folders, otherProject, places, mode, openProjectInStudio } = useLibrary();
  const targets = useMoveTargets();
  const meant = () => contents.actedOn(props.entry);
  // Moving files and deleting them from the library need a row. Entries without one are left out,
  // so the numbers on those items can be smaller than meant().length.
  const listed = () => meant().filter(({ row }) => row);
  const pick = () => files.pickerActionFor(meant());
  // Picks the delete that fits the place and returns it uncalled; the menu calls it with the files
  // meant. In another project it depends on folders.canChange. For the account's own place it is
  // null, which leaves only the delete from the library.
  const removal = () => {
    const home = places.home();
    if (home === "project") return files.removeFromProject;
    return home === "other" && folders.canChange(home) ? otherProject.runOtherProjectDelete : null;
  };
  // Page mode reads the place and its projectId without a check, so a file menu there needs a
  // place inside a project. In modal mode, the items that move or delete files also wait for
  // files.isManaging.
  return (
    <>
      <Show when={meant().length === 1}>
        <ContextMenuItem onSelect={() => props.later(() => contents.setPreviewed(props.entry.id))}>
          Open<ContextMenuShortcut>Space</ContextMenuShortcut>
        </ContextMenuItem>
      </Show>
      <Show when={pick()}>
        {(action) => (
          <>
            <ContextMenuSeparator />
            <ContextMenuItem
              disabled={files.busy() || !action().enabled}
              onSelect={() => void files.commitPick(action().id, meant())}
            >
              {action().label}
            </ContextMenuItem>
          </>
        )}
      </Show>
      <Show when={meant().length === 1 && folders.canRenameFile(props.entry)}>
        <ContextMenuItem
          onSelect={() => props.later(() => folders.setRenaming({ kind: "file", id: props.entry.id }))}
        >
          Rename
        </ContextMenuItem>
      </Show>
      <Show when={mode === "page"}>
        <ContextMenuItem disabled={files.busy()} onSelect={() => void files.downloadEntries(meant())}>
          {counted("Download", meant().length)}
        </ContextMenuItem>
        <ContextMenuSeparator />
        <ContextMenuItem onSelect={() => openProjectInStudio(places.place()!.projectId!)}>
          Open in Studio
        </ContextMenuItem>
      </Show>
      <Show when={mode === "modal" && files.isManaging()}>
        <Show when={removal()}>
          {(remove) => (
            <>
              <ContextMenuSeparator />
              <ContextMenuItem danger onSelect={() => props.later(() => void remove()(meant()))}>
                {meant().length > 1 ? `Delete ${meant().length} files` : "Delete"}
              </ContextMenuItem>
            </>
          )}
        </Show>
        <Show when={listed().length && places.place()?.home !== "other"}>
          <ContextMenuSeparator />
          <ContextMenuSub>
            <ContextMenuSubTrigger>Move to</ContextMenuSubTrigger>
            <ContextMenuSubContent>
              <For
                each={targets(listed())}
                fallback={<ContextMenuItem disabled>No folders yet</ContextMenuItem>}
              >
                {(target) => (
                  <>
                    <Show when={target.id === null}>
                      <ContextMenuSeparator />
                    </Show>
                    <ContextMenuItem
                      disabled={target.ticked}
                      onSelect={() => void files.moveEntries(listed(), target.id)}
                    >
                      {target.label}
                    </ContextMenuItem>
                  </>
                )}
              </For>
            </ContextMenuSubContent>
          </ContextMenuSub>
          <ContextMenuItem onSelect={() => void files.downloadEntries(listed())}>
            {counted("Download", listed().length)}
          </ContextMenuItem>
          <ContextMenuSeparator />
          <ContextMenuItem
            danger
            onSelect={() => props.later(() => void files.deleteFromAccountLibrary(listed()))}
          >
            {counted("Delete", listed().length, " from library…")}
          </ContextMenuItem>
        </Show>
      </Show>
    </>
  );
}

export function LibraryFolderMenu(props: {
  id: string;
  home: FolderHome;
  /**
   * Part of the rename target, so the same folder in the rail and in the view gives two distinct
   * targets.
   */
  where: "rail" | "view";
  later: (action: () => void) => void;
}) {
  const { folders } = useLibrary();
  // Built when the item is chosen, from the props of that moment. The kind sets it apart from the
  // target for renaming a file.
  const target = () => ({ kind: "folder", id: props.id, home: props.home, where: props.where }) as const;
  return (
    <>
      <ContextMenuItem onSelect={() => props.later(() => folders.setRenaming(target()))}>
        Rename
      </ContextMenuItem>
      <ContextMenuSeparator />
      <Show
        when={folders.isDeletable(props.id, props.home)}
        fallback={<ContextMenuItem disabled>Only empty folders can be deleted</ContextMenuItem>}
      >
        <ContextMenuItem
          danger
          onSelect={() => props.later(() => void folders.deleteLibraryFolder(props.id, props.home))}
        >
          Delete
        </ContextMenuItem>
      </Show>
    </>
  );
}

/*
 * Draws the files and folders of the library, each either as a tile in a grid or as a row in a
 * list. A tile or row gets only an id and looks up the rest in the library context through two
 * shared hooks, one for files and one for folders, so both forms react to the same changes; an id
 * that is no longer known draws nothing. Selecting and dragging files isn't handled here: the
 * elements carry data attributes and a draggable flag for that. Names are edited in place by two
 * small fields that hand the new name to the folders part of the context.
 */
import { Icon } from "@ui/icons";
import { cn, Spinner } from "@ui/kit";
import { createMemo, type JSX, Show } from "solid-js";
import type { LibraryEntry } from "../assets/entries";
import { FileName } from "../tiles/file-name";
import { FolderPicture } from "../tiles/folder-picture";
import { InlineRenameField } from "../tiles/inline-rename-field";
import { LengthBadge } from "../tiles/length";
import { useLibrary } from "./context";
import { boxRatioOf, EntryPicture, type Pictured } from "./entry-picture";
import { formatAddedDate, formatFileCount, formatFileSize, KINDS } from "./formats";

const TILE = "group/tile flex min-w-0 flex-col gap-1 self-end outline-none";
const nameTone = (selected: boolean) =>
  cn("h-5 items-center leading-5 group-hover/tile:text-foreground", !selected && "text-muted-foreground");
/**
 * The header and the rows share these columns, which keeps them in line. The first may shrink to
 * nothing, so a long name is cut off instead of pushing the other three out of place.
 */
export const LIST_COLUMNS =
  "grid h-10 grid-cols-[minmax(0,1fr)_5rem_5rem_7rem] items-center gap-2 rounded-sm px-2 text-muted-foreground";

/** Names the columns of a list, and stays in sight above it. */
export function ListHeader(props: { last: string }) {
  return (
    <div class={cn(LIST_COLUMNS, "sticky top-0 z-10 h-7 rounded-none bg-background")} aria-hidden="true">
      <span>Name</span>
      <span>Kind</span>
      <span>Size</span>
      <span class="text-right">{props.last}</span>
    </div>
  );
}

/** What a row says under these names; `file` is missing for a folder, and what stands last comes as its child. */
export function LibraryListRowCells(props: {
  file?: Pictured;
  name: JSX.Element;
  size: string;
  /**
   * Fills the fourth column. A folder's row passes nothing, so that column stays empty there.
   */
  children?: JSX.Element;
}) {
  return (
    <>
      <span class="flex min-w-0 items-center gap-2 text-foreground">
        <Show
          when={props.file}
          fallback={
            <span class="grid size-8 shrink-0 place-items-center">
              <Icon name="navigation.folder" />
            </span>
          }
        >
          {(file) => (
            <span class="relative size-8 shrink-0 overflow-hidden rounded-sm bg-muted">
              <EntryPicture file={file()} small />
            </span>
          )}
        </Show>
        {props.name}
      </span>
      <span>{props.file ? KINDS[props.file.kind].label : "Folder"}</span>
      <span>{props.size}</span>
      {props.children}
    </>
  );
}

/** What a file in sight is, and how it stands. Tiles hold nothing of their own. */
function useFile(id: () => string) {
  const { world, contents, files } = useLibrary();
  // Undefined when the contents no longer hold the id, for example after a deletion; the tile or
  // row then disappears through its Show.
  const entry = createMemo(() => contents.entryOf(id()));
  return {
    entry,
    file: createMemo((): Pictured | undefined => {
      // Joins the entry with the asset of the open project, if there is one. Without a project the
      // asset is undefined, and the picture and size have to come from the entry itself.
      const known = entry();
      return known && { ...known, asset: world?.assets.get(known.assetId ?? "") };
    }),
    isSelected: createMemo(() => contents.selection().ids.has(id())),
    // Tells how the copying of this file into the project stands. Nothing means none is under way,
    // an error of null means it is running, and an error text means it failed and can be tried
    // again.
    pull: () => files.pullOf(id()),
  };
}

/** A file of the library among the tiles. */
export function LibraryFileTile(props: { id: string }) {
  const { mode, folders, files } = useLibrary();
  const { entry, file, isSelected, pull } = useFile(() => props.id);
  // While the name is edited the tile can't be dragged, since dragging with the pointer has to
  // select text in the field.
  const isRenaming = () => folders.isRenamingFile(props.id);
  return (
    <Show when={file()}>
      {(shown) => (
        <div
          data-tile-id={props.id}
          data-selected={isSelected() ? "" : undefined}
          class={TILE}
          draggable={mode === "modal" && !isRenaming()}
        >
          <div
            class={cn(
              "relative w-full overflow-hidden rounded-lg bg-muted group-hover/tile:ring-1 group-hover/tile:ring-border-input",
              isSelected() && "outline-2 outline-ring outline-offset-1",
            )}
            style={{ "aspect-ratio": `${boxRatioOf(shown())}` }}
            data-busy={pull()?.error === null ? "" : undefined}
          >
            <EntryPicture file={shown()} />
            <LengthBadge file={shown()} />
            <Show when={mode === "modal" && entry()?.assetId}>
              <span
                title="In this project"
                class="absolute right-1 bottom-1 grid h-4 w-4.5 place-items-center rounded-sm bg-black/65 text-white"
              >
                <Icon name="confirm-check" title="In this project" class="size-3 p-0" />
              </span>
            </Show>
            <Show when={pull()}>
              {(coming) => (
                <Show
                  when={coming().error}
                  fallback={
                    <span class="absolute inset-0 grid place-items-center bg-black/50 text-white">
                      <Spinner label={`Adding ${shown().name}`} />
                    </span>
                  }
                >
                  {(error) => (
                    <button
                      type="button"
                      title={error()}
                      aria-label={`Try again to add ${shown().name}`}
                      class="absolute top-1 right-1 rounded-md bg-black/65 text-warning"
                      onClick={(event) => {
                        // The button lies inside the tile, so without this the click would also
                        // reach the handlers further up that deal with clicks on tiles.
                        event.stopPropagation();
                        void files.bringIntoProject(entry()!);
                      }}
                    >
                      <Icon name="alert-warning" />
                    </button>
                  )}
                </Show>
              )}
            </Show>
          </div>
          <Show
            when={isRenaming()}
            fallback={<FileName name={shown().name} class={nameTone(isSelected())} />}
          >
            <FileRenameField entry={entry()!} />
          </Show>
        </div>
      )}
    </Show>
  );
}

/**
 * Edits a file's name in place. It closes by clearing the renaming state, which makes the tile or
 * row put the plain name back.
 */
function FileRenameField(props: { entry: LibraryEntry }) {
  const { folders, focus } = useLibrary();
  return (
    <InlineRenameField
      value={props.entry.name}
      label="File name"
      file
      onCommit={(name) => void folders.renameLibraryFile(props.entry, name)}
      onEnd={(byKey) => {
        folders.setRenaming(null);
        // Only an end by key gives the focus back to the library. After a click elsewhere it must
        // stay where the person put it.
        if (byKey) focus();
      }}
    />
  );
}

/**
 * Serves the tiles and rows here as well as the rail. It isn't told the folder's home, so it takes
 * that from the renaming state.
 */
export function FolderRenameField(props: { id: string; name: string }) {
  const { folders, focus } = useLibrary();
  const { renaming, setRenaming, renameLibraryFolder } = folders;
  return (
    <InlineRenameField
      value={props.name}
      label="Folder name"
      onCommit={(name) => {
        // The home is read at the moment of the commit, so the commit has to come before onEnd,
        // which clears the state. If the state is empty or concerns a file, the name is dropped
        // and nothing is sent.
        const target = renaming();
        if (target?.kind === "folder") void renameLibraryFolder(props.id, target.home, name);
      }}
      onEnd={(byKey) => {
        setRenaming(null);
        if (byKey) focus();
      }}
    />
  );
}

/** A folder of the place in sight, among the tiles or rows. */
function useFolder(id: () => string) {
  const { places, folders, openFolder } = useLibrary();
  // Ids are looked up in the folders of the place in sight; without a place those of the account
  // are used.
  const home = () => places.place()?.home ?? "account";
  // Undefined when the place has no such folder, in which case the tile or row isn't drawn.
  return {
    folder: createMemo(() => places.folders[home()].get(id())),
    count: () => places.folders[home()].countIn(id()),
    // The same folder can be in sight here and in the rail. The “view” marker opens the field only
    // in the one where the renaming began.
    isRenaming: () => folders.isRenamingFolder(id(), "view"),
    handlers: {
      role: "button" as const,
      tabIndex: 0,
      onClick: () => openFolder(id()),
      onKeyDown: (event: KeyboardEvent) => {
        // The rename field sits inside this element, so its key presses arrive here too. Only keys
        // pressed on the element itself count; otherwise a space typed into a name would open the
        // folder.
        if (event.target !== event.currentTarget || !["Enter", " "].includes(event.key)) return;
        // A space would scroll the page if its default stayed.
        event.preventDefault();
        // The key has done its work, so key handlers further up must not act on it a second time.
        event.stopPropagation();
        openFolder(id());
      },
    },
  };
}

/**
 * Spreads the shared handlers on the tile, which makes a plain div work as a button for pointer
 * and keys. A folder has no selected state, so its name keeps the muted tone.
 */
export function LibraryFolderTile(props: { id: string }) {
  const { folder, count, isRenaming, handlers } = useFolder(() => props.id);
  return (
    <Show when={folder()}>
      {(shown) => (
        <div
          data-folder-id={props.id}
          class={cn(TILE, "rounded-lg focus-visible:outline-ring")}
          {...handlers}
        >
          <FolderPicture count={count()} />
          <Show
            when={isRenaming()}
            fallback={
              <span class={cn("truncate", nameTone(false))} title={shown().name}>
                {shown().name}
              </span>
            }
          >
            <FolderRenameField id={props.id} name={shown().name} />
          </Show>
        </div>
      )}
    </Show>
  );
}

/** A file of the library as a row. */
export function LibraryListRow(props: { id: string }) {
  // Shows the same file as the tile does, with its kind, size and date spelled out, but not the
  // state of a copy into the project. The size comes from the account's row and, where that is
  // missing, from the project's asset.
  const { mode, folders } = useLibrary();
  const { entry, file, isSelected } = useFile(() => props.id);
  const isRenaming = () => folders.isRenamingFile(props.id);
  return (
    <Show when={file()}>
      {(shown) => (
        // biome-ignore lint/a11y/useFocusableInteractive: the keys for all rows go through the list
        // biome-ignore lint/a11y/useSemanticElements: a table's row can't be dragged and renamed in place
        <div
          role="row"
          aria-selected={isSelected()}
          data-tile-id={props.id}
          data-selected={isSelected() ? "" : undefined}
          class={cn(LIST_COLUMNS, isSelected() ? "bg-accent" : "hover:bg-accent/70")}
          draggable={mode === "modal" && !isRenaming()}
        >
          <LibraryListRowCells
            file={shown()}
            name={
              <Show when={isRenaming()} fallback={<FileName name={shown().name} />}>
                <FileRenameField entry={entry()!} />
              </Show>
            }
            size={formatFileSize(shown().row?.size_bytes ?? shown().asset?.size)}
          >
            <span class="text-right">{formatAddedDate(entry()?.sortKey ?? 0)}</span>
          </LibraryListRowCells>
        </div>
      )}
    </Show>
  );
}

/**
 * The list form of a folder, with the same handlers as its tile. The size column holds the number
 * of files in it instead of bytes.
 */
export function FolderListRow(props: { id: string }) {
  const { folder, count, isRenaming, handlers } = useFolder(() => props.id);
  return (
    <Show when={folder()}>
      {(shown) => (
        <div
          data-folder-id={props.id}
          class={cn(LIST_COLUMNS, "outline-none hover:bg-accent/70 focus-visible:outline-ring")}
          {...handlers}
        >
          <LibraryListRowCells
            name={
              <Show when={isRenaming()} fallback={<span class="truncate">{shown().name}</span>}>
                <FolderRenameField id={props.id} name={shown().name} />
              </Show>
            }
            size={formatFileCount(count())}
          />
        </div>
      )}
    </Show>
  );
}

/*
 * Builds the single state object that the parts of a library view share through a Solid context.
 * Its mode is settled first, because the mode decides whether a project's world is looked up,
 * where the target comes from and whether there is a bin. The places then feed the contents, and
 * the actions are built on what was made before them. Changing places and opening the bin end in
 * the same step, which drops the search and the selection and gives the focus back to the section.
 */
import type { LibraryFileRow } from "@document/store";
import type { EditorWorld } from "@document/world/core";
import { useOptionalEngine } from "@ui/controls";
import { createContext, type JSX, onCleanup, useContext } from "solid-js";
import { libraryListingStore } from "../account";
import {
  type LibraryPickerTarget,
  type LibraryRouteTarget,
  libraryPickerRequest,
  libraryPickerTitle,
  targetAcceptsKind,
} from "../picker";
import { createRecentlyDeletedBin } from "./bin/bin";
import { kindOfRow } from "./bin/bin-rows";
import { createLibraryContents } from "./contents";
import { createFileActions } from "./file-actions";
import { createFilePick, type FilePickOptions } from "./file-pick";
import { createFolderActions } from "./folder-actions";
import { createOtherProjectActions } from "./other-project";
import { createLibraryPlaces, type LibraryPlace } from "./places";

export interface LibraryViewProps extends FilePickOptions {
  /** A page of its own instead of a dialog. */
  page?: boolean;
  /** Where to open. */
  target?: () => LibraryRouteTarget | null;
  onClose: () => void;
  /**
   * Left out, `openProjectInStudio` does nothing.
   */
  onOpenProject?: (projectId: string) => void;
  /** Leads to the files that were saved without a project, which the page doesn't list. */
  onShowSaved?: () => void;
  /** The application's menu, at the head of the page. */
  menu?: JSX.Element;
}

export type LibraryMode = "modal" | "page" | "files";

/** Everything that the parts of one library view share. `section` is its content, which holds the keyboard's focus. */
export function createLibraryState(props: LibraryViewProps, section: () => HTMLElement | undefined) {
  const pick = createFilePick(props);
  // A request for files wins over `page`: with `filePick` or `filePickBatch` given, the mode is
  // "files" even on a page of its own.
  const mode: LibraryMode = pick ? "files" : props.page ? "page" : "modal";
  // Stays undefined on a page, in a file pick, and in a dialog opened where no engine is provided,
  // so every user of `world` has to cope without it.
  const world: EditorWorld | undefined = mode === "modal" ? useOptionalEngine()?.world : undefined;
  // Read anew at each call, since the request behind a dialog can change; the target of a file
  // pick is fixed when the pick is made.
  const target = (): LibraryPickerTarget | null => {
    if (pick) return pick.target;
    return mode === "modal" ? (libraryPickerRequest()?.target ?? null) : null;
  };
  const places = createLibraryPlaces({
    world,
    isPage: mode === "page",
    target,
    accepts: props.filePickAccepts,
  });
  const contents = createLibraryContents(places);
  const files = createFileActions({ world, target, pick, close: () => props.onClose() });
  const openProjectInStudio = (id: string) => props.onOpenProject?.(id);
  const otherProject = createOtherProjectActions({ places, files, openProjectInStudio });
  // `pick!` holds because this test is handed on only where `pick` exists. Without
  // `filePickAccepts`, the kind alone decides.
  const isWanted = (row: LibraryFileRow) =>
    targetAcceptsKind(kindOfRow(row), pick!.target) &&
    (props.filePickAccepts?.({ name: row.name, type: row.mime }) ?? true);
  const bin =
    mode === "page"
      ? null
      : createRecentlyDeletedBin({
          world,
          pick: pick && {
            accepts: isWanted,
            allows: (rows) => !files.refuse(rows),
            take: files.pickRows,
          },
        });
  // `mount` runs now, and what it returns runs when the owner is disposed, so this state has to be
  // created inside a component or another reactive owner.
  onCleanup(libraryListingStore.mount());

  const focus = () => section()?.focus({ preventScroll: true });
  const leaveSearch = () => {
    // An empty text also cancels a search still waiting for its delay, which would otherwise take
    // effect in the next place.
    contents.searchFor("");
    contents.clearSelection();
    focus();
  };
  /** Leads to another place; a search and a selection are left behind. */
  const show = (place: LibraryPlace) => {
    bin?.setOpen(false);
    places.goTo(place);
    leaveSearch();
  };
  const openFolder = (folderId: string | null) => {
    const at = places.place();
    // Stays in the same home; null leads to its top level.
    if (at) show({ ...at, folderId, unorganized: false });
  };

  return {
    props,
    mode,
    world,
    target,
    pick,
    places,
    contents,
    files,
    otherProject,
    folders: createFolderActions({ world, places, files, otherProject, openFolder }),
    bin,
    focus,
    show,
    openFolder,
    openProjectInStudio,
    // Asks for the typed text instead of the delayed query, so the way up is there from the first
    // letter.
    canGoUp: () => contents.search().trim() !== "" || Boolean(places.place()?.folderId),
    // With “cat” typed inside a folder, the first call only clears the search, and the second
    // opens the parent folder.
    goUp(): void {
      if (contents.search().trim()) leaveSearch();
      else openFolder(places.folder()?.parent_id ?? null);
    },
    openBin(): void {
      bin?.setOpen(true);
      leaveSearch();
    },
    isBinOpen: () => bin?.isOpen() ?? false,
    /** What the field that searches is for. */
    searchLabel(): string {
      const wanted = target();
      if (wanted) return libraryPickerTitle(wanted);
      return contents.search().trim() ? "Results" : (places.folder()?.name ?? "Media library");
    },
  };
}

export type LibraryState = ReturnType<typeof createLibraryState>;

const LibraryContext = createContext<LibraryState>();
export const LibraryProvider = LibraryContext.Provider;
export function useLibrary(): LibraryState {
  const state = useContext(LibraryContext);
  if (!state) throw new Error("useLibrary must be used within the library");
  return state;
}

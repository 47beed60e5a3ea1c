/*
 * Takes an output from the question where it should go to its place in the media library, and
 * records that it was saved. `ask` sets the request and starts loading folders; `save` takes that
 * request, closes the dialog and only then sends the output. The running save is module state, so
 * there is one at a time across all pages, while request, folders and choice belong to each
 * `createLibrarySaving`. That must be called under a Solid owner, as it registers cleanups.
 */
import { askBeforeClosing } from "@ground/page";
import { libraryListingStore } from "@library/account";
import { toast } from "@ui/kit";
import { createMemo, createRoot, createSignal, onCleanup } from "solid-js";
import type { CreationSelection } from "./details";
import {
  folderLabel,
  folderOptions,
  type LibraryFolder,
  ProductionLibraryError,
  productionLibrary,
} from "./library";
import { readLastFolder, readLibrarySaves, recordLibrarySave, rememberLastFolder } from "./records";

/**
 * Only the library's own errors are worded for people; others give way to the fallback.
 */
const sentence = (error: unknown, fallback: string) =>
  error instanceof ProductionLibraryError ? error.message : fallback;

/** Saving goes on when the page is left, so it belongs to no page. */
const [savingOutput, setSavingOutput] = createSignal<string | null>(null);
/**
 * Its value isn't used: changing it makes `recorded` read the saves again.
 */
const [lastSave, setLastSave] = createSignal(0);
// A root of its own, so that leaving a page doesn't dispose of what is registered here.
createRoot(() => askBeforeClosing(() => savingOutput() !== null));

/** The library may not have told yet of what came a moment ago. */
const NEWS_MS = 60_000;

/** Saves outputs to the person's media library, one at a time. */
export function createLibrarySaving(ownerId: string) {
  const [request, setRequest] = createSignal<CreationSelection | null>(null);
  const [folders, setFolders] = createSignal<readonly LibraryFolder[] | null>(null);
  const [foldersError, setFoldersError] = createSignal<string | null>(null);
  // May name a folder that is gone by now; `loadFolders` checks it against the list.
  const [folderId, setFolderId] = createSignal(readLastFolder(ownerId));
  const [creating, setCreating] = createSignal(false);
  const recorded = createMemo(() => {
    lastSave();
    return readLibrarySaves(ownerId);
  });
  // Whoever has nothing in there needs no list of it.
  if (Object.keys(recorded()).length > 0) onCleanup(libraryListingStore.mount());
  // null means unknown. A listing that is absent or truncated can't prove that a file is missing.
  const keys = createMemo(() => {
    const listing = libraryListingStore.listing();
    return listing && !listing.truncated ? new Set(listing.rows.map(({ path }) => path)) : null;
  });
  /** Whether the library has it now: it may have been deleted there. */
  const isSaved = (url: string): boolean => {
    const save = recorded()[url];
    if (!save) return false;
    // Without a known listing the record alone counts, since undefined isn't false. If the listing
    // lacks the key, the record still counts for a minute: a save from 20 seconds ago is saved,
    // one from 90 seconds ago isn't.
    return keys()?.has(save.key) !== false || Date.now() - Date.parse(save.savedAt) < NEWS_MS;
  };
  // Ends only the loading of folders. A save doesn't get this signal and goes on after the page is
  // left.
  const leaving = new AbortController();
  onCleanup(() => leaving.abort());

  async function loadFolders(): Promise<void> {
    setFoldersError(null);
    try {
      const found = await productionLibrary.folders(leaving.signal);
      // Done before the list is set, so the select isn't given a choice that its list lacks.
      if (!found.some(({ id }) => id === folderId())) setFolderId(null);
      setFolders(found);
    } catch (error) {
      if (leaving.signal.aborted) return;
      const isSignedOut = error instanceof ProductionLibraryError && error.kind === "unauthenticated";
      setFoldersError(
        isSignedOut ? error.message : "Folders couldn’t be loaded, so this saves to Unorganized.",
      );
      setFolderId(null);
      // An empty list, not null: the dialog lets the person save only once there is a list.
      setFolders([]);
    }
  }

  return {
    ...{ request, folders, foldersError, folderId, creating, savingOutput, isSaved, setFolderId },
    close: () => setRequest(null),
    ask(selection: CreationSelection): void {
      if (isSaved(selection.output.url)) {
        toast.info("Already in your media library");
      } else if (savingOutput()) {
        toast.info("Wait for the current save to finish");
      } else {
        setRequest(selection);
        // Not awaited: the dialog opens at once and shows that folders are loading, or those of an
        // earlier request until new ones arrive.
        void loadFolders();
      }
    },
    async createFolder(name: string): Promise<boolean> {
      if (creating()) return false;
      setCreating(true);
      try {
        const folder = await productionLibrary.createFolder(name);
        // Added here without loading the list again, and then chosen.
        setFolders((before) => [...(before ?? []), folder]);
        setFolderId(folder.id);
        return true;
      } catch (error) {
        toast.error(sentence(error, "Couldn’t create the folder. Try again."));
        return false;
      } finally {
        setCreating(false);
      }
    },
    async save(): Promise<void> {
      const selection = request();
      if (!selection || savingOutput()) return;
      const { job, output } = selection;
      // Folder and label are read before the wait, so a later change of the choice affects neither
      // where this goes nor what the toast says.
      const folder = folderId();
      const label = folderLabel(folderOptions(folders() ?? []), folder);
      setRequest(null);
      setSavingOutput(output.url);
      try {
        const { url, key } = await productionLibrary.save(job, output, folder);
        recordLibrarySave(ownerId, output.url, { url, key, savedAt: new Date().toISOString() });
        // Comes after the record is written, or `recorded` would read the saves without this one.
        setLastSave(Date.now());
        rememberLastFolder(ownerId, folder);
        toast.success(folder ? `Saved to ${label}` : "Saved to your media library");
      } catch (error) {
        toast.error(sentence(error, "Couldn’t save to your library. Try again."));
      } finally {
        setSavingOutput(null);
      }
    },
  };
}

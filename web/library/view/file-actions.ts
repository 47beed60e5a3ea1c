/*
 * Carries out what a person does with library entries: downloading, moving, deleting from the
 * account and taking out of the project. Moving and deleting share one loop that works through the
 * account's rows in turn, counts what succeeded and reports failures together, while downloading
 * reports each failed file by itself. These three run inside the handover's `runBusy`, and its
 * `signal` also ends downloads. The handover's own members are passed on in the result, so callers
 * need only this one object.
 */
import { recordingCompanions } from "@document/sources";
import type { LibraryFileRow } from "@document/store";
import type { EditorWorld } from "@document/world/core";
import { downloadFile } from "@ground/desktop";
import { downloadMediaFile, StudioApiError, signMediaUrls } from "@service/studio";
import { tellFailure, toast } from "@ui/kit";
import { fileLibraryRowInFolder, libraryListingStore, recycleLibraryFile } from "../account";
import { downloadAssetFile } from "../assets/asset-actions";
import type { LibraryEntry } from "../assets/entries";
import { removeMediaFromProject } from "../assets/removal";
import { listUploads } from "../assets/uploads";
import { type LibraryPickerTarget, offerToShow } from "../picker";
import type { FilePick } from "./file-pick";
import { formatFileCount } from "./formats";
import { createHandover, rowsOf } from "./handover";
import { askLibraryDelete } from "./questions";

/** The id by which the account knows a file, also one that is listed with another project. */
export const accountIdOf = (row: LibraryFileRow): string => row.library_id ?? row.id;

/** Why nothing can be deleted just now, whichever file it is. */
const CANNOT_DELETE: Partial<Record<StudioApiError["kind"], () => void>> = {
  offline: () => toast.error("You’re offline", { description: "Reconnect, then delete again." }),
  unauthenticated: () => toast.info("Sign in to delete from your media library"),
};

/** What can be done with files of the library. */
export function createFileActions(options: {
  /**
   * Without a world, downloads come from the account, no camera films are looked up, and removing
   * from the project does nothing.
   */
  world: EditorWorld | undefined;
  target: () => LibraryPickerTarget | null;
  pick: FilePick | null;
  close: () => void;
}) {
  const { world, target } = options;
  const handover = createHandover(options);
  const { runBusy, signal } = handover;

  async function downloadLibraryFile({ name, row }: LibraryEntry): Promise<void> {
    if (!row) throw new Error("this file is not in your library");
    // The answer is a map by path, so a path that got no address shows up as undefined. The error
    // thrown for it is caught in `downloadEntries`, which names the file.
    const url = (await signMediaUrls([row.path], { signal })).get(row.path);
    if (!url) throw new Error("this file could not be signed for download");
    await downloadFile(await downloadMediaFile(url, signal), name);
  }

  const downloadEntries = (entries: readonly LibraryEntry[]) =>
    runBusy(async () => {
      for (const entry of entries) {
        const asset = entry.assetId !== null && world?.assets.get(entry.assetId);
        try {
          // The account may have what hasn't come to this device yet.
          const isHere = asset && !(asset.velkGap && entry.row);
          await (isHere ? downloadAssetFile(asset) : downloadLibraryFile(entry));
        } catch (error) {
          // An abort makes the running download fail, too. That is no failure to tell, and the
          // files after it are not begun.
          if (signal.aborted) return;
          tellFailure(`Couldn’t download “${entry.name}”`)(error);
        }
      }
    });

  /**
   * Does the same to several files, and tells of those with which it didn't work. Trouble that every further file would
   * meet, too, ends it; `tellTrouble` has words of its own for that.
   */
  async function forEachFile(
    entries: readonly LibraryEntry[],
    failed: string,
    work: (rowId: string) => Promise<unknown>,
    tellTrouble: typeof CANNOT_DELETE = {},
  ): Promise<number> {
    // With five rows, say the second fails for a reason of its own and the third because the
    // device is offline: `done` is 1, two errors are reported under one title, and rows four and
    // five are never tried.
    let done = 0;
    const errors: unknown[] = [];
    for (const row of rowsOf(entries)) {
      try {
        await work(accountIdOf(row));
        done++;
      } catch (error) {
        const kind = error instanceof StudioApiError ? error.kind : "failed";
        const tell = tellTrouble[kind];
        // The caller's words take the place of the general report, hence the return instead of a
        // break. What succeeded before still counts.
        if (tell) {
          tell();
          return done;
        }
        errors.push(error);
        // Comes after the push, so that the trouble that ends the loop is reported as well.
        if (kind === "offline" || kind === "unauthenticated") break;
      }
    }
    if (errors.length > 0) {
      const title = errors.length > 1 ? `${failed} ${formatFileCount(errors.length)}` : failed;
      // The title gives the number of failures, but only the first error is explained.
      tellFailure(title)(errors[0]);
    }
    return done;
  }

  const moveEntries = (entries: readonly LibraryEntry[], folderId: string | null) =>
    runBusy(async () => {
      const moved = await forEachFile(entries, "Couldn’t move", (id) => fileLibraryRowInFolder(id, folderId));
      // Either there was nothing to move or the loop has already told why it failed.
      if (moved === 0) return;
      const folder = libraryListingStore.listing()?.folders.find(({ id }) => id === folderId);
      // A folder that the listing doesn't contain is left unnamed; the message then gives just the
      // count.
      const where = folderId === null ? " out of the folder" : folder ? ` to ${folder.name}` : "";
      toast(`Moved ${formatFileCount(moved)}${where}`);
    });

  /** The films of cameras that are listed as one with the screens recorded beside them. */
  async function camerasOf(entries: readonly LibraryEntry[]): Promise<LibraryFileRow[]> {
    // Goes from the screens' asset ids to their camera films, from those to the keys of their
    // uploads, and from the keys to the account rows with the same path.
    const cameras = recordingCompanions(world?.assets.values() ?? []);
    const films = entries.flatMap(({ assetId }) => cameras.get(assetId ?? "") ?? []);
    // Spares the look at the uploads when no camera belongs to these entries.
    if (!world || films.length === 0) return [];
    const ids = new Set(films.map(({ id }) => id));
    const paths = new Set(
      (await listUploads(world)).flatMap(({ assetId, key }) => (ids.has(assetId) ? key : [])),
    );
    return libraryListingStore.listing()?.rows.filter(({ path }) => paths.has(path)) ?? [];
  }

  async function deleteFromAccountLibrary(entries: readonly LibraryEntry[]): Promise<void> {
    const listed = entries.filter(({ row }) => row);
    // Asked before `runBusy`, so the view isn't busy while the person makes up their mind.
    if (listed.length === 0 || !(await askLibraryDelete(listed.map(({ name }) => name)))) return;
    await runBusy(async () => {
      // `forEachFile` returns only a number. This set remembers which ids went, so that a screen
      // that couldn't be deleted keeps its camera film.
      const gone = new Set<string>();
      const recycle = async (id: string) => {
        await recycleLibraryFile(id);
        gone.add(id);
      };
      const moved = await forEachFile(listed, "Couldn’t delete from your library", recycle, CANNOT_DELETE);
      if (moved === 0) return;
      const deleted = listed.filter(({ row }) => row && gone.has(accountIdOf(row)));
      // The screens are gone by now, so a camera film that fails is passed over silently. Films
      // are not in the count that the message gives either.
      for (const row of await camerasOf(deleted)) await recycleLibraryFile(accountIdOf(row)).catch(() => {});
      const title = moved > 1 ? `Moved ${moved} files to Recently deleted` : "Moved to Recently deleted";
      toast.success(title, {
        description: "Your library keeps it for 30 days.",
        action: offerToShow({ kind: "bin" }),
      });
    });
  }

  return {
    ...handover,
    downloadEntries,
    moveEntries,
    deleteFromAccountLibrary,
    removeFromProject(entries: readonly LibraryEntry[]): Promise<void> {
      // Entries without an asset in the project drop out here.
      const assets = entries.flatMap(({ assetId }) => world?.assets.get(assetId ?? "") ?? []);
      return world ? removeMediaFromProject(world, assets) : Promise.resolve();
    },
    /** Files, folders and names can be changed while the library is open for the project as a whole. */
    isManaging: () => world !== undefined && target()?.kind === "project-media",
  };
}

export type FileActions = ReturnType<typeof createFileActions>;

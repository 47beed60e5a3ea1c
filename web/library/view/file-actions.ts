import { downloadMediaFile, StudioApiError, signMediaUrls } from "@engine/cloud/studio";
import { downloadFile } from "@engine/desktop";
import type { LibraryFileRow } from "@engine/store";
import type { EditorWorld } from "@engine/world/core";
import { toast, userFacingErrorMessage } from "@ui/kit";
import { createSignal, onCleanup } from "solid-js";
import {
  fileLibraryRowInFolder,
  importLibraryAsset,
  libraryListingStore,
  recycleLibraryFile,
} from "../account";
import { downloadAssetFile } from "../assets/asset-actions";
import type { LibraryEntry } from "../assets/entries";
import { removeMediaFromProject } from "../assets/removal";
import { type LibraryPickerTarget, libraryPickerActions, libraryPickerRequest, offerToShow } from "../picker";
import type { FilePick } from "./file-pick";
import { formatFileCount } from "./formats";
import { askLibraryDelete } from "./questions";

const rowsOf = (entries: readonly LibraryEntry[]): LibraryFileRow[] =>
  entries.flatMap(({ row }) => row ?? []);
/** The id by which the account knows a file, also one that is listed with another project. */
export const accountIdOf = (row: LibraryFileRow): string => row.library_id ?? row.id;

/** Why nothing can be deleted just now, whichever file it is. */
const CANNOT_DELETE: Partial<Record<StudioApiError["kind"], () => void>> = {
  offline: () => toast.error("You’re offline", { description: "Reconnect, then delete again." }),
  unauthenticated: () => toast.info("Sign in to delete from your media library"),
};

/** What can be done with files of the library. One thing is done at a time. */
export function createFileActions(options: {
  world: EditorWorld | undefined;
  target: () => LibraryPickerTarget | null;
  pick: FilePick | null;
  close: () => void;
}) {
  const { world, target, pick, close } = options;
  const [busy, setBusy] = createSignal(false);
  /** Why files could not be handed over; stands in the view until the next try. */
  const [problem, setProblem] = createSignal<string | null>(null);
  /** Files on their way into the project, and why others did not arrive. */
  const [pulls, setPulls] = createSignal<ReadonlyMap<string, { error: string | null }>>(new Map());
  const ending = new AbortController();
  const { signal } = ending;
  onCleanup(() => ending.abort());

  async function runBusy(work: () => Promise<unknown>): Promise<void> {
    if (busy()) return;
    setBusy(true);
    setProblem(null);
    try {
      await work();
    } catch (error) {
      if (signal.aborted) return;
      if (!pick) throw error;
      setProblem(pick.failure);
    } finally {
      setBusy(false);
    }
  }

  const notePull = (id: string, state: { error: string | null } | null) =>
    setPulls((before) => {
      const after = new Map(before);
      if (state) after.set(id, state);
      else after.delete(id);
      return after;
    });

  /** The project's asset for a file, which comes from the account if need be; null, after telling why, when it doesn't. */
  async function bringIntoProject(entry: LibraryEntry): Promise<string | null> {
    if (entry.assetId !== null || !entry.row || !world) return entry.assetId;
    notePull(entry.id, { error: null });
    try {
      const asset = await importLibraryAsset(world, entry.row);
      notePull(entry.id, null);
      return asset.id;
    } catch (error) {
      const reason = userFacingErrorMessage(error);
      notePull(entry.id, { error: reason });
      toast.error(`Couldn’t add “${entry.name}”`, { description: reason });
      return null;
    }
  }

  const pickFiles = (rows: readonly LibraryFileRow[]) =>
    runBusy(async () => {
      if (!pick || rows.length === 0) return;
      const refusal = pick.refuse(rows.map(({ size_bytes }) => size_bytes));
      if (refusal) return void setProblem(refusal);
      await pick.pickLibraryFiles(rows, signal);
      if (!signal.aborted) close();
    });

  /** Hands the chosen files to whoever opened the library. */
  async function commitPick(action: string, entries: readonly LibraryEntry[]): Promise<void> {
    if (entries.length === 0) return;
    if (pick) return pickFiles(rowsOf(entries));
    const request = libraryPickerRequest();
    if (!request) return;
    await runBusy(async () => {
      const ids: string[] = [];
      for (const entry of entries) {
        const id = await bringIntoProject(entry);
        if (signal.aborted) return;
        if (id !== null) ids.push(id);
      }
      // What did arrive stays in the project; the rest can be tried again.
      if (ids.length < entries.length) return;
      if (await request.commit(action, ids)) close();
      else
        toast.warning("Nothing was applied", {
          description: "The template changed while you were choosing.",
        });
    });
  }

  async function downloadLibraryFile({ name, row }: LibraryEntry): Promise<void> {
    if (!row) throw new Error("this file is not in your library");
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
          if (signal.aborted) return;
          toast.error(`Couldn’t download “${entry.name}”`, { description: userFacingErrorMessage(error) });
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
    let done = 0;
    const errors: unknown[] = [];
    for (const row of rowsOf(entries)) {
      try {
        await work(accountIdOf(row));
        done++;
      } catch (error) {
        const kind = error instanceof StudioApiError ? error.kind : "failed";
        const tell = tellTrouble[kind];
        if (tell) {
          tell();
          return done;
        }
        errors.push(error);
        if (kind === "offline" || kind === "unauthenticated") break;
      }
    }
    if (errors.length > 0) {
      const title = errors.length > 1 ? `${failed} ${formatFileCount(errors.length)}` : failed;
      toast.error(title, { description: userFacingErrorMessage(errors[0]) });
    }
    return done;
  }

  const moveEntries = (entries: readonly LibraryEntry[], folderId: string | null) =>
    runBusy(async () => {
      const moved = await forEachFile(entries, "Couldn’t move", (id) => fileLibraryRowInFolder(id, folderId));
      if (moved === 0) return;
      const folder = libraryListingStore.listing()?.folders.find(({ id }) => id === folderId);
      const where = folderId === null ? " out of the folder" : folder ? ` to ${folder.name}` : "";
      toast(`Moved ${formatFileCount(moved)}${where}`);
    });

  async function deleteFromAccountLibrary(entries: readonly LibraryEntry[]): Promise<void> {
    const listed = entries.filter(({ row }) => row);
    if (listed.length === 0 || busy() || !(await askLibraryDelete(listed.map(({ name }) => name)))) return;
    await runBusy(async () => {
      const moved = await forEachFile(
        listed,
        "Couldn’t delete from your library",
        recycleLibraryFile,
        CANNOT_DELETE,
      );
      if (moved === 0) return;
      const title = moved > 1 ? `Moved ${moved} files to Recently deleted` : "Moved to Recently deleted";
      toast.success(title, {
        description: "Your library keeps it for 30 days.",
        action: offerToShow({ kind: "bin" }),
      });
    });
  }

  return {
    busy,
    problem,
    pullOf: (id: string) => pulls().get(id),
    runBusy,
    bringIntoProject,
    commitPick,
    downloadEntries,
    moveEntries,
    deleteFromAccountLibrary,
    removeFromProject(entries: readonly LibraryEntry[]): Promise<void> {
      const assets = entries.flatMap(({ assetId }) => world?.assets.get(assetId ?? "") ?? []);
      return world ? removeMediaFromProject(world, assets) : Promise.resolve();
    },
    /** What the library was opened for, with so many files. */
    pickerActionFor(entries: readonly LibraryEntry[]) {
      const wanted = target();
      if (!wanted) return null;
      const present = entries.filter(({ assetId }) => assetId !== null).length;
      return libraryPickerActions(wanted, entries.length, present)[0]!;
    },
    /** Files, folders and names can be changed while the library is open for the project as a whole. */
    isManaging: () => world !== undefined && target()?.kind === "project-media",

    importFromComputer: (chosen: File[]) =>
      runBusy(async () => {
        if (!pick || chosen.length === 0) return;
        const files = pick.takeable(chosen);
        const refusal = pick.refuse(files.map(({ size }) => size));
        if (refusal) return void setProblem(refusal);
        await pick.pickComputerFiles(files, signal);
        if (!signal.aborted) close();
      }),
    /** For files that come back from "Recently deleted". */
    pickRows: pickFiles,
    refuse(rows: readonly LibraryFileRow[]): boolean {
      const refusal = pick?.refuse(rows.map(({ size_bytes }) => size_bytes)) ?? null;
      setProblem(refusal);
      return refusal !== null;
    },
  };
}

export type FileActions = ReturnType<typeof createFileActions>;

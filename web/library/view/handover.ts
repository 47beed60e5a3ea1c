import type { LibraryFileRow } from "@document/store";
import type { EditorWorld } from "@document/world/core";
import { toast, userFacingErrorMessage } from "@ui/kit";
import { createSignal, onCleanup } from "solid-js";
import { pullLibraryAsset } from "../account";
import type { LibraryEntry } from "../assets/entries";
import { type LibraryPickerTarget, libraryPickerActions, libraryPickerRequest } from "../picker";
import type { FilePick } from "./file-pick";
import { formatFileCount } from "./formats";

export const rowsOf = (entries: readonly LibraryEntry[]): LibraryFileRow[] =>
  entries.flatMap(({ row }) => row ?? []);

/** Hands files to whoever opened the library: to the open project, or to the form for which they are picked. */
export function createHandover(options: {
  world: EditorWorld | undefined;
  target: () => LibraryPickerTarget | null;
  pick: FilePick | null;
  close: () => void;
}) {
  const { world, target, pick, close } = options;
  const [isHandingOver, setHandingOver] = createSignal(false);
  /** Changes of the library itself that run or wait. */
  const [changes, setChanges] = createSignal(0);
  const busy = () => isHandingOver() || changes() > 0;
  /** Why files could not be handed over; stands in the view until the next try. */
  const [problem, setProblem] = createSignal<string | null>(null);
  /** Files on their way into the project, and why others did not arrive. */
  const [pulls, setPulls] = createSignal<ReadonlyMap<string, { error: string | null }>>(new Map());
  const ending = new AbortController();
  const { signal } = ending;
  onCleanup(() => ending.abort());

  let last: Promise<unknown> = Promise.resolve();
  /** One change comes after the other. None waits for files on their way into the project, which may take minutes. */
  async function runBusy(work: () => Promise<unknown>): Promise<void> {
    setChanges((count) => count + 1);
    setProblem(null);
    const run = last.then(work);
    last = run.catch(() => {});
    try {
      await run;
    } catch (error) {
      if (!signal.aborted) throw error;
    } finally {
      setChanges((count) => count - 1);
    }
  }
  /** Files go once, however often that is pressed. */
  async function handOver(work: () => Promise<unknown>): Promise<void> {
    if (busy()) return;
    setHandingOver(true);
    setProblem(null);
    try {
      await work();
    } catch (error) {
      if (signal.aborted) return;
      if (!pick) throw error;
      setProblem(pick.failure);
    } finally {
      setHandingOver(false);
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
      const asset = await pullLibraryAsset(world, entry.row);
      notePull(entry.id, null);
      return asset.id;
    } catch (error) {
      const reason = userFacingErrorMessage(error);
      notePull(entry.id, { error: reason });
      toast.error(`Couldn’t add “${entry.name}”`, { description: reason });
      return null;
    }
  }

  /** Says why files of these sizes can't be taken together, if they can't. */
  function refuse(sizes: readonly (number | null)[]): boolean {
    const refusal = pick?.refuse(sizes) ?? null;
    setProblem(refusal);
    return refusal !== null;
  }
  const sizesOf = (rows: readonly LibraryFileRow[]) => rows.map(({ size_bytes }) => size_bytes);

  const pickRows = (rows: readonly LibraryFileRow[]) =>
    handOver(async () => {
      if (!pick || rows.length === 0 || refuse(sizesOf(rows))) return;
      await pick.pickLibraryFiles(rows, signal);
      if (!signal.aborted) close();
    });

  return {
    busy,
    problem,
    /** Ends with the library's view. */
    signal,
    pullOf: (id: string) => pulls().get(id),
    runBusy,
    bringIntoProject,
    async commitPick(action: string, entries: readonly LibraryEntry[]): Promise<void> {
      if (entries.length === 0) return;
      if (pick) return pickRows(rowsOf(entries));
      const request = libraryPickerRequest();
      if (!request) return;
      await handOver(async () => {
        const ids: string[] = [];
        // Whoever wants files in the project gets all of them, also after closing the library.
        const goesOn = request.target.kind === "project-media";
        for (const entry of entries) {
          const id = await bringIntoProject(entry);
          if (signal.aborted && !goesOn) return;
          if (id !== null) ids.push(id);
        }
        if (signal.aborted) {
          if (ids.length > 0) toast.success(`Added ${formatFileCount(ids.length)} to the project`);
          return;
        }
        // What did arrive stays in the project; the rest can be tried again.
        if (ids.length < entries.length) return;
        if (await request.commit(action, ids)) close();
        else
          toast.warning("Nothing was applied", {
            description: "The template changed while you were choosing.",
          });
      });
    },
    /** What the library was opened for, with so many files. */
    pickerActionFor(entries: readonly LibraryEntry[]) {
      const wanted = target();
      if (!wanted) return null;
      const present = entries.filter(({ assetId }) => assetId !== null).length;
      return libraryPickerActions(wanted, entries.length, present)[0]!;
    },
    importFromComputer: (chosen: File[]) =>
      handOver(async () => {
        if (!pick || chosen.length === 0) return;
        const files = pick.takeable(chosen);
        if (refuse(files.map(({ size }) => size))) return;
        await pick.pickComputerFiles(files, signal);
        if (!signal.aborted) close();
      }),
    /** For files that come back from "Recently deleted". */
    pickRows,
    refuse: (rows: readonly LibraryFileRow[]) => refuse(sizesOf(rows)),
  };
}

import { onLibraryChange, StudioApiError } from "@engine/cloud/studio";
import type { LibraryFileRow } from "@engine/store";
import type { EditorWorld } from "@engine/world/core";
import { toast, userFacingErrorMessage } from "@ui/kit";
import { createMemo, createResource, createSignal, onCleanup } from "solid-js";
import {
  type BinRow,
  fetchBinListing,
  importLibraryAsset,
  libraryListingStore,
  purgeBinFile,
  restoreBinFile,
} from "../../account";
import { offerToShow } from "../../picker";
import { NO_TILES, type TileSelection } from "../../tiles/tile-selection";
import { formatFileCount } from "../formats";
import { askPermanentDelete } from "../questions";

const RETENTION_DAYS = 30;
const PURGED_AT_ONCE = 3;
/** A tile fades for so long before it goes. */
const LEAVE_MS = 200;

/** While files are picked for a form, those that come back are picked at once. */
export interface BinPickOptions {
  accepts: (row: LibraryFileRow) => boolean;
  /** False, after telling why, when these can't be taken together. */
  allows: (rows: readonly LibraryFileRow[]) => boolean;
  take: (rows: readonly LibraryFileRow[]) => Promise<void>;
}

/** A file that is deleted, restored and deleted again is a new one here. */
const keyOf = ({ id, deleted_at }: BinRow) => `${id}@${deleted_at}`;

function createIdSet() {
  const [ids, setIds] = createSignal<ReadonlySet<string>>(new Set());
  return {
    ids,
    add: (...more: string[]) => setIds((before) => new Set([...before, ...more])),
    remove: (id: string) => setIds((before) => new Set([...before].filter((other) => other !== id))),
  };
}

/** How the view of the bin answers the keyboard. */
export interface BinKeys {
  /** False for a key that means nothing here. */
  handleKey: (event: KeyboardEvent) => boolean;
  selectFirst: () => void;
}

/** The files that were deleted lately, and the ways back and out. */
export function createRecentlyDeletedBin({
  world,
  pick,
}: {
  /** What is restored comes into this project, too. */
  world: EditorWorld | undefined;
  pick: BinPickOptions | null;
}) {
  const [isOpen, setOpen] = createSignal(false);
  const [listing, { refetch }] = createResource(
    // Other devices put files here, too, which the library then lacks.
    () => ({ isOpen: isOpen(), library: libraryListingStore.listing() }),
    () => fetchBinListing(),
  );
  onCleanup(onLibraryChange(() => void refetch()));
  const restoring = createIdSet();
  const purging = createIdSet();
  const leaving = createIdSet();
  const gone = createIdSet();
  const [selection, setSelection] = createSignal<TileSelection>(NO_TILES);
  let keys: BinKeys | null = null;
  const [order, setOrder] = createSignal<readonly string[]>([]);

  const latest = createMemo<{ rows: BinRow[]; retentionDays: number } | undefined>((before) => {
    if (listing.state === "errored") return undefined;
    const next = listing.state === "ready" ? listing.latest : before;
    if (!next || next === before) return before;
    // Rows that are as before keep their tiles.
    const known = new Map(before?.rows.map((row) => [keyOf(row), row]));
    return { ...next, rows: next.rows.map((row) => known.get(keyOf(row)) ?? row) };
  });
  const rows = createMemo(
    () => latest()?.rows.filter((row) => !gone.ids().has(keyOf(row)) && (!pick || pick.accepts(row))) ?? [],
  );
  const isBusy = (id: string) => restoring.ids().has(id) || purging.ids().has(id);
  const free = (wanted: readonly BinRow[]) =>
    wanted.filter(({ id }) => !isBusy(id) && !leaving.ids().has(id));

  function leave(row: BinRow): void {
    leaving.add(row.id);
    setTimeout(() => {
      gone.add(keyOf(row));
      leaving.remove(row.id);
    }, LEAVE_MS);
  }

  /** Tells of the files with which something did not work. */
  function report(what: string, failures: readonly { row: BinRow; error: unknown }[]): void {
    const [first] = failures;
    if (!first) return;
    const isFull = failures.some(
      ({ error }) => error instanceof StudioApiError && error.kind === "too_large",
    );
    const reason = userFacingErrorMessage(first.error);
    const one = failures.length === 1;
    toast.error(one ? what : `${what} ${formatFileCount(failures.length)}`, {
      description: isFull
        ? "There is no room for them in your storage."
        : one
          ? `${first.row.name}: ${reason}`
          : reason,
    });
  }

  async function restoreRows(wanted: readonly BinRow[]): Promise<void> {
    const chosen = free(wanted);
    if (chosen.length === 0 || (pick && !pick.allows(chosen))) return;
    restoring.add(...chosen.map(({ id }) => id));
    const failures: { row: BinRow; error: unknown }[] = [];
    const restored: BinRow[] = [];
    // One after the other: each may take the room that is left.
    for (const row of chosen) {
      try {
        await restoreBinFile(row.id);
        restored.push(row);
        leave(row);
      } catch (error) {
        failures.push({ row, error });
      }
      restoring.remove(row.id);
    }
    report("Couldn’t restore", failures);
    if (restored.length === 0) return;
    if (pick) return pick.take(restored);
    if (!world) return;
    const [{ id: rowId }] = restored as [BinRow];
    const action = offerToShow({ kind: "reveal", rowId });
    let arrived = 0;
    for (const row of restored) {
      await importLibraryAsset(world, row).then(
        () => arrived++,
        // It is in the library, which is what was asked for.
        (error) => console.warn("[velk/media] a restored file did not come into the project", error),
      );
    }
    if (arrived === 0)
      toast.success(`Restored ${formatFileCount(restored.length)} to your library`, { action });
    else if (restored.length === 1)
      toast.success("Restored to this project", { description: restored[0]!.name, action });
    else toast.success(`Restored ${formatFileCount(arrived)} to this project`, { action });
  }

  async function purgeRows(wanted: readonly BinRow[]): Promise<void> {
    const chosen = free(wanted);
    if (chosen.length === 0 || !(await askPermanentDelete(chosen.map(({ name }) => name)))) return;
    purging.add(...chosen.map(({ id }) => id));
    const failures: { row: BinRow; error: unknown }[] = [];
    const waiting = [...chosen];
    const work = async () => {
      for (let row = waiting.shift(); row; row = waiting.shift()) {
        const { id } = row;
        await purgeBinFile(id).then(leave.bind(null, row), (error) => failures.push({ row: row!, error }));
        purging.remove(id);
      }
    };
    await Promise.all(Array.from({ length: PURGED_AT_ONCE }, work));
    report("Couldn’t delete", failures);
    const deleted = chosen.length - failures.length;
    if (deleted === 0) return;
    if (chosen.length === 1) toast.success("Deleted permanently", { description: chosen[0]!.name });
    else toast.success(`Deleted ${formatFileCount(deleted)} permanently`);
  }

  return {
    isOpen,
    setOpen,
    error: () => (listing.state === "errored" ? listing.error : null),
    reload: () => void refetch(),
    isLoading: () => listing.loading && !latest(),
    latest,
    rows,
    retentionDays: () => latest()?.retentionDays ?? RETENTION_DAYS,
    restoring: restoring.ids,
    purging: purging.ids,
    leaving: leaving.ids,
    restoreRows,
    purgeRows,
    /** Answers how to end that. */
    attachKeys(handler: BinKeys): () => void {
      keys = handler;
      return () => {
        if (keys === handler) keys = null;
      };
    },
    handleKey: (event: KeyboardEvent): boolean => keys?.handleKey(event) ?? false,
    selectFirst: (): void => keys?.selectFirst(),
    selection,
    setSelection,
    clearSelection: () => void setSelection(NO_TILES),
    /** The ids that are in sight. */
    order,
    setOrder,
    selectedRows(): BinRow[] {
      const { ids } = selection();
      if (ids.size === 0) return [];
      const byId = new Map(rows().map((row) => [row.id, row]));
      return order().flatMap((id) => (ids.has(id) ? (byId.get(id) ?? []) : []));
    },
    selectAll(): void {
      const [first] = order();
      if (first !== undefined)
        setSelection({ ids: new Set(order()), anchor: first, focus: order().at(-1) ?? null });
    },
  };
}

export type RecentlyDeletedBin = ReturnType<typeof createRecentlyDeletedBin>;

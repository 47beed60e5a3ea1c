/*
 * Holds the state of the recently deleted files and carries out their restoring and permanent
 * deletion. The listing supplies the rows, while two id sets mark the rows being worked on, so
 * that a second request leaves them out. The selection and the order in sight are kept here but
 * are written by the view that is mounted, which also lends its keyboard handlers through
 * `attachKeys`. Both actions narrow the wanted rows first, then do the work, tell of failures, and
 * last tell of what succeeded.
 */
import type { LibraryFileRow } from "@document/store";
import type { EditorWorld } from "@document/world/core";
import { StudioApiError } from "@service/studio";
import { toast, userFacingErrorMessage } from "@ui/kit";
import { createSignal } from "solid-js";
import { type BinRow, pullLibraryAsset, purgeBinFile, restoreBinFile } from "../../account";
import { offerToShow } from "../../picker";
import { NO_TILES, type TileSelection } from "../../tiles/tile-selection";
import { formatFileCount } from "../formats";
import { askPermanentDelete } from "../questions";
import { createBinListing, createIdSet } from "./bin-listing";

const PURGED_AT_ONCE = 3;

/** While files are picked for a form, those that come back are picked at once. */
export interface BinPickOptions {
  /**
   * Decides which rows the bin lists at all while picking.
   */
  accepts: (row: LibraryFileRow) => boolean;
  /** False, after telling why, when these can't be taken together. */
  allows: (rows: readonly LibraryFileRow[]) => boolean;
  /**
   * Gets just the rows whose restore succeeded, after the failures have been reported; it isn't
   * called when there are none.
   */
  take: (rows: readonly LibraryFileRow[]) => Promise<void>;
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
  const listing = createBinListing(isOpen, (row) => !pick || pick.accepts(row));
  const { rows, leaving, leave } = listing;
  const restoring = createIdSet();
  const purging = createIdSet();
  const [selection, setSelection] = createSignal<TileSelection>(NO_TILES);
  let keys: BinKeys | null = null;
  // Ids in display order, empty while no view has set them. `selectedRows` and `selectAll` go by
  // this, so they can't reach rows that a search or filter hides.
  const [order, setOrder] = createSignal<readonly string[]>([]);

  const isBusy = (id: string) => restoring.ids().has(id) || purging.ids().has(id);
  // Drops rows that are already being restored or purged, or that are on their way out of the
  // list, so a repeated key press starts nothing twice.
  const free = (wanted: readonly BinRow[]) => wanted.filter(({ id }) => !isBusy(id) && !leaving().has(id));

  /** Tells of the files with which something did not work. */
  function report(what: string, failures: readonly { row: BinRow; error: unknown }[]): void {
    const [first] = failures;
    if (!first) return;
    // One failure for lack of room decides the description for the whole batch, even if the first
    // failure had another cause.
    const isFull = failures.some(
      ({ error }) => error instanceof StudioApiError && error.kind === "too_large",
    );
    const reason = userFacingErrorMessage(first.error);
    const one = failures.length === 1;
    // A single failure names its file and reason; with three, the title carries the count and the
    // description gives the first error's reason alone.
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
    // All chosen rows are marked before the first request, so those still waiting their turn count
    // as busy too. Each mark goes when its own row is done, whether it worked or not.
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
    // Picking ends here: the restored files go to the form, and nothing is pulled into a project
    // or announced.
    if (pick) return pick.take(restored);
    if (!world) return;
    const [{ id: rowId }] = restored as [BinRow];
    const action = offerToShow({ kind: "reveal", rowId });
    let arrived = 0;
    // A failed pull doesn't undo the restore. If three files are restored and two arrive, the
    // toast counts two for the project; if none arrives, it counts all three for the library.
    for (const row of restored) {
      await pullLibraryAsset(world, row).then(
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
    // The workers share `waiting`, and `shift` takes a row without a pause in between, so no row
    // is handed out twice. With five files, three start at once and the fourth starts when one of
    // them ends; with one file, the other two workers find nothing and stop.
    const work = async () => {
      for (let row = waiting.shift(); row; row = waiting.shift()) {
        const { id } = row;
        // The rejection is turned into an entry in `failures`, so one failed file neither stops
        // its worker nor makes `Promise.all` reject.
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
    ...listing,
    restoring: restoring.ids,
    purging: purging.ids,
    restoreRows,
    purgeRows,
    /** Answers how to end that. */
    attachKeys(handler: BinKeys): () => void {
      keys = handler;
      // The comparison matters when a new view attaches before the old one cleans up: the old one
      // must not take away the new one's keys.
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
    // Follows the order on screen, not the order of selecting. Ids that are no longer among the
    // rows are dropped.
    selectedRows(): BinRow[] {
      const { ids } = selection();
      if (ids.size === 0) return [];
      const byId = new Map(rows().map((row) => [row.id, row]));
      return order().flatMap((id) => (ids.has(id) ? (byId.get(id) ?? []) : []));
    },
    selectAll(): void {
      // Anchor and focus go to the two ends. With nothing in sight, the selection stays as it is.
      const [first] = order();
      if (first !== undefined)
        setSelection({ ids: new Set(order()), anchor: first, focus: order().at(-1) ?? null });
    },
  };
}

export type RecentlyDeletedBin = ReturnType<typeof createRecentlyDeletedBin>;

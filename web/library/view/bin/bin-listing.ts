import { onLibraryChange } from "@service/studio";
import { type Accessor, createMemo, createResource, createSignal, onCleanup } from "solid-js";
import { type BinRow, fetchBinListing, libraryListingStore } from "../../account";

const RETENTION_DAYS = 30;
/** A tile fades for so long before it goes. */
const LEAVE_MS = 200;

/** A file that is deleted, restored and deleted again is a new one here. */
const keyOf = ({ id, deleted_at }: BinRow) => `${id}@${deleted_at}`;

export function createIdSet() {
  const [ids, setIds] = createSignal<ReadonlySet<string>>(new Set());
  return {
    ids,
    add: (...more: string[]) => setIds((before) => new Set([...before, ...more])),
    remove: (id: string) => setIds((before) => new Set([...before].filter((other) => other !== id))),
  };
}

/** The files that the account keeps for a while after they were deleted. `accepts` tells which are shown. */
export function createBinListing(isOpen: Accessor<boolean>, accepts: (row: BinRow) => boolean) {
  const [listing, { refetch }] = createResource(
    // Other devices put files here, too, which the library then lacks.
    () => ({ isOpen: isOpen(), library: libraryListingStore.listing() }),
    () => fetchBinListing(),
  );
  onCleanup(onLibraryChange(() => void refetch()));
  const leaving = createIdSet();
  const gone = createIdSet();
  const latest = createMemo<{ rows: BinRow[]; retentionDays: number } | undefined>((before) => {
    if (listing.state === "errored") return undefined;
    const next = listing.state === "ready" ? listing.latest : before;
    if (!next || next === before) return before;
    // Rows that are as before keep their tiles.
    const known = new Map(before?.rows.map((row) => [keyOf(row), row]));
    return { ...next, rows: next.rows.map((row) => known.get(keyOf(row)) ?? row) };
  });
  const rows = createMemo(
    () => latest()?.rows.filter((row) => !gone.ids().has(keyOf(row)) && accepts(row)) ?? [],
  );

  return {
    error: () => (listing.state === "errored" ? listing.error : null),
    reload: () => void refetch(),
    isLoading: () => listing.loading && !latest(),
    latest,
    rows,
    retentionDays: () => latest()?.retentionDays ?? RETENTION_DAYS,
    leaving: leaving.ids,
    /** It is no longer there. */
    leave(row: BinRow): void {
      leaving.add(row.id);
      setTimeout(() => {
        gone.add(keyOf(row));
        leaving.remove(row.id);
      }, LEAVE_MS);
    },
  };
}

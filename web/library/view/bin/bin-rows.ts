import { searchForm } from "@ground/basics";
import type { BinRow } from "../../account";
import { type LibraryKindFilter, type LibrarySort, mediaKindOf } from "../../assets/entries";

export interface BinGroup {
  key: "today" | "yesterday" | "week" | "older" | "all";
  /** Empty where the rows need no heading. */
  label: string;
  rows: BinRow[];
}

const DAY_MS = 24 * 60 * 60 * 1000;
const { compare } = new Intl.Collator(undefined, { numeric: true, sensitivity: "base" });

export const kindOfRow = ({ mime }: Pick<BinRow, "mime">) =>
  mediaKindOf(mime.split("/", 1)[0]!.toUpperCase());
const deletedAt = ({ deleted_at }: BinRow) => Date.parse(deleted_at) || 0;

export function filterBinRows(
  rows: readonly BinRow[],
  query: string,
  filter: LibraryKindFilter,
  sort: LibrarySort,
): BinRow[] {
  const searched = searchForm(query.trim());
  const found = rows.filter(
    (row) => (filter === "ALL" || kindOfRow(row) === filter) && searchForm(row.name).includes(searched),
  );
  const byName = (a: BinRow, b: BinRow) => compare(a.name, b.name);
  if (sort === "name") return found.sort(byName);
  if (sort === "kind") return found.sort((a, b) => compare(kindOfRow(a), kindOfRow(b)) || byName(a, b));
  // An unknown size comes last.
  if (sort === "size")
    return found.sort((a, b) => (b.size_bytes ?? -1) - (a.size_bytes ?? -1) || byName(a, b));
  return found.sort((a, b) => deletedAt(b) - deletedAt(a));
}

/** By the day on which they were deleted, unless they are in another order. */
export function groupBinRows(rows: readonly BinRow[], sort: LibrarySort, now = Date.now()): BinGroup[] {
  if (rows.length === 0) return [];
  if (sort !== "recent") return [{ key: "all", label: "", rows: [...rows] }];
  // Days that the clock is put forward or back are shorter or longer.
  const midnight = (daysAgo: number) => {
    const day = new Date(now);
    return new Date(day.getFullYear(), day.getMonth(), day.getDate() - daysAgo).getTime();
  };
  const groups: (BinGroup & { from: number })[] = [
    { key: "today", label: "Today", from: midnight(0), rows: [] },
    { key: "yesterday", label: "Yesterday", from: midnight(1), rows: [] },
    { key: "week", label: "Last 7 days", from: midnight(6), rows: [] },
    { key: "older", label: "Older", from: Number.NEGATIVE_INFINITY, rows: [] },
  ];
  for (const row of rows) groups.find(({ from }) => deletedAt(row) >= from)!.rows.push(row);
  return groups.filter((group) => group.rows.length > 0);
}

/** Calendar days until a file is deleted for good: 0 when that is today, null when something still keeps it. */
export function daysLeftOf({ deleted_at }: BinRow, retentionDays: number, now: number): number | null {
  const since = Date.parse(deleted_at);
  if (Number.isNaN(since)) return null;
  const dayOf = (time: number) => new Date(time).setHours(0, 0, 0, 0);
  const days = Math.round((dayOf(since + retentionDays * DAY_MS) - dayOf(now)) / DAY_MS);
  return days < 0 ? null : days;
}

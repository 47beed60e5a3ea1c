import { type AssetRecord, recordingCompanions } from "@document/sources";
import type { LibraryFileRow, MediaKind } from "@document/store";
import { searchForm } from "@ground/basics";

/** One file in a list of media: of the account's library, of the open project, or of both. */
export interface LibraryEntry {
  /** "lib:" and the row's id, or "loc:" and the asset's. */
  readonly id: string;
  readonly row: LibraryFileRow | null;
  /** The open project's asset that is this file. */
  readonly assetId: string | null;
  readonly kind: MediaKind | "OTHER";
  readonly name: string;
  /** Milliseconds since the epoch; 0 when unknown. */
  readonly sortKey: number;
  /** Its folder in the library and in the project; null at the top level. */
  readonly libFolderId: string | null;
  readonly projFolderId: string | null;
}

export type AssetSummary = Pick<
  AssetRecord,
  "id" | "hash" | "type" | "name" | "createdAt" | "folderId" | "velkRecording"
>;

export const LIBRARY_KIND_FILTERS = [
  { value: "ALL", label: "All", icon: "all-media-types" },
  { value: "VIDEO", label: "Video", icon: "video" },
  { value: "IMAGE", label: "Image", icon: "media-image" },
  { value: "AUDIO", label: "Audio", icon: "media-audio" },
] as const;
export type LibraryKindFilter = (typeof LIBRARY_KIND_FILTERS)[number]["value"];

export const LIBRARY_SORT_OPTIONS = [
  { value: "recent", label: "Recent" },
  { value: "name", label: "Name" },
  { value: "size", label: "Size" },
  { value: "kind", label: "Kind" },
] as const;
export type LibrarySort = (typeof LIBRARY_SORT_OPTIONS)[number]["value"];

const KINDS: readonly string[] = ["IMAGE", "VIDEO", "AUDIO"] satisfies MediaKind[];
/** What lists show a file as, by the type of its asset. */
export const mediaKindOf = (type: string): LibraryEntry["kind"] =>
  KINDS.includes(type) ? (type as MediaKind) : "OTHER";
const timeOf = (date: string) => Date.parse(date) || 0;
const { compare } = new Intl.Collator(undefined, { numeric: true });

/** The newest first. */
export const compareLibraryEntries = (
  a: Pick<LibraryEntry, "id" | "name" | "sortKey">,
  b: Pick<LibraryEntry, "id" | "name" | "sortKey">,
): number => b.sortKey - a.sortKey || compare(a.name, b.name) || (a.id < b.id ? -1 : 1);

/** A project's media in the order of all lists. */
export const inLibraryOrder = <Asset extends AssetSummary>(assets: Iterable<Asset>): Asset[] =>
  [...assets]
    .map((asset) => ({ asset, id: asset.id, name: asset.name, sortKey: timeOf(asset.createdAt) }))
    .sort(compareLibraryEntries)
    .map(({ asset }) => asset);

/** What importing the row's file would give as the asset's `hash`. */
export const importKeyOf = ({ name, size_bytes, created_at }: LibraryFileRow) =>
  `${name}-${size_bytes}-${Date.parse(created_at)}`;

/**
 * Joins the library's rows with the project's assets, each file once. `remotes` tells under which key an asset was
 * uploaded.
 */
export function buildLibraryEntries(
  listing: { rows: readonly LibraryFileRow[] } | null,
  assets: readonly AssetSummary[],
  remotes: Iterable<{ assetId: string; key: string }> = [],
): LibraryEntry[] {
  const byId = new Map(assets.map((asset) => [asset.id, asset]));
  const byHash = new Map(assets.map((asset) => [asset.hash, asset]));
  const byKey = new Map([...remotes].map(({ assetId, key }) => [key, byId.get(assetId)]));
  const hidden = new Set(recordingCompanions(assets).values());
  const matched = new Set<AssetSummary>();
  const entries: LibraryEntry[] = [];
  for (const row of listing?.rows ?? []) {
    const asset = byKey.get(row.path) ?? byHash.get(importKeyOf(row));
    if (asset) matched.add(asset);
    if (asset && hidden.has(asset)) continue;
    entries.push({
      id: `lib:${row.id}`,
      row,
      assetId: asset?.id ?? null,
      kind: mediaKindOf(row.mime.split("/", 1)[0]!.toUpperCase()),
      name: asset?.name ?? row.name,
      sortKey: timeOf(row.created_at),
      libFolderId: row.folder_id,
      projFolderId: asset?.folderId ?? null,
    });
  }
  for (const asset of assets) {
    if (asset.type === "SCRIPT" || matched.has(asset) || hidden.has(asset)) continue;
    entries.push({
      id: `loc:${asset.id}`,
      row: null,
      assetId: asset.id,
      kind: mediaKindOf(asset.type),
      name: asset.name,
      sortKey: timeOf(asset.createdAt),
      libFolderId: null,
      projFolderId: asset.folderId,
    });
  }
  return entries.sort(compareLibraryEntries);
}

export interface LibraryFilter {
  filter: LibraryKindFilter;
  /** Part of a name, in any case; spaces around it don't count. */
  query: string;
}

export function filterLibraryEntries<Entry extends Pick<LibraryEntry, "kind" | "name">>(
  entries: readonly Entry[],
  { filter, query }: LibraryFilter,
): Entry[] {
  const searched = searchForm(query.trim());
  return entries.filter(
    ({ kind, name }) =>
      (filter === "ALL" || kind === filter) && (!searched || searchForm(name).includes(searched)),
  );
}

/** What is listed where somebody looks: the files that lie there, or all that a search finds, wherever they lie. */
export function filterEntriesInOpenFolder(
  entries: readonly LibraryEntry[],
  { isHere, ...filter }: LibraryFilter & { isHere: (entry: LibraryEntry) => boolean },
): LibraryEntry[] {
  const found = filterLibraryEntries(entries, filter);
  return filter.query.trim() ? found : found.filter(isHere);
}

const byName = new Intl.Collator(undefined, { numeric: true, sensitivity: "base" });
const compareNames = (a: { name: string }, b: { name: string }) => byName.compare(a.name, b.name);
/** Files of unknown size come last. */
const sizeOf = ({ row }: Pick<LibraryEntry, "row">) => row?.size_bytes ?? -1;

/** A new list; "recent" is the order in which entries are built. */
export function sortLibraryEntries(entries: readonly LibraryEntry[], choice: LibrarySort): LibraryEntry[] {
  if (choice === "name") return entries.toSorted(compareNames);
  if (choice === "size") return entries.toSorted((a, b) => sizeOf(b) - sizeOf(a) || compareNames(a, b));
  if (choice === "kind")
    return entries.toSorted((a, b) => a.kind.localeCompare(b.kind) || compareNames(a, b));
  return [...entries];
}

/** What can be chosen for somebody who takes certain kinds; without such a wish, what the library has. */
export const entriesAcceptedByTarget = (
  entries: readonly LibraryEntry[],
  isWanted: ((kind: LibraryEntry["kind"]) => boolean) | null,
): LibraryEntry[] => entries.filter(isWanted ? ({ kind }) => isWanted(kind) : ({ row }) => row !== null);

/** Whether two records have the same fields with the same values. Lists have thousands, so nothing is copied. */
function isSameRecord<T extends object>(a: T | null, b: T | null): boolean {
  if (a === b) return true;
  if (!a || !b) return false;
  let fields = 0;
  for (const field in a) {
    if (a[field] !== b[field]) return false;
    fields++;
  }
  for (const _ in b) fields--;
  return fields === 0;
}

const isSameEntry = (a: LibraryEntry, b: LibraryEntry): boolean =>
  isSameRecord(a.row, b.row) &&
  (a.row === b.row ? isSameRecord(a, b) : isSameRecord({ ...a, row: b.row }, b));

/** Takes over the entries that are as before, and the very same list when all of them are. */
export function reuseUnchangedLibraryEntries(
  before: readonly LibraryEntry[],
  next: readonly LibraryEntry[],
): readonly LibraryEntry[] {
  const known = new Map(before.map((entry) => [entry.id, entry]));
  const reused = next.map((entry) => {
    const old = known.get(entry.id);
    return old && isSameEntry(old, entry) ? old : entry;
  });
  const isSame = reused.length === before.length && reused.every((entry, at) => entry === before[at]);
  return isSame ? before : reused;
}

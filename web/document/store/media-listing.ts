/*
 * Turns a project document's folders and assets into rows of the library's shape, and helps to
 * order, nest and join them. Folders are listed first, because an asset keeps its folder only if
 * that folder made the list. Document values are checked at run time: unusable records drop out,
 * while a bad date, size or parent gets a fallback. Rows can then be matched to library rows by
 * path and joined, with the project's own metadata taking precedence.
 */
import type { MediaMeta } from "@contracts/library";
import { isFiniteNumber } from "@contracts/values";
import type { MediaFolder } from "@document/world/core";
import type { ProjectDocument } from "./document";
import { getAssetAspectRatio } from "./media-metadata";

export interface LibraryFolderRow {
  id: string;
  parent_id: string | null;
  name: string;
  sort: number;
  created_at: string;
}

export interface LibraryFileRow {
  id: string;
  name: string;
  mime: string;
  /** The key of the file in the cloud. */
  path: string;
  url: string;
  thumb_url: string | null;
  size_bytes: number | null;
  folder_id: string | null;
  created_at: string;
  meta?: MediaMeta;
  library_id?: string;
}

export type MediaKind = "IMAGE" | "VIDEO" | "AUDIO";
export interface ProjectMediaIndex {
  folders: LibraryFolderRow[];
  entries: { row: LibraryFileRow; folderId: string | null; kind: MediaKind }[];
  unavailable: { name: string; kind: MediaKind; reason: string }[];
}

const { compare } = new Intl.Collator("en");
/**
 * Only the test trims: " a " comes back with its spaces, while "  " becomes null.
 */
const textOrNull = (value: unknown): string | null =>
  typeof value === "string" && value.trim() !== "" ? value : null;
const dateOr = (value: unknown, fallback: string) =>
  typeof value === "string" && !Number.isNaN(Date.parse(value)) ? value : fallback;
const sizeOrNull = (value: unknown) => (isFiniteNumber(value) && value >= 0 ? value : null);

/** Folders that the person put in order come first; the rest stand by name. */
export function compareMediaFolders(a: MediaFolder, b: MediaFolder): number {
  const [orderA, orderB] = [a.velkOrder, b.velkOrder];
  // After this line either both folders have an order or neither has. Without one, or with equal
  // ones, `byOrder` is 0 and the name decides, then the id.
  if (isFiniteNumber(orderA) !== isFiniteNumber(orderB)) return isFiniteNumber(orderA) ? -1 : 1;
  const byOrder = isFiniteNumber(orderA) && isFiniteNumber(orderB) ? orderA - orderB : 0;
  return byOrder || compare(a.name, b.name) || compare(a.id, b.id);
}

/** The list with one id moved next to another; the very same list when nothing changes. */
export function moveInList(ids: string[], moved: string, target: string, side: "before" | "after"): string[] {
  if (moved === target || !ids.includes(moved) || !ids.includes(target)) return ids;
  const rest = ids.filter((id) => id !== moved);
  // The target is looked up after the moved id is gone, so the index fits in both directions:
  // moving a after b in [a, b, c] finds b at 0 in [b, c] and inserts at 1, giving [b, a, c].
  rest.splice(rest.indexOf(target) + (side === "after" ? 1 : 0), 0, moved);
  // Moving a before b in [a, b, c] rebuilds the same order, so the caller gets its own array back
  // and can compare by identity.
  return rest.every((id, i) => id === ids[i]) ? ids : rest;
}

const compareRows = (a: LibraryFolderRow, b: LibraryFolderRow) =>
  a.sort - b.sort || compare(a.name, b.name) || compare(a.id, b.id);

export function listProjectMediaFolders(document: Pick<ProjectDocument, "folders">): LibraryFolderRow[] {
  const records = new Map<string, MediaFolder>();
  for (const record of Array.isArray(document.folders) ? document.folders : []) {
    // The first usable record of an id wins. A record without an id or a name is left out, and its
    // children then move to the top.
    if (textOrNull(record?.id) && textOrNull(record.name) && !records.has(record.id)) {
      records.set(record.id, record);
    }
  }
  const parentOf = (id: string) => textOrNull(records.get(id)?.parentId);
  /** A folder whose parent is missing, or that lies inside itself, stands at the top: else nobody sees it. */
  const listedParentOf = (id: string) => {
    const parent = parentOf(id);
    if (!parent || !records.has(parent)) return null;
    // Climbs until a parent is missing or an id repeats. With a in b and b in a, starting at a
    // meets b, then a again, so a goes to the top, and so does b. A folder c inside a also ends in
    // that loop and goes to the top.
    const seen = new Set([id]);
    for (let above: string | null = parent; above && records.has(above); above = parentOf(above)) {
      if (seen.has(above)) return null;
      seen.add(above);
    }
    return parent;
  };
  // A folder without an order gets the largest safe integer, so that `compareRows` can subtract
  // and still puts it behind the usual orders.
  const rows = [...records.values()].map(({ id, name, createdAt, velkOrder }) => ({
    id,
    parent_id: listedParentOf(id),
    name,
    sort: isFiniteNumber(velkOrder) ? velkOrder : Number.MAX_SAFE_INTEGER,
    created_at: dateOr(createdAt, new Date(0).toISOString()),
  }));
  return rows.sort(compareRows);
}

/**
 * "image/png" gives IMAGE; "application/pdf" gives null, which keeps the asset out of the listing.
 */
function kindOf(mime: string): MediaKind | null {
  const kind = mime.slice(0, mime.indexOf("/")).toUpperCase();
  return kind === "IMAGE" || kind === "VIDEO" || kind === "AUDIO" ? kind : null;
}

/** A document's media in the shape of the account's library. */
export function listProjectMedia({
  projectId,
  document,
  fallbackCreatedAt,
  signedUrls,
}: {
  projectId: string;
  document: Pick<ProjectDocument, "folders" | "assets">;
  fallbackCreatedAt: string;
  signedUrls?: ReadonlyMap<string, string>;
}): ProjectMediaIndex {
  const folders = listProjectMediaFolders(document);
  const folderIds = new Set(folders.map(({ id }) => id));
  const listing: ProjectMediaIndex = { folders, entries: [], unavailable: [] };
  const seen = new Set<string>();
  for (const entry of Array.isArray(document.assets) ? document.assets : []) {
    const record = entry?.record as (typeof entry.record & { meta?: MediaMeta }) | undefined;
    const [id, name, mime] = [record?.id, record?.name, record?.mimeType].map(textOrNull);
    const kind = mime && kindOf(mime);
    // Such a record appears neither in `entries` nor in `unavailable`. Its id is noted only after
    // this check, so a broken record doesn't block a later good one with the same id.
    if (!record || !id || !name || !mime || !kind || seen.has(id)) continue;
    seen.add(id);
    const key = textOrNull(entry.remote?.key);
    // Without a cloud key there is no path to put in a row, so the asset is only reported, with
    // its gap's reason if it has one.
    if (!key) {
      listing.unavailable.push({ name, kind, reason: textOrNull(entry.gap?.reason) ?? "not synced" });
      continue;
    }
    // A file whose folder isn't listed moves to the top level instead of vanishing with it.
    const folderId = record.folderId && folderIds.has(record.folderId) ? record.folderId : null;
    const { width = 0, height = 0, duration = 0 } = record;
    // Sizes on the record itself override its `meta`: 1920 by 1080 gives an `ar` of about 1.78.
    // Zero or missing values add nothing, so they can't wipe what `meta` already holds.
    const told: MediaMeta = {
      ...record.meta,
      ...(width > 0 && height > 0 && { ar: width / height }),
      ...(duration > 0 && { duration }),
    };
    const meta = Object.keys(told).length > 0 ? { meta: told } : {};
    const row: LibraryFileRow = {
      id: `project-${projectId}-${id}`,
      name,
      mime,
      path: key,
      url: entry.remote?.url ?? "",
      thumb_url: (kind === "IMAGE" && signedUrls?.get(key)) || null,
      size_bytes: sizeOrNull(entry.remote?.bytes) ?? sizeOrNull(record.size),
      folder_id: folderId,
      created_at: dateOr(record.createdAt, fallbackCreatedAt),
      ...meta,
    };
    listing.entries.push({ row, folderId, kind });
  }
  return listing;
}

/** The tree as lists show it: each folder below its parent, with its depth. */
export function flattenFolderTree(rows: readonly LibraryFolderRow[]) {
  const list: { folder: LibraryFolderRow; depth: number }[] = [];
  // Goes depth first from the rows without a parent. A row whose parent isn't in the list, or that
  // lies in a loop, is never reached, so the parents must be cleaned first, as
  // `listProjectMediaFolders` does. `filter` makes a new array, so sorting leaves the caller's
  // rows alone.
  const visit = (parent: string | null, depth: number) => {
    for (const folder of rows.filter((row) => row.parent_id === parent).sort(compareRows)) {
      list.push({ folder, depth });
      visit(folder.id, depth + 1);
    }
  };
  visit(null, 0);
  return list;
}

export function libraryRowsByPath(rows: readonly LibraryFileRow[]): Map<string, LibraryFileRow> {
  const byPath = new Map<string, LibraryFileRow>();
  // Where several rows share a path, the first one stays.
  for (const row of rows) if (!byPath.has(row.path)) byPath.set(row.path, row);
  return byPath;
}

/** Adds what the library knows of the same file. */
function joinLibraryRow(row: LibraryFileRow, library: LibraryFileRow | undefined): LibraryFileRow {
  if (!library) return row;
  // The library has no thumbnail but the project has one: the project's image stays, and the
  // library's thumbhash isn't taken over.
  const thumbnailIsLost = !library.thumb_url && Boolean(row.thumb_url);
  const added: MediaMeta = {};
  for (const field of ["thumbhash", "peaks", "tw", "th"] as const) {
    if (field === "thumbhash" && thumbnailIsLost) continue;
    // Fills gaps only; a value that the project row already has is kept.
    if (library.meta?.[field] && !row.meta?.[field]) Object.assign(added, { [field]: library.meta[field] });
  }
  // As the thumbhash was left out above, the aspect ratio it could have told is stored by itself,
  // unless a ratio or a thumbnail width is known already.
  if (thumbnailIsLost && !row.meta?.ar && !library.meta?.tw) {
    const ratio = getAssetAspectRatio(library);
    if (ratio) added.ar = ratio;
  }
  const meta = Object.keys(added).length > 0 ? { meta: { ...row.meta, ...added } } : {};
  return { ...row, thumb_url: library.thumb_url ?? row.thumb_url, library_id: library.id, ...meta };
}

/** Answers the same joined row while neither side changes, so that lists don't redraw it. */
export function createRowJoiner() {
  // Keyed by the project row object, so an entry can be collected together with its row. Only the
  // latest partner is kept, and it is compared by identity: a rebuilt library row with equal
  // values still gives a new joined row.
  const joined = new WeakMap<LibraryFileRow, { library?: LibraryFileRow; row: LibraryFileRow }>();
  return (row: LibraryFileRow, library: LibraryFileRow | undefined) => {
    const known = joined.get(row);
    if (known && known.library === library) return known.row;
    const result = joinLibraryRow(row, library);
    joined.set(row, { library, row: result });
    return result;
  };
}

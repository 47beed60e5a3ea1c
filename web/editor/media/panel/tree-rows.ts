import { compareMediaFolders } from "@document/store";
import type { MediaFolder } from "@document/world/core";

export type MediaTreeRow =
  | { kind: "asset"; id: string; depth: number }
  | {
      kind: "folder";
      id: string;
      name: string;
      depth: number;
      expanded: boolean;
      /** Listed media directly in it. */
      items: number;
      /** Nothing would show if it were expanded. */
      empty: boolean;
    };

export interface MediaTreeInput {
  folders: readonly MediaFolder[];
  /** In the order in which they are listed. */
  tiles: readonly { id: string; folderId: string | null }[];
  expanded: ReadonlySet<string>;
  /** Only the media, without folders. */
  flat: boolean;
  /** Leaves out folders that hold none of the media, at any depth. */
  prune: boolean;
}

function groupBy<T>(list: readonly T[], keyOf: (item: T) => string | null): Map<string | null, T[]> {
  const groups = new Map<string | null, T[]>();
  for (const item of list) {
    const key = keyOf(item);
    const group = groups.get(key);
    if (group) group.push(item);
    else groups.set(key, [item]);
  }
  return groups;
}

/** The project's media as one indented list. */
export function buildMediaTreeRows({
  folders,
  tiles,
  expanded,
  flat,
  prune,
}: MediaTreeInput): MediaTreeRow[] {
  const assetRow = (depth: number) => (tile: { id: string }) => ({
    kind: "asset" as const,
    id: tile.id,
    depth,
  });
  if (flat) return tiles.map(assetRow(0));

  const known = new Set(folders.map(({ id }) => id));
  const sorted = folders.toSorted(compareMediaFolders);
  const subfolders = groupBy(sorted, ({ parentId }) => (parentId && known.has(parentId) ? parentId : null));
  const media = groupBy(tiles, ({ folderId }) => folderId);
  const foldersIn = (id: string | null) => subfolders.get(id) ?? [];
  const mediaIn = (id: string | null) => media.get(id) ?? [];

  const counts = new Map<string, number>();
  const countWithin = (id: string): number => {
    const counted = counts.get(id);
    if (counted !== undefined) return counted;
    // Stands while the folders below are counted, in case they lead back here.
    counts.set(id, 0);
    const count = foldersIn(id).reduce((sum, folder) => sum + countWithin(folder.id), mediaIn(id).length);
    counts.set(id, count);
    return count;
  };

  const rows: MediaTreeRow[] = [];
  const listed = new Set<string>();
  const list = ({ id, name }: MediaFolder, depth: number, above: readonly string[]) => {
    const path = [...above, id];
    const canShow = (folder: MediaFolder) =>
      !path.includes(folder.id) && (!prune || countWithin(folder.id) > 0);
    if (listed.has(id) || above.includes(id) || (prune && countWithin(id) === 0)) return;
    listed.add(id);
    const items = mediaIn(id).length;
    const empty = items === 0 && !foldersIn(id).some(canShow);
    rows.push({ kind: "folder", id, name, depth, expanded: expanded.has(id), items, empty });
    if (!expanded.has(id)) return;
    for (const folder of foldersIn(id)) list(folder, depth + 1, path);
    rows.push(...mediaIn(id).map(assetRow(depth + 1)));
  };
  for (const folder of foldersIn(null)) list(folder, 0, []);
  rows.push(...mediaIn(null).map(assetRow(0)));

  // Folders that lie in each other hang on no root. They are listed all the same, or nobody could mend them.
  const reachable = new Set<string | null>([null]);
  for (const parent of reachable) for (const { id } of foldersIn(parent)) reachable.add(id);
  for (const folder of sorted) if (!reachable.has(folder.id)) list(folder, 0, []);
  return rows;
}

/** Keeps the rows that say the same as before, and the list itself when all do: the page then keeps its elements. */
export function reuseUnchangedTreeRows(
  previous: readonly MediaTreeRow[],
  next: readonly MediaTreeRow[],
): readonly MediaTreeRow[] {
  const before = new Map(previous.map((row) => [`${row.kind} ${row.id}`, row]));
  const rows = next.map((row) => {
    const old = before.get(`${row.kind} ${row.id}`);
    const fields = Object.keys(row) as (keyof MediaTreeRow)[];
    return old && fields.every((field) => old[field] === row[field]) ? old : row;
  });
  return rows.length === previous.length && rows.every((row, i) => row === previous[i]) ? previous : rows;
}

/** The folder, the one around it and so on up to the top. */
export function ancestorChainOf(parents: ReadonlyMap<string, string | null>, id: string | null): string[] {
  const chain: string[] = [];
  for (let at = id; at !== null && parents.has(at) && !chain.includes(at); at = parents.get(at) ?? null) {
    chain.push(at);
  }
  return chain;
}

/**
 * Where a new folder for the selection goes, and what moves there: what lies in a selected folder stays in it. Null
 * when nothing is selected.
 */
export function planNewFolderWithSelection({
  folderParents,
  selectedFolderIds,
  selectedAssets,
}: {
  folderParents: ReadonlyMap<string, string | null>;
  selectedFolderIds: Iterable<string>;
  selectedAssets: readonly { id: string; folderId: string | null }[];
}): { parentId: string | null; assetIds: string[]; folderIds: string[] } | null {
  const selected = new Set([...selectedFolderIds].filter((id) => folderParents.has(id)));
  const known = (id: string | null | undefined) => (id && folderParents.has(id) ? id : null);
  const isCovered = (id: string | null) => ancestorChainOf(folderParents, id).some((at) => selected.has(at));

  const folderIds = [...selected].filter((id) => !isCovered(known(folderParents.get(id))));
  const assets = selectedAssets.filter(({ folderId }) => !isCovered(known(folderId)));
  const parents = [
    ...folderIds.map((id) => known(folderParents.get(id))),
    ...assets.map(({ folderId }) => known(folderId)),
  ];
  if (parents.length === 0) return null;
  const [first, ...others] = parents.map((id) => ancestorChainOf(folderParents, id).reverse());
  const differs = first!.findIndex((id, depth) => others.some((chain) => chain[depth] !== id));
  const shared = differs < 0 ? first! : first!.slice(0, differs);
  return { parentId: shared.at(-1) ?? null, assetIds: [...new Set(assets.map(({ id }) => id))], folderIds };
}

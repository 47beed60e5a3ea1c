import { type AssetRecord, assetsRevision } from "@document/sources";
import type { EditorWorld } from "@document/world/core";
import { searchForm } from "@ground/basics";
import { buildLibraryEntries, filterLibraryEntries, type LibraryKindFilter } from "@library/assets";
import { type MediaViewMode, useMediaViewMode } from "@library/tiles";
import { assetFolderOf, createFolderTree, openMediaFolder } from "@picture/media/import";
import { createComputed, createMemo, createSignal, on } from "solid-js";
import { folderSelectionKey } from "./selection-keys";
import { ancestorChainOf, buildMediaTreeRows, type MediaTreeRow, reuseUnchangedTreeRows } from "./tree-rows";

/** So many tiles or rows come into the page at a time, as the person scrolls on. */
const BATCH = 120;

export type MediaList = ReturnType<typeof createMediaList>;

/** The files and folders that the panel lists, and how it lists them. `focus` gives the panel the keyboard. */
export function createMediaList(world: EditorWorld, focus: () => void) {
  const tree = createFolderTree(world);
  const [viewMode, setViewMode] = useMediaViewMode();
  const [query, setQuery] = createSignal("");
  const [filter, setFilter] = createSignal<LibraryKindFilter>("ALL");
  const [expanded, setExpanded] = createSignal<ReadonlySet<string>>(new Set());

  const items = createMemo(() => {
    assetsRevision(world);
    const assets = [...world.assets.values()].map((asset) => ({
      ...asset,
      folderId: assetFolderOf(world, asset),
    }));
    return buildLibraryEntries(null, assets).map(({ kind, name, assetId, projFolderId }) => ({
      kind,
      name,
      id: assetId!,
      folderId: projFolderId,
    }));
  });
  const searched = () => searchForm(query().trim());
  const searching = () => searched() !== "";
  const matches = ({ name }: { name: string }) => searchForm(name).includes(searched());
  const filtered = createMemo(() => filterLibraryEntries(items(), { filter: filter(), query: query() }));
  const gridAssets = createMemo(() =>
    filtered()
      .filter(({ folderId }) => searching() || folderId === tree.currentId())
      .map(({ id }) => id),
  );
  const gridFolders = createMemo(() =>
    (searching()
      ? tree
          .all()
          .filter(matches)
          .sort((a, b) => a.name.localeCompare(b.name))
      : tree.childrenOf(tree.currentId())
    ).map(({ id }) => id),
  );
  const rows = createMemo<readonly MediaTreeRow[]>((before) => {
    if (viewMode() === "grid") return [];
    const input = {
      folders: tree.all(),
      tiles: filtered(),
      expanded: expanded(),
      flat: searching(),
      prune: filter() !== "ALL",
    };
    return reuseUnchangedTreeRows(before, buildMediaTreeRows(input));
  }, []);
  const visibleOrder = createMemo(() =>
    viewMode() === "list"
      ? rows().map(({ kind, id }) => (kind === "folder" ? folderSelectionKey(id) : id))
      : [...gridFolders().map(folderSelectionKey), ...gridAssets()],
  );

  const [mounted, setMounted] = createSignal(BATCH);
  createComputed(
    on([tree.currentId, query, filter, viewMode], () => setMounted(BATCH), {
      defer: true,
    }),
  );

  const folderParents = () => new Map(tree.all().map(({ id, parentId }) => [id, parentId]));
  /** Makes what lies in a folder visible. */
  const showContentOf = (folder: string | null) => {
    setQuery("");
    if (viewMode() === "grid") openMediaFolder(world, folder);
    else setExpanded((before) => new Set([...before, ...ancestorChainOf(folderParents(), folder)]));
  };
  const goTo = (folder: string | null) => {
    setQuery("");
    openMediaFolder(world, folder);
    focus();
  };

  return {
    focus,
    tree,
    folderParents,
    viewMode,
    setViewMode(mode: MediaViewMode) {
      const open = tree.currentId();
      setViewMode(mode);
      if (mode === "grid" || open === null) return;
      // The list begins at the top: what is dropped or imported there mustn't vanish in a folder left open before.
      showContentOf(open);
      openMediaFolder(world, null);
    },
    query,
    setQuery,
    searching,
    filter,
    setFilter,

    items,
    filtered,
    gridFolders,
    rows,
    visibleOrder,
    assetOf(id: string): AssetRecord | undefined {
      assetsRevision(world);
      return world.assets.get(id);
    },
    /** Files and folders directly in a folder. */
    countIn: (folderId: string) =>
      tree.childrenOf(folderId).length + items().filter((item) => item.folderId === folderId).length,

    mountedAssets: createMemo(() => gridAssets().slice(0, mounted())),
    mountedRows: createMemo(() => rows().slice(0, mounted())),
    hasMore: () => mounted() < visibleOrder().length,
    mounted,
    mountMore: () => void setMounted((count) => count + BATCH),
    /** Brings what stands at a place of the order into the page. */
    mountTo(place: number) {
      if (place >= mounted()) setMounted(place + BATCH);
    },

    showContentOf,
    goTo,
    toggleFolder(id: string) {
      setExpanded((before) => {
        const after = new Set(before);
        if (!after.delete(id)) after.add(id);
        return after;
      });
      focus();
    },
    canGoBack: () => searching() || (viewMode() === "grid" && tree.currentId() !== null),
    goBack() {
      if (!searching()) return goTo(tree.path().at(-2)?.id ?? null);
      setQuery("");
      focus();
    },
  };
}

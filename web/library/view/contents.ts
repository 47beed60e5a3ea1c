import { searchForm } from "@ground/basics";
import { createEffect, createMemo, createSignal, on } from "solid-js";
import {
  filterEntriesInOpenFolder,
  type LibraryEntry,
  type LibraryKindFilter,
  type LibrarySort,
  sortLibraryEntries,
} from "../assets/entries";
import {
  gridColumnCount,
  NO_TILES,
  pruneSelection,
  stepSelection,
  type TileSelection,
} from "../tiles/tile-selection";
import { useMediaViewMode } from "../tiles/view-mode";
import type { LibraryPlaces } from "./places";

/** So many files come into the page at a time, as the person scrolls on. */
const LIBRARY_MOUNT_STEP = 60;
const SEARCH_DELAY_MS = 80;

/** The files and folders in sight: searched, filtered, in order, and which of them are selected. */
export function createLibraryContents({ place, entries, isHere, folders }: LibraryPlaces) {
  const [viewMode, setViewMode] = useMediaViewMode();
  const [search, setSearch] = createSignal("");
  /** What was searched for follows the typing a little later. */
  const [query, setQuery] = createSignal("");
  const [filter, setFilter] = createSignal<LibraryKindFilter>("ALL");
  const [sort, setSort] = createSignal<LibrarySort>("recent");
  const [selection, setSelection] = createSignal<TileSelection>(NO_TILES);
  /** The file that is shown large. */
  const [previewed, setPreviewed] = createSignal<string | null>(null);

  let timer: ReturnType<typeof setTimeout> | undefined;
  const searchFor = (text: string) => {
    setSearch(text);
    clearTimeout(timer);
    // Leaving a search shows the place again at once.
    if (text.trim()) timer = setTimeout(() => setQuery(text), SEARCH_DELAY_MS);
    else setQuery("");
  };
  const isSearching = () => query().trim() !== "";

  const sorted = createMemo(() => sortLibraryEntries(entries(), sort()));
  const files = createMemo(() =>
    filterEntriesInOpenFolder(sorted(), { filter: filter(), query: query(), isHere }),
  );
  const order = createMemo(() => files().map(({ id }) => id));
  const positions = createMemo(() => new Map(order().map((id, at) => [id, at])));
  const byId = createMemo(() => new Map(files().map((entry) => [entry.id, entry])));

  const shownFolders = createMemo(() => {
    const at = place();
    if (!at || at.unorganized || (at.home === "account" && at.folderId === null)) return [];
    const searched = searchForm(query().trim());
    return folders[at.home]
      .flat()
      .filter(({ folder }) =>
        searched ? searchForm(folder.name).includes(searched) : folder.parent_id === at.folderId,
      )
      .map(({ folder }) => folder);
  });

  // ── How much of it is in the page ──────────────────────────────────────
  const mountKey = createMemo(() => JSON.stringify([place(), query(), filter(), sort()]));
  const [mounted, setMounted] = createSignal({ key: "", count: 0 });
  const mountedCount = () => {
    const { key, count } = mounted();
    return Math.min(files().length, key === mountKey() ? count : LIBRARY_MOUNT_STEP);
  };
  const mountUpTo = (count: number) => {
    const whole = Math.ceil(count / LIBRARY_MOUNT_STEP) * LIBRARY_MOUNT_STEP;
    if (whole > mountedCount()) setMounted({ key: mountKey(), count: whole });
  };

  createEffect(
    on(
      byId,
      (known) => {
        setSelection((before) => (before.ids.size ? pruneSelection(before, (id) => known.has(id)) : before));
        if (previewed() && !known.has(previewed()!)) setPreviewed(null);
      },
      { defer: true },
    ),
  );

  const selected = createMemo(() => {
    const { ids } = selection();
    return ids.size ? files().filter(({ id }) => ids.has(id)) : [];
  });

  return {
    viewMode,
    setViewMode,
    search,
    searchFor,
    query,
    isSearching,
    filter,
    setFilter,
    sort,
    setSort,

    /** Changes with everything that makes another list of it. */
    listKey: mountKey,
    files,
    order,
    positionOf: (id: string) => positions().get(id) ?? -1,
    entryOf: (id: string): LibraryEntry | undefined => byId().get(id),
    folders: shownFolders,
    mountedOrder: createMemo(() => order().slice(0, mountedCount())),
    hasMore: () => mountedCount() < files().length,
    mountMore: () => mountUpTo(mountedCount() + 1),
    mountUpTo,

    selection,
    setSelection,
    clearSelection: () => setSelection(NO_TILES),
    /** In the order in which they are listed. */
    selected,
    /** In the order in which they were picked. */
    picked: () => [...selection().ids].flatMap((id) => byId().get(id) ?? []),
    selectAll: () =>
      setSelection({ ids: new Set(order()), anchor: order()[0] ?? null, focus: order().at(-1) ?? null }),
    selectOnly: (id: string) => setSelection({ ids: new Set([id]), anchor: id, focus: id }),
    /** What a menu on a file acts on: the selection when it belongs to it, else that file alone. */
    actedOn: (entry: LibraryEntry): LibraryEntry[] => (selection().ids.has(entry.id) ? selected() : [entry]),
    /** One file on, or a row of tiles. Answers where that leads from a file. */
    step(sign: 1 | -1, vertical: boolean, extend: boolean, grid: Element | null): void {
      const size = vertical && viewMode() === "grid" ? gridColumnCount(grid, 5) : 1;
      setSelection(stepSelection(selection(), order(), sign * size, extend));
    },

    previewed,
    setPreviewed,
  };
}

export type LibraryContents = ReturnType<typeof createLibraryContents>;

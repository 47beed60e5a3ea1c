import { isTypingTarget } from "@engine/page";
import { isMac, keysLabel } from "@engine/world/commands";
import { RetryButton, SearchField } from "@ui/controls";
import { Icon } from "@ui/icons";
import {
  ChoiceSelect,
  ContextMenu,
  ContextMenuContent,
  ContextMenuTrigger,
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuTrigger,
  Notice,
  Separator,
  TooltipIconButton,
  useMenuActionAfterClose,
} from "@ui/kit";
import { createEffect, createMemo, createSignal, For, Match, on, onMount, Show, Switch } from "solid-js";
import { libraryListingStore, offerLibraryFiles } from "../account";
import { LIBRARY_KIND_FILTERS, LIBRARY_SORT_OPTIONS, type LibraryEntry } from "../assets/entries";
import { targetAcceptsKind } from "../picker";
import { MediaPreviewLightbox, type PreviewItem } from "../preview";
import { dragAssets, setMultiDragImage } from "../tiles/drag";
import { useLassoSelection } from "../tiles/lasso";
import { LassoOutline } from "../tiles/lasso-outline";
import { clickSelect, contextSelect, isToggleClick } from "../tiles/tile-selection";
import { RecentlyDeletedView } from "./bin/bin-view";
import { NothingHere } from "./content-states";
import { useLibrary } from "./context";
import { ARROWS } from "./keys";
import { LibraryFileMenu, LibraryFolderMenu } from "./menus";
import { SelectionBar } from "./selection-bar";
import { FolderListRow, LibraryFileTile, LibraryFolderTile, LibraryListRow, ListHeader } from "./tiles";
import { LongWall } from "./wall";

const TILES = "[data-tile-id], [data-folder-id]";
const FOLDER = "folder:";

/** What lies at the chosen place, with the way to search it and what can be done with it. */
export function LibraryContent(props: {
  ref: (section: HTMLElement) => void;
  onDragActive: (isActive: boolean) => void;
}) {
  const library = useLibrary();
  let searchField!: HTMLInputElement;
  let wall: { reveal: (id: string) => void } | undefined;
  let section!: HTMLElement;
  const { contents, files, places, bin, focus } = library;
  const reveal = (id: string | null) => {
    if (id === null) return;
    contents.mountUpTo(contents.positionOf(id) + 1);
    wall?.reveal(id);
  };
  const grid = () => section.querySelector("[data-library-grid]");
  const step = (sign: 1 | -1, vertical: boolean, extend: boolean) => {
    contents.step(sign, vertical, extend, grid());
    reveal(contents.selection().focus);
  };
  const preview = (id: string | null | undefined) => {
    if (!id) return;
    contents.selectOnly(id);
    contents.setPreviewed(id);
  };
  /** What Enter and the double click do: what the library was opened for, else a look at the file. */
  const activate = (entries: readonly LibraryEntry[], byKey: boolean) => {
    const action = files.pickerActionFor(entries);
    const kind = library.target()?.kind;
    const isAsked = byKey || kind === "template-slot" || kind === "files";
    if (action && isAsked) {
      if (action.enabled && !files.busy()) void files.commitPick(action.id, entries);
    } else preview(entries[0]?.id);
  };

  const handleLibraryKeys = (event: KeyboardEvent) => {
    const isCommand = isMac() ? event.metaKey : event.ctrlKey;
    const take = () => {
      event.preventDefault();
      event.stopPropagation();
    };
    if (isCommand && event.key.toLowerCase() === "k") {
      take();
      searchField.select();
      return;
    }
    if (isTypingTarget(event) || event.defaultPrevented) return;
    if (library.isBinOpen()) {
      if (bin!.handleKey(event)) take();
      return;
    }
    if (isCommand && event.key.toLowerCase() === "a") {
      take();
      contents.selectAll();
      return;
    }
    if (event.metaKey || event.ctrlKey || event.altKey) return;
    // A button or a folder that has the focus takes these keys itself.
    const isOwn = event.target === section;
    const { selection, order } = contents;
    const arrow = ARROWS[event.key];
    if (arrow) {
      take();
      step(arrow.sign, arrow.vertical, event.shiftKey);
    } else if (event.key === " " && isOwn) {
      take();
      preview(selection().focus ?? selection().ids.values().next().value ?? order()[0]);
    } else if (event.key === "Enter" && isOwn) {
      take();
      activate(contents.picked(), true);
    } else if (event.key === "Escape" && selection().ids.size > 0) {
      take();
      contents.clearSelection();
    } else if (event.key === "Backspace" || event.key === "Delete") {
      // Nothing is deleted by a key here.
      take();
      if (selection().ids.size === 0 && library.canGoUp()) library.goUp();
    } else if (event.key.length === 1 && event.key !== " ") searchField.focus();
  };

  const handleLibrarySearchKeys = (event: KeyboardEvent) => {
    const isLeaving = ["ArrowDown", "Enter"].includes(event.key);
    if (event.isComposing || (event.key !== "Escape" && !isLeaving)) return;
    event.preventDefault();
    event.stopPropagation();
    if (event.key === "Escape" && contents.search()) {
      contents.searchFor("");
      return;
    }
    focus();
    if (!isLeaving) return;
    if (library.isBinOpen()) bin!.selectFirst();
    else if (contents.selection().ids.size === 0 && contents.order()[0]) {
      contents.selectOnly(contents.order()[0]!);
      reveal(contents.order()[0]!);
    }
  };

  const itemOf = (id: string | undefined): PreviewItem[] => {
    const entry = id === undefined ? undefined : contents.entryOf(id);
    return entry ? [{ ...entry, asset: library.world?.assets.get(entry.assetId ?? "") }] : [];
  };
  const previewActionFor = (entry: PreviewItem & Partial<LibraryEntry>) => {
    const known = contents.entryOf(entry.id);
    const action = known && files.pickerActionFor([known]);
    if (!action) return null;
    return {
      label: action.label,
      disabled: files.busy() || !action.enabled,
      run() {
        contents.setPreviewed(null);
        void files.commitPick(action.id, [known]);
      },
    };
  };

  onMount(focus);
  useReveal(reveal);
  return (
    <section
      ref={(element) => {
        section = element;
        props.ref(element);
      }}
      aria-label={places.folder()?.name ?? "Files"}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the keys for all files go through it
      tabIndex={0}
      class="flex min-w-0 flex-1 flex-col bg-background outline-none focus-visible:[&:not(:has([data-selected]))]:outline focus-visible:-outline-offset-1 focus-visible:outline-ring"
      on:keydown={handleLibraryKeys}
    >
      <header class="flex h-12 shrink-0 items-center gap-2 pr-2 pl-4">
        <div class="flex min-w-0 flex-1" on:keydown={{ handleEvent: handleLibrarySearchKeys, capture: true }}>
          <SearchField
            ref={(input) => (searchField = input)}
            class="flex-1"
            value={contents.search()}
            onValue={contents.searchFor}
            placeholder="Search"
            label={library.searchLabel()}
            shortcut={keysLabel("Mod+K")}
          />
        </div>
        <FilterMenu />
        <TooltipIconButton
          icon={contents.viewMode() === "grid" ? "view.list" : "view.grid"}
          label={contents.viewMode() === "grid" ? "List view" : "Grid view"}
          onClick={() => contents.setViewMode(contents.viewMode() === "grid" ? "list" : "grid")}
        />
        <ChoiceSelect
          label="Sort"
          class="w-26 flex-none"
          value={contents.sort()}
          choices={LIBRARY_SORT_OPTIONS}
          onChange={contents.setSort}
        />
        <Show when={library.mode !== "page"}>
          <Separator orientation="vertical" class="h-4" />
          <TooltipIconButton icon="close-remove" label="Close" onClick={() => library.props.onClose()} />
        </Show>
      </header>
      <Show when={!library.isBinOpen()} fallback={<RecentlyDeletedView />}>
        <ListingNotice />
        <Files
          wallRef={(made) => (wall = made)}
          onActivate={(entry) => activate([entry], false)}
          onDragActive={props.onDragActive}
        />
      </Show>
      <Show when={library.mode !== "page"}>
        <SelectionBar />
      </Show>
      <Show when={itemOf(contents.previewed() ?? undefined)[0]}>
        {(item) => {
          const at = () => contents.positionOf(item().id);
          return (
            <MediaPreviewLightbox
              tile={item()}
              index={at() + 1}
              count={contents.order().length}
              neighbours={[at() + 1, at() - 1, at() + 2].flatMap((near) => itemOf(contents.order()[near]))}
              onClose={() => {
                contents.setPreviewed(null);
                focus();
              }}
              onStep={({ sign, vertical }) => {
                step(sign, vertical, false);
                contents.setPreviewed(contents.selection().focus);
              }}
              action={previewActionFor(item())}
            />
          );
        }}
      </Show>
    </section>
  );
}

/** Shows the file or the place that the address names. */
function useReveal(reveal: (id: string) => void): void {
  const { props, contents, show, openBin } = useLibrary();
  createEffect(
    on(
      () => props.target?.(),
      (target) => {
        if (target?.kind === "bin") openBin();
        if (target?.kind !== "reveal") return;
        const { rowId } = target;
        // The list may be on its way still.
        createEffect((isDone) => {
          if (isDone) return true;
          const row = libraryListingStore.listing()?.rows.find(({ id }) => id === rowId);
          if (!row) return false;
          contents.setFilter("ALL");
          show({ home: "account", folderId: row.folder_id });
          queueMicrotask(() => {
            contents.selectOnly(`lib:${rowId}`);
            reveal(`lib:${rowId}`);
          });
          return true;
        }, false);
      },
    ),
  );
}

function FilterMenu() {
  const { contents, target } = useLibrary();
  const offered = () => {
    const wanted = target();
    return LIBRARY_KIND_FILTERS.filter(
      ({ value }) => value === "ALL" || !wanted || targetAcceptsKind(value, wanted),
    );
  };
  return (
    <DropdownMenu placement="bottom-end">
      <DropdownMenuTrigger
        as={TooltipIconButton}
        icon="filter"
        label="Filter assets"
        pressed={contents.filter() !== "ALL"}
      />
      <DropdownMenuContent>
        <For each={offered()}>
          {({ value, label, icon }) => (
            <DropdownMenuCheckboxItem
              closeOnSelect
              checked={contents.filter() === value}
              onChange={() => contents.setFilter(value)}
            >
              <Icon name={icon} />
              {label}
            </DropdownMenuCheckboxItem>
          )}
        </For>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

/** Says when the list of the account may not be the whole or the newest one. */
function ListingNotice() {
  const { home } = useLibrary().places;
  const { listing, error, loading, refresh } = libraryListingStore;
  const text = () => {
    const known = listing();
    if (home() !== "account" || !known) return null;
    if (error() && error() !== "signed-out")
      return "Could not refresh your media library. Showing the last saved list.";
    if (loading()) return null;
    if (known.foldersUnavailable)
      return "Folders could not be loaded. Your saved media is still in All media.";
    return known.truncated ? "This library list may be incomplete. Refresh to try again." : null;
  };
  return (
    <Show when={text()}>
      {(shown) => (
        <Notice
          kind="warning"
          class="mx-4 mb-2"
          action={<RetryButton variant="link" onRetry={() => void refresh()} />}
        >
          {shown()}
        </Notice>
      )}
    </Show>
  );
}

function Files(props: {
  wallRef: (wall: { reveal: (id: string) => void }) => void;
  onActivate: (entry: LibraryEntry) => void;
  onDragActive: (isActive: boolean) => void;
}) {
  const library = useLibrary();
  const { contents, places, mode, focus } = library;
  const mac = isMac();
  let scroll!: HTMLElement;
  const [menuTarget, setMenuTarget] = createSignal<{ entry?: LibraryEntry; folderId?: string }>({});
  const later = useMenuActionAfterClose(focus);
  const { lasso, handleLassoDown } = useLassoSelection({
    scrollEl: () => scroll,
    tileSelector: "[data-tile-id]",
    idOf: (tile) => tile.dataset.tileId,
    armExclude: `${TILES}, input, button`,
    visibleOrder: contents.order,
    selection: contents.selection,
    setSelection: contents.setSelection,
    darwin: mac,
    onDone: focus,
  });
  const tileAt = (event: Event) => (event.target as Element).closest<HTMLElement>("[data-tile-id]");
  const entryAt = (event: Event) => contents.entryOf(tileAt(event)?.dataset.tileId ?? "");

  const chooseMenu = (event: MouseEvent) => {
    const folderId = (event.target as Element).closest<HTMLElement>("[data-folder-id]")?.dataset.folderId;
    const { focus: reached } = contents.selection();
    // The menu's key stands for the file that the keyboard has reached.
    const isByKey = event.button !== 2 && !folderId;
    const entry = entryAt(event) ?? (isByKey && reached !== null ? contents.entryOf(reached) : undefined);
    const hasMenu = entry ? mode !== "page" : folderId && library.folders.hasMenu(places.home()!);
    if (!hasMenu) return event.stopPropagation();
    if (entry) contents.setSelection(contextSelect(contents.selection(), entry.id));
    setMenuTarget({ entry, folderId });
  };
  const startDrag = (event: DragEvent) => {
    const entry = entryAt(event);
    if (!entry || mode !== "modal") return;
    const carried = contents.actedOn(entry);
    offerLibraryFiles(carried.flatMap(({ id, row }) => (row ? [[id, row] as const] : [])));
    dragAssets(
      event,
      carried.map(({ assetId, id }) => assetId ?? id),
    );
    setMultiDragImage(event, carried.length, tileAt(event)!);
    props.onDragActive(true);
  };

  // Another list begins at its top.
  createEffect(on(contents.listKey, () => scroll.scrollTo(0, 0), { defer: true }));

  const columns = () => (contents.viewMode() === "list" ? 1 : mode === "page" ? 7 : 5);
  const ids = createMemo(() => [
    ...contents.folders().map(({ id }) => FOLDER + id),
    ...contents.mountedOrder(),
  ]);
  const isEmpty = () => contents.folders().length + contents.files().length === 0;
  const isFolder = (id: string) => id.startsWith(FOLDER);

  return (
    <ContextMenu>
      <ContextMenuTrigger
        ref={(element: HTMLElement) => {
          scroll = element;
          element.addEventListener("contextmenu", chooseMenu, { capture: true });
        }}
        class="relative min-h-0 flex-1 overflow-y-auto overflow-x-hidden border-transparent border-t px-4 pt-1"
        onMouseDown={handleLassoDown}
        onClick={(event: MouseEvent) => {
          const entry = entryAt(event);
          if (!entry) return;
          const keys = { range: event.shiftKey, toggle: isToggleClick(event, mac) };
          contents.setSelection(clickSelect(contents.selection(), contents.order(), entry.id, keys));
          focus();
        }}
        onDblClick={(event: MouseEvent) => {
          const entry = entryAt(event);
          if (entry) props.onActivate(entry);
        }}
        onDragStart={startDrag}
        onDragEnd={() => props.onDragActive(false)}
      >
        <Show when={contents.viewMode() === "list" && !isEmpty()}>
          <ListHeader last="Added" />
        </Show>
        <Show when={!isEmpty()} fallback={<NothingHere />}>
          <LongWall
            ids={ids()}
            columns={columns()}
            scroll={() => scroll}
            hasMore={contents.hasMore()}
            mountMore={contents.mountMore}
            ref={props.wallRef}
          >
            {(id) => (
              <Switch>
                <Match when={isFolder(id) && contents.viewMode() === "list"}>
                  <FolderListRow id={id.slice(FOLDER.length)} />
                </Match>
                <Match when={isFolder(id)}>
                  <LibraryFolderTile id={id.slice(FOLDER.length)} />
                </Match>
                <Match when={contents.viewMode() === "list"}>
                  <LibraryListRow id={id} />
                </Match>
                <Match when={true}>
                  <LibraryFileTile id={id} />
                </Match>
              </Switch>
            )}
          </LongWall>
        </Show>
        <Show when={lasso()}>{(box) => <LassoOutline box={box()} />}</Show>
      </ContextMenuTrigger>
      <ContextMenuContent class="min-w-50 max-w-70" onCloseAutoFocus={later.onCloseAutoFocus}>
        <Show when={menuTarget().entry} keyed>
          {(entry) => <LibraryFileMenu entry={entry} later={later.arm} />}
        </Show>
        <Show when={menuTarget().folderId} keyed>
          {(id) => <LibraryFolderMenu id={id} home={places.home()!} where="view" later={later.arm} />}
        </Show>
      </ContextMenuContent>
    </ContextMenu>
  );
}

/*
 * Lays out the library's main pane: the header with search, filter, view and sort, then either the
 * bin or the files, the selection bar and the enlarged preview. Keys arrive at the section and go
 * to the handlers made by `createContentKeys`. These change the shared contents and call `reveal`
 * to bring a file into sight. The preview steps through the same `step`, so the selection and the
 * enlarged file move together. A target that names a file or the bin is followed as soon as the
 * data allow it.
 */
import { keysLabel } from "@document/commands";
import { RetryButton, SearchField } from "@ui/controls";
import { Icon } from "@ui/icons";
import {
  ChoiceSelect,
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuTrigger,
  Notice,
  Separator,
  TooltipIconButton,
} from "@ui/kit";
import { createEffect, For, on, onMount, Show } from "solid-js";
import { libraryListingStore } from "../account";
import { LIBRARY_KIND_FILTERS, LIBRARY_SORT_OPTIONS, type LibraryEntry } from "../assets/entries";
import { targetAcceptsKind } from "../picker";
import { MediaPreviewLightbox, type PreviewItem } from "../preview";
import { RecentlyDeletedView } from "./bin/bin-view";
import { type ContentKeys, createContentKeys } from "./content-keys";
import { useLibrary } from "./context";
import { Files } from "./files";
import { SelectionBar } from "./selection-bar";

/** What lies at the chosen place, with the way to search it and what can be done with it. */
export function LibraryContent(props: {
  /**
   * Called with the section element in addition to the reference kept here.
   */
  ref: (section: HTMLElement) => void;
  onDragActive: (isActive: boolean) => void;
}) {
  const library = useLibrary();
  let searchField!: HTMLInputElement;
  // Unset until `Files` hands it over, hence the optional call in `reveal`.
  let wall: { reveal: (id: string) => void } | undefined;
  let section!: HTMLElement;
  const { contents, places, focus } = library;
  const reveal = (id: string | null) => {
    if (id === null) return;
    // Tiles are mounted in part, so the file must be mounted before it can be scrolled to.
    // Positions count from zero: the file at position 40 needs 41 tiles.
    contents.mountUpTo(contents.positionOf(id) + 1);
    wall?.reveal(id);
  };
  // The elements are passed as a function because both are still unassigned at this point; their
  // refs run when the markup below is built. The search handler is attached in the capture phase,
  // so a key it stops reaches neither the field nor the section's own handler.
  const keys = createContentKeys(library, () => ({ section, searchField }), reveal);
  // The section needs the focus for its keys to work from the start.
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
      on:keydown={keys.handleLibraryKeys}
    >
      <header class="flex h-12 shrink-0 items-center gap-2 pr-2 pl-4">
        <div
          class="flex min-w-0 flex-1"
          on:keydown={{ handleEvent: keys.handleLibrarySearchKeys, capture: true }}
        >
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
          onActivate={(entry) => keys.activate([entry], false)}
          onDragActive={props.onDragActive}
        />
      </Show>
      <Show when={library.mode !== "page" || contents.selected().length > 0}>
        <SelectionBar />
      </Show>
      <ContentPreview step={keys.step} />
    </section>
  );
}

/** The file that is looked at. */
function ContentPreview(props: { step: ContentKeys["step"] }) {
  const { contents, files, world, focus } = useLibrary();
  // Gives a list of one or none, so that neighbours beyond either end simply vanish when several
  // are joined.
  const itemOf = (id: string | undefined): PreviewItem[] => {
    const entry = id === undefined ? undefined : contents.entryOf(id);
    return entry ? [{ ...entry, asset: world?.assets.get(entry.assetId ?? "") }] : [];
  };
  // Looks the entry up again, because the item from the preview may lack the library's fields.
  // Null means that there is nothing to pick for, and the lightbox gets no action.
  const previewActionFor = (entry: PreviewItem & Partial<LibraryEntry>) => {
    const known = contents.entryOf(entry.id);
    const action = known && files.pickerActionFor([known]);
    if (!action) return null;
    return {
      label: action.label,
      disabled: files.busy() || !action.enabled,
      run() {
        // The preview closes before the pick is carried out, without waiting for its result.
        contents.setPreviewed(null);
        void files.commitPick(action.id, [known]);
      },
    };
  };

  return (
    <Show when={itemOf(contents.previewed() ?? undefined)[0]}>
      {(item) => {
        // Zero-based, while the lightbox is given a number from one. For the first file, the
        // neighbours asked for are positions 1, -1 and 2, and the missing -1 drops out.
        const at = () => contents.positionOf(item().id);
        return (
          <MediaPreviewLightbox
            tile={item()}
            index={at() + 1}
            count={contents.order().length}
            neighbours={[at() + 1, at() - 1, at() + 2].flatMap((near) => itemOf(contents.order()[near]))}
            onClose={() => {
              contents.setPreviewed(null);
              // Gives the keys back to the section once the lightbox is gone.
              focus();
            }}
            onStep={({ sign, vertical }) => {
              // Moves the selection first; the preview then takes up whatever file has the focus,
              // so the two can't drift apart. A step never extends the selection.
              props.step(sign, vertical, false);
              contents.setPreviewed(contents.selection().focus);
            }}
            action={previewActionFor(item())}
          />
        );
      }}
    </Show>
  );
}

/** Shows the file or the place that the address names. */
function useReveal(reveal: (id: string) => void): void {
  // Reacts to changes of the target only. The effect made inside belongs to the outer one, so a
  // new target ends the wait for the previous file.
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
          // The effect's own last value serves as the flag. Once the file was found, a later run
          // returns before it reads the listing, so a refresh can't pull the user back to this
          // file.
          if (isDone) return true;
          const row = libraryListingStore.listing()?.rows.find(({ id }) => id === rowId);
          if (!row) return false;
          // A kind filter could hide the file, so it is reset before the file's folder is opened.
          contents.setFilter("ALL");
          show({ home: "account", folderId: row.folder_id });
          // Waits until the new filter and place have taken effect, since the position of the file
          // is looked up in the resulting list. Files of the account go by their row id with a
          // prefix: row `abc` is the entry `lib:abc`.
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
  // With a target, only the kinds it accepts are offered, besides the choice of all; without one,
  // the whole list is.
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
    // Speaks only about a list that is on screen. Where there is none, `NothingHere` gives the
    // reason.
    if (home() !== "account" || !known) return null;
    // Tested before loading, so the warning stays up while a retry runs. A missing sign-in is left
    // out of this message.
    if (error() && error() !== "signed-out")
      return "Could not refresh your media library. Showing the last saved list.";
    if (loading()) return null;
    // Missing folders are named before a shortened list; if both apply, only the folders are
    // mentioned.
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

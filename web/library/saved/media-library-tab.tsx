/*
 * Shows the saved media of one scope under a toolbar of search, scope and type. Rows from
 * `createSavedMedia` become entries, the entries are filtered, and what is left goes to
 * `createMediaPages`, so each stage follows the one before it by itself. Every change of search,
 * scope or type also sends the pages back to the first. Below the toolbar stands one state at a
 * time, and notices about incomplete or old data come last.
 */
import { RetryButton, SearchField } from "@ui/controls";
import { Button, ChoiceSelect, EmptyState, Notice, Spinner } from "@ui/kit";
import { createMemo, createSignal, For, type JSX, Match, Show, Switch } from "solid-js";
import {
  buildLibraryEntries,
  filterLibraryEntries,
  LIBRARY_KIND_FILTERS,
  type LibraryEntry,
  type LibraryKindFilter,
  reuseUnchangedLibraryEntries,
} from "../assets/entries";
import { createMediaPages, MediaPages, type SavedEntry } from "./media-pages";
import { createSavedMedia, type ProjectSummary } from "./saved-media";

/** What a person has saved in the account, to look through: by folder, by project, by kind and by name. */
export function MediaLibraryTab(props: {
  /** Those that the account has. */
  projects: readonly ProjectSummary[];
  /**
   * Only adds a notice at the end; the projects that are given can still be chosen.
   */
  projectsOffline: boolean;
  onOpen: (projectId: string) => void;
}) {
  // Passed as a function, so that projects which arrive later are still noticed.
  const media = createSavedMedia(() => props.projects);
  const { project, rows, missing } = media;
  const [query, setQuery] = createSignal("");
  const [filter, setFilter] = createSignal<LibraryKindFilter>("ALL");
  // A query of blanks alone doesn't count as a filter, so an empty library isn't then called "No
  // matching media".
  const isFiltered = () => query().trim() !== "" || filter() !== "ALL";
  // `before` is the last result of this memo, an empty list at first. An entry that stays the same
  // object keeps its tile, because `For` goes by identity. Rows that are loading or failed both
  // count as empty here; the `Switch` below tells them apart.
  const entries = createMemo<readonly LibraryEntry[]>(
    (before) => reuseUnchangedLibraryEntries(before, buildLibraryEntries({ rows: rows() ?? [] }, [])),
    [],
  );
  // The cast rests on the entries being built from saved rows alone: the second list given to the
  // builder is empty.
  const found = createMemo(
    () => filterLibraryEntries(entries(), { filter: filter(), query: query() }) as SavedEntry[],
  );
  const pages = createMediaPages(found);

  // The first `Match` that holds wins, so their order matters. An unsynced project comes before
  // the state of its rows. Loading (undefined) and failure (null) must come before the check for
  // no results, since `found` is empty in both of them too.
  return (
    <>
      <div class="mb-4 flex flex-wrap items-center gap-2">
        <SearchField
          class="w-72 max-w-full max-sm:w-full"
          value={query()}
          placeholder="Search media"
          onValue={(text) => {
            setQuery(text);
            // This also drops a page turn that is still waiting, which would otherwise end on its
            // old number within the new results.
            pages.toFirst();
          }}
        />
        <ChoiceSelect
          label="Media scope"
          class="max-w-56 flex-none basis-56 phone:flex-1 phone:basis-40"
          value={media.scope()}
          choices={media.scopes()}
          onChange={(value) => {
            media.setScope(value);
            pages.toFirst();
          }}
        />
        <ChoiceSelect
          label="Media type"
          class="max-w-28 flex-none basis-28"
          value={filter()}
          choices={LIBRARY_KIND_FILTERS}
          onChange={(value) => {
            setFilter(value);
            pages.toFirst();
          }}
        />
        <Show when={project()}>
          {(open) => (
            <Button variant="link" onClick={() => props.onOpen(open().id)}>
              Open project
            </Button>
          )}
        </Show>
      </div>
      <Switch>
        <Match when={project()?.version === 0}>
          <EmptyState page class="py-18" icon="project" title="This project’s media hasn’t synced yet.">
            Open it in Studio to use the files on this device.
          </EmptyState>
        </Match>
        <Match when={rows() === undefined}>
          <div class="grid place-items-center py-24">
            <Spinner label="Loading media" />
          </div>
        </Match>
        <Match when={rows() === null}>
          <EmptyState
            page
            class="py-18"
            icon="alert-warning"
            title="Couldn’t load your media"
            action={<RetryButton busy={media.isLoading()} onRetry={media.retry} />}
          >
            Check your connection and try again.
          </EmptyState>
        </Match>
        <Match when={found().length === 0}>
          <EmptyState
            page
            class="py-18"
            icon={isFiltered() ? "search" : "all-media-types"}
            title={isFiltered() ? "No matching media" : "No saved media yet"}
            action={
              isFiltered() && (
                <Button
                  variant="secondary"
                  onClick={() => {
                    // The scope stays as it is: only the search and the type decide whether this
                    // button is offered.
                    setQuery("");
                    setFilter("ALL");
                    pages.toFirst();
                  }}
                >
                  Clear filters
                </Button>
              )
            }
          >
            {isFiltered()
              ? "Try another search or file type."
              : project()
                ? "Media added to this project appears here once it syncs."
                : "Media you upload or save in Velk will appear here once it syncs."}
          </EmptyState>
        </Match>
        <Match when={true}>
          <MediaPages pages={pages} />
        </Match>
      </Switch>
      <Notes>
        {[
          media.isTruncated() &&
            "This library list may be incomplete. Choose a project to find its saved media.",
          media.isOld() &&
            "Couldn’t update your media. Showing the last loaded files; we’ll retry automatically.",
          missing() > 0 &&
            `${missing()} ${missing() === 1 ? "file isn’t" : "files aren’t"} available in the saved copy. Open the project to review them.`,
          props.projectsOffline && "Some project filters couldn’t be loaded.",
        ]}
      </Notes>
    </>
  );
}

/**
 * A condition that doesn't hold leaves `false` in the list, which is dropped here, so several
 * notices can stand together or none at all.
 */
const Notes = (props: { children: readonly (string | false)[] }): JSX.Element => (
  <For each={props.children.filter(Boolean)}>
    {(text) => (
      <Notice kind="warning" class="mt-4">
        {text}
      </Notice>
    )}
  </For>
);

import type { CloudProject } from "@engine/cloud/studio";
import {
  createRowJoiner,
  flattenFolderTree,
  indexRowsByPath,
  type LibraryFileRow,
  type ProjectMediaListing,
} from "@engine/store";
import { RetryButton, SearchField } from "@ui/controls";
import { Icon } from "@ui/icons";
import { Button, ChoiceSelect, EmptyState, Notice, Spinner } from "@ui/kit";
import {
  createMemo,
  createResource,
  createSignal,
  For,
  type JSX,
  Match,
  onCleanup,
  Show,
  Switch,
} from "solid-js";
import { libraryListingStore, projectIndexCache } from "../account";
import {
  buildLibraryEntries,
  filterLibraryEntries,
  LIBRARY_KIND_FILTERS,
  type LibraryEntry,
  type LibraryKindFilter,
  reuseUnchangedLibraryEntries,
} from "../assets/entries";
import { MediaPreviewLightbox, type PreviewItem, type PreviewStep } from "../preview";
import { probeImageSizes } from "./image-sizes";
import { SavedMediaTile } from "./saved-media-tile";

type SavedEntry = LibraryEntry & { row: LibraryFileRow };
type SavedProject = Pick<CloudProject, "id" | "name" | "updated_at" | "version">;

/** What is known of the media of the chosen project. */
interface ShownProject {
  id: string;
  media: ProjectMediaListing | null;
  /** The newest version couldn't be had. */
  isOld?: boolean;
}

const PAGE_SIZE = 20;
/** A page whose pictures take longer is shown without their shapes. */
const SHAPES_WITHIN_MS = 3000;
const FOLDER = "folder:";
const INDENT = "\u00a0\u00a0";

const previewOf = ({ id, kind, name, row }: SavedEntry): PreviewItem => ({ id, kind, name, row });

/** What a person has saved in the account, to look through: by folder, by project, by kind and by name. */
export function MediaLibraryTab(props: {
  /** Those that the account has. */
  projects: readonly SavedProject[];
  projectsOffline: boolean;
  onOpen: (projectId: string) => void;
}) {
  const { listing, error, loading, refresh, mount } = libraryListingStore;
  onCleanup(mount());
  const [scope, setScope] = createSignal("all");
  const [query, setQuery] = createSignal("");
  const [filter, setFilter] = createSignal<LibraryKindFilter>("ALL");
  const [page, setPage] = createSignal(0);
  const [requested, setRequested] = createSignal<number | null>(null);
  const [preview, setPreview] = createSignal<{ id: string; tile: HTMLElement } | null>(null);
  let turning = new AbortController();
  onCleanup(() => turning.abort());

  const toFirstPage = () => {
    turning.abort();
    setRequested(null);
    setPage(0);
  };

  // ── Where from ─────────────────────────────────────────────────────────
  const scopes = createMemo(() => [
    { value: "all", label: "All media" },
    { value: "unorganized", label: "Unorganized" },
    ...flattenFolderTree(listing()?.folders ?? []).map(({ folder, depth }) => ({
      value: FOLDER + folder.id,
      label: INDENT.repeat(depth) + folder.name,
    })),
    ...props.projects.map(({ id, name }) => ({ value: id, label: name })),
  ]);
  const project = createMemo(() => props.projects.find(({ id }) => id === scope()) ?? null);
  const [projectMedia, { refetch }] = createResource(
    () => project() ?? false,
    async (wanted, { value: before }: { value?: ShownProject }): Promise<ShownProject> => {
      const { id } = wanted;
      const media = await projectIndexCache.load(wanted).catch(() => null);
      // An older version of it is better than nothing.
      return media || before?.id !== id ? { id, media } : { ...before, isOld: true };
    },
  );
  /** Undefined while it loads, null when it can't be had. */
  const shownMedia = () => {
    const known = projectMedia.latest;
    return known?.id === scope() ? known.media : undefined;
  };

  const joinRow = createRowJoiner();
  const rows = createMemo((): readonly LibraryFileRow[] | null | undefined => {
    const account = listing();
    if (project()) {
      const media = shownMedia();
      const known = indexRowsByPath(account?.rows ?? []);
      if (!media) return media;
      return media.entries.map(({ row }) => joinRow(row, known.get(row.path)));
    }
    if (!account) return error() ? null : undefined;
    if (scope() === "all") return account.rows;
    const folders = new Set(account.folders.map(({ id }) => id));
    const folderOf = ({ folder_id }: LibraryFileRow) =>
      folder_id && folders.has(folder_id) ? FOLDER + folder_id : "unorganized";
    return account.rows.filter((row) => folderOf(row) === scope());
  });
  const entries = createMemo<readonly LibraryEntry[]>(
    (before) => reuseUnchangedLibraryEntries(before, buildLibraryEntries({ rows: rows() ?? [] }, [])),
    [],
  );
  const found = createMemo(
    () => filterLibraryEntries(entries(), { filter: filter(), query: query() }) as SavedEntry[],
  );

  // ── Pages ──────────────────────────────────────────────────────────────
  const pageCount = () => Math.max(1, Math.ceil(found().length / PAGE_SIZE));
  const shownPage = () => Math.min(page(), pageCount() - 1);
  const pageAt = (number: number) => found().slice(number * PAGE_SIZE, (number + 1) * PAGE_SIZE);
  async function turnTo(number: number) {
    if (requested() !== null || number === shownPage()) return;
    turning = new AbortController();
    const { signal } = turning;
    setRequested(number);
    await probeImageSizes(
      pageAt(number),
      AbortSignal.any([signal, AbortSignal.timeout(SHAPES_WITHIN_MS)]),
    ).catch(() => {});
    if (signal.aborted) return;
    setPage(number);
    setRequested(null);
  }

  // ── One file ───────────────────────────────────────────────────────────
  let grid: HTMLUListElement | undefined;
  const previewIndex = () => found().findIndex(({ id }) => id === preview()?.id);
  function step({ sign, vertical }: PreviewStep) {
    const across = grid ? getComputedStyle(grid).gridTemplateColumns.split(" ").length : 1;
    const next = found()[previewIndex() + sign * (vertical ? across : 1)];
    if (next) setPreview((open) => open && { ...open, id: next.id });
  }
  function closePreview() {
    const tile = preview()?.tile;
    setPreview(null);
    if (tile?.isConnected) queueMicrotask(() => tile.focus({ preventScroll: true }));
  }

  const isFiltered = () => query().trim() !== "" || filter() !== "ALL";
  const retry = () => void (project() ? refetch() : refresh());
  const isUnsynced = () => project()?.version === 0;
  const missing = () => (project() && shownMedia()?.unavailable.length) || 0;

  return (
    <>
      <div class="mb-4 flex flex-wrap items-center gap-2">
        <SearchField
          class="w-72 max-w-full max-sm:w-full"
          value={query()}
          placeholder="Search media"
          onValue={(text) => {
            setQuery(text);
            toFirstPage();
          }}
        />
        <ChoiceSelect
          label="Media scope"
          class="max-w-56 flex-none basis-56"
          value={scope()}
          choices={scopes()}
          onChange={(value) => {
            setScope(value);
            setPreview(null);
            toFirstPage();
          }}
        />
        <ChoiceSelect
          label="Media type"
          class="max-w-28 flex-none basis-28"
          value={filter()}
          choices={LIBRARY_KIND_FILTERS}
          onChange={(value) => {
            setFilter(value);
            toFirstPage();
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
        <Match when={isUnsynced()}>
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
            action={<RetryButton busy={loading() || projectMedia.loading} onRetry={retry} />}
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
                    setQuery("");
                    setFilter("ALL");
                    toFirstPage();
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
          <ul
            ref={grid}
            aria-label="Media files"
            class="grid grid-cols-2 gap-x-4 gap-y-6 md:grid-cols-3 lg:grid-cols-5"
          >
            <For each={pageAt(shownPage())}>
              {(entry) => (
                <li class="flex">
                  <SavedMediaTile entry={entry} onOpen={(tile) => setPreview({ id: entry.id, tile })} />
                </li>
              )}
            </For>
          </ul>
          <div class="mt-6 flex h-7 items-center gap-2 text-muted-foreground">
            <span class="flex-1">
              {shownPage() * PAGE_SIZE + 1}–{Math.min(found().length, (shownPage() + 1) * PAGE_SIZE)} of{" "}
              {found().length} {found().length === 1 ? "file" : "files"}
            </span>
            <Show when={pageCount() > 1}>
              <PageButton label="Previous media" icon="chevron-left" to={shownPage() - 1} />
              <PageButton label="Next media" icon="chevron-right" to={shownPage() + 1} />
            </Show>
          </div>
        </Match>
      </Switch>
      <Notes>
        {[
          !project() &&
            listing()?.truncated &&
            !loading() &&
            "This library list may be incomplete. Choose a project to find its saved media.",
          (project() ? shownMedia() && projectMedia.latest?.isOld : listing() && error()) &&
            "Couldn’t update your media. Showing the last loaded files; we’ll retry automatically.",
          missing() > 0 &&
            `${missing()} ${missing() === 1 ? "file isn’t" : "files aren’t"} available in the saved copy. Open the project to review them.`,
          props.projectsOffline && "Some project filters couldn’t be loaded.",
        ]}
      </Notes>
      <Show when={previewIndex() >= 0 && found()[previewIndex()]}>
        {(entry) => (
          <MediaPreviewLightbox
            tile={previewOf(entry())}
            index={previewIndex() + 1}
            count={found().length}
            neighbours={[1, -1, 2].flatMap((away) => {
              const near = found()[previewIndex() + away];
              return near ? [previewOf(near)] : [];
            })}
            onClose={closePreview}
            onStep={step}
            action={null}
          />
        )}
      </Show>
    </>
  );

  function PageButton(button: { label: string; icon: "chevron-left" | "chevron-right"; to: number }) {
    return (
      <Button
        variant="secondary"
        size="icon-square"
        aria-label={button.label}
        aria-busy={requested() === button.to}
        disabled={button.to < 0 || button.to >= pageCount() || requested() !== null}
        onClick={() => void turnTo(button.to)}
      >
        <Show when={requested() === button.to} fallback={<Icon name={button.icon} />}>
          <Spinner />
        </Show>
      </Button>
    );
  }
}

const Notes = (props: { children: readonly (string | false | null | undefined | 0)[] }): JSX.Element => (
  <For each={props.children.filter(Boolean)}>
    {(text) => (
      <Notice kind="warning" class="mt-4">
        {text}
      </Notice>
    )}
  </For>
);

/*
 * Shows a person's jobs as a wall of tiles, filtered, grouped and windowed, and puts somebody who
 * comes back where they were. Jobs flow from the props through groupJobs and filterGroups into
 * shown, from which the wall works out the places of the tiles; rows draw a card for each group,
 * the other layouts draw columns. Filter and scroll position are noted in the history entry and
 * read back at setup. A sentinel below the tiles asks for older pages, and the effect that
 * restores the position does the same until the wall is high enough.
 */
import type { PixelSize } from "@contracts/generation";
import { ageText } from "@ground/basics";
import { type KeptInEntry, keepInEntry, RetryButton, useNearViewport } from "@ui/controls";
import { Icon } from "@ui/icons";
import {
  Button,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
  EmptyState,
  Notice,
  Spinner,
} from "@ui/kit";
import {
  createEffect,
  createMemo,
  createSignal,
  For,
  Index,
  Match,
  on,
  onCleanup,
  Show,
  Switch,
} from "solid-js";
import type { GenerationJob } from "../jobs/record";
import { favouriteSet } from "../records";
import { useCreationActions } from "./actions";
import {
  filterGroups,
  formatEta,
  type GalleryFilter,
  type GalleryItem,
  type GenerationGroup,
  groupJobs,
  jobIcon,
  jobSettingsSummary,
  jobTitle,
  jobTool,
  modelDurationEstimates,
  promptLine,
} from "./groups";
import { GalleryHeader } from "./header";
import { createGalleryLayout } from "./layout";
import { GalleryTile } from "./tile";
import { createGalleryWall, GAP } from "./wall";
import { createView, WindowedStack } from "./windowed";

/** Who made a job, with its icon. */
export const JobModelIcon = (props: { job: GenerationJob }) => (
  <span class="flex min-w-0 items-center text-muted-foreground" title={jobTitle(props.job)}>
    <Icon name={jobIcon(props.job)} />
    <span class="truncate">{jobTitle(props.job)}</span>
  </span>
);

export const dateText = (time: string, options: Intl.DateTimeFormatOptions): string =>
  new Date(time).toLocaleString("en-GB", options);

function GroupMenu(props: { job: GenerationJob }) {
  const actions = useCreationActions();
  // Only an explicit false counts as unsaved; a job without the field can be reused.
  const isUnsaved = () => props.job.requestAvailable === false;
  const isTool = () => !!jobTool(props.job);
  const isUnconfirmed = () => props.job.status === "submitting";
  return (
    <DropdownMenu placement="bottom-end">
      <DropdownMenuTrigger
        as={Button}
        variant="ghost"
        size="icon-square"
        class="text-muted-foreground hover:text-foreground"
        aria-label="Generation actions"
      >
        <Icon name="more-three-dots" />
      </DropdownMenuTrigger>
      <DropdownMenuContent>
        <DropdownMenuItem
          disabled={isUnsaved() || isTool()}
          onSelect={() => actions.reuseSettings(props.job)}
        >
          {isUnsaved() ? "Settings weren’t saved" : isTool() ? "Tools are in the editor" : "Reuse settings"}
        </DropdownMenuItem>
        <DropdownMenuItem
          disabled={actions.busy() || isUnsaved() || isUnconfirmed()}
          onSelect={() => actions.recreate(props.job)}
        >
          {isUnconfirmed() ? "Still checking the last creation" : "Recreate"}
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

/** All that was made with the same settings, in a row. */
function GenerationGroupCard(props: {
  group: GenerationGroup;
  sizeOf: (item: GalleryItem) => PixelSize;
  etaOf: (job: GenerationJob) => string | undefined;
}) {
  // The newest job speaks for the whole group: the header's prompt, time and menu are taken from
  // it.
  const job = () => props.group.latest;
  return (
    <section aria-label={`${jobTitle(job())} generation`} class="px-4 pt-1 pb-5">
      <header class="flex h-9 items-center gap-3">
        <b class="max-w-115 truncate font-medium text-sm">{promptLine(job())}</b>
        <JobModelIcon job={job()} />
        <Show when={jobSettingsSummary(job())}>
          {(summary) => <span class="shrink-0 text-muted-foreground">{summary()}</span>}
        </Show>
        <time
          class="shrink-0 text-muted-foreground"
          datetime={job().createdAt}
          title={dateText(job().createdAt, { dateStyle: "full", timeStyle: "medium" })}
        >
          {ageText(job().createdAt)}
        </time>
        <span class="flex-1" />
        <GroupMenu job={job()} />
      </header>
      <div class="flex flex-wrap gap-2">
        <For each={props.group.tiles}>
          {(item) => (
            <GalleryTile item={item} size={props.sizeOf(item)} named={false} eta={props.etaOf(item.job)} />
          )}
        </For>
      </div>
    </section>
  );
}

/** At the end of the list: loads what is older as long as it is in sight. */
function HistoryLoadSentinel(props: { loading: boolean; onLoadMore: () => void }) {
  const { ref, isNear } = useNearViewport("800px");
  // Runs again when nearness or loading changes, so a page that leaves the end in sight is
  // followed by the next one.
  createEffect(() => {
    if (!isNear() || props.loading) return;
    // Once the last page is laid out, the end may no longer be near.
    let frame = requestAnimationFrame(() => {
      // The first frame's callback runs before that frame is laid out, the second one's after it,
      // so nearness is asked again once the new tiles have their places.
      frame = requestAnimationFrame(() => isNear() && props.onLoadMore());
    });
    // Here frame holds whichever of the two requests is pending, so this cancels either of them.
    onCleanup(() => cancelAnimationFrame(frame));
  });
  return (
    <div ref={ref} aria-live="polite" class="flex h-12 items-center justify-center text-muted-foreground">
      <Show when={props.loading}>
        <Spinner /> Loading older creations…
      </Show>
    </div>
  );
}

/**
 * Serves both as the filter at the start and as the measure for isFiltered, which compares field
 * by field. Favourites are left out because a switch of their own turns them on.
 */
const NO_FILTER: Omit<GalleryFilter, "favourites"> = {
  type: "all",
  timeframe: "all",
  from: "",
  to: "",
  search: "",
};

/** What an entry of the browser's history holds of the wall. */
interface GalleryPlace {
  filter: typeof NO_FILTER;
  onlyFavourites: boolean;
  /**
   * The plain scroll offset, used when there is no key or its creation is no longer on the wall.
   */
  top: number;
  /** The first creation in the window, and how far below its upper edge it begins. */
  key?: string;
  below?: number;
}

/** Everything that a person has made and is making, on one wall. */
export function CreationsGallery(props: {
  ownerId: string;
  jobs: readonly GenerationJob[];
  hasMore: boolean;
  loadingMore: boolean;
  onLoadMore: () => void;
  historyMessage: string | null;
  onRetry: () => void;
  /** Whether the account's list has been read, so that nothing there means nothing made. */
  isKnown: boolean;
}) {
  const layout = createGalleryLayout();
  // Somebody else may sign in at the same entry.
  const place: KeptInEntry<GalleryPlace> = keepInEntry(`creations ${props.ownerId}`, () => ({
    filter: filter(),
    onlyFavourites: onlyFavourites(),
    ...(target ?? wall.standing()),
  }));
  // The function given to keepInEntry reads filter, target and wall, which are declared from here
  // on, so it can't be called before this setup has passed them.
  const [filter, setFilter] = createSignal(place.kept?.filter ?? NO_FILTER);
  const [onlyFavourites, setOnlyFavourites] = createSignal(place.kept?.onlyFavourites ?? false);
  const change = (next: Partial<GalleryFilter>) => setFilter((before) => ({ ...before, ...next }));
  const favourites = createMemo(favouriteSet);
  // Hands the last result back to groupJobs, which returns unchanged groups as the same objects,
  // so a For over their tiles keeps its elements.
  const groups = createMemo<GenerationGroup[]>((before) => groupJobs(props.jobs, before), []);
  const shown = createMemo(() =>
    filterGroups(groups(), { ...filter(), favourites: onlyFavourites() ? favourites() : null }),
  );
  // Trims first, so a search of nothing but blanks is no filter, as in filterGroups. Dates count
  // here even when the timeframe isn't custom.
  const isFiltered = () =>
    onlyFavourites() ||
    Object.entries(NO_FILTER).some(([key, value]) => filter()[key as "type"].trim() !== value);
  // Without a single favourite no older page could add to the favourites view, so loading stops
  // there.
  const canLoadMore = () => props.hasMore && !(onlyFavourites() && favourites().size === 0);
  const estimates = createMemo(() => modelDurationEstimates(props.jobs));
  const etaOf = ({ model }: GenerationJob) => {
    const seconds = estimates().get(model);
    return seconds === undefined ? undefined : formatEta(seconds);
  };
  const view = createView();
  const wall = createGalleryWall(layout, view, shown);
  /** Where somebody who comes back was, until the list is long enough. */
  let target = place.kept?.top ? place.kept : null;
  // Waits until the list can be scrolled to the old place, asking for another page while it is too
  // short. With top at 3000 and a view 800 high the wall must reach 3800. An error message or the
  // end of a known list ends the wait, and the browser then scrolls as far as it can. Once target
  // is null the effect reads no signal, so it doesn't run again.
  createEffect(() => {
    if (!target) return;
    const isOver = !!props.historyMessage || (props.isKnown && !canLoadMore());
    // Without a width the tiles have no size to go by, and while a page is loading another must
    // not be asked for.
    if (view.width() === 0 || props.loadingMore) return;
    if (wall.height() < target.top + view.height() && !isOver)
      return void (canLoadMore() && props.onLoadMore());
    const { top, key, below = 0 } = target;
    const now = key === undefined ? undefined : wall.topOf(key);
    // From here on place.note records where the wall stands; until now it wrote the old place
    // again, so that a half-loaded list didn't replace it.
    target = null;
    // Going by the creation allows for new tiles above it: if it now begins at 2400 and below is
    // -60, the offset becomes 2460.
    view.scroller()!.scrollTop = now === undefined ? top : now - below;
  });
  // A change of filter need not cause a scroll event, so it is noted here; deferring skips the
  // first run, where nothing has changed.
  createEffect(on([filter, onlyFavourites], place.note, { defer: true }));
  // Placed below the tiles, and also under the empty state of a filter, so that older pages keep
  // coming until something fits.
  const sentinel = () => (
    <Show when={canLoadMore()}>
      <HistoryLoadSentinel loading={props.loadingMore} onLoadMore={props.onLoadMore} />
    </Show>
  );

  // The cases of the Switch are tried in order. With no jobs and an unread account a spinner
  // shows, or nothing beside an error message; the empty state is for a list that was read or that
  // the filter has emptied. Rows come next, and columns are the fallback, held back until the view
  // has a width.
  return (
    <main class="flex min-w-0 flex-1 flex-col">
      <GalleryHeader
        filter={{ ...filter(), favourites: null }}
        onlyFavourites={onlyFavourites()}
        layout={layout}
        onFilter={change}
        onOnlyFavourites={setOnlyFavourites}
      />
      <section
        ref={view.ref}
        aria-label="Creation history"
        class="flex min-h-0 flex-1 flex-col overflow-y-auto [overflow-anchor:none] [scrollbar-gutter:stable]"
        onScroll={place.note}
      >
        <Show when={props.historyMessage}>
          {(message) => (
            <Notice class="mx-4 mb-3 shrink-0" action={<RetryButton onRetry={props.onRetry} />}>
              {message()}
            </Notice>
          )}
        </Show>
        <Switch
          fallback={
            <div class="flex shrink-0 items-start px-4 pb-2" style={{ gap: `${GAP}px` }}>
              <Index each={view.width() > 0 ? wall.columns() : []}>
                {(column) => (
                  <WindowedStack
                    items={column()}
                    heightOf={(item) => wall.tileBox(item).height}
                    gap={GAP}
                    view={view}
                  >
                    {(item) => (
                      <GalleryTile item={item} size={wall.tileBox(item)} named eta={etaOf(item.job)} />
                    )}
                  </WindowedStack>
                )}
              </Index>
            </div>
          }
        >
          <Match
            when={shown().length === 0 && !props.isKnown && props.jobs.length === 0 && !props.historyMessage}
          >
            <Spinner class="m-auto" label="Loading your creations" />
          </Match>
          {/* Nobody knows yet whether there is anything. */}
          <Match when={!props.isKnown && props.jobs.length === 0}>{null}</Match>
          <Match when={shown().length === 0}>
            <NothingShown
              onlyFavourites={onlyFavourites()}
              hasJobs={props.jobs.length > 0}
              canLoadMore={canLoadMore()}
              loading={props.loadingMore}
              onLoadMore={props.onLoadMore}
            />
            <Show when={isFiltered()}>{sentinel()}</Show>
          </Match>
          <Match when={layout.layout() === "rows"}>
            <WindowedStack items={shown()} heightOf={wall.groupHeight} gap={0} view={view}>
              {(group) => <GenerationGroupCard group={group} sizeOf={wall.tileBox} etaOf={etaOf} />}
            </WindowedStack>
          </Match>
        </Switch>
        <Show when={shown().length > 0}>{sentinel()}</Show>
      </section>
    </main>
  );
}

function NothingShown(props: {
  onlyFavourites: boolean;
  hasJobs: boolean;
  canLoadMore: boolean;
  loading: boolean;
  onLoadMore: () => void;
}) {
  // Favourites come first, whether or not there are jobs at all; otherwise hasJobs tells a filter
  // without matches from a list with nothing in it.
  const words = () => {
    if (props.onlyFavourites) {
      return {
        title: "No favourites match",
        text: "Heart an image or video to find it here. Clear your search or filters to see more favourites.",
      };
    }
    return props.hasJobs
      ? {
          title: "No creations match these filters",
          text: "Try another search, type or timeframe to see more of your work.",
        }
      : {
          title: "Make your first creation",
          text: "Choose an image or video model, add references, and describe the result you need — or pick a tool to upscale an image or remove its background. Each creation will appear here while it processes.",
        };
  };
  return (
    <EmptyState
      page
      class="flex-1"
      icon="ai-generate"
      title={words().title}
      action={
        <Show when={props.canLoadMore}>
          <Button variant="secondary" disabled={props.loading} onClick={() => props.onLoadMore()}>
            <Show when={props.loading}>
              <Spinner class="-ml-2" />
            </Show>
            {props.loading ? "Loading…" : "Load older creations"}
          </Button>
        </Show>
      }
    >
      {words().text}
    </EmptyState>
  );
}

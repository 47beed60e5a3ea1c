/*
 * Lays out the stock page: a sidebar, or a header on a phone, next to a scrolling grid of
 * pictures, with the opened picture and a running download drawn over it. One browser state is
 * made per page and handed down, so the children read its signals and send opening, saving and
 * choosing back to it. The grid stays mounted under an opened picture. StockEnd is mounted only
 * while nothing is loading, and turns failure or emptiness into a text with a way on.
 */
import { downloadProgress, thumbSigningDown } from "@library/stock";
import { RetryButton, useAuth } from "@ui/controls";
import { Button, EmptyState, Notice, ProgressBar } from "@ui/kit";
import { Match, Show, Switch } from "solid-js";
import { isPhoneBrowser } from "../root/device";
import { createBoardActions } from "./board-actions";
import { createStockBrowser, type StockBrowserState } from "./browser-state";
import { StockImageDetail } from "./detail";
import { StockImageGrid } from "./grid";
import { StockPhoneHeader, StockPhoneHeadings } from "./phone";
import { SignInToSave, STOCK_ORIENTATIONS, StockBrowserSidebar } from "./sidebar";

const PRIORITY_IMAGES = 10;

/** Pictures to search, to keep and to use. */
export default function StockBrowser() {
  const auth = useAuth();
  let scroller!: HTMLDivElement;
  // The ref fills `scroller` only once the markup below is built, so the state gets a function to
  // call later. Calling it while the state is still being created would give undefined.
  const browser = createStockBrowser(() => scroller);
  const boardActions = createBoardActions(browser);
  // A first load shows 20 placeholders and a further page 10, so loading with 60 pictures already
  // there adds 10 to them. At rest there are none.
  const placeholders = () => (browser.isLoading() ? (browser.images().length > 0 ? 10 : 20) : 0);
  return (
    <div class="flex h-full phone:flex-col">
      <Show
        when={isPhoneBrowser()}
        fallback={<StockBrowserSidebar browser={browser} boardActions={boardActions} />}
      >
        <StockPhoneHeader browser={browser} boardActions={boardActions} />
      </Show>
      <main class="relative flex min-h-0 min-w-0 flex-1 flex-col">
        <StockNews browser={browser} />
        <div
          ref={scroller}
          // The bar has a place of its own, which counts as part of the margin.
          class="min-h-0 flex-1 overflow-y-auto py-4 pr-1.5 pl-4 [scrollbar-gutter:stable] max-md:pr-4"
          onScroll={browser.loadMoreNearEnd}
        >
          <Show when={thumbSigningDown()}>
            <Notice kind="warning" class="mb-4">
              Previews are temporarily unavailable.
            </Notice>
          </Show>
          <Show when={!auth.user() && browser.view.tab === "library" && !browser.hasFailed()}>
            <Notice class="mb-4">These are some of the images. Sign in to see and to save them all.</Notice>
          </Show>
          <Show when={isPhoneBrowser()}>
            <StockPhoneHeadings browser={browser} boardActions={boardActions} />
          </Show>
          <Show when={browser.isLoading() && browser.images().length === 0}>
            <span role="status" class="sr-only">
              Loading images
            </span>
          </Show>
          <StockImageGrid
            images={browser.images()}
            savedIds={browser.savedIds()}
            placeholders={placeholders()}
            priorityCount={PRIORITY_IMAGES}
            onOpen={browser.openImage}
            onIntent={({ id }) => browser.prefetchSimilar(id)}
            onSaveChanged={browser.noteSave}
            onMenuOpenChanged={browser.noteMenu}
          />
          <Show when={!browser.isLoading()}>
            <StockEnd browser={browser} />
          </Show>
        </div>
        <Show when={browser.detail()}>
          {(image) => (
            <StockImageDetail
              image={image()}
              savedIds={browser.savedIds()}
              loadSimilar={browser.similar}
              onIntent={({ id }) => browser.prefetchSimilar(id)}
              onSelect={browser.openImage}
              onClose={browser.closeImage}
              onSaveChanged={browser.noteSave}
              onMenuOpenChanged={browser.noteMenu}
            />
          )}
        </Show>
        <StockProgress />
      </main>
    </div>
  );
}

/** What has changed since the pictures came. */
function StockNews(props: { browser: StockBrowserState }) {
  // Switch shows the first match only: when there are updates and a refresh has failed as well,
  // the button for the updates wins.
  return (
    <Switch>
      <Match when={props.browser.hasUpdates()}>
        <div role="status" class="flex justify-center border-border border-b p-1.5">
          <Button variant="secondary" onClick={props.browser.showUpdated}>
            Show updated results
          </Button>
        </div>
      </Match>
      <Match when={props.browser.refreshFailed()}>
        <Notice
          kind="warning"
          class="rounded-none"
          action={<RetryButton onRetry={() => void props.browser.refresh()} />}
        >
          Could not refresh. Your previous results are still here.
        </Notice>
      </Match>
    </Switch>
  );
}

/** Stands below the last picture, or where there is none. */
function StockEnd(props: { browser: StockBrowserState }) {
  // The object is read from props once, which is enough because the page makes it once. Its
  // signals and `view` must still be read inside functions or markup, or the texts would stop
  // following them.
  const { browser } = props;
  const auth = useAuth();
  const retry = () => <RetryButton onRetry={() => void browser.retry()} />;
  // Undefined when the orientation has no entry in the list, which the callers take as no shape
  // being chosen.
  const shape = () =>
    STOCK_ORIENTATIONS.find(({ id }) => id === browser.view.orientation)?.label.toLowerCase();
  // Returns a title and a body, read below as [0] and [1]. The shape counts for the library only,
  // since the filter for saved pictures leaves it out.
  const emptyText = () => {
    const { tab, appliedQuery } = browser.view;
    if (tab === "library" && appliedQuery) {
      return shape()
        ? ["No matches", `No ${shape()} matches. Try a different search, or clear the orientation filter.`]
        : ["No matches", "Try a different search."];
    }
    if (tab === "library" && shape()) {
      return ["No matches", `No ${shape()} images here. Clear the orientation filter to see everything.`];
    }
    return ["Nothing here yet", tab === "saved" ? "Images you save will show up here." : "Check back soon."];
  };
  // Offers to undo one thing at a time. With a shape and a search both set, the shape goes first;
  // if there is still nothing, the next offer is to clear the search. With nothing to undo it
  // gives undefined, and no button appears.
  const wayOn = () => {
    // Must come before the shape: an orientation chosen in the library stays in the view on the
    // saved tab, where dropping it would bring back nothing.
    if (browser.view.tab === "saved")
      return { label: "Browse images", act: () => browser.chooseTab("library") };
    // Toggling the shape that is already chosen sets the orientation back to "all".
    if (shape())
      return { label: "Show all shapes", act: () => browser.toggleOrientation(browser.view.orientation) };
    // Emptying the draft is enough, because a blank draft also empties the applied query.
    return browser.view.appliedQuery
      ? { label: "Clear search", act: () => browser.setQueryDraft("") }
      : undefined;
  };
  // Failure is tested before emptiness, or a first load that failed would say that there is
  // nothing yet. The sign-in prompt likewise has to precede the general empty text. With pictures
  // and no failure nothing matches, and nothing is drawn.
  return (
    <Switch>
      <Match when={browser.hasFailed() && browser.images().length > 0}>
        <Notice kind="warning" class="mb-4" action={retry()}>
          Couldn’t load more images.
        </Notice>
      </Match>
      <Match when={browser.hasFailed()}>
        <EmptyState page icon="alert-warning" title="Stock is unavailable right now" action={retry()}>
          Check your connection and try again.
        </EmptyState>
      </Match>
      <Match when={browser.images().length === 0 && browser.view.tab === "saved" && !auth.user()}>
        <SignInToSave />
      </Match>
      <Match when={browser.images().length === 0}>
        <EmptyState
          page
          icon={browser.view.tab === "saved" ? "bookmark" : "search"}
          title={emptyText()[0]}
          action={
            <Show when={wayOn()}>
              {(way) => (
                <Button variant="secondary" onClick={way().act}>
                  {way().label}
                </Button>
              )}
            </Show>
          }
        >
          {emptyText()[1]}
        </EmptyState>
      </Match>
    </Switch>
  );
}

/** The download that runs. */
function StockProgress() {
  const share = () => {
    const { received, total } = downloadProgress() ?? { received: 0, total: null };
    // 300 of 1200 bytes gives 0.25, shown as 25%. A total that is null or 0 gives undefined, so
    // there is no division by zero: the label then has no percentage and the bar stands at 0.4.
    // More received than announced stops at 1.
    return total ? Math.min(1, received / total) : undefined;
  };
  return (
    <Show when={downloadProgress()}>
      {(download) => (
        <div
          role="status"
          class="absolute bottom-4 left-1/2 z-20 flex w-72 -translate-x-1/2 items-center gap-3 rounded-xl border border-border bg-background p-2 shadow-panel"
        >
          <img src={download().thumb} alt="" class="size-10 rounded-md object-cover" />
          <div class="grid min-w-0 flex-1 gap-2 pr-1">
            <span class="truncate">
              {download().label}
              {share() === undefined ? "" : ` — ${Math.round(share()! * 100)}%`}
            </span>
            <ProgressBar label={download().label} value={share() ?? 0.4} />
          </div>
        </div>
      )}
    </Show>
  );
}

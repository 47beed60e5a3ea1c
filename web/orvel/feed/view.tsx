/*
 * Puts the feed page together: it restores the place a person had left, loads on as they scroll,
 * and passes what they see to the tracker and the event batcher. FeedPage owns the scrolling
 * element, the nearness watchers and the page's listeners; FeedList draws the store's pages
 * through PageOfCards and PlacedCard, and FeedEnd loads more. The store outlives the page, so it
 * is activated on entry and deactivated on leaving. When the person leaves, open looks are closed
 * before the events are flushed.
 */
import { allowsPrefetch } from "@ground/page/connection";
import { Button, EmptyState, Skeleton, Spinner } from "@ui/kit";
import {
  createEffect,
  createMemo,
  createSignal,
  For,
  type JSX,
  Match,
  on,
  onCleanup,
  onMount,
  Show,
  Switch,
} from "solid-js";
import { useBoards } from "../boards/state";
import type { ImageLoadStage } from "../pictures/loading";
import { PHONE_WIDTH } from "../pictures/masonry";
import { isPlainClick, useOrvel } from "../root/context";
import { createViewScroll } from "../root/list-scroll";
import { readSeenOrder } from "../root/seen-order";
import { EDGE } from "../wall/follow";
import { CARD_SHAPE, CARD_WIDTH, FeedCard } from "./card";
import type { FeedEntry } from "./format";
import { createNearness, type Nearness } from "./nearness";
import { FeedPageBlock } from "./page-block";
import { FEED_EXPIRED, type FeedPageRecord, SUGGESTED_AFTER } from "./pages";
import { useFeed } from "./state";
import { SuggestedPeople } from "./suggested";
import { createFeedViewTracker, type FeedViewTracker, observeFeedIn } from "./view-tracker";

const NEAR_CARD_PX = 2400;
const NEAR_PAGE_PX = 3600;
const NOTICE_MS = 3200;
/** By so many cards a place is known. */
const HELD_CARDS = 4;
/** Whoever comes back to the start after so long finds what is new. */
const STALE_MS = 10 * 60_000;

/** What the people one follows have saved, uploaded and collected. */
export function FeedPage() {
  const root = useOrvel();
  const { store, events } = useFeed();
  const list = createViewScroll();
  const opened = root.takeOpened();
  // Without a target the top is undefined, not 0, so this is false; an opened tile also means
  // coming back to a place.
  const isAtStart = list.target()?.top === 0 && !opened;
  // Eleven minutes after loading, a return to the very top passes true; a return to a place
  // further down passes false, whatever its age. The seen order is read here, before the effect
  // below can write a new one.
  store.activate(
    isAtStart && store.state().ready && Date.now() - store.loadedAt() > STALE_MS,
    readSeenOrder().feedStart,
  );
  createEffect(on(store.begun, (begun) => begun && root.place.order("feedStart", begun)));

  // Set by the ref of main during rendering. Whatever is made before that takes it through a
  // function and must not read it at once.
  let scroller!: HTMLElement;
  // Measured from the scroller's upper edge: negative for a card that begins above it.
  const topOf = (card: Element) => card.getBoundingClientRect().top - scroller.getBoundingClientRect().top;
  list.follow({
    below() {
      const cards = scroller.querySelectorAll<HTMLElement>("[data-feed-target]");
      // Each look at a place costs: there are hundreds of cards.
      let [from, to] = [0, cards.length];
      // Halves the range until from is the first card that doesn't begin more than EDGE above the
      // edge. This relies on cards standing in document order, each lower than the last; 300 cards
      // take at most nine looks. If no card qualifies, from equals the length and the result is
      // empty.
      while (from < to) {
        const middle = (from + to) >> 1;
        if (topOf(cards[middle]!) < -EDGE) from = middle + 1;
        else to = middle;
      }
      return [...cards]
        .slice(from, from + HELD_CARDS)
        .map((card) => [card.dataset.feedTarget!, Math.round(topOf(card))]);
    },
    // Turns a distance on screen into a scroll position: scrolled to 1000 with the card 200 below
    // the edge gives 1200. The id is escaped so that its characters can't break the selector.
    find(id) {
      const card = scroller.querySelector(`[data-feed-target="${CSS.escape(id)}"]`);
      return card ? scroller.scrollTop + topOf(card) : undefined;
    },
    isStuck: () => !!store.state().error,
  });
  // Whoever comes back has the feed loaded as far as they were.
  createEffect(() => {
    // Loads one page at a time; each change of the store's state runs this again. For a top of
    // 5000 and a scroller 800 high it goes on until the content is 5800 high or no cursor is left,
    // and only then arrives. A pending load or an error holds it back.
    const target = list.target();
    const { pending, error, ready, nextCursor } = store.state();
    if (!target || pending || error || !ready) return;
    if (nextCursor && scroller.scrollHeight < target.top + scroller.clientHeight)
      return void store.load(true);
    list.arrive();
    list.focusTile(opened);
  });
  const nearPages = createNearness(() => scroller, NEAR_PAGE_PX);
  const nearCards = createNearness(() => scroller, NEAR_CARD_PX);
  const tracker = createFeedViewTracker({
    report: events.report,
    visible: () => document.visibilityState === "visible",
    // Lengths of time come from a clock that doesn't jump when the system time is set; the moment
    // of an event needs the calendar time below.
    now: () => performance.now(),
    occurredAt: () => new Date().toISOString(),
    observe: observeFeedIn(() => scroller),
  });

  const phone = matchMedia(`(max-width: ${PHONE_WIDTH}px)`);
  const [isNarrow, setNarrow] = createSignal(phone.matches);

  onMount(() => {
    const leave = () => {
      // Has to come before the flush: pausing is what reports the open dwells, and they should go
      // out with this batch.
      tracker.pause();
      void events.flush(true);
    };
    const look = () => (document.visibilityState === "visible" ? tracker.resume() : leave());
    document.addEventListener("visibilitychange", look);
    addEventListener("pagehide", leave);
    // Covers a page brought back from the browser's back-forward cache. resume asks for visibility
    // itself, so it can be the listener as it is.
    addEventListener("pageshow", tracker.resume);
    // Without a line nothing could be loaded.
    const online = () => store.resume();
    addEventListener("online", online);
    const turn = () => setNarrow(phone.matches);
    phone.addEventListener("change", turn);
    onCleanup(() => {
      phone.removeEventListener("change", turn);
      document.removeEventListener("visibilitychange", look);
      removeEventListener("pagehide", leave);
      removeEventListener("pageshow", tracker.resume);
      removeEventListener("online", online);
      store.deactivate();
      // Reports the last dwells, so it stands before the final flush.
      tracker.dispose();
      void events.flush(true);
    });
  });
  /** It fades with its words. */
  const lastNotice = createMemo<string>((before) => store.notice() || before, "");
  createEffect(
    on(store.notice, (notice) => {
      // The timer's own clearing comes through here as well and needs no new timer. The same
      // notice twice runs the effect twice, and the cleanup drops the old timer, so the words stay
      // for the full time from the second.
      if (!notice) return;
      const timer = setTimeout(() => store.setNotice(""), NOTICE_MS);
      onCleanup(() => clearTimeout(timer));
    }),
  );

  return (
    <div class="app-page app-feed-page relative h-[calc(100%-var(--app-header-height))]">
      <main
        ref={(main) => {
          // Set before list.ref, whose callbacks measure against scroller.
          scroller = main;
          list.ref(main);
        }}
        aria-label="Feed"
        class="feed-scroll h-full overflow-y-auto overscroll-contain max-[821px]:pb-22"
      >
        <FeedList
          isOnWay={!!list.target()?.top}
          isNarrow={isNarrow()}
          tracker={tracker}
          nearPages={nearPages}
          nearCards={nearCards}
        />
      </main>
      <p
        role="status"
        data-visible={store.notice() !== ""}
        class="-translate-x-1/2 pointer-events-none absolute bottom-6 left-1/2 rounded-lg bg-popover px-3 py-2 text-sm opacity-0 shadow-panel transition-opacity data-[visible=true]:opacity-100 max-[821px]:bottom-24"
      >
        {lastNotice()}
      </p>
    </div>
  );
}

interface ListProps {
  /** As on a phone. */
  isNarrow: boolean;
  tracker: FeedViewTracker;
  nearPages: Nearness;
  nearCards: Nearness;
}

/** `isOnWay`: not yet where the person had left it. */
function FeedList(props: ListProps & { isOnWay: boolean }) {
  const { store } = useFeed();
  // While the place is being restored the cards are hidden but keep their layout, because the
  // scroll height is what tells whether enough is loaded. An error makes them visible again, so
  // that its message can be read.
  return (
    <section
      aria-label="Feed"
      aria-busy={store.state().pending}
      classList={{ invisible: props.isOnWay && store.state().ready && !store.state().error }}
      class="mx-auto w-full max-w-[548px] pt-6 max-[821px]:w-[calc(100%-28px)] max-[821px]:max-w-[520px] max-[821px]:pt-4"
    >
      <FeedListStates>
        <For each={store.pages().filter(({ slots }) => slots.length > 0)}>
          {(page) => <PageOfCards {...props} page={page} />}
        </For>
      </FeedListStates>
      <FeedEnd nearness={props.nearCards} />
    </section>
  );
}

/** The cards, or what stands there while there are none. */
function FeedListStates(props: { children: JSX.Element }) {
  const root = useOrvel();
  const { store } = useFeed();
  const isEmpty = () => store.itemCount() === 0;
  // No cards yet, but more to come, still counts as loading; the empty message waits until the
  // feed has nothing further.
  const isLoading = () => {
    const { error, ready, pending, hasMore } = store.state();
    return isEmpty() && !error && (!ready || pending || hasMore);
  };
  // The first match wins. With an error and no cards neither matches, so the empty list is drawn
  // and FeedEnd tells of the error.
  return (
    <Switch fallback={props.children}>
      <Match when={isLoading()}>
        <LoadingCards />
      </Match>
      <Match when={isEmpty() && !store.state().error}>
        <EmptyState
          page
          class="pt-28"
          title="Nothing here yet."
          action={
            <a
              href={root.routes.home()}
              class="underline underline-offset-4"
              onClick={(event) => {
                // Clicks that aren't plain are left to the browser, which follows the href.
                if (!isPlainClick(event)) return;
                event.preventDefault();
                root.openView(null);
              }}
            >
              Explore the grid
            </a>
          }
        >
          Save or like a few references and this feed will learn your taste.
        </EmptyState>
      </Match>
    </Switch>
  );
}

function PageOfCards(props: ListProps & { page: FeedPageRecord }) {
  const { viewport } = useOrvel();
  const { store } = useFeed();
  const { picked } = useBoards();
  // Read once: For makes a new component for a new record, so a change inside the same record
  // wouldn't be seen here.
  const { index, start, slots } = props.page;
  const width = () =>
    props.isNarrow ? Math.min(CARD_WIDTH, viewport().width - CARD_SHAPE.sides) : CARD_WIDTH;
  // Counts from zero over the whole feed. With three cards, and SUGGESTED_AFTER above that, the
  // suggestions follow position 2, so a short feed shows them as well; they move down as more
  // cards load.
  const railAfter = () => Math.min(SUGGESTED_AFTER, store.itemCount()) - 1;
  return (
    <FeedPageBlock
      page={props.page}
      entries={store.pageEntries(index)}
      error={store.pageError(index)}
      retryLabel={store.pageError(index) === FEED_EXPIRED ? "Refresh" : "Try again"}
      isNarrow={props.isNarrow}
      shape={CARD_SHAPE}
      nearness={props.nearPages}
      isHeld={slots.some(({ id }) => id === `media:${picked()?.item.id}`)}
      onNear={(isNear) => store.pageNear(index, isNear)}
      onFocused={(isFocused) => store.pageFocused(index, isFocused)}
      onRetry={() => void store.retry(index)}
    >
      {(entry, at) => (
        <>
          <PlacedCard {...props} entry={entry()} position={start + at()} width={width()} />
          <Show when={start + at() === railAfter() && store.state().suggestedUsers.length > 0}>
            <SuggestedPeople people={store.state().suggestedUsers} />
          </Show>
        </>
      )}
    </FeedPageBlock>
  );
}

/** The first cards load before all others, the later ones when they come close. */
const FIRST_STAGES: readonly ImageLoadStage[] = [
  "high",
  "high",
  "lead",
  "lead",
  "near",
  "near",
  "near",
  "near",
];

function PlacedCard(props: ListProps & { entry: FeedEntry; position: number; width: number }) {
  const { collection } = useOrvel();
  /** Where data are dear, a picture waits until the browser itself finds it close. */
  const isFollowed = allowsPrefetch();
  // Goes to true and stays there, so scrolling away doesn't turn a picture back to lazy.
  const [isNear, setNear] = createSignal(false);
  // Positions 0 to 7 take their stage from the table; from 8 on, nearness decides.
  const stage = createMemo(() => FIRST_STAGES[props.position] ?? (isNear() ? "near" : "lazy"));
  const watch = (element: Element) => {
    // The first cards have a fixed stage, so watching them would change nothing.
    if (FIRST_STAGES[props.position] || !isFollowed) return;
    props.nearCards.watch(element, (isClose) => isClose && setNear(true));
  };
  return (
    <div ref={watch}>
      <Show when={!collection.isDeleted(props.entry.targetId)}>
        <FeedCard
          entry={props.entry}
          stage={stage()}
          isFollowed={isFollowed}
          width={props.width}
          tracker={props.tracker}
        />
      </Show>
    </div>
  );
}

function FeedEnd(props: { nearness: Nearness }) {
  const { store } = useFeed();
  const { state } = store;
  /** Stands behind the last card; a new one tells again that it is close. */
  const Sentinel = () => {
    // Takes back the old element's closeness; otherwise the store would keep it after the last
    // cursor is gone.
    onCleanup(() => store.near(false));
    return <div ref={(element) => props.nearness.watch(element, store.near)} />;
  };
  // A first load that failed may have left no word of more, so the error alone also offers the
  // button, which then retries instead of loading on.
  const canGoOn = () => !state().pending && (state().hasMore || (state().error && !state().ready));
  return (
    <div class="grid justify-items-center gap-2 pb-10 text-muted-foreground">
      <Show when={state().nextCursor} keyed>
        <Sentinel />
      </Show>
      <Show when={state().error}>{(error) => <p role="alert">{error()}</p>}</Show>
      <Show when={state().pending && store.itemCount() > 0}>
        <span class="flex h-7 items-center gap-1">
          <Spinner />
          Loading
        </span>
      </Show>
      <Show when={canGoOn()}>
        <Button variant="secondary" onClick={() => void (state().error ? store.retry() : store.load(true))}>
          Load more
        </Button>
      </Show>
      <Show when={!state().pending && !canGoOn() && store.itemCount() > 0}>End of feed</Show>
    </div>
  );
}

/**
 * One upright and one wide frame: at a width of 360 they stand 450 and 270 high.
 */
const LoadingCards = () => (
  <div role="status" aria-label="Loading feed" class="flex flex-col gap-7 px-3.5 max-[821px]:px-0">
    <For each={[4 / 5, 4 / 3]}>
      {(ratio) => (
        <div>
          <div class="mb-2.5 flex items-center gap-2.5">
            <Skeleton class="size-9 rounded-full" />
            <div class="flex flex-col gap-1.5">
              <Skeleton class="h-3 w-28" />
              <Skeleton class="h-3 w-44" />
            </div>
          </div>
          <Skeleton class="rounded-lg" style={{ "aspect-ratio": ratio }} />
          <Skeleton class="mt-2 ml-auto size-7" />
        </div>
      )}
    </For>
  </div>
);

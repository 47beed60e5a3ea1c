/*
 * Tests the feed in a real browser, from its parts up to the whole page. A made-up service answers
 * with pages of 24 cards and writes down each cursor that it is asked for. On top of it,
 * showBlocks draws page blocks in a small scroller, showFeed mounts Orvel with a replaced fetch,
 * and open runs the store without drawing anything. The last two tests drive the event batcher and
 * the view tracker alone, with timers and a clock moved by hand. What is mounted goes into the
 * shared page variable and is disposed of after each test.
 */
import "@ui/theme/theme.css";
import { show } from "@ui/kit/testing";
import { For } from "solid-js";
import { afterEach, expect, it, onTestFinished, vi } from "vitest";
import { page as browser, userEvent } from "vitest/browser";
import { OrvelHost } from "../app/host";
import { createFeedEventBatcher, createFeedOutcome } from "./events";
import { parseFeedPage } from "./format";
import { createNearness } from "./nearness";
import { FeedPageBlock } from "./page-block";
import { createFeedStore } from "./store";
import { createFeedViewTracker } from "./view-tracker";

const SNAPSHOT = "00000000-0000-4000-8000-000000000001";
/**
 * The number fills the last group, so idOf(7) ends in 000000000007. The button names in showBlocks
 * are cut from its last five digits.
 */
const idOf = (at: number) => `00000000-0000-4000-8000-${String(at).padStart(12, "0")}`;
/**
 * A data address, so the pictures load without a network.
 */
const PICTURE = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="30" height="40"/>')}`;

/** The card at a place of the feed, as the service tells it. */
function cardOf(at: number, more: object = {}) {
  const actor = { id: idOf(900), displayName: "Mia Berg", initials: "MB", username: "mia", avatarUrl: null };
  // Runs from 0.6 to 1.8 over seven cards and then starts again: card 3 has 1.2. Unequal heights
  // make a wrongly remembered page height show up.
  const ratio = 0.6 + (at % 7) / 5;
  return {
    ...{ eventId: `save:${at}`, targetId: idOf(at), targetType: "media", type: "save", actor },
    createdAt: new Date(2026, 0, 1).toISOString(),
    item: {
      ...{ id: idOf(at), mediaType: "image", title: `Picture ${at}`, src: PICTURE, previewUrl: PICTURE },
      ...{ width: 1000 * ratio, height: 1000, aspectRatio: ratio },
    },
    ...{ reactionCount: 0, viewerReacted: false, viewerSaved: false, score: 1 },
    placement: { placementId: `p${at}`, requestId: "r", snapshotId: SNAPSHOT, position: at },
    ...more,
  };
}
const PAGE = 24;

interface Asked {
  cursor?: string | null;
  refresh?: boolean;
}
/**
 * The service below reads the position back as the fourth part, so the order of the parts matters.
 */
const cursorAt = (position: number, snapshot = SNAPSHOT) => `fy2|ranked|${snapshot}|${position}`;

/**
 * A feed of so many pages. `asked` are the cursors that were sent; `answers` may say something else than the next page.
 */
function createService(pages = 40, answers: (asked: Asked) => unknown = () => undefined) {
  const asked: string[] = [];
  const client = {
    async socialFeed({ cursor, refresh }: Asked) {
      asked.push(`${cursor ?? "first"}${refresh ? " anew" : ""}`);
      // An Error is thrown and any other truthy value replaces the page. Falsy values lead to the
      // ordinary page, which lets tests write a condition followed by && and the answer.
      const other = answers({ cursor: cursor ?? null, refresh: !!refresh });
      if (other instanceof Error) throw other;
      if (other) return other;
      // A cursor names the first card of its page: with position 24 come the cards 24 to 47, and
      // the next cursor says 48. No cursor means the start.
      const start = Number(cursor?.split("|")[3] ?? 0);
      const end = start + PAGE;
      // With 40 pages, the one that ends at 960 is the last and has no cursor.
      const hasMore = end < pages * PAGE;
      return {
        items: Array.from({ length: PAGE }, (_, at) => cardOf(start + at)),
        hasMore,
        nextCursor: hasMore ? cursorAt(end) : null,
        meta: { snapshotId: SNAPSHOT },
      };
    },
    feedPreference: async (_: unknown) => ({ didMutate: true }),
    react: vi.fn(async (_: string, liked: boolean) => ({ liked, count: Number(liked), didMutate: true })),
    reaction: vi.fn(async () => ({ liked: false, count: 0 })),
    feedOnboarding: async () => ({ status: null, version: null, options: [], firstSaveGuidance: false }),
  };
  return { client, asked };
}
const outcome = createFeedOutcome({
  storage: localStorage,
  uuid: () => crypto.randomUUID(),
  now: () => new Date(),
});

let page: ReturnType<typeof show> | undefined;
// Also reached when a test fails, so that nothing mounted lives on into the next one.
afterEach(() => page?.dispose());

/** Pages with two buttons in each card. */
async function showBlocks(count: number, marginPx: number) {
  const { client, asked } = createService();
  let store!: ReturnType<typeof createFeedStore>;
  page = show(() => {
    store = createFeedStore(client as never, () => "ada", { outcome });
    // Filled by the ref only when the markup is made, hence nearness gets a function and not the
    // element.
    let scroller!: HTMLDivElement;
    const nearness = createNearness(() => scroller, marginPx);
    store.activate();
    return (
      <div ref={scroller} data-scroller style={{ height: "600px", width: "400px", "overflow-y": "auto" }}>
        <For each={store.pages()}>
          {(record) => (
            <FeedPageBlock
              page={record}
              entries={store.pageEntries(record.index)}
              error={store.pageError(record.index)}
              isNarrow={false}
              shape={{ sides: 28, lower: { media: 0, board: 0 } }}
              nearness={nearness}
              isHeld={false}
              onNear={(isNear) => store.pageNear(record.index, isNear)}
              onFocused={(isFocused) => store.pageFocused(record.index, isFocused)}
              onRetry={() => void store.retry(record.index)}
            >
              {(entry) => (
                <article data-card={entry().item.id} style={{ padding: "0 14px" }}>
                  <button type="button">{`${entry().targetId.slice(-5)} a`}</button>
                  <div style={{ "aspect-ratio": (entry().item as { aspectRatio: number }).aspectRatio }} />
                  <button type="button">{`${entry().targetId.slice(-5)} b`}</button>
                </article>
              )}
            </FeedPageBlock>
          )}
        </For>
      </div>
    );
  });
  const scroller = page.querySelector<HTMLElement>("[data-scroller]")!;
  await vi.waitFor(() => expect(store.state().ready).toBe(true));
  // Scrolling along moves the view away from the first pages, which lets them be emptied while
  // later ones come in.
  while (store.pages().length < count) {
    scroller.scrollTop = scroller.scrollHeight;
    await store.load(true);
  }
  // A block stays in the scroller when its cards are gone, so only blocks with an article count as
  // filled. Ten are awaited, and callers must therefore ask for at least ten pages.
  const filled = () =>
    [...scroller.querySelectorAll("[data-feed-page]")].filter((one) => one.querySelector("article"));
  await vi.waitFor(() => expect(filled()).toHaveLength(10));
  return { store, asked, scroller };
}

it("keeps ten pages in memory, and all of them in their places", async () => {
  const { asked, scroller } = await showBlocks(30, 3600);
  // Measured when most of the 30 pages are already empty blocks. The same height after page 2 is
  // filled again shows that its block had kept the right size.
  const height = scroller.scrollHeight;
  const before = asked.length;
  const block = scroller.querySelector<HTMLElement>("[data-feed-page='2']")!;
  // Makes sure that the page really was emptied; otherwise the rest would prove nothing.
  expect(block.querySelector("article")).toBeNull();
  scroller.scrollTop = block.offsetTop - scroller.offsetTop;
  await vi.waitFor(() => expect(block.querySelectorAll("article")).toHaveLength(PAGE));
  expect(scroller.scrollHeight).toBe(height);
  // Blocks count from 0, so page 2 starts at card 2 × 24 = 48 and is asked for again by that
  // cursor.
  expect(asked.slice(before)).toContain(cursorAt(48));
});

it("leads the keyboard backwards through pages that had to make room", async () => {
  const { scroller } = await showBlocks(14, 0);
  // Going backwards, the second button of a card comes before its first.
  const names = (at: number) => ["b", "a"].map((button) => `${String(at).padStart(5, "0")} ${button}`);
  // Page 5 starts with card 120, so the first step back should land on button b of card 119.
  const first = scroller.querySelector<HTMLElement>("[data-feed-page='5'] button")!;
  first.focus();
  const seen: (string | null)[] = [];
  // 58 steps are 29 cards with two buttons each: all of page 4, from 119 down to 96, and then 95
  // to 91 of page 3.
  while (seen.length < 2 * PAGE + 10) {
    await userEvent.tab({ shift: true });
    // A page may have to be filled before it can take the focus, so each step waits until the
    // focus is within a card again.
    await vi.waitFor(() => expect(document.activeElement!.closest("article")).toBeTruthy());
    seen.push(document.activeElement!.textContent);
  }
  expect(seen).toEqual(Array.from({ length: PAGE + 5 }, (_, at) => names(5 * PAGE - 1 - at)).flat());
});

/** The feed as it stands in Orvel. */
async function showFeed() {
  const { client } = createService();
  // The one suggested person is what makes the rail appear that a later test looks for.
  const suggestedUsers = [{ actor: cardOf(0).actor, previewItems: [cardOf(0).item], reason: "New" }];
  // Only the address of the feed gets a real answer; everything else that Orvel asks for receives
  // an empty object.
  vi.stubGlobal("fetch", async (address: string) => {
    const { pathname, searchParams } = new URL(address, location.origin);
    const answer = pathname.endsWith("/social-feed")
      ? { ...(await client.socialFeed({ cursor: searchParams.get("cursor") })), suggestedUsers }
      : {};
    return new Response(JSON.stringify(answer));
  });
  const before = location.href;
  // Registered before the address and the window are changed, so both are put back even if
  // mounting fails.
  onTestFinished(async () => {
    vi.unstubAllGlobals();
    history.replaceState(null, "", before);
    await browser.viewport(1280, 720);
  });
  // Has to come before the mounting, so that Orvel starts on the feed.
  history.replaceState(null, "", "/orvel/feed");
  await browser.viewport(1200, 800);
  const feed = show(() => (
    <div style={{ position: "fixed", inset: "0" }}>
      <OrvelHost viewer={{ id: "ada" }} resynchronize={async () => false} />
    </div>
  ));
  // Kept in the shared variable too, as afterEach disposes of that one.
  page = feed;
  await vi.waitFor(() => expect(feed.querySelectorAll("article").length).toBeGreaterThanOrEqual(PAGE));
  return { feed, scroller: feed.querySelector<HTMLElement>(".app-feed-page main")! };
}

it("stands in its place in Orvel, and knows how high pages are that it has never shown so narrow", async () => {
  const { feed, scroller } = await showFeed();
  const blocks = () => [...feed.querySelectorAll<HTMLElement>("[data-feed-page]")];
  const rails = feed.querySelectorAll("[aria-label='Suggested people']");
  expect(rails).toHaveLength(1);
  const cards = [...feed.querySelectorAll("article")];
  // The position is told from the rail's side: the bit is set when the card comes before the rail.
  const isBefore = (card: Element) =>
    !!(rails[0]!.compareDocumentPosition(card) & Node.DOCUMENT_POSITION_PRECEDING);
  // The suggested people stand after the eighth card.
  expect(cards.filter(isBefore)).toHaveLength(8);

  // More than the ten pages that are kept, so the second block loses its cards and has to rely on
  // a reckoned height.
  while (blocks().length < 13) {
    const count = blocks().length;
    scroller.scrollTop = scroller.scrollHeight;
    await vi.waitFor(() => expect(blocks().length).toBeGreaterThan(count));
  }
  await vi.waitFor(() => expect(blocks()[1]!.querySelector("article")).toBeNull());
  const query = matchMedia("(max-width: 820px)");
  // Listening starts before the window shrinks, or the change could be over by the time anyone
  // waits for it. Going from 1200 to 420 px crosses the limit of 820.
  const isTurned = new Promise((turn) => query.addEventListener("change", turn, { once: true }));
  await browser.viewport(420, 800);
  await isTurned;
  // Sizes are told after the layout.
  for (let count = 0; count < 2; count++) await new Promise(requestAnimationFrame);
  const heightOf = () => blocks()[1]!.getBoundingClientRect().height;
  // Taken while the block is still empty at the new width, so it is the reckoned height and not a
  // measured one.
  const guessed = heightOf();
  scroller.scrollTop = blocks()[1]!.offsetTop;
  await vi.waitFor(() => expect(blocks()[1]!.querySelectorAll("article")).toHaveLength(PAGE));
  // With its 24 cards back, the block may differ from the reckoned height by less than 2 px, which
  // leaves room for rounding.
  expect(Math.abs(heightOf() - guessed)).toBeLessThan(2);
});

it("shows the pictures of all cards also where data are dear", async () => {
  const line = vi.spyOn(navigator as unknown as { connection: object }, "connection", "get");
  // Set before the feed is mounted, so that it holds from the first picture on.
  line.mockReturnValue({ saveData: true });
  onTestFinished(() => line.mockRestore());
  const { feed } = await showFeed();
  // The thirteenth card, which is scrolled into view before its picture is awaited.
  const card = feed.querySelectorAll("article")[12]!;
  card.scrollIntoView();
  await vi.waitFor(() => expect(card.querySelector("[data-loaded=true]")).toBeTruthy());
});

function open(...[pages, answers]: Parameters<typeof createService>) {
  const service = createService(pages, answers);
  let store!: ReturnType<typeof createFeedStore>;
  // Nothing is drawn; show only gives the store an owner, with which it is disposed of after the
  // test.
  page = show(() => {
    store = createFeedStore(service.client as never, () => "ada", { outcome });
    return null;
  });
  store.activate();
  return { ...service, store };
}
/**
 * Waits until the first page is there and no request is pending, so that later calls start from a
 * known state.
 */
const settled = (store: ReturnType<typeof open>["store"]) =>
  vi.waitFor(() => expect(store.state()).toMatchObject({ pending: false, ready: true }));

it("has the rest ranked anew after a like, and takes the answer of the service for both", async () => {
  const { store, client, asked } = open();
  await settled(store);
  await store.load(true);
  // One load shows the page at 24 and already asks for the one at 48, so the store is a page
  // ahead.
  expect(asked).toEqual(["first", cursorAt(24), cursorAt(48)]);
  await store.react(store.state().items[0]!);
  await store.load(true);
  // The page that was at hand had the old ranking, so it is asked for again from the same cursor.
  // It is the last but one entry because the page after it has been asked for ahead as well.
  expect(asked.at(-2)).toBe(`${cursorAt(48)} anew`);
  expect(store.state().items[0]).toMatchObject({ viewerReacted: true, reactionCount: 1 });

  // With react failing, the store turns to reaction, which still says not liked and 0.
  client.react.mockRejectedValue(new TypeError("Lost"));
  await store.react(store.state().items[1]!);
  expect(store.state().items[1]).toMatchObject({ viewerReacted: false, reactionCount: 0 });
  expect(store.notice()).toBe("Could not update like.");
  // Now react fails again while the service reports a like and a count of 5. The entry takes over
  // that answer instead of going back to what it showed before.
  client.reaction.mockResolvedValue({ liked: true, count: 5 });
  await store.react(store.state().items[1]!);
  expect(store.state().items[1]).toMatchObject({ viewerReacted: true, reactionCount: 5 });
});

it("begins anew when the service has forgotten the feed", async () => {
  let isForgotten = false;
  // Only requests with a cursor are told that it has expired. The one without a cursor still gets
  // its page, which is what lets the feed begin anew.
  const { store } = open(40, ({ cursor }) => isForgotten && cursor && { cursorExpired: true });
  await settled(store);
  await store.load(true);
  isForgotten = true;
  // The first of these loads can still use the page at hand; the second meets the expired cursor.
  await store.load(true);
  await store.load(true);
  expect(store.pages()).toHaveLength(1);
  expect(store.state()).toMatchObject({ error: "", expired: false, ready: true });
});

it("offers a new feed where a page that had to make room has changed", async () => {
  let hasChanged = false;
  // Just the page at 24, which is page 1, comes back empty; the others answer as before.
  const { store } = open(
    40,
    ({ cursor }) => hasChanged && cursor === cursorAt(24) && { items: [], hasMore: false, nextCursor: null },
  );
  await settled(store);
  // Thirteen pages are more than are kept, so page 1 has lost its entries, as the next check
  // confirms.
  while (store.pages().length < 13) await store.load(true);
  expect(store.pageEntries(1)).toBeUndefined();
  hasChanged = true;
  // Coming near makes the store ask again for the entries, and now they no longer match.
  store.pageNear(1, true);
  await vi.waitFor(() => expect(store.pageError(1)).toMatch("Refresh to continue"));
  // Trying again begins the whole feed anew, hence a single page and no error.
  await store.retry(1);
  expect([store.pages().length, store.pageError(1)]).toEqual([1, ""]);
});

it("looks for something new on three pages, and then waits for the person", async () => {
  // After the first page, each one is empty but promises more, and its cursor moves on by one: 24
  // leads to 25.
  const { store, asked } = open(40, ({ cursor }) => {
    const at = Number(cursor?.split("|")[3] ?? 0);
    return at > 0 && { items: [], hasMore: true, nextCursor: cursorAt(at + 1) };
  });
  await settled(store);
  store.near(true);
  // The first page and three empty ones, asked for at 24, 25 and 26.
  await vi.waitFor(() => expect(store.pages()).toHaveLength(4));
  await settled(store);
  // Being near once more must not start another search; the list of cursors below would otherwise
  // grow.
  store.near(true);
  // The next one is only at hand.
  expect(asked).toEqual(["first", ...[24, 25, 26, 27].map((at) => cursorAt(at))]);
});

it("sends events in groups, and again as long as nobody has heard them", async () => {
  const sent: string[][] = [];
  let isOffline = true;
  const events = createFeedEventBatcher({
    async send(list) {
      sent.push(list.map(({ eventId }) => eventId));
      if (isOffline) throw new TypeError("Offline");
    },
    uuid: () => crypto.randomUUID(),
    sessionId: () => "s",
    // The timer never fires, so events go out only when enough are waiting or flush is called.
    schedule: () => () => {},
  });
  const target = {
    targetType: "media",
    targetId: "a",
    placement: { placementId: "p", requestId: "r", snapshotId: "s" },
  } as const;
  const report = () => events.report({ type: "feed.open", target, occurredAt: new Date().toISOString() });
  // The sixteenth report reaches the limit and sends the group at once, which fails.
  for (let count = 0; count < 16; count++) report();
  // The group left the queue when it was sent, so a size of 16 means that it has been put back.
  await vi.waitFor(() => expect(events.size()).toBe(16));
  isOffline = false;
  report();
  await events.flush(true);
  // The seventeenth event goes out in one group with the sixteen, as up to 32 fit.
  expect(sent.map(({ length }) => length)).toEqual([16, 17]);
  // The same ids in the same order: events keep their eventId when they are sent again.
  expect(sent[1]!.slice(0, 16)).toEqual(sent[0]);
  expect(events.size()).toBe(0);
});

it("tells of each card once that it was seen, and for how long", () => {
  const told: object[] = [];
  let [now, isVisible] = [0, true];
  // Holds the timers that are still due, so the test can count them and run them itself.
  const waits = new Set<() => void>();
  let look!: Parameters<Parameters<typeof createFeedViewTracker>[0]["observe"]>[0];
  const tracker = createFeedViewTracker({
    report: ({ type, visibleMs, maxVisibilityPercent }) => told.push([type, visibleMs, maxVisibilityPercent]),
    visible: () => isVisible,
    now: () => now,
    occurredAt: () => "2026-01-01T00:00:00Z",
    schedule(run) {
      waits.add(run);
      return () => void waits.delete(run);
    },
    observe(tell) {
      // Keeps the callback of the tracker, through which the test reports visibility in place of a
      // real observer.
      look = tell;
      return { observe() {}, unobserve() {}, disconnect() {} };
    },
  });
  // Goes through the parser, so the tracker gets an entry in the form that it has in the feed.
  const card = parseFeedPage({ items: [cardOf(1)], hasMore: false, nextCursor: null } as never, null)
    .items[0]!;
  const node = document.createElement("div");
  const see = (ratio: number) => look(node, { ratio, intersecting: ratio > 0, viewportRatio: 0 });
  tracker.register(node, card);
  see(1);
  // The card is in full view, but its picture isn't displayed yet, so no timer may be running.
  expect(waits.size).toBe(0);
  tracker.markDisplayReady(card);
  now += 500;
  see(0);
  // Half a second is too short: leaving the view drops the timer, and nothing is told.
  expect([waits.size, told]).toEqual([0, []]);
  // A new sighting, which starts from nothing. Neither the 500 ms nor the full visibility of the
  // first one appears in what is told.
  see(0.8);
  now += 1000;
  for (const run of waits) run();
  now += 2000;
  isVisible = false;
  // Ends the sighting after 1000 + 2000 = 3000 ms, the time that the dwell event carries.
  tracker.pause();
  isVisible = true;
  tracker.resume();
  // The time after resuming adds no further event, not even when the tracker is disposed of.
  now += 5000;
  tracker.dispose();
  // One impression and one dwell for the card, both with 80 percent from the ratio of 0.8.
  expect(told).toEqual([
    ["feed.impression", 1000, 80],
    ["feed.dwell", 3000, 80],
  ]);
});

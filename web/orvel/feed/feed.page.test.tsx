import "@ui/theme/theme.css";
import { show } from "@ui/kit/testing";
import { For } from "solid-js";
import { afterEach, expect, it, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { createFeedOutcome } from "./events";
import { createNearness } from "./nearness";
import { FeedPageBlock } from "./page-block";
import { createFeedStore } from "./store";

const SNAPSHOT = "00000000-0000-4000-8000-000000000001";
const idOf = (at: number) => `00000000-0000-4000-8000-${String(at).padStart(12, "0")}`;
const PICTURE = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="30" height="40"/>')}`;

/** The card at a place of the feed, as the service tells it. */
function cardOf(at: number, more: object = {}) {
  const actor = { id: idOf(900), displayName: "Mia Berg", initials: "MB", username: "mia", avatarUrl: null };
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

/** A feed of so many pages. `asked` are the cursors that were sent. */
function createService(pages = 40) {
  const asked: (string | null)[] = [];
  const client = {
    async socialFeed({ cursor }: { cursor?: string | null; refresh?: boolean }) {
      asked.push(cursor ?? null);
      const start = Number(cursor?.split("|")[3] ?? 0);
      const end = start + PAGE;
      const hasMore = end < pages * PAGE;
      return {
        items: Array.from({ length: PAGE }, (_, at) => cardOf(start + at)),
        hasMore,
        nextCursor: hasMore ? `fy2|ranked|${SNAPSHOT}|${end}` : null,
        meta: { snapshotId: SNAPSHOT },
      };
    },
    feedPreference: async (_: unknown) => ({ didMutate: true }),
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
afterEach(() => page?.dispose());

/** Pages with two buttons in each card. */
async function showBlocks(count: number, marginPx: number) {
  const { client, asked } = createService();
  let store!: ReturnType<typeof createFeedStore>;
  page = show(() => {
    store = createFeedStore(client as never, () => "ada", { outcome });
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
  while (store.pages().length < count) {
    scroller.scrollTop = scroller.scrollHeight;
    await store.load(true);
  }
  const filled = () =>
    [...scroller.querySelectorAll("[data-feed-page]")].filter((one) => one.querySelector("article"));
  await vi.waitFor(() => expect(filled()).toHaveLength(10));
  return { store, asked, scroller };
}

it("keeps ten pages in memory, and all of them in their places", async () => {
  const { asked, scroller } = await showBlocks(30, 3600);
  const height = scroller.scrollHeight;
  const before = asked.length;
  const block = scroller.querySelector<HTMLElement>("[data-feed-page='2']")!;
  expect(block.querySelector("article")).toBeNull();
  scroller.scrollTop = block.offsetTop - scroller.offsetTop;
  await vi.waitFor(() => expect(block.querySelectorAll("article")).toHaveLength(PAGE));
  expect(scroller.scrollHeight).toBe(height);
  expect(asked.slice(before)).toContain(`fy2|ranked|${SNAPSHOT}|48`);
});

it("leads the keyboard backwards through pages that had to make room", async () => {
  const { scroller } = await showBlocks(14, 0);
  const names = (at: number) => ["b", "a"].map((button) => `${String(at).padStart(5, "0")} ${button}`);
  const first = scroller.querySelector<HTMLElement>("[data-feed-page='5'] button")!;
  first.focus();
  const seen: (string | null)[] = [];
  while (seen.length < 2 * PAGE + 10) {
    await userEvent.tab({ shift: true });
    await vi.waitFor(() => expect(document.activeElement!.closest("article")).toBeTruthy());
    seen.push(document.activeElement!.textContent);
  }
  expect(seen).toEqual(Array.from({ length: PAGE + 5 }, (_, at) => names(5 * PAGE - 1 - at)).flat());
});

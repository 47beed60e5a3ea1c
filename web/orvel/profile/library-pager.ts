/*
 * Merges two separately paged lists, saves and uploads, into one sorted by time. Each list loads
 * its own pages and notes a time for each picture, and the merged slots show only what can no
 * longer be overtaken by a page still to come. A change of viewer, profile or enabled state clears
 * both and loads them again. Fresh uploads are remembered apart, so that they survive such a
 * reset.
 */
import { type Accessor, batch, createComputed, createMemo, on, untrack } from "solid-js";
import { TimeoutError } from "../changes/latest";
import { type MediaItem, type OrvelClient, statusOf } from "../client";
import { createEndlessList } from "../lists/endless-list";
import type { MediaSlot } from "../lists/page-cache";

const TABS = ["saves", "uploads"] as const;
type Tab = (typeof TABS)[number];
const KEPT_PAGES = 6;
const KEPT_UPLOADS = 96;
const PREVIEWED = 4;
const YEAR_MS = 365 * 86_400_000;

/** All that a person has saved and uploaded, as one list: what came last stands first. */
export function createLibraryPager(
  client: Pick<OrvelClient, "profileLibraryPage">,
  viewerId: Accessor<string | undefined>,
  isEnabled: Accessor<boolean>,
  profileId: Accessor<string | undefined> = viewerId,
) {
  // With nobody signed in this is false, even when both ids are undefined.
  const isOwn = () => !!viewerId() && profileId() === viewerId();
  /** When the pictures were saved, and when they were uploaded: some are both. */
  const times = { saves: new Map<string, number>(), uploads: new Map<string, number>() };
  /** Uploads since the page was opened. */
  const inserted = new Map<string, MediaItem>();

  function explain(tab: Tab, error: unknown): string {
    const own = untrack(isOwn);
    if ([401, 403, 404].includes(statusOf(error)))
      return own ? "Your library is unavailable. Sign in again." : "These saves are unavailable.";
    return error instanceof TimeoutError
      ? `${own ? "Your" : "These"} ${tab} took too long to load. Try again.`
      : `Could not load ${own ? "your" : "these"} ${tab}. Try again.`;
  }
  const createTab = (tab: Tab) =>
    createEndlessList({
      keptPages: KEPT_PAGES,
      isWanted: () => isEnabled() && !!viewerId() && !!profileId(),
      ask: (cursor, signal) =>
        client.profileLibraryPage(tab, signal, cursor, { profileId: untrack(profileId) }),
      take({ items }) {
        // A missing or unreadable date becomes 0, which sorts the picture last instead of breaking
        // the comparison with NaN.
        for (const { id, savedAt, createdAt } of items)
          times[tab].set(id, Date.parse(savedAt ?? createdAt ?? "") || 0);
      },
      explain: (error) => explain(tab, error),
    });
  const lists = { saves: createTab("saves"), uploads: createTab("uploads") };
  const { saves, uploads } = lists;
  const putFirst = (tab: Tab, item: MediaItem) =>
    batch(() => {
      // Before all that the service has told, whatever its clock says.
      times[tab].set(item.id, Date.now() + YEAR_MS);
      lists[tab].prepend(item);
    });
  // One viewer's uploads mustn't turn up in the library of the next.
  createComputed(on(createMemo(viewerId), () => inserted.clear(), { defer: true }));
  // The joined key lets the reset run only when one of the three really differs. It also runs at
  // setup and so starts the first load.
  createComputed(
    on(
      createMemo(() => [viewerId(), profileId(), isEnabled()].join()),
      () => {
        for (const tab of TABS) {
          lists[tab].clear();
          void lists[tab].load();
        }
        // Goes from oldest to newest, so that the newest ends up in front.
        if (untrack(isOwn)) for (const item of inserted.values()) putFirst("uploads", item);
      },
    ),
  );

  /** Of one list more may follow that is younger than the last of the other: what lies behind it has no place yet. */
  const ends = createMemo(() =>
    TABS.map((tab) => {
      const { ready, nextCursor, error } = lists[tab].state();
      // A list still loading holds everything back, a failed one holds back nothing.
      if (!ready) return error ? -Infinity : Infinity;
      return nextCursor ? (times[tab].get(lists[tab].slots().at(-1)?.id ?? "") ?? Infinity) : -Infinity;
    }),
  );
  const slots = createMemo<readonly MediaSlot[]>(() => {
    // If saves are known down to time 50 and uploads down to 80, with more to follow in both, a
    // save of time 60 waits: an upload of time 70 may still come.
    const end = Math.max(...ends());
    const all = new Map<string, { slot: MediaSlot; time: number }>();
    for (const tab of TABS) {
      for (const slot of lists[tab].slots()) {
        // A picture in both lists appears once, at the later of its two times.
        const time = Math.max(times[tab].get(slot.id)!, all.get(slot.id)?.time ?? 0);
        all.set(slot.id, { slot, time });
      }
    }
    return [...all.values()]
      .filter(({ time }) => time >= end)
      .sort((a, b) => b.time - a.time)
      .map(({ slot }) => slot);
  });
  const item = (id: string) => uploads.item(id) ?? saves.item(id);
  const state = createMemo(() => {
    const all = TABS.map((tab) => lists[tab].state());
    return {
      pending: all.some(({ pending }) => pending),
      error: all.flatMap(({ error }) => error || []).join(" "),
      nextCursor: all.find(({ nextCursor }) => nextCursor)?.nextCursor ?? null,
      ready: all.some(({ ready }) => ready) && all.every(({ ready, error }) => ready || error),
    };
  });

  return {
    slots,
    item,
    state,
    preview: createMemo(() =>
      slots()
        .slice(0, PREVIEWED)
        .flatMap(({ id }) => item(id) ?? []),
    ),
    ensure(ids: readonly string[]): void {
      untrack(() => {
        uploads.ensure(ids.filter(uploads.has));
        // Uploads come first here as in item(), so no picture is asked of both lists.
        saves.ensure(ids.filter((id) => !uploads.has(id)));
      });
    },
    /** The list that the other one waits for goes on. */
    load(): void {
      const last = untrack(ends);
      // In the example of 50 and 80 this loads uploads. On a tie both lists go on.
      for (const [at, tab] of TABS.entries()) if (last[at] === Math.max(...last)) void lists[tab].load(true);
    },
    retry(): void {
      for (const tab of TABS) if (untrack(lists[tab].state).error) lists[tab].retry();
    },
    /** Reads anew what somebody looks at, who stays where they are. */
    async reload(): Promise<void> {
      await Promise.all(TABS.map((tab) => lists[tab].refresh()));
    },
    /** The person has uploaded something. */
    insert(upload: MediaItem): void {
      if (upload.ownerId !== viewerId()) return;
      // Setting a known key again would keep its old place in the map, and the wrong one would be
      // dropped below.
      inserted.delete(upload.id);
      inserted.set(upload.id, upload);
      if (inserted.size > KEPT_UPLOADS) inserted.delete(inserted.keys().next().value!);
      // Otherwise it is merely remembered, and the next reset that shows the viewer's own library
      // puts it in.
      if (isEnabled() && isOwn()) putFirst("uploads", upload);
    },
    /** False where the list must be loaded anew. */
    saved(id: string, saved: MediaItem | undefined): boolean {
      if (!isOwn() || !isEnabled()) return true;
      saves.remove(id, false);
      if (saves.has(id) || uploads.has(id)) return true;
      // Without the picture itself there is nothing to put in, so the caller has to reload.
      if (!saved) return false;
      putFirst("saves", { ...saved, savedAt: new Date().toISOString() });
      return true;
    },
    /** One's own uploads stay in the library. */
    unsaved(id: string, ownerId: string | undefined): void {
      const isUpload = uploads.has(id) || inserted.has(id);
      if (!isOwn() || !isEnabled() || !saves.has(id) || isUpload) return;
      // The owner named by the list counts before the one the caller gives.
      if ((item(id)?.ownerId ?? ownerId) !== viewerId()) saves.remove(id);
    },
  };
}
export type LibraryPager = ReturnType<typeof createLibraryPager>;

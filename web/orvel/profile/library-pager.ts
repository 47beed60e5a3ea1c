import { type Accessor, batch, createComputed, createMemo, createSignal, on, untrack } from "solid-js";
import { createLatestRun, READ_MS } from "../changes/latest";
import { type MediaItem, type OrvelClient, ProfileRequestError } from "../client";
import { createPageCache, type MediaSlot, PageChangedError } from "../lists/page-cache";
import { readCursor, validateSearchItems } from "../lists/validate";

const TABS = ["saves", "uploads"] as const;
type Tab = (typeof TABS)[number];
const PAGE = 96;
const KEPT_PAGES = 6;
const PREVIEWED = 4;

interface TabStatus {
  cursor: string | null;
  /** No further page. */
  done: boolean;
  error: string;
}
const FRESH: TabStatus = { cursor: null, done: false, error: "" };

/** All that a person has saved and uploaded, as one list. */
export function createLibraryPager(
  client: Pick<OrvelClient, "profileLibraryPage">,
  viewerId: Accessor<string | undefined>,
  isEnabled: Accessor<boolean>,
  profileId: Accessor<string | undefined> = viewerId,
) {
  const caches = { saves: createPageCache(KEPT_PAGES), uploads: createPageCache(KEPT_PAGES) };
  const [status, setStatus] = createSignal<Record<Tab, TabStatus>>({ saves: FRESH, uploads: FRESH });
  const [pending, setPending] = createSignal(false);
  const [hidden, setHidden] = createSignal<ReadonlySet<string>>(new Set());
  const seen = { saves: new Set<string>(), uploads: new Set<string>() };
  /** In the order in which they came, so that a further page moves nothing that is on screen. */
  const places = new Map<string, number>();
  let first = 0;
  /** Uploads since the page was opened. */
  const inserted = new Map<string, MediaItem>();
  let mustReset = false;
  const latest = createLatestRun(viewerId, () => inserted.clear());
  const isOwn = () => !!viewerId() && profileId() === viewerId();
  const setTab = (tab: Tab, fields: Partial<TabStatus>) =>
    setStatus((all) => ({ ...all, [tab]: { ...all[tab], ...fields } }));

  function putFirst(tab: Tab, item: MediaItem): void {
    places.set(item.id, --first);
    caches[tab].prepend(item);
  }
  function reset(): void {
    latest.stop();
    mustReset = false;
    batch(() => {
      places.clear();
      first = 0;
      for (const tab of TABS) {
        seen[tab].clear();
        caches[tab].clear();
      }
      setHidden(new Set<string>());
      setStatus({ saves: FRESH, uploads: FRESH });
      setPending(false);
      if (untrack(isOwn)) for (const item of inserted.values()) putFirst("uploads", item);
    });
  }

  async function loadTab(tab: Tab, page: number | null, signal: AbortSignal): Promise<void> {
    const cache = caches[tab];
    const cursor = page !== null ? cache.cursor(page) : untrack(status)[tab].cursor;
    const owner = untrack(isOwn) ? {} : { profileId: untrack(profileId)! };
    const answer = await client.profileLibraryPage(tab, signal, cursor ?? undefined, owner);
    signal.throwIfAborted();
    const next = readCursor(answer);
    if (next === undefined || (page === null && next !== null && seen[tab].has(next))) {
      throw new Error("Invalid library cursor");
    }
    const items = validateSearchItems(answer.items, PAGE);
    if (items.length < answer.items.length) throw new Error("Duplicate library page");
    batch(() => {
      for (const { id } of items) if (!places.has(id)) places.set(id, places.size);
      cache.put(items, cursor, next, page ?? undefined);
      if (page !== null) return setTab(tab, { error: "" });
      if (next) seen[tab].add(next);
      setTab(tab, { cursor: next, done: next === null, error: "" });
    });
  }

  function fail(tab: Tab, error: unknown): void {
    const own = untrack(isOwn);
    const isLost = error instanceof ProfileRequestError && [401, 403, 404].includes(error.status);
    if (!isLost && !(error instanceof PageChangedError)) {
      const whose = own ? "your" : "these";
      return void setTab(tab, { error: `Could not load ${whose} ${tab}. Try again.` });
    }
    reset();
    mustReset = true;
    const changed = own
      ? "Your library changed. Reload it to continue."
      : "These saves changed. Reload them to continue.";
    const lost = own ? "Your library is unavailable. Sign in again." : "These saves are unavailable.";
    setTab("saves", { error: isLost ? lost : changed });
  }

  async function load(again?: { tab: Tab; page: number }): Promise<void> {
    if (!untrack(isEnabled) || !untrack(viewerId) || !untrack(profileId) || untrack(pending)) return;
    if (mustReset) reset();
    const now = untrack(status);
    const failed = TABS.filter((tab) => now[tab].error);
    const tabs = again ? [again.tab] : failed.length > 0 ? failed : TABS.filter((tab) => !now[tab].done);
    if (tabs.length === 0) return;
    setPending(true);
    const waiting = new Set<Tab>(tabs);
    await latest.run(
      async (signal) => {
        const one = async (tab: Tab) => {
          try {
            await loadTab(tab, again?.page ?? null, signal);
          } catch (error) {
            if (!signal.aborted) fail(tab, error);
          }
          waiting.delete(tab);
        };
        await Promise.all(tabs.map(one));
        if (!signal.aborted) setPending(false);
      },
      () =>
        batch(() => {
          const whose = untrack(isOwn) ? "Your" : "These";
          for (const tab of waiting) {
            setTab(tab, { error: `${whose} ${tab} took too long to load. Try again.` });
          }
          setPending(false);
        }),
      READ_MS,
    );
  }

  const slots = createMemo<readonly MediaSlot[]>(() => {
    const uploads = caches.uploads.slots();
    const known = new Set(uploads.map(({ id }) => id));
    const all = [...uploads, ...caches.saves.slots().filter(({ id }) => !known.has(id))];
    return all.filter(({ id }) => !hidden().has(id)).sort((a, b) => places.get(a.id)! - places.get(b.id)!);
  });
  const item = (id: string) => caches.uploads.get(id) ?? caches.saves.get(id);
  const whose = createMemo(() => [viewerId(), profileId(), isEnabled()].join());
  createComputed(
    on(whose, () => {
      reset();
      void load();
    }),
  );

  return {
    slots,
    item,
    preview: createMemo(() =>
      slots()
        .slice(0, PREVIEWED)
        .flatMap(({ id }) => item(id) ?? []),
    ),
    /** As lists of pictures want it. */
    state: createMemo(() => {
      const all = Object.values(status());
      return {
        pending: pending(),
        error: all
          .map(({ error }) => error)
          .filter(Boolean)
          .join(" "),
        nextCursor: all.find(({ done }) => !done)?.cursor ?? null,
        ready: all.some(({ done, cursor }) => done || cursor !== null),
      };
    }),
    ensure(ids: readonly string[]): void {
      untrack(() => {
        const { uploads, saves } = caches;
        const own = ids.filter((id) => uploads.has(id));
        const missing = {
          saves: saves.missing(ids.filter((id) => !uploads.has(id))),
          uploads: uploads.missing(own),
        };
        const tab = TABS.find((one) => missing[one] !== null);
        if (tab && !pending() && !status()[tab].error) void load({ tab, page: missing[tab]! });
      });
    },
    load: () => load(),
    reload(): Promise<void> {
      reset();
      return load();
    },
    /** The person has uploaded something. */
    insert(upload: MediaItem): void {
      if (upload.ownerId !== viewerId()) return;
      inserted.delete(upload.id);
      inserted.set(upload.id, upload);
      if (inserted.size > PAGE) inserted.delete(inserted.keys().next().value!);
      if (isEnabled() && isOwn()) putFirst("uploads", upload);
    },
    /** False where the list must be loaded anew. */
    saved(id: string, saved: MediaItem | undefined): boolean {
      if (!isOwn() || !isEnabled()) return true;
      if (hidden().has(id)) setHidden((before) => new Set([...before].filter((other) => other !== id)));
      if (caches.saves.has(id) || caches.uploads.has(id)) return true;
      if (!saved) return false;
      batch(() => putFirst("saves", { ...saved, savedAt: new Date().toISOString() }));
      return true;
    },
    /** One's own uploads stay in the library. */
    unsaved(id: string, ownerId: string | undefined): void {
      const isUpload = caches.uploads.has(id) || inserted.has(id);
      if (!isOwn() || !isEnabled() || !caches.saves.has(id) || isUpload) return;
      if ((item(id)?.ownerId ?? ownerId) !== viewerId()) setHidden((before) => new Set([...before, id]));
    },
  };
}
export type LibraryPager = ReturnType<typeof createLibraryPager>;

import { type Accessor, batch, createMemo, createSignal, untrack } from "solid-js";
import { createLatestRun, READ_MS } from "../changes/latest";
import { statusOf } from "../client/errors";
import type { MediaItem } from "../client/record";
import { createPageCache, type MediaSlot, PageChangedError, slotOf } from "./page-cache";

export interface ListPage<Item extends MediaSlot = MediaItem> {
  items: readonly Item[];
  /** Where the list goes on; null at its end. */
  nextCursor: string | null;
}
export interface ListState {
  pending: boolean;
  /** The pictures are those of the list before. */
  stale: boolean;
  error: string;
  nextCursor: string | null;
  /** At least one page is there. */
  ready: boolean;
}
const NOTHING: ListState = { pending: false, stale: false, error: "", nextCursor: null, ready: false };

/** Changes several things at once. When a batch itself throws, Solid forgets all updates that wait, and views stand still. */
function changeTogether(change: () => void): void {
  let failure: { error: unknown } | undefined;
  untrack(() =>
    batch(() => {
      try {
        change();
      } catch (error) {
        failure = { error };
      }
    }),
  );
  if (failure) throw failure.error;
}

/** What is special about a list. */
export interface ListRules<Page> {
  /** Whoever looks on: somebody else gets a list of their own. Without it the owner says when to begin anew. */
  viewer?: Accessor<string | null | undefined>;
  /** What is said in place of the list to whoever isn't signed in. */
  signedOut?: string;
  keptPages: number;
  /** What is there already. */
  start?: Page | undefined;
  /** Whether there is anything to ask for. */
  isWanted?(): boolean;
  /** Asks for a page. Only the first one has no cursor. */
  ask(cursor: string | null, signal: AbortSignal): Promise<Page>;
  /** Throws `PageChangedError` for a page that doesn't belong to those before it. It gets into no list. */
  check?(page: Page, cursor: string | null): void;
  /** Takes what else a page tells, once the list has it. */
  take?(page: Page, cursor: string | null): void;
  /** What has failed, in one sentence. */
  explain(error: unknown): string;
  /** What the service has told stays also after it has said no. */
  keepsRefused?: boolean;
  onViewer?(): void;
}

/**
 * A list that grows as somebody looks through it. All places stay known, the pictures only of some pages; what was deleted
 * leaves it, what came anew stands first, and what has failed can be tried again.
 */
export function createEndlessList<
  Item extends MediaSlot = MediaItem,
  Page extends ListPage<Item> = ListPage<Item>,
>(rules: ListRules<Page>) {
  const cache = createPageCache<Item, MediaSlot>(rules.keptPages, slotOf);
  const [state, setState] = createSignal(NOTHING);
  const isRefusal = (error: unknown) => !rules.keepsRefused && [401, 403, 404].includes(statusOf(error));
  const patch = (fields: Partial<ListState>) => setState((before) => ({ ...before, ...fields }));
  /** Taken off the list by the person since it was loaded. */
  const [removed, setRemoved] = createSignal<ReadonlySet<string>>(new Set());
  const isThere = ({ id }: { id: string }) => !removed().has(id);
  /** What is on screen. */
  let wanted: readonly string[] = [];
  /** A page that was there before, until it has come again. */
  let missing: number | null = null;
  const viewer = rules.viewer ?? (() => null);
  const latest = createLatestRun(viewer, () => {
    clear();
    rules.onViewer?.();
    void load();
  });

  function clear(error = ""): void {
    latest.stop();
    missing = null;
    batch(() => {
      cache.clear();
      setRemoved(new Set<string>());
      setState({ ...NOTHING, error });
    });
  }
  function fail(error: unknown, isLost: boolean): void {
    const text = rules.explain(error);
    if (isLost || isRefusal(error)) clear(text);
    else patch({ pending: false, error: text });
  }

  function take(page: Page, cursor: string | null, index?: number): void {
    const isKnown = index === undefined && page.items.every(({ id }) => cache.owner(id) !== undefined);
    // Such pages would never end.
    if (isKnown && page.nextCursor) throw new Error("Non-advancing page");
    rules.check?.(page, cursor);
    cache.put(page.items, cursor, page.nextCursor, index);
    rules.take?.(page, cursor);
  }

  /** Reads the list from its start on, and shows it in the place of what stands there. */
  async function begin(pages: number, onError = (error: unknown) => fail(error, true)): Promise<void> {
    await latest.run(
      async (signal) => {
        const found: { page: Page; cursor: string | null }[] = [];
        let cursor: string | null = null;
        do {
          const page = await rules.ask(cursor, signal);
          signal.throwIfAborted();
          found.push({ page, cursor });
          cursor = page.nextCursor;
        } while (cursor && found.length < pages);
        changeTogether(() => {
          // What the person has just added may wait for the first page.
          if (state().ready || state().stale) {
            cache.clear();
            setRemoved(new Set<string>());
          }
          for (const { page, cursor } of found) take(page, cursor);
          missing = null;
          setState({ ...NOTHING, nextCursor: cursor, ready: true });
        });
      },
      onError,
      pages * READ_MS,
    );
  }

  async function goOn(page: number | null): Promise<void> {
    const { pending, nextCursor } = untrack(state);
    if (pending || (page === null && !nextCursor)) return;
    missing = page;
    patch({ pending: true, error: "" });
    const cursor = page === null ? nextCursor : untrack(cache.pages)[page]!.cursor;
    let renewal: Promise<void> | undefined;
    await latest.run(
      async (signal) => {
        const answer = await rules.ask(cursor, signal);
        signal.throwIfAborted();
        changeTogether(() => {
          take(answer, cursor, page ?? undefined);
          missing = null;
          patch({ pending: false, ...(page === null && { nextCursor: answer.nextCursor }) });
        });
      },
      (error) => {
        if (!(error instanceof PageChangedError)) return fail(error, false);
        // The person goes on in the list as it is now.
        renewal = begin(cache.reach() + Number(page === null));
      },
      READ_MS,
    );
    await renewal;
  }

  /** The next page, or the list from its start. What stood there can stay until that has come. */
  async function load(isMore = false, keeps = false): Promise<void> {
    if (rules.isWanted && !untrack(rules.isWanted)) return;
    if (rules.signedOut && !untrack(viewer)) return clear(rules.signedOut);
    if (isMore) return goOn(missing);
    const stale = keeps && untrack(cache.slots).length > 0;
    batch(() => {
      if (!stale) clear();
      setState({ ...NOTHING, stale, pending: true });
    });
    await begin(1);
  }

  if (rules.start) {
    const { items, nextCursor } = rules.start;
    cache.put(items, null, nextCursor);
    setState({ ...NOTHING, nextCursor, ready: true });
  }
  return {
    state,
    slots: createMemo((): readonly MediaSlot[] => {
      const slots = cache.slots();
      return removed().size === 0 ? slots : slots.filter(isThere);
    }),
    /** Those in memory. */
    items: createMemo(() => cache.items().filter(isThere)),
    item: cache.get,
    has: cache.has,
    load,
    /** Reads anew so many pages, or what somebody looks at, who stays where they are. */
    async refresh(pages = cache.reach()): Promise<void> {
      if (!untrack(state).ready) return load();
      patch({ pending: true, error: "" });
      // What is shown may be old, but it is there.
      await begin(pages, (error) => (isRefusal(error) ? fail(error, true) : patch({ pending: false })));
    },
    /** Told what is on screen, so that it stays or comes back. */
    ensure(ids: readonly string[]): void {
      untrack(() => {
        wanted = ids;
        const page = cache.missing(ids);
        if (page !== null && !state().pending && !state().error) void goOn(page);
      });
    },
    retry(): void {
      untrack(() => {
        if (state().pending) return;
        // What the person has added meanwhile is no first page.
        if (!state().ready) void load();
        else void goOn(cache.missing(wanted) ?? missing);
      });
    },
    clear,
    /** Something that the person has just added. */
    prepend: cache.prepend,
    /** Changes something in its place. */
    update: cache.update,
    /** Takes something off the list, or puts it back in its place. */
    remove(id: string, isRemoved = true): void {
      setRemoved((before) => {
        const ids = new Set(before);
        if (isRemoved) ids.add(id);
        else ids.delete(id);
        return ids;
      });
    },
  };
}

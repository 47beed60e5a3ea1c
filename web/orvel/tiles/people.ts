/*
 * Formats counts and loads the people who like or have saved a picture. Both loaders keep their
 * state in signals, start from an effect on a revision and abort the request that a newer one
 * replaces. An aborted request leaves the state alone, since by then it belongs to its successor.
 */
import { type Accessor, createEffect, createSignal, on, onCleanup, untrack } from "solid-js";
import type { OrvelClient } from "../client";

/**
 * One decimal at most: 1234 gives "1.2K". Negative, infinite and NaN counts are turned into 0
 * before they get here.
 */
const compact = new Intl.NumberFormat("en", { notation: "compact", maximumFractionDigits: 1 });
/** "1.2K" */
export const formatCompactCount = (count: number): string =>
  compact.format(Number.isFinite(count) ? Math.max(0, count) : 0);

/** Somebody who likes or keeps a picture. */
export interface MediaPerson {
  id: string;
  displayName: string;
  initials: string;
  username?: string | null;
  avatarUrl?: string | null;
}
/** Each once, and never whoever looks on. */
const othersIn = (people: readonly MediaPerson[], viewerId: string | undefined) => [
  ...new Map(people.filter(({ id }) => id !== viewerId).map((one) => [one.id, one])).values(),
];

/** Who likes a picture, read when somebody wants to know and a like has changed since. */
export function createLikerPreview(
  client: Pick<OrvelClient, "likers">,
  mediaId: string,
  viewerId: string | undefined,
  isOpen: Accessor<boolean>,
  revision: Accessor<number>,
) {
  const [state, setState] = createSignal({
    likers: [] as readonly MediaPerson[],
    total: 0,
    pending: false,
    error: false,
  });
  // The revision of the last answer. It stays as it was after a failure, so opening again tries
  // again.
  let loaded: number | undefined;
  let run = new AbortController();
  onCleanup(() => run.abort());

  async function load(): Promise<void> {
    const { signal } = run;
    // Taken before the wait, so that the answer is filed under the revision it was asked for.
    const now = untrack(revision);
    setState((before) => ({ ...before, pending: true, error: false }));
    try {
      const { likers, total } = await client.likers(mediaId, signal);
      if (signal.aborted) return;
      loaded = now;
      // The total is kept as answered, while the viewer and duplicates are taken out of the list,
      // so the two can differ.
      setState({ likers: othersIn(likers, viewerId), total, pending: false, error: false });
    } catch {
      if (!signal.aborted) setState((before) => ({ ...before, pending: false, error: true }));
    }
  }
  createEffect(
    on([isOpen, revision], ([isOpen, revision]) => {
      run.abort();
      run = new AbortController();
      // The aborted run no longer clears pending itself, so it is done here.
      setState((before) => ({ ...before, pending: false }));
      // Closing and opening again at revision 3 asks nothing new; revision 4 does.
      if (isOpen && revision !== loaded) void load();
    }),
  );
  return { state };
}

/** Who has a picture on a board, page by page, and how many. */
export function createSaverList(
  client: Pick<OrvelClient, "savers" | "savedCount">,
  mediaId: string,
  viewerId: string | undefined,
  countBefore: number,
  saveRevision: Accessor<number>,
) {
  const [savedCount, setSavedCount] = createSignal(countBefore);
  const [savers, setSavers] = createSignal({
    users: [] as readonly MediaPerson[],
    nextCursor: null as string | null,
    pending: false,
    error: false,
  });
  // Two controllers, so that a new count doesn't stop a page that is on its way, nor the other way
  // round.
  let counting = new AbortController();
  let paging = new AbortController();
  /** Of the page that couldn't be had: the next try asks for it again. */
  let failed: string | null | undefined;
  onCleanup(() => {
    counting.abort();
    paging.abort();
  });

  async function refreshCount(): Promise<void> {
    counting.abort();
    counting = new AbortController();
    const { signal } = counting;
    // Without an answer the count stays as it was.
    const count = await client.savedCount(mediaId, signal).catch(savedCount);
    if (!signal.aborted) setSavedCount(count);
  }
  async function loadSavers(isReset = false): Promise<void> {
    const before = untrack(savers);
    // A further page waits its turn, but a reset goes ahead and aborts the running one.
    if (!isReset && before.pending) return;
    // A failed null means that the first page failed, hence the test against undefined. After the
    // last page nextCursor is null too, so another call would read the first page again and
    // replace the list.
    const cursor = isReset ? null : failed !== undefined ? failed : before.nextCursor;
    paging.abort();
    paging = new AbortController();
    const { signal } = paging;
    setSavers({ ...before, pending: true, error: false });
    try {
      const { users, nextCursor } = await client.savers(mediaId, signal, cursor ?? undefined);
      if (signal.aborted) return;
      // A page that points to itself would be read for ever. Thrown here, it ends as an ordinary
      // error, and the people already listed stay.
      if (cursor && nextCursor === cursor) throw new Error("Repeated saver cursor");
      failed = undefined;
      // Without a cursor the list starts over; until the answer comes the old people remain
      // visible.
      const known = cursor ? before.users : [];
      setSavers({
        users: othersIn([...known, ...users], viewerId),
        nextCursor,
        pending: false,
        error: false,
      });
    } catch {
      if (signal.aborted) return;
      failed = cursor;
      setSavers((now) => ({ ...now, pending: false, error: true }));
    }
  }
  // Not deferred: the first count and page are asked for on creation, without a call from outside.
  createEffect(
    on(saveRevision, () => {
      void refreshCount();
      void loadSavers(true);
    }),
  );
  return { savedCount, savers, refreshCount, loadSavers };
}
export type SaverList = ReturnType<typeof createSaverList>;

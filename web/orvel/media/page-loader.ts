/*
 * Holds what the open page shows in signals, using the wall's copy where it suffices and asking
 * the service otherwise. A change of id or viewer clears everything, then waits on the copy, shows
 * it while loading, or just loads. One request runs at a time, known by its own AbortController,
 * and local edits are kept aside so that a later answer doesn't undo them. Where the copy
 * suffices, item stays undefined and cached has to be read instead.
 */
import { type Accessor, batch, createEffect, createSignal, on, onCleanup, untrack } from "solid-js";
import { isMediaId, type MediaItem, type OrvelClient, statusOf } from "../client";

const TIMEOUT_MS = 15_000;
/** How often a film is asked for that can't be played yet. */
const AGAIN_MS = 5000;
/**
 * After these neither a retry nor further polling follows. 429 has a message but is absent here,
 * so it can be tried again.
 */
const FINAL_STATUSES = [400, 401, 403, 404, 410, 415];
const GONE = "This media is no longer available or you do not have access.";
const SIGN_IN = "Sign in through Velk to open this media.";
const MESSAGES: Record<number, string> = {
  401: SIGN_IN,
  403: GONE,
  404: GONE,
  410: GONE,
  415: "This media type is not supported.",
  429: "Too many requests. Wait a moment, then try again.",
};

type Fields = Partial<MediaItem>;

/** Whether the wall's copy lacks nothing that the picture's page shows. */
const isComplete = ({ mediaType, status, videoColorScript }: MediaItem) =>
  mediaType !== "video" || !!videoColorScript?.length || (status !== undefined && status !== "ready");

/** Gets the picture whose page is open, where the wall's own copy won't do. */
export function createMediaPageLoader(
  client: Pick<OrvelClient, "image">,
  viewer: Accessor<{ id: string } | null | undefined>,
  id: Accessor<string | null>,
  cached: Accessor<MediaItem | undefined>,
) {
  const [item, setItem] = createSignal<MediaItem>();
  const [pending, setPending] = createSignal(false);
  const [error, setError] = createSignal("");
  const [canRetry, setCanRetry] = createSignal(false);
  let currentId: string | null = null;
  let currentViewer: string | undefined;
  let abort: AbortController | null = null;
  let patches: Fields = {};
  // The wall's copy as it was when the viewer changed, which may stem from the previous viewer. It
  // is compared by identity, so a fresh object for the same picture is accepted.
  let copyOfBefore: MediaItem | undefined;
  let isDisposed = false;
  let again: ReturnType<typeof setTimeout> | undefined;

  // Setting abort to null makes isCurrent false for a running load, so its late answer writes
  // nothing and its end leaves the next load's pending alone.
  function clear(): void {
    abort?.abort();
    abort = null;
    clearTimeout(again);
    patches = {};
    batch(() => {
      setItem(undefined);
      setPending(false);
      setError("");
      setCanRetry(false);
    });
  }
  /** A film that is being prepared plays as soon as it can. */
  function waitFor(shown: MediaItem | undefined): void {
    if (shown?.status === "processing") again = setTimeout(load, AGAIN_MS);
  }
  const fail = (text: string, retry: boolean) =>
    batch(() => {
      setError(text);
      setCanRetry(retry);
    });

  async function load(): Promise<void> {
    const wanted = currentId;
    if (isDisposed || !wanted || untrack(pending)) return;
    if (!isMediaId(wanted)) return void fail("This media link is invalid.", false);
    if (!currentViewer) return void fail(SIGN_IN, false);
    const own = new AbortController();
    abort = own;
    // A timeout aborts the request but leaves abort in place, so its failure is still told. After
    // clear the same abort stays silent.
    const isCurrent = () => !isDisposed && abort === own;
    batch(() => {
      setPending(true);
      fail("", false);
    });
    const timer = setTimeout(() => own.abort(), TIMEOUT_MS);
    try {
      const record = await client.image(wanted, own.signal);
      // Without this, an answer that arrives in spite of the abort would count as a success after
      // the timeout.
      if (own.signal.aborted) throw own.signal.reason;
      if (isCurrent()) setItem({ ...record, ...patches });
    } catch (reason) {
      if (!isCurrent()) return;
      const status = statusOf(reason);
      fail(MESSAGES[status] ?? "Could not load this media. Try again.", !FINAL_STATUSES.includes(status));
    } finally {
      clearTimeout(timer);
      if (isCurrent()) {
        abort = null;
        setPending(false);
        // What the service has refused for good never gets ready.
        if (untrack(() => !error() || canRetry())) waitFor(untrack(() => item() ?? cached()));
      }
    }
  }

  createEffect(
    on([id, () => viewer()?.id], ([nextId, nextViewer]) => {
      // Only the ids count. A new viewer object with the same id must not throw away what is
      // shown.
      if (nextId === currentId && nextViewer === currentViewer) return;
      const hasNewViewer = nextViewer !== currentViewer;
      currentId = nextId;
      currentViewer = nextViewer;
      clear();
      const copy = untrack(cached);
      if (hasNewViewer) copyOfBefore = copy;
      if (!nextId) return;
      if (!hasNewViewer && copy?.id === nextId) {
        // An image ends here without a request. A film still processing gets its first one after
        // AGAIN_MS.
        if (isComplete(copy)) return waitFor(copy);
        // The incomplete copy shows at once, while the load fetches the rest.
        setItem({ ...copy });
      }
      void load();
    }),
  );
  // The wall's copy can turn up after the load has begun. It fills the gap until the answer comes,
  // but doesn't replace an item that is already set.
  createEffect(
    on(cached, (copy) => {
      if (copy && copy.id === currentId && copy !== copyOfBefore && untrack(pending) && !untrack(item)) {
        setItem({ ...copy, ...patches });
      }
    }),
  );
  onCleanup(() => {
    isDisposed = true;
    clear();
  });

  function patch(fields: Fields & { id: string }): void {
    // The id or viewer may have moved on before the effect above has run, and the fields would
    // then land on the wrong page.
    const isCurrent = untrack(() => id() === currentId && viewer()?.id === currentViewer);
    if (isDisposed || !currentId || fields.id !== currentId || !isCurrent) return;
    // Kept even while no item is set, so that the next answer or copy is merged with them.
    patches = { ...patches, ...fields };
    setItem((before) => before && { ...before, ...fields });
  }
  return {
    item,
    pending,
    error,
    canRetry,
    retry: () => void load(),
    patch,
    update: (mediaId: string, fields: Fields) => patch({ ...fields, id: mediaId }),
    profile(ownerId: string, username: string): void {
      // The item may be only in the wall's copy, so that is looked at too before the owner is
      // compared.
      const shown = untrack(() => item() ?? cached());
      if (shown?.id === currentId && shown?.ownerId === ownerId) {
        patch({ id: shown.id, ownerUsername: username });
      }
    },
  };
}

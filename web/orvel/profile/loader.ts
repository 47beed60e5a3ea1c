/*
 * Holds the profile of the selected route and loads it through a runner that can be stopped, so a
 * superseded answer doesn't overwrite newer state. A route enters through select, which decides
 * whether the present card may stay and then calls load; load writes the data, or an error with a
 * note on whether trying again makes sense. The uploads list hangs off the same state and is
 * wanted only on the viewer's own uploads tab. The remaining methods patch the loaded record in
 * place when follows, uploads or boards change elsewhere.
 */
import { type Accessor, batch, createMemo, createSignal, onCleanup, untrack } from "solid-js";
import type { BoardRecord } from "../boards/record";
import type { BoardRoster } from "../boards/roster";
import { createLatestRun, READ_MS, TimeoutError } from "../changes/latest";
import { type MediaItem, type OrvelClient, statusOf } from "../client";
import { createEndlessList } from "../lists/endless-list";
import { isProfileIdentifier, type ProfileRoute } from "../root/profile-route";
import { withListed, withRoster, withUpdated } from "./boards";
import type { ProfileRecord } from "./record";

const KEPT_PAGES = 8;

/** Trying again can't help there. */
export const PROFILE_LOST = "This person may have another handle by now, or no account any more.";
const ERRORS: Record<number, string> = {
  401: "Sign in through Velk to view this profile.",
  403: PROFILE_LOST,
  404: PROFILE_LOST,
  429: "Too many requests. Wait a moment, then try again.",
};

export interface ProfileLoaderState {
  data: ProfileRecord | null;
  pending: boolean;
  /** The data belong to the present address. */
  ready: boolean;
  error: string;
}
/**
 * Shared as the blank state; writers spread it into a new object and never change it.
 */
const EMPTY: ProfileLoaderState = { data: null, pending: false, ready: false, error: "" };
function explain(error: unknown): string {
  if (error instanceof TimeoutError) return "Profile took too long to load. Try again.";
  return ERRORS[statusOf(error)] ?? "Could not load this profile. Try again.";
}

interface LoadOptions {
  /** What is shown stays until the answer is there. */
  retain?: boolean;
  showError?: boolean;
}

/** The profile that is shown, kept true while other parts of the page change something about it. */
export function createProfileLoader(
  client: Pick<OrvelClient, "profile" | "profileUploads">,
  viewerId: Accessor<string | undefined>,
) {
  const [route, setRoute] = createSignal<ProfileRoute | null>(null);
  const [state, setState] = createSignal(EMPTY);
  const patch = (fields: Partial<ProfileLoaderState>) => setState((now) => ({ ...now, ...fields }));
  // Without data the same object is returned, so the signal doesn't notify and no half-filled
  // record appears.
  const patchData = (fields: Partial<ProfileRecord>) =>
    setState((now) => (now.data ? { ...now, data: { ...now.data, ...fields } } : now));
  /** Uploads that the count holds already. */
  const counted = new Set<string>();
  // Set only when a load fails, and cleared as the next load begins. It gates the retry on focus,
  // on coming online and on becoming visible.
  let canRetry = false;
  // The callback selects the present route by force, since an unforced select of an equal route
  // would return early.
  const latest = createLatestRun(viewerId, () => select(untrack(route), true));

  /** Whose uploads are shown: only their owner has a tab of them. */
  const uploader = createMemo(() => {
    const id = state().data?.profile.id;
    return route()?.tab === "uploads" && id === viewerId() ? id : undefined;
  });
  const uploads = createEndlessList({
    viewer: uploader,
    keptPages: KEPT_PAGES,
    // Without an uploader the list isn't wanted, which is what the non-null assertion in ask
    // relies on.
    isWanted: () => uploader() !== undefined,
    ask: (cursor, signal) => client.profileUploads(untrack(uploader)!, signal, cursor),
    explain,
  });

  async function load({ retain = false, showError = false }: LoadOptions = {}): Promise<void> {
    const now = untrack(route);
    const before = untrack(state);
    if (!now) return;
    // Retaining needs a finished profile to keep; otherwise the load starts from the blank state
    // even if retain was asked for.
    const isKept = retain && before.ready && !!before.data;
    latest.stop();
    canRetry = false;
    // A null identifier means one's own profile. The viewer's id stands in for it, and if that
    // isn't usable the error speaks of signing in rather than of an invalid link.
    const identifier = now.identifier ?? untrack(viewerId);
    if (!isProfileIdentifier(identifier)) {
      const isOwn = now.identifier === null;
      const error = isOwn ? "Sign in through Velk to view your profile." : "This profile link is invalid.";
      return void setState({ ...EMPTY, error });
    }
    setState({ ...(isKept ? before : EMPTY), pending: true, error: "" });
    await latest.run(
      async (signal) => {
        const data = await client.profile(identifier, signal);
        // An answer that arrives after the abort must not clear the counted ids or replace the
        // state.
        signal.throwIfAborted();
        // The new uploadCount comes from the service, so ids counted on top of the old number are
        // forgotten.
        counted.clear();
        batch(() => {
          // Somebody else's uploads turn into their boards once the answer shows whose profile it
          // is. setRoute is used instead of select so that no second load starts, and the batch
          // keeps readers from seeing the new route with the old data.
          if (now.tab === "uploads" && data.profile.id !== viewerId()) setRoute({ ...now, tab: "boards" });
          setState({ data, pending: false, ready: true, error: "" });
        });
      },
      (error) => {
        const status = statusOf(error);
        // fetch rejects with a TypeError when the network fails, so that counts as passing, like a
        // timeout, a 5xx or a 429.
        canRetry =
          error instanceof TypeError || error instanceof TimeoutError || status >= 500 || status === 429;
        const text = explain(error);
        // A kept card survives passing failures, but 401, 403 and 404 remove it. A plain refresh
        // fails without a text, and as the retry below requires one, focus won't repeat it.
        if (isKept && ![401, 403, 404].includes(status))
          patch({ pending: false, error: showError ? text : "" });
        else setState({ ...EMPTY, error: text });
      },
      READ_MS,
    );
  }

  function select(next: ProfileRoute | null, isForced = false): void {
    const now = untrack(route);
    // Routes may be new objects with equal content, so they are compared by content rather than by
    // identity.
    if (!isForced && JSON.stringify(next) === JSON.stringify(now)) return;
    latest.stop();
    const { ready, data } = untrack(state);
    // Going from { identifier: null, tab: "boards" } to the uploads tab keeps the card while it
    // reloads. Going from a handle to the same person's id doesn't, as the identifiers differ.
    const isOtherTab = !isForced && !!next && now?.identifier === next.identifier && ready && !!data;
    batch(() => {
      setRoute(next);
      setState(isOtherTab ? { ...EMPTY, data, ready: true } : EMPTY);
    });
    if (next) void load(isOtherTab ? { retain: true, showError: true } : {});
  }

  const again = () => {
    const { error, pending } = untrack(state);
    // load clears canRetry and sets pending before it first waits, so focus and visibilitychange
    // arriving together start one load, not two.
    if (canRetry && untrack(route) && error && !pending && !document.hidden) void load();
  };
  for (const name of ["online", "focus"]) addEventListener(name, again);
  document.addEventListener("visibilitychange", again);
  onCleanup(() => {
    for (const name of ["online", "focus"]) removeEventListener(name, again);
    document.removeEventListener("visibilitychange", again);
  });

  /** The person's own profile, where that is what is shown. */
  const ownBoards = (): readonly BoardRecord[] | null => {
    const { ready, data } = untrack(state);
    // Null unless the viewer's own profile is loaded, which makes every board change below a no-op
    // on other people's profiles.
    return ready && data && data.profile.id === untrack(viewerId) ? data.boards : null;
  };
  const setBoards = (change: (boards: readonly BoardRecord[]) => readonly BoardRecord[]) => {
    const boards = ownBoards();
    const next = boards && change(boards);
    if (next && next !== boards) patchData({ boards: next });
  };

  return {
    route,
    state,
    select,
    load,
    refresh: () => load({ retain: true }),
    /** Those on the tab of uploads. */
    uploads,
    /** Somebody was followed, or no longer is. */
    social(record: ProfileRecord): void {
      // If the followed person is shown, a load under way is stopped, since its answer may predate
      // the follow, and the counts come from the record. If the viewer's own profile or none is
      // shown, it is loaded again. A third person's profile stays untouched.
      const { data } = untrack(state);
      if (data?.profile.id === record.profile.id) {
        latest.stop();
        const { followerCount, followingCount, isFollowing } = record;
        batch(() => {
          patchData({ followerCount, followingCount, isFollowing });
          patch({ pending: false });
        });
      } else if (!data || data.profile.id === untrack(viewerId)) void load({ retain: true });
    },
    unavailable(id: string): void {
      if (untrack(state).data?.profile.id !== id) return;
      latest.stop();
      canRetry = false;
      setState({ ...EMPTY, error: "This profile is unavailable. Refresh to check access." });
    },
    /** A new upload of whoever is shown. */
    insert(item: MediaItem, isCounted = false): void {
      const { data, ready } = untrack(state);
      // An item without a status counts as ready; one still processing is left out.
      if (!data || !ready || item.ownerId !== data.profile.id || (item.status ?? "ready") !== "ready") return;
      const count = () => patchData({ uploadCount: data.uploadCount + 1 });
      if (untrack(uploader)) {
        const isKnown = untrack(() => uploads.has(item.id));
        // A film that was still being prepared stands in its place, and the service hasn't counted it.
        const wasWaiting = untrack(() => uploads.item(item.id)?.status === "processing");
        batch(() => {
          if (wasWaiting) uploads.update(item.id, () => item);
          else uploads.prepend(item);
          // With uploadCount 4, a new item makes it 5, and so does a processing item that is now
          // ready. Inserting a ready item that the list already has leaves it at 4.
          if (!isKnown || wasWaiting) count();
        });
      } else if (isCounted && !counted.has(item.id)) {
        // Off the uploads tab the list can't tell what is known, so the id is remembered and a
        // second report of the same item adds nothing.
        counted.add(item.id);
        count();
      }
    },
    boardCreated: (board: BoardRecord) =>
      setBoards((boards) => (boards.some(({ id }) => id === board.id) ? boards : [board, ...boards])),
    boardUpdated: (board: BoardRecord) => setBoards((boards) => withUpdated(boards, board)),
    boardRoster: (roster: Pick<BoardRoster, "boardId" | "members">) =>
      setBoards((boards) => withRoster(boards, roster, untrack(viewerId))),
    boardRemoved: (id: string) => setBoards((boards) => boards.filter((board) => board.id !== id)),
    // An empty order leaves the boards as they are.
    boardsOrdered: (ordered: readonly BoardRecord[]) =>
      setBoards((boards) => (ordered.length > 0 ? ordered : boards)),
    /** The service has told all boards of the person. */
    boardsListed: (listed: readonly BoardRecord[]) => setBoards((boards) => withListed(boards, listed)),
  };
}
export type ProfileLoader = ReturnType<typeof createProfileLoader>;

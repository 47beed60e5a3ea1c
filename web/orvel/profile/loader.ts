import { type Accessor, batch, createSignal, onCleanup, untrack } from "solid-js";
import { type BoardRecord, isInbox, type OrvelPerson } from "../boards/record";
import { createLatestRun, READ_MS, TimeoutError } from "../changes/latest";
import { type MediaItem, type OrvelClient, ProfileRequestError } from "../client";
import { createPageCache, PageChangedError } from "../lists/page-cache";
import { readCursor, validateSearchItems } from "../lists/validate";
import { type ProfileRecord, parseProfileRecord } from "./record";
import { isProfileIdentifier, type ProfileRoute } from "./route";

const PAGE = 48;
const KEPT_PAGES = 8;
const SHOWN_PEOPLE = 3;
const NEXT_PAGE_MS = 20_000;
const [FIRST_PAUSE_MS, LONGEST_PAUSE_MS, PAUSE_GROWTH] = [800, 15_000, 1.6];

const ERRORS: Record<number, string> = {
  401: "Sign in through Velk to view this profile.",
  403: "This profile is unavailable.",
  404: "This profile is unavailable.",
  429: "Too many requests. Wait a moment, then try again.",
};

export interface ProfileLoaderState {
  data: ProfileRecord | null;
  /** Uploads, on their tab. */
  items: MediaItem[];
  nextCursor: string | null;
  pending: boolean;
  /** The data belong to the present address. */
  ready: boolean;
  error: string;
}
const EMPTY: ProfileLoaderState = {
  data: null,
  items: [],
  nextCursor: null,
  pending: false,
  ready: false,
  error: "",
};

interface LoadOptions {
  /** The next page of uploads. */
  more?: boolean;
  /** One that was there before. */
  page?: number | null;
  /** What is shown stays until the answer is there. */
  retain?: boolean;
  showError?: boolean;
}

/** The profile that is shown, kept true while other parts of the page change something about it. */
export function createProfileLoader(
  client: Pick<OrvelClient, "profile" | "profileUploads">,
  viewerId: Accessor<string | undefined>,
) {
  const cache = createPageCache(KEPT_PAGES);
  const [route, setRoute] = createSignal<ProfileRoute | null>(null);
  const [state, setState] = createSignal(EMPTY);
  const patch = (fields: Partial<ProfileLoaderState>) => setState((now) => ({ ...now, ...fields }));
  const patchData = (fields: Partial<ProfileRecord>) =>
    setState((now) => (now.data ? { ...now, data: { ...now.data, ...fields } } : now));
  const seen = new Set<string>();
  /** Uploads that the count holds already. */
  const counted = new Set<string>();
  let replaying: number | null = null;
  let canRetry = false;
  let pauseMs = FIRST_PAUSE_MS;
  let pause: ReturnType<typeof setTimeout> | undefined;
  const latest = createLatestRun(viewerId, () => select(untrack(route), true));

  function endPause(): void {
    clearTimeout(pause);
    pause = undefined;
    pauseMs = FIRST_PAUSE_MS;
  }
  function forget(): void {
    seen.clear();
    cache.clear();
    replaying = null;
    endPause();
  }

  async function readUploads(
    id: string,
    signal: AbortSignal,
    { more, retain }: LoadOptions,
    page: number | null,
  ) {
    const cursor = page !== null ? cache.cursor(page) : more ? untrack(state).nextCursor : null;
    const answer = await client.profileUploads(id, signal, cursor ?? undefined, id === viewerId());
    signal.throwIfAborted();
    const next = readCursor(answer);
    if (next === undefined || (page === null && next !== null && seen.has(next) && !retain)) {
      throw new Error("Invalid profile cursor");
    }
    const items = validateSearchItems(answer.items, PAGE);
    if (items.length < answer.items.length || items.some(({ ownerId }) => ownerId !== id)) {
      throw new Error("Invalid profile media");
    }
    return batch(() => {
      if (retain) forget();
      const all = cache.put(items, cursor, next, page ?? undefined);
      if (page === null && next) seen.add(next);
      replaying = null;
      endPause();
      return { items: all, nextCursor: page === null ? next : untrack(state).nextCursor };
    });
  }

  async function load(options: LoadOptions = {}): Promise<void> {
    const now = untrack(route);
    const before = untrack(state);
    const { more = false } = options;
    const page = options.page ?? (more ? replaying : null);
    if (!now) return;
    if (more && (before.pending || pause || !before.data || (page === null && !before.nextCursor))) return;
    const retain = !!options.retain && before.ready && !!before.data;
    latest.stop();
    if (more) replaying = page;
    else {
      canRetry = false;
      if (!retain) forget();
    }
    const identifier = now.identifier ?? untrack(viewerId);
    if (!isProfileIdentifier(identifier)) {
      const isOwn = now.identifier === null;
      const error = isOwn ? "Sign in through Velk to view your profile." : "This profile link is invalid.";
      return void setState({ ...EMPTY, error });
    }
    setState({ ...(more || retain ? before : EMPTY), pending: true, error: "" });
    await latest.run(
      async (signal) => {
        const data =
          more && before.data
            ? before.data
            : parseProfileRecord(await client.profile(identifier, signal), identifier, viewerId());
        signal.throwIfAborted();
        const isOwn = data.profile.id === viewerId();
        // Only its owner has a tab of uploads.
        if (now.tab === "uploads" && !isOwn) setRoute({ ...now, tab: "boards" });
        const uploads =
          now.tab === "uploads" && isOwn
            ? await readUploads(data.profile.id, signal, { ...options, retain }, page)
            : { items: [], nextCursor: null };
        if (!more) counted.clear();
        const latestData = more ? (untrack(state).data ?? data) : data;
        setState({ data: latestData, ...uploads, pending: false, ready: true, error: "" });
      },
      (error) => {
        const status = error instanceof ProfileRequestError ? error.status : 0;
        const isChanged = error instanceof PageChangedError;
        const isFinal = isChanged || [401, 403, 404].includes(status);
        const isOffline = error instanceof TypeError;
        canRetry = isOffline || error instanceof TimeoutError || status >= 500 || status === 429;
        if (isFinal) {
          cache.clear();
          replaying = null;
        }
        const text = isChanged
          ? "These uploads changed. Reload the profile to continue."
          : error instanceof TimeoutError
            ? "Profile took too long to load. Try again."
            : (ERRORS[status] ?? "Could not load this profile. Try again.");
        if (more && !isFinal && (status || isOffline || error instanceof TimeoutError)) {
          patch({ pending: false });
          pause ??= setTimeout(() => {
            pause = undefined;
            pauseMs = Math.min(Math.round(pauseMs * PAUSE_GROWTH), LONGEST_PAUSE_MS);
            // The list hears of it, and asks for the page again where it still needs it.
            patch({});
          }, pauseMs);
        } else if (retain && !isFinal) patch({ pending: false, error: options.showError ? text : "" });
        else setState((shown) => ({ ...(more && !isFinal ? shown : EMPTY), pending: false, error: text }));
      },
      more ? NEXT_PAGE_MS : READ_MS,
    );
  }

  function select(next: ProfileRoute | null, isForced = false): void {
    const now = untrack(route);
    if (!isForced && JSON.stringify(next) === JSON.stringify(now)) return;
    latest.stop();
    forget();
    const { ready, data } = untrack(state);
    const isOtherTab = !isForced && !!next && now?.identifier === next.identifier && ready && !!data;
    batch(() => {
      setRoute(next);
      setState(isOtherTab ? { ...EMPTY, data, ready: true } : EMPTY);
    });
    if (next) void load(isOtherTab ? { retain: true, showError: true } : {});
  }

  const again = () => {
    const { error, pending, items } = untrack(state);
    if (!canRetry || !untrack(route) || !error || pending || document.hidden) return;
    void load({ more: items.length > 0 });
  };
  for (const name of ["online", "focus"]) addEventListener(name, again);
  document.addEventListener("visibilitychange", again);
  onCleanup(() => {
    clearTimeout(pause);
    for (const name of ["online", "focus"]) removeEventListener(name, again);
    document.removeEventListener("visibilitychange", again);
  });

  /** The person's own profile, where that is what is shown. */
  const ownBoards = (): readonly BoardRecord[] | null => {
    const { ready, data } = untrack(state);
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
    slots: cache.slots,
    item: (id: string): MediaItem | undefined => cache.get(id),
    ensure(ids: readonly string[]): void {
      untrack(() => {
        const page = cache.missing(ids);
        if (page !== null && !state().pending && !state().error) void load({ more: true, page });
      });
    },
    /** Somebody was followed, or no longer is. */
    social(record: ProfileRecord): void {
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
      forget();
      canRetry = false;
      setState({ ...EMPTY, error: "This profile is unavailable. Refresh to check access." });
    },
    /** A new upload of whoever is shown. */
    insert(item: MediaItem, isCounted = false): void {
      const { data, ready } = untrack(state);
      if (!data || !ready || item.ownerId !== data.profile.id || (item.status ?? "ready") !== "ready") return;
      const count = () => patchData({ uploadCount: data.uploadCount + 1 });
      if (untrack(route)?.tab === "uploads") {
        const isKnown = cache.has(item.id);
        batch(() => {
          cache.prepend(item);
          patch({ items: cache.items() });
          if (!isKnown) count();
        });
      } else if (isCounted && !counted.has(item.id)) {
        counted.add(item.id);
        count();
      }
    },
    boardCreated: (board: BoardRecord) =>
      setBoards((boards) => (boards.some(({ id }) => id === board.id) ? boards : [board, ...boards])),
    boardUpdated: (board: BoardRecord) =>
      setBoards((boards) =>
        boards.map((old) => {
          if (old.id !== board.id) return old;
          const { viewerRole = board.viewerRole } = old;
          const coverUrl = board.coverUrl ?? old.coverUrl ?? null;
          return { ...old, ...board, coverUrl, ...(viewerRole && { viewerRole }) };
        }),
      ),
    boardRoster: ({ boardId, members }: { boardId: string; members: readonly OrvelPerson[] }) =>
      setBoards((boards) =>
        boards.map((board) => {
          if (board.id !== boardId) return board;
          const others = members.filter(({ id }) => id !== untrack(viewerId)).slice(0, SHOWN_PEOPLE);
          return { ...board, memberCount: members.length, memberPreviews: others };
        }),
      ),
    boardRemoved: (id: string) => setBoards((boards) => boards.filter((board) => board.id !== id)),
    boardsOrdered: (ordered: readonly BoardRecord[]) =>
      setBoards((boards) => (ordered.length > 0 ? ordered : boards)),
    /** The service has told all boards of the person. */
    boardsListed(listed: readonly BoardRecord[]): void {
      setBoards((boards) => {
        const byId = new Map(listed.map((board) => [board.id, board]));
        const known = new Set(boards.map(({ id }) => id));
        const added = listed.filter(
          (board) => !known.has(board.id) && !isInbox(board) && board.viewerRole !== "editor",
        );
        const isOther = (board: BoardRecord) => {
          const told = byId.get(board.id);
          return (
            !!told && (told.count !== board.count || (told.coverUrl ?? board.coverUrl) !== board.coverUrl)
          );
        };
        if (added.length === 0 && !boards.some(isOther)) return boards;
        const updated = boards.map((board) => {
          const told = byId.get(board.id);
          if (!told || !isOther(board)) return board;
          const { count, coverUrl, coverUrls } = told;
          return {
            ...board,
            count,
            coverUrl: coverUrl ?? board.coverUrl ?? null,
            ...(coverUrls && { coverUrls }),
          };
        });
        return [...added, ...updated];
      });
    },
  };
}
export type ProfileLoader = ReturnType<typeof createProfileLoader>;

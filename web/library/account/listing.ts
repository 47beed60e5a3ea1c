import type { AnswerTo, Question } from "@contracts/endpoint";
import { listLibrary } from "@contracts/library";
import type { LibraryFileRow, LibraryFolderRow } from "@document/store";
import { limitSignal } from "@ground/basics";
import { currentUser, onAuthEvent } from "@service/session";
import { ask, onLibraryChange } from "@service/studio";
import { createSignal } from "solid-js";
import { createListingLoader } from "./listing-loader";
import { type KnownLibrary, readSavedLibrary, saveLibrary } from "./saved-listing";

export interface LibraryListing {
  rows: readonly LibraryFileRow[];
  folders: readonly LibraryFolderRow[];
  /** Whether files may be missing, as while the rest of a large library is still on its way. */
  truncated: boolean;
  foldersUnavailable: boolean;
}

/** Enough for a screen of tiles: they need not wait for the rest. */
const FIRST_PIECE = 200;
const PIECE = 1000;
const TIMEOUT_MS = 20_000;
const DAY_MS = 24 * 60 * 60 * 1000;
/** The addresses of small pictures are good for a week. */
const GOOD_FOR_MS = 5 * DAY_MS;
const ASK_AGAIN_MS = 20_000;
/** One press may change many files, and each of them is told. */
const GATHER_MS = 50;

const listingOf = ({ rows, folders }: KnownLibrary, truncated = false): LibraryListing => ({
  rows: [...rows.values()],
  folders,
  truncated,
  foldersUnavailable: false,
});

const [listing, setListing] = createSignal<{ ownerId: string; listing: LibraryListing } | null>(null);
const [error, setError] = createSignal<string | null>(null);
const [loading, setLoading] = createSignal(false);
let known: KnownLibrary | null = null;
let savedAt = 0;

const askPiece = (query: Question<typeof listLibrary>["query"], signal: AbortSignal) =>
  ask(listLibrary, { query, signal: limitSignal(signal, TIMEOUT_MS) });

/** The first piece of an answer tells of the whole library, too. */
const askFirst = (query: Question<typeof listLibrary>["query"], signal: AbortSignal) =>
  askPiece(query, signal) as Promise<Required<AnswerTo<typeof listLibrary>>>;

/** What has changed since the list was read; null when that can't be told from it. */
async function readNews(old: KnownLibrary, signal: AbortSignal): Promise<KnownLibrary | null> {
  const news = await askFirst({ since: old.at }, signal);
  const { at, folders } = news;
  const changed = news.rows.filter((row) => JSON.stringify(row) !== JSON.stringify(old.rows.get(row.id)));
  const isSame =
    changed.length === 0 &&
    !news.removed.some((id) => old.rows.has(id)) &&
    JSON.stringify(folders) === JSON.stringify(old.folders);
  if (isSame) return news.total === old.rows.size && !news.truncated ? Object.assign(old, { at }) : null;
  const rows = new Map(old.rows);
  for (const row of changed) rows.set(row.id, row);
  for (const id of news.removed) rows.delete(id);
  return news.truncated || rows.size !== news.total ? null : { ...old, rows, folders, at };
}

async function readWhole(
  ownerId: string,
  signal: AbortSignal,
  onFirst: (first: KnownLibrary) => void,
): Promise<KnownLibrary> {
  const first = await askFirst({ limit: FIRST_PIECE }, signal);
  const rows = new Map(first.rows.map((row) => [row.id, row]));
  const whole = { ownerId, rows, folders: first.folders, at: first.at, wholeAt: Date.now() };
  if (first.next) onFirst({ ...whole, rows: new Map(rows) });
  for (let after = first.next; after; ) {
    const piece = await askPiece({ limit: PIECE, after }, signal);
    for (const row of piece.rows) rows.set(row.id, row);
    after = piece.next;
  }
  return whole;
}

const isGood = ({ ownerId, wholeAt }: KnownLibrary, forOwner: string) =>
  ownerId === forOwner && Date.now() - wholeAt < GOOD_FOR_MS;

async function readListing(
  ownerId: string,
  signal: AbortSignal,
  deliver: (part: LibraryListing) => void,
): Promise<LibraryListing> {
  if (known?.ownerId !== ownerId) {
    known = await readSavedLibrary(ownerId).catch(() => null);
    if (known) {
      savedAt = Date.now();
      deliver(listingOf(known));
    }
  }
  const old = known;
  const next =
    (old && isGood(old, ownerId) && (await readNews(old, signal))) ||
    (await readWhole(ownerId, signal, (first) => {
      if (!old) deliver(listingOf(first, true));
    }));
  signal.throwIfAborted();
  known = next;
  if (next.wholeAt !== old?.wholeAt || Date.now() - savedAt > DAY_MS) {
    savedAt = Date.now();
    saveLibrary(next).catch(() => {});
  }
  const shown = listing();
  return next === old && shown?.ownerId === ownerId && !shown.listing.truncated
    ? shown.listing
    : listingOf(next);
}

/** Keeps the list of the account's library up to date until it is closed. */
export function createLibraryListingService(): {
  load(): Promise<void>;
  unsubscribe(): void;
  close(): void;
} {
  const ending = new AbortController();
  let isClosed = false;
  const loadOnce = createListingLoader<LibraryListing>({
    identity: () => (isClosed ? null : (currentUser()?.id ?? null)),
    fetch: (ownerId, deliver) => readListing(ownerId, ending.signal, deliver),
    onLoading: (is) => isClosed || setLoading(is),
    onError: (text) => isClosed || setError(text),
    onListing(next, ownerId) {
      if (!isClosed && next !== listing()?.listing) setListing({ ownerId, listing: next });
    },
  });
  let running: Promise<void> | null = null;
  let following: Promise<void> | null = null;
  const start = () => {
    following = null;
    running = loadOnce().finally(() => {
      running = null;
    });
    return running;
  };
  // A call is sure to see what was changed before it. Several that wait share one load: a large library takes a while.
  const load = () => {
    if (running) following ??= running.then(start);
    return following ?? start();
  };
  let timer: ReturnType<typeof setTimeout> | undefined;
  const loadSoon = () => {
    clearTimeout(timer);
    timer = setTimeout(load, GATHER_MS);
  };
  const loadIfSeen = () => {
    if (document.visibilityState === "visible") loadSoon();
  };
  const stopAuth = onAuthEvent((_event, session, before) => {
    if (session?.user.id === before?.user.id) return;
    known = null;
    setListing(null);
    void load();
  });
  const stopChanges = onLibraryChange(loadSoon);
  const again = setInterval(loadIfSeen, ASK_AGAIN_MS);
  addEventListener("focus", loadIfSeen);
  document.addEventListener("visibilitychange", loadIfSeen);
  const unsubscribe = () => {
    stopAuth();
    stopChanges();
    clearTimeout(timer);
    clearInterval(again);
    removeEventListener("focus", loadIfSeen);
    document.removeEventListener("visibilitychange", loadIfSeen);
  };
  return {
    load,
    unsubscribe,
    close() {
      unsubscribe();
      isClosed = true;
      ending.abort();
      setLoading(false);
    },
  };
}

let service: ReturnType<typeof createLibraryListingService> | null = null;
let viewers = 0;

/** The account's library as all views of this page show it. Reactive; kept up to date while a view is mounted. */
export const libraryListingStore = {
  /** Null until it was read, and while nobody is signed in. */
  listing: (): LibraryListing | null => listing()?.listing ?? null,
  error,
  loading,
  refresh: async (): Promise<void> => service?.load(),
  /** What it returns ends this view's interest. */
  mount(): () => void {
    viewers++;
    // While nothing showed it, somebody else may have signed in.
    if (listing()?.ownerId !== currentUser()?.id) setListing(null);
    service ??= createLibraryListingService();
    void service.load();
    let isMounted = true;
    return () => {
      if (!isMounted) return;
      isMounted = false;
      if (--viewers > 0) return;
      service?.close();
      service = null;
    };
  },
};

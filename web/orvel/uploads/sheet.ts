/*
 * Holds the state of the dialog for adding files, links and library media, and drives one upload
 * queue at a time. `open` makes or brings back a queue and loads boards and previews; `submit` and
 * `retry` hand the work to that queue; `discard` throws queue and text away. Closing only hides,
 * so a later `open` can find what was begun. Work that waits holds on to its own queue or signal
 * and drops its result once that was replaced or aborted. After `leave` the sheet can't be opened
 * again.
 */
import { batch, createSignal } from "solid-js";
import { createStore } from "solid-js/store";
import type { BoardRecord } from "../boards/record";
import type { MediaItem, OrvelClient } from "../client";
import type { LibraryPicker } from "../root/context";
import { isActionable, type UploadEntry, uploadCounts } from "./entry";
import { createUploadQueue, UPLOAD_BATCH_LIMITS, type UploadQueue, type UploadQueueOptions } from "./queue";
import type { UploadDetails } from "./send";
import type { UploadTransport } from "./transport";

export type SourceMode = "file" | "url" | "library";

export interface UploadSheetState {
  mode: SourceMode;
  sourceUrl: string;
  /**
   * Holds the raw text of the fields, empty when nothing was typed; `details()` turns it into what
   * is sent.
   */
  details: { title: string; attributionUrl: string; boardId: string };
  boards: readonly BoardRecord[];
  boardsLoading: boolean;
  /** Some of what the person has saved and added. */
  allSavesPreview: readonly MediaItem[];
  boardNotice: string | null;
  creatingBoard: boolean;
  pickingLibrary: boolean;
  dragging: boolean;
  error: string | null;
}

export interface UploadSheetOptions
  extends Pick<UploadQueueOptions, "onCreate" | "onComplete" | "onAuthRequired"> {
  transport: UploadTransport;
  client: OrvelClient;
  library?: LibraryPicker | undefined;
  boards(signal: AbortSignal): Promise<readonly BoardRecord[]>;
  /**
   * Gives null for text that is no link, which `normalize` turns into a complaint.
   */
  normalizeLink(text: string): string | null;
  onBoardCreated?(board: BoardRecord): void;
}

const LIMIT_TOAST_MS = 6000;
const PREVIEWED = 4;
export const LIBRARY_FAILED = "Media library could not open. Try again.";

/**
 * Makes new objects at each call: a store writes into the objects it is given, so a shared
 * constant would carry old text into the next dialog.
 */
const initialState = (mode: SourceMode): UploadSheetState => ({
  ...{ mode, sourceUrl: "", details: { title: "", attributionUrl: "", boardId: "" } },
  ...{ boards: [], boardsLoading: true, allSavesPreview: [], boardNotice: null },
  ...{ creatingBoard: false, pickingLibrary: false, dragging: false, error: null },
});

/** What stands behind the dialog in which somebody adds files, links and what they have in their media library. */
export function createUploadSheet(options: UploadSheetOptions) {
  const { client, normalizeLink } = options;
  const [queue, setQueue] = createSignal<UploadQueue | null>(null);
  const [isOpen, setOpen] = createSignal(false);
  const [state, setState] = createStore(initialState("file"));
  const [limitToast, setLimitToast] = createSignal<{ id: number; message: string } | null>(null);
  let isDisposed = false;
  // Renewed at each opening, since an aborted controller can't be used again.
  let loads = new AbortController();
  let picker: AbortController | null = null;
  let limitTimer: ReturnType<typeof setTimeout> | undefined;
  let lastNotice = 0;

  const entries = () => queue()?.entries() ?? [];
  const counts = () => uploadCounts(entries());
  const uploading = () => queue()?.uploading() ?? false;
  // Passes when the running work ends, whereas `selectionLocked` lasts as long as an entry with an
  // intent or a media id stands in the queue.
  const locked = () => uploading() || state.creatingBoard || state.pickingLibrary;
  const selectionLocked = () => entries().some(({ intent, mediaId }) => intent || mediaId);
  const isLink = () => state.mode === "url";
  const setError = (error: string | null) => setState("error", error);
  // Blank fields become undefined. So does a link that can't be normalized, without a word, which
  // is why `submit` and `retry` call `normalizeAttribution` first.
  const details = (): UploadDetails => ({
    title: state.details.title.trim() || undefined,
    attributionUrl: normalizeLink(state.details.attributionUrl) ?? undefined,
    boardId: state.details.boardId || undefined,
  });

  function endLimitToast(): void {
    clearTimeout(limitTimer);
    setLimitToast(null);
  }
  function hide(): void {
    // Queue and text stay; only loading and picking are ended.
    loads.abort();
    picker?.abort();
    batch(() => {
      endLimitToast();
      setOpen(false);
    });
  }
  /** Forgets what stands in the dialog, which is done or thrown away. */
  function discard(): void {
    // Comes first so that boards or previews that arrive late find their signal aborted and don't
    // write into the fresh state.
    hide();
    queue()?.dispose();
    batch(() => {
      setState(initialState("file"));
      setQueue(null);
    });
  }
  /** Whether something was chosen or typed that hasn't been sent. */
  const isBegun = () =>
    entries().length > 0 ||
    [state.sourceUrl, state.details.title, state.details.attributionUrl].some((text) => text.trim() !== "");
  // The latest sending, which `leave` waits for.
  let sending: Promise<void> = Promise.resolve();

  function select(files: readonly File[]): void {
    if (!queue() || locked() || selectionLocked()) return;
    batch(() => {
      setError(null);
      // Also stops the older timer, which would otherwise take the new notice away too early.
      endLimitToast();
      const left = queue()!.select(files);
      if (left === 0) return;
      const message = `Add up to ${UPLOAD_BATCH_LIMITS.batchMaxFiles} files at a time. ${left} left out.`;
      setLimitToast({ id: ++lastNotice, message });
      limitTimer = setTimeout(endLimitToast, LIMIT_TOAST_MS);
    });
  }

  async function load(signal: AbortSignal, boardId: string | undefined): Promise<void> {
    const preview = (tab: "saves" | "uploads") =>
      client.profileLibrary(tab, PREVIEWED, signal).catch(() => [] as MediaItem[]);
    const previews = Promise.all([preview("saves"), preview("uploads")]).then((lists) => {
      // An item in both lists counts once, at its first position: saves a, b, c and uploads b, d,
      // e give a, b, c, d.
      const byId = new Map(lists.flat().map((item) => [item.id, item]));
      if (!signal.aborted) setState("allSavesPreview", [...byId.values()].slice(0, PREVIEWED));
    });
    // A failure gives an empty list, so that `boardsLoading` ends all the same.
    const boards = await options.boards(signal).catch(() => []);
    if (signal.aborted) return;
    batch(() => {
      setState({ boards, boardsLoading: false });
      const isKnown = boards.filter(({ id }) => id === boardId).length === 1;
      // A choice the person made while the boards were loading is left alone, and an id that isn't
      // in the list is not chosen.
      if (isKnown && !state.details.boardId) setState("details", "boardId", boardId!);
    });
    await previews;
  }

  function begin(mode: SourceMode): void {
    const { onCreate, onComplete, onAuthRequired } = options;
    const own: UploadQueue = createUploadQueue(options.transport, {
      ...{ details, onCreate, onComplete, onAuthRequired },
      // Asks this very queue and not the signal, which may hold another one later.
      perAssetDetails: () => own.entries().length === 1,
    });
    setState(initialState(mode));
    setQueue(own);
  }

  // Choosing a file again gives a new `File` object, so identity wouldn't show that it is the
  // same. The contents aren't compared.
  const isSame = (one: File, other: File) =>
    one.name === other.name && one.size === other.size && one.lastModified === other.lastModified;

  /** What was chosen before and never sent is there again, before the files that come now. */
  function open(mode: SourceMode = "file", files?: readonly File[], boardId?: string): void {
    if (isDisposed) return;
    if (isOpen()) {
      // An open dialog takes further files but keeps its text and queue; without files there is
      // nothing to do.
      if (!files || locked() || selectionLocked()) return;
      batch(() => {
        setState("mode", "file");
        select(files);
      });
      return;
    }
    // Nobody sees these now, and would miss them.
    const kept = entries().flatMap((entry) => (isActionable(entry) ? entry.file : []));
    // A queue in which something has an intent takes no new files. It is thrown away, and those of
    // its files that can still be sent come along in `kept`.
    if (!isBegun() || (files && selectionLocked())) discard();
    loads = new AbortController();
    batch(() => {
      if (queue()) setState({ mode, boardsLoading: true, boardNotice: null });
      else begin(mode);
      setOpen(true);
    });
    void load(loads.signal, boardId);
    // Has to follow `begin`, as `select` does nothing without a queue.
    if (files) select([...kept, ...files.filter((file) => !kept.some((one) => isSame(one, file)))]);
  }

  /** Brings a typed link into its one form; false when it is none, which the dialog then says. */
  function normalize(text: string, store: (link: string) => void, complaint: string): boolean {
    const typed = text.trim();
    // Empty text stays an empty string, which isn't null: a field left blank is valid.
    const link = typed && normalizeLink(typed);
    if (link === null) setError(complaint);
    else if (link !== typed) store(link);
    return link !== null;
  }
  const normalizeSource = () =>
    normalize(state.sourceUrl, (link) => setState("sourceUrl", link), "Use a valid URL.");
  const normalizeAttribution = () =>
    normalize(
      state.details.attributionUrl,
      (link) => setState("details", "attributionUrl", link),
      "Use a valid link.",
    );

  async function start(ids?: readonly string[]): Promise<void> {
    const own = queue()!;
    setError(null);
    await own.start(ids);
    // The dialog may have been thrown away or begun anew meanwhile, and its state is then no
    // longer this queue's to change.
    if (own !== queue()) return;
    if (uploadCounts(own.entries()).allFinished) discard();
    else setError(own.error());
  }
  async function importLink(): Promise<void> {
    const own = queue()!;
    const link = normalizeLink(state.sourceUrl);
    if (!link) return setError("Use a valid URL.");
    if (!normalizeAttribution()) return;
    setState({ sourceUrl: link, error: null });
    const isThere = await own.importUrl(link);
    // Null counts as neither success nor failure, and leaves the dialog as it is.
    if (own !== queue() || isThere === null) return;
    if (!isThere) setError(own.error() ?? "Could not import URL.");
    // Files that were chosen before are still to be sent.
    else if (entries().length > 0) setState({ mode: "file", sourceUrl: "" });
    else discard();
  }

  return {
    isOpen,
    state,
    queue,
    entries,
    limitToast,
    counts,
    uploading,
    locked,
    selectionLocked,
    client,
    // With files it also holds when all are finished: `submit` then only closes the dialog.
    canSubmit: () =>
      isOpen() &&
      (isLink() ? state.sourceUrl.trim() !== "" : counts().allFinished || counts().actionable > 0),
    showPerAssetDetails: () => isLink() || entries().length <= 1,
    detailsDisabled: () => locked() || (!isLink() && selectionLocked()),
    libraryAvailable: () => !!options.library,
    open,
    /** Hides the dialog with all that stands in it. */
    close: () => void (isOpen() && !locked() && hide()),
    cancel: () => void (locked() || discard()),
    /**
     * For when Orvel is left: what is on its way arrives all the same. Answers how many files didn't, when nothing more
     * happens.
     */
    async leave(): Promise<number> {
      // Read before the wait, after which `uploading()` no longer tells.
      const wasSending = uploading();
      isDisposed = true;
      hide();
      await sending;
      // Counted before `discard` empties the entries.
      const { failed } = counts();
      discard();
      return wasSending ? failed : 0;
    },
    /** Ends an upload, and leaves the rest to the person. */
    stop: (): void => queue()?.stop(),
    setMode(mode: SourceMode): void {
      if (!locked()) setState({ mode, error: null });
    },
    setSourceUrl: (sourceUrl: string) => setState({ sourceUrl, error: null }),
    setDetail(key: keyof UploadSheetState["details"], value: string): void {
      batch(() => {
        setState("details", key, value);
        setError(null);
      });
    },
    setDragging: (dragging: boolean) => setState("dragging", dragging),
    setError,
    setBoardNotice: (boardNotice: string | null) => setState("boardNotice", boardNotice),
    setCreatingBoard: (creatingBoard: boolean) => setState("creatingBoard", creatingBoard),
    boardCreated(board: BoardRecord): void {
      batch(() => {
        // A board that is already listed moves to the front and doesn't appear twice.
        setState("boards", (before) => [board, ...before.filter(({ id }) => id !== board.id)]);
        setState("details", "boardId", board.id);
      });
      options.onBoardCreated?.(board);
    },
    select,
    remove(id: string): void {
      if (locked()) return;
      queue()?.remove(id);
      setError(null);
    },
    normalizeSource,
    normalizeAttribution,
    /** True when the focus should come back to the dialog. */
    async openLibrary(): Promise<boolean> {
      if (!isOpen() || !options.library || picker || locked() || selectionLocked()) return false;
      const own = new AbortController();
      // Marks the running pick; a second one is refused until `finally` clears it.
      picker = own;
      setState({ pickingLibrary: true, error: null });
      try {
        const files = await options.library("images-and-videos", own.signal);
        if (own.signal.aborted) return false;
        // Has to come before `select`, which does nothing while `locked()` holds.
        setState("pickingLibrary", false);
        if (files) {
          select(files);
          setState({ mode: "library", error: null });
        }
      } catch (error) {
        if (own.signal.aborted) return false;
        const message = error instanceof Error && error.message;
        setState({ pickingLibrary: false, error: message || LIBRARY_FAILED });
      } finally {
        if (picker === own) picker = null;
      }
      return true;
    },
    async submit(): Promise<void> {
      if (!queue() || locked()) return;
      if (isLink()) return (sending = importLink());
      if (!normalizeAttribution()) return;
      const { actionable, allFinished } = counts();
      // `sending` is assigned before the wait, so that `leave` can find it from the start.
      if (actionable > 0) await (sending = start());
      else if (allFinished) discard();
    },
    async retry(entry: UploadEntry): Promise<void> {
      // Goes through `start` with one id, so the dialog closes when this was the last file
      // missing.
      if (queue() && !locked() && normalizeAttribution()) await (sending = start([entry.id]));
    },
  };
}
export type UploadSheet = ReturnType<typeof createUploadSheet>;

/*
 * Joins the upload sheet to the rest of Orvel: boards, profile, collection, dropped files and the
 * guards against leaving. New items go from the sheet into the collection; the watcher follows
 * their status and puts ready ones into the profile. Messages go through `tell`, to the result on
 * the page or, after leaving, to a toast. On cleanup the uploads under way are waited for, and the
 * guards stay up until then.
 */
import { normalizeReferenceLink } from "@contracts/orvel";
import { addLeaveHandler, askBeforeClosing, beginLongWork } from "@ground/page";
import { toast } from "@ui/kit";
import { createEffect, createRoot, createSignal, onCleanup } from "solid-js";
import { isInbox } from "../boards/record";
import { parseBoardRoute } from "../boards/route";
import { useBoards } from "../boards/state";
import type { MediaItem } from "../client";
import { useProfile } from "../profile/state";
import { type LibraryMedia, type LibraryPicker, sharedInOrvel } from "../root/context";
import { createFileDropTarget } from "./drop";
import { type DuplicateInfo, uploadCompletionMessage } from "./records";
import { createUploadSheet, LIBRARY_FAILED, type SourceMode } from "./sheet";
import { createUploadStatusWatcher } from "./status";
import { createUploadStatusClient, createUploadTransport } from "./transport";

const RESULT_MS = 6000;
const EXPIRED = "Your session expired. Sign in again, then retry.";

/** What the person adds to Orvel: the dialog for it, and what has come of it. */
export const useUploads = sharedInOrvel((root) => {
  const { client, collection, place, routes } = root;
  const boards = useBoards(root);
  const profile = useProfile(root);
  const [trigger, setTrigger] = createSignal<HTMLElement>();
  const [createMenu, setCreateMenu] = createSignal<HTMLElement>();
  const [isDragging, setDragging] = createSignal(false);
  const [result, setResult] = createSignal<{ message: string; item?: MediaItem } | null>(null, {
    equals: false,
  });
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isLeft = false;
  function tell(message: string, item?: MediaItem): void {
    if (isLeft) return void toast(message);
    // Otherwise the timer of the message before would end this one early.
    clearTimeout(timer);
    setResult({ message, ...(item && { item }) });
    timer = setTimeout(setResult, RESULT_MS, null);
  }
  onCleanup(() => clearTimeout(timer));

  /** What was sent just now, and what the person's list has from before. */
  const sent = () => [...collection.localItems(), ...collection.reconcile(profile.loader.uploads.items())];
  const watcher = createUploadStatusWatcher(createUploadStatusClient(client), {
    items: sent,
    onUpdate(item) {
      collection.patch(item.id, item);
      if (item.status !== "processing") collection.update(item.id, { status: item.status });
      // Only ready items go on into the profile; others stop here with what the collection has
      // been told.
      if (item.status !== "ready") return;
      profile.loader.insert(item, true);
      profile.library.insert(item);
      // Whatever was read of the profile meanwhile may have counted it already.
      void profile.loader.refresh();
    },
    onFailure: (_, { error, failure }) => tell(failure?.message ?? error ?? "This file could not be used."),
  });
  // Runs again when the collection or the profile's uploads change, so the watcher hears of new
  // items too.
  createEffect(() => watcher.watch(sent()));
  onCleanup(watcher.stop);

  // Set while somebody waits for a choice. Whoever shows the library has to call `settle` or
  // `fail`; short of an abort, the promise in `pickHere` stays open until then.
  const [libraryRequest, setLibraryRequest] = createSignal<{
    media: LibraryMedia;
    settle(files: File[] | null): void;
    fail(error: unknown): void;
  } | null>(null);
  const pickHere: LibraryPicker = (media, signal) =>
    new Promise((resolve, reject) => {
      const settle = (files: File[] | null) => {
        setLibraryRequest(null);
        resolve(files);
      };
      // An abort counts as choosing nothing; the sheet sees by its own signal that the pick was
      // ended.
      signal.addEventListener("abort", () => settle(null), { once: true });
      setLibraryRequest({
        media,
        settle,
        // The cause goes to the console, and the sheet shows only the fixed text.
        fail(error) {
          console.error("[velk/orvel] the media library could not be loaded", error);
          setLibraryRequest(null);
          reject(new Error(LIBRARY_FAILED));
        },
      });
    });
  const sheet = createUploadSheet({
    transport: createUploadTransport(client),
    client,
    library: root.surroundings.library ?? pickHere,
    async boards(signal) {
      const all = await boards.read(signal);
      // An answer that comes after the abort isn't installed; `load` in the sheet drops it by the
      // same signal.
      if (!signal.aborted) boards.installList(all);
      // The inbox is installed with the others but isn't offered in the dialog.
      return all.filter((board) => !isInbox(board));
    },
    normalizeLink: normalizeReferenceLink,
    onCreate(item, { reused }) {
      // A new item gets the viewer as its owner; a reused one is passed on as it came.
      const { id, displayName } = root.viewer();
      // One that was given up here may have become ready all the same.
      if (reused) collection.update(item.id, { status: item.status ?? "ready" });
      // What was there before comes first, too: the person wants to see it.
      collection.prepend([reused ? item : { ...item, ownerId: id, ownerDisplayName: displayName ?? null }]);
    },
    onComplete(count: number, first: MediaItem, info: DuplicateInfo) {
      tell(uploadCompletionMessage(count, info), first);
      if (info.addedToBoard || info.reused) boards.changed();
    },
    onAuthRequired: root.surroundings.onAuthRequired ?? (() => tell(EXPIRED)),
    onBoardCreated: boards.created,
  });

  // Nobody can be asked before the browser's Back: then the files go on their way, and whoever closes the page is asked.
  const endGuard = createRoot((dispose) => {
    // Lives in a root of its own, as the cleanup around it would otherwise take the guards down
    // before the uploads have ended.
    askBeforeClosing(sheet.uploading);
    // The end of the long work is registered as cleanup of the effect, so it runs when
    // `uploading()` turns false or the root is disposed.
    createEffect(() => sheet.uploading() && onCleanup(beginLongWork("upload")));
    onCleanup(
      addLeaveHandler(() =>
        sheet.uploading()
          ? { ok: false, reason: "Files are being uploaded to Orvel. Please try again in a moment." }
          : { ok: true },
      ),
    );
    return dispose;
  });
  onCleanup(async () => {
    // Set before the wait, so that messages from uploads that end later become toasts.
    isLeft = true;
    const failed = await sheet.leave();
    endGuard();
    if (failed > 0) {
      toast.error(failed === 1 ? "1 file didn’t reach Orvel" : `${failed} files didn’t reach Orvel`, {
        description: "Open Orvel and upload what is missing again.",
      });
    }
  });

  /** The board that the person looks at. */
  const boardInView = () => {
    // A board chosen in the profile wins over the one in the address; with neither, no board is
    // set beforehand.
    const chosen = profile.chosen();
    if (chosen !== "all") return chosen;
    const route = parseBoardRoute(place.url(), routes);
    return route.kind === "board" ? route.target?.id : undefined;
  };
  const open = (mode: SourceMode, from?: HTMLElement, files?: readonly File[]) => {
    // Files dropped into the open dialog come without an element and mustn't wipe out what opened
    // it.
    if (!sheet.isOpen()) setTrigger(from);
    sheet.open(mode, files, boardInView());
  };
  const target = createFileDropTarget(document.body, {
    // While the dialog is closed a drop opens it; an open one takes files only when the selection
    // can still change.
    enabled: () => !sheet.isOpen() || !(sheet.locked() || sheet.selectionLocked()),
    onFeedback(isShown) {
      if (sheet.isOpen()) sheet.setDragging(isShown);
      else setDragging(isShown);
    },
    onDrop: (files) => open("file", undefined, files),
  });
  onCleanup(target.stop);

  return {
    sheet,
    open,
    trigger,
    /** Somebody waits for files from the media library. */
    libraryRequest,
    isDragging,
    result,
    clearResult: () => void setResult(null),
    /** What has opened the menu of all that can be made. */
    createMenu,
    setCreateMenu,
  };
});

import { currentUser } from "@engine/cloud";
import { type CloudProject, fetchCloudHead, StudioApiError, takeOverProjectName } from "@engine/cloud/studio";
import { createFolderTree } from "@engine/media/import";
import { assetsRevision } from "@engine/media/source";
import { notices } from "@engine/page";
import {
  type DocumentSnapshot,
  getProjectEntry,
  getSyncState,
  type ProjectStore,
  type ProjectSyncState,
} from "@engine/store";
import { type EditorWorld, hasEntities } from "@engine/world/core";
import { createEffect, onCleanup, untrack } from "solid-js";
import { allPeers } from "../live/presence";
import { isLiveSessionActive, isReadOnlyHere, liveEditsRevision, roomLink } from "../live/state";
import { saveClosedProjectsSoon } from "./closed";
import { type ProjectCopies, saveThere } from "./copies";
import { copiesOfProject, savePicture } from "./device";
import { noteEditTimes } from "./edit-times";
import {
  fillFiles,
  findDamagedFiles,
  noteWaitingFiles,
  type Refusals,
  restoreGeneratedFiles,
  takeOverReasons,
  uploadFiles,
} from "./files";
import { keepPlace, returnToPlace } from "./keep-place";
import { hasJustFailedToOpen } from "./open";
import { type SyncStatus, setIsOfTeam, setSaveDue, setSaver, setSyncStatus, syncStatus } from "./status";
import { takeOverFromAccount } from "./take-over";

const SYNC_DEBOUNCE_MS = 2000;
/** The others wait for files that somebody adds before their eyes. Several come one after the other. */
const LIVE_UPLOAD_MS = 300;
/** Several people leave no pause between their changes: these wait no longer than this. */
const CROWD_WAITS_MS = 15_000;
const SYNC_RETRY_MS = 10_000;
/** How often to look for changes from other devices: nobody waits long for what they just did on another one. */
const SYNC_POLL_MS = 5000;
const LOOK_WHILE_SHARED_MS = 3000;
const LOOK_WHILE_HIDDEN_MS = 60_000;
/** So long after the last change from another device one more is likely. */
const SHARED_MS = 5 * 60_000;
/** A field or menu is soon closed again. */
const WAIT_MS = 1000;
/** Files that were refused get another chance. */
const REFUSALS_LAST_MS = 10 * 60_000;

interface Surroundings {
  /** The person is in the middle of something that opening the project anew would break off. */
  isBusy(): boolean;
  /** Opens the project anew, with what the account has of it. */
  reopen(): void;
}

function mapSaveError(error: unknown): { status: SyncStatus; mayPass: boolean } {
  const failed = (message: string, mayPass: boolean) => ({
    status: { kind: "failed", message } as const,
    mayPass,
  });
  if (!(error instanceof StudioApiError)) {
    return failed((error instanceof Error && error.message) || "Save failed", true);
  }
  const { kind, status = 0, message, detail } = error;
  if (kind === "offline") return { status: { kind: "offline" }, mayPass: true };
  if (kind === "deleted") return { status: { kind: "deleted" }, mayPass: false };
  if (kind === "locked") {
    const reason = detail?.error === "editing_elsewhere" ? "teammate" : "view-only";
    return { status: { kind: "locked", reason }, mayPass: true };
  }
  if (kind === "unauthenticated") return { status: { kind: "local", reason: "signed-out" }, mayPass: false };
  if (kind === "unavailable") return { status: { kind: "local", reason: "unavailable" }, mayPass: false };
  if (kind === "too_large" && detail?.error === "quota_exceeded") {
    return failed(
      "Your account has no room left, so this project is only stored in this browser. Delete projects or media you no longer need to save it.",
      false,
    );
  }
  if (kind === "too_large") {
    const limit = Number(detail?.maxBytes);
    const most = limit ? ` (limit ${Math.round(limit / 2 ** 20)} MB)` : "";
    return failed(`This project is too large to save to the cloud${most}.`, false);
  }
  // What stands there is the service's own code.
  const unknown = "Your account didn’t take the last change. Your work is safe in this browser.";
  return failed(kind === "failed" ? unknown : message, status < 400 || status >= 500);
}

/**
 * Saves the open project to the account of whoever is signed in, a moment after each change, and looks for changes from
 * other devices. Belongs to the calling owner.
 */
export function SyncController(world: EditorWorld, { isBusy, reopen }: Surroundings): void {
  const { projectId, history } = world;
  returnToPlace(world);
  const { queue, worldState } = world.store as ProjectStore;
  const folders = createFolderTree(world);
  const { countEdits, acceptForeign } = noteEditTimes(world);
  const closing = new AbortController();
  const { signal } = closing;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let revision = 0;
  let savedRevision = -1;
  let savedEdits = 0;
  let { background } = world;
  let isRunning = false;
  /** Why the last pass came to nothing is shown until the next one: files that come meanwhile don't change it. */
  let hasFailed = false;
  let running: Promise<void> | undefined;
  let sawContent = hasEntities(world);
  let refused: Refusals = new Map();
  let refusedAt = 0;
  let damaged: Set<string> | undefined;
  /** Generated media that could not be had from where they were made either. */
  const lost = new Set<string>();
  let lastForeignAt = 0;
  /** Changes from another device wait until the person has finished something. */
  let hasToWait = false;
  /** Files on their way, which nobody has to wait for who saves. */
  let transfer: Promise<void> | null = null;
  let progress: SyncStatus | null = null;
  let hasFilesLeft = false;
  /** Something came while others were on their way. */
  let hasMoreFiles = false;
  /** Files that the account wouldn't take just now. While somebody else saves without this page they have to wait. */
  let unsent = 0;
  let isToldLater = false;
  /** The state whose files were looked for while somebody else was editing. */
  let lookedOnAt = -1;
  /** When the first change came that no pass has looked at. */
  let changedAt: number | null = null;
  /** The media that the others in the room can have. */
  let givenAt = -1;
  /** Those that the last pass began with, whatever became of it. */
  let triedAt = -1;
  let lookedAt = 0;
  let isToldGone = false;

  const untilNextLook = () => {
    if (document.visibilityState === "hidden") return LOOK_WHILE_HIDDEN_MS;
    return Date.now() - lastForeignAt < SHARED_MS ? LOOK_WHILE_SHARED_MS : SYNC_POLL_MS;
  };

  /** What can't reach the account just now would hold the person for nothing. */
  function noteWhetherSaveIsDue() {
    const status = syncStatus();
    const isHeldUp =
      status.kind === "local"
        ? status.reason !== "draft"
        : ["offline", "failed", "deleted", "locked"].includes(status.kind);
    setSaveDue(currentUser() !== null && !isHeldUp && countEdits() !== savedEdits);
  }

  const areFilesDue = () => isToldLater || ((hasFilesLeft || unsent > 0) && !transfer);

  const schedule = (delay: number) => {
    clearTimeout(timer);
    if (!signal.aborted) {
      timer = setTimeout(() => {
        running = run();
      }, delay);
    }
  };

  function summarize() {
    if (progress) return void setSyncStatus(progress);
    if (unsent > 0) return void setSyncStatus({ kind: "uploading", done: 0, total: unsent });
    const missing = new Map<string, string>();
    let awaited = 0;
    for (const { id, velkGap } of world.assets.values()) {
      const reason = refused.get(id) ?? velkGap?.reason;
      if (velkGap && roomLink().isAwaited(id)) awaited++;
      else if (reason) missing.set(id, reason);
    }
    if (awaited > 0) return void setSyncStatus({ kind: "loading", done: 0, total: awaited });
    // What is missing is known once it has been looked for.
    if (transfer && missing.size > 0) setSyncStatus({ kind: "loading", done: 0, total: missing.size });
    else setSyncStatus({ kind: "saved", at: Date.now(), missing });
  }

  /** Brings files to the account and from there, while the person goes on working and saving. */
  async function moveFiles(saved: DocumentSnapshot | null) {
    const tell = (kind: "uploading" | "loading") => (done: number, total: number) => {
      progress = { kind, done, total };
      if (!isRunning && !hasFailed) setSyncStatus(progress);
    };
    if (saved) {
      const answer = await uploadFiles(world.assets, saved, refused, tell("uploading"), signal);
      if (answer.hasNews) roomLink().noteUpload();
      unsent = answer.left;
      hasFilesLeft ||= unsent > 0;
      await noteWaitingFiles(world.assets, saved, refused);
      // The document has to tell the other devices where they are, or why they aren't there.
      if (answer.hasNews) isToldLater = true;
    }
    damaged ??= await findDamagedFiles(world);
    await fillFiles(world, damaged, refused, tell("loading"), signal);
    await restoreGeneratedFiles(world, damaged, lost, signal);
  }

  /** Without a saved document, only from there. */
  function startTransfer(saved: DocumentSnapshot | null) {
    if (transfer) {
      hasFilesLeft = hasMoreFiles = true;
      return;
    }
    hasFilesLeft = hasMoreFiles = false;
    transfer = moveFiles(saved)
      .catch((error) => {
        hasFilesLeft = true;
        if (!signal.aborted) console.warn("[velk/cloud] files could not be moved", error);
      })
      .finally(() => {
        transfer = progress = null;
        // The first pass, which is due in a moment, has yet to find out whether anything is saved.
        if (signal.aborted || triedAt < 0) return;
        const isOffline = hasFilesLeft && !navigator.onLine;
        if (!isRunning && isOffline) setSyncStatus({ kind: "offline" });
        else if (!isRunning && !hasFailed) summarize();
        if (isToldLater || hasMoreFiles) schedule(0);
        // A change that waits for its save doesn't wait longer for that.
        else if (hasFilesLeft && changedAt === null) schedule(SYNC_RETRY_MS);
      });
  }

  /** What others did with the project as a whole: they may have renamed, moved or deleted it. */
  async function lookAtProject(): Promise<CloudProject | null> {
    const head = await fetchCloudHead(projectId, signal);
    setIsOfTeam(!!head?.team_id);
    if (head) await takeOverProjectName(head);
    return head;
  }

  async function lookAtOthersProject(): Promise<CloudProject> {
    const head = await lookAtProject();
    if (!head) throw new StudioApiError("deleted", "This project was deleted on another device");
    return head;
  }

  /** Answers after how long to look again. */
  async function runSyncPass(): Promise<number> {
    // Reading the project again every second would disturb whoever is at work.
    if (hasToWait && isOccupied()) return WAIT_MS;
    hasToWait = false;
    const userId = currentUser()?.id;
    const stayLocal = (reason: Extract<SyncStatus, { kind: "local" }>["reason"]) => {
      setSyncStatus({ kind: "local", reason });
      return SYNC_POLL_MS;
    };
    if (!userId) return stayLocal("signed-out");
    if (!(await getProjectEntry(projectId))) return stayLocal("draft");
    const state = await getSyncState(projectId);
    if (state?.userId !== userId) return stayLocal(state?.userId ? "other-account" : "no-account");
    if (world.background !== background) {
      background = world.background;
      revision++;
    }
    if (isLiveSessionActive()) return giveFiles(userId);
    if (isReadOnlyHere()) return lookOn(userId, state);
    const isRetryDue = refused.size > 0 && Date.now() - refusedAt > REFUSALS_LAST_MS;
    if (revision === savedRevision && !isRetryDue && !areFilesDue()) {
      const head = await lookAtProject();
      if (head && head.version === state.syncedVersion && head.doc_sha256 === state.syncedHash) {
        await savePicture(projectId, userId);
        return untilNextLook();
      }
    }
    isToldLater = false;
    sawContent ||= hasEntities(world);
    const before = revision;
    const media = assetsRevision(world);
    const editsBefore = countEdits();
    const savedFrom = Date.now();
    const copies = copiesOfOpenProject(userId);
    // Files that come in change the project, too, and nobody has to save them.
    if (editsBefore !== savedEdits && syncStatus().kind !== "waiting") setSyncStatus({ kind: "saving" });
    await queue.flush();
    await worldState.flush();
    if (queue.writeError) throw queue.writeError;

    const outcome = await saveThere(copies, sawContent, savedFrom);
    if (signal.aborted) return SYNC_POLL_MS;
    if (outcome.kind === "empty") return stayLocal("empty");
    // Nothing of what the person does just now may get lost on the way.
    if (outcome.kind === "behind") return revision === before ? takeOver(copies) : SYNC_DEBOUNCE_MS;
    savedEdits = editsBefore;
    savedRevision = before;
    roomLink().noteSave();
    if (Date.now() - refusedAt > REFUSALS_LAST_MS) {
      refused = new Map();
      lost.clear();
      refusedAt = Date.now();
    }
    await noteWaitingFiles(world.assets, outcome.local, refused);
    startTransfer(outcome.local);
    givenAt = media;
    if (revision !== before) return SYNC_DEBOUNCE_MS;
    summarize();
    return untilNextLook();
  }

  /** Somebody else in the room saves all layers. The account needs the files that the person adds here. */
  async function giveFiles(userId: string): Promise<number> {
    savedEdits = countEdits();
    // They come here after each change of anybody.
    if (Date.now() - lookedAt >= SYNC_POLL_MS) {
      await lookAtOthersProject();
      lookedAt = Date.now();
    }
    const media = assetsRevision(world);
    if (media !== givenAt || areFilesDue()) {
      isToldLater = false;
      await queue.flush();
      const local = await copiesOfOpenProject(userId).readLocal();
      await noteWaitingFiles(world.assets, local, refused);
      startTransfer(local);
      givenAt = media;
    }
    summarize();
    return SYNC_POLL_MS;
  }

  /** Takes in what somebody else does. What was made here before waits for the person's next turn. */
  async function lookOn(userId: string, state: ProjectSyncState): Promise<number> {
    const before = revision;
    const head = await lookAtOthersProject();
    const isSame = head.version === state.syncedVersion && head.doc_sha256 === state.syncedHash;
    if (!isSame && revision === before) {
      const delay = await takeOver(copiesOfOpenProject(userId));
      if (hasToWait || delay > 0) return delay;
    }
    // Nothing more is to be done for the same state, unless files could not be had.
    if (lookedOnAt !== revision || (hasFilesLeft && !transfer)) startTransfer(null);
    lookedOnAt = revision;
    summarize();
    return untilNextLook();
  }

  function copiesOfOpenProject(userId: string): ProjectCopies {
    const copies = copiesOfProject(projectId, userId, { signal });
    return {
      ...copies,
      async learnFiles(saved, at) {
        await copies.learnFiles(saved, at);
        await takeOverReasons(world, saved);
      },
    };
  }

  const isOccupied = () => isBusy() || history.isTransacting;

  /** Brings changes from other devices into the open project. */
  async function takeOver(copies: ProjectCopies): Promise<number> {
    hasToWait = isOccupied();
    if (hasToWait) {
      setSyncStatus({ kind: "waiting" });
      return WAIT_MS;
    }
    try {
      const isDone = await takeOverFromAccount(world, copies, {
        signal,
        isOccupied,
        revision: () => revision,
      });
      if (!isDone) return WAIT_MS;
      acceptForeign();
      lastForeignAt = Date.now();
      return 0;
    } catch (error) {
      if (signal.aborted || error instanceof StudioApiError) throw error;
      console.warn("[velk/cloud] changes could not be taken into the open project", error);
      if (hasJustFailedToOpen(projectId)) {
        throw new Error("Changes from another device could not be loaded. Your work is safe on this device.");
      }
      keepPlace(world);
      reopen();
      return SYNC_POLL_MS;
    }
  }

  async function run(): Promise<void> {
    // Who waits for the save waits for the one that is on its way.
    if (isRunning) return running;
    isRunning = true;
    changedAt = null;
    triedAt = assetsRevision(world);
    let delay = SYNC_POLL_MS;
    try {
      delay = await runSyncPass();
      hasFailed = false;
    } catch (error) {
      if (signal.aborted) return;
      hasFailed = true;
      const { status, mayPass } = mapSaveError(error);
      if (status.kind === "failed") console.warn("[velk/cloud] sync failed", error);
      setSyncStatus(status);
      if (status.kind === "deleted" && !isToldGone) {
        isToldGone = true;
        notices.info(
          "This project isn’t in your account any more",
          "What you change here is kept as a copy when you leave it.",
        );
      }
      if (mayPass) delay = SYNC_RETRY_MS;
    } finally {
      isRunning = false;
      if (!signal.aborted) noteWhetherSaveIsDue();
    }
    schedule(delay);
  }

  createEffect(() => {
    void [history.undoCount, history.redoCount, queue.hasSaved(), currentUser()?.id];
    void [assetsRevision(world), folders.all(), isLiveSessionActive(), liveEditsRevision()];
    revision++;
    // What counts the edits hears of them after this.
    queueMicrotask(() => signal.aborted || noteWhetherSaveIsDue());
    if (isRunning) return;
    changedAt ??= Date.now();
    const areFilesAwaited = assetsRevision(world) !== triedAt && untrack(allPeers).length > 0;
    const delayMs = areFilesAwaited || isLiveSessionActive() ? LIVE_UPLOAD_MS : SYNC_DEBOUNCE_MS;
    const longestMs = areFilesAwaited ? LIVE_UPLOAD_MS : CROWD_WAITS_MS;
    schedule(Math.min(delayMs, Math.max(0, changedAt + longestMs - Date.now())));
  });
  setSaver(async (retried) => {
    await running;
    if (retried && refused.delete(retried)) revision++;
    clearTimeout(timer);
    await (running = run());
    if (retried) await transfer;
  });
  /** On a new device layers are empty until their files are here: these don't wait for the first save. */
  async function fetchLackingFiles() {
    if (![...world.assets.values()].some(({ velkGap }) => velkGap)) return;
    const ownerId = (await getSyncState(projectId))?.userId;
    if (ownerId && ownerId === currentUser()?.id && !signal.aborted) startTransfer(null);
  }
  // The first save looks for them again.
  fetchLackingFiles().catch(() => {});
  const lookNow = () => document.visibilityState === "visible" && !isRunning && schedule(0);
  addEventListener("online", lookNow);
  addEventListener("focus", lookNow);
  document.addEventListener("visibilitychange", lookNow);
  onCleanup(() => {
    closing.abort();
    clearTimeout(timer);
    setSaver(null);
    saveClosedProjectsSoon();
    removeEventListener("online", lookNow);
    removeEventListener("focus", lookNow);
    document.removeEventListener("visibilitychange", lookNow);
    setSyncStatus({ kind: "local", reason: "draft" });
    setSaveDue(false);
    setIsOfTeam(false);
  });
}

import { assetsRevision } from "@document/sources";
import { getSyncState, type ProjectStore } from "@document/store";
import type { EditorWorld } from "@document/world/core";
import { notices } from "@ground/page";
import { createFolderTree } from "@picture/media/import";
import { currentUser } from "@service/session";
import { createEffect, onCleanup, untrack } from "solid-js";
import { allPeers } from "../live/presence";
import { isLiveSessionActive, liveEditsRevision } from "../live/state";
import { saveClosedProjectsSoon } from "./closed";
import { createFileTransfer } from "./file-transfer";
import { returnToPlace } from "./keep-place";
import { createRounds } from "./rounds";
import { mapSaveError } from "./save-error";
import { isOfTeamNow, type SyncStatus, setSaveDue, setSaver, setSyncStatus } from "./status";
import { createSyncPass, type Surroundings, SYNC_DEBOUNCE_MS, SYNC_POLL_MS } from "./sync-pass";

/** The others wait for files that somebody adds before their eyes. Several come one after the other. */
const LIVE_UPLOAD_MS = 300;
/** Several people leave no pause between their changes: these wait no longer than this. */
const CROWD_WAITS_MS = 15_000;
const SYNC_RETRY_MS = 10_000;

/**
 * Saves the open project to the account of whoever is signed in, a moment after each change, and looks for changes from
 * other devices. Belongs to the calling owner.
 */
export function SyncController(world: EditorWorld, surroundings: Surroundings): void {
  const { projectId, history } = world;
  returnToPlace(world);
  const { queue } = world.store as ProjectStore;
  const folders = createFolderTree(world);
  const closing = new AbortController();
  const { signal } = closing;
  /** Why nothing reaches the account just now. It is shown until a pass finds otherwise, whatever becomes of files. */
  let obstacle: SyncStatus | null = null;
  /** The media when the last pass began. */
  let mediaSeen = -1;
  let isToldGone = false;

  function tell(found: SyncStatus | null) {
    obstacle = found;
    setSyncStatus(found ?? files.status);
  }

  const files = createFileTransfer(world, signal, {
    onProgress: () => rounds.running || obstacle || setSyncStatus(files.status),
    onEnd(goOn) {
      // The first pass, which is due in a moment, has yet to find out whether anything is saved.
      if (mediaSeen < 0) return;
      if (!rounds.running && goOn && !navigator.onLine) tell({ kind: "offline" });
      else if (!rounds.running && !obstacle) tell(null);
      if (goOn === "now") rounds.later(0);
      // A change that waits for its save doesn't wait longer for that.
      else if (goOn && !rounds.isAwaited) rounds.later(SYNC_RETRY_MS);
    },
  });
  const { runSyncPass, noteChange, forgetRefusal, hasEdits } = createSyncPass(world, {
    ...surroundings,
    ...{ files, signal },
    onSaving() {
      if (obstacle?.kind === "waiting") return;
      obstacle = null;
      setSyncStatus({ kind: "saving" });
    },
  });

  const rounds = createRounds(async () => {
    mediaSeen = assetsRevision(world);
    try {
      const { nextMs, obstacle: found } = await runSyncPass();
      if (found !== undefined && !signal.aborted) tell(found);
      return nextMs;
    } catch (error) {
      return signal.aborted ? SYNC_POLL_MS : tellFailure(error);
    } finally {
      if (!signal.aborted) noteWhetherSaveIsDue();
    }
  });

  /** Answers after how long to try again. */
  function tellFailure(error: unknown): number {
    const { status, mayPass } = mapSaveError(error);
    if (status.kind === "failed") console.warn("[velk/cloud] sync failed", error);
    tell(status);
    // Somebody may be no longer in its team: they hear of that instead.
    if (status.kind === "deleted" && !isToldGone && !isOfTeamNow()) {
      isToldGone = true;
      notices.info(
        "This project isn’t in your account any more",
        "What you change here is kept as a copy when you leave it.",
      );
    }
    return mayPass ? SYNC_RETRY_MS : SYNC_POLL_MS;
  }

  /** What can't reach the account just now would hold the person for nothing. */
  function noteWhetherSaveIsDue() {
    const isOnItsWay = !obstacle || obstacle.kind === "waiting";
    const isDraft = obstacle?.kind === "local" && obstacle.reason === "draft";
    setSaveDue(currentUser() !== null && (isOnItsWay || isDraft) && hasEdits());
  }

  createEffect(() => {
    void [history.undoCount, history.redoCount, queue.hasSaved(), currentUser()?.id];
    void [assetsRevision(world), folders.all(), isLiveSessionActive(), liveEditsRevision()];
    noteChange();
    // What counts the edits hears of them after this.
    queueMicrotask(() => signal.aborted || noteWhetherSaveIsDue());
    const areFilesAwaited = assetsRevision(world) !== mediaSeen && untrack(allPeers).length > 0;
    const delayMs = areFilesAwaited || isLiveSessionActive() ? LIVE_UPLOAD_MS : SYNC_DEBOUNCE_MS;
    rounds.afterPause(delayMs, areFilesAwaited ? LIVE_UPLOAD_MS : CROWD_WAITS_MS);
  });
  setSaver(async (retried) => {
    await rounds.running;
    forgetRefusal();
    if (retried && files.retry(retried)) noteChange();
    await rounds.now();
    if (retried) await files.settled();
  });
  /** On a new device layers are empty until their files are here: these don't wait for the first save. */
  async function fetchLackingFiles() {
    if (![...world.assets.values()].some(({ velkGap }) => velkGap)) return;
    const ownerId = (await getSyncState(projectId))?.userId;
    if (ownerId && ownerId === currentUser()?.id && !signal.aborted) files.fetch();
  }
  // The first save looks for them again.
  fetchLackingFiles().catch(() => {});
  const lookNow = () => document.visibilityState === "visible" && !rounds.running && rounds.later(0);
  const comeBack = () => {
    files.retryDownloads();
    lookNow();
  };
  addEventListener("online", comeBack);
  addEventListener("focus", lookNow);
  document.addEventListener("visibilitychange", lookNow);
  onCleanup(() => {
    closing.abort();
    rounds.stop();
    setSaver(null);
    saveClosedProjectsSoon();
    removeEventListener("online", comeBack);
    removeEventListener("focus", lookNow);
    document.removeEventListener("visibilitychange", lookNow);
    setSyncStatus({ kind: "local", reason: "draft" });
    setSaveDue(false);
  });
}

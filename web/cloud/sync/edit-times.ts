import { assetsRevision } from "@document/sources";
import { canonicalText, noteProjectEdited, travellingGround } from "@document/store";
import type { EditorWorld } from "@document/world/core";
import { createFolderTree } from "@picture/media/import";
import { createEffect, createMemo, on, onCleanup } from "solid-js";
import { isLiveSessionActive, liveEditsRevision } from "../live/state";

/** Programs and transcripts come with what they belong to. */
const FOLLOWERS = new Set(["SCRIPT", "TRANSCRIPT"]);

/** What the person can change of media and folders. A file that arrives or leaves is no change of theirs. */
function mediaFingerprint(world: EditorWorld): string {
  const assets = [...world.assets.values()]
    .filter(({ type }) => !FOLLOWERS.has(type))
    .map(({ handle: _handle, directoryHandle: _directory, velkGap: _gap, ...record }) => record);
  return [...assets, ...world.folders.values()].map(canonicalText).sort().join("\n");
}

/**
 * Notes when the person changed the project: it tells whether there is something to save, and whose change holds where
 * two devices made one. `acceptForeign` is for changes that somebody else made. Belongs to the calling owner.
 */
export function noteEditTimes(world: EditorWorld): { countEdits(): number; acceptForeign(): void } {
  const { history, projectId } = world;
  let count = 0;
  const note = () => {
    count++;
    noteProjectEdited(projectId, Date.now()).catch(() => {});
  };
  // Some clicks end a transaction and change nothing.
  const step = createMemo(() => {
    void history.undoCount;
    return history.newestSerial;
  });
  createEffect(on(step, note, { defer: true }));
  // Whoever saves for the others has their changes to save.
  createEffect(on(liveEditsRevision, () => isLiveSessionActive() || note(), { defer: true }));

  const folders = createFolderTree(world);
  let media = mediaFingerprint(world);
  let ground = travellingGround(world.background);
  // An import changes the list a thousand times, and a new background tells nobody.
  let isMediaStale = false;
  createEffect(
    on([() => assetsRevision(world), folders.all], () => void (isMediaStale = true), { defer: true }),
  );
  const look = () => {
    const [mediaBefore, groundBefore] = [media, ground];
    if (isMediaStale) media = mediaFingerprint(world);
    isMediaStale = false;
    ground = travellingGround(world.background);
    if (media !== mediaBefore || ground !== groundBefore) note();
  };
  document.addEventListener("visibilitychange", look);
  onCleanup(() => {
    document.removeEventListener("visibilitychange", look);
    look();
  });
  return {
    countEdits() {
      look();
      return count;
    },
    acceptForeign() {
      media = mediaFingerprint(world);
      ground = travellingGround(world.background);
      isMediaStale = false;
    },
  };
}

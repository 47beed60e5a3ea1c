import { createFolderTree } from "@engine/media/import";
import { assetsRevision } from "@engine/media/source";
import { canonicalText, noteProjectEdited, travellingGround } from "@engine/store";
import type { EditorWorld } from "@engine/world/core";
import { createEffect, createMemo, on, onCleanup } from "solid-js";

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
 * two devices made one. `noteBackground` looks whether the background was changed, which tells nobody of itself.
 */
export function noteEditTimes(world: EditorWorld): { count(): number; noteBackground(): void } {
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
  const folders = createFolderTree(world);
  const media = createMemo(() => {
    void [assetsRevision(world), folders.all()];
    return mediaFingerprint(world);
  });
  createEffect(on([step, media], note, { defer: true }));

  let ground = travellingGround(world.background);
  const noteBackground = () => {
    const now = travellingGround(world.background);
    if (now !== ground) note();
    ground = now;
  };
  onCleanup(noteBackground);
  return { count: () => count, noteBackground };
}

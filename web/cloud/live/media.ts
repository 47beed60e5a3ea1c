import type { LiveAssetValue } from "@contracts/live-room";
import { assetsRevision } from "@document/sources";
import type { EditorWorld } from "@document/world/core";
import { createFolderTree } from "@picture/media/import";
import { createEffect, createRoot, on, onCleanup } from "solid-js";
import type { LiveAssets } from "./engine-host";
import { createMediaList } from "./media-list";
import { createOthersMedia } from "./others-media";

interface Listener {
  /** The media were looked at for the first time. */
  onReady(): void;
  onChanged(): void;
  /** A file from somebody else is in its place. */
  onFile(): void;
}

/** Gives everybody in the room the project's files, folders and fonts, and puts those of the others in their place. */
export function createLiveMediaShare(world: EditorWorld, { onReady, onChanged, onFile }: Listener) {
  const turns = new Map<string, { count: number; last: Promise<void> }>();
  let closing: AbortController | null = null;
  let stopWatching = () => {};
  const others = createOthersMedia(world, onFile);
  const list = createMediaList(world, {
    ...{ onReady, onChanged, told: others.told },
    signal: () => closing?.signal ?? null,
  });

  return {
    get values() {
      return list.values;
    },
    /** What is changed twice is put in place one after the other, and only as it was last. */
    apply(id: string, value: LiveAssetValue | null) {
      const turn = turns.get(id) ?? { count: 0, last: Promise.resolve() };
      turns.set(id, turn);
      const mine = ++turn.count;
      const signal = closing?.signal ?? AbortSignal.abort();
      const isStale = () => turn.count !== mine || signal.aborted;
      turn.last = turn.last
        .then(() => (isStale() ? undefined : others.put(id, value, isStale, signal)))
        .catch((error) => {
          if (!isStale()) console.warn("[velk/live-media] could not put a teammate’s file in place", error);
        });
      return turn.last;
    },
    start() {
      if (closing) return;
      closing = new AbortController();
      stopWatching = createRoot((dispose) => {
        const folders = createFolderTree(world);
        createEffect(on([() => assetsRevision(world), folders.all], list.refreshSoon));
        onCleanup(world.history.velkOnReplayed(others.returnNeeded));
        return dispose;
      });
      void list.refresh();
    },
    stop() {
      closing?.abort();
      closing = null;
      list.clear();
      stopWatching();
    },
    refreshSoon: list.refreshSoon,
    isAwaited: others.isAwaited,
  } satisfies LiveAssets & Record<string, unknown>;
}

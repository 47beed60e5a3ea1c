import { type AssetRecord, mediaDurationOf, mediaRevision, readAssetFile } from "@engine/media/source";
import type { EditorWorld } from "@engine/world/core";
import { createEffect, createResource, createSignal, on, onCleanup } from "solid-js";

/**
 * Shows and plays one file of a project. `address` is null while the file is read, and when it can't be; the handlers
 * go to the audio or video element that plays it.
 */
export function createFilePlayer(world: EditorWorld, asset: () => AssetRecord) {
  const [duration, setDuration] = createSignal(0);
  const [time, setTime] = createSignal(0);
  const [isPlaying, setPlaying] = createSignal(false);
  let player: HTMLMediaElement | undefined;
  let request = 0;
  const [address] = createResource(
    () => `${asset().id}:${mediaRevision(world)}`,
    async (): Promise<string | null> => {
      const file = await readAssetFile(asset()).catch(() => null);
      return file && URL.createObjectURL(file);
    },
    { initialValue: null },
  );
  createEffect(
    on(address, (_, before) => {
      if (before) URL.revokeObjectURL(before);
    }),
  );
  onCleanup(() => {
    cancelAnimationFrame(request);
    if (address.latest) URL.revokeObjectURL(address.latest);
  });

  const follow = () => {
    cancelAnimationFrame(request);
    if (!player || player.paused) return;
    setTime(player.currentTime);
    request = requestAnimationFrame(follow);
  };
  return {
    address: () => address.latest,
    duration,
    time,
    isPlaying,
    toggle() {
      if (!player?.paused) player?.pause();
      else
        player.play().catch(() => {
          // It stays paused, and the button says so.
        });
    },
    seek(seconds: number) {
      if (!player) return;
      player.pause();
      player.currentTime = seconds;
      setTime(seconds);
    },
    handlers: {
      ref: (element: HTMLMediaElement) => {
        player = element;
      },
      onTimeUpdate: () => setTime(player?.currentTime ?? 0),
      onLoadedMetadata: () => setDuration(mediaDurationOf(asset(), player)),
      onPlay: () => {
        setPlaying(true);
        follow();
      },
      onPause: () => setPlaying(false),
      onEnded: () => setPlaying(false),
    },
  };
}

/*
 * Sets up what the films of a page share and decides when they may play unasked. Changes of
 * visibility or of the motion setting update one signal, and an effect passes it on to the pool.
 * It has to be created under a Solid owner, whose cleanup removes the listeners.
 */
import { connectionOf } from "@ground/page/connection";
import { type Accessor, createEffect, createSignal, onCleanup } from "solid-js";
import type { MediaItem } from "../client/record";
import { sharedInOrvel } from "../root/context";
import { HLS_POLICY, type HlsPolicy } from "./hls";
import { createVideoPool, type VideoPool } from "./pool";
import { createPlaybackSession, type PlaybackSession } from "./session";

/** What all films of a page share. */
export interface Films {
  readonly policy: HlsPolicy;
  readonly session: PlaybackSession;
  readonly pool: VideoPool;
  /** Whether films may play that nobody has asked for. */
  readonly isWelcome: Accessor<boolean>;
}

export function createFilms(): Films {
  const pool = createVideoPool();
  const stillness = matchMedia("(prefers-reduced-motion: reduce)");
  const [isWelcome, setWelcome] = createSignal(true);
  // One objection is enough. Where the browser tells nothing of its connection, data saving counts
  // as off.
  const look = () => setWelcome(!document.hidden && !stillness.matches && !connectionOf()?.saveData);
  look();
  createEffect(() => pool.enable(isWelcome()));
  document.addEventListener("visibilitychange", look);
  stillness.addEventListener("change", look);
  // Scroll events of inner elements don't bubble, but capturing on the document hears them too.
  document.addEventListener("scroll", pool.moved, { capture: true, passive: true });
  onCleanup(() => {
    document.removeEventListener("visibilitychange", look);
    stillness.removeEventListener("change", look);
    document.removeEventListener("scroll", pool.moved, { capture: true });
    pool.dispose();
  });
  return { policy: HLS_POLICY, session: createPlaybackSession(), pool, isWelcome };
}
export const useFilms = sharedInOrvel(createFilms);

/** What plays an item, and whether that is a playlist. */
export function filmSource(item: MediaItem): { source: string; isPlaylist: boolean; key: string } {
  // An empty preview address falls back to src as well.
  const source = item.previewUrl || item.src;
  return { source, isPlaylist: !!item.streamUid, key: `${item.id} ${source}` };
}

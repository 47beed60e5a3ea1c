import { type Accessor, createEffect, createSignal, onCleanup } from "solid-js";
import { sharedInOrvel } from "../../app/context";
import type { MediaItem } from "../../client/record";
import { connectionOf } from "../sources";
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
  const look = () => setWelcome(!document.hidden && !stillness.matches && !connectionOf()?.saveData);
  look();
  createEffect(() => pool.enable(isWelcome()));
  document.addEventListener("visibilitychange", look);
  stillness.addEventListener("change", look);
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

const [localFilms, setLocalFilms] = createSignal<ReadonlyMap<string, string>>(new Map());
/** The address of a film that this page has just uploaded, for as long as the service works on it. */
export const localFilm = (id: string): string | undefined => localFilms().get(id);
/** Without an address the film is played from the service again. */
export function setLocalFilm(id: string, address?: string): void {
  setLocalFilms((before) => {
    const films = new Map(before);
    if (address) films.set(id, address);
    else films.delete(id);
    return films;
  });
}

/** What plays an item, and whether that is a playlist. */
export function filmSource(item: MediaItem): { source: string; isPlaylist: boolean; key: string } {
  const local = localFilm(item.id);
  const source = local ?? (item.previewUrl || item.src);
  return { source, isPlaylist: !local && !!item.streamUid, key: `${item.id} ${source}` };
}

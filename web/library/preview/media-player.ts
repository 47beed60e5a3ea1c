import { createSignal, onCleanup } from "solid-js";

const lengthOf = ({ duration }: HTMLMediaElement) => (Number.isFinite(duration) ? duration : 0);

/** How an audio or video element stands, for the controls beside it. `durationOf` knows better where the file doesn't. */
export function createMediaPlayer(durationOf: (element: HTMLMediaElement) => number = lengthOf) {
  const [duration, setDuration] = createSignal(0);
  const [time, setTime] = createSignal(0);
  const [isPlaying, setPlaying] = createSignal(false);
  let player: HTMLMediaElement | null = null;
  let listeners: AbortController | undefined;
  let request = 0;

  // The element itself tells its time too rarely for a bar that moves.
  const follow = () => {
    cancelAnimationFrame(request);
    if (!player || player.paused) return;
    setTime(player.currentTime);
    request = requestAnimationFrame(follow);
  };
  const update = () => {
    if (!player) return;
    setTime(player.currentTime);
    setPlaying(!player.paused && !player.ended);
    if (player.readyState > 0) setDuration(durationOf(player));
    follow();
  };

  /** Follows another element, or none. */
  const attach = (element: HTMLMediaElement | null) => {
    listeners?.abort();
    cancelAnimationFrame(request);
    player = element;
    setDuration(0);
    setTime(0);
    setPlaying(false);
    if (!element) return;
    listeners = new AbortController();
    for (const event of ["timeupdate", "loadedmetadata", "play", "pause", "ended"]) {
      element.addEventListener(event, update, { signal: listeners.signal });
    }
    update();
  };
  onCleanup(() => attach(null));

  return {
    duration,
    time,
    isPlaying,
    attach,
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
  };
}

export type MediaPlayer = ReturnType<typeof createMediaPlayer>;

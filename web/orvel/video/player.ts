/*
 * Plays one source at a time in a given video element, and tells its state through signals. An
 * effect ends the run at hand and calls `start` when the source, its kind, the awaiting flag or
 * `attempt` changes; a second one follows visibility. `start` puts its own closures into `onFault`
 * and `end`, so timers and cleanup reach the current run. `isWanted` holds what the person wants,
 * apart from what the element is doing, and a session, if given, carries place and wish from one
 * run to a later one.
 */
import { type Accessor, createEffect, createSignal, on, onCleanup, untrack } from "solid-js";
import type { HlsPolicy, PlaylistPlayer } from "./hls";
import type { PlaybackSession, PlaybackSnapshot } from "./session";

const PLAYLIST = "application/vnd.apple.mpegurl";
const VOLUME = 0.42;
const STALL_MS = 15_000;
/** A place at the very end would end the film at once. */
const BEFORE_END_S = 0.05;
const FAILED = "Could not play this video. Try again.";

export interface VideoPlayerOptions {
  /** Empty while there is none. */
  source: Accessor<string>;
  /** Whether the source is a playlist. */
  hls: Accessor<boolean>;
  /** The source is still being found out. */
  awaiting?: Accessor<boolean>;
  /** A film that nobody sees rests. */
  visible: Accessor<boolean>;
  policy: HlsPolicy;
  session?: PlaybackSession;
  /** Under what the session remembers it; the source itself otherwise. */
  key?: Accessor<string>;
}

/** Plays a source in a video element for as long as the owner lives, and goes on where the film was. */
export function createVideoPlayer(video: HTMLVideoElement, options: VideoPlayerOptions) {
  const { policy, session } = options;
  const visible = () => untrack(options.visible);
  const [paused, setPaused] = createSignal(true);
  const [muted, setMuted] = createSignal(true);
  const [pending, setPending] = createSignal(true);
  const [error, setError] = createSignal("");
  const [progress, setProgress] = createSignal(0);
  const [duration, setDuration] = createSignal(0);
  // The number itself means nothing; a change starts the same source again.
  const [attempt, setAttempt] = createSignal(0);
  const startAgain = () => setAttempt((count) => count + 1);

  /** Whether the film is to play whenever it can. */
  let isWanted = true;
  let isAttached = false;
  let lastSource: string | undefined;
  let hasNativeFailed = false;
  // Hands the place from a failed native run to the next one, and goes before the session's.
  let resume: PlaybackSnapshot | null = null;
  let playlist: PlaylistPlayer | null = null;
  let stall: ReturnType<typeof setTimeout> | undefined;
  let onFault = () => {};
  let end = () => {};

  const hasDuration = () => Number.isFinite(video.duration) && video.duration > 0;
  const setSound = () => {
    video.muted = untrack(muted);
    video.volume = untrack(muted) ? 0 : VOLUME;
  };
  const calm = () => clearTimeout(stall);
  // Each call starts the time anew. `onFault` is looked up when the time is over, so it is that of
  // the run then at hand.
  function watchForStall(): void {
    calm();
    if (visible()) stall = setTimeout(() => onFault(), STALL_MS);
  }
  function tryToPlay(): void {
    if (!isAttached || !isWanted || !visible() || untrack(error)) return;
    video.play().catch(({ name }: Error) => {
      // Whatever else went wrong is told by an event.
      if (name !== "NotAllowedError" || !isAttached || !isWanted || !visible()) return;
      // The browser wants a press before it plays. That counts as a pause: no stall is told, and
      // the next `toggle` plays.
      calm();
      setPaused(true);
      setPending(false);
      isWanted = false;
    });
  }

  function start(source: string, isPlaylist: boolean, isAwaiting: boolean): void {
    // A retry keeps the source, so a browser that has failed at a playlist isn't asked again.
    if (source !== lastSource) {
      hasNativeFailed = false;
      resume = null;
      lastSource = source;
    }
    const isNative = isPlaylist && !hasNativeFailed && policy.nativeHls && video.canPlayType(PLAYLIST) !== "";
    const run = new AbortController();
    const { signal } = run;
    const key = untrack(() => options.key?.()) ?? source;
    // Taken once a run: when the session is cleared meanwhile, `write` refuses what this run still
    // saves.
    const since = session?.generation() ?? 0;
    const from = resume ?? session?.read(key);
    let isRestored = false;

    isWanted = from?.playing ?? true;
    setDuration(from?.duration ?? 0);
    setPending(true);
    setError("");
    setProgress(0);
    setPaused(true);
    setSound();

    const save = () => {
      // Before the old place is set, the element stands at its beginning, which would overwrite
      // what is remembered.
      if (!isRestored || !isAttached) return;
      session?.write(key, { time: video.currentTime, playing: isWanted, duration: video.duration }, since);
    };
    function applyDuration(): void {
      if (!hasDuration()) return;
      setDuration(video.duration);
      if (isRestored) return;
      isRestored = true;
      // A film of 12 seconds left at 12 goes on at 11.95.
      if (from?.time) video.currentTime = Math.max(0, Math.min(from.time, video.duration - BEFORE_END_S));
      resume = null;
    }
    function fail(): void {
      end();
      setPending(false);
      setPaused(true);
      setError(FAILED);
    }
    // A playlist that the browser can't play gets a second run with the library. `resume` is
    // filled before `startAgain`, as that run reads it; a fault before the place was set takes the
    // remembered one, not 0.
    onFault = () => {
      if (!isNative) return fail();
      hasNativeFailed = true;
      const time = isRestored ? video.currentTime : (from?.time ?? 0);
      resume = {
        time: Number.isFinite(time) ? time : 0,
        playing: isWanted,
        duration: untrack(duration),
      };
      startAgain();
    };
    // Becomes a no-op first, so a second call does nothing. The place is saved while the element
    // still has it, and the listeners go before `pause` and `load`, whose events would otherwise
    // change the next run's signals.
    end = () => {
      end = () => {};
      onFault = () => {};
      save();
      run.abort();
      calm();
      isAttached = false;
      playlist?.destroy();
      playlist = null;
      video.pause();
      // Only so does a browser let go of what it has loaded.
      video.removeAttribute("src");
      video.load();
    };

    const listen = (name: keyof HTMLMediaElementEventMap, act: () => void) =>
      video.addEventListener(name, act, { signal });
    listen("canplay", () => {
      applyDuration();
      calm();
      setPending(false);
      tryToPlay();
    });
    listen("playing", () => {
      if (!isWanted || !visible()) return video.pause();
      calm();
      setPending(false);
      setPaused(false);
    });
    listen("pause", () => setPaused(true));
    listen("waiting", () => {
      if (!isWanted) return;
      setPending(true);
      watchForStall();
    });
    listen("error", () => onFault());
    for (const name of ["timeupdate", "loadedmetadata", "durationchange"] as const) {
      listen(name, () => {
        applyDuration();
        save();
        const share = hasDuration() ? video.currentTime / video.duration : 0;
        setProgress(100 * Math.min(1, Math.max(0, share)));
      });
    }

    if (!source) {
      if (!isAwaiting) fail();
      return;
    }
    watchForStall();
    if (!isPlaylist || isNative) {
      video.src = source;
      isAttached = true;
      tryToPlay();
      return;
    }
    policy.loadHls().then(
      (attach) => {
        // The run may have ended while the library was fetched; the element is then no longer its
        // own.
        if (signal.aborted) return;
        playlist = attach(video, source, () => !signal.aborted && onFault());
        isAttached = true;
        if (visible()) tryToPlay();
        else playlist.stopLoad();
      },
      () => !signal.aborted && onFault(),
    );
  }

  createEffect(
    on([options.source, options.hls, () => !!options.awaiting?.(), attempt], ([source, hls, awaiting]) => {
      end();
      start(source, hls, awaiting);
    }),
  );
  createEffect(
    on(
      options.visible,
      (isVisible) => {
        if (isVisible) {
          playlist?.startLoad();
          if (untrack(pending) && isAttached) watchForStall();
          tryToPlay();
        } else {
          calm();
          // `isWanted` stays as it was, so the film goes on by itself when it is seen again.
          video.pause();
          playlist?.stopLoad();
        }
      },
      { defer: true },
    ),
  );
  onCleanup(() => end());

  return {
    paused,
    muted,
    pending,
    error,
    /** In percent of the duration. */
    progress,
    duration,
    toggle(): void {
      if (error()) return;
      isWanted = video.paused;
      if (isWanted) tryToPlay();
      else {
        calm();
        video.pause();
        setPending(false);
      }
    },
    sound(): void {
      setMuted((isMuted) => !isMuted);
      setSound();
    },
    retry: () => void (error() && startAgain()),
    seek(percent: number): void {
      if (!hasDuration()) return;
      const share = Math.min(100, Math.max(0, percent)) / 100;
      // In a film of 12 seconds, 50 leads to 6 and 100 to 11.95; the bound at 0 serves films
      // shorter than the margin.
      video.currentTime = Math.min(share * video.duration, Math.max(0, video.duration - BEFORE_END_S));
      // A browser tells of it only once it shows the picture there.
      setProgress(100 * share);
    },
  };
}

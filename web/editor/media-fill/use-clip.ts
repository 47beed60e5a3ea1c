/*
 * Ties a video element to signals that a player's controls can read, and keeps playback within a
 * trimmed range. The element comes in through the returned handlers, its metadata gives the
 * duration, and the first loaded data moves it to the start of the range. While it plays, a loop
 * that runs once per animation frame copies the time out and jumps back when the range is left.
 */
import { type AssetRecord, mediaDurationOf } from "@document/sources";
import { createEffect, createSignal, on, onCleanup } from "solid-js";

/** The part of a film that plays, in seconds. With segments the whole film is at hand. */
export interface PlaybackTrim {
  in?: number;
  out?: number;
  segments?: readonly unknown[];
}

/** The film jumps back only from this far before its start: a seek may land a little early. */
const EARLY_SECONDS = 0.25;
const LAST_FRAME_SECONDS = 0.033;

/** Plays a film inside its trimmed part. */
export function useClip(options: {
  asset: () => AssetRecord;
  trim: () => PlaybackTrim | undefined;
  previewSeek: () => { seq: number; at: number } | undefined;
}) {
  const [element, setElement] = createSignal<HTMLVideoElement>();
  const [paused, setPaused] = createSignal(true);
  const [time, setTime] = createSignal(0);
  const [duration, setDuration] = createSignal(0);
  let frame = 0;
  onCleanup(() => cancelAnimationFrame(frame));

  const bounds = () => {
    const trim = options.trim();
    // The duration is 0 until the metadata arrives; an endless range then keeps the end check from
    // firing at once.
    const end = duration() || Number.POSITIVE_INFINITY;
    return trim?.segments?.length ? { from: 0, to: end } : { from: trim?.in ?? 0, to: trim?.out ?? end };
  };
  const seek = (to: number) => {
    const video = element();
    if (!video) return;
    video.currentTime = to;
    setTime(to);
  };
  const follow = () => {
    const video = element();
    if (!video || video.paused) return;
    const { from, to } = bounds();
    const now = video.currentTime;
    // Only an end before the film's own end loops here. With a trim of 2 to 5 in a 10-second film,
    // 5.01 goes back to 2, while 1.9 plays on, since the lower limit is 1.75.
    const hasEnded = now >= to && to < (duration() || Number.POSITIVE_INFINITY);
    if (now < from - EARLY_SECONDS || hasEnded) seek(from);
    else setTime(now);
    frame = requestAnimationFrame(follow);
  };

  createEffect(
    on(options.previewSeek, (request) => {
      if (!request || !duration()) return;
      element()?.pause();
      // Stops short of the very end, so a request for 12 in a 10-second film goes to 9.967.
      seek(Math.max(0, Math.min(request.at, duration() - LAST_FRAME_SECONDS)));
    }),
  );

  return {
    paused,
    time,
    duration,
    toggle() {
      const video = element();
      if (!video) return;
      if (!video.paused) {
        video.pause();
        return;
      }
      const { from, to } = bounds();
      if (video.currentTime < from || video.currentTime >= to) seek(from);
      video.play().catch(() => {
        // It stays paused, and the button says so.
      });
    },
    seek(to: number) {
      element()?.pause();
      seek(to);
    },
    handlers: {
      ref: setElement,
      onLoadedMetadata: () => setDuration(mediaDurationOf(options.asset(), element())),
      onLoadedData: () => {
        if (bounds().from > 0) seek(bounds().from);
      },
      onPlay: () => {
        setPaused(false);
        // A frame still waiting is cancelled first, or two loops would run side by side.
        cancelAnimationFrame(frame);
        follow();
      },
      onPause: () => {
        setPaused(true);
        cancelAnimationFrame(frame);
      },
      onSeeked: () => setTime(element()?.currentTime ?? 0),
    },
  };
}

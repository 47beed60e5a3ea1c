import { clamp } from "@ground/basics";
import type { RecorderSession } from "@recorder/session";
import { clampRecordingTrim } from "@templates/families/recording/edit";
import { createMemo, createSignal, onCleanup } from "solid-js";

/** Less of it can't be kept or cut out. */
export const SHORTEST_MS = 100;
/** Films as the recorder leaves them tell no length; whoever jumps behind their end learns it. */
const BEHIND_ANY_END_S = 1e7;

export type TakePlayback = ReturnType<typeof createTakePlayback>;

/** Plays the open take without what was cut out of it. */
export function createTakePlayback({ state }: RecorderSession) {
  const edit = () => state.document!;
  const { id, durationMs } = edit().source;
  /** The film begins a little before the recording. */
  const firstMs = state.takes.find((take) => take.id === id)?.leadMs ?? 0;
  const trim = createMemo(() => clampRecordingTrim(edit()));
  const [nowMs, setNowMs] = createSignal(trim().startMs);
  const [isPlaying, setPlaying] = createSignal(false);
  let video: HTMLVideoElement | undefined;

  const seek = (ms: number) => {
    setNowMs(clamp(ms, firstMs, durationMs));
    if (video) video.currentTime = nowMs() / 1000;
  };
  const pause = () => {
    video?.pause();
    setPlaying(false);
  };
  let frame = 0;
  onCleanup(() => cancelAnimationFrame(frame));
  const follow = () => {
    if (!video || !isPlaying()) return;
    const ms = video.currentTime * 1000;
    const cut = edit().cuts.find(({ startMs, endMs }) => ms >= startMs && ms < endMs);
    if (ms >= trim().endMs || video.ended) {
      pause();
      setNowMs(trim().endMs);
      return;
    }
    if (cut && !video.seeking) seek(Math.min(cut.endMs, trim().endMs));
    else setNowMs(ms);
    frame = requestAnimationFrame(follow);
  };
  return {
    edit,
    firstMs,
    durationMs,
    trim,
    nowMs,
    isPlaying,
    seek,
    pause,
    play() {
      const { startMs, endMs } = trim();
      if (nowMs() < startMs || nowMs() >= endMs - SHORTEST_MS) seek(startMs);
      setPlaying(true);
      void video?.play().then(follow, pause);
    },
    /** Takes the film once the browser knows something of it. */
    show(element: HTMLVideoElement) {
      video = element;
      if (Number.isFinite(element.duration)) return seek(nowMs());
      element.addEventListener("seeked", () => seek(nowMs()), { once: true });
      element.currentTime = BEHIND_ANY_END_S;
    },
  };
}

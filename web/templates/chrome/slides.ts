import { clamp, clampRound, positiveModulo } from "@ground/basics";
import type { Stored } from "../registry/settings";
import { drawnScreenOf } from "./screens";

/** Pictures that a story or a post shows one after another. */

export const MAX_SLIDES = 9;
const DEFAULT_SLIDES = 3;
const DEFAULT_SECONDS = 6;

const numberOf = (value: unknown, fallback: number) =>
  typeof value === "number" && Number.isFinite(value) ? value : fallback;

export const clampStorySlideCount = (count: unknown): number => clampRound(numberOf(count, 1), 1, MAX_SLIDES);

export const wrapIndex = (index: number, count: number): number =>
  count > 0 ? ((index % count) + count) % count : -1;

type SlideKind = "story" | "post";

type SlideParams = Stored<
  | ("device" | "storyFrame" | "homeFrame" | "duration")
  | ("storyCount" | "postCount" | "storyStartAt" | "postStartAt")
  | ("slideLength" | "slideSeconds" | "imageHold")
>;

export const socialSlideCount = (params: SlideParams, kind: SlideKind): number =>
  clampStorySlideCount((kind === "post" ? params.postCount : params.storyCount) ?? DEFAULT_SLIDES);

/** Whether a template shows slides, and of which kind. */
export function socialSlideKind(params: SlideParams): SlideKind | null {
  const screen = drawnScreenOf(params);
  return screen === "story" || screen === "post" ? screen : null;
}

/** Whether slides show for as long as their films, or all equally long. */
export const slideLengthMode = ({ slideLength }: SlideParams): "video" | "equal" =>
  slideLength === "video" ? "video" : "equal";

/** The lengths of slides that follow their films; null where all are as long. */
function ownSeconds(params: SlideParams, count: number): readonly number[] | null {
  const { slideSeconds } = params;
  if (slideLengthMode(params) === "equal" || !Array.isArray(slideSeconds) || slideSeconds.length < count)
    return null;
  const own = slideSeconds.slice(0, count);
  return own.every((seconds) => Number.isFinite(seconds) && seconds > 0) ? own : null;
}

/** How long a slide shows a picture that isn't a film. */
const imageHoldSeconds = ({ imageHold }: SlideParams): number =>
  numberOf(imageHold, 0) > 0 ? clamp(Number(imageHold), 0.5, 20) : 3;

/** How long each slide shows, by the lengths of the films that they show in turn; null stands for a picture. */
export function slideSecondsFromMedia(
  params: SlideParams,
  count: number,
  films: readonly (number | null)[],
): number[] {
  const hold = imageHoldSeconds(params);
  return Array.from(
    { length: count },
    (_, index) => Math.round((films[wrapIndex(index, films.length)] || hold) * 1000) / 1000,
  );
}

/** Whether slides last as long as their films: then nothing else decides how long all of them take. */
export function followsFilms(params: SlideParams): boolean {
  const kind = socialSlideKind(params);
  return kind !== null && ownSeconds(params, socialSlideCount(params, kind)) !== null;
}

export function storyDurationSeconds(params: SlideParams): number {
  const kind = socialSlideKind(params);
  const own = kind && ownSeconds(params, socialSlideCount(params, kind));
  const pinned = kind ? pinnedSlide(params, kind) : 0;
  const seen = pinned ? own?.slice(Math.min(pinned, own.length) - 1).slice(0, 1) : own;
  const total = seen
    ? seen.reduce((sum, seconds) => sum + seconds, 0)
    : numberOf(params.duration, DEFAULT_SECONDS);
  return Math.max(0.1, total);
}

export interface StoryProgress {
  index: number;
  /** How much of it has passed, from 0 to 1. */
  progress: number;
  seconds: number;
}

/** The slide that somebody chose to show all the time, from 1 on; 0 where they change. */
export const pinnedSlide = (params: SlideParams, kind: SlideKind) =>
  Math.max(0, Math.round(numberOf(kind === "post" ? params.postStartAt : params.storyStartAt, 0)));

/** The pictures that slides show: as many as there are, or the one that somebody chose. */
export function shownSlides(params: SlideParams): number | readonly number[] {
  const kind = socialSlideKind(params);
  if (!kind) return Number.POSITIVE_INFINITY;
  const [count, pinned] = [socialSlideCount(params, kind), pinnedSlide(params, kind)];
  return pinned ? [Math.min(pinned, count) - 1] : count;
}

/** When each slide begins and how long it shows: as long as its film, or all equally long. */
function storySlideWindows(params: SlideParams, count: number): { start: number; seconds: number }[] {
  const own = ownSeconds(params, count);
  const each = Math.max(0.001, storyDurationSeconds(params)) / count;
  let end = 0;
  return Array.from({ length: count }, (_, index) => {
    const [start, seconds] = [end, own ? own[index] : each];
    end += seconds;
    return { start, seconds };
  });
}

/** The slide that shows at a second; one that is pinned shows all the time. */
export function slideAtTime(params: SlideParams, kind: SlideKind, time: number): StoryProgress {
  const count = socialSlideCount(params, kind);
  const total = storyDurationSeconds(params);
  const pinned = pinnedSlide(params, kind);
  const now = positiveModulo(time, total);
  if (pinned) return { index: Math.min(pinned, count) - 1, progress: now / total, seconds: total };
  const windows = storySlideWindows(params, count);
  const found = windows.findIndex(({ start, seconds }) => now < start + seconds);
  const index = found < 0 ? count - 1 : found;
  const { start, seconds } = windows[index];
  return { index, progress: clamp((now - start) / seconds, 0, 1), seconds };
}

/** The second of the film in a slot: it begins with its slide, waits for it before, and goes on after. */
export function socialSlotTime(params: SlideParams, slot: number, time: number, slots: number): number {
  const kind = socialSlideKind(params);
  if (!kind || slot >= slots || pinnedSlide(params, kind)) return time;
  // The slides come round again in a clip that is longer than they are.
  const now = positiveModulo(time, storyDurationSeconds(params));
  let [before, isLater] = [-1, false];
  const windows = storySlideWindows(params, socialSlideCount(params, kind));
  for (const { start, seconds } of windows.filter((_, index) => index % slots === slot)) {
    if (now >= start && now < start + seconds) return now - start;
    if (start > now) isLater = true;
    else before = start;
  }
  if (isLater) return 0;
  return before < 0 ? now : now - before;
}

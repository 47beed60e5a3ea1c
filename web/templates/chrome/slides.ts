import { clamp } from "@engine/basics";
import type { TemplateParams } from "@engine/world/templates";

/** Pictures that a story or a post shows one after another. */

export const MAX_SLIDES = 9;
const DEFAULT_SLIDES = 3;
const DEFAULT_SECONDS = 6;

const numberOf = (value: unknown, fallback: number) =>
  typeof value === "number" && Number.isFinite(value) ? value : fallback;

export const clampStorySlideCount = (count: unknown): number =>
  clamp(Math.round(numberOf(count, 1)), 1, MAX_SLIDES);

export const wrapIndex = (index: number, count: number): number =>
  count > 0 ? ((index % count) + count) % count : -1;

type SlideKind = "story" | "post";

export const slideCountOf = (params: TemplateParams, kind: SlideKind): number =>
  clampStorySlideCount((kind === "post" ? params.postCount : params.storyCount) ?? DEFAULT_SLIDES);

/** The lengths of slides that follow their films; null where all are as long. */
function ownSeconds({ slideLength, slideSeconds }: TemplateParams): readonly number[] | null {
  if (slideLength !== "video" || !Array.isArray(slideSeconds) || !slideSeconds.length) return null;
  return slideSeconds.every((seconds) => Number.isFinite(seconds) && seconds > 0) ? slideSeconds : null;
}

export function storyDurationSeconds(params: TemplateParams): number {
  const own = ownSeconds(params);
  const total = own
    ? own.reduce((sum, seconds) => sum + seconds, 0)
    : numberOf(params.duration, DEFAULT_SECONDS);
  return Math.max(0.1, total);
}

export interface Slide {
  index: number;
  /** How much of it has passed, from 0 to 1. */
  progress: number;
  seconds: number;
}

/** The slide that shows at a second; one that is pinned shows all the time. */
export function slideAt(params: TemplateParams, kind: SlideKind, time: number): Slide {
  const count = slideCountOf(params, kind);
  const total = storyDurationSeconds(params);
  const pinned = Math.round(numberOf(kind === "post" ? params.postStartAt : params.storyStartAt, 0));
  const now = ((time % total) + total) % total;
  if (pinned >= 1) return { index: Math.min(pinned, count) - 1, progress: now / total, seconds: total };
  const own = ownSeconds(params);
  const lengths = own?.length === count ? own : Array.from({ length: count }, () => total / count);
  let start = 0;
  for (const [index, seconds] of lengths.entries()) {
    if (now < start + seconds || index === count - 1) {
      return { index, progress: clamp((now - start) / seconds, 0, 1), seconds };
    }
    start += seconds;
  }
  return { index: 0, progress: 0, seconds: total };
}

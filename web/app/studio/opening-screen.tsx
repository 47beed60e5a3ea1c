/*
 * Shows a loading screen with rotating lines of text and, when progress is known, a bar. The
 * module keeps the state of the latest screen in `latest`, outside the component, so a screen that
 * is unmounted and soon mounted again for the same project keeps its line order and its clock. A
 * timer updates `now`, from which the current line is worked out.
 */
import { LivingMark } from "@ui/icons";
import { createSignal, onCleanup, Show } from "solid-js";

const LINE_MS = 2500;
/** A screen that comes back this soon goes on where it was. */
const REMEMBERED_MS = 1500;

export const OPEN_LOADING_LINES = [
  "Pulling keyframes out of the cloud.",
  "Setting every curve to ease-in-out, like you would have anyway.",
  "Nudging one pixel to the left. Now back.",
  "Rendering the preview of the preview.",
  "Aligning to a grid nobody will see.",
  "Renaming Final_v3_FINAL to Final_v4.",
  "Waiting for the bezier handles to agree.",
  "Kerning the loading text.",
  "Making the logo bigger.",
  "Sampling the exact grey from a screenshot of a screenshot.",
  "Making it pop.",
  'Waiting for feedback that says "love it, but".',
];

/**
 * Shuffles a copy, from the end down, swapping each place with a random one at or before it.
 * `random` must stay below 1: with 12 lines and 0.5, the first step swaps index 11 with index 6.
 */
export function shuffleLines<T>(lines: readonly T[], random: () => number = Math.random): T[] {
  const shuffled = [...lines];
  for (let last = shuffled.length - 1; last > 0; last--) {
    const other = Math.floor(random() * (last + 1));
    [shuffled[last], shuffled[other]] = [shuffled[other] as T, shuffled[last] as T];
  }
  return shuffled;
}

interface ScreenState {
  projectId: string;
  startedAt: number;
  lines: string[];
  /**
   * Null while the screen is up, otherwise the time at which it was unmounted.
   */
  hiddenAt: number | null;
}
let latest: ScreenState | undefined;

function stateFor(projectId: string): ScreenState {
  const now = Date.now();
  // Hidden 1000 ms ago, the same project goes on; at exactly 1500 ms it starts anew.
  const goesOn =
    latest?.projectId === projectId && (latest.hiddenAt === null || now - latest.hiddenAt < REMEMBERED_MS);
  if (!latest || !goesOn) {
    latest = { projectId, startedAt: now, lines: shuffleLines(OPEN_LOADING_LINES), hiddenAt: null };
  }
  latest.hiddenAt = null;
  return latest;
}

/** Covers the editor while a project opens. `progress` runs from 0 to 1 where it is known. */
export function OpeningProjectScreen(props: { projectId: string; progress?: number; label?: string }) {
  const state = stateFor(props.projectId);
  // A resumed screen is usually older than this, so it appears at once instead of fading in again.
  const isFresh = Date.now() - state.startedAt < 100;
  const [now, setNow] = createSignal(Date.now());
  const clock = setInterval(() => setNow(Date.now()), 250);
  onCleanup(() => {
    clearInterval(clock);
    if (latest === state) state.hiddenAt = Date.now();
  });
  // After 7000 ms the index is 2, the third line; after 12 lines, at 30 seconds, it returns to the
  // first.
  const line = () => state.lines[Math.floor((now() - state.startedAt) / LINE_MS) % state.lines.length];
  let furthest = 0;
  // The bar never runs backwards: 0.4 after 0.6 still gives 0.6, and 1.2 counts as 1. An undefined
  // or NaN value gives null, which hides the bar.
  const progress = () => {
    if (!Number.isFinite(props.progress)) return null;
    furthest = Math.max(furthest, Math.min(1, props.progress as number));
    return furthest;
  };
  return (
    <div
      role="status"
      aria-label={props.label ?? "Opening project"}
      class="absolute inset-0 z-40 grid place-content-center justify-items-center gap-6 bg-canvas text-muted-foreground"
      classList={{ "animate-appear [animation-delay:150ms] [animation-fill-mode:backwards]": isFresh }}
    >
      <LivingMark class="size-12" />
      <span aria-hidden="true">{line()}</span>
      <Show when={progress() !== null}>
        <span class="h-0.5 w-12 overflow-hidden rounded-full bg-border">
          <span
            class="block h-full origin-left bg-foreground transition-transform duration-300 motion-reduce:transition-none"
            style={{ transform: `scaleX(${progress()})` }}
          />
        </span>
      </Show>
    </div>
  );
}

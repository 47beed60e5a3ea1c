import { EYE, MARK_SPACE, OUTLINE } from "@ui/icons/living-mark";
import { createSignal, onCleanup, onMount, Show } from "solid-js";

const LINE_MS = 2500;
/** Most projects are open before that, and never show the screen. */
const APPEARS_AFTER_MS = 150;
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
  "Sampling the exact gray from a screenshot of a screenshot.",
  "Making it pop.",
  'Waiting for feedback that says "love it, but".',
];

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
  hiddenAt: number | null;
}
let latest: ScreenState | undefined;

function stateFor(projectId: string): ScreenState {
  const now = Date.now();
  const goesOn =
    latest?.projectId === projectId && (latest.hiddenAt === null || now - latest.hiddenAt < REMEMBERED_MS);
  if (!latest || !goesOn) {
    latest = { projectId, startedAt: now, lines: shuffleLines(OPEN_LOADING_LINES), hiddenAt: null };
  }
  latest.hiddenAt = null;
  return latest;
}

const CYCLE_MS = 3400;
/** Where the eye looks, in units of the mark: the share of the cycle, then the place. */
const LOOKS = [
  ...[
    [0, 0, 0],
    [0.08824, 0, 0],
    [0.12353, -36, -23],
    [0.23529, -36, -23],
    [0.27059, 34, -27],
  ],
  ...[
    [0.38235, 34, -27],
    [0.41765, 23, 27],
    [0.55882, 23, 27],
    [0.59412, -27, 23],
    [0.73529, -27, 23],
  ],
  ...[
    [0.77941, 0, 0],
    [1, 0, 0],
  ],
] as [share: number, x: number, y: number][];
/** How far it is open. */
const LIDS = [
  ...[
    [0, 1],
    [0.47059, 1],
    [0.49118, 0.06],
    [0.52647, 1],
  ],
  ...[
    [0.88235, 1],
    [0.90294, 0.06],
    [0.93824, 1],
    [1, 1],
  ],
] as [share: number, open: number][];

/** The product's eye, looking around. It goes on where it was when the screen comes back. */
function WaitingMark(props: { startedAt: number }) {
  let eye!: SVGGElement;
  let pupil!: SVGEllipseElement;
  onMount(() => {
    if (matchMedia("(prefers-reduced-motion: reduce)").matches) return;
    const timing = {
      duration: CYCLE_MS,
      iterations: Number.POSITIVE_INFINITY,
      delay: -((Date.now() - props.startedAt) % CYCLE_MS),
    };
    const looking = eye.animate(
      LOOKS.map(([offset, x, y]) => ({
        offset,
        transform: `translate(${x}px, ${y}px)`,
        easing: "cubic-bezier(0.6, 0, 0.2, 1)",
      })),
      timing,
    );
    const blinking = pupil.animate(
      LIDS.map(([offset, open]) => ({
        offset,
        transform: `scaleY(${open})`,
        easing: open === 1 ? "ease-in" : "ease-out",
      })),
      timing,
    );
    // Endless ones keep the browser busy sixty times a second after their elements are gone.
    onCleanup(() => {
      looking.cancel();
      blinking.cancel();
    });
  });
  return (
    <svg class="size-12 text-foreground" viewBox="0 0 24 24" aria-hidden="true">
      <g transform={MARK_SPACE}>
        <path d={OUTLINE} fill="currentColor" />
        <g ref={eye}>
          <ellipse
            ref={pupil}
            cx={EYE.x}
            cy={EYE.y}
            rx={EYE.rx}
            ry={EYE.ry}
            class="origin-center fill-canvas [transform-box:fill-box]"
          />
        </g>
      </g>
    </svg>
  );
}

/** Covers the editor while a project opens. `progress` runs from 0 to 1 where it is known. */
export function OpeningProjectScreen(props: { projectId: string; progress?: number; label?: string }) {
  const state = stateFor(props.projectId);
  const appearsIn = APPEARS_AFTER_MS - (Date.now() - state.startedAt);
  const [now, setNow] = createSignal(Date.now());
  const clock = setInterval(() => setNow(Date.now()), 250);
  onCleanup(() => {
    clearInterval(clock);
    if (latest === state) state.hiddenAt = Date.now();
  });
  // The canvas writes its labels and most first texts in it, which would change when it came later.
  onMount(() => void document.fonts.load("16px Inter").catch(() => {}));
  const line = () => state.lines[Math.floor((now() - state.startedAt) / LINE_MS) % state.lines.length];
  let furthest = 0;
  const progress = () => {
    if (!Number.isFinite(props.progress)) return null;
    furthest = Math.max(furthest, Math.min(1, props.progress as number));
    return furthest;
  };
  return (
    <div
      role="status"
      aria-label={props.label ?? "Opening project"}
      class="absolute inset-0 z-40 grid animate-appear place-content-center justify-items-center gap-6 bg-canvas text-muted-foreground [animation-duration:400ms] [animation-fill-mode:backwards]"
      // Where the page hands it over to the project, it goes on appearing.
      style={{ "animation-delay": `${appearsIn}ms` }}
    >
      <WaitingMark startedAt={state.startedAt} />
      <span aria-hidden="true" class="animate-appear [animation-duration:300ms]">
        {line()}
      </span>
      <Show when={progress() !== null}>
        <span class="h-0.5 w-12 animate-appear overflow-hidden rounded-full bg-border [animation-duration:300ms]">
          <span
            class="block h-full origin-left bg-foreground transition-transform duration-300 motion-reduce:transition-none"
            style={{ transform: `scaleX(${progress()})` }}
          />
        </span>
      </Show>
    </div>
  );
}

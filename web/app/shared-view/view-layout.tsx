/*
 * Builds the player for a shared project: the canvas, a bar with the transport, and on a computer
 * a timeline on request. Presses on the canvas go through `lookAround`, which calls back here to
 * play the open film or to fill the screen, while the bar's buttons act directly. Playback,
 * playhead and open scene live in the world, and live values carry them into the view. Whenever
 * full screen or the timeline changes the room, the canvas is measured and the films are framed
 * again.
 */
import { sceneRect } from "@document/camera";
import {
  setTimelinePlayhead,
  stopPlayback,
  timelinePlayhead,
  timelineSceneEnd,
  timelineTrimStart,
  togglePlayback,
} from "@document/clips";
import { useLiveValue } from "@document/live";
import { activateScene } from "@document/world/core";
import { CanvasStage } from "@editor/canvas/canvas-stage";
import { LayoutProvider, useLayout } from "@editor/layout";
import { TimelinePanel, TimelineRoot } from "@editor/timeline";
import { formatClockTime } from "@ground/basics";
import { useEngine } from "@ui/controls";
import { Icon } from "@ui/icons";
import { TooltipIconButton } from "@ui/kit";
import { createEffect, createSignal, onCleanup, onMount, Show } from "solid-js";
import { isPhoneBrowser } from "../root/device";
import { frameFilm, showsOneFilm } from "./frame-film";
import { lookAround } from "./look-around";

/** The canvas of a project for those who only look at it: a player, and on a computer the timeline for whoever asks. */
export const ViewLayout = () => (
  <LayoutProvider>
    <Player />
  </LayoutProvider>
);

/**
 * The rest of the pointer, in full screen, after which it and the bar vanish if a film is playing.
 */
const BAR_STAYS_MS = 2500;

function Player() {
  const engine = useEngine();
  const { world } = engine;
  // Kept while full screen hides the timeline, so it is back on leaving.
  const [showsTimeline, setShowsTimeline] = createSignal(false);
  // Never set back to false: the large button is an invitation for the start, and a later pause
  // doesn't bring it back.
  const [hasPlayed, setHasPlayed] = createSignal(false);
  // Playing is noted for each scene, so this follows the open one and is false when none is open.
  const isPlaying = useLiveValue(
    ({ components, selection: { scene } }) => scene !== null && components.Playback.playing[scene] === 1,
    false,
  );
  createEffect(() => isPlaying() && setHasPlayed(true));
  const isOneFilm = useLiveValue(showsOneFilm, false);
  let player!: HTMLDivElement;
  let stage!: HTMLDivElement;
  // Takes a function because the element doesn't exist yet; `player` is assigned when the markup
  // below is created. `lookAround` waits for `onMount` for the same reason, as it needs `stage`.
  const screen = createFullScreen(() => player);
  onMount(() =>
    lookAround(world, stage, {
      onFilm: () => togglePlayback(world),
      onCorners(scene) {
        // Full screen frames the open film alone, so the one whose corners were pressed has to be
        // open before the switch.
        activateScene(world, scene);
        screen.toggle();
      },
    }),
  );
  createEffect(() => {
    const isFull = screen.isFull();
    // It takes room from the films.
    void showsTimeline();
    // Both signals are read above this return, so the effect depends on them even if the engine
    // wasn't ready on its first run.
    if (!engine.initialized) return;
    // The new size comes first, because framing fits the films into the canvas as it was last
    // measured.
    engine.resize();
    frameFilm(engine, isFull);
  });
  /** The screen around the film stays black, and nothing else of the canvas is seen. */
  const filmShape = () => {
    const { scene } = world.selection;
    const rect = screen.isFull() && scene !== null ? sceneRect(world, scene) : null;
    if (!rect) return undefined;
    // A film of 1920 by 1080 gives about 1.78, so the width is the smaller of 100vw and 178vh. On
    // a screen of 1600 by 1200 that is 1600, with a height of 900; on one of 2560 by 1080 it is
    // 1920, with the full height.
    const shape = rect.width / rect.height;
    return {
      width: `min(100vw, ${100 * shape}vh)`,
      "aspect-ratio": `${shape}`,
      margin: "auto",
      flex: "none",
    };
  };
  return (
    <div
      ref={player}
      class="relative flex min-h-0 flex-1 flex-col"
      classList={{ "bg-black": screen.isFull(), "cursor-none": screen.isQuiet() && isPlaying() }}
      onPointerMove={screen.wake}
      onPointerDown={screen.wake}
    >
      <div ref={stage} class="relative min-h-0 flex-1" style={filmShape()}>
        <CanvasStage viewOnly />
        <Show when={isOneFilm() && !hasPlayed()}>
          <LargePlay />
        </Show>
      </div>
      <div
        data-velk-view-allow
        class="flex h-14 shrink-0 items-center gap-3 border-seam border-t px-3 transition-opacity"
        classList={{
          "bg-background": !screen.isFull(),
          "absolute inset-x-0 bottom-0 bg-background/80": screen.isFull(),
          "pointer-events-none opacity-0": screen.isQuiet() && isPlaying(),
        }}
      >
        <Transport isPlaying={isPlaying()} />
        <Show when={!isPhoneBrowser() && !screen.isFull()}>
          <TooltipIconButton
            icon="sidebar-timeline"
            label="Timeline"
            class="size-10"
            pressed={showsTimeline()}
            onClick={() => setShowsTimeline((shows) => !shows)}
          />
        </Show>
        <Show when={document.fullscreenEnabled}>
          <TooltipIconButton
            icon="full-screen"
            label={screen.isFull() ? "Leave full screen" : "Full screen"}
            class="size-10"
            onClick={screen.toggle}
          />
        </Show>
      </div>
      <Show when={showsTimeline() && !isPhoneBrowser() && !screen.isFull()}>
        <Timeline />
      </Show>
    </div>
  );
}

/** For whoever has just come. The bar has the same button, also for those who go by keys. */
function LargePlay() {
  // The button lies inside the stage, but `lookAround` takes only clicks whose target is the
  // canvas itself. One press therefore toggles playback once, not twice.
  const { world } = useEngine();
  return (
    <button
      type="button"
      aria-hidden="true"
      tabIndex={-1}
      data-velk-view-allow
      class="absolute inset-0 m-auto flex size-16 items-center justify-center rounded-full bg-black/60 text-white hover:bg-black/80"
      onClick={() => togglePlayback(world)}
    >
      <Icon name="controls-play-filled" class="size-7" />
    </button>
  );
}

/** Fills the screen with an element. What lies over its film goes once the pointer rests. */
function createFullScreen(element: () => HTMLElement) {
  const [isFull, setFull] = createSignal(false);
  const [isQuiet, setQuiet] = createSignal(false);
  let resting = 0;
  // Each movement starts the wait afresh, so quiet begins 2500 ms after the last one. Outside full
  // screen no timer is started and nothing goes quiet.
  const wake = () => {
    clearTimeout(resting);
    setQuiet(false);
    if (isFull()) resting = window.setTimeout(() => setQuiet(true), BAR_STAYS_MS);
  };
  const onChange = () => {
    // The state follows the browser's event and not the button, since Escape can end full screen
    // as well. Another element filling the screen counts as not full here.
    setFull(document.fullscreenElement === element());
    // Must come after `setFull`, as it reads the new state to decide whether to start the timer.
    wake();
  };
  document.addEventListener("fullscreenchange", onChange);
  onCleanup(() => {
    document.removeEventListener("fullscreenchange", onChange);
    clearTimeout(resting);
  });
  const toggle = () => {
    // Browsers grant full screen only in answer to a person's action, so this has to be called
    // straight from a press, with no waiting before it.
    const change = isFull() ? document.exitFullscreen() : element().requestFullscreen();
    // A browser may refuse; the film then stays as it is.
    change.catch(() => {});
  };
  return { isFull, isQuiet, wake, toggle };
}

function Transport(props: { isPlaying: boolean }) {
  const { world } = useEngine();
  const start = useLiveValue((now) => timelineTrimStart(now) ?? 0, 0);
  const end = useLiveValue(timelineSceneEnd, null);
  const frame = useLiveValue(timelinePlayhead, 0);
  // The end is the frame after the last one: 300 lets the slider go up to 299. With no end it
  // gives 1, while the slider is disabled.
  const last = () => Math.max(1, (end() ?? 1) - 1);
  // Counts from the trimmed start: with a start of 30 and 30 frames a second, frame 90 reads as 2
  // seconds. Frames before the start read as 0, and a frame rate of 0 is replaced by 30 to avoid
  // dividing by it.
  const timeOf = (frames: number) => formatClockTime(Math.max(0, frames - start()) / (world.frameRate || 30));
  return (
    <>
      <TooltipIconButton
        icon={props.isPlaying ? "controls-pause-filled" : "controls-play-filled"}
        label={props.isPlaying ? "Pause" : "Play"}
        class="size-10 text-foreground"
        disabled={end() === null}
        onClick={() => togglePlayback(world)}
      />
      <div class="group relative flex h-11 min-w-0 flex-1 items-center has-disabled:opacity-50">
        <span class="h-1 w-full rounded-full bg-foreground/20">
          <span
            class="relative block h-full min-w-1 rounded-full bg-foreground"
            style={{ width: `${(100 * (frame() - start())) / Math.max(1, last() - start())}%` }}
          >
            <span class="-top-1 -right-1.5 absolute size-3 rounded-full bg-foreground outline-offset-1 group-has-focus-visible:outline" />
          </span>
        </span>
        <input
          type="range"
          aria-label="Time"
          class="absolute inset-0 size-full opacity-0"
          disabled={end() === null}
          min={start()}
          max={last()}
          value={Math.round(frame())}
          onInput={(event) => {
            // Playback stops first, or it would go on moving the playhead away from where the
            // slider puts it.
            stopPlayback(world);
            setTimelinePlayhead(world, event.currentTarget.valueAsNumber);
          }}
        />
      </div>
      <output aria-label="Current time" class="whitespace-nowrap font-mono text-muted-foreground">
        <span class="text-foreground">{timeOf(frame())}</span> / {timeOf(end() ?? 0)}
      </output>
    </>
  );
}

function Timeline() {
  const layout = useLayout();
  // The middle column of one pixel stays empty and lets the background through as a dividing line,
  // which is why the second section names column 3.
  return (
    <div
      class="grid shrink-0 grid-cols-[264px_1px_minmax(0,1fr)] overflow-hidden border-seam border-t bg-seam"
      style={{ height: `${layout.timelineHeight()}px` }}
    >
      <section aria-label="Layers" class="min-h-0 bg-timeline">
        <TimelinePanel viewOnly withoutTransport />
      </section>
      <section aria-label="Timeline" class="col-start-3 min-h-0 min-w-0 bg-timeline">
        <TimelineRoot viewOnly />
      </section>
    </div>
  );
}

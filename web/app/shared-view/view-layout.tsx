import { CanvasStage } from "@editor/canvas/canvas-stage";
import { LayoutProvider, useLayout } from "@editor/layout";
import { TimelinePanel, TimelineRoot } from "@editor/timeline";
import {
  setTimelinePlayhead,
  stopPlayback,
  timelinePlayhead,
  timelineSceneEnd,
  timelineTrimStart,
  togglePlayback,
} from "@engine/clips";
import { useLiveValue } from "@engine/live";
import { useEngine } from "@ui/controls";
import { TooltipIconButton } from "@ui/kit";
import { onMount, Show } from "solid-js";
import { isPhoneBrowser } from "../root/device";
import { lookAround } from "./look-around";

/** The canvas and the timeline of a project for those who only look at it. */
export const ViewLayout = () => (
  <LayoutProvider>
    <Show when={isPhoneBrowser()} fallback={<Panels />}>
      <PhonePanels />
    </Show>
  </LayoutProvider>
);

/** On a phone the film stands alone, with what it takes to play it. */
function PhonePanels() {
  const { world } = useEngine();
  const start = useLiveValue(timelineTrimStart, null);
  const end = useLiveValue(timelineSceneEnd, null);
  const frame = useLiveValue(timelinePlayhead, 0);
  const isPlaying = useLiveValue(
    ({ components, selection: { scene } }) => scene !== null && components.Playback.playing[scene] === 1,
    false,
  );
  let stage!: HTMLDivElement;
  onMount(() => lookAround(world, stage));
  return (
    <>
      <div ref={stage} class="min-h-0 flex-1">
        <CanvasStage viewOnly />
      </div>
      <div data-velk-view-allow class="flex h-14 shrink-0 items-center gap-3 border-seam border-t px-3">
        <TooltipIconButton
          icon={isPlaying() ? "pause" : "play"}
          label={isPlaying() ? "Pause" : "Play"}
          class="size-10 text-foreground"
          disabled={end() === null}
          onClick={() => togglePlayback(world)}
        />
        <input
          type="range"
          aria-label="Time"
          class="h-11 min-w-0 flex-1 accent-ring disabled:opacity-50"
          disabled={end() === null}
          min={start() ?? 0}
          max={Math.max(1, (end() ?? 1) - 1)}
          value={Math.round(frame())}
          onInput={(event) => {
            stopPlayback(world);
            setTimelinePlayhead(world, event.currentTarget.valueAsNumber);
          }}
        />
      </div>
    </>
  );
}

function Panels() {
  const { world } = useEngine();
  const layout = useLayout();
  let stage!: HTMLDivElement;
  onMount(() => lookAround(world, stage));
  return (
    <div
      class="grid min-h-0 flex-1 grid-cols-[264px_1px_minmax(0,1fr)] overflow-hidden bg-seam"
      style={{ "grid-template-rows": `minmax(0, 1fr) 1px ${layout.timelineHeight()}px` }}
    >
      <div ref={stage} class="col-span-3 min-h-0 min-w-0">
        <CanvasStage viewOnly />
      </div>
      <section aria-label="Layers" class="row-start-3 min-h-0 bg-timeline">
        <TimelinePanel viewOnly />
      </section>
      <section aria-label="Timeline" class="col-start-3 row-start-3 min-h-0 min-w-0 bg-timeline">
        <TimelineRoot viewOnly />
      </section>
    </div>
  );
}

import { CanvasStage } from "@editor/canvas/canvas-stage";
import { LayoutProvider, useLayout } from "@editor/layout";
import { TimelinePanel, TimelineRoot } from "@editor/timeline";
import { useEngine } from "@ui/controls";
import { onMount } from "solid-js";
import { lookAround } from "./look-around";

/** The canvas and the timeline of a project for those who only look at it. */
export const ViewLayout = () => (
  <LayoutProvider>
    <Panels />
  </LayoutProvider>
);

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

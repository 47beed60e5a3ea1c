import { onCleanup, onMount } from "solid-js";
import { useTimeline } from "./controller-of";

/** The tracks beside the layer list. */
export function TimelineRoot() {
  const timeline = useTimeline();
  let canvas!: HTMLCanvasElement;
  onMount(() => onCleanup(timeline.attachCanvas(canvas)));
  return (
    <div class="relative size-full overflow-hidden">
      <canvas ref={canvas} id="timeline-canvas" class="absolute top-0 left-0 touch-none" />
    </div>
  );
}

import { setTimelinePlayhead, stopPlayback } from "@document/clips";
import { useEngine } from "@ui/controls";
import { useTimeline } from "./controller-of";

/** Lies over the tracks for those who only look: wherever they press, the playhead goes there. */
export function ScrubArea() {
  const { world } = useEngine();
  const timeline = useTimeline();
  const scrub = (event: PointerEvent) =>
    setTimelinePlayhead(world, Math.max(0, timeline.clientToFrame(event.clientX)));
  return (
    <div
      data-velk-view-allow
      class="absolute inset-0 touch-none"
      onPointerDown={(event) => {
        if (event.button !== 0) return;
        event.currentTarget.setPointerCapture(event.pointerId);
        stopPlayback(world);
        scrub(event);
      }}
      onPointerMove={(event) => event.buttons === 1 && scrub(event)}
    />
  );
}

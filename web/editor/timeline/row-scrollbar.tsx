/*
 * Draws a thumb at the right edge of the tracks whose length and place follow the rows in view,
 * and turns a drag on it into scrolling. It keeps only the start of a drag; the scroll position
 * stays with the timeline controller, from which the thumb is placed.
 */
import { timelineRows } from "@canvas/edit/rows";
import { TIMELINE_METRICS } from "@document/clips";
import { useLiveValue } from "@document/live";
import { createSignal, Show } from "solid-js";
import { useTimeline } from "./controller-of";
import { spaceBelowRows } from "./overlays";

const SHORTEST_PX = 24;

/** Tells, while the pointer is over the tracks, that there are more rows than are in view, and leads to them. */
export function RowScrollbar() {
  const timeline = useTimeline();
  const height = useLiveValue((current) => timelineRows(current).height + spaceBelowRows(current), 0);
  const [from, setFrom] = createSignal<{ y: number; top: number } | null>(null);
  const room = () => timeline.rowsInView().bottom - timeline.rowsInView().top;
  // With 200 px of room and 1000 px of rows the bar is 40 px long, and one pixel of it moves 800 /
  // 160 = 5 px of rows. With 2000 px of rows it would be 20 px, so the minimum of 24 applies. The
  // ratio uses the clamped length, so the bar still ends flush with the last row.
  const length = () => Math.max(SHORTEST_PX, (room() * room()) / height());
  /** Pixels of the rows for one of the bar. */
  const ratio = () => (height() - room()) / Math.max(1, room() - length());
  return (
    <Show when={room() > 0 && height() > room() + 1}>
      <div
        data-own-menu
        class="absolute right-0 w-2.5 touch-none opacity-0 transition-opacity duration-leave group-hover/tracks:opacity-100"
        classList={{ "opacity-100!": from() !== null }}
        style={{
          top: `${TIMELINE_METRICS.rulerHeight + timeline.rowsInView().top / ratio()}px`,
          height: `${length()}px`,
        }}
        onPointerDown={(event) => {
          // Capture keeps the moves coming here after the pointer leaves the narrow bar.
          event.currentTarget.setPointerCapture(event.pointerId);
          setFrom({ y: event.clientY, top: timeline.rowsInView().top });
        }}
        onPointerMove={(event) => {
          const start = from();
          // Measured from the press and not from the previous move, so rounding does not add up
          // during a drag.
          if (start) timeline.scrollRowsTo(start.top + (event.clientY - start.y) * ratio());
        }}
        onPointerUp={() => setFrom(null)}
        onPointerCancel={() => setFrom(null)}
      >
        <i class="absolute inset-y-0.5 right-0.5 w-1.5 rounded-full bg-muted-foreground/50" />
      </div>
    </Show>
  );
}

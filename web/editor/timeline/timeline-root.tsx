import { snapDropFrame } from "@document/clips";
import { useEngine } from "@ui/controls";
import { For, onCleanup, onMount, Show } from "solid-js";
import { carriesPlaceable } from "../canvas/drops";
import { TimelineContextMenu } from "./clip-menu";
import { SNAP_DISTANCE } from "./clips/move-clips";
import { useTimeline } from "./controller-of";
import { clipsOfDrag, dropOnTimeline } from "./drop";
import { timelineOverlays } from "./overlays";
import { RowScrollbar } from "./row-scrollbar";
import { ScrubArea } from "./scrub-area";

/** The tracks beside the layer list. */
export function TimelineRoot(props: { viewOnly?: boolean }) {
  const engine = useEngine();
  const timeline = useTimeline();
  /** The tracks are made anew when the project can only be looked at, or be edited again. */
  const attach = (canvas: HTMLCanvasElement) => onMount(() => onCleanup(timeline.attachCanvas(canvas)));
  const dropFrame = (event: DragEvent) => {
    const frame = Math.max(0, timeline.clientToFrame(event.clientX));
    return event.ctrlKey || event.metaKey ? frame : snapDropFrame(engine.world, frame, SNAP_DISTANCE);
  };
  const tracks = () => (
    // What lies on the tracks takes no drops of its own.
    // biome-ignore lint/a11y/noStaticElementInteractions: media are added by menu, too
    <div
      class="group/tracks relative size-full overflow-hidden"
      onDragOver={(event) => {
        if (!carriesPlaceable(event)) return;
        event.preventDefault();
        if (event.dataTransfer) event.dataTransfer.dropEffect = "copy";
        const frame = dropFrame(event);
        timeline.markDrop({ frame, clips: clipsOfDrag(engine.world, event, frame) });
      }}
      onDragLeave={({ currentTarget, relatedTarget }) => {
        if (!currentTarget.contains(relatedTarget as Node | null)) timeline.markDrop(null);
      }}
      onDrop={(event) => {
        event.preventDefault();
        event.stopPropagation();
        timeline.markDrop(null);
        if (event.dataTransfer) void dropOnTimeline(engine, event.dataTransfer, dropFrame(event));
      }}
    >
      <canvas ref={attach} id="timeline-canvas" class="absolute top-0 left-0 touch-none" />
      <Show when={props.viewOnly} fallback={<For each={timelineOverlays}>{(Overlay) => <Overlay />}</For>}>
        <ScrubArea />
      </Show>
      <RowScrollbar />
    </div>
  );
  return (
    <Show when={!props.viewOnly} fallback={tracks()}>
      <TimelineContextMenu>{tracks()}</TimelineContextMenu>
    </Show>
  );
}

/*
 * Lays out the canvas element with all that floats over it, and passes drags and wheel events from
 * the whole area to the canvas handlers. The bare import of the features runs that module for its
 * side effects alone. In view-only mode the canvas, the way back to the content and the event
 * handlers stay, while the overlays and tools are left out.
 */
import "./features";
import { FrameAiMenu } from "@ai/assistant/chat";
import { forwardWheelToCanvas } from "@document/camera";
import { CanvasToolbar, DrawingOverlay } from "@editor/tools";
import { useEngine } from "@ui/controls";
import { Show } from "solid-js";
import { ENGINE_CANVAS_ID } from "../engine-provider";
import { GenerationOverlay } from "../generation";
import { SceneConnectors } from "../templates/canvas/scene-connectors";
import { BackToContentButton } from "./back-to-content";
import { ClipPathBar } from "./clip-path-bar";
import { TemplateDropTargetOverlay } from "./drop-target";
import { handleCanvasDragLeave, handleCanvasDragOver, handleCanvasDrop } from "./drops";
import { FirstFramePlaceholder } from "./first-frame";
import { followThemeGround } from "./theme-ground";

/** The canvas and what floats over it. */
export function CanvasStage(props: {
  /** Whoever only looks gets none of the tools. */
  viewOnly?: boolean;
}) {
  const engine = useEngine();
  const { world } = engine;
  followThemeGround(engine);
  return (
    <main
      aria-label="Canvas"
      class="relative size-full min-h-0 min-w-0 overflow-hidden bg-canvas"
      onDrop={(event) => void handleCanvasDrop(world, event)}
      onDragOver={(event) => handleCanvasDragOver(world, event)}
      onDragLeave={handleCanvasDragLeave}
      // Two fingers that part over what floats here mean the canvas, and not the browser's page.
      on:wheel={{
        // Browsers report a pinch on a trackpad as a wheel event with ctrlKey set. One that is
        // already prevented has been dealt with elsewhere and is not forwarded a second time. The
        // listener must not be passive, because a passive one cannot keep the browser from zooming
        // the page.
        handleEvent: (event: WheelEvent) => {
          if (event.ctrlKey && !event.defaultPrevented)
            forwardWheelToCanvas(event, event.currentTarget as Element);
        },
        passive: false,
      }}
    >
      <canvas
        id={ENGINE_CANVAS_ID}
        tabIndex={-1}
        class="-outline-offset-1 absolute inset-0 size-full touch-none not-data-reached:outline-none"
      />
      <BackToContentButton />
      <Show when={!props.viewOnly}>
        <FirstFramePlaceholder />
        <SceneConnectors />
        <TemplateDropTargetOverlay />
        <DrawingOverlay engine={engine} />
        <ClipPathBar world={world} />
        <GenerationOverlay />
        <CanvasToolbar />
        <FrameAiMenu />
      </Show>
    </main>
  );
}

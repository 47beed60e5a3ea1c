import "./features";
import { CanvasToolbar, DrawingOverlay } from "@editor/tools";
import { ENGINE_CANVAS_ID, useEngine } from "../engine-provider";
import { ClipPathBar } from "./clip-path-bar";

/** The canvas and what floats over it. */
export function CanvasStage() {
  const { world } = useEngine();
  return (
    <main aria-label="Canvas" class="relative size-full min-h-0 min-w-0 overflow-hidden bg-canvas">
      <canvas id={ENGINE_CANVAS_ID} tabIndex={-1} class="absolute inset-0 size-full outline-none" />
      <DrawingOverlay />
      <ClipPathBar world={world} />
      <CanvasToolbar />
    </main>
  );
}

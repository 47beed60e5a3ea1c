import { TIMELINE_METRICS, timelineResolution, timelineScrollX, timelineScrollY } from "@document/clips";
import { markActivity, onNextFrame, pictureDrawnAt, velkPerfEnabled, velkPerfSystem } from "@document/loop";
import type { EditorWorld } from "@document/world/core";
import { watchTimelineColors } from "./colors";
import { createTimelineDrawing } from "./drawing";
import { createTimelinePointer } from "./pointer";
import type { ContextTarget } from "./surface";
import { createTimelineView } from "./view";

export type TimelineController = ReturnType<typeof createTimelineController>;

interface Tracks {
  canvas: HTMLCanvasElement;
  ctx: CanvasRenderingContext2D;
  colors: ReturnType<typeof watchTimelineColors>;
}

/** Owns the timeline's canvas: its size, its frames, and what the pointer does on it. */
export function createTimelineController({ world, isRunning }: { world: EditorWorld; isRunning(): boolean }) {
  const pointer = createTimelinePointer();
  const view = createTimelineView(world, pointer);
  const drawing = createTimelineDrawing(world, pointer, view);
  let tracks: Tracks | null = null;
  let cancelFrame = () => {};
  let drawnAt = -1;

  function frame(): void {
    const start = performance.now();
    try {
      if (tracks) drawing.draw(tracks.canvas, tracks.ctx, tracks.colors.current());
    } catch (error) {
      console.error("The timeline could not be drawn", error);
    } finally {
      pointer.endFrame();
    }
    if (velkPerfEnabled()) velkPerfSystem("timeline", performance.now() - start);
  }

  /** Draws whenever the engine has drawn, which itself rests while nothing changes. */
  function loop(): void {
    const at = pictureDrawnAt(world);
    if (isRunning() && at !== drawnAt) {
      drawnAt = at;
      frame();
    }
    cancelFrame = onNextFrame(loop);
  }

  /** Feeds the pointer. Frames can be late: none of what happened between two of them may be lost. */
  function followPointer(canvas: HTMLCanvasElement, signal: AbortSignal): void {
    const at = (event: PointerEvent) => {
      const box = canvas.getBoundingClientRect();
      pointer.readModifiers(event);
      return [event.clientX - box.left, event.clientY - box.top] as const;
    };
    const press = (event: PointerEvent) => {
      if (event.button !== 0) return;
      // It means what is there now, also where nothing was drawn since the last change.
      frame();
      pointer.down(...at(event));
    };
    const release = (event: PointerEvent) => {
      if (event.button !== 0 || !pointer.isDown) return;
      pointer.move(...at(event));
      if (!drawing.isDragging && pointer.hasTravelled) frame();
      pointer.up(...at(event));
      // What is pressed next on the keyboard is for what was clicked.
      frame();
    };
    canvas.addEventListener("pointerdown", press, { signal });
    canvas.addEventListener("pointerleave", () => pointer.leave(), { signal });
    // A drag goes on outside the canvas and ends wherever the button is released.
    window.addEventListener(
      "pointermove",
      (event) => (pointer.isDown || event.target === canvas) && pointer.move(...at(event)),
      { signal },
    );
    window.addEventListener("pointerup", release, { signal });
    window.addEventListener("pointercancel", cancel, { signal });
    window.addEventListener("blur", cancel, { signal });
  }

  function cancel(): void {
    pointer.cancel();
    if (drawing.isDragging) frame();
  }

  function attachCanvas(canvas: HTMLCanvasElement): () => void {
    const parent = canvas.parentElement;
    if (!parent) throw new Error("Timeline canvas must have a parent element");
    const colors = watchTimelineColors();
    tracks = { canvas, ctx: canvas.getContext("2d")!, colors };
    const listeners = new AbortController();
    const { signal } = listeners;
    followPointer(canvas, signal);
    parent.addEventListener("wheel", (event) => view.scrollTracks(event, canvas), { signal, passive: false });
    const fitCanvas = () => {
      const box = parent.getBoundingClientRect();
      canvas.style.width = `${box.width}px`;
      canvas.style.height = `${box.height}px`;
      view.resize(box);
      if (isRunning()) frame();
    };
    const sizes = new ResizeObserver(fitCanvas);
    sizes.observe(parent);
    // Tracks that keep their size may still be moved.
    window.addEventListener("resize", fitCanvas, { signal });
    fitCanvas();
    cancelFrame = onNextFrame(loop);

    return function detachCanvas(): void {
      cancelFrame();
      // A drag that is still on leaves a whole undo step behind.
      cancel();
      listeners.abort();
      sizes.disconnect();
      colors.stop();
      tracks = null;
    };
  }

  const { layers } = view;
  return {
    attachCanvas,
    attachLayers: view.attachLayers,
    scroll: view.scrollLayers,
    zoomBy(factor: number): void {
      view.zoomBy(factor);
      markActivity();
    },
    scrollRowsTo: (top: number): void => view.show({ scrollY: top }),
    scrollTimelineToLayer: view.scrollTimelineToLayer,
    /** The rows begin below the ruler. */
    scrollRowsAtEdge: (clientY: number): boolean =>
      view.scrollAtEdge(layers.clientToRow(clientY) - timelineScrollY(world) + TIMELINE_METRICS.rulerHeight),
    rowsInView: layers.rowsInView,
    clientToRow: layers.clientToRow,
    clientToFrame(clientX: number): number {
      if (!tracks || world.selection.scene === null) return 0;
      const pixels = clientX - tracks.canvas.getBoundingClientRect().left;
      return Math.round(pixels / timelineResolution(world) + timelineScrollX(world));
    },
    /** What lies under a place in the window, the topmost first. */
    targetsAt(clientX: number, clientY: number): ContextTarget[] {
      const box = tracks?.canvas.getBoundingClientRect();
      return box ? drawing.targetsAt(clientX - box.left, clientY - box.top) : [];
    },
    fit: drawing.fit,
    markDrop: drawing.markDrop,
    setMinimized: drawing.setMinimized,
  };
}

/*
 * Draws a frame of the timeline and answers the pointer in the same pass, since parts declare
 * their regions while they are drawn. The gesture, the marquee and the drop mark outlive a frame
 * in closure variables. Each draw hands the gesture and marquee to a fresh surface, and takes the
 * gesture and the context targets back from it at the end. Zoom and scroll are settled first, then
 * the held gesture runs, then the tracks are drawn, with the ruler and the playhead after them.
 */
import { timelineRows } from "@canvas/edit/rows";
import { clearSelection } from "@canvas/edit/selection";
import { setTimelineCursor } from "@canvas/hud";
import { keepPlayheadInFilm, TIMELINE_METRICS, timelineScrollY } from "@document/clips";
import { markActivity } from "@document/loop";
import type { EditorWorld } from "@document/world/core";
import { devicePixelsOf } from "@ground/page";
import type { TimelineColors } from "./colors";
import { createSceneFits } from "./fit";
import { drawMarquee, selectInMarquee, stretchMarquee } from "./marquee";
import { type DropMark, drawDropMark, drawPlayhead } from "./playhead";
import type { TimelinePointer } from "./pointer";
import { drawRuler, drawWashes, drawWorkAreaBand } from "./ruler";
import {
  type ContextTarget,
  createSurface,
  type Marquee,
  type TimelineGesture,
  type TimelineSurface,
} from "./surface";
import { drawTracks } from "./tracks";
import type { TimelineView } from "./view";

const { rulerHeight } = TIMELINE_METRICS;

/** Draws the tracks, and holds what goes on from one frame to the next: a drag, a marquee, what would be dropped. */
export function createTimelineDrawing(world: EditorWorld, pointer: TimelinePointer, view: TimelineView) {
  const fits = createSceneFits(world);
  let minimized = false;
  let marquee: Marquee | null = null;
  let gesture: TimelineGesture | null = null;
  let velkContextTargets: readonly ContextTarget[] = [];
  let drop: DropMark | null = null;

  // Moves the held gesture once a frame. The frame after the release still gives it a last move
  // before its end; a cancelled one skips that move, but is ended all the same.
  function runGesture(surface: TimelineSurface): void {
    const held = surface.gesture;
    if (!held) return;
    if (!pointer.isCancelled) held.move(surface);
    if (pointer.isDown) return;
    // Both references go before `end` is called, so a gesture whose end throws is not run again in
    // the next frame.
    surface.gesture = null;
    gesture = null;
    held.end(surface);
  }

  // Runs before the tracks, which need this frame's marquee on the surface to tell what it meets.
  function handleGround(surface: TimelineSurface): void {
    const { from, width, height } = surface;
    surface.enterHeader();
    const ground = surface.region("ground", from, 0, width, height);
    if (ground.clicked) clearSelection(world);
    if (ground.dragging) marquee = stretchMarquee(surface, marquee);
    else if (!pointer.isDown) marquee = null;
    surface.marquee = marquee;
  }

  return {
    draw(canvas: HTMLCanvasElement, ctx: CanvasRenderingContext2D, colors: TimelineColors): void {
      const { size } = view;
      // Under the pointer nothing may move away, nor before what it held has been let go.
      if (!pointer.isDown && !gesture) fits.fitTimelineZoomOnce(size.width);
      // The picture is drawn anew.
      if (keepPlayheadInFilm(world)) markActivity();
      view.followPlayhead();
      // Each scene keeps a scroll of its own.
      if (timelineScrollY(world) !== view.layers.rowsInView().top) view.layers.place();
      if (marquee && pointer.isDown && pointer.position) view.scrollAtEdge(pointer.position.y);
      // Another screen can have finer pixels.
      const pixels = devicePixelsOf(view.box);
      // Setting a canvas's size wipes it and resets its context even when the number stays the
      // same, so it is written only on a change.
      if (canvas.width !== pixels.width) canvas.width = pixels.width;
      if (canvas.height !== pixels.height) canvas.height = pixels.height;
      // A canvas of 1500 pixels for a view 1000 wide gives 1.5. Zero by zero gives NaN, which
      // falls back to 1.
      const ratio = canvas.width / size.width || 1;
      // The clearing is measured in device pixels, so a transform left from the last frame has to
      // be undone first.
      ctx.setTransform(1, 0, 0, 1, 0, 0);
      ctx.clearRect(0, 0, canvas.width, canvas.height);
      pointer.beginFrame();
      const surface = createSurface(world, ctx, pointer, {
        ...size,
        ratio,
        colors,
        minimized,
        rows: timelineRows(world),
        marquee,
        gesture,
      });
      const hasScene = surface.rows.root !== null;
      // Also runs without a scene or when minimized, so that a drag already begun can still end.
      runGesture(surface);
      if (hasScene && !minimized) {
        handleGround(surface);
        drawTracks(surface);
        // The tracks add what the marquee meets to its sets while they are drawn, so the selection
        // has to wait for them.
        if (marquee) selectInMarquee(world, marquee);
      }
      drawRuler(surface);
      if (!minimized) drawWashes(surface);
      if (hasScene && !minimized) drawMarquee(surface, rulerHeight);
      drawWorkAreaBand(surface);
      drawPlayhead(surface);
      if (drop && hasScene) drawDropMark(surface, drop);
      if (surface.snapFrame !== null && !minimized) {
        surface.enterHeader();
        ctx.fillStyle = surface.colors.scrubber;
        ctx.fillRect(surface.x(surface.snapFrame), rulerHeight, 1, size.height - rulerHeight);
      }
      // A gesture begun by a part drawn in this frame is picked up here, and first moves in the
      // next one.
      gesture = surface.gesture;
      velkContextTargets = surface.targets;
      setTimelineCursor(canvas, gesture?.cursor ?? surface.cursor);
    },
    // Stays true after the button is released, until a frame has ended the gesture.
    get isDragging() {
      return gesture !== null;
    },
    /** What lies under a place on the canvas, the topmost first. */
    targetsAt: (x: number, y: number): ContextTarget[] =>
      velkContextTargets
        .filter((box) => x >= box.x && x <= box.x + box.width && y >= box.y && y <= box.y + box.height)
        .reverse(),
    /** Marks where something dragged would land; null when it has left. */
    markDrop(mark: DropMark | null): void {
      drop = mark;
      markActivity();
    },
    setMinimized(on: boolean): void {
      minimized = on;
    },
    /** Brings the whole of the scene into view. */
    fit(): void {
      // The fitting itself waits for a draw in which the pointer is up and no gesture is held.
      fits.forget();
      markActivity();
    },
  };
}

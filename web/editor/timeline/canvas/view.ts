import { timelineRows } from "@canvas/edit/rows";
import {
  clampTimelineScroll,
  clampToSceneEnd,
  TIMELINE_METRICS,
  timelinePlayhead,
  timelineResolution,
  timelineScrollX,
  timelineScrollY,
} from "@document/clips";
import { markActivity } from "@document/loop";
import { type EditorWorld, parentOf } from "@document/world/core";
import { clamp } from "@ground/basics";
import { spaceBelowRows } from "../overlays";
import { createLayerListView, type LayerListElements } from "./layer-list-view";
import type { TimelinePointer } from "./pointer";

const { minResolution, maxResolution, rulerHeight } = TIMELINE_METRICS;
const ZOOM_RATE = 0.01;
const MAX_ZOOM_DELTA = 50;
const LINE_PIXELS = 16;
const SCROLL_EDGE = 24;
const SCROLL_GAIN = 0.4;
const FASTEST_SCROLL = 24;
/** The share of the view that has been played already when it moves on with the film. */
const LEAD = 0.05;

export type TimelineView = ReturnType<typeof createTimelineView>;

/** What of a scene is in view: how the tracks are scrolled and zoomed, and the layer list with them. */
export function createTimelineView(world: EditorWorld, pointer: TimelinePointer) {
  const layers = createLayerListView(world);
  /** Of the tracks, in CSS pixels. */
  let size = { width: 0, height: 0 };
  let box = new DOMRect();

  /** Changes what is in view. What is pressed keeps its press. */
  function show(change: { resolution?: number; scrollX?: number; scrollY?: number }): void {
    const { scene } = world.selection;
    if (scene === null) return;
    const { Timeline } = world.components;
    const before = {
      resolution: timelineResolution(world),
      x: timelineScrollX(world),
      y: timelineScrollY(world),
    };
    const resolution = change.resolution ?? before.resolution;
    Timeline.resolution[scene] = resolution;
    Timeline.scrollX[scene] = clampTimelineScroll(world, change.scrollX ?? before.x, resolution, size.width);
    const tallest = Math.max(0, timelineRows(world).height + spaceBelowRows(world) - layers.height);
    Timeline.scrollY[scene] = clamp(change.scrollY ?? before.y, 0, tallest);
    if (pointer.isDown) {
      const frame = pointer.start.x / before.resolution + before.x;
      pointer.moveStart(
        (frame - Timeline.scrollX[scene]) * resolution,
        pointer.start.y + before.y - Timeline.scrollY[scene],
      );
    }
    layers.place();
  }

  /** What lies at a distance from the left edge stays there. */
  function zoomAround(at: number, factor: number): void {
    const resolution = timelineResolution(world);
    const zoomed = clamp(resolution * factor, minResolution, maxResolution);
    show({ resolution: zoomed, scrollX: timelineScrollX(world) + at / resolution - at / zoomed });
  }

  /** Pixels, whatever the wheel counts in. */
  function wheelDeltas(event: WheelEvent): { x: number; y: number } {
    const unit = event.deltaMode === 1 ? LINE_PIXELS : event.deltaMode === 2 ? size.height : 1;
    return { x: event.deltaX * unit, y: event.deltaY * unit };
  }

  /** Where the playhead was last, and whether the film was playing then. */
  let last = { scene: -1, frame: 0, isPlaying: false };

  /**
   * Brings the playhead back into view after it has left it. Whoever scrolls away from a playing film goes on looking
   * where they are.
   */
  function followPlayhead(): void {
    const { scene } = world.selection;
    if (scene === null) return;
    const { playing, speed } = world.components.Playback;
    const isPlaying = playing[scene] === 1;
    const frame = timelinePlayhead(world);
    // A film that became shorter takes the playhead along: nobody has moved it.
    const before = clampToSceneEnd(world, last.frame);
    const hasMoved = last.scene === scene && before !== frame;
    const wasPlaying = last.isPlaying && isPlaying;
    last = { scene, frame, isPlaying: hasMoved ? isPlaying : wasPlaying };
    if (!hasMoved || pointer.isDown) return;
    const from = timelineScrollX(world);
    const frames = size.width / timelineResolution(world);
    const isInView = (at: number) => at >= from && at <= from + frames;
    if (isInView(frame) || (wasPlaying && !isInView(before))) return;
    const ahead = !isPlaying ? 0.5 : (speed[scene] ?? 1) < 0 ? 1 - LEAD : LEAD;
    show({ scrollX: frame - frames * ahead });
  }

  return {
    layers,
    show,
    followPlayhead,
    get size() {
      return size;
    },
    /** Where the tracks lie in the window. */
    get box() {
      return box;
    },
    resize(next: DOMRect): void {
      box = next;
      size = { width: next.width, height: next.height };
      show({});
    },
    /** A wheel over the tracks, of which the canvas shows the left edge. */
    scrollTracks(event: WheelEvent, canvas: HTMLCanvasElement): void {
      event.preventDefault();
      let { x, y } = wheelDeltas(event);
      if (event.shiftKey) [x, y] = [Math.abs(y) > Math.abs(x) ? y : x, 0];
      const resolution = timelineResolution(world);
      const scrollX = timelineScrollX(world);
      if (event.ctrlKey || event.metaKey) {
        const factor = Math.exp(-ZOOM_RATE * clamp(y, -MAX_ZOOM_DELTA, MAX_ZOOM_DELTA));
        zoomAround(event.clientX - canvas.getBoundingClientRect().left, factor);
      } else if (Math.abs(x) > Math.abs(y)) {
        show({ scrollX: scrollX + (2 * x) / resolution });
      } else {
        show({ scrollY: timelineScrollY(world) + y });
      }
    },
    /**
     * Near the upper or lower edge the rows move on under what is drawn or dragged there; `y` counts from the top of the
     * canvas. Whether they have moved.
     */
    scrollAtEdge(y: number): boolean {
      const top = rulerHeight + SCROLL_EDGE;
      const bottom = size.height - SCROLL_EDGE;
      const beyond = y > bottom ? y - bottom : y < top ? y - top : 0;
      const before = timelineScrollY(world);
      if (beyond) show({ scrollY: before + clamp(beyond * SCROLL_GAIN, -FASTEST_SCROLL, FASTEST_SCROLL) });
      if (timelineScrollY(world) === before) return false;
      // A pointer that is held still would let the engine rest, and the rows crawl.
      markActivity();
      return true;
    },
    /** Zooms around the playhead, or around the middle while that is out of view. */
    zoomBy(factor: number): void {
      const playhead = (timelinePlayhead(world) - timelineScrollX(world)) * timelineResolution(world);
      const isInView = playhead >= 0 && playhead <= size.width;
      zoomAround(isInView ? playhead : size.width / 2, factor);
    },
    /** A wheel over the layer list: sideways it moves the names. */
    scrollLayers(event: WheelEvent): void {
      event.preventDefault();
      const { x, y } = wheelDeltas(event);
      const isSideways = Math.abs(x) > Math.abs(y);
      if (isSideways) layers.moveLabels(x);
      show({ scrollY: timelineScrollY(world) + (isSideways ? 0 : y) });
    },
    /** Brings a layer's row into view, or that of the closed group it is in. */
    scrollTimelineToLayer(layer: number): void {
      const { list } = timelineRows(world);
      let placed: (typeof list)[number] | undefined;
      for (let eid: number | null = layer; eid !== null && !placed; eid = parentOf(world, eid)) {
        placed = list.find(({ row }) => row.eid === eid);
      }
      if (!placed || !layers.isThere) return;
      const top = timelineScrollY(world);
      const room = layers.height;
      if (placed.top < top) show({ scrollY: placed.top });
      else if (placed.top + placed.height > top + room) {
        show({ scrollY: Math.min(placed.top, placed.top + placed.height - room) });
      }
    },
    attachLayers: (elements: LayerListElements): (() => void) =>
      layers.attach(
        elements,
        () => show({}),
        // To show what gets the focus. The clips come along.
        (by) => show({ scrollY: timelineScrollY(world) + by }),
      ),
  };
}

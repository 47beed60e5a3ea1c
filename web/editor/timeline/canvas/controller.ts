import { clamp } from "@engine/basics";
import { setTimelineCursor } from "@engine/canvas/hud";
import {
  clampTimelineScroll,
  keepPlayheadInFilm,
  TIMELINE_METRICS,
  timelineResolution,
  timelineSceneEnd,
  timelineScrollX,
  timelineScrollY,
} from "@engine/clips";
import { timelineRows } from "@engine/edit/rows";
import { clearSelection } from "@engine/edit/selection";
import {
  markActivity,
  onNextFrame,
  pictureDrawnAt,
  velkPerfEnabled,
  velkPerfSystem,
} from "@engine/render/loop";
import { type EditorWorld, parentOf } from "@engine/world/core";
import { createSignal } from "solid-js";
import { spaceBelowRows } from "../overlays";
import { watchTimelineColors } from "./colors";
import { drawMarquee, selectInMarquee, stretchMarquee } from "./marquee";
import { type DropMark, drawDropMark, drawPlayhead } from "./playhead";
import { createTimelinePointer } from "./pointer";
import { drawRuler, drawWashes, drawWorkAreaBand } from "./ruler";
import {
  type ContextTarget,
  createSurface,
  type Marquee,
  type TimelineGesture,
  type TimelineSurface,
} from "./surface";
import { drawTracks } from "./tracks";

const { rulerHeight, leftMargin, minResolution, maxResolution } = TIMELINE_METRICS;
/** A short scene does not fill the view when it is opened. */
const SHORTEST_FIT_SECONDS = 12;
const SCROLL_EDGE = 24;
const SCROLL_GAIN = 0.4;
const FASTEST_SCROLL = 24;
const ZOOM_RATE = 0.01;
const MAX_ZOOM_DELTA = 50;
const LINE_PIXELS = 16;

export type TimelineController = ReturnType<typeof createTimelineController>;

interface LayerList {
  /** Holds all rows and is moved up by the scroll. */
  list: HTMLElement;
  viewport: HTMLElement;
}

/**
 * Owns the timeline's canvas: its size, its frames, and how it is scrolled and zoomed. The layer list beside it
 * scrolls with it.
 */
export function createTimelineController({ world, isRunning }: { world: EditorWorld; isRunning(): boolean }) {
  const pointer = createTimelinePointer();
  /** How each scene was fitted into the view. */
  const fitted = new Map<number, { end: number; width: number; resolution: number; isEmpty: boolean }>();
  const [rowsInView, setRowsInView] = createSignal(
    { top: 0, bottom: 0 },
    { equals: (a, b) => a.top === b.top && a.bottom === b.bottom },
  );
  let canvas: HTMLCanvasElement | null = null;
  let ctx: CanvasRenderingContext2D | null = null;
  let size = { width: 0, height: 0 };
  let colors: ReturnType<typeof watchTimelineColors> | null = null;
  let layers: LayerList | null = null;
  /** Of the layer list in view. Read once for each size: asking the page makes it lay itself out. */
  let listHeight = 0;
  let minimized = false;
  let marquee: Marquee | null = null;
  let gesture: TimelineGesture | null = null;
  let velkContextTargets: readonly ContextTarget[] = [];
  let drop: DropMark | null = null;
  let labelOffset = 0;
  let cancelFrame = () => {};
  let drawnAt = -1;

  // Scrolling and zooming

  const view = () => {
    const { scene } = world.selection;
    return scene === null ? null : { scene, timeline: world.components.Timeline };
  };

  /** Changes what is in view. What is pressed keeps its press. */
  function show(change: { resolution?: number; scrollX?: number; scrollY?: number }): void {
    const shown = view();
    if (!shown) return;
    const { scene, timeline } = shown;
    const before = {
      resolution: timelineResolution(world),
      x: timelineScrollX(world),
      y: timelineScrollY(world),
    };
    const resolution = change.resolution ?? before.resolution;
    timeline.resolution[scene] = resolution;
    timeline.scrollX[scene] = clampTimelineScroll(world, change.scrollX ?? before.x, resolution, size.width);
    const tallest = Math.max(0, timelineRows(world).height + spaceBelowRows(world) - listHeight);
    timeline.scrollY[scene] = clamp(change.scrollY ?? before.y, 0, tallest);
    if (pointer.isDown) {
      const frame = pointer.start.x / before.resolution + before.x;
      pointer.moveStart(
        (frame - timeline.scrollX[scene]) * resolution,
        pointer.start.y + before.y - timeline.scrollY[scene],
      );
    }
    placeLayerList();
  }

  function placeLayerList(): void {
    if (!layers) return;
    const { list } = layers;
    const top = timelineScrollY(world);
    if (labelOffset) labelOffset = clamp(labelOffset, 0, longestOverflow(list));
    list.style.transform = `translateY(${-top}px)`;
    list.style.setProperty("--layer-x", `${-labelOffset}px`);
    setRowsInView({ top, bottom: top + listHeight });
  }

  /** By how much the longest name in view is cut off. */
  function longestOverflow(list: HTMLElement): number {
    // Names that were moved already reach less far.
    list.style.setProperty("--layer-x", "0px");
    const labels = [...list.querySelectorAll<HTMLElement>("[data-layer-label]")];
    return Math.max(0, ...labels.map((label) => label.scrollWidth - label.clientWidth));
  }

  /** Pixels, whatever the wheel counts in. */
  function wheelDeltas(event: WheelEvent): { x: number; y: number } {
    const unit = event.deltaMode === 1 ? LINE_PIXELS : event.deltaMode === 2 ? size.height : 1;
    return { x: event.deltaX * unit, y: event.deltaY * unit };
  }

  function onWheel(event: WheelEvent): void {
    event.preventDefault();
    let { x, y } = wheelDeltas(event);
    if (event.shiftKey) [x, y] = [Math.abs(y) > Math.abs(x) ? y : x, 0];
    const resolution = timelineResolution(world);
    const scrollX = timelineScrollX(world);
    if (event.ctrlKey || event.metaKey) {
      const factor = Math.exp(-ZOOM_RATE * clamp(y, -MAX_ZOOM_DELTA, MAX_ZOOM_DELTA));
      const zoomed = clamp(resolution * factor, minResolution, maxResolution);
      const at = event.clientX - (canvas?.getBoundingClientRect().left ?? 0);
      show({ resolution: zoomed, scrollX: scrollX + at / resolution - at / zoomed });
    } else if (Math.abs(x) > Math.abs(y)) {
      show({ scrollX: scrollX + (2 * x) / resolution });
    } else {
      show({ scrollY: timelineScrollY(world) + y });
    }
  }

  /**
   * All of a scene is in view when it is first shown with something in it. From then on the scale is the person's:
   * a cut never changes it, and in another width an untouched view shows the same stretch.
   */
  function fitTimelineZoomOnce(): void {
    const shown = view();
    const sceneEnd = timelineSceneEnd(world);
    if (!shown || sceneEnd === null || !(size.width > 0)) return;
    const { scene, timeline } = shown;
    const known = fitted.get(scene);
    const isEmpty = !timelineRows(world).list.length;
    if (known) {
      if (known.width === size.width && known.isEmpty === isEmpty) return;
      const isUntouched =
        timeline.resolution[scene] === known.resolution &&
        timeline.scrollX[scene] === -leftMargin / known.resolution;
      if (!isUntouched) return;
    }
    // Under the pointer nothing may move away, nor before what it held has been let go.
    if (pointer.isDown || gesture) return;
    const end = known && (!known.isEmpty || isEmpty) ? known.end : sceneEnd;
    const widest = size.width / (SHORTEST_FIT_SECONDS * world.frameRate);
    // The end of the last clip is there to be taken hold of.
    const whole = (size.width - 2 * leftMargin) / end;
    const resolution = clamp(Math.min(widest, whole), minResolution, maxResolution);
    fitted.set(scene, { end, width: size.width, resolution, isEmpty });
    timeline.resolution[scene] = resolution;
    timeline.scrollX[scene] = -leftMargin / resolution;
  }

  /** Near the upper or lower edge the rows move on under the marquee. */
  function scrollMarquee(): void {
    if (!marquee || !pointer.isDown || !pointer.position) return;
    const { y } = pointer.position;
    const top = rulerHeight + SCROLL_EDGE;
    const bottom = size.height - SCROLL_EDGE;
    const beyond = y > bottom ? y - bottom : y < top ? y - top : 0;
    if (!beyond) return;
    const before = timelineScrollY(world);
    show({ scrollY: before + clamp(beyond * SCROLL_GAIN, -FASTEST_SCROLL, FASTEST_SCROLL) });
    // A pointer that is held still would let the engine rest, and the rows crawl.
    if (timelineScrollY(world) !== before) markActivity();
  }

  // Frames

  function runGesture(surface: TimelineSurface): void {
    const held = surface.gesture;
    if (!held) return;
    if (!pointer.isCancelled) held.move(surface);
    if (pointer.isDown) return;
    surface.gesture = null;
    gesture = null;
    held.end(surface);
  }

  function handleGround(surface: TimelineSurface): void {
    const { from, width, height } = surface;
    surface.enterHeader();
    const ground = surface.region("ground", from, 0, width, height);
    if (ground.clicked) clearSelection(world);
    if (ground.dragging) marquee = stretchMarquee(surface, marquee);
    else if (!pointer.isDown) marquee = null;
    surface.marquee = marquee;
  }

  function drawFrame(): void {
    if (!canvas || !ctx || !colors) return;
    fitTimelineZoomOnce();
    // The picture is drawn anew.
    if (keepPlayheadInFilm(world)) markActivity();
    // Each scene keeps a scroll of its own.
    if (timelineScrollY(world) !== rowsInView().top) placeLayerList();
    scrollMarquee();
    // Another screen can have finer pixels.
    const [columns, lines] = [size.width, size.height].map((side) => Math.floor(side * devicePixelRatio));
    if (canvas.width !== columns) canvas.width = columns;
    if (canvas.height !== lines) canvas.height = lines;
    const ratio = canvas.width / size.width || 1;
    ctx.setTransform(1, 0, 0, 1, 0, 0);
    ctx.clearRect(0, 0, canvas.width, canvas.height);
    pointer.beginFrame();
    const surface = createSurface(world, ctx, pointer, {
      ...size,
      ratio,
      colors: colors.current(),
      minimized,
      rows: timelineRows(world),
      marquee,
      gesture,
    });
    const hasScene = surface.rows.root !== null;
    runGesture(surface);
    if (hasScene && !minimized) {
      handleGround(surface);
      drawTracks(surface);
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
    gesture = surface.gesture;
    velkContextTargets = surface.targets;
    setTimelineCursor(canvas, gesture?.cursor ?? surface.cursor);
  }

  function frame(): void {
    const start = performance.now();
    try {
      drawFrame();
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

  // Where it stands in the page

  function fitCanvas(): void {
    if (!canvas?.parentElement) return;
    const box = canvas.parentElement.getBoundingClientRect();
    size = { width: box.width, height: box.height };
    canvas.style.width = `${box.width}px`;
    canvas.style.height = `${box.height}px`;
    show({});
    if (isRunning()) frame();
  }

  function attachCanvas(element: HTMLCanvasElement): () => void {
    const parent = element.parentElement;
    if (!parent) throw new Error("Timeline canvas must have a parent element");
    canvas = element;
    ctx = element.getContext("2d");
    colors = watchTimelineColors();
    const listeners = new AbortController();
    const { signal } = listeners;
    const at = (event: PointerEvent) => {
      const box = element.getBoundingClientRect();
      pointer.readModifiers(event);
      return [event.clientX - box.left, event.clientY - box.top] as const;
    };
    // Frames can be late. None of what the pointer did between two of them may be lost.
    const press = (event: PointerEvent) => {
      if (event.button !== 0) return;
      // It means what is there now, also where nothing was drawn since the last change.
      frame();
      pointer.down(...at(event));
    };
    const release = (event: PointerEvent) => {
      if (event.button !== 0 || !pointer.isDown) return;
      pointer.move(...at(event));
      if (!gesture && pointer.hasTravelled) frame();
      pointer.up(...at(event));
      // What is pressed next on the keyboard is for what was clicked.
      frame();
    };
    const cancel = () => {
      pointer.cancel();
      if (gesture) frame();
    };
    element.addEventListener("pointerdown", press, { signal });
    element.addEventListener("pointerleave", () => pointer.leave(), { signal });
    parent.addEventListener("wheel", onWheel, { signal, passive: false });
    // A drag goes on outside the canvas and ends wherever the button is released.
    window.addEventListener(
      "pointermove",
      (event) => (pointer.isDown || event.target === element) && pointer.move(...at(event)),
      { signal },
    );
    window.addEventListener("pointerup", release, { signal });
    window.addEventListener("pointercancel", cancel, { signal });
    window.addEventListener("blur", cancel, { signal });
    const sizes = new ResizeObserver(fitCanvas);
    sizes.observe(parent);
    fitCanvas();
    cancelFrame = onNextFrame(loop);

    return () => {
      cancelFrame();
      // A drag that is still on leaves a whole undo step behind.
      cancel();
      listeners.abort();
      sizes.disconnect();
      colors?.stop();
      canvas = ctx = colors = null;
    };
  }

  function attachLayers(elements: LayerList): () => void {
    layers = elements;
    listHeight = elements.viewport.clientHeight;
    const sizes = new ResizeObserver(() => {
      listHeight = elements.viewport.clientHeight;
      show({});
      placeLayerList();
    });
    sizes.observe(elements.viewport);
    sizes.observe(elements.list);
    // The browser moves the names by itself to show what gets the focus. The clips come along.
    const onScroll = () => {
      const { scrollTop } = elements.viewport;
      elements.viewport.scrollTo(0, 0);
      if (scrollTop) show({ scrollY: timelineScrollY(world) + scrollTop });
    };
    elements.viewport.addEventListener("scroll", onScroll);
    return () => {
      sizes.disconnect();
      elements.viewport.removeEventListener("scroll", onScroll);
      layers = null;
      listHeight = 0;
    };
  }

  return {
    attachCanvas,
    attachLayers,
    /** A wheel over the layer list: sideways it moves the names. */
    scroll(event: WheelEvent): void {
      event.preventDefault();
      const { x, y } = wheelDeltas(event);
      if (Math.abs(x) > Math.abs(y)) labelOffset += x;
      show({ scrollY: timelineScrollY(world) + (Math.abs(x) > Math.abs(y) ? 0 : y) });
    },
    /** Brings the whole of the scene into view. */
    fit(): void {
      const shown = view();
      if (shown) fitted.delete(shown.scene);
      markActivity();
    },
    scrollRowsTo: (top: number): void => show({ scrollY: top }),
    /** Brings a layer's row into view, or that of the closed group it is in. */
    scrollToLayer(layer: number): void {
      const { list } = timelineRows(world);
      let placed: (typeof list)[number] | undefined;
      for (let eid: number | null = layer; eid !== null && !placed; eid = parentOf(world, eid)) {
        placed = list.find(({ row }) => row.eid === eid);
      }
      if (!placed || !layers) return;
      const top = timelineScrollY(world);
      const room = listHeight;
      if (placed.top < top) show({ scrollY: placed.top });
      else if (placed.top + placed.height > top + room) {
        show({ scrollY: Math.min(placed.top, placed.top + placed.height - room) });
      }
    },
    /** The height in the layer list at a place in the window. */
    clientToRow: (clientY: number): number =>
      clientY - (layers?.viewport.getBoundingClientRect().top ?? 0) + timelineScrollY(world),
    clientToFrame(clientX: number): number {
      if (!canvas || world.selection.scene === null) return 0;
      const pixels = clientX - canvas.getBoundingClientRect().left;
      return Math.round(pixels / timelineResolution(world) + timelineScrollX(world));
    },
    /** Marks where something dragged would land; null when it has left. */
    markDrop(mark: DropMark | null): void {
      drop = mark;
      markActivity();
    },
    setMinimized(on: boolean): void {
      minimized = on;
    },
    /** What lies under a place in the window, the topmost first. */
    targetsAt(clientX: number, clientY: number): ContextTarget[] {
      const box = canvas?.getBoundingClientRect();
      if (!box) return [];
      const [x, y] = [clientX - box.left, clientY - box.top];
      return velkContextTargets
        .filter(
          ({ left, top, width, height }) => x >= left && x <= left + width && y >= top && y <= top + height,
        )
        .reverse();
    },
    /** The stretch of the layer list that is in view, in pixels. Reactive. */
    rowsInView,
  };
}

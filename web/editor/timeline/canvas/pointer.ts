import { TIMELINE_METRICS } from "@document/clips";

/**
 * The timeline is drawn anew each frame, and what reacts to the pointer says so while it is drawn. So the pointer
 * meets the regions of the frame before: a later region hides those below it.
 */

interface Region {
  id: string;
  left: number;
  top: number;
  right: number;
  bottom: number;
  /** Feels the pointer without hiding what lies below. */
  passthrough: boolean;
}

export interface RegionState {
  hovering: boolean;
  dragging: boolean;
  clicked: boolean;
  doubleClicked: boolean;
}

type PressState = "idle" | "pressed" | "lifted";

const { dragThreshold, doubleClickMs } = TIMELINE_METRICS;
const DOUBLE_CLICK_DISTANCE = 10;
const UNTOUCHED: RegionState = {
  hovering: false,
  dragging: false,
  clicked: false,
  doubleClicked: false,
};

export type TimelinePointer = ReturnType<typeof createTimelinePointer>;

export function createTimelinePointer() {
  let state: PressState = "idle";
  /** CSS pixels of the canvas; null until the pointer was seen. */
  let current: { x: number; y: number } | null = null;
  let start = { x: 0, y: 0 };
  let regions: Region[] = [];
  let previous: Region[] = [];
  let topmost: string | null = null;
  const beneath = new Set<string>();
  let pressedRegion: string | null = null;
  let cancelled = false;
  let lastClick: { x: number; y: number; time: number } | null = null;

  function findRegions(): void {
    topmost = null;
    beneath.clear();
    if (!current) return;
    const { x, y } = current;
    for (const region of previous) {
      if (x < region.left || x >= region.right || y < region.top || y >= region.bottom) continue;
      if (region.passthrough) beneath.add(region.id);
      else topmost = region.id;
    }
  }

  const pointer = {
    shift: false,
    alt: false,
    /** Command or Control. */
    toggle: false,
    /** When the newest event happened, which may be well before the frame that handles it. */
    time: 0,

    get position() {
      return current;
    },
    get start() {
      return start;
    },
    /** Whether a button is held. */
    get isDown(): boolean {
      return state === "pressed";
    },
    /** Whether the pointer went far enough since the press to drag. */
    get hasTravelled(): boolean {
      return current !== null && Math.hypot(current.x - start.x, current.y - start.y) >= dragThreshold;
    },
    get isCancelled(): boolean {
      return cancelled;
    },
    get deltaX(): number {
      return (current?.x ?? start.x) - start.x;
    },

    readModifiers(event: MouseEvent): void {
      pointer.shift = event.shiftKey;
      pointer.alt = event.altKey;
      pointer.toggle = event.metaKey || event.ctrlKey;
      pointer.time = event.timeStamp;
    },
    down(x: number, y: number): void {
      state = "pressed";
      current = { x, y };
      start = { x, y };
      // A press means what it began on, however far the pointer gets before the next frame.
      findRegions();
      pressedRegion = topmost;
    },
    move(x: number, y: number): void {
      current = { x, y };
    },
    up(x: number, y: number): void {
      if (state === "idle") return;
      current = { x, y };
      state = "lifted";
    },
    /** The press was taken away: it ends without a click. */
    cancel(): void {
      if (state === "idle") return;
      state = "lifted";
      cancelled = true;
    },
    leave(): void {
      if (state === "idle") current = null;
    },
    /** Keeps the place of the press on what was pressed, while that is scrolled or zoomed. */
    moveStart(x: number, y: number): void {
      start = { x, y };
    },

    beginFrame: findRegions,
    endFrame(): void {
      [previous, regions] = [regions, previous];
      regions.length = 0;
      if (state !== "lifted") return;
      state = "idle";
      pressedRegion = null;
      cancelled = false;
      if (current) lastClick = { ...current, time: pointer.time };
    },

    region(
      id: string,
      left: number,
      top: number,
      width: number,
      height: number,
      passthrough = false,
    ): RegionState {
      regions.push({ id, left, top, right: left + width, bottom: top + height, passthrough });
      const hovering = topmost === id || (passthrough && beneath.has(id));
      if (!current || (!hovering && pressedRegion !== id)) return UNTOUCHED;
      const isDrag = pointer.hasTravelled;
      const clicked = hovering && state === "lifted" && !isDrag && !cancelled;
      return {
        hovering,
        dragging: pointer.isDown && pressedRegion === id && isDrag,
        clicked,
        doubleClicked:
          clicked &&
          lastClick !== null &&
          pointer.time - lastClick.time < doubleClickMs &&
          Math.hypot(current.x - lastClick.x, current.y - lastClick.y) < DOUBLE_CLICK_DISTANCE,
      };
    },
  };
  return pointer;
}

import type { TimelineRows } from "@canvas/edit/rows";
import {
  TIMELINE_METRICS,
  timelinePixelsToFrames,
  timelineResolution,
  timelineScrollX,
  timelineScrollY,
} from "@document/clips";
import type { EditorWorld } from "@document/world/core";
import type { Box } from "@ground/basics";
import type { TimelineColors } from "./colors";
import type { RegionState, TimelinePointer } from "./pointer";

export const boxesMeet = (a: Box, b: Box): boolean =>
  a.x <= b.x + b.width && b.x <= a.x + a.width && a.y <= b.y + b.height && b.y <= a.y + a.height;

/** What a right click can be about, in CSS pixels of the canvas. Later ones lie on top. */
export interface ContextTarget extends Box {
  kind: "clip" | "keyframe" | "chip";
  eid: number;
}

/** What a drag does, from the press to the release. Its changes are one undo step. */
export interface TimelineGesture {
  cursor?: string;
  move(surface: TimelineSurface): void;
  end(surface: TimelineSurface): void;
}

const IDLE_GESTURE: TimelineGesture = { move() {}, end() {} };

/** What the marquee touches in this frame. */
export interface Marquee extends Box {
  /** Selected before, and kept while Shift is held. */
  base: ReadonlySet<number>;
  clips: Set<number>;
  keyframes: Set<number>;
  segments: Set<number>;
}

export type TimelineSurface = ReturnType<typeof createSurface>;

/** One frame's drawing of the timeline. Coordinates count pixels from frame 0 and from the current row's top. */
export function createSurface(
  world: EditorWorld,
  ctx: CanvasRenderingContext2D,
  pointer: TimelinePointer,
  frame: {
    width: number;
    height: number;
    ratio: number;
    colors: TimelineColors;
    minimized: boolean;
    rows: TimelineRows;
    marquee: Marquee | null;
    gesture: TimelineGesture | null;
  },
) {
  const { ratio, width } = frame;
  const resolution = timelineResolution(world);
  // Whole device pixels keep lines sharp while the timeline is scrolled.
  const whole = (pixels: number) => Math.round(pixels * ratio) / ratio;
  const from = whole(timelineScrollX(world) * resolution);
  const scrollY = whole(timelineScrollY(world));
  let originY = 0;

  const surface = {
    ...frame,
    world,
    ctx,
    pointer,
    resolution,
    /** The pixels in view. */
    from,
    to: from + width,
    cursor: "default",
    targets: [] as ContextTarget[],
    /** The frame at which a line shows what a drag has snapped to. */
    snapFrame: null as number | null,

    x: (frames: number): number => Math.floor(frames * resolution),
    /** The frame under the pointer. */
    pointerFrame: (): number => timelinePixelsToFrames(world, (pointer.position?.x ?? 0) + from),
    /** Whole frames that the pointer went since the press. */
    draggedFrames: (): number => timelinePixelsToFrames(world, pointer.deltaX),

    /** Moves on to a place that scrolls sideways only. */
    enterHeader(): void {
      originY = 0;
      ctx.setTransform(ratio, 0, 0, ratio, -from * ratio, 0);
    },
    /** Moves on to a row. */
    enterRow(top: number): void {
      originY = TIMELINE_METRICS.rulerHeight + top - scrollY;
      ctx.setTransform(ratio, 0, 0, ratio, -from * ratio, originY * ratio);
    },
    /** A place on the canvas for a box of the current row. */
    place: (left: number, top: number, width: number, height: number): Box => ({
      x: left - from,
      y: originY + top,
      width,
      height,
    }),
    region(
      id: string,
      left: number,
      top: number,
      boxWidth: number,
      boxHeight: number,
      passthrough = false,
    ): RegionState {
      return pointer.region(id, left - from, originY + top, boxWidth, boxHeight, passthrough);
    },
    addTarget(
      kind: ContextTarget["kind"],
      eid: number,
      left: number,
      top: number,
      boxWidth: number,
      boxHeight: number,
    ): void {
      surface.targets.push({ kind, eid, ...surface.place(left, top, boxWidth, boxHeight) });
    },
    /** Starts a drag, unless one is going on. Null is for one that can't begin; it must not begin later either. */
    begin(start: () => TimelineGesture | null): void {
      surface.gesture ??= start() ?? IDLE_GESTURE;
    },
  };
  return surface;
}

import { type EditorWorld, hasComponent } from "@engine/world/core";
import type { TimelineRow } from "@engine/world/time";

/**
 * How the timeline lays out time and rows. Times are in frames, lengths on screen in CSS pixels; zoom and
 * scroll are kept with the active scene.
 */
export const TIMELINE_METRICS = {
  minClipHeight: 28,
  maxClipHeight: 116,
  clipHeight: 40,
  otherRowHeight: 32,
  /** Pixels per frame. */
  resolution: 1 / 0.7,
  minResolution: 1 / 120,
  maxResolution: 1 / 0.03,
  /** One step of the wheel zooms by e to the power of the delta times this. */
  wheelZoomRate: -0.01,
  maxWheelDelta: 50,
  wheelScrollPx: 2,
  dragThreshold: 5,
  doubleClickMs: 500,
  rulerHeight: 36,
  longTickBottom: 9,
  shortTickBottom: 3,
  rulerLabelBaseline: 18,
  clipRadius: 4,
  clipLabelFont: "11px Inter",
  clipLabelPadding: 6,
  listLineHeight: 20,
  leftMargin: 8,
  /** The part of the visible span that may lie behind the scene's end. */
  endMargin: 0.15,
} as const;

const positive = (value: number | undefined): number | null =>
  value !== undefined && Number.isFinite(value) && value > 0 ? value : null;

/** The last frame of the active scene. */
export function timelineSceneEnd(world: EditorWorld): number | null {
  const { Computed } = world.components;
  const { scene } = world.selection;
  return scene === null ? null : positive(Computed.end[scene] ?? Computed.duration[scene]);
}

/** Where the active scene begins when it is trimmed. */
export function timelineTrimStart(world: EditorWorld): number | null {
  const { Computed, Trim } = world.components;
  const { scene } = world.selection;
  return scene !== null && hasComponent(world, scene, Trim) ? positive(Computed.start[scene]) : null;
}

/** The first visible frame that a scroll may lead to, in a panel of that width. */
export function clampTimelineScroll(
  world: EditorWorld,
  scroll: number,
  resolution: number,
  widthPx: number,
): number {
  const pxPerFrame = resolution || TIMELINE_METRICS.resolution;
  const first = -TIMELINE_METRICS.leftMargin / pxPerFrame;
  const end = timelineSceneEnd(world);
  if (end === null || !(widthPx > 0)) return Math.max(first, scroll);
  return Math.max(first, Math.min(scroll, end - (widthPx / pxPerFrame) * (1 - TIMELINE_METRICS.endMargin)));
}

export const clampToSceneEnd = (world: EditorWorld, frame: number): number =>
  Math.min(Math.max(0, frame), timelineSceneEnd(world) ?? Number.POSITIVE_INFINITY);

export const timelinePlayhead = (world: EditorWorld): number =>
  world.components.Computed.localTime[world.selection.scene ?? -1] ?? 0;

/** Moves the playhead of the active scene. No edit: undo does not know of it. */
export function setTimelinePlayhead(world: EditorWorld, frame: number): void {
  const { Computed } = world.components;
  const { scene } = world.selection;
  if (scene === null) return;
  Computed.localTime[scene] = clampToSceneEnd(world, frame);
  Computed.localTimeInSeconds[scene] = Computed.localTime[scene] / world.frameRate;
}

/** Pixels per frame. */
export const timelineResolution = (world: EditorWorld): number =>
  world.components.Timeline.resolution[world.selection.scene ?? -1] || TIMELINE_METRICS.resolution;

/** The first visible frame. */
export const timelineScrollX = (world: EditorWorld): number =>
  world.components.Timeline.scrollX[world.selection.scene ?? -1] ??
  -TIMELINE_METRICS.leftMargin / timelineResolution(world);

export const timelineScrollY = (world: EditorWorld): number =>
  world.components.Timeline.scrollY[world.selection.scene ?? -1] ?? 0;

export function visibleTimelineRange(world: EditorWorld, widthPx: number): [from: number, to: number] {
  const from = timelineScrollX(world) * timelineResolution(world);
  return [from, from + widthPx];
}

export const timelineFramesToPixels = (world: EditorWorld, frames = 0): number =>
  Math.floor(frames * timelineResolution(world));
export const timelinePixelsToFrames = (world: EditorWorld, pixels: number): number =>
  Math.round(pixels / timelineResolution(world));

export function timelineRowHeight(world: EditorWorld, row: TimelineRow): number {
  const { ClipHeight } = world.components;
  if (row.kind !== "geometry") return TIMELINE_METRICS.otherRowHeight;
  return (hasComponent(world, row.eid, ClipHeight) ? ClipHeight[row.eid] : 0) || TIMELINE_METRICS.clipHeight;
}

/** A row with the rows that are listed under it. */
export function timelineSubtreeHeight(world: EditorWorld, row: TimelineRow): number {
  const children = row.expanded ? row.children : [];
  return children.reduce(
    (height, child) => height + timelineSubtreeHeight(world, child),
    timelineRowHeight(world, row),
  );
}
